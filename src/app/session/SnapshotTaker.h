#pragma once

#include "Compression.h"
#include "InputLoop.h"

#include <QTimer>

#include <functional>
#include <memory>

/// Takes snapshots of the session in steps. The feed waits meanwhile, the windows don't.
class SnapshotTaker
{
public:
    explicit SnapshotTaker(InputLoop &input);
    ~SnapshotTaker();

    /// A job can copy the snapshot while it is taken. Finishes the one before first.
    using Done = std::function<void(const DeflatingDevice &snapshot)>;
    std::shared_ptr<DeflatingDevice> take(Done done = {});
    void finish(); ///< at once

private:
    struct Taking;
    void step();

    InputLoop &m_input;
    std::unique_ptr<Taking> m_taking;
    QTimer m_timer;
};
