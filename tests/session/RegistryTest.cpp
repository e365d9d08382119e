#include "Registry.h"
#include "Colors.h"
#include "Host.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "SettingsFile.h"
#include "StartUp.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

/// Works in a data folder of its own.
class Registry : public testing::Test
{
protected:
    Registry()
    {
        ResetModel();
        DataFolder = m_folder.path() + u'/';
    }
    ~Registry() override
    {
        host() = {};
        DataFolder = m_formerFolder;
        ResetModel();
    }

    static void write(const QString &path, const QByteArray &bytes)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    static void writeData(const QString &name, const QByteArray &bytes)
    {
        write(DataFolder + name, bytes);
    }
    static TCompetitorInfo &add(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number, -1, true)];
    }

private:
    QTemporaryDir m_folder;
    QString m_formerFolder = DataFolder;
};

TCompetitorInfo car(const QString &number, int classIndex = -1, int transponder = -1, int entry = 0)
{
    TCompetitorInfo car;
    car.Number = number;
    car.ClassIndex = classIndex;
    car.TransponderID = transponder;
    car.EntryKey = entry;
    return car;
}

} // namespace

TEST_F(Registry, findsTheLastCarWhoseKeysFit)
{
    CompetitorList = {car(u"7"_qs, 1, 100, 5), car(u"8"_qs), car(u"7"_qs, 2, 200), car(u"7 "_qs),
                      car(u"7"_qs, 1, 300, 6), car(u"a"_qs)};
    struct
    {
        QString number;
        int classKey, transponder, entry;
        std::vector<int> found;
    } const cases[] = {
        {u"7"_qs, -1, -1, -1, {0, 2, 4}}, {u"7"_qs, 1, -1, -1, {0, 4}}, {u"7"_qs, 1, 100, -1, {0}},
        {u"7"_qs, -1, -1, 5, {0, 2}},     {u"7"_qs, 3, -1, -1, {}},     {u"8"_qs, 3, 400, 9, {1}},
        {u"7 "_qs, -1, -1, -1, {3}},      {u"A"_qs, -1, -1, -1, {}},    {u" "_qs, -1, -1, -1, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.number.toStdString() + " " + std::to_string(c.classKey));
        EXPECT_EQ(FindCompetitorsByNumber(c.number, c.classKey, c.transponder, c.entry), c.found);
        EXPECT_EQ(FindOrAddCompetitor(c.number, c.classKey, false, c.transponder, c.entry),
                  c.found.empty() ? -1 : c.found.back());
    }
    EXPECT_EQ(FindOrAddCompetitor(u"  "_qs, -1, true), -1);
    EXPECT_EQ(CompetitorList.size(), 6);
}

TEST_F(Registry, knowsTheCarsAfterEveryChangeOfTheList)
{
    add(u"1"_qs);
    add(u"2"_qs);
    const ArrayOfCompetitors former = CompetitorList;
    CompetitorList = {car(u"2"_qs), car(u"3"_qs)}; // as many as before
    EXPECT_EQ(FindOrAddCompetitor(u"1"_qs), -1);
    EXPECT_EQ(FindOrAddCompetitor(u"2"_qs), 0);
    EXPECT_EQ(FindOrAddCompetitor(u"3"_qs), 1);

    CompetitorList = former;
    EXPECT_EQ(FindOrAddCompetitor(u"2"_qs), 1);
    CompetitorList.remove(0);
    CompetitorList.append(car(u"4"_qs));
    EXPECT_EQ(FindOrAddCompetitor(u"2"_qs), 0);
    EXPECT_EQ(FindOrAddCompetitor(u"4"_qs), 1);

    CompetitorList[0].Number = u"5"_qs;
    CompetitorNumbersChanged();
    EXPECT_EQ(FindOrAddCompetitor(u"2"_qs), -1);
    EXPECT_EQ(FindOrAddCompetitor(u"5"_qs), 0);

    ClearCompetitors();
    EXPECT_EQ(FindOrAddCompetitor(u"5"_qs), -1);
}

TEST_F(Registry, takesNoMoreCarsThanTheLimit)
{
    const TCompetitorInfo *first = &add(u"0"_qs);
    for (int number = 1; number < Limits::Cars; ++number)
        ASSERT_EQ(FindOrAddCompetitor(QString::number(number), -1, true), number);
    EXPECT_EQ(first, &CompetitorList[0]) << "cars must not move";
    EXPECT_EQ(FindOrAddCompetitor(u"one more"_qs, -1, true), -1);
    EXPECT_EQ(FindOrAddCompetitor(u"899"_qs, -1, true), 899);
}

