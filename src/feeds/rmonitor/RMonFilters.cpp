#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "RMonDecoder.h"
#include "SettingsFile.h"
#include "StartUp.h"

namespace {

const QString Section = u"RMON"_qs;
const QString TimeoutKey = u"EndOfSessionTimeout"_qs;

constexpr qint32 ShortestTimeout = 120000;

} // namespace

TRMON::TRMON()
    : InputFilters{{{"$A - Names", true},
                    {"$B - Run Description", true},
                    {"$C - Class Description", true},
                    {"$D - Result Info", true},
                    {"$E - Settings", true},
                    {"$F - General Info", true},
                    {"$G - Race Info", true},
                    {"$H/$Q - Practice/Qualifying Info", true},
                    {"$I - Init/Start record", true},
                    {"$J/$JQ - Passing Info", true},
                    {"$COMP - Competitor Info", true},
                    {"Filter --- Unrelated ---", true},
                    {"OverRide Flag", false},
                    {"OverRide Session", false},
                    {"tab delimiter", false},
                    {"Lap Rank", false},
                    {"$T - Track Definition", true},
                    {"$L - Line Crossing", true}}}
{
}

void TRMON::CreateFilters()
{
    m_errorLog.open(changeExtension(DataFilePath,
                                    u"_ErrorLog_"_qs
                                        + formatDateTime(u"yyyy-MM-dd_hhmmss"_qs, now())
                                        + u".log"_qs),
                    QIODevice::Truncate);
    DatabaseEnabled = true;
    SessionRecord.TimeUnitFactor = 1;
    SessionRecord.Decimals = 3;

    const SettingsFile settings(MainSettingsFile());
    for (FilterBox &box : InputFilters)
        box.checked = settings.boolean(Section, QLatin1String(box.caption), box.checked);
    ToggleFilters(TabDelimiter);
    EndOfSessionTimeout =
        std::max(ShortestTimeout, settings.integer(Section, TimeoutKey, EndOfSessionTimeout));
    InitSessionDefaults();
}

void TRMON::SaveSettings()
{
    SettingsFile settings(OwnSettingsFile());
    for (const FilterBox &box : InputFilters)
        settings.setBoolean(Section, QLatin1String(box.caption), box.checked);
    settings.setInteger(Section, TimeoutKey, EndOfSessionTimeout);
    settings.update();
}

void TRMON::ToggleFilters(Filter box)
{
    if (box == TabDelimiter)
        m_delimiter = InputFilters[TabDelimiter].checked ? u'\t' : u',';
    if (box != LapRank)
        return;
    if (InputFilters[LapRank].checked)
        SessionRecord.RunType = u"R"_qs;
    else if (!SessionRecord.RunName.isEmpty())
        SessionRecord.RunType = SessionRecord.RunName.left(1);
}
