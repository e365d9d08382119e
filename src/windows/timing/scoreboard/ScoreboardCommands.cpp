#include "CarColors.h"
#include "CheckMarks.h"
#include "ColumnSets.h"
#include "ColumnTitles.h"
#include "Dialogs.h"
#include "FieldList.h"
#include "GridOutput.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Places.h"
#include "PrintJob.h"
#include "Scoreboard.h"
#include "SessionPanel.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "ShownCars.h"
#include "ShownWork.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QGuiApplication>
#include <QScreen>

// What the user does with a scoreboard

namespace {

Dialogs::FileRequest columnSetRequest(const QString &title, const QString &proposed = {})
{
    return {.title = title,
            .filter = u"Fields|*.fields|All Files|*.*"_qs,
            .name = proposed,
            .folder = DataFolder,
            .extension = u".fields"_qs};
}

void saveColumnSet(const QString &file, const QStringList &titles)
{
    if (!saveColumnTitles(file, titles))
        dialogs().message(u"Can't write "_qs + file);
}

void invertMark(const QString &number)
{
    if (TCompetitorInfo *car = liveCar(number); car && setCheckMarks({car}, !car->Selected))
        announceChange(Change::Selection);
}

} // namespace

void TF7::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this] { toggleMenuItem(); };
    ppmMenu.build({
        {ITEM(mnuRefresh), u"Refresh\tF5", [this] { rebuild(); }},
        {ITEM(mnuEditColumn), u"Edit Column", [this] { EditColumn(); }},
        {ITEM(mnuAddColumn), u"Insert Column", [this] { InsertColumn(); }},
        {ITEM(mnuDeleteColumn), u"Delete Column", [this] { DeleteColumn(); }},
        {},
        {ITEM(mnuFullScreen), u"Full Screen", [this] { fillScreen(); }},
        {ITEM(mnuSetFont), u"Results Font", [this] { chooseFont(*this); }},
        {ITEM(mnuSessionFont), u"Session Font", [this] { chooseFont(pnlSessionInfo); }},
        {ITEM(mnuTopRow), u"TopRow", [this] { setTopRow(); }},
        {ITEM(mnuApplyToAll), u"Apply To All", [this] { applyToAll(); }},
        {ITEM(mnuBackgroundColor), u"Background Color", [this] { chooseBackground(); }},
        {},
        &mnuPrint,
        &mnuSaveCSV,
        {ITEM(mnuSaveFields), u"Save Fields", [this] { SaveFields(); }},
        {ITEM(mnuLoadFields), u"Load Fields", [this] { LoadFields(); }},
        {ITEM(mnuCopyFieldsfromSessionResults), u"Copy Fields from Session Results",
         [this] {
             if (const TStringGrid *results = shell().resultsGrid())
                 chooseTitles(results->rowTexts(0));
         }},
        &mnuCopyToClipboard,
        &mnuClose,
        {},
        {ITEM(mnuAutoDisplayMode), u"Auto Display Mode", Check | On, option},
        {ITEM(mnuAutosize), u"Autosize", Check, option},
        {ITEM(mnuShowAll), u"Show All Cars", Check | On, option},
        {ITEM(mnuShadeRows), u"Shade Rows", Check | On, option},
        {ITEM(mnuGridBorders), u"Grid borders", Check, option},
        {ITEM(mnuHideBorders), u"Hide Borders", Check, option},
        {ITEM(mnuShowSpeed), u"ShowAsSpeed", Check, option},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes", Check, option},
        &mnuClasses,
        {ITEM(mnuResetColumnWidths), u"Reset Column Widths",
         [this] {
             m_ownWidths.clear();
             rebuild();
             saveLayout();
         }},
        &mnuDocking,
    });
    setPopupMenu(*this, &ppmMenu);
    cbxFieldList.setMaxVisibleItems(MostColumns);
    cbxFieldList.onChosen = [this](const QString &code, bool isListed) {
        ChangeField(code, isListed);
    };
    pnlSessionInfo.onLogoDoubleClick = [this] { setDefaultLogo(); };
    pnlSessionInfo.onDoubleClick = [this] { setBorders(mnuHideBorders.isChecked()); };
}

// The mouse

