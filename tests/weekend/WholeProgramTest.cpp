/*
 * Starts, feeds and closes the real program inside a test. SetUp() points it at the test's data
 * folder, start() writes the settings before it creates the program, and feedUpTo() and
 * finishJobs() bring it to a settled state. closeSavingSettings() takes it down so that start()
 * can be called again.
 */
#include "WholeProgramTest.h"

#include "Host.h"
#include "RefreshTurns.h"

void WholeProgramTest::SetUp()
{
    ProgramTest::SetUp();
    CloseSessionDatabase(); // the program opens its own
    for (const char *folder : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        qputenv(folder, DataFolder.toLocal8Bit());
}

void WholeProgramTest::start(int serverPort)
{
    SettingsFile settings(OwnSettingsFile());
    for (const QString &section : {u"Primary"_qs, u"ClientSocket"_qs}) {
        settings.setText(section, u"Addr"_qs, u"127.0.0.1"_qs);
        settings.setInteger(section, u"Port"_qs, serverPort);
    }
    settings.setText(u"RelayServer"_qs, u"Address"_qs, u"127.0.0.1"_qs);
    settings.setText(u"RelayServer"_qs, u"Port"_qs, u"0"_qs);
    provideTrackMap(settings);
    ASSERT_TRUE(settings.update());

    program();
    host().failed = [](const QString &step, const QString &reason) {
        ADD_FAILURE() << "Error in " << step.toStdString() << ": " << reason.toStdString();
    };
    program().show();
}

void WholeProgramTest::closeSavingSettings()
{
    ScriptedDialogs user;
    program().window.pgMaster->setCurrentIndex(0);
    user.answers = {Answer::Yes, Answer::Yes};
    ASSERT_TRUE(program().window.close());
    // The program goes first, then the pool's jobs are waited for, so that ResetModel() runs with
    // none of them still at work.
    m_program.reset();
    QThreadPool::globalInstance()->waitForDone();
    ResetModel();
}

void WholeProgramTest::feedUpTo(feed::FeedSource &source, std::chrono::milliseconds time)
{
    while (source.simulation().run().elapsed(source.clock()) < time.count() && !source.isOver())
        InputBuffer.append(source.next());
    decodeInput();
}

void WholeProgramTest::finishJobs()
{
    // Jobs end before events are processed, so that what they posted is delivered; the windows are
    // refreshed last, to show the result.
    program().templates.finishLoading();
    program().session.finishSaving();
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::processEvents();
    refreshMarkedWindows();
}

QString WholeProgramTest::teamCarOf(const feed::FeedSource &source)
{
    // The third car, so the source needs at least three.
    return source.simulation().run().cars[2].entry.number;
}

WholeProgramTest::State WholeProgramTest::stateOf(const SettingsFile &settings)
{
    State state;
    for (const QString &section : settings.sections())
        for (const QString &key : settings.keys(section))
            state[section + u'.' + key] = settings.text(section, key);
    return state;
}

QStringList WholeProgramTest::changedKeys(const State &before, const State &after)
{
    // Merged so that keys found on one side only are compared too. A missing key reads as empty,
    // so one that is missing before and empty after counts as unchanged.
    State all = before;
    all.insert(after);
    QStringList keys = all.keys();
    keys.removeIf([&](const QString &key) { return before.value(key) == after.value(key); });
    return keys;
}
