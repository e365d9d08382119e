/*
 * Moves the program's settings between a settings file and the global variables in which the
 * program keeps them. One table binds a section and key to a variable and to flags that say when
 * it is read or written; loading, saving and the list of values kept at once are loops over that
 * table. After a load, putRight() brings unusable values into range. findFolders() has to follow a
 * load, because the folder variables then hold paths as the file stores them, which may be
 * relative to the data folder.
 */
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
#include <QFileInfo>

namespace {

// Folder is the sum 1 + 8 + 16 = 25 here, so the single flag has to be written
// ProgramSetting::Folder. Both = 3 also serves as a mask that asks whether an entry is written
// into the program settings or a template.
constexpr int ByHand = ProgramSetting::ByHand, Program = ProgramSetting::Program,
              Template = ProgramSetting::Template, Layout = ProgramSetting::Layout,
              Kept = ProgramSetting::Kept, Both = Program | Template,
              Folder = Program | Kept | ProgramSetting::Folder,
              Figure = Program | ProgramSetting::AtOnce;

/// Made before main(), while all variables hold their initial values. Some keys are misspelt in
/// every file that exists.
const ProgramSetting Table[] = {
    {u"Team", u"TeamCars", TeamCarList, Figure},
    {u"Team", u"GrowFont", GrowFont, ByHand},
    {u"Team", u"BoldFont", BoldFont, ByHand},
    {u"Options", u"FastLapMargin", FastLapMargin, ByHand},
    {u"Application", u"UseSectionTime", UseSectionTime, ByHand},
    {u"Application", u"RowSpace", RowSpace, Layout},
    {u"Layout", u"RowsToShade", RowsToShade, Both},
    {u"PitStops", u"FuelCapacity", TankCapacity, Figure},
    {u"PitStops", u"Time", PitStopTime, Figure},
    {u"PitStops", u"PitStopRange", PitStopRange, Figure},
    {u"PitStops", u"MinimumTime", MinimumPitStopTime, Both | Layout | Figure},
    {u"PitStops", u"MinimumRequiredTime", MinimumRequiredPitTime, Both | Layout | Figure},
    {u"PitStops", u"PitBoxToPitOutTime", PitBoxToPitOutTime, Both | Layout | Figure},
    {u"PitStops", u"FuelFlowRate", FuelFlowRate, Figure},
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
    {u"Playback", u"Path", PlaybackFolder, Folder},
    {u"Log", u"Path", LogFolder, Folder},
    {u"Database", u"Path", DatabaseFolder, Folder},
    {u"Database", u"LoadPath", DatabaseLoadFolder, Folder},
    {u"Database", u"InMemory", DatabaseInMemory, ByHand},
    {u"TimeGear", u"SessionFilter", SessionFilter, ByHand | Kept},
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

// The variable first goes back to its initial value, so that a key missing from the file doesn't
// leave behind what an earlier file had set. Kept entries and calls with keepsMissing skip that
// step.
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

// With the data folder "C:/Data/", "C:/Data/Logfiles/" is stored as "./Logfiles/"; a folder
// elsewhere is stored whole. folderInUse() turns the short form back by putting DataFolder in
// front, which needs it to end with a slash.
QString storedFolder(const QString &folder)
{
    return folder.startsWith(DataFolder) ? u"./"_qs + folder.mid(DataFolder.size()) : folder;
}

/// Empty when there is no such place. Where there are no drives, "D:/Logs" is none.
QString folderInUse(const QString &stored)
{
    const QString folder = folderPath(stored);
    if (folder.isEmpty() || QDir::isAbsolutePath(folder))
        return folder;
    // A colon at index 1 marks a drive path that isn't absolute on this system. Anything else
    // counts from the data folder, and cleanPath() takes out the "./" that storedFolder() has put
    // in.
    return folder.indexOf(u':') == 1 ? QString() : folderPath(QDir::cleanPath(DataFolder + folder));
}

/// The folder, made when it is missing; when that fails one in the data folder, or that itself.
QString usableFolder(const QString &stored, const QString &name)
{
    // Without cleanPath() a trailing slash would make fileName() empty, and it would never equal
    // the name. A path that ends in the usual name but has lost its parent is given up, since
    // mkpath() below would build the whole old tree again.
    QString folder = folderInUse(stored);
    // Former versions wrote the whole path of their own folder, which has been moved since.
    if (const QFileInfo former(QDir::cleanPath(folder));
        former.fileName() == name && !former.dir().exists())
        folder.clear();
    // mkpath() makes missing parents too, and also succeeds for a folder that is there already.
    for (const QString &candidate : {folder, folderPath(DataFolder + name)})
        if (!candidate.isEmpty() && QDir().mkpath(candidate))
            return candidate;
    return DataFolder;
}

/// A file can hold what the program can't work with.
void putRight()
{
    // A stored 9 becomes 6, a stored -1 becomes 0.
    for (qint32 *digits : {&TimeDecimals, &LiveSectionsDigits, &ReportsDigits, &PitStopsDigits})
        *digits = std::clamp(*digits, 0, 6);
    RowsToShade = std::max(1, RowsToShade);
    // A capacity of 2 or less, zero and negative ones included, is replaced as a whole and not
    // just raised to the limit.
    if (TankCapacity <= 2)
        TankCapacity = 18.5;
    if (TowThreshold == 70s) // older files have it in TimeGear's units; no menu sets it
        TowThreshold = 7s;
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
        // Entries with Layout alone, such as RowSpace, first get the value of the program's own
        // file. When one template sets it and the next lacks it, the value thus returns to that
        // file's and doesn't stay as the earlier template left it.
        if (!(setting.use & Both)) // set by hand, and not in each template anew
            load(setting, own);
        // A key that the template lacks leaves the present value alone.
        load(setting, settings, true);
    }
    putRight();
}

void findFolders()
{
    // These two come first: they are what the loop below falls back on.
    LogFolder = usableFolder(LogFolder, u"Logfiles"_qs);
    DatabaseFolder = usableFolder(DatabaseFolder, u"Databases"_qs);
    for (const auto &[offered, usual] : {std::pair(&DatabaseLoadFolder, &DatabaseFolder),
                                         std::pair(&PlaybackFolder, &LogFolder)}) {
        *offered = folderInUse(*offered);
        const bool isChosen = !offered->isEmpty() && *offered != DataFolder;
        // A folder to load or play from is not created. If it is missing, empty or merely the data
        // folder itself, the usual one takes its place.
        if (!isChosen || !QDir(*offered).exists())
            *offered = *usual;
    }
}

void writeProgramSettings(SettingsFile &settings, int uses)
{
    for (const ProgramSetting &setting : Table) {
        // All the asked uses must be there. Program | AtOnce = 33 takes TeamCars (33) but not
        // RowsToShade (3), as 3 & 33 is only 1.
        if ((setting.use & uses) != uses)
            continue;
        const auto section = SettingsSection::saving(settings, setting.section.toString());
        const auto write = [&](const auto &variable) {
            // A copy, so that the shortened folder goes into the file while the running program
            // keeps the full path.
            auto value = *variable.value;
            if constexpr (std::is_same_v<decltype(value), QString>) {
                if (setting.use & ProgramSetting::Folder)
                    value = storedFolder(value);
            }
            section.keep(setting.key.toString(), value);
        };
        std::visit(write, setting.variable);
    }
}

QStringList valuesKeptAtOnce()
{
    QStringList values;
    // The lambda is compiled for each type in the variant. decltype of the plain member gives its
    // declared type, so the const reference doesn't disturb the comparisons. The texts come out in
    // the table's order, and two lists can be compared entry by entry.
    const auto add = [&values](const auto &variable) {
        if constexpr (std::is_same_v<decltype(variable.initial), QString>)
            values += *variable.value;
        else if constexpr (std::is_same_v<decltype(variable.initial), Milliseconds>)
            values += QString::number(variable.value->count());
        else
            values += QString::number(*variable.value);
    };
    for (const ProgramSetting &setting : Table)
        if (setting.use & ProgramSetting::AtOnce)
            std::visit(add, setting.variable);
    return values;
}
