#include "SessionAside.h"

#include "BestTimes.h"
#include "ClearSession.h"
#include "Derived.h"
#include "DisplayView.h"
#include "FeedNews.h"
#include "LapCharts.h"
#include "LinePassages.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "RunIdentity.h"
#include "SessionStore.h"
#include "Silence.h"

#include <tuple>

namespace {

/// All that is the session's own. A new global of the model has its place here, too.
auto sessionParts()
{
    return std::tie(CompetitorList, SessionRecord, TrackRecord, ClassList, FlagPeriods, LiveOrder,
                    BestTimeOrder, QualifyingOrder, BestValidLapOrder, TrackProgressOrder,
                    LastLapOrder, OnTrackOrder, PitLaneOrder, TrackPositionOrder, LatestSilence,
                    LatestLongSilence, TrackProgressClassList, basisOfBestTimes, LapChart,
                    LeaderLapList, LapLineCrossings, passedLines, LapIndexes, SessionOptimalLap,
                    DefaultLap, CautionLap, ShortestSectionTimes, AnnouncementList, TelemetryLog,
                    MostLapsLed, TeamCarIndex, CurrentQualifier, LeaderLapTime, PitInLine,
                    PitOutLine, PitInLineIndex, PitOutLineIndex, PitSectionIndex,
                    SessionDateIsGuessed, ChangedResults, StartSetByUser);
}

template <class Parts>
struct ValuesOf;
template <class... Types>
struct ValuesOf<std::tuple<Types &...>>
{
    using Type = std::tuple<Types...>;
};

/// The user's, whatever session is there.
void takeOptions(const TSessionInfo &from)
{
    TSessionInfo &session = SessionRecord;
    session.MetricUnits = from.MetricUnits;
    session.CombineQualifying = from.CombineQualifying;
}

} // namespace

struct SessionAside::State
{
    ValuesOf<decltype(sessionParts())>::Type parts;
    StoreAside store;
};

SessionAside::SessionAside()
{
    ShowLiveSession(); // the replayed view is of a session that is going
    m_state.reset(new State{sessionParts(), {}});
    // What two names share would be changed through either.
    CompetitorList = {};
    ShortestSectionTimes.clear();
    const TSessionInfo former = std::exchange(SessionRecord, {});
    takeOptions(former);
    ClearModel();
}

SessionAside::~SessionAside()
{
    freeByAndBy(std::move(std::get<0>(m_state->parts)));
}

void SessionAside::comeBack()
{
    ClearModel();
    const TSessionInfo shown = SessionRecord;
    LapChanged(-1);
    sessionParts() = std::exchange(m_state->parts, {});
    takeOptions(shown);
    News.laps = News.positions = News.splits = true;
    m_state->store.comeBack();
}
