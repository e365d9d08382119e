#include "ProgramSettings.h"

#include "ClearSession.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "HeatMap.h"
#include "MainParts.h"
#include "MissingDatabase.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "ProgramTitle.h"
#include "RefreshTurns.h"
#include "Registry.h"
#include "SessionFiles.h"
#include "SessionStore.h"
#include "SettingsArchive.h"
#include "SettingsFile.h"
#include "SettingsSection.h"
#include "SettingsTable.h"
#include "TextLiterals.h"
#include "WindowFont.h"
#include "WindowKinds.h"

#include <QFileInfo>
#include <QScopedValueRollback>

namespace {

const QString ArchiveFilter = u"Zip Files|*.zip|All Files|*.*"_qs;

QString settingsArchive()
{
    return changeExtension(DataFilePath, u"_Settings.zip"_qs);
}

/// Until the feed describes the track
void nameUsualLines()
{
    TTrackData &track = TrackRecord;
    track.ControlLine = u"SF"_qs;
    track.PitControlLine = u"SFP"_qs;
    track.InLapSection = u"L4"_qs;
    track.OutLapSection = u"L3"_qs;
}

} // namespace

ProgramSettings::ProgramSettings(MainParts &program) : m_program(program)
{
    MainMenu &menu = program.window.menu;
    menu.mnuSaveSettings.onClick = [this] { m_program.setup.saveProgramSettings(); };
    menu.mnuLoadSettings.onClick = [this] { LoadSettings(true); };
    menu.mnuExportSettings.onClick = [this] { exportSettings(); };
    menu.mnuImportSettings.onClick = [this] { importSettings(); };
    menu.mnuCleanRegistry.onClick = [this] { cleanRegistry(); };
}

void ProgramSettings::InitForm(const QString &file)
{
    const SettingsFile settings(file);
    TfrmMain &window = m_program.window;
    window.setWindowTitle(u"%1 - Velorin %2"_qs.arg(ProgramTitle, ProgramVersion()));
    loadCommonFont(settings);
    MenuItem *const ofSession =
        CompetitorList.isEmpty() ? nullptr : m_program.templates.checkedLayout();
    window.LoadSettings(settings);
    // Whatever the settings say
    if (ofSession && m_program.templates.checkedLayout())
        ofSession->setChecked(true);
    window.setStaysOnTop(false);
    window.menu.mnuDisableDocking.setChecked(true);
    window.menu.mnuLoadTemplate.setChecked(false);
    window.menu.mnuDisableDB.setChecked(false);
    window.menu.mnuConnecttoTimingScoring.setChecked(m_program.feed.isRunning());
    loadProgramSettings(settings);
    m_keptFigures = valuesKeptAtOnce();
    if (window.menu.mnuDarkTheme.isChecked() && !settings.hasKey(u"Colors"_qs, u"Shaded"_qs))
        m_program.options.setThemeColors();
    findFolders();
    window.results.loadColumns(settings);
    window.sections.loadColumns(settings);
    const bool isFirstTime = !SessionDatabase.isOpen() && missingSessionDatabase().isEmpty();
    if (isFirstTime) { // else a session is under way
        nameUsualLines();
        openDatabase();
    }
    HoldTime = 5000;
    setHeatMapColors();
    m_program.RMonDecoder.ResetFlagsOnFirstFlag =
        window.menu.mnuResetFlagTimesonFirstFlag.isChecked();
    m_program.options.applyTheme();
    m_program.options.setTeamCar();
    m_program.options.toggleMenuItem();
    m_program.relay.toggleRelayServer();
    m_program.playback.followSettings();
    m_program.playback.clearStopPoints();
}

/// Each start begins with an empty database; the one before can still be restored.
void ProgramSettings::openDatabase()
{
    QString file = DatabaseFolder + StartUpDatabase();
    const QString last = DatabaseFolder + u"lastdatabase.abs"_qs;
    if (QFileInfo::exists(file) && !Database::moveFile(file, last))
        file = freeNumberedFile(file);
    OpenSessionDatabase(file, true);
}

bool ProgramSettings::saveProgramSettings()
{
    m_program.RMonDecoder.SaveSettings();
    m_program.TimeGearDecoder.SaveSettings();

    SettingsFile settings(OwnSettingsFile());
    settings.setText(u"Application"_qs, u"Version"_qs, ProgramVersion());
    const TfrmMain &window = m_program.window;
    const int state = window.isMinimized() ? 1 : window.isMaximized() ? 2 : 0;
    settings.setInteger(u"Application"_qs, u"WindowState"_qs, state);
    saveCommonFont(settings);
    writeProgramSettings(settings, ProgramSetting::Program);
    saveWindows(settings);
    const bool saved = settings.update();
    m_program.window.addAnnouncement(saved ? u"Saved Settings"_qs
                                           : u"Settings NOT saved: "_qs + settings.path());
    return saved;
}

