#pragma once

#include <QString>

#include <functional>

/// What the code below the windows asks of whoever runs it. The defaults do nothing, so that a
/// replay or a test runs without any window; the program puts its own functions here at start.
struct Host
{
    /// A line for the announcements list.
    std::function<void(const QString &text)> announce = [](const QString &) {};
    /// How far a long operation is.
    std::function<void(const QString &text)> progress = [](const QString &) {};
    /// A message for the user. Never waits while a burst of the feed is being decoded.
    std::function<void(const QString &text)> message = [](const QString &) {};
    /// A Yes/No question; nobody there means No.
    std::function<bool(const QString &question)> confirm = [](const QString &) { return false; };
    /// The title of the main window.
    std::function<void(const QString &text)> caption = [](const QString &) {};
    /// A guarded step failed.
    std::function<void(const QString &step, const QString &reason)> failed = [](const QString &,
                                                                                const QString &) {};
    /// The flag turned cold: the logged session can be closed.
    std::function<void()> closeSession = [] {};
    /// The feed announces another run. False: its record is left out, and the session stays.
    std::function<bool()> mayBeginRun = [] { return true; };
    /// The session was emptied, for a new run or by the user.
    std::function<void()> sessionCleared = [] {};
    /// Work that can wait, in short steps until one returns false. By default it is done at once.
    using Step = std::function<bool()>;
    std::function<void(Step step)> byAndBy = [](const Step &step) {
        while (step()) {
        }
    };
    /// Another copy of the program keeps running in this process: brings its window to the front.
    std::function<void(qint64 process)> showOtherCopy = [](qint64) {};
};

Host &host();
