#pragma once

#include <QtGlobal>

/// The orders over the cars that the windows show, with each car's position, gaps and ranks. They
/// rank what is shown: the live session, or the replayed one.

void SortRunningOrder();
void SortByLastLap();
void SortByTrackProgress();
void SortByBestValidLap();
void SortByBestTime();
/// The cars on the road from the road leader on, then those in the pit lane, in the order of their
/// pit entry or of their place in the lane.
void UpdateTrackAndPitOrders(bool PitEntryOrder);

/// The running car that is last on the road, -1 when there is none.
int FindLastRunningCar();
