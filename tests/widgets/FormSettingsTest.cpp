/*
 * Tests that a window's state survives being saved to an ini file and loaded into another window
 * of the same name. A sample window holds one control of each supported kind; most tests save it,
 * sometimes alter the stored text to imitate damaged or foreign files, load it and compare. Window
 * values and simple controls share the section named after the window, controls with a font of
 * their own have their own sections, and the columns of a data grid go to a separate file. Docking
 * is restored by a separate call.
 */
#include "FormSettings.h"
#include "DataGrid.h"
#include "Docking.h"
#include "Host.h"
#include "Menu.h"
#include "Places.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"
#include "TickTimer.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFile>
#include <QFrame>
#include <QLineEdit>
#include <QListWidget>
#include <QSplitter>

#include <gtest/gtest.h>

namespace {

/// A window with a control of each kind.
class Window : public Form
{
public:
    explicit Window(const QString &name = u"frmReport"_qs) : Form(name)
    {
        using enum MenuRow::Kind;
        ppmMenu.build({{ITEM(mnuEngine), u"Engine", Check | On},
                       {},
                       {ITEM(mnuClasses), u"Classes", {{ITEM(mnuAllClasses), u"All"}}},
                       {ITEM(mnuVsP1), u"Vs. P1", Radio},
                       {ITEM(mnuVsCar), u"Vs. Car", Radio}});
        menus = {&ppmMenu};
        laps.addColumn(u"Lap"_qs, ColumnType::Int32);
        laps.addColumn(u"Driver"_qs, ColumnType::Text);
        // The records and their two columns must be there before setDefaultColumns, which derives
        // the grid's columns from them.
        dbgResults->setRecords(&laps);
        dbgResults->setDefaultColumns();
        cbxSort->addItems({u"Lap"_qs, u"Time"_qs});
        pnlTop->setGeometry(1, 2, 30, 40);
        splMap->addWidget(new QWidget);
        splMap->addWidget(new QWidget);
        splMap->setGeometry(0, 0, 205, 50);
        // Of the width of 205 the handle takes 5, which leaves 200 for the two panes: 100 each at
        // first, and 50 and 150 where a test asks for that.
        splMap->setHandleWidth(5);
        setWindowPosition({40, 30, 500, 300});
    }

    RecordSet laps;
    Menu ppmMenu;
    MenuItem mnuEngine, mnuClasses, mnuAllClasses, mnuVsP1, mnuVsCar;
    // add() registers a control under its name and hands it back. The keys expected in
    // keysOfEachSection follow the order of these declarations, so a control put in between
    // changes that list.
    QCheckBox *ckLive = add(u"ckLive"_qs, new QCheckBox(this));
    QLineEdit *edtCar = add(u"edtCar"_qs, new QLineEdit(u"12"_qs, this));
    TSVATimer *tmrUpdate = add(u"tmrUpdate"_qs, new TSVATimer({}, this));
    QComboBox *cbxSort = add(u"cbxSort"_qs, new QComboBox(this));
    QSplitter *splMap = add(u"splMap"_qs, new QSplitter(this));
    QFrame *pnlTop = add(u"pnlTop"_qs, new QFrame(this));
    QListWidget *lstCars = add(u"lstCars"_qs, new QListWidget(this));
    TStringGrid *sgdResults = add(u"sgdResults"_qs, new TStringGrid(this));
    TDBGrid *dbgResults = add(u"dbgResults"_qs, new TDBGrid(this));
};

class FormSettingsTest : public testing::Test
{
protected:
    // Joined into one string, so that a comparison covers the order of the keys as well as their
    // names.
    QString keys(const QString &section) const { return settings.keys(section).join(u' '); }
    QString value(const QString &key) const { return settings.text(u"frmReport"_qs, key); }

    TemporaryDataFolder folder;
    ScriptedDialogs dialogs;
    // Takes its path from DataFolder at construction, so it has to be declared after the temporary
    // folder. The path then stays, even if a test changes DataFolder.
    SettingsFile settings{DataFolder + u"velorin.ini"_qs};
    Window window;
};

// The four font keys in the order in which they are stored, shared by the sections expected below.
const QString Font = u"FontName FontSize FontStyle FontColor"_qs;

} // namespace

