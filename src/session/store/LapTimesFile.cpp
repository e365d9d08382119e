#include "LapTimesFile.h"

#include "AnsiText.h"
#include "Database.h"
#include "Limits.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFile>
#include <QStringTokenizer>

#include <map>

namespace {

constexpr qint64 LargestFile = 256 << 20;
/// Times are read in the finest unit that a session can have.
constexpr double TenthsOfMilliseconds = 10'000;
constexpr qint64 LongestTime = std::numeric_limits<qint32>::max(); ///< as the tables hold them

enum Column { Car, Driver, Lap, LapTime, Speed, FirstSection };

/// False when a quote is left open, or text follows it.
bool splitLine(QStringView line, QStringList &fields)
{
    fields.clear();
    for (qsizetype start = 0; start <= line.size();) {
        const bool isQuoted = line.mid(start).startsWith(u'"');
        qsizetype end = start;
        while (isQuoted && line.mid(end).startsWith(u'"')) // a doubled quote begins it anew
            if (end = line.indexOf(u'"', end + 1) + 1; end == 0)
                return false;
        qsizetype comma = line.indexOf(u',', end);
        if (comma < 0)
            comma = line.size();
        if (isQuoted && comma != end)
            return false;
        fields += isQuoted
            ? line.sliced(start + 1, end - start - 2).toString().replace(u"\"\""_qs, u"\""_qs)
            : line.sliced(start, comma - start).trimmed().toString();
        start = comma + 1;
    }
    return true;
}

/// Each function says what is wrong with its line, or nothing.
class Parser
{
public:
    QString readLine(QStringView line)
    {
        if (!splitLine(line, m_fields))
            return u"a quote is not where it belongs"_qs;
        return m_titles.isEmpty() ? readTitles() : readLap();
    }
    LapTimesTable table() const;

private:
    struct ReadLap
    {
        LapTimesTable::Lap lap;
        std::vector<qint32> sections;
    };
    struct ReadCar
    {
        std::map<int, ReadLap> laps;
        qint64 totalTime = 0;
    };

    QString readTitles();
    QString readLap();
    QString keep(ReadLap read, qint32 lapTime);
    bool readTime(qsizetype column, qint32 &time);
    QString complaint(qsizetype column) const
    {
        return u"\"%1\" is not valid as %2"_qs.arg(m_fields[column].left(40), m_titles[column]);
    }

