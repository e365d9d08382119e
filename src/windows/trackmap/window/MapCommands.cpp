#include "CarTracker.h"

#include "CarPositions.h"
#include "Derived.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "FileWriting.h"
#include "FormSettings.h"
#include "GpsCalibration.h"
#include "GridOutput.h"
#include "Guarded.h"
#include "MapPrompts.h"
#include "MapsFolder.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "Shell.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "Track.h"
#include "TrackDefinition.h"
#include "Vocabulary.h"
#include "WindowKinds.h"

/// What the items of a map's menus do. The feed runs on while a question is open.

namespace {

void hideOnMaps()
{
    QString answer;
    if (!dialogs().inputQuery(u"Hide Competitor"_qs, u"Hide Competitor"_qs, answer))
        return;
    for (const QString &number : answer.replace(u' ', u',').split(u',', Qt::SkipEmptyParts)) {
        if (HiddenOnMaps.removeAll(number) > 0)
            continue;
        const TCompetitorInfo *car = shownCar(number);
        if (!car || isActive(*car) || isInPits(*car)) {
            HiddenOnMaps += number;
            continue;
        }
        // The feed or "Hide Inactive" has taken it off the map.
        QString status = CarStatus::Active;
        if (!dialogs().inputQuery(u"Change Car Status"_qs,
                                  u"Change Car Status (%1)"_qs.arg(car->Status), status))
            continue;
        changeLiveSession([&] {
            if (TCompetitorInfo *live = liveCar(number))
                live->Status = status;
            MarkResultsChanged();
        });
    }
    redrawAllMaps();
}

void setTeamCar()
{
    TeamCarList = dialogs().inputBox(u"Set Team Car"_qs, u"Enter Car Number"_qs, TeamCarList);
    shell().setTeamCar();
}

void validateTrackmap()
{
    const QString track = dialogs().inputBox(
        u"Set New SFT"_qs, u"Enter label for new Track Control Line"_qs, TrackRecord.ControlLine);
    const QString pit = dialogs().inputBox(
        u"Set New SFP"_qs, u"Enter label for new Pit Control Line"_qs, TrackRecord.PitControlLine);
    const Outcome set = SetControlLines(track, pit);
    redrawAllMaps();
    announceChange(Change::Track);
    if (!set)
        dialogs().message(set.reason);
}

void setDefaultCarColor(bool ofAllCars)
{
    const Color former = DefaultCarColor;
    if (!askColor(DefaultCarColor))
        return;
    changeLiveSession([&] {
        for (TCompetitorInfo &car : CompetitorList)
            if (ofAllCars || car.CarColor == former)
                car.CarColor = DefaultCarColor;
    });
}

void setCustomCarColor()
{
    const QString number =
        dialogs()
            .inputBox(u"Set Custom Car Color"_qs, u"Enter Car Number to set Car Color:"_qs, {})
            .trimmed();
    const TCompetitorInfo *car = liveCar(number);
    if (!car)
        return;
    Color fill = car->CarColor, pen = car->PenColor;
    if (!askColor(fill))
        return;
    askColor(pen);
    changeLiveSession([&] {
        TCompetitorInfo *live = liveCar(number);
        if (!live)
            return;
        live->CarColor = fill;
        live->PenColor = pen;
        SaveCarColors(*live);
    });
}

void addLabels(int count, const ColoredFont &font)
{
    QStringList captions;
    while (captions.size() < std::min(count, 100)) {
        const QString number = QString::number(int(CustomLabels.size() + captions.size()) + 1);
        captions += dialogs().inputBox(u"Custom Label "_qs + number, u"Label"_qs, number);
    }
    for (const QString &caption : captions)
        CustomLabels.push_back({{}, caption, font});
}

void ClearCustomLabels(const ColoredFont &font)
{
    const Answer answer = dialogs().ask(
        {u"Clear all custom labels? This will delete all custom labels. No to change the number of "
         "custom labels without deleting all existing labels."_qs});
    int count = answer == Answer::Yes ? 0 : int(CustomLabels.size());
    if (answer != Answer::Yes)
        askNumber(u"Set Number of Custom Labels", u"Enter number of custom labels", count);
    addLabels(count - int(CustomLabels.size()), font);
    CustomLabels.resize(std::min(size_t(std::max(0, count)), CustomLabels.size()));
}

void askGpsLocation(TLabelLocations &label, const MapGeometry &projection)
{
    std::optional<QPointF> place =
        screenToGps(projection, projection.TrackPointToScreen(label.Position));
    if (!place)
        return dialogs().message(u"The map has no GPS calibration."_qs);
    if (askNumber(u"Label GPS Location", u"Enter GPS Longitude", place->rx(), BadNumber::Told)
        && askNumber(u"Label GPS Location", u"Enter GPS Latitude", place->ry(), BadNumber::Told))
        label.Position = projection.ScreenToTrack(gpsToScreen(projection, *place).toPoint());
}

void showWindow(const QString &name)
{
    if (Form *form = windowFor(name))
        form->bringUp();
}

void giveOptionsTo(MenuItem &item, const MenuHandler &handler)
{
    if (item.autoCheck)
        item.onClick = handler;
    for (MenuItem *each : item.items())
        giveOptionsTo(*each, handler);
}

} // namespace

