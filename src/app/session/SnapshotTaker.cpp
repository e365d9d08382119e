#include "SnapshotTaker.h"

#include "Guarded.h"
#include "Snapshot.h"

struct SnapshotTaker::Taking
{
    Taking(InputLoop &input, Done whenDone) : feedWaits(input), done(std::move(whenDone)) {}
    ~Taking() { snapshot->finish(false); } // whoever waits for the rest needn't any longer

    InputLoop::Pause feedWaits;
    Done done;
    std::shared_ptr<DeflatingDevice> snapshot = std::make_shared<DeflatingDevice>();
    std::optional<SnapshotWriter> writer;
};

SnapshotTaker::SnapshotTaker(InputLoop &input) : m_input(input)
{
    QObject::connect(&m_timer, &QTimer::timeout, [this] {
        if (!m_taking->snapshot->isBusy())
            step();
    });
}

SnapshotTaker::~SnapshotTaker() = default;

std::shared_ptr<DeflatingDevice> SnapshotTaker::take(Done done)
{
    finish();
    m_taking = std::make_unique<Taking>(m_input, std::move(done));
    guarded("SaveSessionSnapshot", [this] { m_taking->writer.emplace(*m_taking->snapshot); });
    m_timer.start(1);
    return m_taking->snapshot;
}

void SnapshotTaker::step()
{
    bool isUnderWay = false;
    guarded("SaveSessionSnapshot", [&] {
        isUnderWay = m_taking->writer && m_taking->writer->step();
        if (!isUnderWay)
            m_taking->snapshot->finish(m_taking->writer && m_taking->writer->succeeded());
    });
    if (isUnderWay)
        return;
    m_timer.stop();
    const std::unique_ptr<Taking> taken = std::move(m_taking);
    if (taken->done)
        taken->done(*taken->snapshot);
}

void SnapshotTaker::finish()
{
    while (m_taking)
        step();
}