TEST_F(FormSettingsTest, keysOfEachSection)
{
    window.show();
    SaveFormSettings(window, settings);
    EXPECT_EQ(keys(u"frmReport"_qs),
              u"Docked Top Left Width Height Desktop FormStyle BorderStyle WindowState "
              "BorderWidth "_qs
                  + Font
                  + u" Color Visible mnuEngine mnuClasses mnuAllClasses mnuVsP1 mnuVsCar ckLive "
                    "edtCar tmrUpdate cbxSort_Items cbxSort_Text splMap_Align splMap_Top "
                    "splMap_Left"_qs);
    EXPECT_EQ(keys(u"pnlTop"_qs), u"Top Left Width Height Alignment "_qs + Font);
    EXPECT_EQ(keys(u"lstCars"_qs), u"Top Left Width Height Align "_qs + Font);
    EXPECT_EQ(keys(u"sgdResults"_qs), Font);
    // The section of a data grid holds no columns; those are in the .dbg file checked next.
    EXPECT_EQ(keys(u"dbgResults"_qs), keys(u"lstCars"_qs));
    EXPECT_TRUE(QFile::exists(DataFolder + u"frmReport_dbgResults.dbg"_qs));

    QStringList values;
    // Skips the ten keys from Docked to BorderWidth and the four of the font, so the values begin
    // with Color. The last three, 3 0 100, belong to the splitter: its Left is 100, the width of
    // the first pane.
    for (const QString &key : settings.keys(u"frmReport"_qs).mid(14))
        values += value(key);
    EXPECT_EQ(values.join(u' '), u"-16777201 1 1 0 0 0 0 0 12 1000 Lap,Time, Lap 3 0 100"_qs);
    EXPECT_EQ(value(u"FontColor"_qs), u"-16777208"_qs);

    // The file is written, so that another object reads the same.
    const SettingsFile written(settings.path());
    EXPECT_EQ(written.keys(u"frmReport"_qs), settings.keys(u"frmReport"_qs));
}

TEST_F(FormSettingsTest, windowComesBackAsItWasLeft)
{
    window.show();
    window.setBorderStyle(BorderStyle::SizeToolWindow);
    window.setStaysOnTop(true);
    window.setBorderWidth(3);
    window.setColor(0x203040);
    window.setTextColor(255);
    QFont font(u"DejaVu Serif"_qs, 17);
    font.setItalic(true);
    window.setFont(font);
    window.mnuEngine.setChecked(false);
    window.mnuVsCar.setChecked(true);
    window.ckLive->setChecked(true);
    // Holds the characters that have a meaning in an ini file, to show that the text comes back
    // unharmed.
    window.edtCar->setText(u"7=[x]"_qs);
    window.tmrUpdate->setInterval(250);
    // Both the items and the choice differ from what the constructor sets, so the loaded list must
    // replace the old one before "Pit" can be chosen.
    window.cbxSort->clear();
    window.cbxSort->addItems({u"Gap"_qs, u"Pit"_qs});
    window.cbxSort->setCurrentIndex(1);
    window.splMap->setSizes({50, 150});
    window.pnlTop->setGeometry(5, 6, 70, 80);
    window.dbgResults->moveColumn(0, 1);
    window.setWindowPosition({60, 70, 400, 250});
    SaveFormSettings(window, settings);

    // Starts with the constructor's values, so what matches below has come from the settings.
    Window other;
    int clicks = 0;
    // Loading must tick the box without emitting toggled; otherwise handlers would take it for a
    // click by the user.
    QObject::connect(other.ckLive, &QCheckBox::toggled, [&] { ++clicks; });
    other.show();
    LoadFormSettings(other, settings);
    EXPECT_EQ(other.WindowPosition(), QRect(60, 70, 400, 250));
    EXPECT_EQ(other.borderStyle(), BorderStyle::SizeToolWindow);
    EXPECT_TRUE(other.staysOnTop());
    EXPECT_EQ(other.borderWidth(), 3);
    EXPECT_EQ(other.color(), 0x203040);
    EXPECT_EQ(other.textColor(), 255);
    EXPECT_EQ(other.sgdResults->font().family(), font.family()) << "as the window";
    EXPECT_EQ(other.font().pointSize(), 17);
    EXPECT_TRUE(other.font().italic());
    EXPECT_TRUE(!other.mnuEngine.isChecked() && other.mnuVsCar.isChecked());
    EXPECT_TRUE(other.ckLive->isChecked());
    EXPECT_EQ(clicks, 0);
    EXPECT_EQ(other.edtCar->text(), u"7=[x]"_qs);
    EXPECT_EQ(other.tmrUpdate->interval(), 250);
    EXPECT_EQ(other.cbxSort->count(), 2);
    EXPECT_EQ(other.cbxSort->currentText(), u"Pit"_qs);
    EXPECT_EQ(other.splMap->sizes(), window.splMap->sizes());
    EXPECT_EQ(other.pnlTop->geometry(), QRect(5, 6, 70, 80));
    EXPECT_EQ(other.dbgResults->field(0), u"Driver"_qs);
}

