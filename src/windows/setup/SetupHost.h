#pragma once

#include "Colors.h"
#include "DateTimes.h"

#include <QString>

class LiveSections;
class QWidget;
class ResultsGrid;
class TRMON;
class TTimeGear;

/// What the setup window needs of the program beyond Shell. Nothing here asks for a value: the
/// window has it already.
class SetupHost
{
public:
    virtual ~SetupHost() = default;

    struct Parts
    {
        TRMON &RMonDecoder;
        TTimeGear &TimeGearDecoder;
        ResultsGrid &results;
        LiveSections &sections;
        QWidget &announcements;
        Color &AnnouncementColor;
    };
    virtual Parts parts() = 0;

    struct Server
    {
        QString address, port;
    };
    virtual Server server() = 0;
    /// Keeps it for the next start; a connection moves there at once.
    virtual void setServer(const Server &server) = 0;
    enum class Connection { Off, Trying, Connected };
    virtual Connection connection() const = 0;
    virtual void setConnected(bool wanted) = 0;

    virtual bool saveProgramSettings() = 0; ///< false: the file can't be written
    virtual void SetSessionCode(const QString &filter) = 0;
    virtual void setAverageLaptime(double seconds) = 0; ///< of the team car; 0: as it drives

    virtual void restoreSession() = 0; ///< from a file that the user chooses
    virtual void selectSession(DateTime start) = 0; ///< of the open database
    virtual QString progress() const = 0; ///< of the last load
};
