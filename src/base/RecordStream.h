#pragma once

#include "Limits.h"
#include "Record.h"

#include <QByteArray>
#include <QIODevice>

#include <cstring>
#include <memory>
#include <type_traits>
#include <utility>

/// The byte form of records. Every part of a stream is a header of 4 bytes and one value; plain
/// fields lie as in a packed record, little-endian; a text is its length and its UTF-16 units, an
/// array its count and its elements.
static_assert(Q_BYTE_ORDER == Q_LITTLE_ENDIAN);

/// Hands a value to an output, field by field in the order of the stream.
template <class Output, class T>
void encode(Output &output, const T &value)
{
    if constexpr (ZeroBytes<T> != 0) {
        output.zeros(ZeroBytes<T>);
    } else if constexpr (std::is_arithmetic_v<T>) {
        output.number(value);
    } else if constexpr (std::is_convertible_v<const T &, const QString &>) {
        output.text(value);
    } else if constexpr (Record<T>) {
        const auto field = [&output](const auto &member) { encode(output, member); };
        T::visit(value, field, field);
    } else if constexpr (Limits::Elements<std::remove_cvref_t<decltype(value[0])>> == 0) {
        output.count(0);
    } else {
        output.count(value.size());
        for (const auto &element : value)
            encode(output, element);
    }
}

/// An output that only counts the bytes.
struct ByteCounter
{
    int lengthBytes = 4;
    int countBytes = 8;
    qint64 size = 0;

    void zeros(int count) { size += count; }
    void number(auto value) { size += sizeof value; }
    void text(const QString &text) { size += lengthBytes + 2 * text.size(); }
    void count(int) { size += countBytes; }
};

/// Bytes that the value takes, without a header.
template <class T>
qint64 encodedSize(const T &value)
{
    ByteCounter counter;
    encode(counter, value);
    return counter.size;
}

/// Collects the bytes of one part and hands them to the device in blocks.
class RecordWriter
{
public:
    /// Begins a part with its header.
    explicit RecordWriter(QIODevice &device);
    /// False when the device refused bytes.
    bool finish();

    void zeros(int count) { std::memset(room(count), 0, count); }
    void number(auto value) { std::memcpy(room(sizeof value), &value, sizeof value); }
    void text(const QString &text);
    void count(int count) { number(qint64(count)); }

private:
    static constexpr int BlockSize = 64 * 1024;
    char *room(int size)
    {
        if (m_block.get() + BlockSize - m_next < size)
            flush();
        return std::exchange(m_next, m_next + size);
    }
    void flush();

    QIODevice &m_device;
    std::unique_ptr<char[]> m_block;
    char *m_next;
    bool m_failed = false;
};

/// Reads one part in blocks. After a failure everything reads as zero.
class RecordReader
{
public:
    /// The pool of texts belongs to the UI thread: a job reads without those texts.
    enum class Texts { All, WithoutPool };
    explicit RecordReader(QIODevice &device, Texts texts = Texts::All);
    /// Leaves the device behind the part. False when the header was refused or bytes are damaged.
    bool finish();

    template <class T>
    void read(T &value)
    {
        if constexpr (ZeroBytes<T> != 0) {
            take(ZeroBytes<T>);
        } else if constexpr (std::is_same_v<T, bool>) {
            value = number<quint8>() != 0;
        } else if constexpr (std::is_arithmetic_v<T>) {
            value = number<T>();
        } else if constexpr (std::is_convertible_v<const T &, const QString &>) {
            text(value);
        } else if constexpr (Record<T>) {
            T::visit(
                value, [this](auto &member) { read(member); },
                [this](auto reserved) { read(reserved); });
        } else {
            array(value);
        }
    }

    /// Begins an array whose elements the caller reads one by one; how many there are.
    template <class Element>
    int arraySize()
    {
        static const qint64 smallest = [] {
            ByteCounter counter{2, 2};
            encode(counter, Element{});
            return counter.size;
        }();
        return count(Limits::Elements<Element>, smallest);
    }
    bool hasFailed() const { return m_failed; }

private:
    static constexpr int BlockSize = 64 * 1024;

    /// The next bytes, at most a block of them; null when they are not there.
    const char *take(int size)
    {
        if (m_end - m_next < size && !fetch(size))
            return nullptr;
        return std::exchange(m_next, m_next + size);
    }
    template <class Number>
    Number number()
    {
        Number value{};
        if (const char *bytes = take(sizeof value))
            std::memcpy(&value, bytes, sizeof value);
        return value;
    }
    template <class Element>
    void array(DynArray<Element> &elements)
    {
        if constexpr (Limits::Elements<Element> == 0) {
            count(0, 1);
        } else {
            const int size = arraySize<Element>();
            elements.reserve(std::min(size, 1'000)); // the rest as it arrives
            while (elements.size() < size && !m_failed) {
                elements.resize(elements.size() + 1);
                read(elements.last());
            }
        }
    }
    void text(QString &text);
    void text(PooledText &text);
    void text(LaterText &text);
    QStringView nextText();
    int count(int limit, qint64 elementSize);
    qint64 remaining() const { return m_unread - (m_next - m_block.get()); }
    bool fetch(int size);
    void fail();

    QIODevice &m_device;
    const Texts m_texts;
    qint64 m_unread; ///< what the device holds from the start of the block on
    std::unique_ptr<char[]> m_block;
    const char *m_next;
    const char *m_end;
    int m_options = 0;
    bool m_failed = false;
    QByteArray m_bytes; ///< of the latest text
    QString m_decoded;
};

/// Writes one part at the device's position.
template <class T>
bool writePart(QIODevice &device, const T &value)
{
    RecordWriter writer(device);
    encode(writer, value);
    return writer.finish();
}

/// Reads one part. False, and the value as it was, when the header is refused or the bytes are
/// damaged: a count is checked against what the device can still hold before anything grows.
template <class T>
bool readPart(QIODevice &device, T &value)
{
    RecordReader reader(device);
    T read{};
    reader.read(read);
    if (!reader.finish())
        return false;
    value = std::move(read);
    return true;
}