void TF7::listenTo(TStringGrid &grid)
{
    grid.setFixed(0, 1);
    grid.onMouseDown = [this](int column, int, Qt::MouseButton) {
        if (!cbxFieldList.isVisible())
            m_clickedColumn = column;
    };
    grid.onMouseUp = [this, &grid](int column, int row, Qt::MouseButton button) {
        released(grid, column, row, button);
    };
    grid.onDoubleClick = [this, &grid](int column, int row) { doubleClicked(grid, column, row); };
    grid.onColumnMoved = [this, &grid](int, int) { chooseTitles(grid.rowTexts(0)); };
    grid.onColumnResized = [this, &grid](int column) {
        m_ownWidths[grid.text(column, 0)] = roundToInt32(grid.columnWidth(column) / enlargement());
        for (TStringGrid *each : {&sgdResults, &sgdResults2})
            each->setColumnWidth(column, grid.columnWidth(column));
        saveLayout();
    };
}

void TF7::released(TStringGrid &grid, int column, int row, Qt::MouseButton button)
{
    const QString number = m_numbers[&grid].value(row - 1);
    if (button != Qt::LeftButton || number.isEmpty())
        return;
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    const bool isOnNumber = grid.text(column, 0) == u"Nr";
    if (isOnNumber && keys & Qt::ControlModifier)
        askForCarColors(number);
    if (isOnNumber && keys & Qt::ShiftModifier)
        invertMark(number);
    if (keys & Qt::ControlModifier)
        shell().addToTimeCard(number);
}

void TF7::doubleClicked(TStringGrid &grid, int column, int row)
{
    if (row == 0) {
        m_sort.choose(grid.text(column, 0));
        refresh();
        grid.setTopRow(1);
    } else if (const QString number = m_numbers[&grid].value(row - 1); !number.isEmpty()) {
        shell().showTimeCard(number);
    }
}

/// On the margin around panel and grids.
void TF7::mouseDoubleClickEvent(QMouseEvent *)
{
    if (isDocked())
        return;
    if (!mnuHideBorders.isChecked()) {
        m_normalPlace = normalGeometry();
        setBorders(false);
        return setWindowState(Qt::WindowMaximized);
    }
    leaveFullScreen();
}

void TF7::leaveFullScreen()
{
    // The desktop gives the former place back only later, and not to a window with another frame.
    const QRect former = std::exchange(m_normalPlace, {});
    m_keepsLetters = false;
    const QRect place = former.isEmpty() ? WindowPosition() : former;
    setWindowState(Qt::WindowNoState);
    setWindowPosition(place);
    KeepFormOnScreen(*this); // the settings may be those of another desktop
    setBorders(true);
}

// Columns

void TF7::InsertColumn()
{
    m_clickedColumn = insertGridColumn(sgdResults, m_clickedColumn);
    EditColumn();
    refresh();
}

void TF7::EditColumn()
{
    if (m_clickedColumn < 0 || m_clickedColumn >= sgdResults.columnCount())
        return;
    QStringList codes = scoreboardCodes() + titles(); // whoever leaves a title alone keeps it
    codes.removeAll(QString());
    codes.removeDuplicates();
    codes.sort(Qt::CaseInsensitive);
    cbxFieldList.openOver(m_clickedColumn, codes);
}

void TF7::ChangeField(const QString &code, bool isListed)
{
    if (!isListed)
        return DeleteColumn();
    if (code == sgdResults.text(m_clickedColumn, 0))
        return;
    sgdResults.setText(m_clickedColumn, 0, code);
    chooseTitles(titles());
}

void TF7::DeleteColumn()
{
    const bool wasNew = sgdResults.text(m_clickedColumn, 0).isEmpty();
    if (!deleteGridColumn(sgdResults, std::exchange(m_clickedColumn, -1)))
        return;
    wasNew ? rebuild() : chooseTitles(titles());
}

/// In "Auto Display Mode" they are those of every session of this kind from then on.
void TF7::chooseTitles(const QStringList &chosen)
{
    const QStringList codes = asScoreboardTitles(chosen);
    if (codes.isEmpty())
        return;
    if (mnuAutoDisplayMode.isChecked())
        saveColumnSet(DefaultColumnSetFile(SessionRecord), codes);
    else
        m_chosenTitles = codes;
    SetDefaultLayout();
    refresh();
    saveLayout();
}

