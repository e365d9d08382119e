/*
 * Drives the setup window as a user would and checks that its controls and the program's options
 * agree in both directions. The fixture starts the program unconnected, and its helpers find a
 * control on the page in view by name or label, then type into it or click it. The walk overloads
 * take one kind of control from user to option and back, and walkEnabled applies them to a whole
 * page, including what each choice enables. Dialogs are answered in advance through m_dialogs, so
 * the answers must be set before the click that asks.
 */
#include "CarTracker.h"
#include "Fuel.h"
#include "Host.h"
#include "LapTimes.h"
#include "Numbers.h"
#include "ProgramTest.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "Setup.h"
#include "SetupPage.h"
#include "SimulatedFeed.h"
#include "StintReport.h"
#include "StringGrid.h"
#include "TimeCard.h"
#include "TimeCards.h"
#include "Track.h"
#include "WindowKinds.h"

#include <QKeyEvent>
#include <QTcpServer>

namespace {

QString labelOf(const QWidget &widget)
{
    const auto *button = qobject_cast<const QAbstractButton *>(&widget);
    return widget.accessibleName().isEmpty() && button ? button->text() : widget.accessibleName();
}

void press(QWidget &widget, Qt::Key key)
{
    QKeyEvent event(QEvent::KeyPress, key, {});
    QCoreApplication::sendEvent(&widget, &event);
}

// Selecting first makes insert replace the old text. The Return key then commits it, so a test
// that needs an unfinished entry has to insert the text itself.
void type(BoundEdit &edit, const QString &text)
{
    edit.selectAll();
    edit.insert(text);
    press(edit, Qt::Key_Return);
}

// Setting the text in code does not emit textActivated, which Qt keeps for the user's choice, so
// it is emitted by hand. A missing name ends only this helper, not the calling test.
void choose(BoundPick &pick, const QString &name)
{
    ASSERT_GE(pick.findText(name), 0) << name.toStdString();
    pick.setCurrentText(name);
    pick.textActivated(name);
}

/// The whole program, not connected, with its setup window.
class SetupWindow : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        setDecimalSeparator(u'.');
        writeFile(u"velorin.ini"_qs, "[Primary]\nAddr=127.0.0.1\nPort=1\n");
        program().settings.InitForm();
        program().window.menu.mnuConnecttoTimingScoring.setChecked(false);
        for (const WindowKind &kind : windowKinds())
            if (kind.atStart)
                windowFor(kind.name);
        host().failed = [](const QString &step, const QString &reason) {
            ADD_FAILURE() << (step + u": "_qs + reason).toStdString();
        };
    }
    // Display settings, theme and decimal separator outlast the program object, so they are put
    // back for the next test.
    void TearDown() override
    {
        ProgramTest::TearDown();
        ResetDisplaySettings();
        setTheme(Theme::Light);
        setDecimalSeparator({});
    }
    void race()
    {
        InputBuffer.append(simulatedFeed(true, 8));
        decodeInput();
        TeamCarList = CompetitorList[0].Number;
        program().options.setTeamCar();
    }
    static TfrmSetup &setup() { return *static_cast<TfrmSetup *>(windowFor(u"frmSetup"_qs)); }
    /// Of the page in view, by its name or by what the user reads.
    template <class Control>
    static Control &control(const QString &name)
    {
        // Refreshing first brings the page up to date, so a test that must see the page follow by
        // itself has to keep its reference. Only the page in view is searched, and the first match
        // wins.
        setup().RefreshSettings();
        for (Control *each : setup().currentPage()->findChildren<Control *>())
            if (each->objectName() == name || labelOf(*each) == name)
                return *each;
        throw std::logic_error("no control " + name.toStdString());
    }
    // Base is the Qt class that findChildren searches for, Control the bound class expected behind
    // it; a control of another class throws std::bad_cast.
    template <class Control, class Base>
    static Control &bound(const QString &name)
    {
        return dynamic_cast<Control &>(control<Base>(name));
    }
    static BoundEdit &edit(const QString &name) { return bound<BoundEdit, QLineEdit>(name); }
    static BoundPick &pick(const QString &name) { return bound<BoundPick, QComboBox>(name); }
    static QTableWidget &table(const QString &name) { return control<QTableWidget>(name); }
    static void click(const QString &name) { control<QAbstractButton>(name).click(); }
    // Searches the first column from the last row up, and returns -1 when no row has the key.
    static int rowOf(const QTableWidget &cells, const QString &key)
    {
        int row = cells.rowCount() - 1;
        while (row >= 0 && cells.item(row, 0)->text() != key)
            --row;
        return row;
    }

    // Each takes a control both ways: from the user to the option, and back.
    void walk(BoundCheck &box);
    void walk(BoundRadio &radio);
    void walk(BoundEdit &field);
    void walk(BoundPick &names);
    void walk(BoundColor &swatch);
    void walk(BoundList &list);
    // The overload depends on the static type, so each listed type is tried with a dynamic_cast. A
    // control that is none of them is passed over.
    template <class... Control>
    void walkAs(Bound &bound)
    {
        ((dynamic_cast<Control *>(&bound) ? walk(dynamic_cast<Control &>(bound)) : void()), ...);
    }

    void walkEnabled(QSet<Bound *> &walked);

    ScriptedDialogs m_dialogs;
};

