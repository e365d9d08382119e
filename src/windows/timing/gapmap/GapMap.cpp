#include "GapMap.h"

#include "CarFigures.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "Numbers.h"
#include "Road.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TimeText.h"

namespace {

constexpr int Margin = 10;

double second()
{
    return unitsPerSecond();
}

/// Puts the cars on the map in the order of the road.
class Placement
{
public:
    Placement(GapMap &map, const TCompetitorInfo *reference,
              const std::vector<std::optional<qint64>> &behind)
        : m_map(map),
          m_scale(map.scale),
          m_reference(reference),
          m_behind(behind),
          m_pitStackPos(m_scale.CentrePos)
    {
    }

    void add(int index)
    {
        const TCompetitorInfo &car = DisplayCompetitors()[index];
        const GapMapOptions &options = m_scale.options;
        const GapMarker marker = gapMarker(car, options.markers);
        const double gap = m_scale.wrapped(behind(index));
        const int along = m_scale.position(gap);
        const auto [low, high] = std::minmax(m_scale.ScaleStart, m_scale.ScaleEnd);
        if (isInPits(car)) {
            m_map.cars.push_back({car.Number, nextInPitRow(), marker});
        } else {
            const int across = stack(along, car.TrackProgressClassPosition == 1);
            if (options.wholeLap || (along >= low && along <= high))
                m_map.cars.push_back({car.Number, m_scale.point(along, across), marker});
            if (const std::optional<int> again = aLapAhead(car, gap))
                m_map.cars.push_back({car.Number, m_scale.point(*again, across), marker});
        }

        const TCompetitorInfo &ours = TeamCarRecord();
        const bool isRival = !ours.Number.isEmpty() && car.ClassName == ours.ClassName;
        if (((options.postPitOfClass && isRival) || (options.postPitOfSelected && car.Selected))
            && car.Number != ours.Number && !isInPits(car))
            m_map.postPits.push_back({m_scale.position(behindAfterStop(car)),
                                      u"(#%1)"_qs.arg(car.Number), marker.fill, false});
    }

    void addOurPostPit()
    {
        const TCompetitorInfo *ours = shownCar(TeamCarIndex);
        if (!ours || isInPits(*ours))
            return;
        const double gap = behindAfterStop(*ours);
        const QString text = u"PostPit (#%1)"_qs.arg(ours->Number);
        m_map.postPits.push_back({m_scale.position(gap), text, TeamCarColor, true});
        if (m_scale.options.wholeLap)
            m_map.postPits.push_back({fromAheadEnd(gap), text, TeamCarColor, true});
    }

private:
    /// Right behind those that have come by: cars of other classes come round after other times.
    double behindAfterStop(const TCompetitorInfo &car) const
    {
        const ArrayOfCompetitors &cars = DisplayCompetitors();
        std::vector<const TCompetitorInfo *> others;
        for (int index = 0; index < cars.size(); ++index)
            if (&cars[index] != &car && m_behind[size_t(index)] && !isInPits(cars[index]))
                others.push_back(&cars[index]);
        const Rejoin place = placeAfterStop(car, timeLostInStop(car), others);
        return m_scale.wrapped(behind(int(place.ahead - cars.begin())) + double(place.gap));
    }
    double behind(int index) const
    {
        const bool isShown = index >= 0 && index < int(m_behind.size());
        return isShown ? double(m_behind[size_t(index)].value_or(0)) : 0;
    }

    /// A car that would cover the one before it moves a lane away from the scale.
    int stack(int along, bool isClassLeader)
    {
        const int size = m_scale.LabelSize;
        const int direction = m_scale.PixelsPerUnit > 0 ? 1 : -1;
        const int behind = (m_previous - along) * direction;
        const int outer = m_lane + (m_scale.options.horizontal ? -size : size);
        const bool hasRoom =
            m_scale.options.horizontal ? outer >= m_scale.LaneStart : outer <= m_scale.LaneEnd;
        const bool covers = behind >= 0 && behind < size;
        m_previous = along;
        return m_lane = covers && hasRoom && !isClassLeader ? outer : m_scale.AxisPos;
    }

    QPoint nextInPitRow()
    {
        const bool horizontal = m_scale.options.horizontal;
        const int along = m_pitStackPos;
        m_pitStackPos += horizontal ? -m_scale.LabelSize : m_scale.LabelSize;
        return m_scale.point(along, horizontal ? m_scale.LaneEnd : m_scale.LaneStart);
    }

    int fromAheadEnd(double gap) const
    {
        return m_scale.position(gap) - m_scale.CentrePos + m_scale.aheadEnd;
    }

    /// On a scale of a whole lap to either side, who is behind is also ahead.
    std::optional<int> aLapAhead(const TCompetitorInfo &car, double gap) const
    {
        const GapMapOptions &options = m_scale.options;
        const bool isShown =
            &car == m_reference ? options.leaderOnTop && options.reversed : gap > 0;
        if (!options.wholeLap || !isShown || m_scale.aheadEnd == m_scale.CentrePos)
            return {};
        return fromAheadEnd(gap);
    }

    GapMap &m_map;
    const GapScale &m_scale;
    const TCompetitorInfo *m_reference;
    const std::vector<std::optional<qint64>> &m_behind;
    int m_pitStackPos;
    int m_previous = std::numeric_limits<int>::max() / 2; ///< the first car covers none
    int m_lane = 0;
};

} // namespace

