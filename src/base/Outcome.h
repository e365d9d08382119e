#pragma once

#include <QString>

/// How something ended that can fail: true, or false with a reason that the user can be shown.
struct Outcome
{
    bool succeeded = false;
    QString reason;

    explicit operator bool() const { return succeeded; }
};
