/*
 * Checks the byte stream in which the global session records are saved and read back. Filler puts
 * values into the records, snapshot() writes them into a byte array and readSnapshot() reads such
 * an array into the model again. A whole stream has to give the same bytes when saved anew; cut,
 * altered and endless ones have to be refused. The tests share the model, so they reset it before
 * they fill or measure it.
 */
#include "Snapshot.h"
#include "Compression.h"
#include "Model.h"
#include "Printing.h"
#include "RecordStream.h"
#include "Registry.h"

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

/// Gives every field of a record a value of its own and every array two elements.
struct Filler
{
    int next = 1;

    // Chooses by the kind of type and calls itself for the fields of records and the elements of
    // arrays. The bool branch has to come before the arithmetic one, as bool is arithmetic too.
    // Whatever fits no branch is taken for an array, so a new kind of field without resize()
    // doesn't compile.
    template <class T>
    void fill(T &value)
    {
        if constexpr (std::is_same_v<T, bool>)
            value = true;
        else if constexpr (std::is_arithmetic_v<T>)
            value = T(next++);
        else if constexpr (std::is_convertible_v<const T &, const QString &>)
            value = QString("text %1").arg(next++);
        else if constexpr (std::is_same_v<T, QVariant>)
            value = next++;
        else if constexpr (std::is_same_v<T, PictureRef>)
            value = std::make_shared<Picture>();
        else if constexpr (Record<T>)
            T::visit(
                value, [this](auto &field) { fill(field); }, [](auto) {});
        else {
            value.resize(2);
            for (auto &element : value)
                fill(element);
        }
    }
};

// One Filler serves all four, so its numbers run on from record to record.
void fillSession()
{
    ResetModel();
    Filler filler;
    filler.fill(TrackRecord);
    filler.fill(SessionRecord);
    filler.fill(CompetitorList);
    filler.fill(FlagPeriods);
}

QByteArray snapshot()
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    EXPECT_TRUE(SaveSessionSnapshot(buffer));
    return buffer.data();
}

bool readSnapshot(QByteArray bytes)
{
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    return ReadSessionSnapshot(buffer);
}

