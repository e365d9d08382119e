#pragma once

#include "FeedTest.h"

/// TimeGear records, with "|" between their fields.
class TimeGearTest : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        SessionRecord.TimeUnitFactor = 10;
        SessionRecord.Decimals = 4;
    }

    static QByteArray record(const char *text) { return QByteArray(text).replace('|', '\xA6'); }
    /// One burst.
    void feed(std::initializer_list<const char *> records)
    {
        for (const char *text : records)
            InputBuffer.append(record(text) + "\r\n");
        m_pass.run(60000);
    }
    /// One line; what it tells.
    FeedNews decode(const char *text) { return FeedTest::decode(record(text)); }
};
