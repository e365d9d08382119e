#include "WindowKinds.h"
#include "Form.h"
#include "RefreshTurns.h"
#include "SettingsSection.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QTest>
#include <QThread>

namespace {

class Card : public Form
{
public:
    Card() : Form(u"frmCard"_qs) {}
    void FormCreate() override { ++created; }
    void onChange(Changes changes, int car) override
    {
        heard.emplace_back(changes, car);
        Form::onChange(changes, car);
    }
    void FormShow() override
    {
        ++refreshes;
        QThread::msleep(milliseconds);
    }
    void keepOptions(const SettingsSection &section) override { section.keep(u"Car"_qs, car); }

    int created = 0, refreshes = 0, milliseconds = 0;
    QString car;
    std::vector<std::pair<Changes, int>> heard;
};

class WindowKinds : public testing::Test
{
protected:
    WindowKinds()
    {
        const Changes changes = Change::Laps | Change::Track | Change::CarCrossed | Change::Cleared;
        const auto create = [] { return new Card; };
        windowKinds() = {{.name = u"frmCard"_qs,
                          .menuItem = u"mnuCard"_qs,
                          .changes = changes,
                          .create = create},
                         {.name = u"Card_"_qs,
                          .numbered = WindowKind::Numbered{u"Application"_qs, u"Cards"_qs},
                          .section = u"CardWindow_"_qs,
                          .changes = changes,
                          .create = create}};
    }
    ~WindowKinds() override
    {
        std::ranges::for_each(windowKinds(), freeWindows);
        windowKinds().clear();
        setFeedBacklog(false);
    }
    const WindowKind &numbered() const { return windowKinds()[1]; }
    Card &open() { return static_cast<Card &>(*openNumbered(numbered())); }

    TemporaryDataFolder m_folder;
    SettingsFile m_settings{DataFolder + u"layout.ini"_qs};
};

TEST_F(WindowKinds, aHiddenWindowHearsOfEventsAtOnceAndOfTheRestWhenItIsShown)
{
    auto *card = static_cast<Card *>(windowFor(u"mnuCard"_qs));
    EXPECT_EQ(windowFor(u"frmCard"_qs), card);
    EXPECT_EQ(windowFor(u"frmNone"_qs), nullptr);
    EXPECT_EQ(card->created, 1);

    announceChange(Change::CarCrossed, 7);
    announceChange(Change::Laps | Change::Splits);
    announceChange(Change::Cleared);
    announceChange(Change::Track);
    EXPECT_EQ(card->refreshes, 0);
    card->show();
    announceChange(Change::CarCrossed, 12);
    const std::vector<std::pair<Changes, int>> expected{{Change::CarCrossed, 7},
                                                        {Change::Cleared, -1},
                                                        {Change::Laps | Change::Track, -1},
                                                        {Change::CarCrossed, 12}};
    EXPECT_EQ(card->heard, expected);
    EXPECT_EQ(card->refreshes, 1);
}

TEST_F(WindowKinds, numberedWindowsCloseTheirGapsAndComeBack)
{
    for (const char *car : {"7", "12", "31"})
        open().car = QLatin1String(car);
    Form *second = windowsOf(numbered())[1];
    second->hide();
    EXPECT_EQ(&open(), second);
    second->hide();

    saveAllWindows(m_settings);
    EXPECT_EQ(m_settings.integer(u"Application"_qs, u"Cards"_qs), 2);
    EXPECT_EQ(m_settings.text(u"CardWindow_1"_qs, u"Car"_qs), u"31");

    const QPointer former = second;
    loadLayoutOf(numbered(), m_settings);
    EXPECT_FALSE(former);
    QStringList shown;
    for (Form *form : windowsOf(numbered()))
        if (form->isVisible())
            shown += form->name() + u'=' + static_cast<Card *>(form)->car;
    EXPECT_EQ(shown.join(u' '), u"Card_0=7 Card_1=31");

    m_settings.setInteger(u"Application"_qs, u"Cards"_qs, 100'000);
    loadLayoutOf(numbered(), m_settings);
    EXPECT_EQ(windowsOf(numbered()).size(), 10);
}

TEST_F(WindowKinds, theFeedsChangesRefreshOneWindowPerTurnAndACommandAllAtOnce)
{
    Card &first = open(), &second = open();
    QTest::qWait(20);
    first.refreshes = second.refreshes = 0;
    announceInTurn(Change::Laps);
    announceInTurn(Change::Track);
    EXPECT_EQ(first.refreshes, 0);
    QCoreApplication::processEvents();
    EXPECT_EQ(std::pair(first.refreshes, second.refreshes), std::pair(1, 0));
    EXPECT_TRUE(QTest::qWaitFor([&] { return second.refreshes == 1; }));

    announceChange(Change::Laps);
    EXPECT_EQ(std::pair(first.refreshes, second.refreshes), std::pair(2, 2));
    announceInTurn(Change::Laps);
    delete &first; // while it waits for its turn
    EXPECT_TRUE(QTest::qWaitFor([&] { return second.refreshes == 3; }));
}

TEST_F(WindowKinds, duringABacklogWindowsGetAQuarterOfTheTime)
{
    Card &card = open();
    card.milliseconds = 10;
    card.refreshes = 0;
    setFeedBacklog(true);
    QElapsedTimer timer;
    timer.start();
    while (card.refreshes < 4) {
        announceInTurn(Change::Laps);
        QCoreApplication::processEvents();
    }
    EXPECT_GE(timer.elapsed(), 3 * 40);
}

} // namespace
