#include "GridColors.h"

#include "DisplaySettings.h"
#include "Model.h"
#include "NamedColors.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "Vocabulary.h"

DynArray<qint32> PositionsGainedList;

RowLook gridRowLook(const TCompetitorInfo *car, int row, const RowOptions &options)
{
    RowLook result = rowLook(car, row, options);
    result.look.text = CellLook::Unset;
    result.look.bold = false;
    result.look.italic = car && car->OffTrack != 0;
    return result;
}

RowLook resultsRowLook(const TCompetitorInfo &car, int row, const GridOptions &options)
{
    RowLook result = gridRowLook(&car, row, options);
    const TSessionInfo &session = ShownSession();
    if (session.SessionCode.isEmpty() || session.Series != u"INDY" || !TrackRecord.IsOval
        || !isQualifying(session))
        return result;
    if (car.QualifyingStatus == u"Qualifying" || isActive(car))
        result.look.background = Lime;
    else if (car.OnQualifyingRun)
        result.look.background = Aqua;
    return result;
}

CellLook identityLook(const QString &title, const RowLook &row)
{
    CellLook look = row.identityLook();
    if (title == u"Nr")
        row.markOwnColors(look);
    return look;
}

void colorMark(ColoredCell &cell)
{
    switch (cell.mark) {
    case Mark::Gained:
        return cell.color(Lime);
    case Mark::Lost:
    case Mark::RedFlag:
        return cell.color(Red);
    case Mark::YellowFlag:
        return cell.color(Yellow);
    case Mark::OwnBest:
        return cell.color(ColorPersonalBest);
    case Mark::SessionBest:
        return cell.color(ColorSessionBest);
    case Mark::Warning:
        return cell.color(ColorWarn);
    case Mark::Alert:
        return cell.color(ColorAlert);
    case Mark::InPits:
        return cell.color(Red, White);
    case Mark::Out:
        cell.look.text = themeColors().faintText;
        return;
    case Mark::None:
    case Mark::Reference:
    case Mark::Finished:
        return;
    }
}

void colorClass(ColoredCell &cell)
{
    cell.color(cell.row.classColor);
    cell.look.bold = cell.row.isFirstTeamCar && BoldFont;
    colorMark(cell);
}

CellLook resultsCellLook(const ResultsColumn &column, const ResultsCell &cell, const RowLook &row,
                         const ResultsContext &context)
{
    const ResultsStyle style = column.field ? column.field->style : ResultsStyle();
    ColoredCell colored{*row.car, row, context, cell.mark, cell.figure, row.look};
    style.color(colored);
    colored.look.picture = cell.picture;
    colored.look.alignment = style.alignment;
    colored.look.text = readableText(colored.look);
    return colored.look;
}
