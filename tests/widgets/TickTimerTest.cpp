#include "TickTimer.h"

#include <QTest>

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

TEST(TickTimer, ticksWhileItIsEnabledAndHasAnInterval)
{
    int ticks = 0;
    TSVATimer timer;
    timer.onTimer = [&] { ++ticks; };
    timer.setInterval(5);
    QTest::qWait(30);
    EXPECT_EQ(ticks, 0) << "it starts disabled";

    timer.setInterval(0);
    timer.setEnabled(true);
    QTest::qWait(30);
    EXPECT_EQ(ticks, 0) << "interval 0 is silent";

    timer.setInterval(5);
    EXPECT_TRUE(QTest::qWaitFor([&] { return ticks >= 2; }));
}

TEST(TickTimer, survivesAnErrorAndItsOwnEnd)
{
    int ticks = 0;
    auto *timer = new TSVATimer;
    timer->setInterval(1);
    timer->setEnabled(true);
    timer->onTimer = [&] {
        if (++ticks == 1)
            throw std::runtime_error("no data");
        delete timer;
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return ticks == 2; }));
    QTest::qWait(10);
    EXPECT_EQ(ticks, 2);
}

} // namespace
