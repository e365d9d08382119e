#pragma once

#include <QString>

#include <exception>
#include <utility>

/// Writes "*** Error in <step>" to the debug log and tells the host.
void reportFailure(const char *step, const QString &reason);

/// Thrown where the user answers a command's question with Cancel: the command ends there.
struct Cancelled
{
};

/// Runs one step of the program (a record, a timer, a refresh, a cell, a command) so that an error
/// in it is reported and the program goes on. False when the step failed or was cancelled.
template <class Step>
bool guarded(const char *name, Step &&step)
{
    try {
        std::forward<Step>(step)();
        return true;
    } catch (const Cancelled &) {
    } catch (const std::exception &error) {
        reportFailure(name, QString::fromLocal8Bit(error.what()));
    } catch (...) {
        reportFailure(name, QString());
    }
    return false;
}
