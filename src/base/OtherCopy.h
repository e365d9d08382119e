#pragma once

#include <QtGlobal>

#include <functional>

class QObject;

/// No program may raise the window of another, so a copy asks the other one to do it itself.

/// For as long as the owner lives.
void onCallOfOtherCopy(QObject *owner, std::function<void()> comeForward);
void callOtherCopy(qint64 process);
