#pragma once

#include "Model.h"

/// There the cars drive one at a time, and whole runs are compared, not single laps.
inline bool isOvalQualifying(const TSessionInfo &session = SessionRecord)
{
    return session.RunType == u"Q" && TrackRecord.IsOval;
}
