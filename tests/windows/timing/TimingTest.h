#pragma once

#include "Cars.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "SettingsFile.h"
#include "TemporaryDataFolder.h"

#include <gtest/gtest.h>

/// A session that is made by hand: nothing in it is ranked anew.
class TimingTest : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        ResetDisplaySettings();
        session.TimeUnitFactor = 1;
        session.Decimals = 3;
        session.TrackLength = 2.5;
        session.RunType = u"R"_qs;
        session.TrackStatus = u"G"_qs;
    }
    void TearDown() override { ResetModel(); }

    /// At the next place of the running order.
    static TCompetitorInfo &enter(const QString &number, const QString &className = {})
    {
        FindOrAddClass(className, true);
        TCompetitorInfo &car = addCar(number, className);
        car.Position = car.PreviousPosition = CompetitorList.size();
        LiveOrder.growTo(car.Position + 1);
        LiveOrder[car.Position].Index = car.Position - 1;
        ChangedResults.fill(false);
        return car;
    }
    static void setTeamCar(const QString &number)
    {
        TeamCarList = number;
        TeamCarIndex = FindOrAddCompetitor(number);
    }

    TSessionInfo &session = SessionRecord;
    TemporaryDataFolder m_dataFolder;
    ScriptedDialogs m_dialogs;
};
