#include "CarMarker.h"

#include "CarFigures.h"
#include "CarPositions.h"
#include "CellFont.h"
#include "DateTimes.h"
#include "DisplaySettings.h"
#include "MapScene.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "PitLane.h"
#include "Projection.h"
#include "RowColors.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "TrackDistances.h"

#include <QPainter>

#include <cmath>

namespace {

constexpr double DiamondReach = 1.414; ///< it covers as much as a square

/// Applies the rules for a marker's look one after the other: a later one holds over an earlier.
class MarkerRules
{
public:
    MarkerRules(const TCompetitorInfo &car, const MapScene &scene)
        : m_car(car), m_menu(scene.menu), m_look(scene.look)
    {
    }

    CarMarker apply(int size)
    {
        m_marker.number = m_car.Number;
        m_marker.size = size;
        m_marker.alpha = m_look.CarAlpha;
        if (isPaceCar(m_car.Number)) {
            m_marker.number.clear();
            m_marker.size /= 2;
            paint(Red, Yellow);
            return m_marker;
        }
        ownColors();
        placeColors();
        tyreColors();
        qualifyingColors();
        if (m_menu.mnuHighlightSlowCarsinSection.isChecked()
            && isSlowInSection(m_car, m_look.SlowThreshold))
            m_isFirstHalf ? paint(m_look.SlowColor, m_marker.outline)
                          : paint(White, m_look.SlowColor);
        chooseShape();
        if (m_showsTyres)
            setRing(m_look.EdgeWidth, m_marker.outline);
        if (m_blinks)
            blink();
        m_marker.text = ContrastingTextColor(m_marker.fill, m_car.PenColor);
        if (m_overtakes && !m_isOddSecond)
            m_marker.text = m_marker.fill == Green ? Red : Lime;
        return m_marker;
    }

private:
    void paint(Color fill, Color outline)
    {
        m_marker.fill = fill;
        m_marker.outline = outline;
    }

    void setRing(int width, Color color)
    {
        m_marker.ringWidth = std::clamp(width, 0, 100);
        m_marker.ring = color;
    }

    void ownColors()
    {
        if (m_menu.mnuHighlightTeamCar.isChecked() && m_isTeamCar)
            paint(m_look.TeamCarColor, Black);
        else if (m_isFollowed)
            paint(TeamCarColor, Black);
        else if (m_menu.mnuUseCustomColors.isChecked() && m_hasOwnColor)
            paint(m_car.CarColor, m_car.PenColor);
        else if (m_showsClass && !m_hasOwnColor)
            paint(ownClassColor(), m_car.PenColor);
        else
            paint(DefaultCarColor, White);
    }

    Color ownClassColor() const
    {
        const Color color = classColor(m_car.ClassName);
        return color != CellLook::Unset ? color : DefaultCarColor;
    }

    /// For where it is and what it does.
    void placeColors()
    {
        if (m_car.Position == 1)
            m_marker.fill = m_look.LeaderColor;
        const QString &line = m_car.Location.LastTimeLine;
        if ((isPitLine(line) && line != PitOutLine) || (m_isInPit && !m_isTeamCar)) {
            m_marker.fill = ColorInPits;
            if (m_isRace && m_car.Position == 1)
                m_marker.outline = ContrastingTextColor(m_look.BGColor, Black);
            const QString &stop = m_car.PitEntryStatus; // the flag, and whether it was open
            if (m_isRace && m_menu.mnuHighlightYellowPitStop.isChecked() && stop.startsWith(u'Y')
                && !stop.startsWith(u"YO"))
                paint(Yellow, Red);
        }
        if (!m_car.Number.isEmpty() && QStringView(u"SMPX").contains(m_car.Number.front()))
            m_hasOwnColor ? paint(m_car.CarColor, m_car.PenColor) : paint(Red, White);
        if (m_overtakes)
            m_isOddSecond ? paint(Green, Red) : paint(m_marker.fill, Green);
        m_marker.outline = ContrastingTextColor(m_marker.fill, m_marker.outline);
    }

