#pragma once

#include <QString>

/// Lets the user choose a car's colour and that of its number, and keeps them for later sessions.
void askForCarColors(QString number);
