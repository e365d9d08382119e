#include "AgreeableUser.h"
#include "FeedSettings.h"
#include "MenuWalk.h"
#include "SettingsTable.h"
#include "Snapshot.h"
#include "WholeProgramTest.h"

#include <QApplication>
#include <QBuffer>
#include <QDir>
#include <QPrinter>

namespace {

using namespace std::chrono_literals;

/// Refuses everything, as Esc does on the screen, and counts what was asked.
class CancellingUser : public Dialogs
{
public:
    explicit CancellingUser(int &questions) : m_questions(questions) {}

    void message(const QString &) override {}
    Answer ask(const Question &question) override
    {
        ++m_questions;
        for (const Answer refusal : {Answer::Cancel, Answer::No, Answer::Abort})
            if (std::ranges::count(question.offered, refusal))
                return refusal;
        return Answer::None;
    }
    bool inputQuery(const QString &, const QString &, QString &) override { return refuse(); }
    std::optional<Color> color(Color, const QString &) override { return refuse(), std::nullopt; }
    std::optional<QFont> font(const QFont &) override { return refuse(), std::nullopt; }
    bool printer(QPrinter &) override { return refuse(); }
    QString chooseFile(const FileRequest &, bool) override { return refuse(), QString(); }

private:
    bool refuse()
    {
        ++m_questions;
        return false;
    }
    int &m_questions;
};

struct Visit
{
    const char *name;
    bool isTimeGear;
    bool isRacing;
    bool isAnswered;
};

void PrintTo(const Visit &visit, std::ostream *out)
{
    *out << visit.name;
}

class EveryItemTest : public WholeProgramTest, public testing::WithParamInterface<Visit>
{
protected:
    void TearDown() override
    {
        WholeProgramTest::TearDown();
        setDialogs(nullptr);
    }

    void openProgram()
    {
        start();
        TeamCarList = u"7"_qs;
        keepRacing();
        openEveryWindow(program().window);
    }

    void clickAllOf(const QString &form)
    {
        forEachItem(program().window, form,
                    [this](const MenuPath &path, MenuItem &item) { click(path, item); });
    }

    /// In a new program: what a refusal has changed before would hide what it changes.
    void refuseAllQuestions()
    {
        m_program.reset();
        m_race.reset();
        ResetModel();
        openProgram();
        setClockForTests(now()); // it stands still
        for (const auto &[window, asking] : m_asking)
            for (const MenuPath &path : asking)
                reach(program().window, path); // some menus are made when they open
        State before = state();
        for (const auto &[window, asking] : m_asking) {
            SCOPED_TRACE(window.toStdString());
            for (const MenuPath &path : asking)
                if (MenuItem *item = reach(program().window, path))
                    item->click();
            const State after = state();
            for (const QString &key : changedKeys(before, after))
                EXPECT_EQ(after.value(key), before.value(key)) << key.toStdString();
            before = after;
        }
    }

    int m_clicks = 0, m_questions = 0;
    std::optional<feed::FeedSource> m_race;

    /// What a command has cleared or ended is there again for the next one.
    void keepRacing()
    {
        if (!GetParam().isRacing)
            return;
        if (!m_race || CompetitorList.isEmpty() || m_race->isOver()) {
            program().session.ClearData();
            m_race.emplace(feed::EventOptions{.runs = {feed::RunKind::Race},
                                              .lines = 14,
                                              .cars = 12,
                                              .minutes = 120,
                                              .cautions = 4},
                           feed::makeEncoder(GetParam().isTimeGear));
            feedUpTo(*m_race, 50min);
            TeamCarList = teamCarOf(*m_race);
            program().options.setTeamCar();
        }
        InputBuffer.append(m_race->next());
        decodeInput();
    }

private:
    std::map<QString, std::vector<MenuPath>> m_asking; ///< by their window

    /// The settings as they would be saved and as they are stored, and the session.
    static State state()
    {
        SettingsFile settings(DataFolder + u"never written"_qs);
        writeProgramSettings(settings, ProgramSetting::Program);
        saveAllWindows(settings);
        State state = stateOf(settings);
        for (const auto &[key, value] : stateOf(SettingsFile(OwnSettingsFile())).asKeyValueRange())
            state[u"stored "_qs + key] = value;
        QBuffer session;
        EXPECT_TRUE(session.open(QIODevice::WriteOnly) && SaveSessionSnapshot(session));
        state[u"session"_qs] = QString::number(qHash(session.data()));
        return state;
    }

    void click(const MenuPath &path, MenuItem &item)
    {
        SCOPED_TRACE((path.form + u": "_qs + item.caption()).toStdString());
        ASSERT_EQ(program().feed.server().address + SessionServerAddress, u"127.0.0.1127.0.0.1"_qs);
        EXPECT_TRUE(item.onClick || item.autoCheck) << "is enabled and does nothing";
        const QPointer<MenuItem> option = item.autoCheck && item.radioGroup == 0 ? &item : nullptr;
        const int questions = m_questions;
        item.click();
        if (m_questions > questions)
            m_asking[path.form].push_back(path);
        ++m_clicks;
        if (QWidget *modal = QApplication::activeModalWidget())
            modal->close(); // the feed waits for it
        finishJobs();
        // Who answers leaves the options as they now are, and so tries them together.
        if (option && !GetParam().isAnswered)
            option->click();
        keepRacing();
        if (Form *shown = Form::byName(path.form)) {
            shown->refresh();
            shown->repaint();
        }
    }
};

const Visit Visits[] = {
    {"emptyAndCancelled", false, false, false},   {"emptyAndAnswered", false, false, true},
    {"rmonitorAndCancelled", false, true, false}, {"rmonitorAndAnswered", false, true, true},
    {"timegearAndCancelled", true, true, false},  {"timegearAndAnswered", true, true, true},
};
INSTANTIATE_TEST_SUITE_P(, EveryItemTest, testing::ValuesIn(Visits));

TEST_P(EveryItemTest, ofEveryMenuCanBeClicked)
{
    setDialogs(std::make_unique<CancellingUser>(m_questions));
    openProgram();
    if (GetParam().isAnswered)
        setDialogs(std::make_unique<AgreeableUser>());

    for (const QString &name : openWindows())
        clickAllOf(name);
    EXPECT_GT(m_clicks, 600);
    if (!GetParam().isAnswered)
        refuseAllQuestions();
}

} // namespace
