#include "HeatMap.h"

#include "CellLook.h"
#include "LapStatistics.h"

Color heatMapColor(double time, double reference)
{
    const ArrayOfHeatMap &steps = HeatMapColors;
    if (time <= 0 || reference <= 0 || steps.isEmpty())
        return CellLook::Unset;
    const double faster = (reference - time) / reference * 100;
    int step = 0;
    while (step + 1 < steps.size() && faster > steps[step + 1].Threshold)
        ++step;
    return steps[step].Color;
}

Color heatMapColor(const TCompetitorInfo &car, const TCompetitorInfo *reference,
                   TLapTimes TCompetitorInfo::*lap, int section)
{
    const auto timeOf = [&](const TCompetitorInfo *one) -> double {
        return one ? sectionTime(one->*lap, section) : 0;
    };
    return heatMapColor(timeOf(&car), timeOf(reference));
}

void setHeatMapColors()
{
    // From slower than the reference, in per cent, to faster
    static constexpr std::pair<double, Color> steps[] = {
        {-100, 0x0000FF}, {-10, 0x0045FF},   {-5, 0x008CFF}, {-2, 0x00A5FF},  {-1, 0x00D7FF},
        {-0.5, 0x00FFFF}, {-1e-7, 0x800080}, {0, 0x98FB98},  {0.5, 0x32CD32}, {1, 0x00FF00},
        {2, 0x7FFF00},    {5, 0x9AFA00},     {10, 0x008000}, {100, 0x006400}};
    HeatMapColors.clear();
    for (const auto &[threshold, color] : steps)
        HeatMapColors.append({threshold, color});
}
