#include "LinearMap.h"

#include "CarFigures.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Guarded.h"
#include "Model.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Places.h"
#include "PrimaryMap.h"
#include "SettingsSection.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "TypedTime.h"
#include "Vocabulary.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

/// On for 600 ms of every second.
bool flashIsOn()
{
    return std::fmod(now() * SecondsPerDay, 1) < 0.6;
}

/// Below 0 it is ahead.
Milliseconds askForGap(const QString &title, const QString &prompt)
{
    const QString answer =
        dialogs().inputBox(title, prompt, FormatSeconds(0, true, SessionRecord.Decimals)).trimmed();
    const bool isAhead = answer.startsWith(u'-');
    const std::optional<double> seconds = typedSeconds(isAhead ? answer.mid(1) : answer);
    if (!seconds)
        throw Cancelled();
    return durationOf(isAhead ? -*seconds : *seconds);
}

} // namespace

TfrmLinearMap::TfrmLinearMap() : Form(u"frmLinearMap"_qs), tmrRefreshDisplay(u"Linear Map"_qs)
{
    setWindowTitle(u"Linear Map"_qs);
    setDockable(true);
    canDetach = true;
    setFocusPolicy(Qt::ClickFocus);
    setMinimumSize(1, 1);
    resize(1100, 190);
    buildMenu();
    tmrRefreshDisplay.setInterval(200);
    tmrRefreshDisplay.onTimer = [this] { refreshSoon(); };
}

void TfrmLinearMap::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this] { toggleMenuItem(); };
    const MenuHandler choice = [this](MenuItem *sender) {
        sender->setChecked(true);
        if (sender == &mnuCustomScale)
            setCustomScale();
        toggleMenuItem();
    };
    ppmMenu.build({
        {ITEM(mnuUndock), u"Undock", Hidden, [this] { Undock(); }},
        {ITEM(mnuHorizontal), u"Horizontal", Radio | On, choice, 1},
        {ITEM(mnuVertical), u"Vertical", Radio, choice, 1},
        {},
        {ITEM(mnuTimeGap), u"Time Gap", Radio | On, choice, 2},
        {ITEM(mnuDistanceGap), u"Distance Gap", Radio | Disabled, choice, 2},
        {},
        {ITEM(mnu1Lap), u"± 1 Lap", Radio, choice, 3},
        {ITEM(mnuHalfLap), u"± 1/2 Lap", Radio | On, choice, 3},
        {ITEM(mnuCustomScale), u"Custom Scale", Radio, choice, 3},
        {},
        {ITEM(mnuStayOnTop), u"Stay On Top", Check | On, option},
        {ITEM(mnuHideBorders), u"Hide Borders", Check, option},
        {ITEM(mnuFast6Colors), u"Fast 6 Colors", Check | Hidden | Disabled, option},
        {ITEM(mnuHighlightSlowCars), u"Highlight Slow Cars", Check, option},
        {ITEM(mnuSlowCarIgnoreClass), u"- Ignore Class (Overall)", Check | Hidden, option},
        {ITEM(mnuHighlightSlowCarsInSection), u"Highlight Slow Cars In Section", Check, option},
        {ITEM(mnuHighlightTeamCars), u"Highlight Team Cars", Check, option},
        {ITEM(mnuFlashLeaderunderCaution), u"Flash Leader under Caution", Check, option},
        {ITEM(mnuPostPitforMyClass), u"Post Pit for My Class", Check, option},
        {ITEM(mnuPostPitforSelected), u"Post Pit for Selected", Check, option},
        {ITEM(mnuShowOverTake), u"Show OverTake", Check | Hidden | Disabled, option},
        {ITEM(mnuTireType), u"Tire Type", Check | Hidden | Disabled, option},
        {ITEM(mnuTicks), u"Ticks", Check | On, option},
        {ITEM(mnuLeaderOnTop), u"Leader On Top", Check, option},
        {ITEM(mnuReverseScale), u"Reverse Direction", Check, option},
        {},
        {ITEM(mnuAddTimeRange), u"Add Time Range", [this] { AddTimeRange(); }},
        {ITEM(mnuClearCustomRanges), u"Clear Custom Ranges",
         [this] { look.CustomTimeRanges.clear(); }},
        {},
        {ITEM(mnuSetBackgroundColor), u"Set Background Color",
         [this] { chooseColor(look.bgcolor); }},
        {ITEM(mnuSetFont), u"Set Font", [this] { SetFont(); }},
        {ITEM(mnuSetLineColor), u"Set Line Color", [this] { chooseColor(look.fgcolor); }},
        {ITEM(mnuSetLeaderColor), u"Set Leader Color",
         [this] { hasOwnLeaderColor |= chooseColor(markers.clLeader); }},
        {ITEM(mnuSetTeamCarColor), u"Set Team Car Color",
         [this] {
             if (chooseColor(TeamCarColor))
                 announceChange(Change::Options);
         }},
        {ITEM(mnuSetCarTransparency), u"Set Car Transparency", [this] { setCarTransparency(); }},
    });
    mnu1Lap.hint = u"Display ±1 Lap instead of ±1/2 Lap"_qs;
    ppmMenu.onPopup = [this] { mnuUndock.setVisible(isDocked()); };
    menus = {&ppmMenu};
    setPopupMenu(*this, &ppmMenu);
}

