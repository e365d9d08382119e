#include "FeedSettings.h"
#include "SettingsTable.h"
#include "Snapshot.h"
#include "WholeProgramTest.h"

#include <QApplication>
#include <QBuffer>
#include <QDir>
#include <QPrinter>

namespace {

using namespace std::chrono_literals;

/// Agrees to everything, takes what is proposed, and opens what it has saved before.
class AgreeableUser : public Dialogs
{
public:
    void message(const QString &) override {}
    Answer ask(const Question &question) override { return question.offered.front(); }
    bool inputQuery(const QString &, const QString &, QString &text) override
    {
        if (text.isEmpty())
            text = TeamCarList.section(u',', 0, 0);
        return true;
    }
    std::optional<Color> color(Color, const QString &) override { return 0x336699; }
    std::optional<QFont> font(const QFont &) override { return QFont(u"Serif"_qs, 11); }
    bool printer(QPrinter &printer) override
    {
        printer.setOutputFileName(DataFolder + u"printed.pdf"_qs);
        return true;
    }
    QString chooseFile(const FileRequest &request, bool isNew) override
    {
        if (!isNew && QFileInfo(request.name).isFile())
            return request.name;
        QFile file(DataFolder + u"saved"_qs + extensionOf(request));
        EXPECT_TRUE(isNew || file.open(QIODevice::ReadWrite)); // an empty one, unless it was saved
        return file.fileName();
    }

private:
    static QString extensionOf(const FileRequest &request)
    {
        const auto types = SetDialogFileTypes(request.filter);
        const QString mask = types.empty() ? u"*.*"_qs : types.front().second.section(u';', 0, 0);
        return mask == u"*.*" ? u".txt"_qs : mask.mid(mask.lastIndexOf(u'.'));
    }
};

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

    void clickAllOf(const QString &formName)
    {
        for (size_t index = 0; index < form(formName).menus.size(); ++index)
            clickAllBelow({formName, index, {}});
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
            for (const Path &path : asking)
                reach(path); // some menus are made when they open
        State before = state();
        for (const auto &[window, asking] : m_asking) {
            SCOPED_TRACE(window.toStdString());
            for (const Path &path : asking)
                if (MenuItem *item = reach(path))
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
    /// Where an item is. A click may free its window or rebuild its menu, so no pointer is kept.
    struct Path
    {
        QString form;
        size_t menu;
        std::vector<size_t> items;
    };
    std::map<QString, std::vector<Path>> m_asking; ///< by their window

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

    Form &form(const QString &name)
    {
        if (!Form::byName(name))
            openEveryWindow(program().window);
        Form *found = Form::byName(name);
        if (!found)
            throw std::runtime_error(name.toStdString() + " can't be opened again");
        found->bringUp();
        return *found;
    }

    /// Opens the menus on the way to it, as the user does. Null behind the last item.
    MenuItem *reach(const Path &path)
    {
        Menu &menu = *form(path.form).menus[path.menu];
        if (menu.onPopup)
            menu.onPopup();
        MenuItem *item = &menu.root;
        for (const size_t index : path.items) {
            if (item->onClick)
                item->onClick(item);
            if (index >= item->items().size())
                return nullptr;
            item = item->items()[index];
        }
        return item;
    }

    void clickAllBelow(Path path)
    {
        for (path.items.push_back(0); MenuItem *item = reach(path); ++path.items.back()) {
            if (!item->isVisible() || !item->isEnabled() || item->isSeparator()
                || item == &program().window.menu.mnuExit)
                continue;
            if (item->items().empty())
                click(path, *item);
            else
                clickAllBelow(path);
        }
    }

    void click(const Path &path, MenuItem &item)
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

    QStringList names;
    for (const Form *form : Form::all())
        if (!form->isHidden())
            names.prepend(form->name()); // the main window's commands change the most
    for (const QString &name : std::as_const(names))
        clickAllOf(name);
    EXPECT_GT(m_clicks, 600);
    if (!GetParam().isAnswered)
        refuseAllQuestions();
}

} // namespace
