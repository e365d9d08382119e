#include "LapChartCells.h"

#include "DisplaySettings.h"
#include "Flags.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "NamedColors.h"
#include "RowColors.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Theme.h"
#include "TimeText.h"

namespace {

QString lettersOf(const TLapInfo &entry, const TLapTimes &lap)
{
    QString letters;
    if (isFlag(entry.TrackStatus, u"YRKC"))
        letters =
            isFlag(entry.TrackStatus, u"C") ? QChar(u'K') : flagLetter(entry.TrackStatus.text());
    if (isPitLap(lap))
        letters += u'P';
    if (lap.LeaderLap > lap.LapNumber)
        letters += u'-';
    return letters;
}

/// Unset for a car that is not to stand out.
Color highlightOf(const QString &number, bool isYellow, const LapChartLookOptions &options)
{
    if (number == options.highlightedCar) // the selected one
        return isYellow ? DarkenColorByPercent(Aqua, 25) : Aqua;
    if (isFirstTeamCar(number))
        return isYellow ? DarkenColorByPercent(Yellow, 50) : TeamCarColor;
    if (options.teamCars && isTeamCar(number))
        return isYellow ? BrightenColorByPercent(HighlightColor, 25) : HighlightColor;
    return CellLook::Unset;
}

} // namespace

std::vector<LapChartCell> lapChartColumn(int lap, const ChartedLaps &charted)
{
    std::vector<LapChartCell> cells;
    size_t end = 0; // behind the last car
    const std::vector<int> cars = carsByPlace(lap);
    for (size_t place = 1; place < cars.size(); ++place) {
        const int index = cars[place];
        const bool isKnown = CompetitorList.has(index);
        if (isKnown && (size_t(index) >= charted.size() || lap > charted[size_t(index)]))
            continue;
        LapChartCell &cell = cells.emplace_back(); // stays empty when nobody saw who was there
        const TLapInfo &entry = LapChart[lap][int(place)];
        if (!isKnown || entry.Number.isEmpty() || !CompetitorList[index].LapList.has(lap))
            continue;
        cell = {entry.Number, lettersOf(entry, CompetitorList[index].LapList[lap])};
        end = cells.size();
    }
    cells.resize(end);
    return cells;
}

CellLook lapChartLook(const LapChartCell &cell, int row, const LapChartLookOptions &options)
{
    const auto has = [&cell](char16_t letter) { return cell.letters.contains(letter); };
    CellLook look{.background = isShadedRow(row) ? ColorShaded : CellLook::Unset,
                  .alignment = Qt::AlignRight};
    if (cell.number.isEmpty())
        return look;
    look.background = has(u'R') ? Red : has(u'K') ? Black : has(u'Y') ? Yellow : look.background;
    look.bold = isTeamCar(cell.number);
    const TCompetitorInfo *car = shownCar(cell.number);
    for (const Color color :
         {car && options.classColors ? classColor(car->ClassName) : CellLook::Unset,
          highlightOf(cell.number, has(u'Y'), options)})
        if (color != CellLook::Unset)
            look.background = color;
    if (car && options.carColors && hasOwnColors(*car)) {
        look.text = car->CarColor;
        look.text = readableText(look);
    }

    // Black and dark blue are lost on a dark cell.
    const bool isDark = theme() == Theme::Dark
        && (look.background == CellLook::Unset
            || ColorBrightness(ColorToRGB(look.background)) < 30);
    if (has(u'-'))
        look.topLine = isDark ? Silver : Black;
    if (has(u'P'))
        look.frame = isDark ? BrightenColorByPercent(ColorInPits, 45) : ColorInPits;
    return look;
}

LapDetails lapDetails(const QString &number, int lap, const std::vector<LapChartCell> &column)
{
    const TCompetitorInfo *car = shownCar(number);
    if (!car || !car->LapList.has(lap) || !LapChart.has(lap))
        return {};
    const auto timeText = [](qint64 time) {
        const TSessionInfo &session = ShownSession();
        return FormatSeconds(double(time) / unitsPerSecond(session), true, session.Decimals);
    };
    const TLapTimes &record = car->LapList[lap];
    LapDetails details{number, driverOfLap(*car, lap), QString::number(lap),
                       HasTime(record.LapTime) ? timeText(record.LapTime) : QString(),
                       timeText(record.ElapsedTime)};
    const auto gapTo = [&](const LapChartCell &cell, QString &other) {
        for (const TLapInfo &place : std::as_const(LapChart[lap])) {
            if (cell.number.isEmpty() || place.Number != cell.number)
                continue;
            other = cell.number;
            return timeText(record.ElapsedTime - place.ElapsedTime);
        }
        return QString();
    };
    const auto own = std::ranges::find(column, number, &LapChartCell::number);
    if (own == column.end())
        return details;
    details.behindLeader = gapTo(column.front(), details.leader);
    if (own != column.begin())
        details.behindCarInFront = gapTo(*std::prev(own), details.carInFront);
    return details;
}
