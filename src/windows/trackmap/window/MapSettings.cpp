/*
 * Keeps a map window's options, place, map file and background picture from one run to the next.
 * Loading and saving share one list of options, and the section passed in decides the direction.
 * The primary map has its options in [TrackMap]; the others copy what the primary map holds and
 * then read their own section, so the primary one has to be loaded first. Choosing a map, a circle
 * or a picture is written at once, without waiting for SaveSettings.
 */
#include "CarTracker.h"

#include "DataFiles.h"
#include "Dialogs.h"
#include "FormSettings.h"
#include "Host.h"
#include "MapsFolder.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "SettingsFile.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"

#include <QFileInfo>

/// A map window's settings, and its files.

namespace {

const QString TrackMap = u"TrackMap"_qs;

// The section works on a plain bool, so the check mark is copied out first, and set again only
// when keep answers true.
void keepCheck(const SettingsSection &section, const QString &key, MenuItem &item)
{
    if (bool isChecked = item.isChecked(); section.keep(key, isChecked))
        item.setChecked(isChecked);
}

QString nameOf(const QString &path)
{
    return QFileInfo(filePath(path)).fileName();
}

/// At once, like the map: else the next start hides it behind the circle, or asks for one again.
void keepCircleTrack(const TfrmCarTracker &map)
{
    const MenuItem &item = map.menu.mnuCircleTrack;
    for (const QString &file : {OwnSettingsFile(), shell().layoutFile()})
        SettingsFile(file, SettingsFile::Direct)
            .setBoolean(map.section(), item.name, item.isChecked());
}

} // namespace

void TfrmCarTracker::FormCreate()
{
    if (m_kind != Kind::Further) // that one is told where its settings are
        LoadSettings(SettingsFile(MainSettingsFile()));
}

void TfrmCarTracker::keepMapOptions(const SettingsSection &section)
{
    look.keepOwn(section);
    section.keep(u"RegNr1"_qs, compared.RegNr1);
    section.keep(u"RegNr2"_qs, compared.RegNr2);
    section.keep(u"Angle"_qs, projection.Angle);
    keepCheck(section, u"HidePitCars"_qs, menu.mnuHidePitCars);
    // A map that is not primary saves the common part but does not load it, so that what it copied
    // from the primary map stays.
    if (m_kind == Kind::Primary || section.isSaving())
        look.keepCommon(section);
}

/// The other maps begin as the primary one is, which has read [TrackMap] for all.
void TfrmCarTracker::loadMapOptions(const SettingsFile &settings)
{
    if (m_kind == Kind::Primary) {
        keepMapOptions(SettingsSection::loading(settings, TrackMap));
        if (const QString image = settings.text(TrackMap, u"BackgroundImage"_qs); !image.isEmpty())
            DisplayImage->BackgroundImage.load(filePath(image));
        return;
    }
    // These copies must come before keepMapOptions below, which starts from them and lets the
    // window's own section have the last word. MinSpacing is not taken over.
    if (PrimaryMap) {
        look = PrimaryMap->look;
        look.MinSpacing = 0;
        projection.Angle = PrimaryMap->projection.Angle;
        menu.mnuHidePitCars.setChecked(PrimaryMap->menu.mnuHidePitCars.isChecked());
        DisplayImage->BackgroundImage = PrimaryMap->DisplayImage->BackgroundImage;
    }
    keepMapOptions(SettingsSection::loading(settings, section()));
}

