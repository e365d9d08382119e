#include "CarColors.h"

#include "Dialogs.h"
#include "Model.h"
#include "Registry.h"
#include "TextLiterals.h"

void askForCarColors(QString number)
{
    // The feed runs on while a dialog is open.
    const auto car = [&number] {
        const int index = FindOrAddCompetitor(number);
        return CompetitorList.has(index) ? &CompetitorList[index] : nullptr;
    };
    if (!car())
        return;
    const Color formerPen = car()->PenColor;
    const std::optional<Color> color = dialogs().color(car()->CarColor, u"Change Car Color"_qs);
    if (!color)
        return;
    const std::optional<Color> pen = dialogs().color(formerPen, u"Change Outline Color"_qs);
    if (TCompetitorInfo *present = car()) {
        present->CarColor = *color;
        present->PenColor = pen.value_or(formerPen);
        SaveCarColors(*present);
    }
}
