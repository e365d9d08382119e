#include "Model.h"
#include "ModelSettings.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "SystemFacts.h"
#include "TimeGearDecoder.h"

namespace {

const QString Section = u"TimeGear"_qs;
const QString LogTelemetryKey = u"LogTelemetry"_qs;
const QString ThresholdKey = u"MissCountThreshold"_qs;
const QString TelemetrySizeKey = u"MaxTelemSize"_qs;
const QString EncryptionSection = u"Encryption"_qs;
const QString EncryptionKeyName = u"Key"_qs;

} // namespace

TTimeGear::TTimeGear()
    : InputFilters{{{"$A - Announcement", true},
                    {"$B - Biometric", true},
                    {"$C - Completed Lap", true},
                    {"$E - Entry Information", true},
                    {"$F - Flag Information", true},
                    {"$H - HeartBeat", true},
                    {"$I - Invalid Lap", true},
                    {"$L - Line Crossing", true},
                    {"$N - New Leader", true},
                    {"$O - IRL Overall message", true},
                    {"$P - Pi Telemetry", true},
                    {"$Q - IRL Qualifying message", true},
                    {"$R - Run Information", true},
                    {"$S - Section Information", true},
                    {"$T - Track Information", true},
                    {"$V - Version Information", true},
                    {"$X - IRL heartbeat", true},
                    {"use 0.1ms", true},
                    {"Use AltName", false},
                    {"OverRide Session", false},
                    {"Monitor Timelines", false},
                    {"Group T/P Lines", false},
                    {"$D - Delete Lap", true},
                    {"$M - RP Message", true},
                    {"$U - RP Track Timeline message", true},
                    {"$G - RP Pit Stop Time", true}}}
{
}

void TTimeGear::CreateFilters()
{
    const SettingsFile settings(MainSettingsFile());
    LogTelemetry = settings.boolean(Section, LogTelemetryKey, LogTelemetry);
    MissCountThreshold = settings.integer(Section, ThresholdKey, MissCountThreshold);
    MaxTelemSize = settings.integer(Section, TelemetrySizeKey, MaxTelemSize);
    EncryptionKey =
        settings.text(EncryptionSection, EncryptionKeyName, QString::fromUtf16(ScrambleAlphabet));
    UseRPXTimes = settings.boolean(Section, u"useRPXTimes"_qs, UseRPXTimes);
    for (FilterBox &box : InputFilters)
        box.checked = settings.boolean(Section, QLatin1String(box.caption), box.checked);
    setTimeUnits();
}

void TTimeGear::SaveSettings()
{
    SettingsFile settings(OwnSettingsFile());
    settings.setBoolean(Section, LogTelemetryKey, LogTelemetry);
    settings.setInteger(Section, ThresholdKey, MissCountThreshold);
    settings.setInteger(Section, TelemetrySizeKey, MaxTelemSize);
    settings.setText(EncryptionSection, EncryptionKeyName, EncryptionKey);
    for (const FilterBox &box : InputFilters)
        settings.setBoolean(Section, QLatin1String(box.caption), box.checked);
    settings.update();
}
