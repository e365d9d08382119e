#include "CarTracker.h"

#include "CarPositions.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Docking.h"
#include "FormSettings.h"
#include "MapComparison.h"
#include "MapPage.h"
#include "ModelSettings.h"
#include "PrimaryMap.h"
#include "PrintJob.h"
#include "Shell.h"
#include "StalledCars.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"

#include <QApplication>
#include <QClipboard>
#include <QLabel>
#include <QVBoxLayout>

QPointer<TfrmCarTracker> PrimaryMap;

namespace {

using Kind = TfrmCarTracker::Kind;

const QString Panel = u"pnlTrackMap"_qs;

struct KindOfMap
{
    const char16_t *name, *title;
    MenuItem MapMenu::*displayType;
};
const KindOfMap &describe(Kind kind)
{
    static constexpr KindOfMap kinds[] = {
        {u"frmCarTracker", u"Track Map", nullptr},
        {u"Map_", u"Track Map", nullptr},
        {u"BestLap", u"Best Lap Map", &MapMenu::mnuDisplayTypeVsBestLap},
        {u"BestSplits", u"Best Splits Map", &MapMenu::mnuDisplayTypeVsBestSplits},
        {u"BestRollingLap", u"Best Rolling Lap Map", &MapMenu::mnuDisplayTypeVsBestRollingLap}};
    return kinds[int(kind)];
}

QLabel *makeStrip()
{
    auto *strip = new QLabel;
    strip->setTextFormat(Qt::PlainText);
    strip->setMargin(2);
    strip->setAutoFillBackground(true);
    strip->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // however long the text
    strip->hide();
    return strip;
}

void styleStrip(QLabel &strip, const ColoredFont &font, Color background)
{
    QPalette colors;
    colors.setColor(QPalette::Window, toQColor(background));
    colors.setColor(QPalette::WindowText, toQColor(ContrastingTextColor(background, font.color)));
    strip.setPalette(colors);
    strip.setFont(font.font);
}

void checkMainItem(const QString &name, bool checked)
{
    if (MenuItem *item = shell().mainItem(name))
        item->setChecked(checked);
}

} // namespace

void redrawAllMaps()
{
    for (Form *form : Form::all())
        if (auto *map = dynamic_cast<TfrmCarTracker *>(form))
            map->redraw();
}

TfrmCarTracker::TfrmCarTracker(Kind kind)
    : Form(QString::fromUtf16(describe(kind).name)),
      DisplayImage(new MapView(menu, look, projection, compared)),
      txtCarsInPit(makeStrip()),
      txtAnnouncements(makeStrip()),
      DisplayTimer(u"RefreshMap"_qs),
      m_kind(kind)
{
    if (kind == Kind::Primary) {
        PrimaryMap = this;
        DisplayImage->medium = Medium::PrimaryMap;
    }
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(txtCarsInPit);
    layout->addWidget(DisplayImage, 1);
    layout->addWidget(txtAnnouncements);
    txtCarsInPit->setVisible(showsCars());
    txtCarsInPit->installEventFilter(this);
    setFocusProxy(DisplayImage);
    setPopupMenu(*this, &menu.ppmMenu);
    menus = {&menu.ppmMenu};
    menu.ppmMenu.onPopup = [this] { followPlace(); };
    setDockable(true);
    canDetach = true;
    resize(933, 413);

    DisplayImage->onClick = [this] { FormActivate(); };
    DisplayImage->onChanged = [this] { redraw(); };
    DisplayImage->onLabelsChanged = [this](bool saves) { labelsChanged(saves); };
    connectCommands();
    DisplayTimer.onTimer = [this] { tick(); };
    UpdateMenuItems();
    DisplayTimer.setEnabled(true);
}

TfrmCarTracker &TfrmCarTracker::primary()
{
    return PrimaryMap ? *PrimaryMap : *this;
}

// Options

