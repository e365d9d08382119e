#pragma once

#include <QCoreApplication>
#include <QMetaObject>
#include <QThreadPool>

#include <functional>
#include <utility>

/// Work on finished bytes, files or the network, done on another thread. It touches nothing of the
/// session; its result comes back to the UI thread.
///     runJob([bytes] { return compressed(bytes); }, [](QByteArray result) { ... });
template <class Work, class Done>
void runJob(Work work, Done done)
{
    QThreadPool::globalInstance()->start(
        [work = std::move(work), done = std::move(done)]() mutable {
            QMetaObject::invokeMethod(
                QCoreApplication::instance(),
                [result = work(), done = std::move(done)]() mutable { done(std::move(result)); },
                Qt::QueuedConnection);
        });
}
