#pragma once

#include "Cars.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "FeedTest.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "Shell.h"
#include "StringGrid.h"
#include "TimeCard.h"
#include "TimeCards.h"

#include <QFile>
#include <QTest>

/// A session that a test makes by hand or feeds, and a user who answers.
class LiveTest : public FeedTest, public Shell
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        setShell(this);
    }
    void TearDown() override
    {
        freeTimeCards();
        setShell(nullptr);
        ResetDisplaySettings();
        FeedTest::TearDown();
    }
    void showTimeCard(const QString &number) override { OpenTimeCard(number); }

    static TCompetitorInfo &car(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
    static void setTeamCar(const QString &numbers)
    {
        TeamCarList = numbers;
        TeamCarIndex = FindOrAddCompetitor(numbers.section(u',', 0, 0));
    }
    static void settle(const TfrmTimeCard &card)
    {
        ASSERT_TRUE(QTest::qWaitFor([&card] { return !card.isBusy(); }, 30'000));
    }

    /// What "Save CSV" writes: rows of cells, the titles first.
    QList<QStringList> savedCsv(GridWindow &window)
    {
        QFile file(DataFolder + u"saved.csv"_qs);
        m_dialogs.files = {file.fileName()};
        window.mnuSaveCSV.click();
        QList<QStringList> rows;
        for (file.open(QIODevice::ReadOnly); file.isOpen() && !file.atEnd();)
            rows += QString::fromLatin1(file.readLine().chopped(2)).split(u',');
        return rows;
    }

    ScriptedDialogs m_dialogs;
};
