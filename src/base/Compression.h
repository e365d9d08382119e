#pragma once

#include "Limits.h"

#include <QIODevice>

#include <condition_variable>
#include <deque>
#include <future>
#include <memory>
#include <mutex>

/// Compresses what is written to it into one zlib stream. Other threads do so block by block, and a
/// job can copy the stream into a file meanwhile, so that little of it is ever held: uncompressed,
/// a day's race is half as large as the session itself.
class DeflatingDevice : public QIODevice
{
public:
    DeflatingDevice() { open(WriteOnly | Unbuffered); }

    bool isSequential() const override { return true; }
    qint64 size() const override { return m_size; } ///< of what was written
    bool isBusy() const; ///< the other threads are behind: who writes much may have to wait
    void finish(bool isWhole); ///< nothing more comes; a second call changes nothing
    bool isWhole() const;
    bool isBroken() const; ///< what is missing never comes
    /// Waits for the end of the stream. False if that isn't whole. A second copy would be empty.
    bool copyTo(QIODevice &target);

protected:
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *data, qint64 size) override;

private:
    struct Block
    {
        QByteArray bytes;
        quint32 checksum; ///< of its source
        qint64 sourceSize;
    };
    using Compressed = std::shared_future<Block>;

    static Block compress(QByteArray source, QByteArray before);
    void compressNewest();
    /// The oldest of so many blocks in work; invalid when there are fewer.
    Compressed inWork(size_t blocks) const;
    Compressed next(); ///< invalid at the end

    QByteArray m_newest; ///< being written
    QByteArray m_window; ///< the end of the block before, to which the newest one may refer
    qint64 m_size = 0;

    mutable std::mutex m_mutex; ///< for what a job shares
    std::condition_variable m_hasNews;
    std::deque<Compressed> m_blocks;
    enum class End { Open, Whole, Broken } m_end = End::Open;
};

/// Reads a zlib stream piece by piece, so that a reader can refuse it after the first bytes. What
/// is damaged or goes beyond the limit ends in an error.
class InflatingDevice : public QIODevice
{
public:
    explicit InflatingDevice(QIODevice &source, qint64 limit = Limits::InflatedBytes);
    ~InflatingDevice() override;

    bool isSequential() const override { return true; }
    bool atEnd() const override;

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    struct State;
    std::unique_ptr<State> m_state;
};