// Clicks the box over, then restores the option from code and refreshes, so both directions are
// seen. The dialog text is set anew before each change, as both may ask: an unchecked box gets 2
// to turn on and 0 to turn off.
void SetupWindow::walk(BoundCheck &box)
{
    const bool former = box.value.get();
    ASSERT_EQ(box.isChecked(), former);
    m_dialogs.texts = {former ? u"0"_qs : u"2"_qs}; // for those that ask for a number
    box.click();
    EXPECT_EQ(box.value.get(), !former);
    EXPECT_EQ(box.isChecked(), !former);
    m_dialogs.texts = {former ? u"2"_qs : u"0"_qs};
    box.value.set(former);
    setup().RefreshSettings();
    EXPECT_EQ(box.isChecked(), former);
}

void SetupWindow::walk(BoundRadio &radio)
{
    for (int clicks = 0; clicks < 2; ++clicks) { // the second one does not turn it off
        m_dialogs.texts = {TeamCarList, u"2"_qs};
        radio.click();
        EXPECT_TRUE(radio.value.get());
        EXPECT_TRUE(radio.isChecked());
    }
    for (QRadioButton *other : radio.parentWidget()->findChildren<QRadioButton *>())
        EXPECT_EQ(other->isChecked(), other == &radio);
}

void SetupWindow::walk(BoundEdit &field)
{
    const QString former = field.value.get();
    ASSERT_EQ(field.text(), former);
    const bool isFolder = field.objectName().endsWith(u"Path");
    // The new value must differ from the former: 10 is replaced by 5, and 30 by 1.
    type(field, isFolder ? DataFolder + u"other/"_qs : former.startsWith(u'1') ? u"5"_qs : u"1"_qs);
    if (field.isRefused()) // it begins higher
        type(field, u"50"_qs);
    const QString taken = field.value.get();
    EXPECT_NE(taken, former);
    EXPECT_EQ(field.text(), taken);

    static const QStringList freeTexts{u"edtTeamCars"_qs, u"edtSessionCode"_qs,
                                       u"edtSectionName"_qs};
    // Fields of free text take anything, so only the others get nonsense. It has to colour the
    // field and leave the option at the last good value; Escape ends each attempt.
    if (!freeTexts.contains(field.objectName()))
        for (const QString &nonsense : {u"1x!"_qs, u"- 3"_qs}) {
            type(field, nonsense);
            setup().RefreshSettings();
            EXPECT_EQ(field.palette().color(QPalette::Base).name(), u"#d02828"_qs);
            EXPECT_EQ(field.value.get(), taken);
            press(field, Qt::Key_Escape);
        }
    EXPECT_TRUE(field.value.set(former));
    setup().RefreshSettings();
    EXPECT_EQ(field.text(), former);
}

void SetupWindow::walk(BoundPick &names)
{
    const QString former = names.value.get();
    // Takes the second entry, or the third if the second is already current, so that the choice is
    // a change.
    const QString other = names.itemText(names.currentIndex() == 1 ? 2 : 1);
    choose(names, other);
    EXPECT_EQ(names.value.get(), other);
    names.value.set(former);
    setup().RefreshSettings();
    EXPECT_EQ(names.currentText(), former);
}

