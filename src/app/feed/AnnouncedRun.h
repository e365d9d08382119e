#pragma once

#include <QString>

#include <optional>

/// What the first record of a run tells of it.
struct AnnouncedRun
{
    qint32 number = 0;
    QString sessionCode, eventName, runName;

    static AnnouncedRun present(); ///< that of the session in memory
    QString title() const; ///< for the user
    /// An RMonitor server has a number for that, too: what it tells goes on with the session that
    /// is there.
    bool isNone() const;
};

/// Of either format. Nothing for a line without a run record, or with a garbled one.
std::optional<AnnouncedRun> readRun(QByteArrayView line);