// The scale

GapScale::GapScale(QSize size, int labelSize, double range, const GapMapOptions &options)
    : LabelSize(labelSize), Range(range), options(options)
{
    const bool horizontal = options.horizontal;
    const int breadth = horizontal ? size.height() : size.width();
    length = horizontal ? size.width() : size.height();
    ScaleStart = horizontal ? Margin : length - Margin;
    ScaleEnd = length - ScaleStart;
    CentrePos = options.leaderOnTop ? ScaleEnd : length / 2;
    AxisPos = horizontal ? breadth - 2 * labelSize : 2 * labelSize;
    LaneStart = horizontal ? Margin : labelSize;
    LaneEnd = breadth - labelSize;
    aheadEnd = options.reversed ? ScaleStart : ScaleEnd;
    const double shown = options.customSeconds > 0 ? 2 * options.customSeconds * second()
        : options.leaderOnTop                      ? range
                                                   : 2 * range;
    if (length > 2 * Margin)
        PixelsPerUnit = (ScaleEnd - ScaleStart) / shown * (options.reversed ? -1 : 1);
}

QPoint GapScale::point(int along, int across) const
{
    return options.horizontal ? QPoint(along, across) : QPoint(across, along);
}

double GapScale::wrapped(double gap) const
{
    if (options.wholeLap)
        return gap;
    if (gap < -Range)
        gap += 2 * Range;
    return gap > Range ? gap - 2 * Range : gap;
}

int GapScale::position(double gap) const
{
    constexpr double FarAway = 1'000'000;
    return CentrePos - roundToInt32(std::clamp(gap * PixelsPerUnit, -FarAway, FarAway));
}

/// "-" is behind the reference car.
QString GapScale::endLabel(bool ofStart) const
{
    const int end = ofStart ? ScaleStart : ScaleEnd;
    if (end == CentrePos)
        return u"0"_qs;
    const double scaleTime = std::abs((ScaleEnd - ScaleStart) / PixelsPerUnit) / second();
    return (end == aheadEnd ? u'+' : u'-')
        + FormatSeconds(options.leaderOnTop ? scaleTime : scaleTime / 2, true, 0) + u's';
}

std::vector<std::pair<int, int>> GapScale::stretches(const TTimeRange &range) const
{
    const double start = wrapped(double(timeUnits(range.StartTime)));
    const double end = wrapped(double(timeUnits(range.EndTime)));
    const int low = std::clamp(std::min(position(start), position(end)), 0, length);
    const int high = std::clamp(std::max(position(start), position(end)), 0, length);
    std::vector<std::pair<int, int>> all{{low, high}};
    if (end < start)
        all = {{0, low}, {high, length}};
    std::erase_if(all, [](const auto &stretch) { return stretch.first == stretch.second; });
    return all;
}

// The cars

const TCompetitorInfo *referenceCar(bool leaderOnTop)
{
    const TCompetitorInfo *leader = leaderOf(DisplayOrder());
    const bool isLeader = leader && leaderOnTop && isRace();
    return isLeader || TeamCarRecord().Number.isEmpty() ? leader : shownCar(TeamCarIndex);
}

TrackGaps ComputeTrackGaps(const TCompetitorInfo *reference)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    TrackGaps gaps{std::vector<std::optional<qint64>>(size_t(cars.size()))};
    if (!reference || reference->TrackPosition < 1)
        return gaps;
    gaps.wholeLap = roadLap(*reference);
    // In the first lap there is room for a stop, whose mark would else stand ahead.
    if (gaps.wholeLap == 0)
        gaps.wholeLap = qint64(4 * timeLostInStop(*reference));
    for (int index = 0; index < cars.size(); ++index) {
        if (&cars[index] == reference || isInPits(cars[index]))
            continue;
        const std::optional<qint64> gap = nearestRoadGap(cars[index], *reference);
        gaps.behind[size_t(index)] = gap;
        gaps.wholeLap = std::max(gaps.wholeLap, 2 * std::abs(gap.value_or(0)));
    }
    for (std::optional<qint64> &gap : gaps.behind)
        if (gap && *gap < 0)
            *gap += gaps.wholeLap;
    gaps.behind[size_t(reference - cars.begin())] = 0;
    return gaps;
}

GapMap layOutGapMap(QSize size, int labelSize, const GapMapOptions &options)
{
    Ensure(Derived::TrackAndPitOrders);
    Ensure(Derived::TrackProgress);
    const TCompetitorInfo *reference = referenceCar(options.leaderOnTop);
    const TrackGaps gaps = ComputeTrackGaps(reference);
    const double range = std::max(second(), double(gaps.wholeLap) / (options.wholeLap ? 1 : 2));
    GapMap map{GapScale(size, labelSize, range, options), {}, {}};
    if (map.scale.PixelsPerUnit == 0)
        return map;
    Placement placement(map, reference, gaps.behind);
    for (int place = 1; place < TrackPositionOrder.size(); ++place)
        if (const TCompetitorInfo *car = carAtPlace(TrackPositionOrder, place))
            if (const int index = TrackPositionOrder[place].Index;
                gaps.behind[size_t(index)] || isInPits(*car))
                placement.add(index);
    if (std::ranges::any_of(gaps.behind, [](const auto &gap) { return gap > 0; }))
        placement.addOurPostPit();
    return map;
}
