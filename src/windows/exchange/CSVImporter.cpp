#include "CSVImporter.h"

#include "Dialogs.h"
#include "Guarded.h"
#include "Job.h"
#include "LapTimesFile.h"
#include "LapTimesImport.h"
#include "Model.h"
#include "SessionStore.h"
#include "Shell.h"
#include "TextLiterals.h"

#include <QCloseEvent>
#include <QComboBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>

namespace {

const QString Failed = u"*** "_qs;

/// The cars whose total time is too short, since the file lacks laps before their last one.
QStringList carsWithMissingLaps(const LapTimesTable &table)
{
    QStringList cars;
    for (const LapTimesTable::Lap *before = nullptr; const LapTimesTable::Lap &lap : table.laps) {
        const int expected = before && before->car == lap.car ? before->number + 1 : 1;
        if (lap.number != expected && !cars.endsWith(lap.car))
            cars += lap.car;
        before = &lap;
    }
    return cars;
}

} // namespace

TfrmCSVImporter::TfrmCSVImporter()
    : Form(u"frmCSVImporter"_qs),
      edtFile(new QLineEdit),
      cbxRunType(new QComboBox),
      btnBrowse(new QPushButton(u"Browse..."_qs)),
      btnImport(new QPushButton(u"Import"_qs)),
      btnClose(new QPushButton(u"Close"_qs)),
      memProgress(new QPlainTextEdit)
{
    setWindowTitle(u"Import"_qs);
    setWindowModality(Qt::ApplicationModal);
    resize(640, 360);
    edtFile->setPlaceholderText(u"Lap times of any program, or a classification"_qs);
    cbxRunType->addItem(u"Race: ranked by laps and total time"_qs, u"R"_qs);
    cbxRunType->addItem(u"Practice: ranked by best lap"_qs, u"P"_qs);
    cbxRunType->addItem(u"Qualifying: ranked by best lap"_qs, u"Q"_qs);
    memProgress->setReadOnly(true);
    auto *layout = new QGridLayout(this);
    layout->addWidget(edtFile, 0, 0);
    layout->addWidget(btnBrowse, 0, 1);
    layout->addWidget(cbxRunType, 1, 0);
    layout->addWidget(btnImport, 1, 1);
    layout->addWidget(memProgress, 2, 0, 1, 2);
    layout->addWidget(btnClose, 3, 1);

    // Only the name that the export proposes tells the kind of the session.
    connect(edtFile, &QLineEdit::textChanged, this, [this](const QString &path) {
        static const QRegularExpression letter(uR"(_([RPQ])_\d{4}-\d\d-\d\d[^/]*$)"_qs);
        if (const int type = cbxRunType->findData(letter.match(path).captured(1)); type >= 0)
            cbxRunType->setCurrentIndex(type);
    });
    connect(btnBrowse, &QPushButton::clicked, this, [this] { chooseFile(); });
    connect(btnImport, &QPushButton::clicked, this, [this] {
        if (!edtFile->text().isEmpty() || chooseFile())
            checkFile();
    });
    connect(edtFile, &QLineEdit::returnPressed, btnImport, &QPushButton::click);
    connect(btnClose, &QPushButton::clicked, this, [this] { close(); });
    // Not that of the button, which would close what has opened again meanwhile: it waits.
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, [this] { close(); });
    tmrImport.setInterval(1);
    tmrImport.onTimer = [this] { continueImport(); };
}

TfrmCSVImporter::~TfrmCSVImporter() = default;

void TfrmCSVImporter::ShowModal(ImportHost &host, const QString &startFolder)
{
    m_host = &host;
    m_folder = startFolder;
    memProgress->clear();
    if (const Form *main = shell().mainForm())
        centerIn(main->frameGeometry());
    edtFile->setFocus();
    bringUp();
}

void TfrmCSVImporter::closeEvent(QCloseEvent *event)
{
    event->setAccepted(!m_isBusy);
}

