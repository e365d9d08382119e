#include "MainShell.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "ProgramTitle.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeCards.h"

#include <QLabel>

MainShell::MainShell(MainParts &program) : m_program(program)
{
    setShell(this);
}

MainShell::~MainShell()
{
    setShell(nullptr);
}

Form *MainShell::mainForm()
{
    return &m_program.window;
}

void MainShell::showTimeCard(const QString &number)
{
    OpenTimeCard(number);
}

void MainShell::addToTimeCard(const QString &number)
{
    addToLastTimeCard(number);
}

QString MainShell::sessionTitle() const
{
    const TSessionInfo &session = ShownSession();
    QStringList names{session.EventName, TrackRecord.TrackName};
    if (!session.EventName.contains(session.RunName)) // RMonitor tells both in one text
        names += session.RunName;
    if (session.StartDateTime > 1) // an imported one has only a time of day
        names += formatDateTime(u"yyyy-MM-dd"_qs, session.StartDateTime);
    names.removeAll(QString());
    return names.join(u'-');
}

QString MainShell::printHeader() const
{
    return ProgramTitle + u" - Live timing and scoring"_qs;
}

QStringList MainShell::classNames() const
{
    QStringList names;
    for (const TClassLeader &each : ClassList)
        names += each.Name;
    return names;
}

bool MainShell::showsMinutes() const
{
    return ShowMinutes;
}

int MainShell::timeDigits() const
{
    return SessionRecord.Decimals;
}

void MainShell::toggleMenuItem()
{
    m_program.options.toggleMenuItem();
}

void MainShell::setTeamCar()
{
    m_program.options.setTeamCar();
}

QString MainShell::layoutFile() const
{
    return m_program.templates.fileInUse();
}

const TStringGrid *MainShell::resultsGrid() const
{
    return m_program.window.results.sgdSessionResults;
}

double MainShell::playbackSpeed() const
{
    return m_program.playback.speed();
}

bool MainShell::overrideTrackRecord(const QString &line)
{
    const QByteArray record = toAnsi(line);
    return std::exchange(TrackDefinitionOverride, record) != record;
}

QString MainShell::statusText() const
{
    return m_program.window.txtAnnouncements->text();
}

void MainShell::ProcessInputLine(const QString &line)
{
    m_program.input.ProcessInputLine(line);
}