void TfrmCarTracker::LoadSettings(const SettingsFile &settings)
{
    // Taken before loading, which may change DefaultCarColor. Cars that still have the former
    // default follow to the new one; other colours stay as they are.
    const Color formerDefault = DefaultCarColor;
    LoadFormSettings(*this, settings);
    loadMapOptions(settings);
    for (TCompetitorInfo &car : CompetitorList)
        if (car.CarColor == formerDefault)
            car.CarColor = DefaultCarColor;

    const bool isPrimary = m_kind == Kind::Primary;
    const bool isShown = settings.boolean(section(), u"Visible"_qs);
    // A docked window has a place only if its DockSite is stored, a floating one only if it was
    // visible. A primary map without a place goes into the panel.
    const bool hasPlace = settings.boolean(section(), u"Docked"_qs)
        ? settings.hasKey(section(), u"DockSite"_qs)
        : isShown;
    if (isPrimary && !hasPlace)
        dockIntoPanel();
    else
        LoadDocking(*this, settings);

    // Only while no map is loaded, so that settings read later, as by loadOtherSettings, do not
    // replace the map on screen.
    if (isPrimary && TrackMapFile.isEmpty()) {
        MapsFolder = findMapsFolder(settings.text(TrackMap, u"Path"_qs));
        m_wantedFile = filePath(settings.text(TrackMap, u"filename"_qs, u"map.csv"_qs));
        // A relative name, or a path that is gone, is looked up by its bare file name in
        // MapsFolder, so "map.csv" becomes MapsFolder + "map.csv". MapsFolder must therefore end
        // with a separator.
        if (!QFileInfo(m_wantedFile).isAbsolute() || !QFileInfo::exists(m_wantedFile))
            m_wantedFile = MapsFolder + nameOf(m_wantedFile);
        // If the file is missing, m_wantedFile still keeps its name, and SaveSettings writes it
        // again instead of losing the choice.
        if (QFileInfo(m_wantedFile).isFile())
            LoadMapFile(m_wantedFile, false);
    }
    UpdateMenuItems();
}

void TfrmCarTracker::SaveSettings(SettingsFile &settings)
{
    // Erased before anything is written, so that keys no longer in use do not linger in the
    // section.
    settings.eraseSection(section());
    SaveFormSettings(*this, settings);
    const QString options = m_kind == Kind::Primary ? TrackMap : section();
    keepMapOptions(SettingsSection::saving(settings, options));
    settings.setBoolean(options, u"Spacing"_qs, menu.mnuSpacing.isChecked());
    if (m_kind == Kind::Primary && !m_wantedFile.isEmpty()) {
        settings.setText(TrackMap, u"Path"_qs, MapsFolder);
        settings.setText(TrackMap, u"filename"_qs, nameOf(m_wantedFile));
    }
}

void TfrmCarTracker::saveEverything()
{
    labelsChanged(true);
    SettingsFile settings(OwnSettingsFile());
    SaveSettings(settings);
    settings.save();
    SettingsFile colors(DataFolder + u"CarColors.ini"_qs);
    colors.setInteger(u"default"_qs, u"CarColor"_qs, DefaultCarColor);
    colors.setInteger(u"default"_qs, u"PenColor"_qs, 0);
    updateDataFile(colors);
}

// The map

bool TfrmCarTracker::LoadMapFile(QString fileName, bool mayAsk)
{
    // All windows share one outline, so any other window hands the call to the primary map, whose
    // projection and m_wantedFile then take the result.
    if (PrimaryMap && PrimaryMap != this)
        return PrimaryMap->LoadMapFile(fileName, mayAsk);
    if (fileName == MapsFolder)
        fileName += u"map.csv"_qs;
    QString record;
    Outcome loaded = findOutlineFile(fileName);
    if (loaded)
        loaded = readMap(fileName, projection, record);
    // Success means that this file is now the shown map and has points, whatever loaded says.
    // Otherwise m_wantedFile keeps its former name.
    const bool isThere = TrackMapFile == fileName && !TrackOutline.empty();
    if (isThere)
        m_wantedFile = fileName;
    redrawAllMaps();
    // Without leave to ask, as at the start, a failure is only announced and no dialog holds up
    // the program.
    if (!loaded)
        mayAsk ? dialogs().message(loaded.reason) : host().announce(loaded.reason);
    offerTrackRecord(record, mayAsk);
    return isThere;
}

