/*
 * Writes and reads records whose layout is declared by macros. A record begins with a 4-byte
 * header that settles how lengths, counts and texts are stored; readPart() takes several forms,
 * while writePart() makes the one in SampleBytes. Records are compared by writing them again with
 * written(), so the tests rest on the writer, which is itself checked against fixed bytes.
 */
#include "RecordStream.h"

#include <QBuffer>

#include <gtest/gtest.h>

namespace {

// FIELD declares a member, RESERVED takes up room in the stream without a named one. The order of
// the entries is the order of the bytes, so moving one changes the layout.
#define STOP_FIELDS(FIELD, RESERVED)                                                               \
    FIELD(qint32, Lap)                                                                             \
    RESERVED(Bytes<2>)                                                                             \
    FIELD(LaterText, Comment)                                                                      \
    FIELD(PooledText, Driver)                                                                      \
    FIELD(bool, Fuelled)                                                                           \
    FIELD(DynArray<qint32>, Tires)
DECLARE_RECORD(Stop, STOP_FIELDS)

#define CAR_FIELDS(FIELD, RESERVED)                                                                \
    FIELD(QString, Number)                                                                         \
    RESERVED(QString)                                                                              \
    FIELD(char16_t, Mark)                                                                          \
    FIELD(double, Speed)                                                                           \
    FIELD(DynArray<Stop>, Stops)
DECLARE_RECORD(Car, CAR_FIELDS)

Car sampleCar()
{
    Car car;
    car.Number = "abc";
    car.Mark = u'+';
    car.Speed = 1;
    Stop &stop = car.Stops.append();
    stop.Lap = -2;
    stop.Driver = QStringLiteral("é");
    stop.Fuelled = true;
    stop.Tires = {7, 8};
    return car;
}

// Numbers have their lowest byte first, so -2 is feffffff. A text's length counts UTF-16 units, 3
// for the six bytes of abc, and a list has an 8-byte count. The nested Stop has no header of its
// own.
const char *const SampleBytes = "02090100" // header
                                "03000000 610062006300" // Number
                                "00000000" // the reserved text
                                "2b00 000000000000f03f" // Mark, Speed
                                "0100000000000000" // one stop
                                "feffffff 0000 00000000" // Lap, reserved, Comment
                                "01000000 e900 01" // Driver, Fuelled
                                "0200000000000000 07000000 08000000"; // Tires

bool readHex(const char *hex, Car &car)
{
    // fromHex() skips what is no hex digit, so spaces may group the bytes.
    QByteArray bytes = QByteArray::fromHex(hex);
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    return readPart(buffer, car);
}

/// The record as a stream has it, for comparing.
std::string written(const Car &car)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    EXPECT_TRUE(writePart(buffer, car));
    // encodedSize() leaves out the 4 bytes of the header.
    EXPECT_EQ(buffer.size(), 4 + encodedSize(car));
    return buffer.data().toHex().toStdString();
}

TEST(RecordStream, writesEveryKindOfField)
{
    EXPECT_EQ(written(sampleCar()), QByteArray::fromHex(SampleBytes).toHex().toStdString());
}

TEST(RecordStream, readsEveryFormOfLengthsAndTexts)
{
    // All four hold the sample car. In UTF-8 a length counts bytes, so é has length 2 instead of
    // 1.
    const char *const streams[] = {
        SampleBytes,
        // UTF-8
        "020b0100 03000000 616263 00000000 2b00 000000000000f03f 0100000000000000 feffffff 0000 "
        "00000000"
        "02000000 c3a9 01 0200000000000000 07000000 08000000",
        // lengths and counts of 2 bytes
        "020d0100 0300 610062006300 0000 2b00 000000000000f03f 0100 feffffff 0000 00000000"
        "0100 e900 01"
        "0200 07000000 08000000",
        // counts of 4 bytes
        "01190100 03000000 610062006300 00000000 2b00 000000000000f03f 01000000 feffffff 0000 "
        "00000000"
        "01000000 e900 01 02000000 07000000 08000000",
    };
    for (const char *stream : streams) {
        Car car;
        EXPECT_TRUE(readHex(stream, car)) << stream;
        // Whatever form was read, writing gives the form of SampleBytes again.
        EXPECT_EQ(written(car), written(sampleCar())) << stream;
    }
}

TEST(RecordStream, refusesDamagedBytesAndKeepsTheValue)
{
    // Apart from the first, each is an otherwise empty car with one thing spoiled. The length
    // 00010000 claims 256 characters, and the count 0100000001000000 is 2^32 + 1, which would pass
    // as 1 if it were cut to 32 bits.
    const char *const streams[] = {
        "",
        "02090200 00000000 00000000 0000 0000000000000000 0000000000000000", // another version
        "01090100 00000000 00000000 0000 0000000000000000 0000000000000000", // another format
        "02090100 00000000 00000000 0000 0000000000000000 00000000000000", // a byte is missing
        "02090100 ffffffff 00000000 0000 0000000000000000 0000000000000000", // negative length
        "02090100 00010000 00000000 0000 0000000000000000 0000000000000000", // length behind the
                                                                             // end
        "02090100 00000000 00000000 0000 0000000000000000 ffffffffffffffff", // negative count
        "02090100 00000000 00000000 0000 0000000000000000 0100000001000000", // more than 32 bits
        "020b0100 01000000 ff 00000000 0000 0000000000000000 0000000000000000", // no UTF-8
    };
    for (const char *stream : streams) {
        // Filled beforehand, so that a reader which assigns fields before it meets the damage is
        // found out.
        Car car = sampleCar();
        EXPECT_FALSE(readHex(stream, car)) << stream;
        EXPECT_EQ(written(car), written(sampleCar())) << stream;
    }
}

TEST(RecordStream, carriesTextsLargerThanABlock)
{
    Car car;
    // Takes 200,002 bytes in UTF-16. The second record behind it shows that reading the first ends
    // exactly at its last byte.
    car.Number = QString(100'001, 'x');
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    ASSERT_TRUE(writePart(buffer, car) && writePart(buffer, sampleCar()));
    buffer.seek(0);
    Car first, second;
    ASSERT_TRUE(readPart(buffer, first) && readPart(buffer, second));
    EXPECT_EQ(first.Number, car.Number);
    EXPECT_EQ(written(second), written(sampleCar()));
    EXPECT_TRUE(buffer.atEnd());
}

} // namespace
