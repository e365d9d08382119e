#pragma once

#include "CompetitorRecords.h"
#include "OrderRecords.h"

/// The orders over the cars that the windows show, with each car's position, gaps and ranks. They
/// rank what is shown: the live session, or the replayed one.

void SortRunningOrder();
/// In a qualifying on an oval several laps count, and the series tells ranks and gaps itself.
bool IsRankedBySeries();
/// Not every server tells in which series, and so how many laps count: as many as a car has driven.
void NoteLapsOfRun(const TCompetitorInfo &Car);
/// Outside races: what a car's place goes by, its best lap or its whole run. 0 = it has none yet.
qint64 RankedTime(const TCompetitorInfo &Car);
void SortByLastLap();
void SortByTrackProgress();
void SortByBestValidLap();
void SortByBestTime();
/// The cars on the road from the road leader on, then those in the pit lane, in the order of their
/// place there.
void UpdateTrackAndPitOrders();
/// Sets the CurrentLap of a car on the track that has not completed a lap. UpdateTrackAndPitOrders
/// does it for all cars; a record handler that needs it at once does it for its car.
void UpdateFirstLap(TCompetitorInfo &Car);

/// It should have been seen again by now, even where only the control line tells of cars. Under red
/// all stand, and begin anew when it ends.
bool IsOverdue(const TCompetitorInfo &Car);
/// The running car that is last on the road, -1 when there is none.
int FindLastRunningCar();

/// Puts a car at the place that a feed gives it; the order grows to it. False when that is no
/// place.
bool PutIntoOrder(TArrayOfScoreboard &Order, int Position, int CarIndex, int Lap);
/// As PutIntoOrder, for a car that may stand at another place: that one is free then.
bool MoveInOrder(TArrayOfScoreboard &Order, int FormerPosition, int Position, int CarIndex,
                 int Lap);
/// A place that a car has in a race counts for its best and worst one.
void NotePosition(TCompetitorInfo &Car, qint32 Position);

/// The gaps of a live car to the leader and to the car ahead, before the next running order.
void UpdateGaps(TCompetitorInfo &Car, int Decimals);
/// A time of the shown session: "83.456", or "1:23.456" when compact.
QString SessionTimeText(qint64 Time, int Decimals, bool Compact);