/// It is applied either way. The answer says whether it also takes the place of the feed's next
/// one.
void TfrmCarTracker::offerTrackRecord(const QString &record, bool mayAsk)
{
    if (record.isEmpty() || !shell().overrideTrackRecord(record))
        return;
    shell().ProcessInputLine(record);
    const Dialogs::Question question{
        .text = u"Track Definition found. Use supplied track definition?"_qs, .milliseconds = 5000};
    // If mayAsk is false, no question is put and it counts as a no. The override is then
    // withdrawn, though the record has already been processed.
    if (!mayAsk || dialogs().ask(question) != Answer::Yes)
        shell().overrideTrackRecord({});
}

void TfrmCarTracker::LoadMap()
{
    // The file dialog runs an event loop in which the primary map may be closed. The QPointer is
    // then null and nothing more is done.
    const QPointer<TfrmCarTracker> owner = &primary();
    const QString file =
        dialogs().openFile({.title = u"Load Track Map"_qs,
                            .filter = u"Map File|*.csv;*.zip|All Files|*.*"_qs,
                            .name = QFileInfo::exists(TrackMapFile) ? TrackMapFile : QString(),
                            .folder = QFileInfo(MapsFolder).isDir() ? MapsFolder : DataFolder});
    if (file.isEmpty() || !owner)
        return;
    const QString formerFolder =
        std::exchange(MapsFolder, folderPath(QFileInfo(file).absolutePath()));
    // This must come before LoadMapFile, which may set an override from the new map; afterwards it
    // would wipe out that one.
    shell().overrideTrackRecord({});
    if (!owner->LoadMapFile(file)) {
        MapsFolder = formerFolder;
        return;
    }
    owner->menu.mnuCircleTrack.setChecked(false); // it would hide the map
    MapsFolder = folderPath(QFileInfo(TrackMapFile).absolutePath()); // an archive may have folders
    rememberMapsFolder();
    SettingsFile settings(OwnSettingsFile());
    settings.setText(TrackMap, u"filename"_qs, nameOf(TrackMapFile));
    settings.setText(TrackMap, u"Path"_qs, MapsFolder);
    settings.save();
    keepCircleTrack(*owner);
    announceChange(Change::Track);
}

void TfrmCarTracker::takeCircle()
{
    // Checked first, because keepCircleTrack stores the state of the menu item.
    menu.mnuCircleTrack.setChecked(true);
    UpdateMenuItems();
    keepCircleTrack(*this);
    host().announce(u"No track map yet: the cars run on a circle. Its menu has Load Map."_qs);
}

void TfrmCarTracker::SetBackgroundImage()
{
    const QString key = u"BackgroundImage"_qs;
    const QString file = dialogs().openFile(
        {.filter = u"Image Files|*.bmp;*.jpg;*.gif|All Files|*.*"_qs,
         .name = filePath(SettingsFile(MainSettingsFile()).text(TrackMap, key))});
    if (file.isEmpty())
        return;
    const bool isRead = DisplayImage->BackgroundImage.load(file);
    // Redrawn before the result is looked at, since a failed load leaves the pixmap null. The
    // stored path changes only after a success.
    redraw();
    if (!isRead)
        return dialogs().message(
            u"Error opening Background Image:%1. Please check file and file format."_qs.arg(file));
    SettingsFile(OwnSettingsFile(), SettingsFile::Direct).setText(TrackMap, key, file);
}

void TfrmCarTracker::ClearBackgroundImage()
{
    DisplayImage->BackgroundImage = {};
    redraw();
    SettingsFile(OwnSettingsFile(), SettingsFile::Direct)
        .deleteKey(TrackMap, u"BackgroundImage"_qs);
}

void TfrmCarTracker::loadOtherSettings()
{
    const QString file = dialogs().openFile(
        {.filter = u"Template File|*.ini|All Files|*.*"_qs, .name = MainSettingsFile()});
    if (!file.isEmpty())
        LoadSettings(SettingsFile(file));
}