void TF7::SaveFields()
{
    const QString file = dialogs().saveFile(
        columnSetRequest(u"Save Fields"_qs, DefaultColumnSetFile(SessionRecord)));
    if (!file.isEmpty())
        saveColumnSet(file, titles());
}

void TF7::LoadFields()
{
    const QString file = dialogs().openFile(columnSetRequest(u"Load Fields"_qs));
    if (file.isEmpty())
        return;
    if (const std::optional<QStringList> stored = readColumnSet(file))
        chooseTitles(*stored);
    else
        dialogs().message(u"Can't read "_qs + file);
}

/// What leaves the window has the rows of both grids, in one.
void TF7::takeAllRows(const std::function<void()> &output)
{
    const int rows = sgdResults.rowCount(),
              more = sgdResults2.isHidden() ? 1 : sgdResults2.rowCount();
    sgdResults.setRowCount(rows + more - 1);
    for (int row = 1; row < more; ++row) {
        for (int column = 0; column < sgdResults.columnCount(); ++column) {
            const CellView cell = sgdResults2.cell(column, row);
            sgdResults.setCell(column, rows + row - 1, sgdResults2.text(column, row), cell.look,
                               cell.text);
        }
    }
    output();
    finishWorkOn(sgdResults);
    sgdResults.setRowCount(rows);
}

void TF7::printInto(PrintJob &job, int fontSize)
{
    takeAllRows([&] {
        GridWindow::printInto(job, fontSize);
        job.finishRows();
    });
}

void TF7::copyToClipboard()
{
    takeAllRows([this] { GridWindow::copyToClipboard(); });
}

void TF7::saveCsv()
{
    const QString file = dialogs().saveFile({.title = u"Save CSV"_qs,
                                             .filter = u"CSV|*.csv|All Files|*.*"_qs,
                                             .folder = LogFolder,
                                             .extension = u"csv"_qs});
    if (!file.isEmpty())
        takeAllRows([&] { SaveGridToCSV(sgdResults, file); });
}

void TF7::applyToAll()
{
    const std::vector<MenuItem *> &items = ppmMenu.root.items();
    for (Form *form : Form::all()) {
        auto *other = dynamic_cast<TF7 *>(form);
        if (!other || other == this)
            continue;
        for (size_t item = 0; item < items.size(); ++item)
            other->ppmMenu.root.items()[item]->setChecked(items[item]->isChecked());
        if (!mnuAutoDisplayMode.isChecked())
            other->m_chosenTitles = asScoreboardTitles(titles());
        other->setFont(font());
        other->pnlSessionInfo.setFont(pnlSessionInfo.font());
        other->toggleMenuItem();
        other->saveLayout();
    }
}

// The look

void TF7::chooseFont(QWidget &part)
{
    if (const std::optional<QFont> chosen = dialogs().font(part.font())) {
        part.setFont(*chosen);
        m_keepsLetters |= &part == this && fillsScreen(*this);
        rebuild();
    }
}

void TF7::chooseBackground()
{
    m_background = dialogs().color(m_background).value_or(m_background);
    refresh();
}

void TF7::setDefaultLogo()
{
    const QString section = u"F7"_qs, key = u"Logo1"_qs;
    const QString file =
        dialogs().openFile({.title = u"Logo"_qs,
                            .filter = u"Pictures|*.png *.bmp *.jpg *.jpeg|All Files|*.*"_qs,
                            .name = SettingsFile(MainSettingsFile()).text(section, key)});
    const QPixmap logo(file);
    if (logo.isNull())
        return;
    pnlSessionInfo.setLogo(logo);
    SettingsFile settings(OwnSettingsFile());
    settings.setText(section, key, file);
    settings.save();
}

void TF7::setTopRow()
{
    const QString title = u"Top Row"_qs;
    toInteger(dialogs().inputBox(title, title, QString::number(TopRow)).trimmed(), TopRow);
    rebuild();
}

void TF7::setBorders(bool shown)
{
    mnuHideBorders.setChecked(!shown);
    toggleMenuItem();
}

void TF7::fillScreen()
{
    const QRect monitor = screen()->geometry();
    Undock();
    if (m_normalPlace.isEmpty())
        m_normalPlace = normalGeometry();
    setWindowState(Qt::WindowNoState);
    mnuAutosize.setChecked(false); // it would take the size back
    setBorders(false);
    setGeometry(monitor);
}