void SetupWindow::walk(BoundColor &swatch)
{
    const auto painted = [&] { return swatch.grab().toImage().pixelColor(swatch.rect().center()); };
    const Color former = swatch.value.get();
    // Only one colour is laid out: the first click takes it, the second finds none, and the option
    // must keep 0x123456.
    m_dialogs.colors = {0x123456};
    swatch.click();
    swatch.click(); // cancelled
    EXPECT_EQ(swatch.value.get(), 0x123456);
    swatch.value.set(former);
    setup().RefreshSettings();
    EXPECT_EQ(painted(), toQColor(former));
}

void SetupWindow::walk(BoundList &list)
{
    if (list.count() < 2)
        return;
    QListWidgetItem &entry = *list.item(list.count() - 1);
    MenuItem &option = *list.submenu.findByCaption(entry.text());
    const bool former = option.isChecked();
    entry.setCheckState(former ? Qt::Unchecked : Qt::Checked);
    EXPECT_EQ(option.isChecked(), !former);
    // An option of a radio group is not turned off by clicking it again, so the first entry is
    // clicked in its place; a free option is simply clicked back.
    const bool isOneOfThem = option.radioGroup > 0;
    (isOneOfThem ? *list.submenu.findByCaption(list.item(0)->text()) : option).click();
    setup().RefreshSettings();
    EXPECT_EQ(entry.checkState() == Qt::Checked, former);
}

/// Those that are enabled now; and with each choice made, those that it enables.
void SetupWindow::walkEnabled(QSet<Bound *> &walked)
{
    std::vector<Bound *> next = setup().currentPage()->controls();
    std::erase_if(next, [&](Bound *it) { return !it->widget.isEnabled() || walked.contains(it); });
    // Radio buttons come last, so the others are walked before a radio choice changes what is
    // enabled.
    std::ranges::stable_partition(next, [](Bound *it) { return !dynamic_cast<BoundRadio *>(it); });
    // Marked before the walk, so that the recursive calls below do not take the same controls
    // again.
    walked.unite({next.begin(), next.end()});
    for (Bound *bound : next) {
        // An earlier control in this loop may have switched it off. It is unmarked, so that a
        // later pass can take it when it is enabled again.
        if (!bound->widget.isEnabled()) {
            walked.remove(bound);
            continue;
        }
        SCOPED_TRACE(labelOf(bound->widget).toStdString());
        walkAs<BoundCheck, BoundRadio, BoundEdit, BoundPick, BoundColor, BoundList>(*bound);
        // The walk leaves a box as it was found. The extra click shows what the other state
        // enables, and the second click puts it back; a radio button is already chosen after its
        // walk.
        auto *box = dynamic_cast<BoundCheck *>(bound);
        if (box)
            box->click();
        walkEnabled(walked);
        if (box)
            box->click();
    }
}

TEST_F(SetupWindow, EveryControlChangesItsOptionAndFollowsIt)
{
    race();
    windowFor(u"frmPitWindows"_qs);
    for (const QString &title : TfrmSetup::pageTitles()) {
        SCOPED_TRACE(title.toStdString());
        setup().open(title);
        const std::vector<Bound *> &controls = setup().currentPage()->controls();
        QSet<Bound *> walked;
        for (Bound *bound : controls) // these ask questions, and have a test of their own
            if (QStringList{u"ckCustomTrack"_qs, u"ckTenths"_qs}.contains(
                    bound->widget.objectName()))
                walked += bound;
        walkEnabled(walked);
        // Disabled controls are skipped in silence, so this catches those that no choice enabled.
        // Buttons and picks are exempt.
        for (Bound *bound : controls)
            EXPECT_TRUE(walked.contains(bound) || dynamic_cast<BoundButton *>(bound)
                        || dynamic_cast<BoundPick *>(bound))
                << "never enabled: " << labelOf(bound->widget).toStdString();
    }
}

