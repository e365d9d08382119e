#include "LapStatistics.h"

#include "Laps.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Track.h"

#include <cmath>

qint64 SlowLapTime(const TCompetitorInfo &Car)
{
    qint64 best = ClassList.has(Car.ClassIndex) ? ClassList[Car.ClassIndex].BestLapTime : 0;
    if (best == 0 && HasTime(Car.BestLapTime))
        best = Car.BestLapTime;
    return std::max(timeUnits(MaxLapTime), best + best / 2);
}

qint32 AverageLapTime(const TCompetitorInfo &Car)
{
    const qint64 limit = SlowLapTime(Car);
    qint64 sum = 0;
    int count = 0;
    for (int lap = 1; lap <= std::min(Car.Laps, Car.LapList.size() - 1); ++lap) {
        const qint64 time = Car.LapList[lap].LapTime;
        if (time >= limit || !wasAtSpeed(Car, lap))
            continue;
        sum += time;
        ++count;
    }
    return count == 0 ? 0 : roundToInt32(double(sum) / count);
}

/// By their lengths, as far as they are known. A feed may name its sections in a way of its own.
static bool makeLap(double miles)
{
    constexpr double Inaccuracy = 0.02;
    const double lap = TrackRecord.TrackLength;
    return lap <= 0 || std::abs(miles - lap) < Inaccuracy * lap;
}

qint64 LapTimeOfSections(const DynArray<TSectionTimes> &Sections)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const std::vector<SectionKind> &kinds = SectionKinds();
    qint64 sum = 0;
    double miles = 0;
    bool isMeasured = true;
    for (int index = 0; index < int(kinds.size()); ++index) {
        if (!kinds[size_t(index)].counts)
            continue;
        if (!Sections.has(index) || !HasTime(Sections[index].SectionTime))
            return 0;
        sum += Sections[index].SectionTime;
        miles += sections[index].Length;
        isMeasured &= sections[index].Length > 0;
    }
    return isMeasured && !makeLap(miles) ? 0 : sum;
}

QString GetTeamDriverInfo(const QString &DriverName, const TCompetitorInfo &Car)
{
    for (const TTeamDriver &driver : Car.TeamDrivers)
        if (driver.Name == DriverName)
            return driver.DriverClassification;
    return {};
}