    QStringList m_titles, m_fields;
    std::map<QString, ReadCar> m_cars;
    bool m_hasTenths = false;
};

QString Parser::readTitles()
{
    if (m_fields.mid(0, FirstSection) != LapTimesTable::LapTitles)
        return u"the titles must begin with "_qs + LapTimesTable::LapTitles.join(u", ");
    if (m_fields.size() - FirstSection > Limits::Sections)
        return u"there are more than %1 sections"_qs.arg(Limits::Sections);
    for (qsizetype column = FirstSection; column < m_fields.size(); ++column)
        if (m_fields.sliced(FirstSection, column - FirstSection)
                .contains(m_fields[column], Qt::CaseInsensitive))
            return u"the section \"%1\" stands twice"_qs.arg(m_fields[column]);
    m_titles = m_fields;
    return {};
}

bool Parser::readTime(qsizetype column, qint32 &time)
{
    const QString &text = m_fields[column];
    double seconds = 0;
    if (!feedNumber(text, seconds)
        || !(seconds >= 0 && seconds * TenthsOfMilliseconds <= double(LongestTime)))
        return false;
    const qsizetype point = text.indexOf(u'.');
    m_hasTenths |= point >= 0 && text.size() - point > 4;
    time = roundToInt32(seconds * TenthsOfMilliseconds);
    return true;
}

QString Parser::readLap()
{
    if (m_fields.size() != m_titles.size())
        return u"it has %1 fields, not %2"_qs.arg(m_fields.size()).arg(m_titles.size());
    ReadLap read{{m_fields[Car].trimmed(), m_fields[Driver], 0, 0, 0}, {}};
    LapTimesTable::Lap &lap = read.lap;
    qint32 lapTime = 0;
    if (lap.car.isEmpty())
        return complaint(Car);
    if (!toInteger(m_fields[Lap], lap.number) || lap.number < 1 || lap.number > Limits::Laps)
        return complaint(Lap);
    if (!readTime(LapTime, lapTime) || lapTime < 1)
        return complaint(LapTime);
    if (m_fields[Speed] != u"n/a"
        && !(feedNumber(m_fields[Speed], lap.speed) && lap.speed >= 0 && lap.speed < 1e9))
        return complaint(Speed);
    lap.seconds = lapTime / TenthsOfMilliseconds;
    for (qsizetype column = FirstSection; column < m_fields.size(); ++column)
        if (!readTime(column, read.sections.emplace_back()))
            return complaint(column);
    return keep(std::move(read), lapTime);
}

QString Parser::keep(ReadLap read, qint32 lapTime)
{
    const LapTimesTable::Lap lap = read.lap;
    ReadCar &car = m_cars[lap.car];
    if (m_cars.size() > Limits::Cars)
        return u"there are more than %1 cars"_qs.arg(Limits::Cars);
    if (!car.laps.emplace(lap.number, std::move(read)).second)
        return u"car %1 has lap %2 twice"_qs.arg(lap.car, QString::number(lap.number));
    if ((car.totalTime += lapTime) > LongestTime)
        return u"the laps of car %1 take longer than a session can"_qs.arg(lap.car);
    return {};
}

LapTimesTable Parser::table() const
{
    LapTimesTable table{.sections = m_titles.mid(FirstSection),
                        .unitsPerSecond = m_hasTenths ? TenthsOfMilliseconds : 1000,
                        .timeDecimals = m_hasTenths ? 4 : 3};
    for (const auto &[number, car] : m_cars) {
        for (const auto &[lap, read] : car.laps) {
            table.laps.push_back(read.lap);
            for (const qint32 time : read.sections)
                table.sectionTimes.push_back(m_hasTenths ? time : time / 10);
        }
    }
    return table;
}

} // namespace

LapTimesFile parseLapTimes(QStringView text)
{
    const char16_t lineEnd = text.contains(u'\n') ? u'\n' : u'\r';
    Parser parser;
    int number = 0;
    for (const QStringView line : qTokenize(text, lineEnd)) {
        ++number;
        if (line.trimmed().isEmpty())
            continue;
        if (const QString fault = parser.readLine(line.trimmed()); !fault.isEmpty())
            return {{false, u"Line %1: %2."_qs.arg(QString::number(number), fault)}, {}};
    }
    LapTimesTable table = parser.table();
    if (table.laps.empty())
        return {{false, u"The file holds no laps."_qs}, {}};
    return {{true, {}}, std::move(table)};
}

LapTimesFile readLapTimesFile(const QString &path)
{
    QFile file(path);
    const auto failure = [&path](const QString &reason) {
        return LapTimesFile{{false, u"Could not read %1: %2"_qs.arg(path, reason)}, {}};
    };
    if (Database::isInUse(path))
        return failure(u"it is a session database in use"_qs);
    if (!file.open(QIODevice::ReadOnly))
        return failure(file.errorString());
    if (file.size() > LargestFile)
        return failure(u"it is larger than any session"_qs);
    const QByteArray bytes = file.read(file.size());
    if (file.error() != QFile::NoError)
        return failure(file.errorString());
    // The titles are plain letters, which have a zero byte in UTF-16 alone.
    if (!bytes.left(4).contains('\0'))
        return parseLapTimes(fromUtf8OrAnsi(bytes));
    QStringList lines;
    return LoadUnicodeTextFile(path, lines) ? parseLapTimes(lines.join(u'\n'))
                                            : failure(u"it is gone"_qs);
}
