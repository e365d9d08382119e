/*
 * Sets the colours of table cells by flag letter or by too short a stop, pairing each new
 * background with a text colour.
 */
#include "CellMarks.h"

#include "Flags.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Vocabulary.h"

void mark(CellLook &look, Color background)
{
    look.background = background;
    look.text = ContrastingTextColor(background, Black);
}

void markFlag(CellView &cell)
{
    static constexpr std::pair<char16_t, Color> colors[] = {
        {u'G', Lime}, {u'Y', Yellow}, {u'R', Red}, {u'K', Black}};
    const QChar letter = flagLetter(cell.text);
    for (const auto &[flag, color] : colors) {
        if (letter == flag)
            mark(cell.look, color);
    }
    if (letter == u'P')
        cell.look.text = Red;
}

void markShortStop(CellLook &look, qint64 time)
{
    // With a minimum of 60 and 5 for PitBoxToPitOutTime, 54 turns red and 55 yellow; 0 and 60 stay
    // unmarked.
    if (time > 0 && time < timeUnits(MinimumRequiredPitTime))
        mark(look, time < timeUnits(MinimumRequiredPitTime - PitBoxToPitOutTime) ? Red : Yellow);
}
