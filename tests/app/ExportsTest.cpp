#include "Cars.h"
#include "ProgramTest.h"
#include "Registry.h"

#include <QDir>

class ExportsTest : public ProgramTest
{
protected:
    ScriptedDialogs m_dialogs;
};

TEST_F(ExportsTest, theEntryListHasAFileForEachClass)
{
    setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(9, 5))));
    NameClass(1, u"GT/Am"_qs);
    NameClass(2, u"LMP"_qs);
    TCompetitorInfo &single = addCar(u"7"_qs, u"GT/Am"_qs);
    single.FirstName = u"Ann"_qs;
    single.LastName = u"Ash"_qs;
    single.HomeTown = u"Bern; Switzerland"_qs;
    single.TeamName = u"Blue"_qs;
    TCompetitorInfo &crew = addCar(u"8"_qs, u"LMP"_qs);
    crew.LastName = u"Beck/Cole"_qs;
    crew.HomeTown = u" Bo Beck;Cy Cole "_qs;
    crew.TeamDrivers = {{.Name = u"Bo Beck"_qs, .DriverClassification = u"Gold"_qs}};

    m_dialogs.files = {DataFolder + u"all.txt"_qs};
    program().window.menu.mnuSaveEntryList.click();
    const QByteArray first = "7|GT/Am|Ann Ash,Bern; Switzerland|Blue|||0\r\n";
    const QByteArray second = "8|LMP|Bo Beck;Cy Cole||||1|Bo Beck|||Gold\r\n";
    const QByteArray end = "Entry List saved at 2025-06-14 9:05:00\r\n";
    EXPECT_EQ(bytesOf(DataFolder + u"all.txt"_qs), first + second + end);
    EXPECT_EQ(bytesOf(DataFolder + u"GT_Am.txt"_qs), first + end);
    EXPECT_EQ(bytesOf(DataFolder + u"LMP.txt"_qs), second + end);
}

TEST_F(ExportsTest, lapTimesAreNamedAfterTheDayOfTheSession)
{
    SessionRecord.StartDateTime = toDateTime(QDateTime(QDate(2025, 6, 15), QTime(14, 0)));
    setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 16), QTime(9, 5))));
    QString file;
    program().exports.SaveCSV(false, [&file](const QString &name) { file = name; });
    EXPECT_TRUE(waitFor([&file] { return file.endsWith(u"_2025-06-15.csv"); })) << qPrintable(file);
}

TEST_F(ExportsTest, aFileThatCannotBeWrittenIsReported)
{
    TfrmMain &window = program().window;
    for (MenuItem *command :
         {&window.menu.mnuSaveCSV, &window.menu.mnuSaveEntryList, &window.mnuSaveAnnouncements}) {
        m_dialogs.files = {DataFolder + u"no folder/file"_qs};
        command->click();
        EXPECT_TRUE(waitFor([this] { return m_dialogs.asked.last().startsWith(u"Can't write"); }));
    }
}
