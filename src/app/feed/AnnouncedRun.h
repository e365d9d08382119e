#pragma once

#include <QByteArrayView>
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

/// "$B,8,..." or "$R" in the other format, to the end of its line; empty when there is none. In
/// front of it may stand what has lost its line end.
QByteArrayView lastRunRecord(QByteArrayView lines);
/// Of either format. Nothing for a line without a run record, or with a garbled one.
std::optional<AnnouncedRun> readRun(QByteArrayView line);
