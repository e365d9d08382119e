#pragma once

#include "DateTimes.h"
#include "Form.h"

#include <functional>

/// What the update server offers, beside what is running. Nothing is downloaded or installed.
class TBrivoUpdater : public Form
{
public:
    TBrivoUpdater(const QString &version, DateTime date);

    bool NeedUpdate() const;
    QString notice() const; ///< of the newer version, in one line

    // Nothing of it is kept.
    void LoadSettings(const SettingsFile &) override {}
    void SaveSettings(SettingsFile &) override {}

    const QString currentversion, updateversion;
    const DateTime updatedate;
};

/// A job asks the server of the setting [Update] Address, if there is one. Its answer has the lines
/// "version=1.2.0" and "date=2026-01-31"; only such an answer makes the window.
void askForUpdate(QObject &receiver, std::function<void(const TBrivoUpdater &)> answered);
