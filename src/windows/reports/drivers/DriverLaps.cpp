#include "DriverLaps.h"

#include "Flags.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "ReportTable.h"
#include "TextLiterals.h"

#include <numeric>

std::optional<DriverLaps> driverLaps(const TCompetitorInfo &car, const QString &driver,
                                     double countA, double countB)
{
    const PooledText name(driver);
    DriverLaps result;
    std::vector<qint64> times;
    for (int number = 1; number <= std::min(car.Laps, car.LapList.size() - 1); ++number) {
        const TLapTimes &lap = car.LapList[number];
        if (lap.Driver != name)
            continue;
        ++result.laps;
        result.greenLaps += isFlag(lap.TrackStatus, u"G");
        if (HasTime(lap.LapTime))
            times.push_back(lap.LapTime);
    }
    const auto lapsOf = [&](double count) {
        return roundToInt32(count > 1 ? count : count * result.laps);
    };
    if (times.empty() || std::max(lapsOf(countA), lapsOf(countB)) < 1)
        return std::nullopt;

    const auto meanOfBest = [&times](int laps) {
        if (laps < 1 || laps > int(times.size()))
            return 0.0;
        const auto end = times.begin() + laps;
        std::nth_element(times.begin(), end - 1, times.end());
        return inSeconds(double(std::accumulate(times.begin(), end, qint64(0))) / laps);
    };
    result.best = meanOfBest(1);
    result.meanA = meanOfBest(lapsOf(countA));
    result.meanB = meanOfBest(lapsOf(countB));
    return result;
}

QString lapCountText(double count)
{
    return count > 1 ? QString::number(roundToInt(count)) : fixedText(count * 100, 3, 0) + u'%';
}

bool readLapCount(QString text, double &count)
{
    text = text.trimmed();
    if (qint32 laps = 0; toInteger(text, laps)) {
        count = laps;
        return true;
    }
    const bool isShare =
        text.contains(u'%') || text.contains(u'.') || text.contains(decimalSeparator());
    text.remove(u'%').replace(decimalSeparator(), u'.');
    double share = 0;
    if (!isShare || !feedNumber(text.trimmed(), share))
        return false;
    count = share > 1 ? share / 100 : share;
    return true;
}

QStringList enteredCars(const QString &text)
{
    const QString classKey = u"CLASS="_qs;
    const qsizetype classAt = text.indexOf(classKey, 0, Qt::CaseInsensitive);
    const QString className = text.mid(classAt + classKey.size()).trimmed();
    QStringList numbers;
    for (const QString &number : (classAt < 0 ? text : text.left(classAt).toUpper()).split(u','))
        numbers += number.trimmed();
    for (const TCompetitorInfo &car : std::as_const(DisplayCompetitors())) {
        const bool isOfClass =
            classAt >= 0 && car.ClassName.trimmed().compare(className, Qt::CaseInsensitive) == 0;
        if (isOfClass || text.trimmed().isEmpty())
            numbers += car.Number;
    }
    numbers.removeAll(QString());
    numbers.removeDuplicates();
    return numbers;
}
