#include "Exports.h"

#include "Dialogs.h"
#include "FileWriting.h"
#include "Job.h"
#include "LapTimesCsv.h"
#include "MainWindow.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PrintJob.h"
#include "Registry.h"
#include "SessionFiles.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QDir>
#include <QListWidget>

namespace {

const QString LineEnd = u"\r\n"_qs;

/// Named after the day of the session, whenever it is saved.
QString lapTimesFile()
{
    const TSessionInfo &session = SessionRecord;
    const DateTime day = session.StartDateTime > 0 ? shownStart(session) : now();
    return LogFolder
        + MakeSafeName(u"%1-%2_%3_%4.csv"_qs.arg(session.EventName, session.RunName,
                                                 session.RunType,
                                                 formatDateTime(u"yyyy-MM-dd"_qs, day)));
}

QString entryLine(const TCompetitorInfo &car)
{
    // The entry of a crew names all its drivers in the place of the home town.
    const bool isCrew = car.HomeTown.contains(u';') && car.LastName.contains(u'/');
    const QString drivers =
        isCrew ? car.HomeTown : u"%1 %2,%3"_qs.arg(car.FirstName, car.LastName, car.HomeTown);
    QStringList fields = {car.Number,
                          GetClassName(car.ClassIndex),
                          drivers.trimmed(),
                          car.TeamName,
                          car.Make,
                          car.Sponsor,
                          QString::number(car.TeamDrivers.size())};
    for (const TTeamDriver &driver : car.TeamDrivers)
        fields += {driver.Name, driver.EntryText2, driver.EntryText3, driver.DriverClassification};
    return fields.join(u'|') + LineEnd;
}

/// By the names of their files: one of all cars, and beside it one for each class.
QMap<QString, QString> entryLists(const QString &file)
{
    const QFileInfo ofAll(file);
    const auto fileOf = [&ofAll](const QString &className) {
        return className.isEmpty()
            ? ofAll.absoluteFilePath()
            : ofAll.absoluteDir().filePath(MakeReportFileName(className) + u".txt"_qs);
    };
    QMap<QString, QString> lists = {{fileOf({}), {}}};
    for (const TClassLeader &group : ClassList)
        lists[fileOf(group.Name)];
    for (const TCompetitorInfo &car : CompetitorList)
        if (!car.Number.isEmpty())
            for (const QString &list : QSet{fileOf({}), fileOf(GetClassName(car.ClassIndex))})
                lists[list] += entryLine(car);
    for (QString &list : lists)
        list += u"Entry List saved at "_qs + dateAndTime() + LineEnd;
    return lists;
}

bool writeOrTell(const QString &file, const QString &text)
{
    const Outcome written = writeTextFile(file, text);
    if (!written)
        dialogs().message(written.reason);
    return bool(written);
}

} // namespace

Exports::Exports(TfrmMain &window) : m_window(window)
{
    MainMenu &menu = window.menu;
    menu.mnuSaveCSV.onClick = [this] { SaveCSV(true); };
    menu.mnuSaveEntryList.onClick = [this] { SaveEntryList(); };
    menu.mnuPrintSetup.onClick = [] { EditPrintMargins(); };
    window.mnuSaveAnnouncements.onClick = [this] { SaveAnnouncements(); };
}

void Exports::SaveCSV(bool asksForFile, std::function<void(const QString &)> written)
{
    const QString file = !asksForFile
        ? sparingRealSession(lapTimesFile())
        : dialogs().saveFile({.title = u"Save CSV"_qs,
                              .filter = u"CSV Files|*.csv|All Files|*.*"_qs,
                              .name = lapTimesFile(),
                              .folder = LogFolder,
                              .extension = u".csv"_qs});
    if (file.isEmpty())
        return;
    runJob(
        this,
        [file, table = lapTimesTable(m_window.menu.mnuBasicCSV.isChecked())] {
            return writeTextFile(file, lapTimesCsv(table));
        },
        [this, file, asksForFile, written](const Outcome &outcome) {
            m_window.addAnnouncement(
                (outcome ? u"CSV Saved %1 @ %2"_qs : u"CSV NOT Saved %1 @ %2"_qs)
                    .arg(file, dateAndTime()));
            if (written)
                written(outcome ? file : QString());
            if (!outcome && asksForFile)
                dialogs().message(outcome.reason);
        });
}

void Exports::SaveEntryList()
{
    const QString file = dialogs().saveFile({.title = u"Open Entry List"_qs,
                                             .filter = u"EntryList|*.txt|All Files|*.*"_qs,
                                             .folder = DataFolder,
                                             .extension = u".txt"_qs});
    if (file.isEmpty())
        return;
    const QMap<QString, QString> lists = entryLists(file);
    for (auto list = lists.begin(); list != lists.end(); ++list)
        if (!writeOrTell(list.key(), list.value()))
            return;
}

void Exports::SaveAnnouncements()
{
    const QString file = dialogs().saveFile({.title = u"Save Announcements"_qs,
                                             .filter = u"Text Files|*.txt|All Files|*.*"_qs,
                                             .folder = LogFolder,
                                             .extension = u".txt"_qs});
    if (file.isEmpty())
        return;
    QString text;
    const QListWidget &list = *m_window.lstAnnouncements;
    for (int row = 0; row < list.count(); ++row)
        text += list.item(row)->text() + LineEnd;
    writeOrTell(file, text);
}
