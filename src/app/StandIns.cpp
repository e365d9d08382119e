#include "MainParts.h"

#include <QThread>

// Takes the place of routines that are still to come: whoever brings one deletes it here.

FeedLogs::FeedLogs(MainParts &program) : m_program(program) {}
void FeedLogs::OpenNewLogFile() {}
void FeedLogs::CloseSession(bool) {}
void FeedLogs::upload(const QString &) {}
FeedConnection::FeedConnection(MainParts &program) : m_program(program) {}
QString FeedConnection::address() const
{
    return {};
}
QString FeedConnection::port() const
{
    return {};
}
void FeedConnection::setServer(const QString &, const QString &) {}
void FeedConnection::start() {}
void FeedConnection::stop() {}
void FeedConnection::ConnectToTimingScoring(bool) {}
void FeedConnection::SaveServerAddresses() {}
InputLoop::InputLoop(MainParts &program)
    : m_program(program), m_pass(program.RMonDecoder, program.TimeGearDecoder)
{
}
void InputLoop::ProcessInputBuffer() {}
void InputLoop::ProcessInputLine(const QString &) {}
DisplayCycle::DisplayCycle(MainParts &program) : m_program(program) {}
void DisplayCycle::UpdateDisplays() {}
void DisplayCycle::refreshGrids(bool) {}
QString DisplayCycle::caption() const
{
    return {};
}
void DisplayCycle::UpdateSessionInfo() {}
Options::Options(MainParts &program) : m_program(program) {}
void Options::toggleMenuItem(MenuItem *) {}
void Options::setTeamCar(MenuItem *) {}
void Options::toggleDarkTheme() {}
ProgramSettings::ProgramSettings(MainParts &program) : m_program(program) {}
void ProgramSettings::saveProgramSettings() {}
void ProgramSettings::LoadSettings(bool) {}
void ProgramSettings::InitForm() {}
LayoutTemplates::LayoutTemplates(MainParts &program) : m_program(program) {}
void LayoutTemplates::LoadTemplate(MenuItem *) {}
void LayoutTemplates::SaveTemplate(MenuItem *) {}
void LayoutTemplates::LoadColumnSettings() {}
QString LayoutTemplates::currentFile() const
{
    return {};
}
WindowCommands::WindowCommands(MainParts &program) : m_program(program) {}
void WindowCommands::togglePopUps(MenuItem *) {}
void WindowCommands::UndockAll() {}
void WindowCommands::CloseAllPopups() {}
SessionCommands::SessionCommands(MainParts &program) : m_program(program) {}
void SessionCommands::ClearData() {}
void SessionCommands::UpdateTrackDefinition(bool) {}
void SessionCommands::RecalculateRollingLapQualifying() {}
bool SessionCommands::SaveSessionStream(bool)
{
    return {};
}
class FeedConnection::Receiver
{
};
FeedConnection::~FeedConnection() = default;
MainParts::MainParts() = default;
MainParts::~MainParts() = default;
void MainParts::show()
{
    window.setWindowTitle(QStringLiteral("Velorin"));
    window.resize(1400, 900);
    window.setVisible(true);
}
bool MainParts::mayClose()
{
    return true;
}
void MainParts::close() {}
bool RawLog::open(const QString &, const QString &, const QString &)
{
    return false;
}
void RawLog::close() {}
bool RawLog::isOpen() const
{
    return false;
}
QString RawLog::fileName() const
{
    return {};
}
void RawLog::writeLine(QByteArrayView) {}
void RawLog::writeText(const QString &) {}
bool RawLog::moveTo(const QString &)
{
    return false;
}
