#include "FuelCalculator.h"

#include "ShownTimes.h"

namespace {

constexpr double MpgTimesLitresPer100Km = 235.21458432752723;
constexpr double HundredKmPerMile = 0.01609344;

std::optional<double> quotient(double dividend, double divisor)
{
    return divisor > 0 ? std::optional(dividend / divisor) : std::nullopt;
}

} // namespace

double FuelUnits::shownVolume(double gallons) const
{
    return isMetric ? gallons * LitresPerGallon : gallons;
}

double FuelUnits::gallons(double shownVolume) const
{
    return isMetric ? shownVolume / LitresPerGallon : shownVolume;
}

double FuelUnits::otherEconomy(double economy) const
{
    return isMetric ? quotient(MpgTimesLitresPer100Km, economy).value_or(0) : economy;
}

std::optional<double> FuelUnits::perLap(double economy, double miles) const
{
    return isMetric && economy > 0 ? economy * miles * HundredKmPerMile : quotient(miles, economy);
}

std::optional<double> FuelUnits::economy(double perLap, double miles) const
{
    return isMetric ? quotient(perLap, miles * HundredKmPerMile) : quotient(miles, perLap);
}