void TfrmCarTracker::connectCommands()
{
    giveOptionsTo(menu.ppmMenu.root, [this](MenuItem *sender) { UpdateMenuItems(sender); });
    const std::pair<MenuItem &, MenuHandler> commands[] = {
        {menu.mnuDockMap, [this] { DockMap(); }},
        {menu.mnuLoadMap, [this] { LoadMap(); }},
        {menu.mnuShowLegend, [] { showWindow(u"frmLegend"_qs); }},
        {menu.mnuPostPitSettings, [] { showWindow(u"frmPostPitCar"_qs); }},
        {menu.mnuSaveBitmap, [this] { saveImage(); }},
        {menu.mnuSaveSettings, [this] { saveEverything(); }},
        {menu.mnuLoadSettings, [this] { loadOtherSettings(); }},
        {menu.mnuLoadLabels,
         [this] { LoadMapFile(TrackMapFile.isEmpty() ? MapsFolder : TrackMapFile); }},
        {menu.mnuPrint, [this] { PrintMapPage(); }},
        {menu.mnuCopytoClipboard, [this] { CopyImageToClipboard(this); }},
        {menu.mnuCircleTrack, [this] { setCircleTrack(); }},
        {menu.mnuCompare2Laps, [this] { compareTwoLaps(); }},
        {menu.mnuCompare2Cars, [this] { compareTwoCars(); }},
        {menu.mnuSetSF, [this] { SetSF(); }},
        {menu.mnuBackgroundImage, [this] { SetBackgroundImage(); }},
        {menu.mnuClearBackgroundImage, [this] { ClearBackgroundImage(); }},
        {menu.mnuHighlightCar, setTeamCar},
        {menu.mnuHideCar, hideOnMaps},
        {menu.mnuUnstickCars, UnstickCars},
        {menu.mnuValidateTrackmap, validateTrackmap},
    };
    for (const auto &[item, handler] : commands)
        item.onClick = handler;
    connectColors();
    connectFonts();
    connectNumbers();
    connectLabels();
}

void TfrmCarTracker::connectColors()
{
    const auto connect = [](MenuItem &item, std::function<void()> ask) {
        item.onClick = [ask] {
            ask();
            redrawAllMaps(); // some of the colours are those of all
        };
    };
    const std::pair<MenuItem &, Color *> colors[] = {
        {menu.mnuSetTrackColor, &look.TrackColor},
        {menu.mnuPitColor, &ColorInPits},
        {menu.mnuSetLabelColor, &look.LabelColor},
        {menu.mnuSetBackgroundColor, &look.BGColor},
        {menu.mnuCautionColor, &look.CautionColor},
        {menu.mnuSetLeader, &look.LeaderColor},
        {menu.mnuSetSlowCar, &look.SlowColor},
        {menu.mnuSetPPS, &look.PostPitCarColor},
        {menu.mnuSetTop6Color, &look.Top6Color},
        {menu.mnusetOthersColor, &look.NonTop6Color},
        {menu.mnusetBumpColor, &look.BumpColor},
        {menu.mnuProjP1Color, &look.ProjP1Color},
        {menu.mnuAlternateTireColor, &ColorAlternateTires},
        {menu.mnuDeltaR1, &ColorDeltaR1},
        {menu.mnuDeltaR2, &ColorDeltaR2},
        {menu.mnuDeltaR3, &ColorDeltaR3},
        {menu.mnuDeltaR, &ColorDeltaR},
        {menu.mnuDeltaG, &ColorDeltaG},
    };
    for (const auto &[item, color] : colors)
        connect(item, [color = color, title = item.caption()] { askColor(*color, title); });
    connect(menu.mnuSetAllDeltaColors, [this] {
        for (MenuItem *item : {&menu.mnuDeltaR1, &menu.mnuDeltaR2, &menu.mnuDeltaR3,
                               &menu.mnuDeltaR, &menu.mnuDeltaG})
            item->click();
    });
    connect(menu.mnuSetTeam, [this] {
        const bool isOneColor = look.PostPitCarColor == look.TeamCarColor;
        if (askColor(look.TeamCarColor) && isOneColor)
            look.PostPitCarColor = look.TeamCarColor;
    });
    connect(menu.mnuSetDefaultCar, [] { setDefaultCarColor(false); });
    connect(menu.mnuResetCarColors, [] { setDefaultCarColor(true); });
    connect(menu.mnuSetCustomCarColor, setCustomCarColor);
}

