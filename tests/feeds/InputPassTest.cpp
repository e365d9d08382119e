#include "AnsiText.h"
#include "FeedTest.h"
#include "FieldReader.h"

namespace {

/// Notes the lines that it gets.
class Listener : public FeedDecoder
{
public:
    void ProcessInput(QByteArrayView line) override { lines += line.trimmed().toByteArray(); }
    QByteArrayList lines;
};

QByteArray timegear(const char *record)
{
    return QByteArray(record).replace('|', '\xA6');
}

} // namespace

TEST(FieldReader, cutsQuotedAndPlainFields)
{
    struct
    {
        QString record;
        QStringList fields;
    } const cases[] = {
        {u"$A,\"12\",,x"_qs, {u"$A"_qs, u"12"_qs, u""_qs, u"x"_qs, u""_qs}},
        {u"\"Halden, Roe & Sons\",3"_qs, {u"Halden, Roe & Sons"_qs, u"3"_qs}},
        {u"\"\",\",\",\"The \"Duke\"\""_qs, {u""_qs, u","_qs, u"The \"Duke\""_qs, u""_qs}},
        {u"\"cut off"_qs, {u"cut off"_qs, u""_qs}},
        {u"\""_qs, {u""_qs, u""_qs}},
        {QString(5000, u'x') + u",3"_qs, {QString(1000, u'x'), u"3"_qs}},
    };
    for (const auto &c : cases) {
        FieldReader reader(c.record, u',');
        for (const QString &field : c.fields)
            EXPECT_EQ(reader.next().toString(), field) << c.record.toStdString();
        EXPECT_TRUE(reader.atEnd());
    }
}

TEST(LineBuffer, givesCompleteLinesOnly)
{
    LineBuffer buffer;
    QByteArray line;
    buffer.append("one\r\ntwo\nthr");
    EXPECT_TRUE(buffer.takeLine(line));
    EXPECT_EQ(line, "one\r\n");
    EXPECT_TRUE(buffer.takeLine(line));
    EXPECT_EQ(line, "two\n");
    EXPECT_FALSE(buffer.takeLine(line));
    EXPECT_EQ(buffer.unread(), 3);
    buffer.append("ee\r\n");
    EXPECT_TRUE(buffer.takeLine(line));
    EXPECT_EQ(line, "three\r\n");
    EXPECT_EQ(buffer.unread(), 0);
}

TEST(LineBuffer, givesTheLinesOfPiecesOfAnySize)
{
    QByteArray feed;
    for (int number = 0; feed.size() < 500'000; ++number)
        feed += QByteArray::number(number) + '\n';
    for (const int size : {1000, 70'000, 200'000}) {
        LineBuffer buffer;
        QByteArray line, taken;
        for (qsizetype at = 0; at < feed.size(); at += size) {
            buffer.append(QByteArrayView(feed).sliced(at).first(qMin(size, feed.size() - at)));
            for (int lines = 0; lines < 9000 && buffer.takeLine(line); ++lines)
                taken += line;
        }
        while (buffer.takeLine(line))
            taken += line;
        EXPECT_TRUE(taken == feed) << size;
    }
}

TEST(LineBuffer, skipsEndlessLines)
{
    const QByteArray part(LineBuffer::LongestLine / 2 + 1, 'x');
    for (const bool inParts : {false, true}) {
        LineBuffer buffer;
        QByteArray line;
        for (int i = 0; i < 5; ++i) {
            buffer.append(part);
            if (inParts) {
                EXPECT_FALSE(buffer.takeLine(line));
                EXPECT_LE(buffer.unread(), LineBuffer::LongestLine);
            }
        }
        buffer.append("end\r\nnext\r\n");
        EXPECT_TRUE(buffer.takeLine(line));
        EXPECT_EQ(line, "next\r\n");
    }
}

TEST(InputPass, givesEveryLineToTheDecoderOfItsFormat)
{
    const QByteArrayList rmonitor = {"$F,50,\"00:30:00\"", "$A\t\"12\"", "$G", "noise$F,1"};
    const QByteArrayList timeGear = {timegear("$H|N|1|TST1|G"), timegear("$L$H|N|1|TST1|G"),
                                     timegear("$V|N|1|TST1|2|14||1.5.4")};
    const QByteArrayList own = {
        "*** Comment - $F,50 is late",
        timegear("$V|N|1|TST1|0|0|Start Log (10.0.0.1:50005) : Velorin"),
        timegear("$V|N|1||0|0|Connected (10.0.0.1:50005) : Velorin"),
        timegear("$V|N|1||0|0|Closed (10.0.0.1:50005) : Velorin"),
        timegear("$V|N|1||0|0|Reset Input Connection (idle) (10.0.0.1:50005) : Velorin"),
        "no record",
        ""};
    Listener first, second;
    InputPass pass(first, second);
    for (const QByteArray &line : rmonitor + timeGear + own + rmonitor)
        InputBuffer.append(line + "\r\n");
    int reactions = 0;
    const auto react = [&](const InputPass::Result &) { return ++reactions != 5; };
    EXPECT_FALSE(pass.run(60000, react));
    EXPECT_EQ(reactions, 5);
    EXPECT_TRUE(pass.run(60000, react));
    EXPECT_EQ(first.lines, rmonitor + rmonitor);
    EXPECT_EQ(second.lines, timeGear);
    EXPECT_EQ(reactions, 18);
}

TEST(InputPass, givesTheUsersTrackToTheDecoderOfItsFormat)
{
    Listener first, second;
    InputPass pass(first, second);
    TrackDefinitionOverride = timegear("$T|mine");
    for (const QByteArray &line : {QByteArray("$T,\"a\""), timegear("$T|b"), QByteArray("$F,1")})
        pass.decode(line);
    EXPECT_EQ(first.lines, QByteArrayList({"$F,1"}));
    EXPECT_EQ(second.lines, QByteArrayList({"$T\xA6mine", "$T\xA6mine"}));
    TrackDefinitionOverride.clear();
}

TEST(InputPass, leavesLinesForTheNextTimeWhenItsTimeIsOver)
{
    Listener first, second;
    InputPass pass(first, second);
    InputBuffer.append("$F,1\r\n$F,2\r\n");
    EXPECT_FALSE(pass.run(0));
    EXPECT_EQ(first.lines.size(), 1);
    while (!pass.run(0)) {
    }
    EXPECT_EQ(first.lines.size(), 2);
}