/// Goes on with the same byte forever.
class EndlessDevice : public QIODevice
{
public:
    EndlessDevice(const QByteArray &begin, char rest) : m_begin(begin), m_rest(rest)
    {
        open(ReadOnly);
    }
    bool isSequential() const override { return true; }
    // Counts the bytes handed out over all reads and so is also the place in the stream.
    qint64 given = 0;

protected:
    qint64 readData(char *data, qint64 size) override
    {
        for (qint64 i = 0; i < size; ++i, ++given)
            data[i] = given < m_begin.size() ? m_begin[given] : m_rest;
        return size;
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    QByteArray m_begin;
    char m_rest;
};

TEST(Snapshot, recordsHaveTheirWidthInTheStream)
{
    EXPECT_EQ(encodedSize(TTrackData{}), 167);
    EXPECT_EQ(encodedSize(TSessionInfo{}), 971);
    EXPECT_EQ(encodedSize(TCompetitorInfo{}), 5930);
    EXPECT_EQ(encodedSize(TLapTimes{}), 261);
    EXPECT_EQ(encodedSize(TSectionTimes{}), 113);
    EXPECT_EQ(encodedSize(TCrossingInfo{}), 97);
    EXPECT_EQ(encodedSize(TStint{}), 112);
    EXPECT_EQ(encodedSize(TSectionData{}), 81);
    EXPECT_EQ(encodedSize(TTimeLine{}), 78);
    EXPECT_EQ(encodedSize(TFlagInfo{}), 76);
    EXPECT_EQ(encodedSize(TTeamDriver{}), 60);
    EXPECT_EQ(encodedSize(TTelemetryData{}), 558);

    ResetModel();
    const QByteArray empty = snapshot();
    // 167 for the track, 971 for the session, twice 12 for the empty cars and flag periods, and 8
    // more make 1170.
    EXPECT_EQ(empty.size(), 1170);
    const QByteArray nothing = QByteArray::fromHex("020901000000000000000000");
    EXPECT_TRUE(empty.endsWith(nothing + nothing));
    ResetSessionInfo();
    // 78 bytes more than before, the width of one TTimeLine.
    EXPECT_EQ(snapshot().size(), 1248);
    ResetModel();
}

TEST(Snapshot, restoresEveryFieldOfTheSession)
{
    fillSession();
    const QByteArray saved = snapshot();
    EXPECT_EQ(SessionRecord.ValuePairs.size(), 2) << "saving changes nothing";
    const QString line = CompetitorList[1].LapList[1].Crossings[1].TimeLine;

    ResetModel();
    ASSERT_TRUE(readSnapshot(saved));
    // Equal bytes prove only what the stream carries. The picture and the value pairs that Filler
    // had set are not in it, so they are looked at on their own below.
    EXPECT_TRUE(snapshot() == saved);
    EXPECT_EQ(CompetitorList[1].LapList[1].Crossings[1].TimeLine.text(), line);
    EXPECT_EQ(CompetitorList[0].Picture, nullptr);
    EXPECT_TRUE(SessionRecord.ValuePairs.isEmpty());

    const TCompetitorInfo *first = &CompetitorList[0];
    CompetitorList.append();
    EXPECT_EQ(&CompetitorList[0], first) << "room for more cars is kept";
    ResetModel();
}

TEST(Snapshot, changesNothingWhenAStreamIsDamaged)
{
    fillSession();
    const QByteArray other = snapshot();
    ResetModel();
    TrackRecord.TrackName = "live";
    const QByteArray live = snapshot();

    for (qsizetype length = 0; length < other.size(); length += 997)
        EXPECT_FALSE(readSnapshot(other.first(length))) << length;
    QByteArray header = live;
    header[live.size() - 12] = 3; // of the flag periods
    EXPECT_FALSE(readSnapshot(header));
    // The 8 bytes before the last 12 begin with the number of cars, lowest byte first; this makes
    // it 2,147,483,647 with no cars following.
    QByteArray cars = live;
    cars.replace(live.size() - 20, 8, QByteArray::fromHex("ffffff7f00000000"));
    EXPECT_FALSE(readSnapshot(cars));
    EXPECT_TRUE(snapshot() == live);
    ResetModel();
}

TEST(Snapshot, refusesAnEndlessStreamAtOnce)
{
    ResetModel();
    const QByteArray empty = snapshot();
    // The number of cars becomes 900. At 5930 bytes each, 5,337,000 bytes can pass as cars before
    // the stream proves wrong, which the limit below leaves room for.
    const QByteArray withCars = empty.chopped(20) + QByteArray::fromHex("8403000000000000");
    for (const QByteArray &begin : {QByteArray(), empty.first(4), empty.first(200), withCars}) {
        for (const char rest : {'\0', '\1', '\xFF'}) {
            EndlessDevice device(begin, rest);
            EXPECT_FALSE(ReadSessionSnapshot(device));
            EXPECT_LT(device.given, 6'000'000); // 900 empty cars
        }
    }
}

TEST(Snapshot, fileIsReadWhileItInflates)
{
    fillSession();
    const QByteArray saved = snapshot();
    DeflatingDevice stream;
    // The argument is worked out first, so the whole snapshot has gone into the stream before
    // finish() is called.
    stream.finish(SaveSessionSnapshot(stream));
    QTemporaryDir folder;
    const QString path = folder.filePath("session.bin");
    ASSERT_TRUE(writeSnapshotFile(path, stream));
    EXPECT_FALSE(
        writeSnapshotFile(folder.filePath("missing/session.bin"), stream).reason.isEmpty());

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QByteArray bytes = file.readAll();
    for (const bool whole : {true, false}) {
        ResetModel();
        QBuffer source(&bytes);
        source.open(QIODevice::ReadOnly);
        InflatingDevice inflated(source);
        EXPECT_EQ(ReadSessionSnapshot(inflated), whole);
        EXPECT_EQ(snapshot() == saved, whole);
        source.close();
        // Spoils the last byte for the second pass. The bytes before it are unchanged, yet the
        // read has to fail and leave the model as it was reset.
        bytes.back() ^= 1; // the checksum
    }
    ResetModel();
}

} // namespace