void TfrmCarTracker::connectFonts()
{
    const std::pair<MenuItem &, QFont *> fonts[] = {
        {menu.mnuMapFont, &look.MapFont.font},
        {menu.mnuSetCarFont, &look.CarFont.font},
        {menu.mnuTrackTemperatureFont, &look.TemperatureFont.font}};
    for (const auto &[item, font] : fonts)
        item.onClick = [this, font = font] {
            if (askFont(*font))
                redraw();
        };
    menu.mnuCustomLabelFont.onClick = [this] {
        if (!askFont(look.CustomFont.font))
            return;
        for (TLabelLocations &label : CustomLabels)
            label.Font = look.CustomFont;
        labelsChanged(true);
    };
}

void TfrmCarTracker::connectNumbers()
{
    const auto connect = [this](MenuItem &item, QStringView title, QStringView prompt, auto &value,
                                BadNumber bad = BadNumber::Ignored) {
        item.onClick = [=, this, &value](MenuItem *sender) {
            if (!sender->autoCheck || sender->isChecked())
                askNumber(title, prompt, value, bad);
            UpdateMenuItems();
        };
    };
    connect(menu.mnuSmoothing, u"Smooth Factor", u"Smooth Factor", look.SmoothFactor);
    connect(menu.mnuTrackWidth, u"Track Width", u"Track Width", look.TrackWidth);
    connect(menu.mnuMinSpacing, u"Minimum Spacing", u"Distance between Cars. <5: auto space",
            look.MinSpacing);
    connect(menu.mnuPostPitSize, u"set Post Pit Car Size",
            u"Enter pixels wide to draw Post Pit Car", look.PostPitSize);
    connect(menu.mnuTireType, u"Set Tire Type Outline Width",
            u"Enter thickness of outline to highlight Tire Type", look.EdgeWidth);
    connect(menu.mnuGPSCarSize, u"GPS Car Size", u"Enter size of GPS cars in pixels", look.GPSSize,
            BadNumber::Told);
    connect(menu.mnuGPSSpeedThreshold, u"GPS Speed Threshold",
            u"Enter speed below which will render GPS position", look.GPSSpeedThreshold);
    connect(menu.mnuBlueFlagEligible, u"Set Blue Flag Threshold", u"Enter gap time to monitor",
            BlueFlagThreshold);

    menu.mnuRefreshInterval.onClick = [this] {
        if (askNumber(u"Refresh Rate", u"Refresh Rate (ms)", look.RefreshInterval, BadNumber::Told))
            applyRefreshInterval();
    };
    menu.mnuCautionSpeed.onClick = [this] {
        if (!askNumber(u"Caution Speed", u"Full Course Caution Speed (mph)", CautionSpeed))
            dialogs().message(u"Failed to set caution speed, please enter numeric mph"_qs);
    };
    menu.mnuCarTransparency.onClick = [this] {
        int percent = roundToInt32(look.CarAlpha * 100 / 255.0);
        if (askNumber(u"Car Transparency", u"Car Transparency (%)", percent, BadNumber::Told))
            look.CarAlpha = std::clamp(roundToInt32(percent * 255.0 / 100), 25, 255);
    };
    menu.mnuTransparency.onClick = [this] { setWindowOpacity(askOpacity(windowOpacity())); };
    menu.mnuFlagTransparency.onClick = [this] {
        DisplayImage->flagOpacity = askOpacity(DisplayImage->flagOpacity);
        redraw();
    };
}

