#pragma once

#include <optional>

/// Fuel figures between the units of the records, gallons and miles per gallon, and those shown:
/// the same, or litres and litres per 100 km.
struct FuelUnits
{
    bool isMetric;

    double shownVolume(double gallons) const;
    double gallons(double shownVolume) const;
    /// The same sum in both directions. 0 is an economy that nobody knows, in either unit.
    double otherEconomy(double economy) const;

    /// Shown figures, on a lap of so many miles; nothing where that would divide by 0.
    std::optional<double> perLap(double economy, double miles) const;
    std::optional<double> economy(double perLap, double miles) const;
};