TEST_F(SetupWindow, LookingAtThePagesOfAnEmptySessionOpensAndAsksNothing)
{
    const auto shownForms = [] { return std::ranges::count(Form::all(), false, &Form::isHidden); };
    const auto before = shownForms();
    for (const QString &title : TfrmSetup::pageTitles())
        setup().open(title);
    // The one more is the setup window itself; no page may open another.
    EXPECT_EQ(shownForms(), before + 1);
    EXPECT_EQ(m_dialogs.asked, QStringList());
}

TEST_F(SetupWindow, ThePageInViewFollowsByItselfButLeavesTypingAlone)
{
    setup().open(u"F3 - Lap Times");
    auto &laps = *static_cast<TF3 *>(windowFor(u"F3"_qs));
    BoundEdit &count = edit(u"edtF3LapsToAverage"_qs);
    // Kept as a reference, because another call of control would refresh the page and hide whether
    // it follows the menu by itself.
    const auto &speed = control<QCheckBox>(u"mnuShowSpeed"_qs);
    count.selectAll();
    // No Return is pressed, so the option stays at 1 while the page refreshes. Closing the window
    // commits the text, and 25% becomes 0.25.
    count.insert(u"25%"_qs);
    laps.mnuShowSpeed.click();
    EXPECT_TRUE(waitFor([&] { return speed.isChecked(); }));
    EXPECT_EQ(laps.LapsToAverage, 1);
    setup().close();
    EXPECT_EQ(laps.LapsToAverage, 0.25);
}

TEST_F(SetupWindow, TheConnectionMovesToTheServerThatIsTyped)
{
    QTcpServer first, second;
    ASSERT_TRUE(first.listen(QHostAddress::LocalHost) && second.listen(QHostAddress::LocalHost));
    program().window.menu.mnuConfig.click();
    EXPECT_EQ(edit(u"edtAddress"_qs).text(), u"127.0.0.1"_qs);
    // The system picks both ports, so they are free and differ. While disconnected, a typed port
    // starts nothing; once connected, typing the second port moves the connection without another
    // click.
    type(edit(u"edtPort"_qs), QString::number(first.serverPort()));
    EXPECT_FALSE(program().feed.isRunning());
    click(u"Connect"_qs);
    EXPECT_TRUE(waitFor([&] { return first.hasPendingConnections(); }));
    type(edit(u"edtPort"_qs), QString::number(second.serverPort()));
    EXPECT_TRUE(waitFor([&] { return second.hasPendingConnections(); }));
    EXPECT_EQ(SettingsFile(OwnSettingsFile()).integer(u"Primary"_qs, u"Port"_qs),
              second.serverPort());
    click(u"Disconnect"_qs);
    EXPECT_FALSE(program().feed.isRunning());
    EXPECT_EQ(m_dialogs.asked, QStringList());
}

TEST_F(SetupWindow, FuelFiguresReachTheCarsInEitherUnit)
{
    race();
    const TCompetitorInfo &ours = CompetitorList[0], &other = CompetitorList[1];
    program().window.menu.mnuSetFuelEconomy.click();
    table(u"sgdFuelEconomy"_qs).item(0, 1)->setText(u"4"_qs);
    click(u"mnuMetric"_qs);
    // Litres per 100 km: 235.215 / 47.043 gives 5 miles per US gallon. The car with its own figure
    // of 4 in the table keeps it.
    type(edit(u"edtGreen"_qs), u"47.043"_qs);
    EXPECT_NEAR(other.GreenFuelEconomy, 5, 0.001);
    EXPECT_EQ(ours.GreenFuelEconomy, 4);

    // A tank of 100 litres at 2.5 litres a lap lasts 40 laps.
    type(edit(u"edtCapacity"_qs), u"100"_qs);
    table(u"sgdFuelEconomy"_qs).item(0, 2)->setText(u"2.5"_qs); // litres a lap
    table(u"sgdFuelEconomy"_qs).item(0, 5)->setText(u"full"_qs);
    EXPECT_EQ(table(u"sgdFuelEconomy"_qs).item(0, 6)->text(), u"40.0"_qs);
    // Only the number is set, so the figures must come back by car number.
    TCompetitorInfo nextSession;
    nextSession.Number = ours.Number;
    getFuelEconomy(nextSession);
    EXPECT_NEAR(LapsPerTank(nextSession), 40, 0.001);

    // An emptied cell gives the car the general figure again.
    table(u"sgdFuelEconomy"_qs).item(0, 1)->setText({});
    EXPECT_EQ(ours.GreenFuelEconomy, other.GreenFuelEconomy);

    const double used = ours.LapList[ours.Laps].FuelUsed;
    type(edit(u"Track Length"_qs), u"20"_qs);
    EXPECT_GT(ours.LapList[ours.Laps].FuelUsed, used);
}