// Settings

void TfrmLinearMap::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void TfrmLinearMap::LoadSettings(const SettingsFile &settings)
{
    Form::LoadSettings(settings);
    toggleMenuItem();
}

void TfrmLinearMap::keepOptions(const SettingsSection &section)
{
    section.keep(u"BGColor"_qs, look.bgcolor);
    section.keep(u"FGColor"_qs, look.fgcolor);
    section.keep(u"EdgeWidth"_qs, EdgeWidth);
    section.keep(u"CarAlpha"_qs, look.CarAlpha);
    section.keep(u"SlowThreshold"_qs, markers.SlowThreshold);
    section.keep(u"LeaderColor"_qs, markers.clLeader);
    section.keep(u"HasOwnLeaderColor"_qs, hasOwnLeaderColor);
    section.keep(u"CustomScale"_qs, customscale);
}

void TfrmLinearMap::toggleMenuItem()
{
    QRect place = WindowPosition();
    if (mnuHorizontal.isChecked() ? place.height() > place.width()
                                  : place.width() > place.height()) {
        place.setSize(place.size().transposed().boundedTo(desktopRect().size() * 0.95));
        setWindowPosition(place);
        fitOntoDesktop(*this);
    }
    setBorderStyle(mnuHideBorders.isChecked() ? BorderStyle::None : BorderStyle::Sizeable);
    setStaysOnTop(mnuStayOnTop.isChecked());
    refresh();
}

// The picture

GapMapOptions TfrmLinearMap::options() const
{
    MarkerOptions marks = markers;
    marks.highlightTeamCars = mnuHighlightTeamCars.isChecked();
    marks.highlightSlowCars = mnuHighlightSlowCars.isChecked();
    marks.highlightSlowInSection = mnuHighlightSlowCarsInSection.isChecked();
    marks.flashLeader = mnuFlashLeaderunderCaution.isChecked();
    marks.showOvertake = mnuShowOverTake.isChecked();
    marks.tireType = mnuTireType.isChecked();
    marks.flashIsOn = flashIsOn();
    return {.horizontal = mnuHorizontal.isChecked(),
            .wholeLap = mnu1Lap.isChecked(),
            .leaderOnTop = mnuLeaderOnTop.isChecked(),
            .reversed = mnuReverseScale.isChecked(),
            .customSeconds = mnuCustomScale.isChecked() ? customscale : 0,
            .postPitOfClass = mnuPostPitforMyClass.isChecked(),
            .postPitOfSelected = mnuPostPitforSelected.isChecked(),
            .markers = marks};
}

