#include "SettingsTable.h"

#include "DisplaySettings.h"
#include "FeedSettings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "PrintJob.h"
#include "SettingsSection.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QDir>

namespace {

constexpr int ByHand = ProgramSetting::ByHand, Program = ProgramSetting::Program,
              Template = ProgramSetting::Template, Layout = ProgramSetting::Layout,
              Kept = ProgramSetting::Kept, Both = Program | Template;

/// Made before main(), while all variables hold their initial values. Some keys are misspelt in
/// every file that exists.
const ProgramSetting Table[] = {
    {u"Team", u"TeamCars", TeamCarList},
    {u"Team", u"GrowFont", GrowFont, ByHand},
    {u"Team", u"BoldFont", BoldFont, ByHand},
    {u"Options", u"FastLapMargin", FastLapMargin, ByHand},
    {u"Application", u"UseSectionTime", UseSectionTime, ByHand},
    {u"Application", u"RowSpace", RowSpace, Layout},
    {u"Layout", u"RowsToShade", RowsToShade, Both},
    {u"PitStops", u"FuelCapacity", TankCapacity},
    {u"PitStops", u"Time", PitStopTime},
    {u"PitStops", u"PitStopRange", PitStopRange},
    {u"PitStops", u"MinimumTime", MinimumPitStopTime, Both | Layout},
    {u"PitStops", u"MinimumRequiredTime", MinimumRequiredPitTime, Both | Layout},
    {u"PitStops", u"PitBoxToPitOutTime", PitBoxToPitOutTime, Both | Layout},
    {u"PitStops", u"FuelFlowRate", FuelFlowRate},
    {u"PitStops", u"WarningTheshold", PitWarningLaps, Both},
    {u"PitStops", u"AlertTheshold", PitAlertLaps, Both},
    {u"PitStops", u"Digits", PitStopsDigits, Program | Layout},
    {u"LiveSections", u"Digits", LiveSectionsDigits, Both | Layout},
    {u"Reports", u"Digits", ReportsDigits, Both | Layout},
    {u"SessionResults", u"HoldTime", HoldTime, Both | Layout},
    {u"SessionResults", u"MaxLapTime", MaxLapTime, Both},
    {u"SessionResults", u"MaxTrackTime", MaxTrackTime, ByHand},
    {u"SessionResults", u"LapFactor", LapFactor, Both},
    {u"SessionResults", u"Digits", TimeDecimals, Both},
    {u"SessionResults", u"TowThreshold", TowThreshold, Both | Layout},
    {u"SessionResults", u"LTRThreshold", LTRThreshold, Layout},
    {u"SessionResults", u"DiffThreshold", DiffThreshold, Layout},
    {u"Telemetry", u"BrakeThreshold", BrakeThreshold, Template},
    {u"Print", u"Top Margin", PrintMarginTop},
    {u"Print", u"Bottom Margin", PrintMarginBottom},
    {u"Print", u"Left Margin", PrintMarginLeft},
    {u"Print", u"Righ Margin", PrintMarginRight},
    {u"Application", u"PrintOrientation", PrintOrientation},
    {u"RelayServer", u"Address", RelayAddress},
    {u"RelayServer", u"Port", RelayPort},
    {u"ClientSocket", u"Addr", SessionServerAddress},
    {u"ClientSocket", u"Port", SessionServerPort},
    {u"Playback", u"Speed", PlaybackSpeed},
    {u"Playback", u"Path", PlaybackFolder, Program | Kept},
    {u"Log", u"Path", LogFolder, Program | Kept},
    {u"Database", u"Path", DatabaseFolder, Program | Kept},
    {u"Database", u"LoadPath", DatabaseLoadFolder, Program | Kept},
    {u"Colors", u"SessionBest", ColorSessionBest},
    {u"Colors", u"PersonalBest", ColorPersonalBest},
    {u"Colors", u"TeamCar", TeamCarColor, Both},
    {u"Colors", u"Highlight", HighlightColor, Both},
    {u"Colors", u"Title", ColorTitle, Both},
    {u"Colors", u"Flash", FlashColor, Both},
    {u"Colors", u"LappedCar", ColorLappedCar},
    {u"Colors", u"Shaded", ColorShaded},
    {u"Colors", u"DeltaR1", ColorDeltaR1},
    {u"Colors", u"DeltaR2", ColorDeltaR2},
    {u"Colors", u"DeltaR3", ColorDeltaR3},
    {u"Colors", u"DeltaR", ColorDeltaR},
    {u"Colors", u"DeltaG", ColorDeltaG},
    {u"Colors", u"Warn", ColorWarn, Both},
    {u"Colors", u"Alert", ColorAlert, Both},
};

void load(const ProgramSetting &setting, const SettingsFile &settings, bool keepsMissing = false)
{
    const auto section = SettingsSection::loading(settings, setting.section.toString());
    const auto load = [&](const auto &variable) {
        if (!keepsMissing && !(setting.use & Kept))
            *variable.value = variable.initial;
        section.keep(setting.key.toString(), *variable.value);
    };
    std::visit(load, setting.variable);
}

/// The folder, made when it is missing; when that fails one in the data folder, or that itself.
QString usableFolder(const QString &folder, const QString &name)
{
    // Where there are no drives, "D:/Logs" would be made below whatever folder is the current one.
    const auto isOnMissingDrive = [](const QString &path) {
        return QDir::isRelativePath(path) && path.indexOf(u':') == 1;
    };
    for (const QString &candidate : {folderPath(folder), folderPath(DataFolder + name)})
        if (!candidate.isEmpty() && !isOnMissingDrive(candidate) && QDir().mkpath(candidate))
            return candidate;
    return DataFolder;
}

/// A file can hold what the program can't work with.
void putRight()
{
    for (qint32 *digits : {&TimeDecimals, &LiveSectionsDigits, &ReportsDigits, &PitStopsDigits})
        *digits = std::clamp(*digits, 0, 6);
    RowsToShade = std::max(1, RowsToShade);
    if (TankCapacity <= 2)
        TankCapacity = 18.5;
    // Initial values of former versions, which counted in the units of a feed: nobody chose them.
    if (TowThreshold == 70s)
        TowThreshold = 7s;
    if (MaxLapTime == 20min)
        MaxLapTime = 2min;
}

} // namespace

void loadProgramSettings(const SettingsFile &settings)
{
    for (const ProgramSetting &setting : Table)
        load(setting, settings);
    putRight();
}

void loadLayoutSettings(const SettingsFile &settings)
{
    const SettingsFile own(MainSettingsFile());
    for (const ProgramSetting &setting : Table) {
        if (!(setting.use & Layout))
            continue;
        if (!(setting.use & Both)) // set by hand, and not in each template anew
            load(setting, own);
        load(setting, settings, true);
    }
    putRight();
}

void findFolders()
{
    LogFolder = usableFolder(LogFolder, u"Logfiles"_qs);
    DatabaseFolder = usableFolder(DatabaseFolder, u"Databases"_qs);
    for (QString *offered : {&DatabaseLoadFolder, &PlaybackFolder}) {
        *offered = folderPath(*offered);
        if (offered->isEmpty() || !QDir(*offered).exists())
            *offered = DataFolder;
    }
}

void writeProgramSettings(SettingsFile &settings, ProgramSetting::Use use)
{
    for (const ProgramSetting &setting : Table) {
        if (!(setting.use & use))
            continue;
        const auto section = SettingsSection::saving(settings, setting.section.toString());
        std::visit(
            [&](const auto &variable) { section.keep(setting.key.toString(), *variable.value); },
            setting.variable);
    }
}