TEST_F(SetupWindow, SavedOptionsOutlastTheTemplateOfTheLayout)
{
    program().window.menu.mnuRaceRoad.click();
    program().templates.SaveTemplate(nullptr);
    // The template was saved before this option changed, so loading the layout could bring back
    // the former state.
    setup().open(u"F3 - Lap Times");
    click(u"mnuShowSpeed"_qs);
    m_dialogs.answers = {Answer::Yes};
    // Sought in the whole window, because click looks only at the page in view.
    for (QPushButton *button : setup().findChildren<QPushButton *>())
        if (button->text() == u"Save Settings")
            button->click();
    program().templates.loadCheckedLayout();
    EXPECT_TRUE(control<QCheckBox>(u"mnuShowSpeed"_qs).isChecked());
}

TEST_F(SetupWindow, AnAddedSectionGetsItsTimesAndIsKeptBesideTheMap)
{
    race();
    TrackMapFile = writeFile(u"track.map"_qs, {});
    const TSectionData like = TrackRecord.Sections[GetSectionIndex(u"S02"_qs)];
    program().window.menu.mnuTrackEditor.click();
    choose(pick(u"From Line"_qs), like.StartLine);
    choose(pick(u"To Line"_qs), like.EndLine);
    // S02 and Track are taken, and each brings one message; only Esses is added, between the same
    // lines as S02.
    for (const QString &name : {u"S02"_qs, u"Track"_qs, u"Esses"_qs}) {
        type(edit(u"edtSectionName"_qs), name);
        click(u"Add Section"_qs);
    }
    EXPECT_EQ(m_dialogs.asked.size(), 2);
    const auto timeOf = [](const QString &section) {
        const auto &times = CompetitorList.last().LapList[2].SectionTimes;
        return times.has(GetSectionIndex(section)) ? times[GetSectionIndex(section)].SectionTime
                                                   : 0;
    };
    EXPECT_TRUE(waitFor([&] { return timeOf(u"Esses"_qs) > 0; }));
    EXPECT_EQ(timeOf(u"Esses"_qs), timeOf(u"S02"_qs));

    QTableWidget &sections = table(u"sgdSections"_qs);
    // The name of another section is refused as an alias, and the old one stays.
    sections.item(rowOf(sections, u"Esses"_qs), 1)->setText(u"S02"_qs);
    EXPECT_EQ(TrackRecord.Sections[GetSectionIndex(u"Esses"_qs)].Alias, u"Esses"_qs);
    sections.item(rowOf(sections, u"Esses"_qs), 1)->setText(u"The Esses"_qs);
    EXPECT_EQ(SettingsFile(TrackDefinitionFile()).text(u"Alias"_qs, u"Esses"_qs), u"The Esses"_qs);

    QTableWidget &lines = table(u"sgdTimeLines"_qs);
    QTableWidgetItem &feet = *lines.item(rowOf(lines, like.EndLine), 1);
    // 52.8 feet are 0.01 mile, and S02 ends at this line, so it grows by as much.
    feet.setText(QString::number(feet.text().toDouble() + 52.8));
    EXPECT_NEAR(TrackRecord.Sections[GetSectionIndex(u"S02"_qs)].Length, like.Length + 0.01, 1e-4);

    sections.selectRow(rowOf(sections, u"Esses"_qs));
    click(u"Delete Section"_qs);
    LoadCustomSections();
    EXPECT_EQ(GetSectionIndex(u"Esses"_qs), -1);
}

