#include "DriverLaps.h"

#include "Laps.h"
#include "Numbers.h"
#include "ReportTable.h"
#include "TextLiterals.h"

#include <numeric>

void DriverComparison::follow(double countA, double countB)
{
    if (!m_watch.look() || countA != m_countA || countB != m_countB)
        m_cars.clear();
    m_countA = countA;
    m_countB = countB;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        follow(m_cars[car.Number], car);
}

void DriverComparison::follow(Car &kept, const TCompetitorInfo &car) const
{
    const auto lapOf = [&car](int number) {
        const TLapTimes &lap = car.LapList[number];
        return Lap{lap.Driver, mayBeBest(lap, car) ? lap.LapTime : 0,
                   isGreenLap(car.LapList, number), wasAtSpeed(car, number)};
    };
    const int count = std::max(0, std::min(car.Laps, car.LapList.size() - 1));
    const auto differs = [&](int number) {
        return number > 0 && kept.laps[size_t(number - 1)] != lapOf(number);
    };
    if (int(kept.laps.size()) == count && kept.bestLapTime == car.BestLapTime
        && !m_watch.anyLap(count + 1, differs))
        return;
    kept = {.bestLapTime = car.BestLapTime};
    for (int number = 1; number <= count; ++number)
        kept.laps.push_back(lapOf(number));
}

std::optional<DriverLaps> DriverComparison::of(const QString &number, const QString &driver)
{
    Car &car = m_cars[number];
    if (!car.drivers.contains(driver))
        car.drivers.insert(driver, workOut(car.laps, PooledText(driver)));
    return car.drivers.value(driver);
}

std::optional<DriverLaps> DriverComparison::workOut(const std::vector<Lap> &laps,
                                                    const PooledText &driver) const
{
    DriverLaps result;
    std::vector<qint64> times; // of laps at speed
    qint64 best = NoLapTime();
    for (const Lap &lap : laps) {
        if (lap.driver != driver)
            continue;
        ++result.laps;
        result.greenLaps += lap.isGreen;
        if (!HasTime(lap.time))
            continue;
        best = std::min(best, lap.time);
        if (lap.isAtSpeed)
            times.push_back(lap.time);
    }
    const auto lapsOf = [](double count, int all) {
        return roundToInt32(count > 1 ? count : count * all);
    };
    if (!HasTime(best) || lapsOf(std::max(m_countA, m_countB), result.laps) < 1)
        return std::nullopt;

    const auto meanOfBest = [&](double wanted) {
        const int all = int(times.size()), count = lapsOf(wanted, all);
        if (count < 1 || count > all)
            return 0.0;
        const auto end = times.begin() + count;
        std::nth_element(times.begin(), end - 1, times.end());
        return inSeconds(double(std::accumulate(times.begin(), end, qint64(0))) / count);
    };
    result.best = inSeconds(double(best));
    result.meanA = meanOfBest(m_countA);
    result.meanB = meanOfBest(m_countB);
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
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        const bool isOfClass =
            classAt >= 0 && car.ClassName.trimmed().compare(className, Qt::CaseInsensitive) == 0;
        if (isOfClass || text.trimmed().isEmpty())
            numbers += car.Number;
    }
    numbers.removeAll(QString());
    numbers.removeDuplicates();
    return numbers;
}
