#pragma once

#include "Outcome.h"

/// The settings files of the data folder in one archive, which is made to be passed on: it holds no
/// password.
Outcome packSettings(const QString &archive);
/// Puts them into the data folder. A password that is there stays, as long as its host does.
Outcome unpackSettings(const QString &archive);
