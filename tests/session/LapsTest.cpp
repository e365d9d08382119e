#include "Laps.h"
#include "Model.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

/// Laps are written as seconds, with "Y" for one that ended under yellow, "U" where no flag is
/// told, "P" for the pits and "S" for a struck one. One of 0 s ended when the program joined.
static QString lapsAtSpeed(const QString &laps, const QString &runType, bool tellsPitLane = true)
{
    SessionRecord.RunType = runType;
    TCompetitorInfo car;
    car.LapList.append();
    for (QString text : laps.split(u' ')) {
        TLapTimes &lap = car.LapList.append();
        const auto takes = [&text](QChar mark) {
            const bool isThere = text.endsWith(mark);
            text.remove(mark);
            return isThere;
        };
        lap.Struck = quint8(takes(u'S') ? Strike::ByUser : Strike::None);
        lap.LapStatus = takes(u'P') ? u"P"_qs : u"T"_qs;
        lap.TrackStatus = takes(u'Y') ? u"Y"_qs : takes(u'U') ? u"U"_qs : u"G"_qs;
        lap.LapTime = text.toInt() * 1000;
        lap.ElapsedTime = car.ElapsedTime =
            std::max<qint64>(0, car.ElapsedTime) + (lap.LapTime > 0 ? lap.LapTime : 90'000);
        ++car.Laps;
    }
    car.BestLapTime = 90'000;
    if (!tellsPitLane)
        car.Location.LastTimeLine = u"SF"_qs;
    QStringList atSpeed;
    for (int lap = 0; lap <= car.Laps + 1; ++lap)
        if (wasAtSpeed(car, lap))
            atSpeed += QString::number(lap);
    return atSpeed.join(u' ');
}

TEST(Laps, atSpeedTellThePace)
{
    ResetModel();
    SessionRecord.TimeUnitFactor = 1;
    const struct
    {
        const char *what;
        QString laps, race, practice;
    } cases[] = {
        {"the start, or the way out of the pits", u"118 90 92"_qs, u"2 3"_qs, u"2 3"_qs},
        {"a feed that counts no way out", u"91 90 92"_qs, u"2 3"_qs, u"1 2 3"_qs},
        {"a short way out", u"50 90 92 91"_qs, u"2 3 4"_qs, u"2 3 4"_qs},
        {"a way out as short as a lap", u"95 90 92"_qs, u"2 3"_qs, u"2 3"_qs},
        {"a caution", u"118 90 98Y 130Y 112 92"_qs, u"2 6"_qs, u"2 6"_qs},
        {"a stop, and a struck lap", u"118 90 95P 130 92S 91"_qs, u"2 6"_qs, u"2 6"_qs},
        {"a stop that nobody has told", u"118 91 90 130 92 93"_qs, u"2 3 5 6"_qs, u"2 3 5 6"_qs},
        {"one right behind a caution", u"118 90 98Y 130Y 120 130 92 91"_qs, u"2 7 8"_qs,
         u"2 7 8"_qs},
        {"rain since a caution", u"118 90 98Y 130Y 140 110 111 112"_qs, u"2 6 7 8"_qs,
         u"2 6 7 8"_qs},
        {"the way into such a stop", u"118 91 90 91 130 92 95"_qs, u"2 3 6 7"_qs, u"2 3 6 7"_qs},
        {"the same behind a caution", u"118 90 98Y 130Y 120 95 130 92 91"_qs, u"2 8 9"_qs,
         u"2 8 9"_qs},
        {"the latest lap may be one", u"118 91 90 130"_qs, u"2 3"_qs, u"2 3"_qs},
        {"the first lap that was seen, too", u"0 130 92 91"_qs, u"3 4"_qs, u"3 4"_qs},
        {"joined in the rain", u"0 110 111 112"_qs, u"2 3 4"_qs, u"2 3 4"_qs},
        {"a stop behind a caution since the start", u"118Y 130Y 110 200 92 91"_qs, u"5 6"_qs,
         u"5 6"_qs},
        {"a stop behind a lap that the server leaves out of the bests", u"300 130Y 95 85 200 92"_qs,
         u"4 6"_qs, u"4 6"_qs},
        {"rain", u"118 90 91 110 111 112"_qs, u"2 3 4 5 6"_qs, u"2 3 4 5 6"_qs},
        {"rain has just begun, or a driver backs off", u"118 90 90 110"_qs, u"2 3 4"_qs, u"2 3"_qs},
        {"a car that was held up, and so there is a caution", u"118 90 90 110 130Y"_qs, u"2 3"_qs,
         u"2 3"_qs},
        {"the same, and it stops behind the caution", u"118 90 90 110 130Y 120 130P 115 90"_qs,
         u"2 3 9"_qs, u"2 3 9"_qs},
        {"the same, but it was dry behind the caution", u"118 90 90 110 130Y 120 90 91"_qs,
         u"2 3 7 8"_qs, u"2 3 7 8"_qs},
        {"rain, and then a caution", u"118 90 90 110 112 130Y"_qs, u"2 3 4 5"_qs, u"2 3"_qs},
        {"no flags", u"118U 91U 90U 130U 92U"_qs, u"2 3 5"_qs, u"2 3 5"_qs},
    };
    for (const auto &[what, laps, race, practice] : cases) {
        EXPECT_EQ(lapsAtSpeed(laps, u"R"_qs), race) << what;
        EXPECT_EQ(lapsAtSpeed(laps, u"P"_qs), practice) << what;
    }
    // Without a pit lane the latest lap may be the way into a stop, and so may one before a
    // caution.
    for (const QString &next : {u""_qs, u" 130Y"_qs}) {
        EXPECT_EQ(lapsAtSpeed(u"118 90 91 95"_qs + next, u"R"_qs, true), u"2 3 4"_qs);
        EXPECT_EQ(lapsAtSpeed(u"118 90 91 95"_qs + next, u"R"_qs, false), u"2 3"_qs);
    }
    // Between two green laps, from 210 s to 215 s.
    FlagPeriods = {{.TrackStatus = u"Y"_qs, .StartTime = 210'000},
                   {.TrackStatus = u"G"_qs, .StartTime = 215'000}};
    EXPECT_EQ(lapsAtSpeed(u"110 90 92 91"_qs, u"R"_qs), u"2 4"_qs);
}
