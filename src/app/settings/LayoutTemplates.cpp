#include "LayoutTemplates.h"

#include "Dialogs.h"
#include "DisplaySettings.h"
#include "DockHost.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "MainParts.h"
#include "Model.h"
#include "Paths.h"
#include "RefreshTurns.h"
#include "RunType.h"
#include "SettingsSection.h"
#include "SettingsTable.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Track.h"
#include "Turn.h"
#include "Vocabulary.h"
#include "WindowKinds.h"

#include <QApplication>
#include <QFileInfo>
#include <QScopedValueRollback>

namespace {

const QString TemplateFilter = u"Templates|*.ini|All Files|*.*"_qs;

/// What a finishing position, a lap in the lead and most of them are worth.
void readPoints()
{
    const SettingsFile file(DataFolder + u"Points.txt"_qs);
    const QString section = u"Points"_qs;
    const auto key = [](int position) { return u"P%1"_qs.arg(position); };
    int last = 0;
    while (file.hasKey(section, key(last + 1)) && last < Limits::Positions)
        ++last;
    PointsTable.clear();
    PointsTable.resize(last + 2);
    for (int position = 1; position <= last; ++position)
        PointsTable[position] = file.integer(section, key(position));
    LapLedPoints = file.integer(section, u"LapLed"_qs);
    MostLapsLedPoints = file.integer(section, u"MostLed"_qs);
}

} // namespace

LayoutTemplates::LayoutTemplates(MainParts &program) : m_program(program)
{
    MainMenu &menu = program.window.menu;
    QObject::connect(&m_steps, &QTimer::timeout, [this] {
        // A layout frees windows: not one whose menu or dialog is open.
        if (!QApplication::activeModalWidget() && !QApplication::activePopupWidget())
            guarded("LoadTemplate", [this] {
                takeTurn([this] {
                    continueLoading();
                    return m_loading.has_value();
                });
            });
    });
    menu.mnuLoadTemplate.onClick = [this](MenuItem *sender) { LoadTemplate(sender); };
    menu.mnuSaveTemplate.onClick = [this](MenuItem *sender) { SaveTemplate(sender); };
    for (const Layout &layout : layouts())
        layout.item->onClick = [this](MenuItem *sender) { LoadTemplate(sender); };
}

std::vector<LayoutTemplates::Layout> LayoutTemplates::layouts() const
{
    MainMenu &menu = m_program.window.menu;
    return {{&menu.mnuRaceOval, u'R'},       {&menu.mnuPracticeOval, u'P'},
            {&menu.mnuQualifyingOval, u'Q'}, {&menu.mnuRaceRoad, u'R'},
            {&menu.mnuPracticeRoad, u'P'},   {&menu.mnuQualifyingRoad, u'Q'}};
}

QString LayoutTemplates::templateOf(const MenuItem &item) const
{
    return changeExtension(DataFilePath, u"_%1.ini"_qs.arg(item.name.mid(3)));
}

QString LayoutTemplates::templateOrSettings(const MenuItem &item) const
{
    const QString file = templateOf(item);
    return QFileInfo::exists(file) ? file : MainSettingsFile();
}

MenuItem *LayoutTemplates::checkedLayout() const
{
    for (const Layout &layout : layouts())
        if (layout.item->isChecked())
            return layout.item;
    return nullptr;
}

QString LayoutTemplates::currentFile() const
{
    const MenuItem *item = checkedLayout();
    return item ? templateOf(*item) : OwnSettingsFile();
}

QString LayoutTemplates::fileInUse() const
{
    const MenuItem *item = checkedLayout();
    return item ? templateOrSettings(*item) : MainSettingsFile();
}

void LayoutTemplates::loadCheckedLayout()
{
    MenuItem *item = checkedLayout();
    if (!item)
        return loadSettingsAsLayout(MainSettingsFile());
    if (CompetitorList.isEmpty())
        choose(*item);
    load(templateOrSettings(*item));
}

void LayoutTemplates::loadSettingsAsLayout(const QString &file)
{
    const QScopedValueRollback holdTime(HoldTime); // only a template sets it
    if (!checkedLayout())
        load(file);
}

