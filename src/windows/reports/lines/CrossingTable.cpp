#include "CrossingTable.h"

#include "DateTimes.h"
#include "Flags.h"
#include "Registry.h"
#include "ReportTable.h"
#include "SectionTimes.h"
#include "TextLiterals.h"

namespace {

constexpr int RowsPerStep = 3000;
constexpr int Unsettled = 30;

enum Field { TOD, ElapsedTime, SectionTime, Car, Lap, Line, Delta, Flag };

/// One that counts in the lap, or else a logical one; -1 without either.
int sectionEndingAt(const QString &line)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    for (const QChar kind : {u'S', u'L'}) {
        for (int index = 0; index < sections.size(); ++index) {
            if (sections[index].EndLine == line && sections[index].Name.startsWith(kind))
                return index;
        }
    }
    return -1;
}

/// The crossing of a control line belongs to the lap that it begins, its section to the lap before.
SqlValue sectionTimeOf(const LinePassage &passage, int section)
{
    for (int lap = passage.lap; section >= 0 && lap >= passage.lap - 1; --lap) {
        const TSectionTimes *time = sectionOfLap(CompetitorList[passage.car], lap, section);
        if (time && time->SectionTime > 0
            && std::abs(time->ElapsedTime - passage.elapsed) < timeUnits(1000))
            return time->SectionTime;
    }
    return {};
}

bool isRepeated(const DynArray<LinePassage> &passages, int index)
{
    const LinePassage &passage = passages[index];
    while (--index >= 0 && passages[index].elapsed == passage.elapsed) {
        if (passages[index].car == passage.car)
            return true;
    }
    return false;
}

} // namespace

CrossingTable::CrossingTable()
{
    using enum ColumnType;
    beginRows(rows,
              {{u"TOD"_qs, Int32, 11},
               {u"ElapsedTime"_qs, Int32, 0},
               {u"SectionTime"_qs, Int32, 8},
               {u"Car"_qs, Text, 3},
               {u"Lap"_qs, Int32, 3},
               {u"Line"_qs, Text, 4},
               {u"Delta"_qs, Int32, 10},
               {u"Flag"_qs, Text, 1}});
}

void CrossingTable::watch(const QString &line)
{
    m_line = line;
    m_last = 0;
    clear();
}

void CrossingTable::clear()
{
    rows.clear();
    m_first = m_last;
    m_settled = {m_first};
}

bool CrossingTable::copy()
{
    const int line = FindOrAddTimeLine(m_line, false);
    if (!passedLines.has(line))
        return false;
    const DynArray<LinePassage> &passages = passedLines[line].passages;
    if (!passages.has(m_last))
        watch(m_line);
    // One came very late, or the feed has told the time of the start only now.
    const qint32 start = SessionRecord.StartTimeOfDay;
    if (std::exchange(m_start, start) != start
        || (m_settled.row > 0 && passages[m_settled.crossing].elapsed != m_settled.time))
        m_settled = {m_first};

    const int section = sectionEndingAt(m_line);
    const int end = std::min(passages.size(), m_settled.crossing + RowsPerStep);
    int row = m_settled.row;
    for (int index = m_settled.crossing; index < end; ++index) {
        const LinePassage &passage = passages[index];
        if (index <= end - Unsettled)
            m_settled = {index, row, passage.elapsed};
        const PooledText flag = flagOf(passage, line);
        if (!isFlag(flag, u"U") && !isRepeated(passages, index))
            write(row++, passage, flag, index > 0 ? &passages[index - 1] : nullptr, section);
        m_last = std::max(m_last, index);
    }
    return end < passages.size();
}

void CrossingTable::write(int row, const LinePassage &passage, const QString &flag,
                          const LinePassage *before, int section)
{
    if (row == rows.rowCount())
        rows.insert();
    rows.set(row,
             {{TOD, passage.timeOfDay % timeUnits(MillisecondsPerDay)},
              {ElapsedTime, passage.elapsed},
              {SectionTime, sectionTimeOf(passage, section)},
              {Car, CompetitorList[passage.car].Number},
              {Lap, passage.lap},
              {Line, m_line},
              {Delta, before ? SqlValue(passage.elapsed - before->elapsed) : SqlValue()},
              {Flag, QStringView(flag).left(1)}});
}

int CrossingTable::nearest(qint64 elapsed) const
{
    const QList<int> shown = rows.rows();
    const auto row = std::ranges::min_element(
        shown, {}, [&](int row) { return std::abs(rows.integer(row, ElapsedTime) - elapsed); });
    return row == shown.end() ? -1 : *row;
}
