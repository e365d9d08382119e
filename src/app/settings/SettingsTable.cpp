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
#include "Vocabulary.h"

#include <QDir>

std::span<const ProgramSetting> programSettings()
{
    constexpr int Both = ProgramSetting::Program | ProgramSetting::Template;
    constexpr int Template = ProgramSetting::Template;
    constexpr int Layout = ProgramSetting::Layout;
    constexpr int ByHand = ProgramSetting::ByHand;
    constexpr ProgramSetting::Kept Kept;
    // Some keys are misspelt in every file that exists.
    static const ProgramSetting table[] = {
        {u"Team", u"TeamCars", &TeamCarList, u""},
        {u"Team", u"GrowFont", &GrowFont, 0, ByHand},
        {u"Team", u"BoldFont", &BoldFont, 0, ByHand},
        {u"Options", u"FastLapMargin", &FastLapMargin, 0, ByHand},
        {u"Application", u"UseSectionTime", &UseSectionTime, 0, ByHand},
        {u"Application", u"RowSpace", &RowSpace, -2, Layout},
        {u"Layout", u"RowsToShade", &RowsToShade, 1, Both},
        {u"PitStops", u"FuelCapacity", &TankCapacity, 18.5},
        {u"PitStops", u"Time", &PitStopTime, 15000},
        {u"PitStops", u"PitStopRange", &PitStopRange, 0},
        {u"PitStops", u"MinimumTime", &MinimumPitStopTime, Kept, Both | Layout},
        {u"PitStops", u"MinimumRequiredTime", &MinimumRequiredPitTime, Kept, Template | Layout},
        {u"PitStops", u"PitBoxToPitOutTime", &PitBoxToPitOutTime, Kept, Template | Layout},
        {u"PitStops", u"FuelFlowRate", &FuelFlowRate, 0.0},
        {u"PitStops", u"WarningTheshold", &SessionRecord.PitWarningThreshold, 32, Both},
        {u"PitStops", u"AlertTheshold", &SessionRecord.PitAlertThreshold, 34, Both},
        {u"PitStops", u"Digits", &PitStopsDigits, 4, ProgramSetting::Program | Layout},
        {u"LiveSections", u"Digits", &LiveSectionsDigits, 4, Both | Layout},
        {u"Reports", u"Digits", &ReportsDigits, 4, Both | Layout},
        {u"SessionResults", u"HoldTime", &HoldTime, Kept, Both | Layout},
        {u"SessionResults", u"MaxLapTime", &MaxLapTime, 120'000, Both},
        {u"SessionResults", u"MaxTrackTime", &MaxTrackTime, 180'000, ByHand},
        {u"SessionResults", u"LapFactor", &LapFactor, 5, Both},
        {u"SessionResults", u"Digits", &TimeDecimals, 4, Both},
        {u"SessionResults", u"TowThreshold", &TowThreshold, Kept, Both | Layout},
        {u"SessionResults", u"LTRThreshold", &LTRThreshold, 0.1, Layout},
        {u"SessionResults", u"DiffThreshold", &DiffThreshold, 1.05, Layout},
        {u"Telemetry", u"BrakeThreshold", &BrakeThreshold, Kept, Template},
        {u"Print", u"Top Margin", &PrintMarginTop, 0.0},
        {u"Print", u"Bottom Margin", &PrintMarginBottom, 0.0},
        {u"Print", u"Left Margin", &PrintMarginLeft, 0.0},
        {u"Print", u"Righ Margin", &PrintMarginRight, 0.0},
        {u"Application", u"PrintOrientation", &PrintOrientation, Kept},
        {u"RelayServer", u"Address", &RelayAddress, u"0.0.0.0"},
        {u"RelayServer", u"Port", &RelayPort, u"9000"},
        {u"ClientSocket", u"Addr", &SessionServerAddress, u"192.168.1.20"},
        {u"ClientSocket", u"Port", &SessionServerPort, u"50005"},
        {u"Playback", u"Speed", &PlaybackSpeed, 1.0},
        {u"Playback", u"Path", &PlaybackFolder, Kept},
        {u"Log", u"Path", &LogFolder, Kept},
        {u"Database", u"Path", &DatabaseFolder, Kept},
        {u"Database", u"LoadPath", &DatabaseLoadFolder, Kept},
        {u"Colors", u"SessionBest", &ColorSessionBest, 0x800080},
        {u"Colors", u"PersonalBest", &ColorPersonalBest, 0x00FF00},
        {u"Colors", u"TeamCar", &TeamCarColor, 0x00A5FF, Both},
        {u"Colors", u"Highlight", &HighlightColor, 0x00A5FF, Both},
        {u"Colors", u"Title", &ColorTitle, 0xC0C0C0, Both},
        {u"Colors", u"Flash", &FlashColor, 0x0000FF, Both},
        {u"Colors", u"LappedCar", &ColorLappedCar, 0xC0C0C0},
        {u"Colors", u"Shaded", &ColorShaded, 0xC0C0C0},
        {u"Colors", u"DeltaR1", &ColorDeltaR1, 0x0000FF},
        {u"Colors", u"DeltaR2", &ColorDeltaR2, 0x0045FF},
        {u"Colors", u"DeltaR3", &ColorDeltaR3, 0x00A5FF},
        {u"Colors", u"DeltaR", &ColorDeltaR, 0xCBC0FF},
        {u"Colors", u"DeltaG", &ColorDeltaG, 0x008000},
        {u"Colors", u"Warn", &ColorWarn, 0x00A5FF, Both},
        {u"Colors", u"Alert", &ColorAlert, 0x0000FF, Both},
    };
    return table;
}

namespace {

template <class Value>
void setMissing(const ProgramSetting &setting, Value &value)
{
    const auto set = [&value](const auto &missing) {
        using Missing = std::decay_t<decltype(missing)>;
        if constexpr (std::is_arithmetic_v<Missing> && std::is_arithmetic_v<Value>)
            value = Value(missing);
        else if constexpr (std::is_same_v<Missing, QStringView> && std::is_same_v<Value, QString>)
            value = missing.toString();
    };
    std::visit(set, setting.missing);
}

void load(const ProgramSetting &setting, const SettingsFile &settings, bool keepsMissing = false)
{
    const auto section = SettingsSection::loading(settings, setting.section.toString());
    const auto load = [&](auto *value) {
        if (!keepsMissing)
            setMissing(setting, *value);
        section.keep(setting.key.toString(), *value);
    };
    std::visit(load, setting.value);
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
}

} // namespace

void loadProgramSettings(const SettingsFile &settings)
{
    for (const ProgramSetting &setting : programSettings())
        load(setting, settings);
    MaxLapTime = settings.integer(u"SessionResults"_qs, u"MaxLapTime"_qs, int(timeUnits(120'000)));
    MaxTrackTime =
        settings.integer(u"SessionResults"_qs, u"MaxTrackTime"_qs, int(timeUnits(180'000)));
    putRight();
}

void loadLayoutSettings(const SettingsFile &settings)
{
    constexpr int Written = ProgramSetting::Program | ProgramSetting::Template;
    const SettingsFile own(MainSettingsFile());
    for (const ProgramSetting &setting : programSettings()) {
        if (!(setting.use & ProgramSetting::Layout))
            continue;
        if (!(setting.use & Written)) // set by hand, and not in each template anew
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
    for (const ProgramSetting &setting : programSettings()) {
        if (!(setting.use & use))
            continue;
        const auto section = SettingsSection::saving(settings, setting.section.toString());
        std::visit([&](auto *value) { section.keep(setting.key.toString(), *value); },
                   setting.value);
    }
}
