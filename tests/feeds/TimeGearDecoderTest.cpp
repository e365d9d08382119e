/*
 * Feeds single text records to the decoder and checks what it keeps of them: the record count, the
 * last packet, the versions and the errors. Text goes in through decode(), or straight into
 * InputBuffer where the amount of waiting input matters. SessionFilter, InputFilters and
 * SessionRecord are shared state that the tests set before a record or read after it, so the order
 * of the calls within a test counts.
 */
#include "TimeGearTest.h"

#include "DateTimes.h"
#include "TimeGearFields.h"

class TimeGearDecoder : public TimeGearTest
{
protected:
    /// Whether the record gets past the filters: the version record does without a session.
    bool isTaken(const char *text)
    {
        // A record that is filtered out leaves LastPacket empty, so it has to hold something
        // beforehand.
        m_timegear.LastPacket = u"another"_qs;
        decode(text);
        return !m_timegear.LastPacket.isEmpty();
    }
};

TEST_F(TimeGearDecoder, findsTheRecordsOfALine)
{
    decode("$A|1|2");
    EXPECT_EQ(m_timegear.incount, 0);
    decode("$V|1|234");
    EXPECT_EQ(m_timegear.LastPacket, u"$V¦1¦234");
    // Characters before the record are skipped, even further dollar signs.
    decode("x1$$$V|2|234");
    EXPECT_EQ(m_timegear.LastPacket, u"$V¦2¦234");
    // A dollar sign within a field starts no record. The version joins two fields with a dot, and
    // the first is empty here.
    decode("$V|||||Ke$ha");
    EXPECT_EQ(m_timegear.SoftwareVersion, u".Ke$ha");

    m_timegear.incount = 0;
    decode("$V||||2|1||1.6|$G|N|1|TST1"); // the end of the first line was lost
    EXPECT_EQ(m_timegear.incount, 2);
    EXPECT_EQ(m_timegear.ProtocolVersion, u"1.6");
    EXPECT_EQ(m_timegear.LastPacket, u"$G¦N¦1¦TST1");
    decode("$P|12$G|N|1|TST1");
    EXPECT_EQ(m_timegear.incount, 3);

    EXPECT_EQ(decode("$Z|N|1|TST1").status, u"Invalid Message:$Z¦N¦1¦TST1");
}

TEST_F(TimeGearDecoder, takesOnlyTheSessionsOfTheFilter)
{
    // Case is ignored, and "R1" doesn't match R12. A star is no plain wildcard: "R*" takes XR1,
    // but "*" alone doesn't take R1.
    struct
    {
        const char16_t *filter;
        const char *record;
        bool isTaken;
    } const cases[] = {
        {u"R1", "$V|N|1|r1|", true},    {u"R1", "$V|N|1|R12|", false}, {u"R1", "$G|N|1|R12|", true},
        {u"R*", "$V|N|1|XR1|", true},   {u"R*", "$V|N|1|Q1|", false},  {u"*", "$V|N|1|R1|", false},
        {u"R1", "$Q|N|1|R1|12", false}, {u"", "$Q|N|1|R1|12", true},
    };
    SessionRecord.RunType = u"R"_qs;
    for (const auto &[filter, record, taken] : cases) {
        SessionFilter = QString::fromUtf16(filter);
        EXPECT_EQ(isTaken(record), taken) << record << " with " << SessionFilter.toStdString();
    }
}

TEST_F(TimeGearDecoder, skipsTelemetryOnItsOwnWhileMuchIsWaiting)
{
    InputBuffer.append(record("$P|12|telemetry\r\n$V||||2|14||1.5.4\r\n$P|13|telemetry\r\n"));
    // This backlog is what makes the decoder skip telemetry. The two "$P" records still count,
    // which makes three with the version.
    InputBuffer.append(QByteArray(100000, 'x'));
    m_pass.run(60000);
    EXPECT_EQ(m_timegear.incount, 3);
    EXPECT_FALSE(m_timegear.HasTelemetry);
    EXPECT_EQ(m_timegear.SoftwareVersion, u"2.14");

    InputBuffer.clear();
    decode("$P|12|telemetry");
    EXPECT_TRUE(m_timegear.HasTelemetry);
}

TEST_F(TimeGearDecoder, readsHexadecimalNumbersOfThirtyTwoBits)
{
    // Sixteen digits are fine if they only extend the sign: FFFFFFFFFFFFFFF6 is -10.
    constexpr std::pair<const char16_t *, int> numbers[] = {
        {u"0", 0},         {u"2bF20", 180000},        {u" 1F ", 31}, {u"00000000A1", 161},
        {u"FFFFFFFF", -1}, {u"FFFFFFFFFFFFFFF6", -10}};
    for (const auto &[text, value] : numbers)
        EXPECT_EQ(hexInteger(text), value);
    // A sign, a prefix or an inner blank is an error, as is 100000000, which is 2^32 and needs a
    // 33rd bit.
    for (const char16_t *text : {u"", u" ", u"-1", u"+1", u"0x1F", u"1 F", u"1G", u"100000000",
                                 u"FFFFFFFFF", u"10000000000000000"})
        EXPECT_THROW(hexInteger(text), std::invalid_argument)
            << QString::fromUtf16(text).toStdString();
}

TEST_F(TimeGearDecoder, readsSeriesNumbersAsTheProtocolWritesThem)
{
    const auto read = [this](QStringView text) {
        qint32 value = -1;
        m_timegear.toFeedInt(text, value);
        return value;
    };
    EXPECT_EQ(read(u"1F"), 31);
    decode("$V||||2|14||1.4.10");
    EXPECT_EQ(read(u"10"), 16);
    SkipRecords = true; // it is told once, and what comes after the jump depends on it
    // Versions compare part by part as numbers: 1.10 is later than 1.4.10, so "10" is now ten and
    // no longer sixteen.
    for (const char *version : {"$V||||2|14||1.5.3", "$V||||2|14||1.10"}) {
        decode(version);
        EXPECT_EQ(read(u"10"), 10) << version;
    }
    // 1F is no decimal number, so the value keeps the -1 it had before.
    EXPECT_EQ(read(u"1F"), -1);
}

TEST_F(TimeGearDecoder, keepsItsSettings)
{
    decode("$V|N|1|TST1");
    EXPECT_EQ(SessionRecord.TimeUnitFactor, 10);
    m_timegear.InputFilters[TTimeGear::TenthsOfMilliseconds].checked = false;
    m_timegear.InputFilters[TTimeGear::GroupLines].checked = true;
    m_timegear.MissCountThreshold = 7;
    m_timegear.SaveSettings();

    // A second object gets the saved settings, and its CreateFilters() also sets the units in the
    // shared SessionRecord.
    TTimeGear next;
    next.CreateFilters();
    EXPECT_EQ(SessionRecord.TimeUnitFactor, 1);
    EXPECT_EQ(SessionRecord.Decimals, 3);
    EXPECT_TRUE(next.InputFilters[TTimeGear::GroupLines].checked);
    EXPECT_FALSE(next.InputFilters[TTimeGear::UseAltName].checked);
    EXPECT_EQ(next.MissCountThreshold, 7);
}