TEST_F(FormSettingsTest, aMaximisedWindowKeepsItsNormalPlace)
{
    window.show();
    window.setWindowState(Qt::WindowMaximized);
    SaveFormSettings(window, settings);
    EXPECT_TRUE(window.isMaximized());
    // The state is stored as 2 while Width keeps the normal 500 and not the width of the screen,
    // so the window has a place to return to when it is restored.
    EXPECT_EQ(value(u"WindowState"_qs), u"2"_qs);
    EXPECT_EQ(value(u"Width"_qs), u"500"_qs);

    Window other;
    LoadFormSettings(other, settings);
    EXPECT_TRUE(other.isMaximized());
    EXPECT_EQ(other.WindowPosition(), QRect(40, 30, 500, 300));

    // A minimised window is stored as normal, 0, and saving also brings it back out of the
    // minimised state.
    window.setWindowState(Qt::WindowMinimized);
    SaveFormSettings(window, settings);
    EXPECT_EQ(value(u"WindowState"_qs), u"0"_qs);
    EXPECT_FALSE(window.isMinimized());
}

TEST_F(FormSettingsTest, aMaximisedWindowStaysAsItIsWhenItIsLoadedAgain)
{
    struct Counting : Window
    {
        int changes = 0;
        void changeEvent(QEvent *event) override
        {
            // The comparison adds 1 for a change of window state and 0 for other events.
            changes += event->type() == QEvent::WindowStateChange;
        }
    } other;
    other.showMaximized();
    SaveFormSettings(other, settings);
    // Maximising has itself caused such events, so the count starts after it and covers just the
    // load.
    other.changes = 0;
    LoadFormSettings(other, settings);
    EXPECT_EQ(other.changes, 0);
    EXPECT_TRUE(other.isMaximized());
}

TEST_F(FormSettingsTest, whatIsMissingOrUnreadableStays)
{
    // Each entry is unusable in its own way: no number, no truth value, an empty list, and a
    // border style out of range. The window must keep its own value for each; the font, which has
    // no keys here, must stay too.
    settings.setText(u"frmReport"_qs, u"Width"_qs, u"wide"_qs);
    settings.setText(u"frmReport"_qs, u"mnuEngine"_qs, u"yes"_qs);
    settings.setText(u"frmReport"_qs, u"cbxSort_Items"_qs, {});
    settings.setInteger(u"frmReport"_qs, u"BorderStyle"_qs, 77);
    // The section Menu and the window's own section disagree about mnuVsCar, true against false.
    settings.setBoolean(u"Menu"_qs, u"mnuVsP1"_qs, true);
    settings.setBoolean(u"Menu"_qs, u"mnuVsCar"_qs, true);
    settings.setBoolean(u"frmReport"_qs, u"mnuVsCar"_qs, false);
    const QFont font = window.font();
    LoadFormSettings(window, settings);
    EXPECT_EQ(window.WindowPosition(), QRect(40, 30, 500, 300));
    EXPECT_EQ(window.font(), font);
    EXPECT_TRUE(window.mnuEngine.isChecked());
    EXPECT_FALSE(window.mnuVsCar.isChecked()) << "the window's own section wins";
    EXPECT_EQ(window.cbxSort->count(), 2);
    EXPECT_EQ(window.borderStyle(), BorderStyle::Sizeable);
}