TEST_F(Registry, givesANewCarItsSettings)
{
    writeData(u"CarColors.ini"_qs,
              "[default]\nPenColor=5\n[7]\nCarColor=11\nSelected=1\nGraphSize=3\n");
    writeData(u"CarColorsR.ini"_qs, "[7]\nCarColor=12\nPenColor=13\n");
    writeData(u"FuelEconomy.ini"_qs,
              "[FuelEconomy]\nPaceLaps=4\nGreen=3.5\nCapacity=20\n[Car_7]\nGreen=4.5\n");
    writeData(u"PracticeTimes.ini"_qs, "[7]\nPracticeTime=83456\n");
    writeData(u"CurrentPoints.Txt"_qs,
              "[CurrentPoints]\n7=70\nJo Doe=71\n[GTD]\nJo Doe=72\nA. Driver=73\n");
    DefaultCarColor = 99;

    TCompetitorInfo &known = add(u"7"_qs);
    EXPECT_EQ(known.CarColor, 11);
    EXPECT_EQ(known.PenColor, 0);
    EXPECT_TRUE(known.Selected);
    EXPECT_EQ(known.GraphSize, 3);
    EXPECT_EQ(known.GraphWidth, -1);
    EXPECT_EQ(SessionRecord.PaceLaps, 4);
    EXPECT_EQ(known.GreenFuelEconomy, 4.5);
    EXPECT_EQ(known.YellowFuelEconomy, 7);
    EXPECT_EQ(known.FuelCapacity, 20);
    EXPECT_EQ(known.PrevBestTime, 83456);
    EXPECT_EQ(known.Points, 70);

    const TCompetitorInfo &unknown = add(u"8"_qs);
    EXPECT_EQ(unknown.CarColor, 99);
    EXPECT_EQ(unknown.PenColor, 5);
    EXPECT_EQ(unknown.GreenFuelEconomy, 3.5);

    const TCompetitorInfo &paceCar = add(u"PPS"_qs);
    EXPECT_EQ(paceCar.CarColor, 0);
    EXPECT_EQ(paceCar.FuelCapacity, 0);

    // What became known of the car since counts when its settings are read again.
    SessionRecord.SessionCode = u"R01"_qs;
    SessionRecord.RunType = u"R"_qs;
    known.ClassIndex = FindOrAddClass(u"GTD"_qs, true);
    known.FirstName = u"Jo"_qs;
    known.LastName = u" Doe"_qs;
    const auto reload = [] { FindOrAddCompetitor(u"7"_qs, -1, false, -1, -1, true); };
    reload();
    EXPECT_EQ(known.CarColor, 12);
    EXPECT_EQ(known.PenColor, 13);
    EXPECT_EQ(known.Points, 71) << "a single class has no section of its own";
    FindOrAddClass(u"LMP2"_qs, true);
    reload();
    EXPECT_EQ(known.Points, 72);
    known.Driver = u"A. Driver"_qs;
    reload();
    EXPECT_EQ(known.Points, 73);
}

TEST_F(Registry, keepsCarColorsForTheNextSession)
{
    writeData(u"CarColors.ini"_qs, "[7]\nbitmap=seven.png\nGraphColor=1\n[8]\nCarColor=5\n");
    TCompetitorInfo &seven = add(u"7"_qs);
    seven.CarColor = 21;
    seven.PenColor = 22;
    seven.Selected = true;
    seven.GraphColor = -1;
    seven.GraphWidth = 2;
    SaveCarColors(seven);
    TCompetitorInfo &eight = add(u"8"_qs);
    eight.CarColor = DefaultCarColor;
    SaveCarColors(eight);

    const SettingsFile file(DataFolder + u"CarColors.ini"_qs);
    EXPECT_EQ(file.keys(u"7"_qs),
              QStringList({u"bitmap"_qs, u"CarColor"_qs, u"PenColor"_qs, u"Selected"_qs,
                           u"GraphWidth"_qs}));
    EXPECT_FALSE(file.hasSection(u"8"_qs));

    ClearCompetitors();
    TCompetitorInfo &again = add(u"7"_qs);
    EXPECT_EQ(again.CarColor, 21);
    EXPECT_EQ(again.PenColor, 22);
    EXPECT_TRUE(again.Selected);
    EXPECT_EQ(again.GraphWidth, 2);

    // They go where they are read from.
    writeData(u"CarColorsP.ini"_qs, "");
    SessionRecord.SessionCode = u"P01"_qs;
    SessionRecord.RunType = u"P"_qs;
    again.CarColor = 31;
    SaveCarColors(again);
    FindOrAddCompetitor(u"7"_qs, -1, false, -1, -1, true);
    EXPECT_EQ(again.CarColor, 31);
    SessionRecord.RunType = u"/../CarColorsP"_qs;
    FindOrAddCompetitor(u"7"_qs, -1, false, -1, -1, true);
    EXPECT_EQ(again.CarColor, 21) << "a run type is no path";
}

