#pragma once

#include "Limits.h"

#include <QIODevice>

#include <memory>

/// Compresses the whole source into one zlib stream at the target's position. Blocks are
/// compressed side by side.
bool CompressStream(QIODevice &source, QIODevice &target);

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