TEST_F(FormSettingsTest, blackTextsAreReadableInTheDark)
{
    settings.setInteger(u"sgdResults"_qs, u"FontColor"_qs, Black);
    // The theme is global. It is set before the window is built, and set back once the palette has
    // been copied, so the check reads the copy.
    setTheme(Theme::Dark);
    Window other;
    LoadFormSettings(other, settings);
    const QPalette colors = other.sgdResults->palette();
    setTheme(Theme::Light);
    EXPECT_GT(colors.color(QPalette::Text).lightness(), 200);
}

TEST_F(FormSettingsTest, aColumnFileThatCannotBeWrittenStopsNothing)
{
    QStringList failures;
    host().failed = [&](const QString &, const QString &reason) { failures += reason; };
    // Only the column file is affected: the settings object took its path earlier and still writes
    // to the folder that exists.
    const QString data = std::exchange(DataFolder, DataFolder + u"missing/"_qs);
    // Added after the data grid, whose file fails. That its text is stored shows that saving went
    // on past the failure.
    auto *edtLast = window.add(u"edtLast"_qs, new QLineEdit(u"x"_qs, &window));
    SaveFormSettings(window, settings);
    // Drops the callback, which refers to a local variable and must not outlive the test.
    host() = Host();
    DataFolder = data;
    EXPECT_EQ(failures.size(), 1);
    EXPECT_EQ(SettingsFile(settings.path()).text(u"frmReport"_qs, edtLast->objectName()), u"x"_qs);
}

TEST_F(FormSettingsTest, aDamagedColumnFileIsReportedOnce)
{
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    SaveFormSettings(window, settings);
    const QString name = DataFolder + u"frmReport_dbgResults.dbg"_qs;
    // Cuts the file to 20 bytes, so that it exists but cannot be read in full.
    ASSERT_TRUE(QFile::resize(name, 20));
    // One column in place of two, so that the count of 2 at the end shows that the default columns
    // were restored.
    window.dbgResults->setColumns({{u"Lap"_qs, u"L"_qs, 5}});
    LoadFormSettings(window, settings);
    // The first load reports the file and removes it; the second finds none and stays silent.
    LoadFormSettings(window, settings);
    host() = Host();
    EXPECT_EQ(dialogs.asked, QStringList()) << "the feed would wait";
    EXPECT_EQ(announced,
              QStringList{u"dbgResults grid cannot be restored. Error loading "
                          "frmReport_dbgResults.dbg"_qs});
    EXPECT_FALSE(QFile::exists(name));
    EXPECT_EQ(window.dbgResults->columnCount(), 2);
}

TEST_F(FormSettingsTest, dockedWindowReturnsToItsSite)
{
    Form main(u"frmMain"_qs);
    TabSite pgMaster(u"pgMaster"_qs, {}, &main);
    TabSite pgMain(u"pgMain"_qs, {}, &main);
    window.dockInto(pgMain);
    SaveFormSettings(window, settings);
    EXPECT_EQ(value(u"DockSite"_qs), u"pgMain"_qs);
    EXPECT_EQ(value(u"DockParentClass"_qs), u"TTabSheet"_qs);

    // Both tab sites lie inside the main window, so docking it there would make it its own
    // ancestor. LoadDocking must ignore the entry.
    settings.setBoolean(u"frmMain"_qs, u"Docked"_qs, true);
    LoadDocking(main, settings);
    EXPECT_FALSE(main.isDocked()) << "in itself";

    Window other;
    // This call does not dock; the stored site takes effect with LoadDocking.
    LoadFormSettings(other, settings);
    EXPECT_FALSE(other.isDocked());
    LoadDocking(other, settings);
    EXPECT_EQ(other.dockSite(), &pgMain);

    window.Undock();
    window.hide();
    SaveFormSettings(window, settings);
    EXPECT_EQ(value(u"DockSite"_qs), u"pgMain"_qs) << "from before";
    // The site's name is still stored, but the window was saved undocked and hidden. That decides:
    // other leaves its tab, is hidden and has its earlier place again.
    LoadDocking(other, settings);
    EXPECT_FALSE(other.isDocked() || other.isVisible());
    EXPECT_EQ(other.WindowPosition(), QRect(40, 30, 500, 300));
}

