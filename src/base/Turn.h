#pragma once

#include <QDeadlineTimer>

/// Takes as many short steps of long work as fit into a turn of the event loop: some milliseconds.
/// True while more wait.
template <class Step>
bool takeTurn(Step &&step)
{
    constexpr int Milliseconds = 20;
    for (const QDeadlineTimer end(Milliseconds); !end.hasExpired();)
        if (!step())
            return false;
    return true;
}
