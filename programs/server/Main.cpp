/*
 * Turns the command line into a simulated event and sends it to a log file or to TCP clients.
 * main() first reads and checks the options, with the first error kept in Values, and only then
 * writes files or opens a port. The map needs no more than the track. Log and server draw on one
 * FeedSource, which is used up as it goes, so the truth text is written after the source has
 * reached its end.
 */
#include "FeedServer.h"
#include "MapFiles.h"
#include "TruthText.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QFile>
#include <QTextStream>

using namespace Qt::Literals::StringLiterals;

namespace {

void defineOptions(QCommandLineParser &parser)
{
    parser.setApplicationDescription(
        u"A simulated timing server: sends a race weekend in the RMonitor or the TimeGear "
        "format.\n"
        "The same options give the same event.\n\n"
        "  velorin-feed --port 50005\n"
        "  velorin-feed --log day.log --truth day.txt --session race --hours 24 --cars 60 --lines 25"_s);
    parser.addHelpOption();
    QList<QCommandLineOption> options{
        {u"port"_s, u"Serve TCP clients on this port. The event begins with the first one."_s,
         u"N"_s},
        {u"format"_s, u"rmonitor or timegear."_s, u"FORMAT"_s, u"rmonitor"_s},
        {u"speed"_s, u"How much faster than life, or max."_s, u"X"_s, u"1"_s},
        {u"head-start"_s, u"Minutes of the first session that are sent at once."_s, u"N"_s, u"0"_s},
        {u"log"_s, u"Write the whole event into a log file."_s, u"FILE"_s},
        {u"map"_s, u"First write a map of the track, with its pit lane. Alone: only that."_s,
         u"FILE"_s},
        {u"truth"_s, u"At the end write what really happened, as text."_s, u"FILE"_s},
        {u"session"_s, u"practice, qualifying, race, or several of them with commas."_s, u"KINDS"_s,
         u"practice,qualifying,race"_s},
        {u"track"_s, u"road or oval."_s, u"KIND"_s, u"road"_s},
        {u"lines"_s, u"Time lines of the track, 9 to 40, on the oval to 20."_s, u"N"_s, u"20"_s},
        {u"cars"_s, u"1 to 70."_s, u"N"_s, u"30"_s},
        {u"classes"_s, u"1 to 4."_s, u"N"_s, u"3"_s},
        {u"minutes"_s,
         u"Length of the race or the only session. Practice and qualifying before a race are shorter."_s,
         u"N"_s, u"30"_s},
        {u"hours"_s, u"The length in hours."_s, u"N"_s},
        {u"laps"_s, u"The race goes over this distance instead."_s, u"N"_s, u"0"_s},
        {u"cautions"_s, u"Yellow flags in the race, -1: as the length suggests."_s, u"N"_s,
         u"-1"_s},
        {u"red-flags"_s, u"How many of them turn red; in practice the red flags."_s, u"N"_s,
         u"-1"_s},
        {u"start"_s, u"Date and time at the track, or now."_s, u"TIME"_s, u"2025-06-14 10:00:00"_s},
        {u"without"_s, u"Records that the server never sends, by their letters: L,T"_s,
         u"LETTERS"_s},
        {u"seed"_s, u"Another number gives another event."_s, u"N"_s, u"1"_s},
    };
    for (QCommandLineOption &option : options) {
        // The default in the help text comes from the option itself, so the two can't differ.
        // Options without one, such as hours, keep their description.
        if (!option.defaultValues().isEmpty())
            option.setDescription(option.description() + u" Default: "_s
                                  + option.defaultValues().front());
    }
    parser.addOptions(options);
}

/// Reads the values of the options; the first bad one is kept as a message.
class Values
{
public:
    explicit Values(const QCommandLineParser &parser) : m_parser(parser) {}

    // A bad value is returned all the same, 0 when the text is no number, so no event may be built
    // from the results before error has been found empty.
    int number(const QString &name, int low, int high)
    {
        bool ok = false;
        const int value = m_parser.value(name).toInt(&ok);
        check(ok && value >= low && value <= high, name, u"%1 to %2"_s.arg(low).arg(high));
        return value;
    }
    QString choice(const QString &name, const QStringList &choices)
    {
        check(choices.contains(m_parser.value(name)), name, choices.join(u", "));
        return m_parser.value(name);
    }
    // Later complaints are dropped, so callers can check one option after another without
    // stopping.
    void check(bool good, const QString &name, const QString &expected)
    {
        if (!good && error.isEmpty())
            error = u"--%1 takes %2"_s.arg(name, expected);
    }

