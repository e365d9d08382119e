#include "TimeGearDecoder.h"

// Takes the place of routines that are still to come: whoever brings one deletes it here.

// Run, clocks and messages
void TTimeGear::DecodeHeartbeat(const QString &) {}
void TTimeGear::DecodeFlag(const QString &) {}
void TTimeGear::DecodeNewLeader(const QString &) {}
int TTimeGear::DecodeSeriesHeartbeat(const QString &)
{
    return 0;
}
void TTimeGear::DecodeRunInfo(const QString &) {}
void TTimeGear::DecodeWeather(const QString &) {}
void TTimeGear::DecodeAnnouncement(const QString &) {}
int TTimeGear::DecodeRaceControlMessage(const QString &)
{
    return 0;
}
void TTimeGear::DecodeCarValue(const QString &) {}
// Laps
int TTimeGear::DecodeCompletedLap(const QString &)
{
    return 0;
}
int TTimeGear::DecodeInvalidLap(const QString &)
{
    return 0;
}
int TTimeGear::DecodeDeleteLap(const QString &)
{
    return 0;
}