void TfrmCarTracker::UpdateMenuItems(MenuItem *sender)
{
    if (sender && sender->radioGroup > 0)
        sender->setChecked(true); // one of them always is
    keepToKind();
    menu.followDisplayType();
    if (sender == &menu.mnuHideInactive) {
        HideInactive = sender->isChecked();
        checkMainItem(sender->name, HideInactive);
        if (HideInactive)
            MarkStalledCars();
    }
    if (m_kind == Kind::Primary)
        PitCarsQueue = menu.mnuPitEntryOrder.isChecked();
    if (sender == &menu.mnuVsP1) {
        checkMainItem(u"mnuvsP1Optimal"_qs, sender->isChecked());
        if (!sender->isChecked())
            checkMainItem(u"mnuvsOptimal"_qs, true);
        compareSplitsWithLeader(sender->isChecked());
    }
    if (sender == &menu.mnuCenterTrackStatusFlag && !sender->isChecked())
        look.FlagPosition = DisplayImage->centredFlag();
    setStaysOnTop(menu.mnuStayOnTop.isChecked());
    setBorderStyle(menu.mnuHideBorders.isChecked() ? BorderStyle::None : BorderStyle::Sizeable);
    DisplayTimer.setInterval(look.RefreshInterval);
    followPlace();
    redraw();
}

void TfrmCarTracker::applyRefreshInterval()
{
    look.RefreshInterval = look.RefreshInterval > 0 ? look.RefreshInterval : 100;
    menu.mnuRefreshInterval.setCaption(u"Refresh (%1 ms)"_qs.arg(look.RefreshInterval));
    UpdateMenuItems();
}

void TfrmCarTracker::keepToKind()
{
    if (showsCars())
        return;
    (menu.*describe(m_kind).displayType).setChecked(true);
    menu.mnuHideAllCars.setChecked(true);
    for (MenuItem *item :
         {&menu.mnuDisplayType, &menu.mnuSetCars, &menu.mnuHidePitCars, &menu.mnuHideCar,
          &menu.mnuHideInactive, &menu.mnuUnstickCars, &menu.mnuHighlightCar, &menu.mnuTrackStatus,
          &menu.mnuRefreshInterval, &menu.mnuCautionSpeed, &menu.mnuHideAllCars})
        item->setVisible(false);
}

/// What the menu says of things that change elsewhere.
void TfrmCarTracker::followPlace()
{
    const bool isPrimary = m_kind == Kind::Primary;
    menu.mnuDockMap.setCaption(isPrimary && !isInPanel() ? u"Dock"_qs : u"UnDock"_qs);
    menu.mnuDockMap.setVisible(isPrimary || (showsCars() && isDocked()));
    for (MenuItem *item : {&menu.mnuHideBorders, &menu.mnuStayOnTop, &menu.mnuTransparency})
        item->setVisible(!isDocked());
    menu.mnuHideInactive.setChecked(HideInactive);
    menu.mnuSetSF.setCaption(
        u"Set SF (%1/%2)"_qs.arg(TrackRecord.ControlLine, TrackRecord.PitControlLine));
}

// Its place

bool TfrmCarTracker::isInPanel() const
{
    return isDocked() && dockSite()->name() == Panel;
}

void TfrmCarTracker::dockIntoPanel()
{
    if (DockSite *panel = DockSite::byName(Panel, *this))
        dockInto(*panel);
}

void TfrmCarTracker::DockMap()
{
    if (m_kind == Kind::Primary && !isInPanel())
        dockIntoPanel();
    else
        Undock();
    UpdateMenuItems();
}

void TfrmCarTracker::FormHide()
{
    Form::FormHide();
    if (m_kind != Kind::Primary)
        return;
    // Not while its window is being closed. A layout may show it again meanwhile.
    QTimer::singleShot(0, this, [this] {
        if (isHidden())
            dockIntoPanel();
    });
}

/// Each click may bring it in front of all windows, also while it is active.
void TfrmCarTracker::FormActivate()
{
    if (isWindow())
        announceInTurn(Change::MapInFront);
}

// Following the session

void TfrmCarTracker::onChange(Changes changes, int)
{
    if (changes & Change::Cleared) // another session's cars have the same numbers
        HiddenOnMaps.clear();
    if (m_kind == Kind::Primary && (changes & Change::Cleared) && !TrackMapFile.isEmpty())
        LoadMapFile(TrackMapFile, false);
    const Changes ofLaps = Change::Laps | Change::Positions | Change::Splits;
    DisplayImage->lapsChanged = true; // the next tick looks
    if (changes & ~ofLaps)
        redraw();
}

void TfrmCarTracker::redraw()
{
    DisplayImage->RedrawMap = true;
    refreshSoon();
}

