#include "WholeProgramTest.h"
#include "WindowKinds.h"

#include <QRegularExpression>

namespace {

using namespace std::chrono_literals;

struct Exception
{
    const char *key; ///< a pattern for "section.key"
    const char *reason;
};
const Exception Exceptions[] = {
    {"^Clock", "a closed clock is gone, and the menu adds a new one"},
    {"^frm(ExcelInterface|QuickPrint|WindowManager).Visible$", "only the user opens a tool"},
    {"^Layout", "the main window's panels make room for what is docked"},
    {"^Map_.*Hide(Inactive|PitCars)$", "the first map's options hold for all"},
    {"^(F.|frmLapChart|TimingWindow_.)\\.(Left|Width|Height|ColumnWidth_.)$", "fits its contents"},
    {"^(F.|frmPit.*|frmLapChartGraph)\\.mnu(DPi|GTLM|LMP2|)$", "filters have files of their own"},
};

class ArrangedWindowsTest : public WholeProgramTest
{
protected:
    void joinRace()
    {
        feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 8});
        feedUpTo(source, 5min);
        TeamCarList = teamCarOf(source);
        program().options.setTeamCar();
        finishJobs();
    }

    /// As the user does, two where there can be more than one.
    std::vector<Form *> openAllByMenu()
    {
        std::vector<Form *> forms;
        for (const WindowKind &kind : windowKinds()) {
            MenuItem *item = program().window.menu.root.findByName(kind.menuItem);
            if (!item || kind.menuItem.isEmpty())
                continue;
            item->click();
            if (kind.numbered)
                item->click();
            std::ranges::copy(windowsOf(kind), std::back_inserter(forms));
        }
        finishJobs();
        return forms;
    }

    /// All marks are turned over, and every font is another one.
    void change(MenuItem &menu)
    {
        for (size_t index = 0; index < menu.items().size(); ++index) {
            MenuItem &item = *menu.items()[index];
            const bool isOption = item.autoCheck && item.radioGroup == 0;
            const bool isFont = item.name.contains(u"Font"_qs) && item.items().empty();
            if (isFont)
                m_user.fonts = {QFont(u"Serif"_qs, 13)};
            if (item.isVisible() && item.name != u"mnuPause" && (isOption || isFont))
                item.click();
            change(item);
        }
    }

    static State savedState()
    {
        QFile::remove(DataFolder + u"state.ini"_qs);
        SettingsFile settings(DataFolder + u"state.ini"_qs);
        saveAllWindows(settings);
        return stateOf(settings);
    }

    void expectSameAfter(const char *step)
    {
        SCOPED_TRACE(step);
        const State former = std::exchange(m_state, savedState());
        for (const QString &key : changedKeys(former, m_state)) {
            const auto isAbout = [&](const Exception &exception) {
                return key.contains(QRegularExpression(QLatin1String(exception.key)));
            };
            if (std::ranges::none_of(Exceptions, isAbout)) {
                EXPECT_EQ(m_state.value(key), former.value(key)) << key.toStdString();
            }
        }
    }

    State m_state;
    ScriptedDialogs m_user;
};

TEST_F(ArrangedWindowsTest, lieBesideEachOtherAndComeBackAsTheyWere)
{
    start();
    joinRace();
    const std::vector<Form *> forms = openAllByMenu();
    QMap<std::pair<int, int>, QString> corners;
    for (const Form *form : Form::all())
        if (form->isVisible() && !form->isDocked()) {
            QString &there = corners[{form->x(), form->y()}];
            EXPECT_EQ(there, QString()) << form->name().toStdString();
            there = form->name();
        }

    for (int place = 0; Form * form : forms) {
        for (Menu *menu : form->menus)
            change(menu->root);
        finishJobs();
        ++place;
        form->setWindowPosition({6 * place, 4 * place, 400 + place, 300 + place});
    }
    m_state = savedState();
    for (Form *form : forms)
        form->close();
    openAllByMenu();
    expectSameAfter("closing and opening");

    m_user.files = {DataFolder + u"layout.ini"_qs, DataFolder + u"layout.ini"_qs};
    program().window.menu.mnuSaveTemplate.click();
    program().window.menu.mnuLoadTemplate.click();
    finishJobs();
    expectSameAfter("loading the layout");

    closeSavingSettings();
    start();
    joinRace();
    expectSameAfter("a restart");
}

} // namespace
