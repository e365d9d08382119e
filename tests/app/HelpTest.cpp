#include "Archive.h"
#include "ProgramTest.h"

#include <QDesktopServices>
#include <QDir>
#include <QProcess>
#include <QTextBrowser>

/// Notes what the desktop is asked to open. Any object with a signal for an address would do.
class Browser : QTextBrowser
{
public:
    Browser()
    {
        connect(this, &QTextBrowser::anchorClicked,
                [this](const QUrl &address) { opened += address.toString(); });
        for (const char *scheme : {"https", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "anchorClicked");
    }
    ~Browser() override
    {
        for (const char *scheme : {"https", "file"})
            QDesktopServices::unsetUrlHandler(scheme);
    }

    QStringList opened;
};

class HelpTest : public ProgramTest
{
protected:
    void TearDown() override
    {
        m_ftp.kill();
        m_ftp.waitForFinished();
        ProgramTest::TearDown();
    }
    /// "host:port" of a real server, whose files lie in "ftp".
    QByteArray startFtpServer()
    {
        QDir(DataFolder).mkpath(u"ftp/team"_qs);
        m_ftp.start(u"/usr/bin/python3"_qs,
                    {u"-uc"_qs, uR"(
import sys
from pyftpdlib import authorizers, handlers, servers
handler = handlers.FTPHandler
handler.authorizer = authorizers.DummyAuthorizer()
handler.authorizer.add_user("127.0.0.1|team", "s3cret", sys.argv[1], perm="elrw")
server = servers.FTPServer(("127.0.0.1", 0), handler)
print("%s:%d" % server.address)
server.serve_forever())"_qs,
                     DataFolder + u"ftp"_qs});
        EXPECT_TRUE(waitFor([this] { return m_ftp.canReadLine(); }, 30'000));
        return m_ftp.readLine().trimmed();
    }
    /// Until the last word, which holds this text.
    void sendReport(std::deque<Answer> answers, const QString &lastWord)
    {
        m_dialogs.answers = std::move(answers);
        program().window.menu.mnuPackagefilesforDorrin.click();
        ASSERT_TRUE(waitFor([&] { return m_dialogs.asked.last().contains(lastWord); }));
    }
    static QStringList reportsIn(const QString &folder)
    {
        return QDir(folder).entryList({u"*_velorin_debugfiles.zip"_qs});
    }

    ScriptedDialogs m_dialogs;
    QProcess m_ftp;
};

TEST_F(HelpTest, onlyWebAddressesAreOpened)
{
    Browser browser;
    for (const QByteArray site : {"", "file://host/bin/", "https://example.org"}) {
        writeFile(u"velorin.ini"_qs, "[Help]\nWebSite=" + site);
        program().window.menu.mnuLaunchMaps.click();
    }
    EXPECT_EQ(browser.opened, QStringList(u"https://example.org/maps/"_qs));
    EXPECT_EQ(m_dialogs.asked.filter(u"[Help] WebSite"_qs).size(), 2);
}

TEST_F(HelpTest, theBugReportReachesTheServerWithoutItsPassword)
{
    const QByteArray host = startFtpServer(), settings = "[BugReport]\nUserName=team\nHostName=";
    writeFile(u"velorin.ini"_qs, settings + host);
    writeFile(u"race.log"_qs, "$F");
    writeFile(u"of another program.ini"_qs, "[Mail]\nPassword=private");
    const QString password = writeFile(u"BugReport.password"_qs, "s3cret\n");
    sendReport({Answer::Yes, Answer::Yes, Answer::Yes}, u"Delete archive?"_qs);
    EXPECT_EQ(bytesOf(password), "s3cret\n" + host + '\n');

    const QString folder = DataFolder + u"ftp/team/"_qs;
    ASSERT_EQ(reportsIn(folder).size(), 1);
    EXPECT_EQ(filesInArchive(folder + reportsIn(folder).first()),
              QStringList({u"velorin.ini"_qs, u"race.log"_qs}));
    EXPECT_TRUE(reportsIn(DataFolder).isEmpty());
    EXPECT_FALSE(QFile::permissions(password) & (QFile::ReadGroup | QFile::ReadOther));

    QDir(folder).removeRecursively();
    sendReport({Answer::No}, u"Please Send file:"_qs);
    EXPECT_TRUE(isAnnounced(u" NOT Sent to 127.0.0.1"_qs));
    EXPECT_FALSE(isAnnounced(u"s3cret"_qs));

    writeFile(u"velorin.ini"_qs, settings + "localhost" + host.mid(host.indexOf(':')));
    sendReport({Answer::No}, u"Please Send file:"_qs);
    EXPECT_TRUE(isAnnounced(u"The password in %1 is not for localhost"_qs.arg(password)));
}

TEST_F(HelpTest, withoutAServerTheReportIsPackedWithTheLogsThatAreWanted)
{
    writeFile(u"velorin.ini"_qs, "[BugReport]\nSupportAddress=help@example.org");
    for (int age = 0; age < 10; ++age) {
        QFile log(writeFile(u"%1.log"_qs.arg(age), "$F"));
        log.open(QIODevice::Append);
        log.setFileTime(QDateTime::currentDateTime().addDays(-age).addSecs(-7200),
                        QFile::FileModificationTime);
    }
    for (const auto &[answer, logs] :
         {std::pair(Answer::All, 10), {Answer::Ok, 7}, {Answer::Ignore, 1}, {Answer::Cancel, 0}}) {
        sendReport({Answer::Yes, answer}, u" to help@example.org. Thank you."_qs);
        const QString report = DataFolder + reportsIn(DataFolder).value(0);
        EXPECT_EQ(filesInArchive(report).size(), logs + 1);
        QFile::remove(report);
    }
}
