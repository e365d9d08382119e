#pragma once

#include "CompetitorRecords.h"

/// What the data folder knows of a car: colours and graph style, picture, fuel figures, best time
/// of an earlier session and championship points.
void loadCarSettings(TCompetitorInfo &car);
void loadUserSettings(TCompetitorInfo &car); ///< only its mark, its colours and its fuel figures
void loadFuelFigures(TCompetitorInfo &car); ///< only its economies and its tank
void saveFuelFigures(const TCompetitorInfo &car); ///< those that the user has changed
