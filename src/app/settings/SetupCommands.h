/*
 * Declares the setup window's link to the program, which holds a reference to the program's parts
 * and one line of progress text.
 */
#pragma once

#include "SetupHost.h"

class MainParts;

/// Opens the setup window, and does for it what only the program can.
class SetupCommands : public SetupHost
{
public:
    explicit SetupCommands(MainParts &program);

    Parts parts() override;
    Server server() override;
    void setServer(const Server &server) override;
    Connection connection() const override;
    void setConnected(bool wanted) override;
    bool saveProgramSettings() override;
    void SetSessionCode(const QString &filter) override;
    void setAverageLaptime(double seconds) override;
    void restoreSession() override;
    void selectSession(DateTime start) override;
    QString progress() const override { return m_progress; }

    // simplified() trims the text and turns line breaks and runs of spaces into single spaces:
    // "Loading\n  laps" becomes "Loading laps".
    void showProgress(const QString &text) { m_progress = text.simplified(); }

private:
    MainParts &m_program;
    QString m_progress;
};
