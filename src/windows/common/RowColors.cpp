#include "RowColors.h"

#include "DisplaySettings.h"
#include "Flags.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "ShownCars.h"
#include "Theme.h"

CellLook RowLook::identityLook() const
{
    CellLook cell = look;
    if (!car)
        return cell;
    cell.background = classColor;
    cell.text = CellLook::Unset;
    markTeamCar(cell);
    return cell;
}

void RowLook::markTeamCar(CellLook &cell) const
{
    if (!isTeamCar)
        return;
    cell.background = isFirstTeamCar ? TeamCarColor : HighlightColor;
    cell.text = CellLook::Unset;
    cell.fontGrowth = isFirstTeamCar ? qint8(GrowFont) : qint8(0);
    cell.bold = isFirstTeamCar && BoldFont;
}

void RowLook::markOwnColors(CellLook &cell) const
{
    if (!hasOwnColors)
        return;
    cell.background = car->CarColor;
    cell.text = car->PenColor;
    cell.text = readableText(cell);
}

RowLook rowLook(const TCompetitorInfo *car, int row, const RowOptions &options)
{
    RowLook result;
    result.car = car;
    if (options.shadeRows && isShadedRow(row))
        result.look.background = ColorShaded;
    if (!car)
        return result;
    result.classColor = classColor(car->ClassName);
    result.isTeamCar = isTeamCar(car->Number);
    result.isFirstTeamCar = result.isTeamCar && isFirstTeamCar(car->Number);
    result.hasOwnColors = hasOwnColors(*car) || (options.penIsOwnColor && car->PenColor != Black);
    result.markTeamCar(result.look);
    if (options.carColorRows)
        result.markOwnColors(result.look);
    return result;
}

bool isShadedRow(int row)
{
    return (row - 1) / std::max(1, RowsToShade) % 2 == 1;
}

bool hasOwnColors(const TCompetitorInfo &car)
{
    return car.CarColor != DefaultCarColor;
}

Color classColor(const QString &className)
{
    if (FindOrAddClass(className, false) < 0)
        return CellLook::Unset;
    const Color color = GetClassColor(className);
    return color == White ? CellLook::Unset : color; // too bright at night
}

Color flagRowColor(const QString &flag)
{
    switch (flagLetter(flag).unicode()) {
    case u'G':
        return themeColors().greenFlag;
    case u'Y':
        return themeColors().yellowFlag;
    case u'R':
        return themeColors().redFlag;
    default:
        return CellLook::Unset;
    }
}

Color readableText(const CellLook &look)
{
    if (look.text == CellLook::Unset)
        return CellLook::Unset;
    const Color background = look.background == CellLook::Unset ? WindowColor : look.background;
    return ContrastingTextColor(background, look.text);
}

CellLook titleLook()
{
    CellLook look;
    look.background = ColorTitle;
    look.alignment = Qt::AlignHCenter;
    return look;
}

QString shownTitle(const QString &title)
{
    QString shown = title;
    if (const qsizetype star = shown.indexOf(u'*'); star >= 0)
        shown.remove(star, 1);
    const int section = UseAlternateSectionNames ? GetSectionIndex(shown) : -1;
    return TrackRecord.Sections.has(section) ? TrackRecord.Sections[section].Alias : shown;
}
