#pragma once

#include "FeedTest.h"
#include "Registry.h"
#include "TimeText.h"

/// A race on a lap of 2.5 miles, told by short calls.
class RaceFeedTest : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        beginRun(1);
    }

    /// Another number begins with an empty session.
    void beginRun(int number)
    {
        feed({"$B," + QByteArray::number(number) + ",\"Race\"", "$C,1,\"GT\"", "$C,2,\"GTD\"",
              "$E,\"TRACKLENGTH\",\"2500\""});
    }

    static QByteArray time(int milliseconds)
    {
        return '"' + FormatSeconds(milliseconds / 1000.0, false, 3).toLatin1() + '"';
    }
    /// A heartbeat; the race began at 10:00.
    static QByteArray heartbeat(const QByteArray &flag, int seconds = 0)
    {
        const QByteArray elapsed = time(seconds * 1000).chopped(5) + '"';
        const QByteArray timeOfDay = time((36000 + seconds) * 1000).chopped(5) + '"';
        return "$F,9999,\"00:00:00\"," + timeOfDay + ',' + elapsed + ",\"" + flag + '"';
    }
    static QByteArray entry(const QByteArray &number, int classNumber = 1)
    {
        return "$A,\"" + number + "\",\"" + number + "\",1,\"Ann\",\"Lee " + number + "\",\"\","
            + QByteArray::number(classNumber);
    }
    static QByteArray race(int position, const QByteArray &number, int laps, int total)
    {
        return "$G," + QByteArray::number(position) + ",\"" + number + "\","
            + QByteArray::number(laps) + ',' + time(total);
    }
    static QByteArray passing(const QByteArray &number, int lapTime, int total)
    {
        return "$J,\"" + number + "\"," + time(lapTime) + ',' + time(total);
    }
    static TCompetitorInfo &car(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
};
