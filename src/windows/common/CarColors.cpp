#include "CarColors.h"

#include "Dialogs.h"
#include "Model.h"
#include "Registry.h"
#include "ShownCars.h"
#include "TextLiterals.h"

void askForCarColors(QString number)
{
    const TCompetitorInfo *car = liveCar(number);
    if (!car)
        return;
    const Color formerPen = car->PenColor;
    const std::optional<Color> color = dialogs().color(car->CarColor, u"Change Car Color"_qs);
    if (!color)
        return;
    const std::optional<Color> pen = dialogs().color(formerPen, u"Change Outline Color"_qs);
    changeLiveSession([&] {
        if (TCompetitorInfo *present = liveCar(number)) {
            present->CarColor = *color;
            present->PenColor = pen.value_or(formerPen);
            SaveCarColors(*present);
        }
    });
}
