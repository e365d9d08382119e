/*
 * Refreshes marked windows from a queue, one each time a single-shot timer fires. Marking puts a
 * window at the end, once, and starts the timer unless it runs; a turn takes the first and starts
 * the timer again, until one finds the queue empty. refreshMarkedWindows() takes them at once
 * instead, unless a RefreshesInTurn lives.
 */
#include "RefreshTurns.h"

#include "Form.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>

#include <deque>

namespace {

std::deque<Form *> marked;
bool feedHasBacklog = false;
int onlyInTurn = 0;

void takeTurn();

QTimer &nextTurn()
{
    static QPointer<QTimer> timer;
    if (!timer) {
        timer = new QTimer(qApp);
        timer->setSingleShot(true);
        timer->setTimerType(Qt::PreciseTimer);
        QObject::connect(timer, &QTimer::timeout, takeTurn);
    }
    return *timer;
}

void refreshFirst()
{
    Form *form = marked.front();
    // Out of the queue first, so that a mark set during its own refresh counts.
    marked.pop_front();
    form->refresh();
}

void takeTurn()
{
    if (marked.empty())
        return;
    QElapsedTimer spent;
    spent.start();
    refreshFirst();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest); // its painting counts too
    // The rest is taken also when nothing is marked: the next burst will mark something.
    const auto rest = std::chrono::nanoseconds(feedHasBacklog ? 3 * spent.nsecsElapsed() : 0);
    // With a backlog, 20 ms of work give 60 ms of rest: a quarter of the time.
    nextTurn().start(std::chrono::ceil<std::chrono::milliseconds>(rest));
}

} // namespace

void markForRefresh(Form &form)
{
    if (!isMarkedForRefresh(form))
        marked.push_back(&form);
    if (!nextTurn().isActive())
        nextTurn().start(0);
}

void unmarkForRefresh(const Form &form)
{
    // The queue holds bare pointers, so a window has to be taken out before it is destroyed.
    std::erase(marked, &form);
}

bool isMarkedForRefresh(const Form &form)
{
    return std::ranges::find(marked, &form) != marked.end();
}

void refreshMarkedWindows()
{
    if (onlyInTurn > 0)
        return;
    // One that marks itself again waits for its turn.
    for (size_t left = marked.size(); left > 0 && !marked.empty(); --left)
        refreshFirst();
}

RefreshesInTurn::RefreshesInTurn()
{
    ++onlyInTurn;
}

RefreshesInTurn::~RefreshesInTurn()
{
    --onlyInTurn;
}

void setFeedBacklog(bool hasBacklog)
{
    feedHasBacklog = hasBacklog;
}
