#include "GridColors.h"

#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "ResultsGrid.h"
#include "TextLiterals.h"

#include <QHash>

namespace {

constexpr Color Aqua = 0xFFFF00, Lime = 0x00FF00, Orange = 0x00A5FF, Red = 0x0000FF,
                Silver = 0xC0C0C0, Yellow = 0x00FFFF;

/// The text, its look and the row while a column's rule works on them.
struct Cell
{
    QString text;
    CellLook look;
    const RowLook &row;
    const GridOptions &options;
    const QString &code;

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
    cell.look.alignment = Qt::AlignHCenter;
    if (cell.text.isEmpty())
        return;
    switch (cell.text[0].unicode()) {
    case u'A':
        return cell.color(ColorHighlight, White);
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
    cell.look.alignment = Qt::AlignHCenter;
    const TSessionInfo &session = DisplaySession;
    const bool isQualifying = !session.SessionCode.isEmpty() && session.Series == u"INDY"
        && !TrackRecord.IsOval && session.RunType == u"Q";
    if ((cell.code == u"P" || cell.code == u"CK") && isQualifying && cell.car()
        && cell.car()->Position >= 1 && cell.car()->Position <= 6)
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

void name(Cell &cell)
{
    cell.look.alignment = Qt::AlignLeft;
    if (!cell.car())
        return;
    cell.color(GetClassColor(cell.car()->ClassName));
    cell.row.markTeamCar(cell.look);
    if (hasJustCrossed(*cell.car()))
        cell.color(Black, White);
}

void leftText(Cell &cell)
{
    cell.look.alignment = Qt::AlignLeft;
}

void fuelUsed(Cell &cell)
{
    cell.look.alignment = Qt::AlignLeft;
    if (cell.text.isEmpty())
        return;
    const double own = cell.car() ? cell.car()->FuelCapacity : 0;
    const double used = numberIn(cell.text) / (own > 0 ? own : TankCapacity);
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
    if (cell.car())
        cell.look = identityLook(u"Nr"_qs, cell.row);
    cell.look.alignment = Qt::AlignRight;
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
    cell.look.alignment = Qt::AlignHCenter;
    if (cell.car())
        cell.color(GetClassColor(cell.car()->ClassName));
}

void status(Cell &cell)
{
    if (cell.text == u"In Pit")
        cell.color(Red, White);
    else if (cell.text != u"Active")
        cell.look.text = ContrastingTextColor(cell.look.background, Silver);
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
        cell.look.text = ColorMapMarker;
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

// The heat map

/// The time that a car's is compared with: the leader's, or that of the car's class.
qint64 referenceTime(const TCompetitorInfo *car, int section, bool ofBestLap)
{
    const auto timeOf = [&](int index) -> qint64 {
        if (!CompetitorList.has(index))
            return 0;
        const TCompetitorInfo &other = std::as_const(CompetitorList)[index];
        const auto &times = ofBestLap ? other.BestLap.SectionTimes : other.OptimalLap.SectionTimes;
        return times.has(section) ? times[section].SectionTime : 0;
    };
    const qint64 leader = LiveOrder.size() > 1 ? timeOf(LiveOrder[1].Index) : 0;
    if (CompareWithClassLeader && car && ClassList.has(car->ClassIndex))
        if (const qint64 ofClass = timeOf(ClassList[car->ClassIndex].LeaderIndex); ofClass > 0)
            return ofClass;
    return leader;
}

void heatMap(Cell &cell, int section, bool ofBestLap)
{
    if (cell.text.contains(u'<') || colorBest(cell) || cell.text.trimmed().isEmpty())
        return;
    const qint64 reference = referenceTime(cell.car(), section, ofBestLap);
    if (!HasTime(reference) || !cell.car())
        return;
    const auto &times =
        ofBestLap ? cell.car()->BestLap.SectionTimes : cell.car()->OptimalLap.SectionTimes;
    if (!times.has(section) || times[section].SectionTime <= 0)
        return;
    const double faster = double(reference - times[section].SectionTime) / reference * 100;
    int entry = 0;
    while (entry + 1 < HeatMapColors.size() && faster > HeatMapColors[entry + 1].Threshold)
        ++entry;
    if (HeatMapColors.has(entry))
        cell.color(HeatMapColors[entry].Color);
}

using Rule = void (*)(Cell &);

Rule ruleOf(const QString &code)
{
    static const QHash<QString, Rule> rules = {
        {u"Tire"_qs, tire},       {u"P"_qs, position},           {u"PR"_qs, position},
        {u"CK"_qs, position},     {u"P2P"_qs, position},         {u"MKR"_qs, position},
        {u"Name"_qs, name},       {u"Outing Laps"_qs, leftText}, {u"Team"_qs, leftText},
        {u"Make"_qs, leftText},   {u"FuelUsed"_qs, fuelUsed},    {u"Nr"_qs, number},
        {u"CLASS"_qs, ofClass},   {u"PIC"_qs, ofClass},          {u"PIC+"_qs, ofClass},
        {u"Status"_qs, status},   {u"ThisPit"_qs, thisPit},      {u"LST"_qs, lapsSincePit},
        {u"Pace"_qs, difference}, {u"Diff"_qs, difference},      {u"LTR"_qs, lapTimeRemaining},
        {u"Imp"_qs, improvement}, {u"P+"_qs, projectedPlaces},   {u"LP+"_qs, projectedPlaces},
        {u"Proj."_qs, projected}, {u"Proj.*"_qs, projected},     {u"ElapsedTime"_qs, elapsedTime},
        {u"STINT"_qs, stint},
    };
    return rules.value(code);
}

/// Cars of an oval qualifying that are on their run, or wait for it.
void colorQualifier(Cell &cell)
{
    const TSessionInfo &session = DisplaySession;
    const TCompetitorInfo *car = cell.car();
    if (!car || session.SessionCode.isEmpty() || session.Series != u"INDY" || !TrackRecord.IsOval
        || session.RunType != u"Q")
        return;
    if (car->QualifyingFlag)
        cell.look.background = Aqua;
    if (car->QualifyingStatus == u"Qualifying" || car->Status == u"Active")
        cell.look.background = Lime;
}

} // namespace

void RowLook::markTeamCar(CellLook &cell) const
{
    if (!isTeamCar)
        return;
    cell.background = isFirstTeamCar ? TeamCarColor : HighlightColor;
    cell.text = CellLook::Unset;
    cell.fontGrowth = isFirstTeamCar ? qint8(GrowFont) : qint8(0);
    cell.bold = isFirstTeamCar && BoldFont;
}

RowLook rowLook(const TCompetitorInfo *car, int row, const GridOptions &options)
{
    RowLook result;
    result.car = car;
    if (options.shadeRows && (row - 1) / std::max(1, RowsToShade) % 2 == 1)
        result.look.background = ColorShaded;
    if (!car)
        return result;
    const QString list = u',' + TeamCarList + u',';
    const qsizetype place = TeamCarList.isEmpty() ? -1 : list.indexOf(u',' + car->Number + u',');
    result.isTeamCar = place >= 0;
    result.isFirstTeamCar = place == 0;
    result.markTeamCar(result.look);
    result.look.bold = false;
    if (options.carColorRows && car->CarColor != DefaultCarColor)
        result.look.background = car->CarColor;
    result.look.italic = car->SeriesFlag != 0;
    return result;
}

CellLook identityLook(const QString &title, const RowLook &row)
{
    CellLook look = row.look;
    if (!row.car)
        return look;
    look.background = GetClassColor(row.car->ClassName);
    row.markTeamCar(look);
    if (title == u"Nr" && row.car->CarColor != DefaultCarColor) {
        look.background = row.car->CarColor;
        look.text = row.car->PenColor;
    }
    return look;
}

ShownCell resultsCellLook(const QString &code, const QString &text, const RowLook &row,
                          const GridOptions &options)
{
    Cell cell{text, row.look, row, options, code};
    cell.look.alignment = Qt::AlignRight;
    colorQualifier(cell);
    const bool isBestLap = code.startsWith(u"BL_") || code.startsWith(u"BLD_");
    const bool isBestSection = code.startsWith(u"BS_") || code.startsWith(u"BSD_");
    if (const Rule rule = ruleOf(code))
        rule(cell);
    else if (options.heatMap && (isBestLap || isBestSection))
        heatMap(cell, GetSectionIndex(code.section(u'_', 1)), isBestLap);
    else if (GetSectionIndex(code) >= 0)
        section(cell);
    return {cell.text.remove(u'*'), cell.look};
}

QString shownTitle(const QString &title)
{
    QString shown = title;
    if (const qsizetype star = shown.indexOf(u'*'); star >= 0)
        shown.remove(star, 1);
    const int section = UseAlternateSectionNames ? GetSectionIndex(shown) : -1;
    return TrackRecord.Sections.has(section) ? std::as_const(TrackRecord).Sections[section].Alias
                                             : shown;
}

CellLook titleLook()
{
    CellLook look;
    look.background = ColorTitle;
    look.alignment = Qt::AlignHCenter;
    return look;
}
