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
{
    static constexpr struct
    {
        Filter box;
        const char *key; ///< in the settings
        bool isChecked = true;
        const char *caption = nullptr; ///< where the key names another record than it switches
    } boxes[] = {
        {FilterNames, "$A - Names"},
        {FilterRun, "$B - Run Description"},
        {FilterResults, "$C - Class Description", true, "$D - Result Info"},
        {FilterSettings, "$D - Result Info", true, "$E - Settings"},
        {FilterClasses, "$E - Settings", true, "$C - Class Description"},
        {FilterHeartbeat, "$F - General Info"},
        {FilterRace, "$G - Race Info"},
        {FilterPractice, "$H/$Q - Practice/Qualifying Info"},
        {FilterInit, "$I - Init/Start record"},
        {FilterPassings, "$J/$JQ - Passing Info"},
        {FilterCompetitorInfo, "$COMP - Competitor Info"},
        {FilterUnrelated, "Filter --- Unrelated ---"},
        {OverrideFlag, "OverRide Flag", false},
        {OverrideSession, "OverRide Session", false},
        {TabDelimiter, "tab delimiter", false},
        {LapRank, "Lap Rank", false},
        {FilterTrack, "$T - Track Definition"},
        {FilterCrossings, "$L - Line Crossing"},
    };
    static_assert(std::size(boxes) == FilterCount);
    for (const auto &[box, key, isChecked, caption] : boxes)
        InputFilters[box] = {key, caption ? caption : key, isChecked};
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
        box.checked = settings.boolean(Section, QLatin1String(box.key), box.checked);
    ToggleFilters(TabDelimiter);
    EndOfSessionTimeout =
        std::max(ShortestTimeout, settings.integer(Section, TimeoutKey, EndOfSessionTimeout));
    InitSessionDefaults();
}

void TRMON::SaveSettings()
{
    SettingsFile settings(OwnSettingsFile());
    for (const FilterBox &box : InputFilters)
        settings.setBoolean(Section, QLatin1String(box.key), box.checked);
    settings.setInteger(Section, TimeoutKey, EndOfSessionTimeout);
    settings.update();
}

void TRMON::ToggleFilters(Filter box)
{
    if (box == TabDelimiter)
        m_delimiter = InputFilters[TabDelimiter].checked ? u'\t' : u',';
    if (box == LapRank)
        rankAsChosen();
}