QString LayoutTemplates::fileToLoad(MenuItem *sender)
{
    MainMenu &menu = m_program.window.menu;
    if (sender == &menu.mnuLoadTemplate)
        return dialogs().openFile({.title = u"Display Template"_qs,
                                   .filter = TemplateFilter,
                                   .folder = DataFolder,
                                   .extension = u".ini"_qs});
    choose(*sender);
    return templateOrSettings(*sender);
}

void LayoutTemplates::choose(MenuItem &item)
{
    const bool isForWindowsAlone = !CompetitorList.isEmpty() && isRunTypeTold();
    for (const Layout &layout : layouts())
        if (layout.item == &item && item.isChecked() && !isForWindowsAlone) {
            takeRunType(QChar(layout.runType));
            if (isRMonitor(SessionRecord.SessionCode))
                m_program.RMonDecoder.storeChosenType();
        }
    item.setChecked(true);
    followTrackKind();
}

void LayoutTemplates::followTrackKind()
{
    const MainMenu &menu = m_program.window.menu;
    if (!isTrackKindKnown())
        TrackRecord.IsOval = menu.mnuRaceOval.isChecked() || menu.mnuPracticeOval.isChecked()
            || menu.mnuQualifyingOval.isChecked();
}

void LayoutTemplates::LoadTemplate(MenuItem *sender)
{
    if (const QString file = fileToLoad(sender); !file.isEmpty())
        loadInSteps(file);
}

void LayoutTemplates::followSession(MenuItem &layout)
{
    choose(layout);
    if (QFileInfo::exists(templateOf(layout)))
        return loadInSteps(templateOf(layout));
    m_program.window.addAnnouncement(
        u"%1 has no saved layout: the windows stay."_qs.arg(layout.caption()));
}

void LayoutTemplates::loadInSteps(const QString &file)
{
    beginLoading(file);
    m_steps.start(5);
}

void LayoutTemplates::load(const QString &file)
{
    beginLoading(file);
    finishLoading();
}

void LayoutTemplates::beginLoading(const QString &file)
{
    TfrmMain &window = m_program.window;
    window.addAnnouncement(u"Loading Template %1."_qs.arg(file));
    const SettingsFile &settings = m_loading.emplace(file);
    m_nextKind = 0;
    loadLayoutSettings(settings);
    window.results.loadColumns(settings);
    window.sections.loadColumns(settings);
    window.menu.mnuDisableDocking.setChecked(true);
    readPoints();
}

void LayoutTemplates::continueLoading()
{
    const RefreshesInTurn oneWindowAtATime;
    if (m_nextKind < windowKinds().size())
        return loadLayoutOf(windowKinds()[m_nextKind++], *m_loading);
    m_program.window.pgMaster->setCurrentIndex(0); // panels out of sight take no sizes
    m_program.window.keepArrangement(SettingsSection::loading(*m_loading, u"Layout"_qs));
    TfrmDockHost &host = TfrmDockHost::instance();
    host.setVisible(host.pgPageControl->showsForm()
                    && m_loading->boolean(host.section(), u"Visible"_qs, true));
    const QString file = m_loading->path();
    m_loading.reset();
    m_steps.stop();
    m_program.options.toggleMenuItem();
    m_program.window.addAnnouncement(u"Template %1 loaded."_qs.arg(file));
}

void LayoutTemplates::finishLoading()
{
    while (m_loading)
        continueLoading();
    refreshMarkedWindows();
}

bool LayoutTemplates::SaveTemplate(MenuItem *sender)
{
    QString file = currentFile();
    bool hasSettings = true;
    if (sender)
        file = dialogs().saveFile({.title = u"Display Template"_qs,
                                   .filter = TemplateFilter,
                                   .name = file,
                                   .extension = u".ini"_qs});
    else
        hasSettings = m_program.settings.saveProgramSettings();
    if (file.isEmpty())
        return false;
    SettingsFile settings(file);
    writeProgramSettings(settings, ProgramSetting::Template);
    m_program.settings.saveWindows(settings);
    const bool isSaved = settings.update();
    const QString result = isSaved ? u"Template %1 saved."_qs : u"Template %1 NOT saved."_qs;
    m_program.window.addAnnouncement(result.arg(file));
    return hasSettings && isSaved;
}
