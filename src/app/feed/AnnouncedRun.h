#pragma once

#include <QString>

#include <optional>

/// What the first record of a run tells of it.
struct AnnouncedRun
{
    qint32 number = 0;
    QString sessionCode, eventName, runName;
};

/// Of either format. Nothing for a line without a run record, or with a garbled one.
std::optional<AnnouncedRun> readRun(QByteArrayView line);
