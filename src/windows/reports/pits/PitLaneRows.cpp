#include "PitLaneRows.h"

#include "DateTimes.h"
#include "Model.h"
#include "PitStops.h"
#include "ReportTable.h"
#include "ShownTimes.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

PitLaneRow rowOf(const TCompetitorInfo &car)
{
    PitLaneRow row{&car, isInPits(car)};
    const bool hasStopped = !car.PitStopList.isEmpty() && car.PitStopList.last().SectionTime > 0;
    row.stop = row.isInLane ? stopUnderWay(car) : hasStopped ? &car.PitStopList.last() : nullptr;
    if (!row.stop)
        return row;
    row.in = pitInTime(*row.stop);
    row.time = timeInPitLane(*row.stop);
    if (row.isInLane && row.time && MinimumRequiredPitTime > 0ms)
        row.countDown =
            std::max<qint64>(0, timeUnits(MinimumRequiredPitTime - PitBoxToPitOutTime) - *row.time);
    return row;
}

QString textIfAny(std::optional<qint64> time, int digits = timeDigits(ShownSession()))
{
    return time ? timeText(*time, digits) : QString();
}

QString numberText(int number)
{
    return number > 0 ? QString::number(number) : QString();
}

using Row = const PitLaneRow &;
const std::pair<QString, QString (*)(Row)> Columns[] = {
    {u"Nr"_qs, [](Row row) { return row.car->Number; }},
    {u"Driver"_qs, [](Row row) { return row.car->Driver; }},
    {u"Gap"_qs, [](Row row) { return textIfAny(row.gap); }},
    {u"Lap"_qs, [](Row row) { return numberText(row.stop ? row.stop->Lap : row.car->Laps); }},
    {u"Line"_qs, [](Row row) -> QString { return row.car->Location.LastTimeLine; }},
    {u"Elapsed"_qs,
     [](Row row) {
         return row.car->LastLineTime > 0 ? textIfAny(row.car->LastLineTime) : QString();
     }},
    {u"P"_qs, [](Row row) { return numberText(row.car->Position); }},
    {u"PIC"_qs, [](Row row) { return numberText(row.car->ClassPosition); }},
    {u"CLS"_qs, [](Row row) { return row.car->ClassName; }},
    {u"PitIn"_qs,
     [](Row row) {
         return row.in ? formatDateTime(u"hh:mm:ss.zzz"_qs, pitInMoment(*row.stop)) : QString();
     }},
    // The session's clock, by which a stop under way is counted, tells whole seconds.
    {u"PitLane"_qs,
     [](Row row) { return row.isInLane ? textIfAny(row.time, 0) : textIfAny(row.time); }},
    {u"CountDown"_qs,
     [](Row row) {
         return row.countDown ? FormatSeconds(std::ceil(inSeconds(double(*row.countDown))), true, 0)
                              : QString();
     }},
};

} // namespace

std::vector<PitLaneRow> pitLaneRows(const PitLaneOptions &options)
{
    std::vector<PitLaneRow> rows;
    std::vector<std::pair<qint64, const TCompetitorInfo *>> entries;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (options.shows && !options.shows(car))
            continue;
        for (const TSectionTimes &stop : car.PitStopList)
            if (const std::optional<qint64> in = pitInTime(stop))
                entries.emplace_back(*in, &car);
        const PitLaneRow row = rowOf(car);
        if (row.isInLane || (options.withLastStops && row.stop))
            rows.push_back(row);
    }
    std::ranges::stable_sort(rows, {}, [&options](const PitLaneRow &row) {
        const qint64 place = row.car->Position > 0 ? row.car->Position : Limits::Positions;
        // The cars in the lane as they will leave it; of the others the latest first
        const qint64 turn = row.isInLane ? row.in.value_or(0) : -row.in.value_or(0);
        return std::tuple(!row.isInLane, !row.stop, options.byPitIn ? turn : 0, place);
    });
    for (PitLaneRow &row : rows) {
        if (!row.isInLane || !row.in)
            continue;
        for (const auto &[in, car] : entries)
            if (car != row.car && in < *row.in)
                row.gap = std::min(row.gap.value_or(*row.in), *row.in - in);
    }
    return rows;
}

const QStringList &pitLaneTitles()
{
    static const QStringList titles = [] {
        QStringList all{u"#"_qs};
        for (const auto &[title, text] : Columns)
            all += title;
        return all;
    }();
    return titles;
}

QString pitLaneText(const QString &title, const PitLaneRow &row, int number)
{
    for (const auto &[known, text] : Columns) {
        if (known == title)
            return text(row);
    }
    return title == u"#" && row.isInLane ? QString::number(number) : QString();
}
