#include "GapMarkers.h"

#include "CarFigures.h"
#include "CarPositions.h"
#include "DisplaySettings.h"
#include "Flags.h"
#include "Numbers.h"
#include "RowColors.h"
#include "ShownCars.h"
#include "ShownTimes.h"

namespace {

using Car = const TCompetitorInfo;

bool isOurs(Car &car)
{
    return car.Number == TeamCarRecord().Number;
}

Color ownColor(Car &car, const MarkerOptions &options)
{
    if (isOurs(car))
        return TeamCarColor;
    if (options.highlightTeamCars && isTeamCar(car.Number))
        return HighlightColor;
    if (ClassList.size() < 2 || hasOwnColors(car))
        return car.CarColor;
    const Color ofClass = classColor(car.ClassName);
    return ofClass == CellLook::Unset ? White : ofClass;
}

GapMarker baseColors(Car &car, const MarkerOptions &options)
{
    GapMarker marker{.fill = car.Position == 1 ? options.clLeader : ownColor(car, options),
                     .outline = car.PenColor};
    if (isInPits(car) && !isOurs(car))
        marker.fill = ColorInPits;
    if (isInPits(car) && car.Position == 1 && isRace() && marker.fill != options.clLeader)
        marker.outline = options.clLeader;
    else
        marker.outline = ContrastingTextColor(marker.fill, marker.outline);
    return marker;
}

void raiseAlarm(GapMarker &marker, const MarkerOptions &options)
{
    marker.fill = options.flashIsOn ? options.clSlowCar : White;
    if (!options.flashIsOn)
        marker.outline = options.clSlowCar;
}

} // namespace

GapMarker gapMarker(const TCompetitorInfo &car, const MarkerOptions &options)
{
    const TSessionInfo &session = ShownSession();
    GapMarker marker = baseColors(car, options);
    if (options.highlightSlowInSection && isActive(car)
        && isSlowInSection(car, options.SlowThreshold))
        raiseAlarm(marker, options);

    const auto rim = [&](Color color) {
        marker.outline = options.tireType ? marker.outline : color;
    };
    const bool isSlow = options.highlightSlowCars && isOffThePace(car, ShownSession());
    const bool leads =
        isRace(session) && (car.LiveProjectedPosition == 1 || car.TrackProgressClassPosition == 1);
    const bool overtakes = options.showOvertake && car.PushToPassActive;
    const bool isOddSecond = roundToInt(session.ElapsedSeconds) % 2 != 0;
    if ((leads || (!isSlow && car.Position == 1)) && marker.fill != options.clLeader)
        rim(options.clLeader);
    if (leads) {
        marker.shape = GapMarker::Diamond;
        if (overtakes && isOddSecond && !isSlow) {
            marker.fill = Lime;
            rim(Red);
        }
        if (options.flashLeader && options.flashIsOn && isFlag(session.TrackStatus, u"Y"))
            marker = {GapMarker::LargeDiamond, Red, Yellow};
    } else if (isSlow) {
        marker.shape = GapMarker::Square;
        if (!isInPits(car) && !isOurs(car)) {
            marker.fill = marker.fill == DefaultCarColor ? options.clSlowCar : marker.fill;
            rim(Black);
        }
    }
    marker.text = overtakes && !isOddSecond ? (marker.fill == Lime ? Red : Lime)
                                            : ContrastingTextColor(marker.fill, car.PenColor);
    return marker;
}