    void tyreColors()
    {
        if (m_showsTyres)
            m_marker.outline = m_car.TireType.contains(u'A') ? ColorAlternateTires
                : m_car.TireType.contains(u'W')              ? Aqua
                                                             : Black;
    }

    void qualifyingColors()
    {
        if (!m_menu.mnuFast6Colors.isChecked() || !isQualifying(m_session) || TrackRecord.IsOval
            || m_session.Series != u"INDY" || m_session.RunNumber >= 10)
            return;
        const int place = m_car.Position, projected = m_car.TrackProgressPosition;
        m_marker.fill = place == 1 ? m_look.LeaderColor
            : place <= 6           ? m_look.Top6Color
                                   : m_look.NonTop6Color;
        const qint32 projectedLap = projectedLapTime(m_car);
        if (!m_isFirstHalf || projectedLap == 0)
            return;
        if (m_car.LiveProjectedPosition < place && m_car.Location.LineDistance > lapMetres() / 2) {
            if (projected == 1 && place > 1)
                m_marker.fill = m_look.ProjP1Color;
            else if (projected >= 1 && projected <= 6 && place > 6)
                m_marker.fill = m_look.BumpColor;
        } else if (projectedLap < m_car.BestLapTime) {
            m_marker.outline = m_look.BumpColor;
        }
    }

    void chooseShape()
    {
        const bool leads = m_menu.mnuLeaderOnTrack.isChecked()
            ? m_isRace
                && (m_car.LiveProjectedPosition == 1 || m_car.TrackProgressClassPosition == 1)
            : m_car.Position == 1 || m_car.ClassPosition == 1;
        const bool isSlow =
            m_menu.mnuHighlightSlowCars.isChecked() && isOffThePace(m_car, m_session);
        if (leads)
            leaderShape(isSlow);
        else if (isSlow)
            slowShape();
        else if (m_car.Position == 1)
            firstShape();
    }

    void slowShape()
    {
        m_marker.shape = CarMarker::Square;
        if (!m_isInPit && !m_isTeamCar && !m_showsClass && m_marker.fill == DefaultCarColor)
            paint(m_look.SlowColor, m_showsTyres ? m_marker.outline : Black);
    }

    void outlineLeader()
    {
        if (m_marker.fill != m_look.LeaderColor && !m_showsTyres)
            m_marker.outline = ContrastingTextColor(m_look.BGColor, Black);
    }

    void leaderShape(bool isSlow)
    {
        m_marker.shape = CarMarker::Diamond;
        m_marker.alpha = 255;
        outlineLeader();
        if (!isSlow && m_overtakes && m_isOddSecond)
            paint(Green, m_showsTyres ? m_marker.outline : Red);
        const bool warns =
            m_menu.mnuFlashLeaderUnderCaution.isChecked() && isFlag(m_session.TrackStatus, u"Y");
        if (warns && m_isFirstHalf) {
            paint(Red, m_showsTyres && !isSlow ? m_marker.outline : Yellow);
            ++m_marker.size;
            m_blinks = true;
        } else if (m_menu.mnuHighlightLeaders.isChecked() && m_isFirstHalf) {
            setRing(2 * m_look.EdgeWidth, m_marker.outline);
        }
    }

    /// First in the results, but not on the road.
    void firstShape()
    {
        outlineLeader();
        if (!m_isRace && m_menu.mnuHighlightLeaderinPQ.isChecked()) {
            m_marker.shape = CarMarker::Diamond;
            m_marker.alpha = 255;
        } else if (m_menu.mnuHighlightLeaders.isChecked() && m_isFirstHalf) {
            setRing(m_look.EdgeWidth, m_look.LeaderColor);
        }
    }

    void blink()
    {
        m_marker.alpha = 255;
        if (m_isFirstHalf || m_marker.shape != CarMarker::Diamond)
            m_marker.outline = m_marker.fill == Red ? Yellow : Red;
        if (m_isFirstHalf)
            m_marker.size += m_marker.shape == CarMarker::Round ? 2 : 1;
    }

