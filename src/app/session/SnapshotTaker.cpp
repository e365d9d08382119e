#include "SnapshotTaker.h"

#include "Guarded.h"
#include "Snapshot.h"

struct SnapshotTaker::Taking
{
    Taking(InputLoop &input, Done whenDone) : feedWaits(input), done(std::move(whenDone)) {}

    InputLoop::Pause feedWaits;
    Done done;
    std::shared_ptr<ByteQueue> bytes = std::make_shared<ByteQueue>();
    std::optional<SnapshotWriter> writer;
};

SnapshotTaker::SnapshotTaker(InputLoop &input) : m_input(input)
{
    QObject::connect(&m_timer, &QTimer::timeout, [this] { step(); });
}

SnapshotTaker::~SnapshotTaker() = default;

void SnapshotTaker::take(Done done)
{
    finish();
    m_taking = std::make_unique<Taking>(m_input, std::move(done));
    guarded("SaveSessionSnapshot", [this] { m_taking->writer.emplace(*m_taking->bytes); });
    m_timer.start(0);
}

void SnapshotTaker::step()
{
    bool isUnderWay = false;
    guarded("SaveSessionSnapshot",
            [&] { isUnderWay = m_taking->writer && m_taking->writer->step(); });
    if (isUnderWay)
        return;
    m_timer.stop();
    const std::unique_ptr<Taking> taken = std::move(m_taking);
    taken->done(taken->writer && taken->writer->succeeded() ? taken->bytes : nullptr);
}

void SnapshotTaker::finish()
{
    while (m_taking)
        step();
}
