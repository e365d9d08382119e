#include "LapTimesFile.h"

#include "AnsiText.h"
#include "Csv.h"
#include "Database.h"
#include "Limits.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFile>
#include <QRegularExpression>
#include <QStringTokenizer>

#include <array>
#include <map>

namespace {

constexpr qint64 LargestFile = 256 << 20;
/// Times are read in the finest unit that a session can have.
constexpr double TenthsOfMilliseconds = 10'000;
constexpr qint64 LongestTime = std::numeric_limits<qint32>::max(); ///< as the tables hold them

enum Column { Car, Driver, Lap, LapTime, Speed, Place, Class, Laps, Total, BestLap, ColumnCount };

/// As timing programs title them, without blanks, points and capitals. Of two titles for one thing
/// the first in this list counts: beside "No", "Car" is a make.
constexpr std::pair<Column, std::u16string_view> UsualTitles[] = {{Car, u"carno"},
                                                                  {Car, u"carnr"},
                                                                  {Car, u"carnumber"},
                                                                  {Car, u"nr"},
                                                                  {Car, u"no"},
                                                                  {Car, u"number"},
                                                                  {Car, u"#"},
                                                                  {Car, u"car"},
                                                                  {Driver, u"driver"},
                                                                  {Driver, u"drivername"},
                                                                  {Driver, u"drivers"},
                                                                  {Driver, u"name"},
                                                                  {Lap, u"lap"},
                                                                  {Lap, u"lapno"},
                                                                  {Lap, u"lapnr"},
                                                                  {Lap, u"lapnumber"},
                                                                  {LapTime, u"laptime"},
                                                                  {LapTime, u"laptm"},
                                                                  {LapTime, u"time"},
                                                                  {Speed, u"mph"},
                                                                  {Speed, u"kph"},
                                                                  {Speed, u"km/h"},
                                                                  {Speed, u"speed"},
                                                                  {Place, u"place"},
                                                                  {Place, u"pos"},
                                                                  {Place, u"position"},
                                                                  {Place, u"rank"},
                                                                  {Class, u"class"},
                                                                  {Class, u"category"},
                                                                  {Laps, u"laps"},
                                                                  {Total, u"total"},
                                                                  {Total, u"totaltime"},
                                                                  {Total, u"totaltm"},
                                                                  {Total, u"elapsed"},
                                                                  {Total, u"elapsedtime"},
                                                                  {Total, u"racetime"},
                                                                  {BestLap, u"besttime"},
                                                                  {BestLap, u"besttm"},
                                                                  {BestLap, u"bestlaptime"},
                                                                  {BestLap, u"bestlaptm"},
                                                                  {BestLap, u"bestlap"},
                                                                  {BestLap, u"best"},
                                                                  {BestLap, u"fastlap"},
                                                                  {BestLap, u"fastest"},
                                                                  {BestLap, u"fastestlap"}};

/// The end of the list for a title that isn't in it.
auto usualTitle(QString title)
{
    title = title.toLower().remove(u' ').remove(u'.').remove(u'_');
    return std::ranges::find(UsualTitles, QStringView(title),
                             [](const auto &each) { return QStringView(each.second); });
}

bool isSectionTitle(const QString &title)
{
    static const QRegularExpression usual(uR"(^\s*(s|sec|sect|section|sector)[ .]*\d+\s*$)"_qs,
                                          QRegularExpression::CaseInsensitiveOption);
    return usual.match(title).hasMatch();
}

QChar separatorOf(QStringView titles)
{
    return std::max({QChar(u','), QChar(u';'), QChar(u'\t')}, [titles](QChar one, QChar other) {
        return titles.count(one) < titles.count(other);
    });
}

/// Not further than to the given number of fields and one that is too many. False when a quote is
/// left open, or text follows it.
bool splitLine(QStringView line, QChar separator, qsizetype most, QStringList &fields)
{
    fields.clear();
    for (qsizetype start = 0; start <= line.size() && fields.size() <= most;) {
        const bool isQuoted = line.mid(start).startsWith(u'"');
        qsizetype end = start;
        while (isQuoted && line.mid(end).startsWith(u'"')) // a doubled quote begins it anew
            if (end = line.indexOf(u'"', end + 1) + 1; end == 0)
                return false;
        qsizetype next = line.indexOf(separator, end);
        if (next < 0)
            next = line.size();
        if (isQuoted && next != end)
            return false;
        fields += textOfCsv(
            isQuoted
                ? line.sliced(start + 1, end - start - 2).toString().replace(u"\"\""_qs, u"\""_qs)
                : line.sliced(start, next - start).trimmed().toString());
        start = next + 1;
    }
    return true;
}

/// By place; who has none follows the others. Places that stand twice are those of each class, and
/// don't tell who is ahead of whom.
void putInOrder(std::vector<LapTimesTable::Result> &results)
{
    const auto place = &LapTimesTable::Result::place;
    std::ranges::stable_sort(results, {}, [](const LapTimesTable::Result &result) {
        return result.place > 0 ? result.place : Limits::Cars + 1;
    });
    const auto end = std::ranges::find(results, 0, place);
    const bool isOverall = end != results.begin()
        && std::ranges::adjacent_find(results.begin(), end, {}, place) == end;
    for (int next = 1; auto &result : results)
        result.place = isOverall ? next++ : 0;
}

/// Each function says what is wrong with its line, or nothing.
class Parser
{
public:
    QString readLine(QStringView line)
    {
        const bool isFirst = m_titles.isEmpty();
        if (isFirst)
            m_separator = separatorOf(line);
        if (!splitLine(line, m_separator, isFirst ? MostColumns : m_titles.size(), m_fields))
            return u"a quote is not where it belongs"_qs;
        if (isFirst)
            return readTitles();
        if (m_fields.size() > m_titles.size())
            return u"it has more than %1 fields"_qs.arg(m_titles.size());
        if (m_fields.size() < m_titles.size())
            return u"it has %1 fields, not %2"_qs.arg(m_fields.size()).arg(m_titles.size());
        return m_columns[Lap] < 0 ? readResult() : readLap();
    }
    LapTimesTable table() const;

private:
    static constexpr qsizetype MostColumns = Limits::Sections + ColumnCount;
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
    void takeColumn(Column column, qsizetype index);
    QString readLap();
    QString readResult();
    QString keep(ReadLap read, qint32 lapTime);
    QString field(Column column) const { return m_fields.value(m_columns[column]).trimmed(); }
    bool readTime(qsizetype column, qint32 &time);
    bool readCount(Column column, int most, int &count) const;
    QString complaint(qsizetype column) const
    {
        return u"\"%1\" is not valid as %2"_qs.arg(m_fields[column].left(40), m_titles[column]);
    }