TEST_F(SetupWindow, ARestoreCanBeAbortedAndASessionSelected)
{
    race();
    const int laps = CompetitorList[0].Laps;
    m_dialogs.files = {SessionDatabase.file()};
    program().session.ClearData();
    setup().open(u"Restore Session");
    click(u"Restore Session"_qs);
    for (const QDeadlineTimer end(10'000); !SessionLoad::isRunning() && !end.hasExpired();)
        QCoreApplication::processEvents(); // a turn at a time: the whole load is that short
    table(u"lstSessions"_qs).selectRow(0);
    click(u"Select Session"_qs);
    EXPECT_EQ(m_dialogs.asked.last(),
              u"Please abort current restore before selecting a different session."_qs);
    click(u"Abort Restore."_qs);
    EXPECT_TRUE(AbortRestore);
    // The abort takes effect only as events are processed, so the load must have ended before the
    // next selection.
    ASSERT_TRUE(waitFor([] { return !SessionLoad::isRunning(); }));

    click(u"Select Session"_qs);
    ASSERT_TRUE(waitFor([] { return !SessionLoad::isRunning(); }));
    EXPECT_EQ(TeamCarRecord().Laps, laps);
    EXPECT_TRUE(control<QLabel>(u"Open file"_qs).text().endsWith(u".abs"));
    EXPECT_TRUE(setup().findChild<QLabel *>(u"labStatus"_qs)->text().startsWith(u"Loaded Session"));
}

TEST_F(SetupWindow, WhatWouldSpoilTheSessionIsRefusedOrAsked)
{
    race();
    setup().open(u"Feed");
    // Each click asks for two texts and joins them. The first pair is no $T line, so the box stays
    // off; the second pair is taken, and a further click clears it.
    m_dialogs.texts = {u"$I,"_qs, u"\"12:00:00\""_qs, u"$T,\"Ring\",\"R\","_qs, u"\"2.5\",0"_qs};
    click(u"Custom $T"_qs);
    EXPECT_FALSE(control<QCheckBox>(u"Custom $T"_qs).isChecked());
    click(u"Custom $T"_qs);
    EXPECT_EQ(TrackDefinitionOverride, "$T,\"Ring\",\"R\",\"2.5\",0");
    click(u"Custom $T"_qs);
    EXPECT_EQ(TrackDefinitionOverride, "");

    // Answering No keeps both the precision and the cars; Yes turns it off and empties the
    // competitor list.
    m_dialogs.answers = {Answer::No, Answer::Yes};
    for (const bool isKept : {true, false}) {
        click(u"0.1 ms precision"_qs);
        EXPECT_EQ(control<QCheckBox>(u"0.1 ms precision"_qs).isChecked(), isKept);
        EXPECT_EQ(CompetitorList.isEmpty(), !isKept);
    }
}

TEST_F(SetupWindow, ItsCommandsReachCardsColumnsAndReports)
{
    race();
    const TfrmTimeCard &open = *OpenTimeCard(CompetitorList[0].Number);
    setup().open(u"F6 - Timecards");
    click(u"Weather"_qs);
    EXPECT_TRUE(open.mnuWeather.isChecked());
    // One card was open before the click and one is opened after it; both must have the option.
    EXPECT_TRUE(OpenTimeCard(CompetitorList[1].Number)->mnuWeather.isChecked());

    program().window.results.UpdateScoreboard();
    const TStringGrid &results = *program().window.results.sgdSessionResults;
    const QStringList titles = results.rowTexts(0);
    setup().open(u"Results");
    // The new column is expected at index 2, ahead of the former titles[2]; deleting right after
    // must remove that same one.
    table(u"lstColumns"_qs).selectRow(2);
    click(u"Insert Column"_qs);
    choose(pick(u"Field"_qs), u"Team"_qs);
    EXPECT_EQ(results.rowTexts(0).mid(1, 3), (QStringList{titles[1], u"Team"_qs, titles[2]}));
    click(u"Delete Column"_qs);
    EXPECT_EQ(results.rowTexts(0), titles);

    setup().open(u"Stints");
    m_dialogs.files = {DataFolder + u"stints.csv"_qs};
    click(u"Save CSV"_qs);
    EXPECT_TRUE(windowFor(u"frmStintReport"_qs)->isVisible());
    EXPECT_GT(bytesOf(DataFolder + u"stints.csv"_qs).count('\n'), 1);

    setup().open(u"Track Editor");
    click(u"Open Line Audit"_qs);
    EXPECT_TRUE(windowFor(u"frmTimeLineAudit"_qs)->isVisible());
}

} // namespace
