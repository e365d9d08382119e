#pragma once

#include "Guarded.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThreadPool>

#include <type_traits>
#include <utility>

/// Work on finished bytes, files or the network, done on another thread. It touches nothing of the
/// session. The UI thread gets its result, unless the receiver is gone by then; after an error in
/// the work, which is reported, the result is an empty one.
///     runJob(this, [bytes] { return compressed(bytes); }, [this](QByteArray result) { ... });
template <class Work, class Done>
void runJob(QObject *receiver, Work work, Done done)
{
    QThreadPool::globalInstance()->start(
        [receiver = QPointer(receiver), work = std::move(work), done = std::move(done)]() mutable {
            std::invoke_result_t<Work> result{};
            std::exception_ptr error;
            try {
                result = work();
            } catch (...) {
                error = std::current_exception();
            }
            QCoreApplication *program = QCoreApplication::instance();
            if (!program) // it ends, and waits for its jobs
                return;
            // Only the receiver's own thread can tell whether it is still there.
            auto deliver = [receiver, error, result = std::move(result),
                            done = std::move(done)]() mutable {
                if (error)
                    guarded("background job", [&] { std::rethrow_exception(error); });
                if (receiver)
                    guarded("background job", [&] { done(std::move(result)); });
            };
            QMetaObject::invokeMethod(program, std::move(deliver), Qt::QueuedConnection);
        });
}
