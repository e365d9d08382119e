#include "CarLayer.h"

#include "CarSpacing.h"
#include "CellFont.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "MapScene.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitLane.h"
#include "SectionTimes.h"
#include "ShadowCar.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "ToolTips.h"
#include "Track.h"
#include "TrackDistances.h"

#include <QLabel>
#include <QPainter>

namespace {

constexpr double FanAngle = 1.047192; ///< 60 degrees

/// A copy: the session's own order of the pit lane gives the cars places that are stored.
TArrayOfScoreboard byPitEntry()
{
    TArrayOfScoreboard order = PitLaneOrder.clone();
    const auto entry = [](const TScoreboard &place) {
        const TCompetitorInfo *car = shownCar(place.Index);
        if (!car || car->PitStopList.isEmpty())
            return std::tuple(true, 0.0, 0);
        const TSectionTimes &stop = car->PitStopList.last();
        return std::tuple(stop.StartTOD <= 0, stop.StartDateTime, stop.StartTOD);
    };
    if (!order.isEmpty())
        std::ranges::stable_sort(order.begin() + 1, order.end(), {}, entry);
    return order;
}

class LayerBuilder
{
public:
    LayerBuilder(const MapScene &scene, const CellFont &font) : m_scene(scene), m_font(font) {}

    CarLayer build()
    {
        const Spacing gaps = spacing();
        const TArrayOfScoreboard inPit =
            m_menu.mnuPitEntryOrder.isChecked() ? byPitEntry() : PitLaneOrder;
        holdApart(inPit, gaps, m_distances);
        holdApart(OnTrackOrder, gaps, m_distances);
        addCars(inPit, true);
        addCars(isRace() ? TrackPositionOrder : OnTrackOrder, false);
        addTeamCars();
        if (m_menu.mnuDisplayPostPitCar.isChecked())
            addShadows();
        return std::move(m_layer);
    }

private:
    double metresOf(const QString &text) const { return m_font.width(text) / m_geometry.Scale; }

    Spacing spacing() const
    {
        Spacing gaps{.freeFlow = m_menu.mnuFreeFlow.isChecked()};
        if (m_menu.mnuSpacing.isChecked())
            gaps.onTrack = m_look.MinSpacing > 5 ? m_look.MinSpacing
                                                 : metresOf(u"XX"_qs) / (m_fansOut ? 3 : 1);
        if (TrackRecord.Sections.has(PitSectionIndex) && !PitLaneOrder.isEmpty()) {
            const TSectionData &lane = TrackRecord.Sections[PitSectionIndex];
            const double miles =
                lane.Length > 0 ? lane.Length : milesBetween(lane.StartDistance, lane.EndDistance);
            gaps.inPit = std::min(metresOf(u"XXX"_qs), miles * MetresPerMile / PitLaneOrder.size());
        }
        return gaps;
    }

    /// A car close behind another one goes to its left or right in turn.
    QPointF fannedOut(const TCompetitorInfo &car, double distance)
    {
        const QPolygonF &track = m_geometry.ScreenPoints;
        const double near = std::max(metresOf(u"XX"_qs), m_look.MinSpacing);
        const TCompetitorInfo *ahead = carAtPlace(TrackPositionOrder, car.TrackPosition - 1);
        const bool isBeside = ahead && !isPaceCar(car.Number)
            && std::abs(ahead->Location.LineDistance - distance) < near;
        m_sideBySide = isBeside ? m_sideBySide + 1 : 0;
        if (m_sideBySide % 3 == 0)
            return pointAt(track, distance);
        distance += distance < near ? near : 0;
        return turnedAbout(pointAt(track, distance - near),
                           m_sideBySide % 3 == 1 ? FanAngle : -FanAngle, pointAt(track, distance));
    }

    QPointF placeOf(const TCompetitorInfo &car)
    {
        const TTelemetryData &location = car.Location;
        const double held = m_distances[size_t(&car - DisplayCompetitors().begin())];
        const bool isInLane = isInPits(car) || isPitLine(location.LastTimeLine);
        if (isInLane && !m_geometry.PitScreenPoints.isEmpty())
            return pointAt(m_geometry.PitScreenPoints, held);
        if (m_fansOut)
            return fannedOut(car, location.LineDistance);
        return pointAt(m_geometry.ScreenPoints,
                       m_menu.mnuSpacing.isChecked() ? held : location.LineDistance);
    }

    /// From the last to the first, who lies on top of them.
    void addCars(const TArrayOfScoreboard &order, bool ofPitLane)
    {
        const bool liftsFollowed = !m_fansOut && m_menu.mnuHighlightTeamCars.isChecked();
        for (int place = order.size() - 1; place > 0; --place) {
            const TCompetitorInfo *car = carAtPlace(order, place);
            if (!car || !isOnMap(*car, m_scene) || (!ofPitLane && m_added.contains(car)))
                continue;
            m_added += car;
            CarMarker marker = markerOf(*car, m_scene, markerSize(m_font.height()));
            marker.centre = placeOf(*car);
            const bool isOurs = car->Number == TeamCarRecord().Number;
            const bool isLifted = isOurs || (liftsFollowed && isTeamCar(car->Number));
            if (isLifted && !isOurs)
                m_layer.heldBack = car->Number;
            (isLifted ? m_teamCars : m_layer.markers).push_back(marker);
        }
    }

