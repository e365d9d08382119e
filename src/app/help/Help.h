#pragma once

#include "BugReport.h"

#include <QObject>

class TTimeGear;
class TfrmMain;

/// The Help menu's web pages, about box and bug report. No address is built in: they are program
/// settings, which are read when they are needed.
class Help : public QObject
{
public:
    Help(TfrmMain &window, const TTimeGear &timegear);

    void checkForUpdate();
    const QString &updateNotice() const { return m_updateNotice; } ///< for the caption

private:
    void DisplayAbout();
    void PackageAndSendFiles();
    void send(const QString &archive, const BugReportSettings &settings);

    TfrmMain &m_window;
    const TTimeGear &m_timegear;
    QString m_updateNotice;
};
