#pragma once

#include <functional>

class QObject;

/// When the system asks the program to end, as at log-out, the event loop calls this, once. For as
/// long as the owner lives.
void onEndSignal(QObject *owner, std::function<void()> end);