TEST_F(FormSettingsTest, aWindowTakesNoAbsurdSize)
{
    SaveFormSettings(window, settings);
    // The size is refused and not cut down to the screen: position and height stay as they were
    // too.
    settings.setInteger(u"frmReport"_qs, u"Width"_qs, 1'000'000);
    LoadFormSettings(window, settings);
    EXPECT_EQ(window.WindowPosition(), QRect(40, 30, 500, 300));
}

TEST_F(FormSettingsTest, aWindowStandsWhereItWasLeft)
{
    const QSize desktop = desktopRect().size();
    const int right = desktop.width(), bottom = desktop.height();
    const QString today = desktopText(), larger = u"5000x5000+0+0"_qs;
    const struct
    {
        QString desktop;
        // left is the place at saving, found the one expected after loading. On the same desktop a
        // window may hang over the right and bottom edges, but -50 is moved to 0. From a larger
        // desktop it is pushed back inside: 300 wide at right - 100 comes to right - 300. If it is
        // larger than the screen, it is cut to its size, as 4000 becomes right.
        QRect left, found;
    } cases[] = {
        {today, {right - 100, bottom - 50, 300, 200}, {right - 100, bottom - 50, 300, 200}},
        {today, {0, 0, 300, 200}, {0, 0, 300, 200}},
        {today, {-50, 100, 300, 200}, {0, 100, 300, 200}},
        {larger, {100, 50, 300, 200}, {100, 50, 300, 200}},
        {larger, {right - 100, bottom - 50, 300, 200}, {right - 300, bottom - 200, 300, 200}},
        {larger, {2000, 3000, 300, 200}, {right - 300, bottom - 200, 300, 200}},
        {larger, {100, 50, 4000, 200}, {0, 50, right, 200}},
        {larger, {100, 50, 4000, 4000}, {0, 0, right, bottom}},
    };
    for (const auto &[then, left, found] : cases) {
        Form clock(u"frmClock"_qs);
        // Without a border there is no frame whose size could shift the compared rectangles.
        clock.setBorderStyle(BorderStyle::None);
        clock.setWindowPosition(left);
        SaveFormSettings(clock, settings);
        // Replaces the desktop noted by the save, as if the window had been left on the one named
        // in the row.
        settings.setText(u"frmClock"_qs, u"Desktop"_qs, then);
        Form next(u"frmClock"_qs);
        LoadFormSettings(next, settings);
        EXPECT_EQ(next.WindowPosition(), found);
        EXPECT_TRUE(next.hasPlace());
    }
}

TEST_F(FormSettingsTest, aWindowThatWasNeverOpenHasNoPlace)
{
    Form report(u"frmUnseen"_qs);
    report.resize(300, 200);
    SaveFormSettings(report, settings);
    Form next(u"frmUnseen"_qs);
    LoadFormSettings(next, settings);
    EXPECT_FALSE(next.hasPlace()) << "it opens over the main window";
    EXPECT_EQ(next.size(), QSize(300, 200));

    // As files of before have it
    settings.deleteKey(report.name(), u"Desktop"_qs);
    for (const QString &key : {u"Top"_qs, u"Left"_qs})
        settings.setInteger(report.name(), key, 0);
    LoadFormSettings(next, settings);
    EXPECT_FALSE(next.hasPlace());
}

TEST_F(FormSettingsTest, columnsOfStringGrids)
{
    TStringGrid &grid = *window.sgdResults;
    grid.setRowTexts(0, {u"Nr"_qs, u"Gap"_qs, u"Line"_qs, u"LD"_qs, u"LSP"_qs});
    grid.setColumnWidth(1, 33);
    SaveGridColumns(grid, settings);
    EXPECT_EQ(settings.text(u"sgdResults"_qs, u"Col_1_Name"_qs), u"Gap"_qs);
    EXPECT_EQ(settings.text(u"sgdResults"_qs, u"Col_1_Width"_qs), u"33"_qs);

    TStringGrid other;
    // The object name selects the section, so this grid reads what the other one saved.
    other.setObjectName(u"sgdResults"_qs);
    other.setColumnCount(6);
    // A sixth title, beyond the five that were set in the saved grid; loading must leave it alone.
    other.setText(5, 0, u"own"_qs);
    LoadGridColumns(other, settings);
    EXPECT_EQ(other.rowTexts(0).join(u' '), u"Nr Gap Line LD LSP own"_qs);
    EXPECT_EQ(other.columnWidth(1), 33);
}