    void addTeamCars()
    {
        const QStringList numbers = teamCarNumbers();
        std::ranges::stable_sort(m_teamCars, std::greater(), [&](const CarMarker &marker) {
            return numbers.indexOf(marker.number);
        });
        m_layer.markers.insert(m_layer.markers.end(), m_teamCars.begin(), m_teamCars.end());
    }

    void addShadow(const TCompetitorInfo *car, Milliseconds time, Milliseconds range, Color color)
    {
        const std::optional<RejoinRange> way =
            car ? rejoinRange(*car, timeUnits(time), timeUnits(range)) : std::nullopt;
        if (!way)
            return;
        const QPolygonF &track = m_geometry.ScreenPoints;
        const double length = way->to - way->from;
        const bool isPoint = length >= 0 && length <= m_look.SmoothFactor;
        m_layer.shadows.push_back(
            {isPoint ? QPolygonF({pointAt(track, way->from)})
                     : pointsBetween(track, way->from, way->to, m_look.SmoothFactor),
             color, std::clamp(m_look.PostPitSize, 1, 100)});
    }

    void addShadows()
    {
        if (const TCompetitorInfo *team = shownCar(TeamCarIndex); team && !team->OffTrack)
            addShadow(team, PitStopTime, PitStopRange, m_look.PostPitCarColor);
        const SecondShadow &second = SecondPostPitCar;
        addShadow(second.competitor(), durationOf(second.seconds), durationOf(second.range),
                  second.color);
    }

    const MapScene &m_scene;
    const CellFont &m_font;
    const MapMenu &m_menu = m_scene.menu;
    const MapLook &m_look = m_scene.look;
    const MapGeometry &m_geometry = m_scene.geometry;
    const bool m_fansOut = m_menu.mnuSideBySide.isChecked();
    int m_sideBySide = 0;
    std::vector<double> m_distances; ///< of the cars, held apart
    QList<const TCompetitorInfo *> m_added; ///< the order of a race has the pit lane in it again
    std::vector<CarMarker> m_teamCars;
    CarLayer m_layer;
};

} // namespace

CarLayer DrawCars(const MapScene &scene, const CellFont &font)
{
    if (scene.menu.mnuHideAllCars.isChecked() || scene.geometry.Scale <= 0
        || scene.geometry.ScreenPoints.isEmpty())
        return {};
    Ensure(Derived::TrackAndPitOrders);
    Ensure(Derived::TrackProgress);
    Ensure(Derived::ClassPositions);
    return LayerBuilder(scene, font).build();
}

QRegion CarLayer::region(const CellFont &font) const
{
    QRegion region;
    for (const CarMarker &marker : markers)
        region += marker.bounds(font);
    for (const Shadow &shadow : shadows) {
        const int edge = shadow.size + 2;
        region += shadow.points.boundingRect().adjusted(-edge, -edge, edge, edge).toAlignedRect();
    }
    return region;
}

void CarLayer::paint(QPainter &painter, const CellFont &font) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (const CarMarker &marker : markers)
        marker.paint(painter, font);
    for (const Shadow &shadow : shadows) {
        QColor color = toQColor(shadow.color);
        if (shadow.points.size() == 1) {
            painter.setPen(Qt::black);
            painter.setBrush(color);
            painter.drawEllipse(shadow.points.first(), shadow.size, shadow.size);
            continue;
        }
        color.setAlpha(191);
        painter.setPen(QPen(color, shadow.size, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        painter.drawPolyline(shadow.points);
    }
}

/// Without pace cars and the like.
static QStringList carsInPit()
{
    Ensure(Derived::TrackAndPitOrders);
    QStringList numbers;
    for (int place = 1; place < PitLaneOrder.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(PitLaneOrder, place);
        if (car && !car->Number.isEmpty() && car->Number.size() < 5 && car->Number[0].isDigit())
            numbers += car->Number;
    }
    return numbers;
}

int carsOnTrack()
{
    int running = 0;
    for (int place = 1; place < DisplayOrder().size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(DisplayOrder(), place);
        running += car && isActive(*car) && !isSafetyCar(car->Number, car->ClassName);
    }
    return running;
}

void showCarsInPit(QLabel &strip, int onTrack)
{
    // Without line crossings nobody knows who is in the pit lane and who is not.
    if (areOnlyLapsTold())
        onTrack = 0;
    const QStringList numbers = carsInPit();
    const auto textWith = [&](qsizetype count) {
        if (numbers.isEmpty() && onTrack == 0)
            return QString();
        QString text = u"IN PIT: "_qs + numbers.first(count).join(u',');
        if (count < numbers.size())
            text += u" and %1 more"_qs.arg(numbers.size() - count);
        return onTrack > 0 ? text + u" [%1 cars on track]"_qs.arg(onTrack) : text;
    };
    const int room = strip.width() - 2 * strip.margin();
    qsizetype count = numbers.size();
    while (count > 1 && strip.fontMetrics().horizontalAdvance(textWith(count)) > room)
        --count;
    strip.setText(textWith(count));
    strip.setAccessibleDescription(textWith(numbers.size()));
    strip.setToolTip(forToolTip(strip.accessibleDescription()));
}