void TfrmCSVImporter::FormHide()
{
    if (m_import) { // the program ends
        tmrImport.setEnabled(false);
        m_import.reset();
        setBusy(false);
        m_host->endImport(false);
    }
    m_host = nullptr;
    Form::FormHide();
}

bool TfrmCSVImporter::chooseFile()
{
    const QString file = dialogs().openFile(
        {.title = u"Import"_qs, .filter = u"CSV Files|*.csv|All Files|*.*"_qs, .folder = m_folder});
    if (!file.isEmpty())
        edtFile->setText(file);
    return !file.isEmpty();
}

void TfrmCSVImporter::checkFile()
{
    const QString path = edtFile->text();
    setBusy(true);
    tell(u"Reading "_qs + path);
    runJob(
        this, [path] { return readLapTimesFile(path); },
        [this, path](LapTimesFile file) {
            setBusy(false);
            if (!file.outcome)
                tell(Failed + file.outcome.reason + u" Nothing was imported."_qs);
            else if (m_host)
                import(path, std::move(file));
        });
}

bool TfrmCSVImporter::mayReplaceSession()
{
    QStringList consequences;
    if (!CompetitorList.isEmpty())
        consequences += u"The imported session takes the place of the one in memory."_qs;
    if (m_host->hasFeed())
        consequences += u"The feed is still logged. File > New > Session returns to it."_qs;
    return consequences.isEmpty()
        || dialogs().ask(
               {.text = consequences.join(u'\n') + u"\nImport?"_qs, .proposed = Answer::No})
        == Answer::Yes;
}

void TfrmCSVImporter::import(const QString &path, LapTimesFile file)
{
    const LapTimesTable &table = file.table;
    const QString runType = cbxRunType->currentData().toString();
    tell(table.laps.empty()
             ? u"A classification of %1 cars, without laps."_qs.arg(table.results.size())
             : u"%1 laps with %2 sections."_qs.arg(table.laps.size()).arg(table.sections.size()));
    if (!table.unknownTitles.isEmpty())
        tell(u"Not known, and left out: "_qs + table.unknownTitles.join(u", "));
    if (const QStringList cars = carsWithMissingLaps(table); !cars.isEmpty() && runType == u"R")
        tell(Failed + u"Laps are missing, so total times, gaps and places may be wrong. Cars: "_qs
             + cars.join(u", "));
    if (!mayReplaceSession() || !m_host)
        return tell(u"Nothing was imported."_qs);

    const QString name = QFileInfo(path).completeBaseName();
    m_host->beginImport(name);
    m_import = std::make_unique<LapTimesImport>(std::move(file.table), name, runType);
    tell(m_import->phaseName());
    setBusy(true);
    tmrImport.setEnabled(true);
}

void TfrmCSVImporter::continueImport()
{
    const QString phase = m_import->phaseName();
    bool isUnderWay = false;
    const bool isSound = guarded("Import", [&] { isUnderWay = m_import->step(); });
    if (isUnderWay) {
        if (m_import->phaseName() != phase)
            tell(m_import->phaseName());
        return;
    }
    tmrImport.setEnabled(false);
    m_import.reset();
    setBusy(false);
    m_host->endImport(isSound);
    if (!isSound)
        tell(Failed + phase + u" has failed. Nothing was imported."_qs);
    else if (!SessionDatabase.isOpen())
        tell(Failed + u"The session is in memory alone: it has no database."_qs);
    else
        tell(u"Imported %1 cars into %2"_qs.arg(CompetitorList.size()).arg(SessionDatabase.file()));
}

void TfrmCSVImporter::setBusy(bool isBusy)
{
    m_isBusy = isBusy;
    for (QWidget *control :
         std::initializer_list<QWidget *>{edtFile, cbxRunType, btnBrowse, btnImport, btnClose})
        control->setEnabled(!isBusy);
}

void TfrmCSVImporter::tell(const QString &line)
{
    memProgress->appendPlainText(line);
    memProgress->moveCursor(QTextCursor::End); // a wrapped line ends its own following
}