    QString error;

private:
    const QCommandLineParser &m_parser;
};

/// Empty when one of the names is none.
std::vector<feed::RunKind> runKinds(const QString &names)
{
    std::vector<feed::RunKind> kinds;
    // An empty piece is no name either, so "race," refuses the whole list, while "race,race" gives
    // two races.
    for (const QString &name : names.split(u',')) {
        if (name != u"practice" && name != u"qualifying" && name != u"race")
            return {};
        // The capital first letter is the value of the kind: "qualifying" becomes 'Q'. The
        // comparison above has to come first, as it keeps out an empty name, which has no front().
        kinds.push_back(feed::RunKind(name.front().toUpper().toLatin1()));
    }
    return kinds;
}

feed::EventOptions eventOptions(const QCommandLineParser &parser, Values &values)
{
    feed::EventOptions options;
    options.runs = runKinds(parser.value(u"session"_s));
    values.check(!options.runs.empty(), u"session"_s, u"practice, qualifying, race"_s);
    bool isNumber = false;
    options.seed = parser.value(u"seed"_s).toULongLong(&isNumber);
    values.check(isNumber, u"seed"_s, u"a number"_s);
    // Comes before the lines, whose upper limit depends on it.
    options.oval = values.choice(u"track"_s, {u"road"_s, u"oval"_s}) == u"oval";
    options.lines = values.number(u"lines"_s, feed::fewestLines(), feed::mostLines(options.oval));
    options.cars = values.number(u"cars"_s, 1, 70);
    options.classes = values.number(u"classes"_s, 1, 4);
    // Hours win over minutes, which are then not even checked: --hours 24 gives 1440.
    options.minutes = parser.isSet(u"hours"_s) ? 60 * values.number(u"hours"_s, 1, 48)
                                               : values.number(u"minutes"_s, 1, 48 * 60);
    options.laps = values.number(u"laps"_s, 0, 5000);
    options.cautions = values.number(u"cautions"_s, -1, 100);
    options.redFlags = values.number(u"red-flags"_s, -1, 100);
    // FeedSource compares these with the capital letters of a record, hence toUpper(): "l,t"
    // becomes L and T.
    if (parser.isSet(u"without"_s))
        options.without = parser.value(u"without"_s).toUpper().toLatin1().split(',');
    const QString start = parser.value(u"start"_s);
    // Text that doesn't fit the pattern gives an invalid time, which the next check turns into an
    // error.
    options.start = start == u"now" ? QDateTime::currentDateTime()
                                    : QDateTime::fromString(start, u"yyyy-MM-dd HH:mm:ss");
    values.check(options.start.isValid(), u"start"_s, u"now or yyyy-mm-dd hh:mm:ss"_s);
    return options;
}

// Asks for one block after another until an empty one comes, so a long event needn't be in memory
// as a whole. The first short write ends the loop.
bool writeFile(const QString &fileName, const std::function<QByteArray()> &nextBlock)
{
    QFile file(fileName);
    bool ok = file.open(QIODevice::WriteOnly);
    for (QByteArray block; ok && !(block = nextBlock()).isEmpty();)
        ok = file.write(block) == block.size();
    // Writing goes through a buffer, so a full disk may show only at the flush.
    ok = ok && file.flush();
    if (!ok)
        qWarning("%s: %s", qPrintable(fileName), qPrintable(file.errorString()));
    return ok;
}

// Runs the source to its end, in blocks of about a megabyte. A next() that yields nothing, because
// its records are left out, doesn't end the inner loop, so a block is empty only when the event is
// over. The test of isOver() is needed because the source itself never stops.
bool writeLog(feed::FeedSource &source, const QString &fileName)
{
    return writeFile(fileName, [&source] {
        QByteArray block;
        while (!source.isOver() && block.size() < 1000000)
            block += source.next();
        return block;
    });
}

// Gives one run per block; the index lives outside the lambda and so survives from call to call.
// No file name counts as success.
bool writeTruth(const feed::FeedSource &source, const QString &fileName)
{
    size_t run = 0;
    return fileName.isEmpty() || writeFile(fileName, [&] {
               const auto &runs = source.simulation().runs();
               return run < runs.size() ? feed::truthText(*runs[run++]) : QByteArray();
           });
}

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    defineOptions(parser);
    parser.process(application);
    Values values(parser);
    const feed::EventOptions options = eventOptions(parser, values);
    const QString format = values.choice(u"format"_s, {u"rmonitor"_s, u"timegear"_s});
    const bool toLog = parser.isSet(u"log"_s);
    const QString map = parser.value(u"map"_s);
    // A map by itself needs no port; together with a log or a port it is an extra.
    const bool isOnlyMap = !map.isEmpty() && !toLog && !parser.isSet(u"port"_s);
    // The port has no default: when a server is wanted without --port, the empty text fails the
    // check. 0 is allowed and lets the system choose a free port, which is printed below.
    const int port = toLog || isOnlyMap ? 0 : values.number(u"port"_s, 0, 65535);
    const double speed = parser.value(u"speed"_s) == u"max" ? feed::FeedServer::Fastest
                                                            : parser.value(u"speed"_s).toDouble();
    values.check(speed > 0 || parser.value(u"speed"_s) == u"max", u"speed"_s, u"a number or max"_s);
    const int headStart = values.number(u"head-start"_s, 0, 48 * 60);
    // Nothing has been written up to here, so bad options leave existing files alone.
    if (!values.error.isEmpty()) {
        qWarning("%s", qPrintable(values.error));
        return 2;
    }

    if (!map.isEmpty() && !feed::writeMapFiles(feed::makeTrack(options.oval, options.lines), map)) {
        qWarning("%s can't be written", qPrintable(map));
        return 1;
    }
    if (isOnlyMap)
        return 0;

    feed::FeedSource source(options, feed::makeEncoder(format == u"timegear"));
    const QString truth = parser.value(u"truth"_s);
    if (toLog) {
        // The order matters: writing the log drives the source through the event, and only then
        // are the runs complete. If the log fails, no truth is written.
        const bool written = writeLog(source, parser.value(u"log"_s)) && writeTruth(source, truth);
        return written ? 0 : 1;
    }

    feed::FeedServer server(source, speed);
    server.headStart = headStart * qint64(60000);
    // The result is dropped: a failed write leaves its warning, and the server goes on with the
    // heartbeat.
    server.whenOver = [&] { writeTruth(source, truth); };
    if (!server.listen(quint16(port))) {
        qWarning("Port %d: %s", port, qPrintable(server.error()));
        return 1;
    }
    // endl flushes, so a program reading through a pipe gets the port at once.
    QTextStream(stdout) << "Listening on port " << server.port() << Qt::endl;
    return application.exec();
}