    const TCompetitorInfo &m_car;
    const MapMenu &m_menu;
    const MapLook &m_look;
    const TSessionInfo &m_session = ShownSession();
    const bool m_isRace = isRace(m_session);
    const bool m_isInPit = isInPits(m_car);
    const bool m_isTeamCar = m_car.Number == TeamCarRecord().Number;
    const bool m_isFollowed = m_menu.mnuHighlightTeamCars.isChecked() && isTeamCar(m_car.Number);
    const bool m_hasOwnColor = m_car.CarColor != DefaultCarColor;
    const bool m_showsClass = showsClassColors(m_menu);
    const bool m_showsTyres = m_menu.mnuTireType.isChecked();
    const bool m_overtakes = m_menu.mnuShowOverTake.isChecked() && m_car.PushToPassActive;
    const bool m_isOddSecond = std::fmod(m_session.ElapsedSeconds, 2) >= 1;
    const bool m_isFirstHalf = roundToInt(now() * MillisecondsPerDay) % 1000 < 500; ///< of a second
    bool m_blinks = m_menu.mnuFlashTeamCar.isChecked() && (m_isTeamCar || m_isFollowed);
    CarMarker m_marker;
};

} // namespace

QStringList HiddenOnMaps;

int markerSize(int textHeight)
{
    return roundToInt32(0.75 * textHeight);
}

bool showsClassColors(const MapMenu &menu)
{
    return menu.mnuUseClassColor.isChecked() && ClassList.size() > 1;
}

bool isOnMap(const TCompetitorInfo &car, const MapScene &scene)
{
    const TSessionInfo &session = ShownSession();
    const MapMenu &menu = scene.menu;
    if (isFlag(session.TrackStatus, u"C") && !menu.mnuDisplayWhenTrackCOLD.isChecked())
        return false;
    const bool isShown = hasComeIn(car) ? !menu.mnuHidePitCars.isChecked() : isActive(car);
    if (!isShown || HiddenOnMaps.contains(car.Number) || car.OffTrack || isSensor(car.Number)
        || TrackRecord.TimeLines.isEmpty() || TrackRecord.SplitSectionCount == 0)
        return false;
    if (isPaceCar(car.Number)
        && (!menu.mnuShowPaceCars.isChecked() || isFlag(session.TrackStatus, u"G")))
        return false;
    return !HideInactive || car.LastLineTime >= 1 || session.LeaderLaps <= 1;
}

CarMarker markerOf(const TCompetitorInfo &car, const MapScene &scene, int size)
{
    return MarkerRules(car, scene).apply(size);
}

QRect CarMarker::bounds(const CellFont &font) const
{
    const int reach = int(size * (shape == Diamond ? DiamondReach : 1)) + ringWidth + 3;
    const QPoint half(std::max(reach, font.width(number) / 2 + 3), reach);
    return {centre.toPoint() - half, centre.toPoint() + half};
}

void CarMarker::paint(QPainter &painter, const CellFont &font) const
{
    const auto translucent = [this](Color plain) {
        QColor color = toQColor(plain);
        color.setAlpha(alpha);
        return color;
    };
    const auto draw = [&](const QPen &pen, const QBrush &brush) {
        painter.setPen(pen);
        painter.setBrush(brush);
        const QPointF across(size * DiamondReach, 0), down(0, size * DiamondReach);
        if (shape == Round)
            painter.drawEllipse(centre, size, size);
        else if (shape == Square)
            painter.drawRect(QRectF(centre.x() - size, centre.y() - size, 2 * size, 2 * size));
        else
            painter.drawConvexPolygon(
                QPolygonF({centre - down, centre + across, centre + down, centre - across}));
    };
    draw(translucent(outline), translucent(fill));
    if (ringWidth > 0)
        draw(QPen(toQColor(ring), ringWidth), Qt::NoBrush);
    painter.setPen(toQColor(text));
    font.draw(painter, (centre - QPointF(font.width(number), font.height()) / 2).toPoint(), number);
}
