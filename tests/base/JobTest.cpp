/*
 * Runs work in the global thread pool and checks what reaches the receiver's thread: the result,
 * an error from either step, or nothing once the receiver is gone.
 */
#include "Job.h"
#include "Host.h"
#include "Outcome.h"
#include "Printing.h"

#include <QSemaphore>
#include <QThread>

#include <gtest/gtest.h>

namespace {

void finishJobs()
{
    // The order counts: a result is queued for this thread when its work has ended, and it takes a
    // turn of the event loop to deliver it.
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::processEvents();
}

TEST(Job, bringsItsResultToTheUiThread)
{
    QObject receiver;
    QThread *worker = nullptr;
    runJob(
        &receiver, [] { return QThread::currentThread(); },
        [&](QThread *thread) {
            EXPECT_EQ(QThread::currentThread(), receiver.thread());
            worker = thread;
        });
    finishJobs();
    EXPECT_NE(worker, nullptr);
    EXPECT_NE(worker, receiver.thread());
}

TEST(Job, reportsAnErrorAndGivesAnEmptyResult)
{
    const Host before = host();
    QString reported;
    host().failed = [&](const QString &, const QString &reason) { reported += reason; };
    QObject receiver;
    // Starts as true so that the empty Outcome given after the error shows as a change.
    Outcome outcome{true};
    runJob(
        &receiver, []() -> Outcome { throw std::runtime_error("disk on fire"); },
        [&](Outcome result) {
            outcome = result;
            throw std::runtime_error(", again");
        });
    finishJobs();
    host() = before;
    EXPECT_FALSE(outcome);
    EXPECT_EQ(reported, "disk on fire, again");
}

TEST(Job, dropsTheResultOfAReceiverThatIsGone)
{
    bool delivered = false;
    QSemaphore gone;
    auto receiver = std::make_unique<QObject>();
    const auto work = [&] {
        // Holds the work back until the receiver is destroyed, so the result surely comes too
        // late.
        gone.acquire();
        return 1;
    };
    runJob(receiver.get(), work, [&](int) { delivered = true; });
    receiver.reset();
    gone.release();
    finishJobs();
    EXPECT_FALSE(delivered);
}

} // namespace
