#pragma once

#include "CompetitorRecords.h"
#include "RunIdentity.h"

#include <span>

/// A column of the entry list, and the field of the car that it fills, if any.
struct EntryColumn
{
    const char *name;
    QString TCompetitorInfo::*value = nullptr;
    bool isNumber = false;
};

inline constexpr EntryColumn EntryColumns[] = {
    {"Class", &TCompetitorInfo::ClassName}, {"HomeTown", &TCompetitorInfo::HomeTown},
    {"Nation", &TCompetitorInfo::Nation},   {"Sponsor", &TCompetitorInfo::Sponsor},
    {"Chassis", &TCompetitorInfo::Chassis}, {"Engine", &TCompetitorInfo::Engine},
    {"Tires", &TCompetitorInfo::Tires},     {"TeamName", &TCompetitorInfo::TeamName}};

/// In the order in which TimeGear sends them. Its rows keep them as they come, and the car takes
/// them differently.
inline constexpr EntryColumn TimeGearEntryColumns[] = {{"Class", &TCompetitorInfo::ClassName},
                                                       {"HomeTown", &TCompetitorInfo::Sponsor},
                                                       {"Nation", &TCompetitorInfo::Engine},
                                                       {"Sponsor", &TCompetitorInfo::HomeTown},
                                                       {"Chassis", &TCompetitorInfo::TeamName},
                                                       {"Engine", &TCompetitorInfo::Chassis},
                                                       {"Tires"},
                                                       {"Points", nullptr, true},
                                                       {"Group"},
                                                       {"PrevBestTime", nullptr, true},
                                                       {"FullName"},
                                                       {"TeamName"},
                                                       {"AbreviatedName"},
                                                       {"QualifyingPosition", nullptr, true}};

/// Those of a session's rows.
inline std::span<const EntryColumn> entryColumnsOf(const QString &sessionCode)
{
    if (isRMonitor(sessionCode))
        return EntryColumns;
    return TimeGearEntryColumns;
}
