/*
 * Gathers the results grid and the laps of the exported cars into sheets and hands them to a job
 * that writes the workbook. An export starts from the button, from ticking the live box or, while
 * that is ticked, from a new result of an exported car: onChange notes the news in NewData and
 * arms tmrLive, which leads to exportNow. One job runs at a time; m_isWriting is set before it
 * starts and cleared with its outcome, and an export wanted meanwhile is put off by the timer.
 */
#include "ExcelInterface.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "Guarded.h"
#include "Host.h"
#include "Job.h"
#include "LapTimesCsv.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Registry.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Workbook.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

/// In the live order; null when ours is the last of its class.
const TCompetitorInfo *carBehindOurs()
{
    const ArrayOfCompetitors &cars = CompetitorList;
    bool isBehind = false;
    for (int place = 1; place < LiveOrder.size(); ++place) {
        const int index = LiveOrder[place].Index;
        if (!cars.has(index))
            continue;
        // isBehind turns true only once our car has been passed, so cars[TeamCarIndex] is read
        // only after has() has confirmed that index. With 12, ours, 33 of another class and 8 of
        // our class in the order, 33 is passed over and 8 is returned.
        if (isBehind && cars[index].ClassIndex == cars[TeamCarIndex].ClassIndex)
            return &cars[index];
        isBehind |= index == TeamCarIndex;
    }
    return nullptr;
}

} // namespace

TfrmExcelInterface::TfrmExcelInterface()
    : Form(u"frmExcelInterface"_qs),
      edtFile(new QLineEdit),
      ckGapAhead(add(u"ckGapAhead"_qs, new QCheckBox(u"Also the car behind ours in class"_qs))),
      ckLive(new QCheckBox(u"Live: write the file anew when these cars have a new result"_qs)),
      btnBrowse(new QPushButton(u"Browse..."_qs)),
      btnExport(new QPushButton(u"Export"_qs)),
      labStatus(new QLabel)
{
    setWindowTitle(u"Export to Excel"_qs);
    closesOnEscape = true;
    resize(560, 230);
    edtFile->setPlaceholderText(u"Workbook (.xlsx)"_qs);
    edtFile->setReadOnly(true); // the dialog asks before a file is replaced
    labStatus->setWordWrap(true);
    labStatus->setTextFormat(Qt::PlainText);
    labStatus->setAlignment(Qt::AlignTop);
    auto *layout = new QGridLayout(this);
    layout->addWidget(new QLabel(u"The results as shown, and the laps of the team cars."_qs), 0, 0);
    layout->addWidget(edtFile, 1, 0);
    layout->addWidget(btnBrowse, 1, 1);
    layout->addWidget(ckGapAhead, 2, 0);
    layout->addWidget(ckLive, 3, 0);
    layout->addWidget(btnExport, 3, 1);
    layout->addWidget(labStatus, 4, 0, 1, 2);
    layout->setRowStretch(4, 1);

    const auto exportCommand = [this] {
        // Cancelling the dialog unticks the live box too, since there is no file to write.
        // setChecked() emits no clicked(), so the handler below doesn't run again.
        if (edtFile->text().isEmpty() && !chooseFile())
            return ckLive->setChecked(false);
        guarded("ExcelExport", [this] { exportNow(); });
    };
    connect(btnBrowse, &QPushButton::clicked, this, [this] { chooseFile(); });
    connect(btnExport, &QPushButton::clicked, this, exportCommand);
    connect(ckLive, &QCheckBox::clicked, this, [exportCommand](bool isLive) {
        if (isLive)
            exportCommand();
    });
    tmrLive.setInterval(1000); // the results grid has shown the news by then
    tmrLive.onTimer = [this] {
        // Stopped first, so that exportNow() can arm it again when a job is still running.
        tmrLive.setEnabled(false);
        if (NewData)
            exportNow();
    };
}

void TfrmExcelInterface::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void TfrmExcelInterface::keepOptions(const SettingsSection &section)
{
    section.keep(u"Folder"_qs, m_folder); // the file itself belongs to its session
}

void TfrmExcelInterface::onChange(Changes changes, int car)
{
    if (changes & Change::Cleared) {
        // A name that was chosen but not yet written to survives the clearing. One already used is
        // dropped, or the next session would replace the workbook of the last.
        if (ExportCount > 0 || m_isWriting)
            edtFile->clear();
        ExportCount = ExportedLaps = 0;
        NewData = false;
        labStatus->clear();
    }
    // The cars are worked out anew each time, because the one behind ours changes with the live
    // order. NewData is set even while the live box is off.
    if (changes & Change::CarResult && CompetitorList.has(car)
        && exportedCars().contains(CompetitorList[car].Number)) {
        NewData = true;
        if (ckLive->isChecked())
            exportSoon();
    }
}