void ProgramSettings::keepFigures()
{
    const QStringList figures = valuesKeptAtOnce();
    if (std::exchange(m_keptFigures, figures) == figures)
        return;
    SettingsFile settings(OwnSettingsFile());
    writeProgramSettings(settings, ProgramSetting::AtOnce);
    settings.save();
    // At the next start, the layout's template has the last word on some of them.
    if (const QString layout = m_program.templates.fileInUse(); layout != MainSettingsFile()) {
        SettingsFile file(layout);
        writeProgramSettings(file, ProgramSetting::AtOnce | ProgramSetting::Layout);
        file.save();
    }
}

void ProgramSettings::saveWindows(SettingsFile &settings)
{
    m_program.templates.finishLoading();
    m_program.window.results.saveColumns(settings);
    m_program.window.sections.saveColumns(settings);
    saveAllWindows(settings);
    std::vector<const TCompetitorInfo *> cars;
    for (const TCompetitorInfo &car : CompetitorList)
        cars.push_back(&car);
    SaveCarColors(cars);
}

void ProgramSettings::LoadSettings(bool asksForFile)
{
    const RefreshesInTurn oneWindowAtATime;
    QString file = MainSettingsFile();
    if (asksForFile)
        file = dialogs().openFile({.title = u"Load Settings"_qs,
                                   .filter = u"Configuration|*.ini|All Files|*.*"_qs,
                                   .name = file,
                                   .extension = u".ini"_qs});
    if (file.isEmpty())
        throw Cancelled(); // after an import, too: the windows stay as they are
    if (asksForFile) {
        InitForm(file);
        m_program.templates.loadSettingsAsLayout(file);
    }
    const SettingsFile settings(file);
    const std::vector forms = Form::all();
    // Some windows save themselves when they close, which must not go into the chosen file.
    for (Form *form : forms)
        if (form->isDocked() && !settings.boolean(form->section(), u"Docked"_qs))
            LoadDocking(*form, settings);
    // They find their other files beside it.
    const QScopedValueRollback folder(DataFolder, folderPath(QFileInfo(file).absolutePath()));
    const QScopedValueRollback path(DataFilePath, file);
    for (Form *form : forms)
        if (form != &m_program.window)
            guarded("LoadSettings", [&] { form->LoadSettings(settings); });
    m_program.window.keepArrangement(SettingsSection::loading(settings, u"Layout"_qs));
}

void ProgramSettings::exportSettings()
{
    const QString file = dialogs().saveFile({.title = u"Export program settings"_qs,
                                             .filter = ArchiveFilter,
                                             .name = settingsArchive(),
                                             .extension = u".zip"_qs});
    if (file.isEmpty())
        return;
    const Answer saves = dialogs().ask({.text = u"The archive gets what was saved last.\n"
                                                "Save the present settings and windows first?"_qs,
                                        .offered = {Answer::Yes, Answer::No, Answer::Cancel}});
    if (saves == Answer::Cancel || (saves == Answer::Yes && !m_program.templates.SaveTemplate({})))
        return;
    if (const Outcome packed = packSettings(file); !packed)
        dialogs().message(packed.reason);
}

void ProgramSettings::importSettings()
{
    const QString file = dialogs().openFile({.title = u"Import program settings"_qs,
                                             .filter = ArchiveFilter,
                                             .name = settingsArchive(),
                                             .extension = u".zip"_qs});
    if (file.isEmpty())
        return;
    if (const Outcome unpacked = unpackSettings(file); !unpacked)
        return dialogs().message(unpacked.reason);
    const RefreshesInTurn oneWindowAtATime;
    reloadDecoders();
    InitForm();
    LoadSettings(true);
    m_program.showVersion();
    m_program.templates.loadCheckedLayout();
}

/// A session that is under way keeps the unit that its times are in.
void ProgramSettings::reloadDecoders()
{
    TSessionInfo &session = SessionRecord;
    bool &tenths = m_program.TimeGearDecoder.InputFilters[TTimeGear::TenthsOfMilliseconds].checked;
    const std::tuple unit(tenths, session.TimeUnitFactor, session.Decimals);
    m_program.RMonDecoder.CreateFilters();
    m_program.TimeGearDecoder.CreateFilters();
    if (!CompetitorList.isEmpty())
        std::tie(tenths, session.TimeUnitFactor, session.Decimals) = unit;
}

void ProgramSettings::cleanRegistry()
{
    const bool deletesFiles = dialogs().ask({u"Delete Old Versions?"_qs}) == Answer::Yes;
    CleanVersionRegistry(deletesFiles);
}
