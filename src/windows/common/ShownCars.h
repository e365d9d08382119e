#pragma once

#include "Model.h"

#include <QStringList>

/// The cars as the windows show them, live or replayed; null is none. Nothing here adds a car.

const TCompetitorInfo *shownCar(int index);
const TCompetitorInfo *shownCar(const QString &number);
/// An empty one for a lap that the car lacks at the shown time.
const TLapTimes &lapOrNone(const TCompetitorInfo &car, int lap);
/// Its time of a section in a lap; null when it lacks that at the shown time.
const TSectionTimes *shownSection(const TCompetitorInfo &car, int lap, int section);
/// Who drove the lap: the car's driver, unless it tells. Nobody knows him where the program has
/// joined since.
QString driverOfLap(const TCompetitorInfo &car, int lap);
/// To change it: the car of the live session, also while the past is shown. To be asked again after
/// every dialog, since the feed runs on.
TCompetitorInfo *liveCar(const QString &number);
/// Changes the live session, also while the windows show a replayed moment, which then follows.
void changeLiveSession(const std::function<void()> &change);
const TCompetitorInfo *carAtPlace(const TArrayOfScoreboard &order, int place);
const TCompetitorInfo *leaderOf(const TArrayOfScoreboard &order);

// Team cars

QStringList teamCarNumbers(); ///< the first one is our car
bool isTeamCar(QStringView number);
bool isFirstTeamCar(QStringView number);