    QChar m_separator;
    QStringList m_titles, m_fields, m_unknownTitles;
    std::array<qsizetype, ColumnCount> m_columns{}; ///< where each stands; -1 = nowhere
    std::vector<qsizetype> m_sections;
    std::map<QString, ReadCar> m_cars;
    std::vector<LapTimesTable::Result> m_results;
    bool m_hasTenths = false;
};

void Parser::takeColumn(Column column, qsizetype index)
{
    qsizetype &known = m_columns[column];
    if (known < 0 || usualTitle(m_fields[index]) < usualTitle(m_fields[known]))
        std::swap(known, index);
    if (index >= 0)
        m_unknownTitles += m_fields[index];
}

QString Parser::readTitles()
{
    m_columns.fill(-1);
    // In this program's own files every other column is a section, whatever its name.
    const bool isOwn = m_fields.mid(0, LapTimesTable::LapTitles.size()) == LapTimesTable::LapTitles;
    for (qsizetype index = 0; index < m_fields.size(); ++index) {
        const QString &title = m_fields[index];
        const bool isSection =
            isOwn ? index >= LapTimesTable::LapTitles.size() : isSectionTitle(title);
        if (isSection && m_fields.first(index).contains(title, Qt::CaseInsensitive))
            return u"the section \"%1\" stands twice"_qs.arg(title);
        if (isSection)
            m_sections.push_back(index);
        else if (const auto usual = usualTitle(title); usual != std::end(UsualTitles))
            takeColumn(usual->first, index);
        else if (!title.isEmpty())
            m_unknownTitles += title;
    }
    if (m_sections.size() > Limits::Sections || m_fields.size() > MostColumns)
        return u"there are more than %1 sections"_qs.arg(Limits::Sections);
    const auto has = [this](Column column) { return m_columns[column] >= 0; };
    if (!has(Car))
        return u"no title names the cars' numbers, such as \"Car\" or \"Nr\""_qs;
    if (has(Lap) ? !has(LapTime) : !has(Place) && !has(Laps) && !has(Total) && !has(BestLap))
        return u"the titles name neither laps with their times nor results"_qs;
    m_titles = m_fields;
    return {};
}

/// As 83.456, 1:23.456 or 1:01:23.456, with either decimal sign. A column that isn't there, or is
/// empty, has no time.
bool Parser::readTime(qsizetype column, qint32 &time)
{
    time = 0;
    const QString text = m_fields.value(column).trimmed().replace(u',', u'.');
    if (text.isEmpty())
        return true;
    double seconds = 0;
    for (const QString &part : text.split(u':')) {
        double value = 0;
        if (!feedNumber(part, value) || !(value >= 0))
            return false;
        seconds = seconds * 60 + value;
    }
    if (!(seconds * TenthsOfMilliseconds <= double(LongestTime)))
        return false;
    const qsizetype point = text.indexOf(u'.');
    m_hasTenths |= point >= 0 && text.size() - point > 4;
    time = roundToInt32(seconds * TenthsOfMilliseconds);
    return true;
}

bool Parser::readCount(Column column, int most, int &count) const
{
    const QString text = field(column);
    return text.isEmpty() || (toInteger(text, count) && count >= 0 && count <= most);
}

QString Parser::readLap()
{
    ReadLap read{{field(Car), field(Driver), 0, 0, 0}, {}};
    LapTimesTable::Lap &lap = read.lap;
    qint32 lapTime = 0;
    if (lap.car.isEmpty())
        return complaint(m_columns[Car]);
    if (!readCount(Lap, Limits::Laps, lap.number) || lap.number < 1)
        return complaint(m_columns[Lap]);
    if (!readTime(m_columns[LapTime], lapTime) || lapTime < 1)
        return complaint(m_columns[LapTime]);
    const QString speed = field(Speed).replace(u',', u'.');
    if (!speed.isEmpty() && speed != u"n/a"
        && !(feedNumber(speed, lap.speed) && lap.speed >= 0 && lap.speed < 1e9))
        return complaint(m_columns[Speed]);
    qint32 raceTime = 0;
    if (!readTime(m_columns[Total], raceTime))
        return complaint(m_columns[Total]);
    lap.className = field(Class);
    lap.raceSeconds = raceTime / TenthsOfMilliseconds;
    lap.seconds = lapTime / TenthsOfMilliseconds;
    for (const qsizetype column : m_sections)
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

/// Who didn't finish may have a word where others have a place or a time.
QString Parser::readResult()
{
    LapTimesTable::Result result{field(Car), field(Driver), field(Class)};
    if (result.car.isEmpty())
        return complaint(m_columns[Car]);
    if (std::ranges::find(m_results, result.car, &LapTimesTable::Result::car) != m_results.end())
        return u"car %1 stands twice"_qs.arg(result.car);
    if (m_results.size() >= Limits::Cars)
        return u"there are more than %1 cars"_qs.arg(Limits::Cars);
    if (!readCount(Laps, Limits::Laps, result.laps))
        return complaint(m_columns[Laps]);
    if (!readCount(Place, Limits::Cars, result.place))
        result.place = 0;
    qint32 total = 0, best = 0;
    if (readTime(m_columns[Total], total))
        result.seconds = total / TenthsOfMilliseconds;
    if (readTime(m_columns[BestLap], best))
        result.bestSeconds = best / TenthsOfMilliseconds;
    m_results.push_back(std::move(result));
    return {};
}

LapTimesTable Parser::table() const
{
    LapTimesTable table{.results = m_results,
                        .unknownTitles = m_unknownTitles,
                        .unitsPerSecond = m_hasTenths ? TenthsOfMilliseconds : 1000,
                        .timeDecimals = m_hasTenths ? 4 : 3};
    putInOrder(table.results);
    for (const qsizetype column : m_sections)
        table.sections += m_titles[column];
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
    for (QStringView line : qTokenize(text, lineEnd)) {
        ++number;
        if (line.endsWith(u'\r'))
            line.chop(1);
        if (line.trimmed().isEmpty())
            continue;
        if (const QString fault = parser.readLine(line); !fault.isEmpty())
            return {{false, u"Line %1: %2."_qs.arg(QString::number(number), fault)}, {}};
    }
    LapTimesTable table = parser.table();
    if (table.laps.empty() && table.results.empty())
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
