#include "Model.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TimeGearDecoder.h"

namespace {

const QString Section = u"TimeGear"_qs;
const QString ThresholdKey = u"MissCountThreshold"_qs;

} // namespace

TTimeGear::TTimeGear()
{
    static constexpr struct
    {
        Filter box;
        const char *caption; ///< also its key in the settings
        bool isChecked = true;
    } boxes[] = {
        {FilterAnnouncement, "$A - Announcement"},
        {FilterBiometric, "$B - Biometric"},
        {FilterCompletedLap, "$C - Completed Lap"},
        {FilterEntry, "$E - Entry Information"},
        {FilterFlag, "$F - Flag Information"},
        {FilterHeartbeat, "$H - HeartBeat"},
        {FilterInvalidLap, "$I - Invalid Lap"},
        {FilterLineCrossing, "$L - Line Crossing"},
        {FilterNewLeader, "$N - New Leader"},
        {FilterSeriesOverall, "$O - IRL Overall message"},
        {FilterTelemetry, "$P - Pi Telemetry"},
        {FilterSeriesQualifying, "$Q - IRL Qualifying message"},
        {FilterRun, "$R - Run Information"},
        {FilterSection, "$S - Section Information"},
        {FilterTrack, "$T - Track Information"},
        {FilterVersion, "$V - Version Information"},
        {FilterSeriesHeartbeat, "$X - IRL heartbeat"},
        {TenthsOfMilliseconds, "use 0.1ms"},
        {UseAltName, "Use AltName", false},
        {OverrideSession, "OverRide Session", false},
        {MonitorTimelines, "Monitor Timelines", false},
        {GroupLines, "Group T/P Lines", false},
        {FilterDeleteLap, "$D - Delete Lap"},
        {FilterMessage, "$M - RP Message"},
        {FilterTimelineDistances, "$U - RP Track Timeline message"},
        {FilterPitStopTime, "$G - RP Pit Stop Time"},
    };
    static_assert(std::size(boxes) == FilterCount);
    for (const auto &[box, caption, isChecked] : boxes)
        InputFilters[box] = {caption, isChecked};
}

void TTimeGear::CreateFilters()
{
    const SettingsFile settings(MainSettingsFile());
    MissCountThreshold = settings.integer(Section, ThresholdKey, MissCountThreshold);
    UseRPXTimes = settings.boolean(Section, u"useRPXTimes"_qs, UseRPXTimes);
    for (FilterBox &box : InputFilters)
        box.checked = settings.boolean(Section, QLatin1String(box.caption), box.checked);
    setTimeUnits();
}

void TTimeGear::SaveSettings()
{
    SettingsFile settings(OwnSettingsFile());
    settings.setInteger(Section, ThresholdKey, MissCountThreshold);
    for (const FilterBox &box : InputFilters)
        settings.setBoolean(Section, QLatin1String(box.caption), box.checked);
    settings.update();
}
