#include "EndSignals.h"

#include <QCoreApplication>
#include <QEvent>
#include <QSocketNotifier>

#include <cerrno>
#include <csignal>
#include <cstdlib>

#include <fcntl.h>
#include <unistd.h>

namespace {

int signalPipe[2] = {-1, -1};

/// Writing is about all that a signal's handler may do.
void noteSignal(int)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(signalPipe[1], "", 1);
    errno = error;
}

/// A session manager that logs out makes the application quit, which would ask each window.
class LogOut : public QObject
{
public:
    LogOut(QObject *owner, std::function<void()> end) : QObject(owner), m_end(std::move(end))
    {
        QCoreApplication::instance()->installEventFilter(this);
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::Quit)
            return false;
        m_end();
        return true;
    }

private:
    std::function<void()> m_end;
};

/// exit() destroys the objects of its thread before any static one. A function given to atexit()
/// would come behind the static objects that were made after it.
thread_local struct FirstAtExit
{
    ~FirstAtExit()
    {
        if (!save)
            return;
        save();
        std::_Exit(EXIT_FAILURE);
    }
    std::function<void()> save;
} firstAtExit;

} // namespace

ForcedExit::ForcedExit(std::function<void()> save)
{
    firstAtExit.save = std::move(save);
    std::signal(SIGPIPE, SIG_IGN); // drawing for a server that is gone would end us at once
}

ForcedExit::~ForcedExit()
{
    firstAtExit.save = nullptr;
}

void onEndSignal(QObject *owner, std::function<void()> end)
{
    if (signalPipe[0] < 0 && pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto *notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, owner);
    const auto endOnce = [notifier, end = std::move(end)] {
        if (!notifier->isEnabled())
            return;
        notifier->setEnabled(false);
        for (char noted = 0; read(signalPipe[0], &noted, 1) > 0;) {
        }
        end();
    };
    QObject::connect(notifier, &QSocketNotifier::activated, endOnce);
    new LogOut(owner, endOnce);
    for (const int number : {SIGTERM, SIGHUP, SIGINT})
        if (std::signal(number, noteSignal) == SIG_IGN) // whoever started the program wants that
            std::signal(number, SIG_IGN);
}
