#pragma once

#include <QObject>

class TfrmMain;

/// The files that the main window writes for other programs: lap times, entry lists, announcements.
class Exports : public QObject
{
public:
    explicit Exports(TfrmMain &window);

    /// The laps as they are now; a job writes them. Without a question the file is named by the
    /// session and lies with the logs. `written` gets its name, which is empty after a failure.
    void SaveCSV(bool asksForFile, std::function<void(const QString &file)> written = {});

private:
    void SaveEntryList();
    void SaveAnnouncements();

    TfrmMain &m_window;
};
