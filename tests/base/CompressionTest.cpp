/*
 * Checks both directions of compression with zlib streams. The output of DeflatingDevice is read
 * back by zlib itself, and the same output, whole or spoiled, is then fed to InflatingDevice. The
 * sample text exceeds three megabytes, so that the devices have to work across many calls.
 */
#include "Compression.h"

#include <QBuffer>

#include <gtest/gtest.h>
#include <zlib.h>

#include <random>

namespace {

/// Several blocks of lines that repeat earlier ones.
QByteArray sampleText()
{
    // The fixed seed gives the same text in every run.
    std::mt19937 random(1);
    QByteArray text;
    while (text.size() < 3'500'000)
        text += "car " + QByteArray::number(random() % 60) + " lap " + QByteArray::number(random());
    return text;
}

QByteArray compressed(const QByteArray &bytes)
{
    DeflatingDevice device;
    for (qsizetype written = 0; written < bytes.size(); written += 300'000)
        device.write(bytes.sliced(written, std::min<qsizetype>(300'000, bytes.size() - written)));
    device.finish(true);
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    EXPECT_TRUE(device.copyTo(target));
    return target.data();
}

TEST(Compression, writesOneStreamThatZlibReads)
{
    for (const QByteArray &text : {sampleText(), QByteArray("x"), QByteArray()}) {
        const QByteArray bytes = compressed(text);
        // The spare byte gives even the empty text a buffer, and leaves room for a surplus byte to
        // show up in the size.
        QByteArray result(text.size() + 1, Qt::Uninitialized);
        uLongf size = result.size();
        uLong used = bytes.size();
        ASSERT_EQ(uncompress2(reinterpret_cast<Bytef *>(result.data()), &size,
                              reinterpret_cast<const Bytef *>(bytes.data()), &used),
                  Z_OK);
        // uncompress2 reports how much input it used, so this would reveal bytes after the end of
        // the first stream.
        EXPECT_EQ(used, uLong(bytes.size()));
        EXPECT_TRUE(result.first(size) == text);
    }
}

TEST(Compression, inflatesWhatIsWholeAndWithinTheLimit)
{
    const QByteArray text = sampleText();
    const QByteArray bytes = compressed(text);
    QByteArray damaged = bytes;
    // The last byte belongs to the checksum of the stream, so all the text can be inflated before
    // the damage is noticed.
    damaged.back() ^= 1;
    struct
    {
        QByteArray bytes;
        qint64 limit;
        bool whole;
        QByteArray text;
    } const cases[] = {
        {bytes, text.size(), true, text},           {bytes, text.size() - 1, false, {}},
        {bytes.chopped(1), text.size(), false, {}}, {damaged, text.size(), false, {}},
        {"no zlib stream", text.size(), false, {}}, {{}, text.size(), false, {}},
    };
    for (const auto &[bytes, limit, whole, text] : cases) {
        QBuffer source;
        // Inflating has to begin at the current position of the source, behind these four bytes.
        source.setData("head" + bytes);
        source.open(QIODevice::ReadOnly);
        source.seek(4);
        InflatingDevice inflated(source, limit);
        QByteArray read, block(1'000'000, Qt::Uninitialized);
        qint64 size;
        while ((size = inflated.read(block.data(), block.size())) > 0)
            read += block.first(size);
        // The last read gives 0 at a sound end and a negative number after a failure. Text that
        // came before a failure is not compared.
        EXPECT_EQ(size == 0, whole);
        EXPECT_TRUE(!whole || read == text);
    }
}

} // namespace
