/*
 * Compares the speed of LineCrossingLogTable.insert with that of a hand-written prepared insert,
 * for the same 300,000 made-up crossings. Each round opens two new databases, copies the schema of
 * the first into the second, and then fills one after the other, with a commit after each burst of
 * rows. Crossing computes a row's values from its number alone, so both sides store the same data
 * without sharing any. The best time of each side over all rounds goes into the result.
 */
#include "Help.h"
#include "SessionStore.h"
#include "TextLiterals.h"

#include <QElapsedTimer>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr char Use[] =
    R"(How long the table handle takes for the rows of LineCrossingLog, against plain prepared SQLite
inserts of the same rows into the same tables and indexes with the same settings. One after the
other, in transactions of one burst each, the best of several rounds.
)";

constexpr int Cars = 60;
constexpr int Lines = 25;
// 60 cars at 25 lines make 1,500 rows a lap, thus 200 laps. It must stay a multiple of
// RowsPerBurst, or the last rows would not be committed.
constexpr int Rows = 300'000;
constexpr int RowsPerBurst = 500;
constexpr int Rounds = 5;

struct Crossing
{
    // The order of declaration matters: members are initialized in it, and elapsed is computed
    // from the other three.
    int car, line, lap, elapsed;
    explicit Crossing(int row)
        : car(row % Cars),
          line(row / Cars % Lines),
          lap(row / Cars / Lines),
          elapsed(lap * 90'000 + line * 3'600 + car * 150 + row * 7 % 149)
    {
    }
    // Wraps from car 59 to car 0, so the result is a valid index into the texts of the cars.
    int nextCar() const { return (car + 1) % Cars; }
    int toLine() const { return line * 3'600; }
};

// The pattern must hold exactly one %d.
QString name(const char *pattern, int number)
{
    return QString::asprintf(pattern, number);
}

// Times everything that the work does. For both kinds of insert that includes making the texts and
// preparing whatever they need.
double seconds(const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// Expects SessionDatabase and LineCrossingLogTable to be open, and leaves nothing uncommitted.
void insertThroughTable()
{
    // Made once, ahead of the rows, so that no row pays for formatting; insertPlainly does the
    // same. One loop fills all three, so lines gets 60 entries, of which the first 25 are used.
    std::vector<PooledText> numbers, lines, drivers;
    for (int i = 0; i < Cars; ++i) {
        numbers.emplace_back(name("%d", i));
        lines.emplace_back(name("T%d", i));
        drivers.emplace_back(name("First and Last Name %d", i));
    }
    const QString code = u"R1"_qs, timed = u"T"_qs, flag = u"G"_qs;
    for (int row = 0; row < Rows; ++row) {
        const Crossing crossing(row);
        // Must match the bindings in insertPlainly column by column, or the two sides would store
        // different rows.
        LineCrossingLogTable.insert({{"SessionCode", code},
                                     {"Number", numbers[crossing.car]},
                                     {"TransponderID", crossing.car},
                                     {"TimeLine", lines[crossing.line]},
                                     {"Source", timed},
                                     {"ElapsedTime", crossing.elapsed},
                                     {"TOD", crossing.elapsed},
                                     {"TrackStatus", flag},
                                     {"CrossingStatus", timed},
                                     {"Driver", drivers[crossing.car]},
                                     {"Lap", crossing.lap},
                                     {"LeaderLap", crossing.lap},
                                     {"GapOnTrack", 150},
                                     {"PriorCar", numbers[crossing.nextCar()]},
                                     {"TimeStamp", 45'000.5},
                                     {"TimeToLine", crossing.toLine()},
                                     {"OT_Event", 0},
                                     {"OT_Remain", 100},
                                     {"QTimeToLine", crossing.toLine()}});
        // True after rows 499, 999 and so on, the same rows after which insertPlainly commits.
        if ((row + 1) % RowsPerBurst == 0)
            SessionDatabase.commit();
    }
}

void run(sqlite3 *database, const QByteArray &sql)
{
    char *error = nullptr;
    if (sqlite3_exec(database, sql, nullptr, nullptr, &error) != SQLITE_OK) {
        std::fprintf(stderr, "%s: %s\n", sql.constData(), error);
        std::exit(1);
    }
}

// The database must already have the table LineCrossingLog. The byte arrays are bound without a
// copy, so they have to outlive the last step and must not change while the rows are inserted.
void insertPlainly(sqlite3 *database)
{
    std::vector<QByteArray> numbers, lines, drivers;
    for (int i = 0; i < Cars; ++i) {
        numbers.push_back(name("%d", i).toUtf8());
        lines.push_back(name("T%d", i).toUtf8());
        drivers.push_back(name("First and Last Name %d", i).toUtf8());
    }
    sqlite3_stmt *insert = nullptr;
    // Prepared once for all rows. The order of the names here fixes the numbers 1 to 19 in the
    // bindings below.
    sqlite3_prepare_v2(database,
                       "INSERT INTO LineCrossingLog (SessionCode, Number, TransponderID, TimeLine,"
                       "Source, ElapsedTime, TOD, TrackStatus, CrossingStatus, Driver, Lap,"
                       "LeaderLap, GapOnTrack, PriorCar, TimeStamp, TimeToLine, OT_Event,"
                       "OT_Remain, QTimeToLine)"
                       "VALUES (?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?)",
                       -1, &insert, nullptr);
    // Passes the length along, so SQLite needn't look for the end of the text. The literals live
    // as long as the program, as SQLITE_STATIC demands.
    const auto text = [insert](int column, QByteArrayView value) {
        sqlite3_bind_text(insert, column, value.data(), int(value.size()), SQLITE_STATIC);
    };
    for (int row = 0; row < Rows; ++row) {
        const Crossing crossing(row);
        // Row 0 opens the first transaction and row 499 closes it; row 500 opens the next.
        if (row % RowsPerBurst == 0)
            run(database, "BEGIN");
        text(1, "R1");
        text(2, numbers[crossing.car]);
        sqlite3_bind_int(insert, 3, crossing.car);
        text(4, lines[crossing.line]);
        text(5, "T");
        sqlite3_bind_int(insert, 6, crossing.elapsed);
        sqlite3_bind_int64(insert, 7, crossing.elapsed);
        text(8, "G");
        text(9, "T");
        text(10, drivers[crossing.car]);
        sqlite3_bind_int(insert, 11, crossing.lap);
        sqlite3_bind_int(insert, 12, crossing.lap);
        sqlite3_bind_int(insert, 13, 150);
        text(14, numbers[crossing.nextCar()]);
        sqlite3_bind_double(insert, 15, 45'000.5);
        sqlite3_bind_int(insert, 16, crossing.toLine());
        sqlite3_bind_int(insert, 17, 0);
        sqlite3_bind_int(insert, 18, 100);
        sqlite3_bind_int(insert, 19, crossing.toLine());
        if (sqlite3_step(insert) != SQLITE_DONE)
            std::exit(1);
        // SQLite refuses new bindings on a statement that has been stepped and not reset.
        sqlite3_reset(insert);
        if ((row + 1) % RowsPerBurst == 0)
            run(database, "COMMIT");
    }
    // Has to come before main() closes the connection, which sqlite3_close would refuse with a
    // statement left.
    sqlite3_finalize(insert);
}

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    // Longer than any real round, so the first one replaces it.
    double table = 1e9, plain = 1e9;
    for (int round = 0; round < Rounds; ++round) {
        // A new folder for each round, so both sides start with empty files each time.
        const QTemporaryDir folder;
        SessionDatabase.open(folder.filePath(u"table.abs"_qs));
        LineCrossingLogTable.open();
        sqlite3 *database = nullptr;
        sqlite3_open(folder.filePath(u"plain.abs"_qs).toUtf8(), &database);
        run(database,
            "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
            "PRAGMA wal_autocheckpoint = 4000; PRAGMA cache_size = -8192;"
            "PRAGMA secure_delete = OFF");
        // Read after LineCrossingLogTable.open(), so that whatever this creates is copied too.
        // Creating the indexes before the inserts makes the plain side keep them up to date row by
        // row.
        Query schema = SessionDatabase.query(u"SELECT sql FROM sqlite_schema"_qs);
        while (schema.next())
            run(database, schema.text(0).toUtf8());

        // Both sides run in each round, so a slow phase of the machine tends to hit both. The
        // minimum drops the rounds that were disturbed.
        table = std::min(table, seconds(insertThroughTable));
        plain = std::min(plain, seconds([database] { insertPlainly(database); }));
        sqlite3_close(database);
        SessionDatabase.close();
    }
    // 300,000 rows in 0.6 s through the table and in 0.5 s plainly print as 500000 and 600000
    // rows/s and 1.20 times as long.
    std::printf("table handle  %8.0f rows/s\n"
                "plain SQLite  %8.0f rows/s\n"
                "the handle takes %.2f times as long\n",
                Rows / table, Rows / plain, table / plain);
}
