#pragma once

#include "Shell.h"

class MainParts;

/// Answers what windows ask of the main window, for as long as it lives.
class MainShell : public Shell
{
public:
    explicit MainShell(MainParts &program);
    ~MainShell() override;

    Form *mainForm() override;
    void showTimeCard(const QString &number) override;
    void addToTimeCard(const QString &number) override;
    QString sessionTitle() const override;
    QString printHeader() const override;
    QStringList classNames() const override;
    bool showsMinutes() const override;
    int timeDigits() const override;
    void toggleMenuItem() override;
    void setTeamCar() override;
    QString layoutFile() const override;
    const TStringGrid *resultsGrid() const override;
    double playbackSpeed() const override;
    void ProcessInputLine(const QString &line) override;
    bool overrideTrackRecord(const QString &line) override;
    QString statusText() const override;

private:
    MainParts &m_program;
};