QStringList TfrmExcelInterface::exportedCars() const
{
    QStringList numbers = teamCarNumbers();
    if (const TCompetitorInfo *behind = ckGapAhead->isChecked() ? carBehindOurs() : nullptr)
        numbers += behind->Number;
    // The car behind may be a team car as well and would get a second sheet.
    numbers.removeDuplicates();
    numbers.removeIf([](const QString &number) { return FindOrAddCompetitor(number) < 0; });
    return numbers;
}

/// Named after the run.
QString TfrmExcelInterface::freeFile() const
{
    // Event "Spa" and run "Race" give Spa_Race.xlsx, then Spa_Race_2.xlsx if that exists. An empty
    // part is dropped, and two equal ones count once.
    QStringList parts = {SessionRecord.EventName, SessionRecord.RunName};
    parts.removeAll(QString());
    parts.removeDuplicates();
    const QString name = parts.isEmpty() ? u"Session"_qs : MakeSafeName(parts.join(u'_'));
    const QString folder = folderPath(QFileInfo(m_folder).isDir() ? m_folder : LogFolder);
    QString file = folder + name + u".xlsx"_qs;
    for (int number = 2; QFileInfo::exists(file); ++number)
        file = folder + u"%1_%2.xlsx"_qs.arg(name).arg(number);
    return file;
}

bool TfrmExcelInterface::chooseFile()
{
    const QString file =
        dialogs().saveFile({.title = windowTitle(),
                            .filter = u"Excel Workbook|*.xlsx|All Files|*.*"_qs,
                            .name = edtFile->text().isEmpty() ? freeFile() : edtFile->text(),
                            .extension = u".xlsx"_qs});
    if (!file.isEmpty()) {
        edtFile->setText(file);
        m_folder = QFileInfo(file).absolutePath();
    }
    return !file.isEmpty();
}

void TfrmExcelInterface::exportSoon()
{
    // A running timer is left alone, so results that keep coming can't put the export off for
    // ever; those of the same second share one file.
    if (!tmrLive.isEnabled())
        tmrLive.setEnabled(true);
}

void TfrmExcelInterface::exportNow()
{
    // An export that starts now takes in all the news. One that has to wait keeps the flag true,
    // or the timer would find nothing to do.
    NewData = m_isWriting;
    if (m_isWriting) // one after the other, or the older one might stay
        return exportSoon();
    if (edtFile->text().isEmpty()) // live, and another session has begun
        edtFile->setText(freeFile());

    Sheet results{u"Results"_qs, {}};
    if (const TStringGrid *grid = shell().resultsGrid())
        results = sheetOf(results.name, *grid);
    std::vector<std::pair<QString, LapTimesTable>> cars;
    int laps = 0;
    for (const QString &number : exportedCars()) {
        cars.emplace_back(u"Car "_qs + number,
                          lapTimesTable(shell().isChecked(u"mnuBasicCSV"_qs), number));
        laps += int(cars.back().second.laps.size());
    }
    m_isWriting = true;
    // The job gets everything by value. The grid has been turned into a sheet before, so the job
    // reads no widget; only the laps are still to be made into cells.
    runJob(
        this,
        [file = edtFile->text(), session = shell().sessionTitle(), results = std::move(results),
         cars = std::move(cars)] {
            std::vector<Sheet> sheets = {results};
            for (const auto &[name, table] : cars)
                sheets.push_back(sheetOf(name, table));
            return writeWorkbook(file, sheets, session);
        },
        [this, laps](const Outcome &outcome) {
            m_isWriting = false;
            if (outcome) {
                ++ExportCount;
                ExportedLaps = laps;
            }
            showOutcome(outcome);
        });
}

void TfrmExcelInterface::showOutcome(const Outcome &outcome)
{
    const QString time = formatDateTime(u"h:mm:ss"_qs, now());
    const QString written =
        u"Export %1 written at %2, with %3 laps."_qs.arg(ExportCount).arg(time).arg(ExportedLaps)
        + (teamCarNumbers().isEmpty() ? u" No team car is chosen."_qs : QString());
    // Both arguments go in with one arg() call, so a "%2" within the reason isn't taken for a
    // placeholder.
    labStatus->setText(outcome ? written : u"*** %1 (%2)"_qs.arg(outcome.reason, time));
    // With the window closed, only the first of several failures in a row is announced; a success
    // makes the next one count as the first again.
    if (!outcome && !m_hasFailed && !isVisible())
        host().announce(u"Excel export: "_qs + outcome.reason);
    m_hasFailed = !outcome;
}
