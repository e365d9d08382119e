#include "MainParts.h"
#include "WindowList.h"

#include <QThread>

// Takes the place of routines that are still to come: whoever brings one deletes it here.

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
void SessionCommands::sessionCleared() {}
void SessionCommands::UpdateTrackDefinition(bool) {}
void SessionCommands::RecalculateRollingLapQualifying() {}
bool SessionCommands::SaveSessionStream(bool)
{
    return {};
}
bool MainParts::mayClose()
{
    return true;
}
void MainParts::close() {}
MainParts::MainParts()
{
    listWindows();
}
MainParts::~MainParts() = default;

void MainParts::show()
{
    window.resize(1400, 900);
    input.tmrProcessInput.setEnabled(true);
    display.tmrDisplay.setEnabled(true);
    window.menu.mnuConnecttoTimingScoring.setChecked(true);
    feed.ConnectToTimingScoring(false);
    window.setVisible(true);
}