void TfrmCarTracker::tick()
{
    const double speed = shell().playbackSpeed();
    DisplayTimer.setInterval(speed >= 50 ? int(std::min(speed, 100.0) * 100)
                                         : look.RefreshInterval);
    if (isVisible())
        refreshSoon();
}

void TfrmCarTracker::FormShow()
{
    if (DisplayImage->RedrawMap)
        styleStrips();
    if (showsCars()) {
        AdvanceCars(shell().playbackSpeed());
        showStrips();
    }
    DisplayImage->refreshmap();
    showCaption();
}

void TfrmCarTracker::showCaption()
{
    const MapPicture &picture = DisplayImage->picture();
    QString caption =
        isDocked() && !picture.shortCaption.isEmpty() ? picture.shortCaption : picture.caption;
    if (const QString &car = DisplayImage->cars().heldBack; !car.isEmpty())
        caption = u"Skipping team car "_qs + car;
    if (caption.isEmpty()) {
        const TCompetitorInfo &team = TeamCarRecord();
        caption = QString::fromUtf16(describe(m_kind).title);
        if (m_kind == Kind::Further)
            caption += u" %1"_qs.arg(Tag);
        else if (!showsCars() && !team.Number.isEmpty())
            caption += u" - Car #%1 %2 %3"_qs.arg(team.Number, team.FirstName, team.LastName);
    }
    setWindowTitle(caption);
}

void TfrmCarTracker::styleStrips()
{
    styleStrip(*txtCarsInPit, look.CarFont, ColorInPits);
    styleStrip(*txtAnnouncements, look.CarFont, look.BGColor);
}

void TfrmCarTracker::showStrips()
{
    showCarsInPit(*txtCarsInPit, carsOnTrack());
    // In a panel no title says whose laps are compared.
    QStringList texts{isInPanel() ? DisplayImage->picture().caption : QString(),
                      shell().statusText()};
    texts.removeAll(QString());
    txtAnnouncements->setText(texts.join(u"   "_qs));
    txtAnnouncements->setVisible(!txtAnnouncements->text().isEmpty());
}

bool TfrmCarTracker::eventFilter(QObject *object, QEvent *event)
{
    if (object == txtCarsInPit && event->type() == QEvent::MouseButtonDblClick)
        QApplication::clipboard()->setText(txtCarsInPit->accessibleDescription());
    return Form::eventFilter(object, event);
}

void TfrmCarTracker::labelsChanged(bool saves)
{
    if (saves)
        SaveTrackDefinition(primary().projection);
    redrawAllMaps();
}

// Pictures and pages

QPixmap TfrmCarTracker::grabMap()
{
    layout()->activate();
    DisplayImage->RedrawMap = true;
    DisplayImage->refreshmap();
    return DisplayImage->grab();
}

/// False, with the user told, when one of the two cars isn't there.
bool TfrmCarTracker::checkComparedCars()
{
    if (!menu.mnuCompare2Cars.isChecked())
        return true;
    for (const QString &message : invalidCars(compared)) {
        menu.mnuCompare2Cars.setChecked(false);
        dialogs().message(message);
    }
    redraw();
    return menu.mnuCompare2Cars.isChecked();
}

int TfrmCarTracker::PrintMap(QPainter &painter, const QRect &room)
{
    DisplayImage->applyOptions(); // it may never have been shown
    return printMapBlock(painter, room, DisplayImage->scene());
}

void TfrmCarTracker::PrintMap(PrintJob &job)
{
    QPainter &painter = job.painter();
    QFont font;
    font.setPointSize(8);
    painter.setFont(font);
    const QRect room = job.room();
    PrintMap(painter, room.adjusted(0, 0, 0, -painter.fontMetrics().height()));
    painter.setPen(Qt::black);
    painter.drawText(room, Qt::AlignBottom, mapJobTitle(DisplayImage->scene()));
    job.moveDown(room.height());
}

void TfrmCarTracker::printInto(PrintJob &job, int)
{
    job.makeRoomForPicture();
    PrintMap(job);
}

void TfrmCarTracker::PrintMapPage()
{
    PrintJob job;
    if (checkComparedCars() && job.begin(mapJobTitle(DisplayImage->scene())))
        PrintMap(job);
}
