#pragma once

#include "Durations.h"
#include "GapMarkers.h"

#include <QSize>

#include <optional>
#include <vector>

/// The field on a straight scale of time around one car: where everything goes. Places along the
/// scale are x in a horizontal map and y in a vertical one. Gaps are in time units, above 0 behind.

struct TTimeRange
{
    Milliseconds StartTime{}, EndTime{};
    QString Description;
    Color color = Black;
};

struct GapMapOptions
{
    bool horizontal = true;
    bool wholeLap = false; ///< to either side, else half of one
    bool leaderOnTop = false;
    bool reversed = false;
    double customSeconds = 0; ///< above 0: what half the scale stands for
    bool postPitOfClass = false; ///< of the team car
    bool postPitOfSelected = false;
    MarkerOptions markers;
};

struct GapScale
{
    GapScale() = default;
    GapScale(QSize size, int labelSize, double range, const GapMapOptions &options);

    int ScaleStart = 0, ScaleEnd = 0, CentrePos = 0; ///< along
    int AxisPos = 0, LaneStart = 0, LaneEnd = 0; ///< across
    int LabelSize = 0; ///< the room of one car
    int length = 0; ///< of the window
    double Range = 0;
    double PixelsPerUnit = 0; ///< 0 in a window too small for a scale
    int aheadEnd = 0; ///< where the cars a lap ahead are
    GapMapOptions options;

    QPoint point(int along, int across) const;
    double wrapped(double gap) const; ///< more than half a lap behind is ahead
    int position(double gap) const;
    QString endLabel(bool ofStart) const;
    /// From and to along the window, in pixels; a range may go round the end of the lap.
    std::vector<std::pair<int, int>> stretches(const TTimeRange &range) const;
};

struct GapMap
{
    struct Car
    {
        QString number;
        QPoint centre;
        GapMarker marker;
    };
    /// Where a car would come out, were it to stop now.
    struct PostPit
    {
        int along;
        QString text;
        Color color;
        bool isOurs;
    };

    GapScale scale;
    std::vector<Car> cars;
    std::vector<PostPit> postPits;
};

/// The leader of a race when it is to be on top, else the team car, else the leader; or null.
const TCompetitorInfo *referenceCar(bool leaderOnTop);
struct TrackGaps
{
    /// By car index: how far behind the reference car on the road; none when nobody knows.
    std::vector<std::optional<qint64>> behind;
    qint64 wholeLap = 0; ///< the time of the whole way round
};
/// None at all when there is no such car, or it is not out.
TrackGaps ComputeTrackGaps(const TCompetitorInfo *reference);
GapMap layOutGapMap(QSize size, int labelSize, const GapMapOptions &options);