TEST_F(Registry, takesTheFirstPictureThatIsThere)
{
    const QString folder = QCoreApplication::applicationDirPath() + u"/CarNumbers/"_qs;
    ASSERT_TRUE(QDir().mkpath(folder));
    const QByteArray png = "\x89PNG\r\n\x1a\n";
    const std::pair<QString, QByteArray> pictures[] = {{u"test1.png"_qs, png},
                                                       {u"test1.bmp"_qs, "BM"},
                                                       {u"test2.jpg"_qs, "no picture"},
                                                       {u"test_3.png"_qs, png}};
    for (const auto &[name, bytes] : pictures)
        write(folder + name, bytes);
    writeData(u"own.png"_qs, png);
    QStringList messages;
    host().message = [&](const QString &text) { messages.append(text); };

    const auto picture = [](const QString &number) {
        const PictureRef found = add(number).Picture;
        return found ? QFileInfo(found->file).fileName() : QString();
    };
    EXPECT_EQ(picture(u"test1"_qs), u"test1.png"_qs);
    EXPECT_EQ(picture(u"test2"_qs), QString());
    EXPECT_EQ(picture(u"test/3"_qs), u"test_3.png"_qs);
    EXPECT_TRUE(messages.isEmpty());

    ClearCompetitors();
    writeData(u"CarColors.ini"_qs,
              "[test1]\nCarColor=1\n[test2]\nCarColor=1\n[test/3]\nbitmap=" + DataFolder.toUtf8()
                  + "own.png\n");
    EXPECT_EQ(picture(u"test1"_qs), u"test1.bmp"_qs);
    EXPECT_EQ(picture(u"test2"_qs), QString());
    EXPECT_EQ(picture(u"test/3"_qs), u"own.png"_qs);
    EXPECT_EQ(messages, QStringList(u"Could not load "_qs + folder + u"test2.jpg"_qs));

    for (const auto &[name, bytes] : pictures)
        QFile::remove(folder + name);
    QDir().rmdir(folder); // unless it holds more
}

TEST_F(Registry, knowsTheColorsOfClasses)
{
    writeData(u"ClassColors.ini"_qs,
              "[ClassColors]\nLMP2=77\nBlack=0\n[MinimumDriveTimes]\nLMP2=10\n"
              "[MaximumDriveTimes]\nBlack=20\n");
    writeData(u"ClassMenus.ini"_qs, "[LSP Threshold]\nLMP2=12\n");
    struct
    {
        QString name;
        Color color;
    } const cases[] = {{u" GTD "_qs, 8454016}, {u"gtd"_qs, 8454016}, {u"LMP2"_qs, 77},
                       {u"Black"_qs, Black},   {u"other"_qs, White}, {u" "_qs, White}};
    for (const auto &c : cases)
        EXPECT_EQ(GetClassColor(c.name), c.color) << c.name.toStdString();
    ASSERT_EQ(ClassList.size(), 4);
    EXPECT_EQ(ClassList[0].Name, u"GTD"_qs);
    EXPECT_EQ(ClassList[1].LSPThreshold, 12);
    EXPECT_EQ(ClassList[1].MinimumDriveTime, 10);
    EXPECT_EQ(ClassList[2].MaximumDriveTime, 20);

    writeData(u"ClassColors.ini"_qs, "[ClassColors]\nBlack=8\nLMP2=9\n");
    EXPECT_EQ(GetClassColor(u"Black"_qs), 8);
    EXPECT_EQ(GetClassColor(u"LMP2"_qs), 77) << "known colours stay";

    SetClassColor(u"other"_qs, 55);
    SetClassColor(u"other"_qs, 66);
    ClearCompetitors();
    EXPECT_EQ(GetClassColor(u"other"_qs), 66);
    EXPECT_EQ(GetClassColor(u"LMP2"_qs), 9);
}

TEST_F(Registry, findsSectionsAndTimeLines)
{
    TrackRecord.Sections.resize(3);
    TrackRecord.Sections[0].Name = u"S1"_qs;
    TrackRecord.Sections[0].Alias = u"s2"_qs;
    TrackRecord.Sections[1].Name = u"S2"_qs;
    TrackRecord.Sections[1].Alias = u"Hairpin"_qs;
    EXPECT_EQ(GetSectionIndex(u"s2"_qs), 1) << "names come first, in any case";
    EXPECT_EQ(GetSectionIndexByAlias(u"s2"_qs), 0);
    EXPECT_EQ(GetSectionIndex(u"Hairpin"_qs), 1);
    EXPECT_EQ(GetSectionIndex(u"hairpin"_qs), -1);
    EXPECT_EQ(GetSectionIndex(QString()), -1);

    EXPECT_EQ(FindOrAddTimeLine(u"SF"_qs, false), -1);
    EXPECT_EQ(FindOrAddTimeLine(u"SF"_qs, true), 0);
    EXPECT_EQ(FindOrAddTimeLine(u"sf"_qs, true), 1);
    EXPECT_EQ(FindOrAddTimeLine(u"SF"_qs, true), 0);
    EXPECT_EQ(TrackRecord.TimeLines[0].Distance, -1);
    TrackRecord.TimeLines.resize(Limits::TimeLines);
    EXPECT_EQ(FindOrAddTimeLine(u"PI"_qs, true), -1);
}
