#pragma once

#include "CardFields.h"

/// Six rows that compare a car with the session's best sections and with the leader. They are found
/// by what stands in "Car", and written anew each time.
void writeSummary(RecordSet &table, const CardFields &fields, const TCompetitorInfo &car);
