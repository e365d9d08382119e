#include "LapTimesCsv.h"

#include "CompetitorIndexes.h"
#include "Csv.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Vocabulary.h"

#include <charconv>

namespace {

void addText(QString &line, const QString &text)
{
    line += u'"' + plainCsvText(text).replace(u'"', u"\"\""_qs) + u'"';
}

void addNumber(QString &line, double value, int decimals)
{
    char digits[64];
    const auto [end, error] =
        std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, decimals);
    line += u',';
    if (error == std::errc())
        line += QLatin1String(digits, end);
}

/// The last name of whoever drove the lap, or all that is known of his name. The car has that of
/// its present driver.
QString driverOf(const TCompetitorInfo &car, const QString &ofLap)
{
    const bool isPresent =
        ofLap.isEmpty() || ofLap == (car.FirstName + u' ' + car.LastName).trimmed();
    if (isPresent && !car.LastName.isEmpty())
        return car.LastName;
    return car.FirstName.isEmpty() ? ofLap : ofLap.mid(ofLap.indexOf(u' ') + 1);
}

} // namespace

const QStringList LapTimesTable::LapTitles = {u"Car"_qs, u"Driver Name"_qs, u"Lap"_qs,
                                              u"LapTime"_qs, u"MPH"_qs};

double LapTimesTable::sectionSeconds(size_t lap, qsizetype section) const
{
    return sectionTimes[lap * size_t(sections.size()) + size_t(section)] / unitsPerSecond;
}

LapTimesTable lapTimesTable(bool basic, const QString &onlyCar)
{
    const TSessionInfo &session = SessionRecord;
    LapTimesTable table{.unitsPerSecond = unitsPerSecond(session),
                        .timeDecimals = session.Decimals,
                        .speedDecimals = std::min(3, LiveSectionsDigits)};
    std::vector<int> columns;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        if (section.Name == u"LAP" || (basic && !section.SectionType.contains(u'S')))
            continue;
        columns.push_back(index);
        table.sections += section.Name;
    }

    const double miles = session.TrackLength > 0 ? session.TrackLength : TrackRecord.TrackLength;
    const double length = session.MetricUnits ? miles * LapTimesTable::KilometresPerMile : miles;
    const auto isWanted = [&onlyCar](const TCompetitorInfo &car) {
        return onlyCar.isEmpty() || car.Number == onlyCar;
    };
    size_t laps = 0;
    for (const TCompetitorInfo &car : CompetitorList)
        laps += isWanted(car) ? size_t(car.LapList.size()) : 0;
    table.laps.reserve(laps);
    table.sectionTimes.reserve(laps * columns.size());
    // Refresh sorts the list so: every copy of the program writes the same file.
    for (const int place : CarsInNumberOrder()) {
        const TCompetitorInfo &car = CompetitorList[place];
        if (!isWanted(car))
            continue;
        for (int number = 1; number < car.LapList.size(); ++number) {
            const TLapTimes &lap = car.LapList[number];
            if (lap.LapTime < 1)
                continue;
            const double seconds = double(lap.LapTime) / table.unitsPerSecond;
            table.laps.push_back({car.Number, driverOf(car, lap.Driver.text()), number, seconds,
                                  length * 3600 / seconds});
            for (const int index : columns)
                table.sectionTimes.push_back(sectionTime(lap, index));
        }
    }
    return table;
}

QString lapTimesCsv(const LapTimesTable &table)
{
    QString text;
    for (const QString &title : LapTimesTable::LapTitles + table.sections) {
        if (!text.isEmpty())
            text += u',';
        addText(text, title);
    }
    text += u"\r\n";
    for (size_t row = 0; row < table.laps.size(); ++row) {
        const LapTimesTable::Lap &lap = table.laps[row];
        addText(text, lap.car);
        text += u',';
        addText(text, lap.driver);
        addNumber(text, lap.number, 0);
        addNumber(text, lap.seconds, table.timeDecimals);
        addNumber(text, lap.speed, table.speedDecimals);
        for (qsizetype section = 0; section < table.sections.size(); ++section)
            addNumber(text, table.sectionSeconds(row, section), table.timeDecimals);
        text += u"\r\n";
    }
    return text;
}
