/*
 * Runs the program against a local HTTP server that serves one connection, and checks how a
 * version answer shows up in the alert, the window title and the updater form. checkWith does one
 * exchange from start to end and hands back the request, so a test can judge both what was sent
 * and what became of the reply. The other tests cover the alert that gives way to the first
 * competitor, and the call from one copy of the program to another.
 */
#include "Updater.h"
#include "Alert.h"
#include "OtherCopy.h"
#include "ProgramTest.h"
#include "ProgramTitle.h"

#include <QTcpServer>
#include <QTcpSocket>

class UpdaterTest : public ProgramTest
{
protected:
    /// Starts the program anew beside a server that answers so, or hangs up. What was asked.
    QByteArray checkWith(const QByteArray &answer)
    {
        m_program.reset();
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        // The port is known only once the server listens, so the address can't be written before
        // that.
        writeFile(u"velorin.ini"_qs,
                  "[Update]\nAddress=http://127.0.0.1:" + QByteArray::number(server.serverPort())
                      + "/latest\n");
        program().window.show();
        program().showVersion();
        program().help.checkForUpdate();
        // Without a connection the request stays empty, and the caller's checks of it fail.
        if (!server.waitForNewConnection(5000))
            return {};
        QTcpSocket &client = *server.nextPendingConnection();
        client.waitForReadyRead(5000);
        const QByteArray request = client.readAll();
        // An empty answer closes the connection without even a status line, which is the case of a
        // failed check.
        if (!answer.isEmpty())
            client.write("HTTP/1.0 200 OK\r\n\r\n" + answer);
        client.flush();
        client.close();
        // Work in the thread pool has to end first, then the events it may have posted are
        // handled, and only then are the displays brought up to date.
        QThreadPool::globalInstance()->waitForDone();
        QCoreApplication::processEvents();
        program().display.UpdateDisplays();
        return request;
    }
};

TEST_F(UpdaterTest, onlyANewerVersionIsAnnounced)
{
    struct Case
    {
        QByteArray answer;
        bool isUnderstood, isNewer;
    };
    const QByteArray date = "\r\ndate=2031-01-31\r\n";
    // The program's own version has to lie between 0.99 and 10.0. The fifth answer names a newer
    // version but a 31st of February, and so counts as not understood.
    const Case cases[] = {{"version=10.0" + date, true, true},
                          {"version=" + ProgramVersion().toUtf8() + date, true, false},
                          {"version=0.99" + date, true, false},
                          {"version=<b>10</b>" + date, false, false},
                          {"version=10.0\ndate=2031-02-31", false, false},
                          {{}, false, false}};
    const QString notice = u"New Version Available. Updated %1 V10.0 vs Current Version V%2"_qs.arg(
        QLocale().toString(QDate(2031, 1, 31), QLocale::ShortFormat), ProgramVersion());
    for (const auto &[answer, isUnderstood, isNewer] : cases) {
        SCOPED_TRACE(answer.toStdString());
        const QByteArray request = checkWith(answer);
        EXPECT_TRUE(request.startsWith("GET /latest?machine="));
        EXPECT_TRUE(request.contains("&version=" + ProgramVersion().toUtf8() + "&user="));
        EXPECT_EQ(isAnnounced(u"New Version"_qs), isNewer);
        EXPECT_EQ(TfrmAlert::instance().txtAlert->text().endsWith(notice + u'.'), isNewer);
        EXPECT_EQ(program().window.windowTitle().endsWith(u" ***%1***"_qs.arg(notice)), isNewer);

        program().window.menu.mnuAbout.click();
        const Form *updater = Form::byName(u"frmUpdater"_qs);
        // The form may not exist at all, which counts as not visible.
        EXPECT_EQ(updater && updater->isVisible(), isUnderstood);
        EXPECT_EQ(TfrmAlert::instance().isVisible(), !isUnderstood);
    }
}

TEST_F(UpdaterTest, theVersionMakesRoomForTheFirstCars)
{
    program().window.show();
    program().showVersion();
    const TfrmAlert &alert = TfrmAlert::instance();
    program().display.UpdateDisplays();
    EXPECT_TRUE(alert.isVisible());
    program().input.ProcessInputLine(u"$A,\"12\",\"12\",12,\"Ann\",\"Doe\",\"\",1"_qs);
    program().display.UpdateDisplays();
    EXPECT_FALSE(alert.isVisible());
}

TEST_F(UpdaterTest, aRestartedCopyCallsTheRunningOneForward)
{
    QObject running;
    bool isCalled = false;
    onCallOfOtherCopy(&running, [&isCalled] { isCalled = true; });
    // The process calls its own id, so no second process is needed.
    callOtherCopy(QCoreApplication::applicationPid());
    EXPECT_TRUE(waitFor([&] { return isCalled; }));
}