void TfrmCarTracker::connectLabels()
{
    menu.mnuAddCustom.onClick = [this] {
        int count = 1;
        askNumber(u"Add Custom Labels",
                  u"Number of labels to add (%1+)"_qs.arg(CustomLabels.size()), count);
        addLabels(count, look.CustomFont);
        labelsChanged(true);
    };
    menu.mnuClearCustomLabels.onClick = [this] {
        ClearCustomLabels(look.CustomFont);
        labelsChanged(true);
    };
    // On a copy: a new run reads the labels anew.
    const auto edit = [this](MenuItem &item, std::function<void(TLabelLocations &)> change) {
        item.onClick = [this, change] {
            const auto index = size_t(DisplayImage->SelectedLabel);
            if (index >= CustomLabels.size())
                return;
            TLabelLocations label = CustomLabels[index];
            change(label);
            CustomLabels.at(index) = label;
            labelsChanged(true);
        };
    };
    edit(menu.mnuEditLabel, [this](TLabelLocations &label) {
        label.Caption = dialogs().inputBox(
            u"Custom Label %1"_qs.arg(DisplayImage->SelectedLabel + 1), u"Label"_qs, label.Caption);
    });
    edit(menu.mnuCustomFont, [](TLabelLocations &label) { askFont(label.Font.font); });
    edit(menu.mnuGPSLocation,
         [this](TLabelLocations &label) { askGpsLocation(label, projection); });
    menu.mnuDeleteLabel.onClick = [this] {
        if (size_t(DisplayImage->SelectedLabel) >= CustomLabels.size())
            return;
        CustomLabels.erase(CustomLabels.begin() + std::exchange(DisplayImage->SelectedLabel, -1));
        labelsChanged(true);
    };
}

void TfrmCarTracker::setCircleTrack()
{
    if (TrackRecord.TrackLength == 0) {
        menu.mnuCircleTrack.setChecked(true); // the first start has taken it without a length
        const bool isMetric = SessionRecord.MetricUnits;
        const QString answer = dialogs().inputBox(
            u"Track length in miles"_qs,
            isMetric ? u"Track length in km"_qs : u"Track length in miles"_qs, fixedText(1, 6, 3));
        double length = 0;
        const bool isLength = userNumber(answer.trimmed(), length) && length > 0;
        if (TrackRecord.TrackLength == 0)
            TrackRecord.TrackLength = !isLength ? 1 : isMetric ? length / 1.609344 : length;
    }
    UpdateMenuItems();
}

void TfrmCarTracker::compareTwoCars()
{
    MenuItem &item = menu.mnuCompare2Cars;
    if (item.isChecked()) {
        const QString title = u"Compare 2 Cars"_qs;
        const QString first = dialogs().inputBox(title, u"Car 1"_qs, compared.RegNr1);
        compared.RegNr2 = dialogs().inputBox(title, u"Car 2"_qs, compared.RegNr2).trimmed();
        compared.RegNr1 = first.trimmed();
        item.setCaption(u"Compare 2 Cars [%1 vs %2]"_qs.arg(compared.RegNr1, compared.RegNr2));
        checkComparedCars();
    }
    UpdateMenuItems();
}

void TfrmCarTracker::compareTwoLaps()
{
    const auto ask = [](const QString &prompt, const QString &proposed) {
        return dialogs().inputBox(u"Compare 2 Laps"_qs, prompt, proposed).trimmed();
    };
    const auto askFor = [&](const QString &which, QString &number, QString &lap) {
        number =
            ask(u"Enter CarNr of %1 car. P1=P1, X=Session Optimal. Blank to abort."_qs.arg(which),
                number);
        if (number.isEmpty())
            throw Cancelled();
        lap = ask(u"Enter Lap to compare (use BL=BestLap, OPT=Optimal Lap, RL=Best Rolling Lap) "
                  "for #"_qs
                      + number,
                  lap.isEmpty() ? u"OPT"_qs : lap)
                  .toUpper();
    };
    ComparedCars chosen = compared;
    askFor(u"first"_qs, chosen.RegNr1, chosen.CompareLap1);
    askFor(u"second"_qs, chosen.RegNr2, chosen.CompareLap2);
    compared = chosen;
    UpdateMenuItems(&menu.mnuCompare2Laps);
}

/// Only the names change: the outline stays as it is.
void TfrmCarTracker::SetSF()
{
    TTrackData &track = TrackRecord;
    const QString line =
        dialogs().inputBox(u"Set Track Control Line"_qs, u"S/F Line"_qs, track.ControlLine);
    track.PitControlLine =
        dialogs().inputBox(u"Set Pit Control Line"_qs, u"Pit S/F Line"_qs, track.PitControlLine);
    track.ControlLine = line;
    labelsChanged(true);
    RebuildSections(true);
    announceChange(Change::Track);
}

void TfrmCarTracker::saveImage()
{
    const QString name = dialogs().saveFile({.title = u"Save"_qs,
                                             .filter = u"Bitmap|*.bmp;*.png|All Files|*.*"_qs,
                                             .extension = u".bmp"_qs});
    if (name.isEmpty())
        return;
    const Outcome written = writeFile(name, [&](QIODevice &file) {
        return Outcome{grabMap().save(&file, name.contains(u".png") ? "PNG" : "BMP")};
    });
    if (!written)
        dialogs().message(written.reason);
}