void TfrmLinearMap::FormShow()
{
    const TCompetitorInfo *reference = referenceCar(mnuLeaderOnTop.isChecked());
    const bool hasCars = !CompetitorList.isEmpty();
    setWindowTitle(hasCars ? u"Linear Map - Car "_qs + (reference ? reference->Number : QString())
                           : u"Linear Map"_qs);
    look.ticks = mnuTicks.isChecked();
    m_map = hasCars && mnuTimeGap.isChecked()
        ? layOutGapMap(contentsRect().size(), fontMetrics().horizontalAdvance(u"XXX"_qs), options())
        : GapMap();
    if (std::ranges::any_of(m_map.postPits, &GapMap::PostPit::isOurs)
        && !std::exchange(m_hasAnnouncedStop, true))
        announceLengthOfStop(TeamCarRecord());
    update();
}

void TfrmLinearMap::FormResize()
{
    refresh();
}

void TfrmLinearMap::showEvent(QShowEvent *event)
{
    if (primaryMapImage()) {
        if (!hasOwnLeaderColor)
            markers.clLeader = primaryMapLook().LeaderColor;
        markers.clSlowCar = primaryMapLook().SlowColor;
    }
    tmrRefreshDisplay.setEnabled(true);
    Form::showEvent(event);
}

void TfrmLinearMap::hideEvent(QHideEvent *)
{
    tmrRefreshDisplay.setEnabled(false);
}

void TfrmLinearMap::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setClipRect(contentsRect());
    painter.translate(contentsRect().topLeft());
    m_painter.paint(painter, contentsRect().size(), m_map, look);
}

// Commands

void TfrmLinearMap::mousePressEvent(QMouseEvent *event)
{
    const QPoint point = event->pos() - contentsRect().topLeft();
    const auto distance = [point](const GapMap::Car &car) {
        return std::hypot(car.centre.x() - point.x(), car.centre.y() - point.y());
    };
    const auto nearest = std::ranges::min_element(m_map.cars, {}, distance);
    if (event->button() == Qt::LeftButton && nearest != m_map.cars.end()
        && distance(*nearest) <= GapMapPainter::markerRadius(fontMetrics()))
        dialogs().message(u"Car #"_qs + nearest->number);
}

void TfrmLinearMap::setCustomScale()
{
    const QString answer = dialogs().inputBox(
        u"Set Custom Scale"_qs, u"± Time Interval to display"_qs, fixedText(customscale, 7, 0));
    userNumber(answer.trimmed(), customscale);
}

void TfrmLinearMap::AddTimeRange()
{
    const Milliseconds start =
        askForGap(u"Start Time"_qs, u"Enter Start of Time Range to display"_qs);
    const Milliseconds end = askForGap(u"End Time"_qs, u"Enter End of Time Range to display"_qs);
    const QString description =
        dialogs().inputBox(u"Description"_qs, u"Enter description of time range."_qs, {});
    const std::optional<Color> color = dialogs().color(Aqua);
    if (!color)
        return;
    look.CustomTimeRanges.push_back(
        {std::min(start, end), std::max(start, end), description, *color});
    refresh();
}

bool TfrmLinearMap::chooseColor(Color &color)
{
    const std::optional<Color> chosen = dialogs().color(color);
    color = chosen.value_or(color);
    refresh();
    return chosen.has_value();
}

void TfrmLinearMap::SetFont()
{
    setFont(dialogs().font(font()).value_or(font()));
    refresh();
}

void TfrmLinearMap::setCarTransparency()
{
    const QString answer =
        dialogs().inputBox(u"Set Car Transparency"_qs, u"Enter 100% Opaque 25-100"_qs,
                           QString::number(roundToInt(look.CarAlpha * 100.0 / 255)));
    if (qint32 percent = 0; toInteger(answer.trimmed(), percent))
        look.CarAlpha = roundToInt32(percent * 255.0 / 100);
}
