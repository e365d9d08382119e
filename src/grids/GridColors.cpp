#include "GridColors.h"

#include "DisplaySettings.h"
#include "HeatMap.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "Theme.h"

#include <QHash>

DynArray<qint32> PositionsGainedList;

namespace {

/// The text, its look and the row while a column's rule works on them.
struct Cell
{
    QString text;
    CellLook look;
    const RowLook &row;
    const ResultsColumn &column;

    const TCompetitorInfo *car() const { return row.car; }
    void color(Color background, Color text = CellLook::Unset)
    {
        look.background = background;
        look.text = text;
    }
    /// True when the text began with the mark, which is taken away.
    bool takeMark(QChar mark)
    {
        if (!text.startsWith(mark))
            return false;
        text.remove(0, 1);
        return true;
    }
    void removeFirst(QChar letter)
    {
        if (const qsizetype place = text.indexOf(letter); place >= 0)
            text.remove(place, 1);
    }
};

double numberIn(const QString &text)
{
    double value = 0;
    userNumber(text.trimmed(), value);
    return value;
}

/// "**" is the session's best, "*" the car's own.
bool colorBest(Cell &cell)
{
    if (cell.text.startsWith(u"**"))
        cell.color(ColorSessionBest);
    else if (cell.text.startsWith(u'*'))
        cell.color(ColorPersonalBest);
    else
        return false;
    return true;
}

double shownElapsed()
{
    return DisplaySession.ElapsedSeconds * 1000 * std::max(1, DisplaySession.TimeUnitFactor);
}

// Columns

void tire(Cell &cell)
{
    if (cell.text.isEmpty())
        return;
    switch (cell.text[0].unicode()) {
    case u'A':
        return cell.color(ColorAlternateTires, White);
    case u'P':
        return cell.color(Black, White);
    case u'W':
        return cell.color(Silver, Black);
    default:
        return cell.color(White, Black);
    }
}

void position(Cell &cell)
{
    const TSessionInfo &session = DisplaySession;
    const bool isQualifying = !session.SessionCode.isEmpty() && session.Series == u"INDY"
        && !TrackRecord.IsOval && session.RunType == u"Q";
    const QString &code = cell.column.code;
    if ((code == u"P" || code == u"CK") && isQualifying && cell.car() && cell.car()->Position >= 1
        && cell.car()->Position <= 6)
        cell.color(Aqua);
    if (cell.takeMark(u'-'))
        cell.color(Red);
    if (cell.takeMark(u'+'))
        cell.color(Yellow);
    if (cell.takeMark(u'*'))
        cell.color(Lime);
}

/// The car has just crossed the line. HoldTime is in milliseconds, or a part of a lap.
bool hasJustCrossed(const TCompetitorInfo &car)
{
    const double limit = shownElapsed();
    const double elapsed = double(car.ElapsedTime);
    if (HoldTime >= limit || HoldTime == 1)
        return false;
    if (HoldTime > 1)
        return elapsed + HoldTime > limit;
    return elapsed + double(DefaultLap.LapTime) * HoldTime > limit
        || elapsed + double(car.LastLapTime) * HoldTime > limit;
}

/// For a moment behind the line the name stands out in the reverse of the grid's colours.
void name(Cell &cell)
{
    if (!cell.car())
        return;
    cell.look = identityLook(u"Name"_qs, cell.row);
    if (hasJustCrossed(*cell.car()))
        cell.color(WindowTextColor, WindowColor);
}

void plainText(Cell &) {}

void fuelUsed(Cell &cell)
{
    if (cell.text.isEmpty())
        return;
    const double own = cell.car() ? cell.car()->FuelCapacity : 0;
    const double unit = DisplaySession.MetricUnits ? LitresPerGallon : 1;
    const double used = numberIn(cell.text) / ((own > 0 ? own : TankCapacity) * unit);
    if (used > 0.975)
        cell.color(Red, White);
    else if (used > 0.95)
        cell.color(Orange, Black);
    else if (used > 0.9)
        cell.color(Yellow, Black);
    else
        cell.color(White, Black);
}

void number(Cell &cell)
{
    cell.look = identityLook(u"Nr"_qs, cell.row);
    if (cell.car() && cell.text == cell.car()->Number)
        return; // a number may begin with such a letter itself
    if (cell.takeMark(u'C'))
        cell.color(Black, Aqua);
    if (cell.takeMark(u'K'))
        cell.look.background == Black ? cell.color(White, Black) : cell.color(Black, White);
    if (cell.takeMark(u'Y'))
        cell.color(Yellow);
    if (cell.takeMark(u'R'))
        cell.color(Red, White);
}

void ofClass(Cell &cell)
{
    if (!cell.car())
        return;
    cell.color(cell.row.classColor);
    cell.look.bold = cell.row.isFirstTeamCar && BoldFont;
}

void status(Cell &cell)
{
    if (cell.text == u"In Pit")
        cell.color(Red, White);
    else if (cell.text != u"Active")
        cell.look.text = themeColors().faintText;
}

void thisPit(Cell &cell)
{
    const bool hasDecimals = cell.text.contains(u'.') || cell.text.contains(decimalSeparator());
    if (!cell.text.isEmpty() && !hasDecimals) // it runs
        cell.color(Red, White);
}

/// "*" is a stint that is too long, "/" one that soon will be.
void stint(Cell &cell)
{
    if (cell.takeMark(u'*'))
        cell.color(ColorAlert);
    else if (cell.takeMark(u'/'))
        cell.color(ColorWarn);
}

void lapsSincePit(Cell &cell)
{
    if (cell.text.isEmpty())
        return;
    const double laps = numberIn(QString(cell.text).remove(u'(').remove(u')'));
    if (laps >= SessionRecord.PitAlertThreshold)
        cell.color(ColorAlert);
    else if (laps >= SessionRecord.PitWarningThreshold)
        cell.color(ColorWarn);
}

void difference(Cell &cell)
{
    if (cell.text.startsWith(u'*'))
        cell.color(ColorLappedCar);
}

void lapTimeRemaining(Cell &cell)
{
    if (cell.text.startsWith(u"**"))
        cell.color(Red);
    else
        difference(cell);
    if (cell.text.contains(u'P')) {
        cell.text.remove(u'P');
        cell.look.text = ColorInPits;
        cell.look.italic = true;
    }
}

void improvement(Cell &cell)
{
    const DynArray<qint32> &gained = PositionsGainedList;
    qint32 places = 0;
    if (!toInteger(cell.text, places) || places <= 0 || gained.isEmpty())
        return;
    if (places >= gained[gained.size() - 1])
        cell.color(Lime);
    else if (gained.size() >= 4 && places >= gained[gained.size() - 4])
        cell.color(Yellow);
}

void projectedPlaces(Cell &cell)
{
    if (cell.text.startsWith(u'*')) {
        cell.color(Lime);
    } else if (cell.text.startsWith(u'-')) {
        cell.color(Red);
        cell.text.remove(u'-');
    }
}

void projected(Cell &cell)
{
    colorBest(cell);
}

/// The car has not crossed a line for more than a lap.
void elapsedTime(Cell &cell)
{
    const TCompetitorInfo *car = cell.car();
    if (car && car->Status == u"Active" && car->LastLapTime > 0
        && shownElapsed() > double(car->ElapsedTime + car->LastLapTime))
        cell.color(Yellow);
}

/// A section's time, with its marks and the flag under which it was run.
void section(Cell &cell)
{
    const bool isSessionBest = cell.text.startsWith(u"**");
    const bool isBest = cell.text.startsWith(u'*');
    if (cell.text.contains(u'Y')) {
        cell.color(Yellow,
                   isSessionBest ? ColorSessionBest
                       : isBest  ? ColorPersonalBest
                                 : CellLook::Unset);
        cell.removeFirst(u'Y');
    } else if (cell.text.contains(u'R')) {
        cell.color(Red, isSessionBest ? Yellow : isBest ? Lime : CellLook::Unset);
        cell.removeFirst(u'R');
    } else {
        colorBest(cell);
    }
    for (const QChar flag : {u'G', u'K', u'C', u'U'})
        cell.removeFirst(flag);
}

void heatMap(Cell &cell, bool ofBestLap)
{
    if (cell.text.contains(u'<') || colorBest(cell) || cell.text.trimmed().isEmpty() || !cell.car())
        return;
    const auto lap = ofBestLap ? &TCompetitorInfo::BestLap : &TCompetitorInfo::OptimalLap;
    const Color heat = heatMapColor(*cell.car(), lap, cell.column.section);
    if (heat != CellLook::Unset)
        cell.color(heat);
}

struct Rule
{
    void (*color)(Cell &) = nullptr;
    Qt::AlignmentFlag alignment = Qt::AlignRight;
    bool hasMarks = true; ///< what is left of "*" is taken away
};

const Rule &ruleOf(const QString &code)
{
    constexpr auto Left = Qt::AlignLeft, Right = Qt::AlignRight, Centre = Qt::AlignHCenter;
    static const Rule none;
    static const QHash<QString, Rule> rules = {
        {u"Tire"_qs, {tire, Centre, false}},
        {u"P"_qs, {position, Centre}},
        {u"PR"_qs, {position, Centre}},
        {u"CK"_qs, {position, Centre}},
        {u"P2P"_qs, {position, Centre}},
        {u"MKR"_qs, {position, Centre}},
        {u"Name"_qs, {name, Left, false}},
        {u"Outing Laps"_qs, {plainText, Left, false}},
        {u"Team"_qs, {plainText, Left, false}},
        {u"Make"_qs, {plainText, Left, false}},
        {u"FuelUsed"_qs, {fuelUsed, Left}},
        {u"Nr"_qs, {number}},
        {u"CLASS"_qs, {ofClass, Centre, false}},
        {u"PIC"_qs, {ofClass, Centre, false}},
        {u"PIC+"_qs, {ofClass, Centre, false}},
        {u"Status"_qs, {status, Right, false}},
        {u"ThisPit"_qs, {thisPit}},
        {u"LST"_qs, {lapsSincePit}},
        {u"Pace"_qs, {difference}},
        {u"Diff"_qs, {difference}},
        {u"LTR"_qs, {lapTimeRemaining}},
        {u"Imp"_qs, {improvement}},
        {u"P+"_qs, {projectedPlaces}},
        {u"LP+"_qs, {projectedPlaces}},
        {u"Proj."_qs, {projected}},
        {u"ElapsedTime"_qs, {elapsedTime}},
        {u"STINT"_qs, {stint}},
    };
    const auto found = rules.constFind(code);
    return found == rules.constEnd() ? none : *found;
}

/// Sections have no code of their own.
void colorSection(Cell &cell, bool withHeatMap)
{
    const QString &code = cell.column.code;
    const bool isBestLap = code.startsWith(u"BL_") || code.startsWith(u"BLD_");
    if (!isBestLap && !code.startsWith(u"BS_") && !code.startsWith(u"BSD_"))
        section(cell);
    else if (withHeatMap)
        heatMap(cell, isBestLap);
}

} // namespace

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
    const TSessionInfo &session = DisplaySession;
    if (session.SessionCode.isEmpty() || session.Series != u"INDY" || !TrackRecord.IsOval
        || session.RunType != u"Q")
        return result;
    if (car.QualifyingStatus == u"Qualifying" || car.Status == u"Active")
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

ShownCell resultsCellLook(const ResultsColumn &column, const QString &text, const RowLook &row,
                          const GridOptions &options)
{
    Cell cell{text, row.look, row, column};
    const Rule &rule = ruleOf(column.code);
    if (rule.color)
        rule.color(cell);
    else if (column.section >= 0)
        colorSection(cell, options.heatMap);
    if (rule.hasMarks)
        cell.text.remove(u'*');
    cell.look.alignment = rule.alignment;
    cell.look.text = readableText(cell.look);
    return {cell.text, cell.look};
}
