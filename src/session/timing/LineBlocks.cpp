#include "LineBlocks.h"

#include "Flags.h"
#include "Model.h"
#include "Registry.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

constexpr int RowsPerStep = 4000;

int lineCount()
{
    return TrackRecord.TimeLines.size();
}

int newestBlock()
{
    return LapLineCrossings.size() - 1;
}

/// The newest block afterwards.
int AddLap()
{
    if (LapLineCrossings.size() <= Limits::Laps) {
        DynArray<TLineCrossings> &lines = LapLineCrossings.append().Lines;
        for (const TTimeLine &line : TrackRecord.TimeLines)
            lines.append().TimeLine = line.Name;
    }
    return newestBlock();
}

/// A line of the pit lane counts for the one beside it. Where the track doesn't tell which that is,
/// the name does: "SFT" for "SFP".
int columnOfLine(QString name)
{
    if (const int own = FindOrAddTimeLine(name, false); own >= 0) {
        if (const int beside = FindOrAddTimeLine(TrackRecord.TimeLines[own].TrackLine, false);
            beside >= 0)
            return beside;
    }
    if (const qsizetype letter = name.indexOf(u'P'); letter >= 0)
        name[letter] = u'T';
    return FindOrAddTimeLine(name, false);
}

/// Finds the block that a crossing belongs to, from the newest one on.
struct BlockChoice
{
    const TCrossingInfo &crossing;
    int line;
    const TCompetitorInfo *car; ///< null when it is not in the list
    int slot; ///< where the car was last placed
    int block = newestBlock();

    const DynArray<TCrossingInfo> &cell() const { return lineCell(block, line); }
    int column(int blocksBack = 0) const { return (block - blocksBack) * lineCount() + line; }
    bool carIsPast(int column) const { return car && slot > column; }
    bool carIsBefore(int column) const { return car && slot < column; }
    /// The first car at that line of the block was on a later lap.
    bool isLapsDownAt(int at) const
    {
        return !lineCell(block, at).isEmpty() && crossing.Lap < lineCell(block, at).first().Lap;
    }
    void back() { block = std::max(0, block - 1); }
    void on() { block = block < newestBlock() ? block + 1 : AddLap(); }

    void inPractice()
    {
        if (cell().isEmpty())
            back();
        if (carIsPast(column()))
            on();
        if (std::ranges::count(cell(), crossing.Number, &TCrossingInfo::Number) > 0)
            on();
    }

    void byOwnLap()
    {
        if (cell().isEmpty() && block > 0) {
            const bool mayBeEarlier = lineCell(block, 0).isEmpty() || isLapsDownAt(0);
            if ((mayBeEarlier && !carIsPast(column(1))) || (crossing.Lap > 0 && isLapsDownAt(0)))
                back();
        }
        if (!cell().isEmpty()
            && (cell().first().Lap < crossing.Lap
                || (line == 0 && isFlag(cell().first().TrackStatus, u"U"))))
            block = AddLap();
    }

    /// False when the car is shown there already.
    bool beforeFirstFlag()
    {
        if (!cell().isEmpty()) {
            if (carIsPast(column()))
                block = car->Position == 1 ? AddLap() : newestBlock();
            else
                return !car || slot != column();
            return true;
        }
        if (block > 0 && carIsBefore(column(1)) && car->Position > 1)
            back();
        if (carIsPast(column()))
            block = AddLap();
        return true;
    }

    void byLeadersLap(int lap)
    {
        while (newestBlock() < lap)
            AddLap();
        block = lap;
        if (crossing.Lap < lap && (cell().isEmpty() || cell().first().ElapsedTime <= 0))
            back();
    }

    /// A lap far ahead of both the chart and the car is a damaged number.
    bool isLeadersLap(int lap) const
    {
        constexpr int Reach = 100;
        return Limits::within(lap, Limits::Laps)
            && lap <= qint64(std::max(newestBlock(), crossing.Lap)) + Reach;
    }

    bool inRace(int leaderLap)
    {
        if (isLeadersLap(leaderLap))
            byLeadersLap(leaderLap);
        else if (!isFlag(crossing.TrackStatus, u"U"))
            byOwnLap();
        else if (!beforeFirstFlag())
            return false;
        // Only a car on the lead lap opens a cell.
        if (cell().isEmpty() && crossing.Lap > 1 && isLapsDownAt(TrackRecord.ControlLineIndex))
            back();
        return true;
    }
};

DynArray<TCrossingInfo> &cellToWrite(int block, int line)
{
    DynArray<TLineCrossings> &lines = LapLineCrossings[block].Lines;
    lines.growTo(lineCount());
    return lines[line].Crossings;
}

/// The race clock may not run yet, while the time of day begins anew at midnight.
std::pair<qint64, qint64> timesOf(const TCrossingInfo &crossing)
{
    return {crossing.ElapsedTime, crossing.TOD};
}

/// Puts it in the order of time, in the place of a row that told the same. True when it has moved
/// ahead of all others.
bool sortIn(DynArray<TCrossingInfo> &cell, const TCrossingInfo &crossing)
{
    const auto same = std::ranges::find_if(cell, [&](const TCrossingInfo &known) {
        return known.Number == crossing.Number && known.TOD == crossing.TOD;
    });
    const int first = int(same - cell.begin());
    cell.growTo(first + 1);
    int place = first;
    for (; place > 0 && timesOf(crossing) < timesOf(cell[place - 1]); --place)
        cell[place] = cell[place - 1];
    cell[place] = crossing;
    return place == 0 && first > 0;
}

