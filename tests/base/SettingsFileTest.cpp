/*
 * Checks an editor for INI text that changes single entries and keeps the other lines as they
 * stand. Lookups ignore the case of sections and keys. Changes stay in memory until update(),
 * which tells whether the file was written; with SettingsFile::Direct a change goes to disk at
 * once. The fixture gives each test a fresh folder, where no settings file exists until the test
 * writes one.
 */
#include "SettingsFile.h"
#include "Numbers.h"
#include "Printing.h"

#include <QFile>
#include <QStringConverter>
#include <QTemporaryDir>

#include <gtest/gtest.h>

class SettingsFileTest : public testing::Test
{
protected:
    void write(const QByteArray &bytes) const
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    std::string written() const
    {
        QFile file(path);
        // The text tells a missing file from an empty one.
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : "no file";
    }

    QTemporaryDir folder;
    QString path = folder.filePath("settings.ini");
};

TEST_F(SettingsFileTest, leavesEverythingElseAsItStands)
{
    write("; my settings\r\n\r\n[Colors]\r\nTitle=255\r\nlost line\r\nFuture=x=y\r\n\r\n"
          "; of the map\r\n[TrackMap]\r\nPitColor=1\r\n");
    SettingsFile settings(path);
    EXPECT_EQ(settings.text("COLORS", "future"), "x=y");
    settings.setInteger("colors", "TITLE", -16777201);
    settings.setBoolean("Colors", "Shaded", true);
    settings.setText("F7", "Logo", "  a b  ");
    settings.deleteKey("trackmap", "pitcolor");
    EXPECT_EQ(settings.text("F7", "logo"), "a b");
    EXPECT_TRUE(settings.update());
    // Title keeps its spelling though it was set as TITLE. Shaded goes behind the last entry of
    // its section, before the blank line, and [TrackMap] stays even without keys.
    EXPECT_EQ(written(),
              "; my settings\r\n\r\n[Colors]\r\nTitle=-16777201\r\nlost line\r\n"
              "Future=x=y\r\nShaded=1\r\n\r\n; of the map\r\n[TrackMap]\r\n\r\n[F7]\r\n"
              "Logo=a b\r\n");
    settings.eraseSection("COLORS");
    EXPECT_TRUE(settings.update());
    // The comment above [TrackMap] survives, although it stood among the lines that follow
    // [Colors].
    EXPECT_EQ(written(),
              "; my settings\r\n\r\n; of the map\r\n[TrackMap]\r\n\r\n[F7]\r\nLogo=a b\r\n");
}

TEST_F(SettingsFileTest, findsWhatWasWrittenUnderAnyName)
{
    // These names hold what has a meaning in the format itself: brackets, equals signs,
    // semicolons, line breaks, outer spaces or nothing at all.
    const QStringList names{"GT-3 Pro/Am & $", "a=b",    "[x]",  "]",       "",   ";c",
                            "two\r\nlines=1",  "[F7]\n", "a]=b", "[Colors", "\r", " 12 ",
                            "\u00C3\u00AB"}; // the last one's bytes are those of another letter
    SettingsFile settings(path);
    settings.setText("Colors", "Title", "kept");
    for (const QString &name : names) {
        settings.setText(name, "key", "of " + name);
        // Written as it is, this value would open a second [Colors] with another Title, so its
        // line breaks have to become spaces.
        settings.setText("Keys", name, name + "]\n[Colors]\nTitle=lost");
    }
    ASSERT_TRUE(settings.update());

    const SettingsFile again(path);
    EXPECT_EQ(again.sections(), settings.sections());
    EXPECT_EQ(again.keys("Keys"), settings.keys("Keys"));
    EXPECT_EQ(again.text("Colors", "Title"), "kept");
    for (const QString &name : names) {
        EXPECT_TRUE(again.hasKey(name, "key")) << name.toStdString();
        EXPECT_EQ(again.text("Keys", name), settings.text("Keys", name));
        EXPECT_TRUE(again.text("Keys", name).endsWith("] [Colors] Title=lost"));
    }
}

