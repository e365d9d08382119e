/*
 * Expands DEFINE_LARGE_RECORD for four record types in this one translation unit.
 */
#include "CompetitorRecords.h"
#include "OrderRecords.h"
#include "SessionRecords.h"
#include "TrackRecords.h"

DEFINE_LARGE_RECORD(TCompetitorInfo)
DEFINE_LARGE_RECORD(TSessionInfo)
DEFINE_LARGE_RECORD(TTrackData)
DEFINE_LARGE_RECORD(TClassLeader)