/// A car that comes in or goes out passes the line of the pit lane and the one beside it, which
/// share a column.
bool hasPassedBeside(const DynArray<TCrossingInfo> &cell, const TCrossingInfo &crossing)
{
    return std::ranges::any_of(cell, [&crossing](const TCrossingInfo &known) {
        return known.Number == crossing.Number && known.Lap == crossing.Lap
            && known.TimeLine != crossing.TimeLine;
    });
}

/// The count of the leader's laps stops at the finish, but the crossings go on.
int leadersLapAt(const TCrossingInfo &crossing, int told)
{
    if (told < 0)
        return told;
    const int lap = std::max(told, std::min(crossing.Lap, told + 1));
    return isFlag(crossing.TrackStatus, u"K") ? std::max(lap, newestBlock()) : lap;
}

} // namespace

void LineBlocks::PlaceCrossing(const TCrossingInfo &crossing, int leaderLap)
{
    const int line = columnOfLine(crossing.TimeLine);
    if (line < 0)
        return;
    if (LapLineCrossings.isEmpty())
        AddLap();
    m_hasPlaced = true;
    followFlag(crossing);
    const int index = FindOrAddCompetitor(crossing.Number);
    const TCompetitorInfo *car = CompetitorList.has(index) ? &CompetitorList[index] : nullptr;
    const int slot = m_slots.value(crossing.Number, m_firstSlot);
    if (slot % lineCount() == line && hasPassedBeside(lineCell(slot / lineCount(), line), crossing))
        return;
    BlockChoice choice{crossing, line, car, slot};
    if (!isRace())
        choice.inPractice();
    else if (!choice.inRace(leadersLapAt(crossing, leaderLap)))
        return;

    DynArray<TCrossingInfo> *cell = &cellToWrite(choice.block, line);
    const bool isAhead = sortIn(*cell, crossing);
    if (isRace() && isAhead && choice.block > 0 && crossing.Lap < (*cell)[1].Lap) {
        cell->remove(0); // it came before the leader, and so ends the lap before
        cell = &cellToWrite(choice.block - 1, line);
        cell->append(crossing);
    }
    m_longestCell = std::max(m_longestCell, cell->size());
    m_slots[crossing.Number] = choice.column();
}

/// After a red flag the field starts as one.
void LineBlocks::followFlag(const TCrossingInfo &crossing)
{
    if (m_wasRed && isFlag(crossing.TrackStatus, u"G")) {
        m_firstSlot = newestBlock() * lineCount() + 1;
        for (int &slot : m_slots)
            slot = std::max(slot, m_firstSlot);
    }
    m_wasRed = isFlag(crossing.TrackStatus, u"R");
}

LineBlocks &LineBlocks::ofSession()
{
    static LineBlocks blocks;
    return blocks;
}

void LineBlocks::startOver()
{
    LapLineCrossings.clear();
    *this = {};
    m_lines = lineCount();
    m_generation = SessionDatabase.generation();
    m_session = SessionRecord.SessionCode;
}

bool LineBlocks::ReadLineCrossings()
{
    if (m_lines != lineCount() || m_generation != SessionDatabase.generation()
        || m_session != SessionRecord.SessionCode || (m_hasPlaced && LapLineCrossings.isEmpty()))
        startOver();
    if ((isRace() && !liveLeader()) || lineCount() == 0 || !LineCrossingLogTable.isOpen())
        return false;

    enum { Number, Line, Elapsed, Flag, Status, Lap, TOD, LeaderLap, Row, Session };
    Query log = SessionDatabase.query(
        u"SELECT Number, TimeLine, ElapsedTime, TrackStatus, CrossingStatus, Lap, TOD, LeaderLap, "
        "IDX, SessionCode FROM LineCrossingLog WHERE IDX > ? ORDER BY IDX LIMIT ?"_qs,
        {m_lastRow, RowsPerStep});
    struct LoggedCrossing
    {
        TCrossingInfo crossing;
        int leaderLap;
    };
    std::vector<LoggedCrossing> rows;
    int count = 0;
    for (; log.next(); ++count) {
        m_lastRow = log.integer(Row);
        if (log.text(Session) != m_session
            || std::ranges::any_of(std::array{Number, Line, Elapsed, Flag, Status, Lap, TOD},
                                   [&log](int column) { return log.isNull(column); }))
            continue;
        auto &[crossing, leaderLap] = rows.emplace_back();
        crossing.Number = log.text(Number);
        crossing.TimeLine = log.text(Line);
        crossing.ElapsedTime = log.integer(Elapsed);
        crossing.TrackStatus = log.text(Flag);
        crossing.CrossingStatus = log.text(Status);
        crossing.Lap = qint32(log.integer(Lap));
        crossing.TOD = log.integer(TOD);
        leaderLap = log.isNull(LeaderLap) ? -1 : qint32(log.integer(LeaderLap));
    }
    std::ranges::stable_sort(rows, {},
                             [](const LoggedCrossing &row) { return timesOf(row.crossing); });
    for (const LoggedCrossing &row : rows)
        PlaceCrossing(row.crossing, row.leaderLap);
    return count == RowsPerStep;
}

const DynArray<TCrossingInfo> &lineCell(int block, int line)
{
    static const DynArray<TCrossingInfo> none;
    const DynArray<TLapDetails> &blocks = LapLineCrossings;
    return blocks.has(block) && blocks[block].Lines.has(line) ? blocks[block].Lines[line].Crossings
                                                              : none;
}