TEST_F(SettingsFileTest, readsValuesOfEveryKind)
{
    // Hex is taken for integers but not for fractions. $FF00000F fills 32 bits and is read as
    // signed: 4278190095 - 4294967296 = -16777201. The plain 4294967296 doesn't fit into 32 bits,
    // so the integer falls back to 7.
    const struct
    {
        const char *stored;
        int integer; // 7 is the default
        double number;
    } cases[] = {
        {"12", 12, 12},    {"-5", -5, -5},    {"0", 0, 0},
        {"$1F", 31, 7},    {"0x1f", 31, 7},   {"$FF00000F", -16777201, 7},
        {"18.5", 7, 18.5}, {"18,5", 7, 18.5}, {"", 7, 7},
        {"true", 7, 7},    {"12 mph", 7, 7},  {"4294967296", 7, 4294967296.0},
    };
    setDecimalSeparator(u',');
    for (const auto &one : cases) {
        write(QByteArray("[A]\nkey = ") + one.stored);
        const SettingsFile settings(path);
        EXPECT_EQ(settings.integer("A", "key", 7), one.integer) << one.stored;
        EXPECT_EQ(settings.boolean("A", "key", true), one.integer != 0) << one.stored;
        EXPECT_EQ(settings.number("A", "key", 7), one.number) << one.stored;
    }
    SettingsFile settings(path);
    // Written under the comma and read under the point, so the file must not depend on the
    // separator. No digit may be lost either, as the sum isn't exactly 0.3.
    settings.setNumber("A", "fuel", 0.1 + 0.2);
    setDecimalSeparator(u'.');
    EXPECT_EQ(settings.number("A", "fuel"), 0.1 + 0.2);
    EXPECT_EQ(settings.integer("A", "missing", 3), 3);
}

TEST_F(SettingsFileTest, writesTheEncodingThatItRead)
{
    // In Windows-1252 FC is ü and 80 is the euro sign; as UTF-8 these bytes would be invalid.
    write("[Drivers]\r\n1=M\xFCller \x80\r\n");
    SettingsFile settings(path);
    EXPECT_EQ(settings.text("Drivers", "1"), QString::fromUtf8("Müller €"));
    settings.setText("Drivers", "2", QString::fromUtf8("Hülkenberg"));
    ASSERT_TRUE(settings.update());
    EXPECT_EQ(written(), "[Drivers]\r\n1=M\xFCller \x80\r\n2=H\xFClkenberg\r\n");

    // Windows-1252 has no Ś or ą, so the whole file changes to UTF-8 with a byte order mark.
    const QString polish = QString::fromUtf8("Świątek");
    settings.setText("Drivers", "3", polish);
    ASSERT_TRUE(settings.update());
    EXPECT_TRUE(written().starts_with("\xEF\xBB\xBF[Drivers]"));
    EXPECT_EQ(SettingsFile(path).text("Drivers", "3"), polish);

    write("[Drivers]\r\nZo\xC3\xAB=4"); // as editors write it today
    SettingsFile plain(path);
    EXPECT_EQ(plain.integer("Drivers", QString::fromUtf8("Zoë")), 4);
    plain.setInteger("Drivers", "5", 5);
    ASSERT_TRUE(plain.update());
    EXPECT_TRUE(written().starts_with("\xEF\xBB\xBF[Drivers]"));
    // E9 begins a sequence of three bytes in UTF-8, but the file ends there, so it has to be read
    // as a single-byte é.
    write("[Drivers]\r\n6=Andr\xE9");
    EXPECT_EQ(SettingsFile(path).text("Drivers", "6"), QString::fromUtf8("André"));

    QStringEncoder wide(QStringConverter::Utf16BE, QStringConverter::Flag::WriteBom);
    write(wide("[A]\nk=" + polish));
    SettingsFile unicode(path);
    EXPECT_EQ(unicode.text("A", "k"), polish);
    unicode.setText("A", "k", "1");
    ASSERT_TRUE(unicode.update());
    // Without the reset the encoder would go on in mid-stream and leave out the byte order mark.
    wide.resetState();
    EXPECT_EQ(written(), QByteArray(wide(QString("[A]\r\nk=1\r\n"))).toStdString());
}

TEST_F(SettingsFileTest, directFileWritesAtOnceAndKeepsWhatOthersWrote)
{
    SettingsFile direct(path, SettingsFile::Direct);
    SettingsFile other(path);
    other.setInteger("frmMain", "Top", 5);
    EXPECT_EQ(written(), "no file");
    ASSERT_TRUE(other.update());
    // This object was opened before the other one wrote, so it must take in what the file holds
    // now, or [frmMain] would be lost.
    direct.setInteger("frmDockHost", "Top", 7);
    EXPECT_EQ(SettingsFile(path).integer("frmDockHost", "Top"), 7);
    EXPECT_EQ(SettingsFile(path).integer("frmMain", "Top"), 5);
}

TEST_F(SettingsFileTest, tellsWhenNothingWasWritten)
{
    SettingsFile homeless(folder.filePath("missing/settings.ini"));
    homeless.setText("A", "b", "c");
    EXPECT_FALSE(homeless.update());
    // The path is that of a folder, which can't be opened as a file.
    SettingsFile unreadable(folder.path());
    unreadable.setText("A", "b", "c");
    EXPECT_FALSE(unreadable.update());
}
