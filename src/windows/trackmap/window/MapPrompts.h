#pragma once

#include "Colors.h"

class QFont;

/// Questions for one value. Each proposes the present one, and is true when it has set another.

enum class BadNumber { Ignored, Told };
bool askNumber(QStringView title, QStringView prompt, int &value,
               BadNumber bad = BadNumber::Ignored);
bool askNumber(QStringView title, QStringView prompt, double &value,
               BadNumber bad = BadNumber::Ignored);
bool askColor(Color &color, const QString &title = {});
bool askFont(QFont &font);
/// From 0 to 1; nothing gets invisible, so that 0 percent is opaque.
double askOpacity(double opacity);

/// As short as it can be, with the user's decimal separator.
QString numberText(double value);
/// Of a text that the user has typed; the message if it is none.
bool readNumber(const QString &text, double &value, BadNumber bad = BadNumber::Ignored);
