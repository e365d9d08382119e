#pragma once

#include <functional>

class QObject;

/// When the system asks the program to end, as at log-out, the event loop calls this, once. For as
/// long as the owner lives.
void onEndSignal(QObject *owner, std::function<void()> end);

/// When the screen's server is gone, its libraries call exit() from within the event loop. That
/// would destroy the global objects under the threads that still use them. While one of these
/// lives, its thread calls `save` instead, and then the process ends with nothing destroyed.
class ForcedExit
{
public:
    explicit ForcedExit(std::function<void()> save);
    ~ForcedExit();

    ForcedExit(const ForcedExit &) = delete;
    ForcedExit &operator=(const ForcedExit &) = delete;
};
