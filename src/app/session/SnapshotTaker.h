#pragma once

#include "ByteQueue.h"
#include "InputLoop.h"

#include <QTimer>

#include <memory>

/// Takes snapshots of the session in steps. The feed waits meanwhile, the windows don't.
class SnapshotTaker
{
public:
    explicit SnapshotTaker(InputLoop &input);
    ~SnapshotTaker();

    /// The bytes, which a job may have; null after an error.
    using Done = std::function<void(std::shared_ptr<ByteQueue> bytes)>;
    void take(Done done); ///< finishes the one before first
    void finish(); ///< at once

private:
    struct Taking;
    void step();

    InputLoop &m_input;
    std::unique_ptr<Taking> m_taking;
    QTimer m_timer;
};
