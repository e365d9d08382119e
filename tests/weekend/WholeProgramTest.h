#pragma once

#include "EveryWindow.h"
#include "FeedSource.h"
#include "ProgramTest.h"

/// The program as it starts, with nothing but this machine to talk to. A step that fails in it
/// fails the test.
class WholeProgramTest : public ProgramTest
{
protected:
    void SetUp() override;

    void start(int serverPort = 9);
    void closeSavingSettings();
    /// Decodes the feed up to that time of its run.
    void feedUpTo(feed::FeedSource &source, std::chrono::milliseconds time);
    void finishJobs();

    static QString teamCarOf(const feed::FeedSource &source);

    using State = QMap<QString, QString>; ///< what settings hold, by "section.key"
    static State stateOf(const SettingsFile &settings);
    static QStringList changedKeys(const State &before, const State &after);
};
