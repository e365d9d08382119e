/*
 * Runs a window around one grid: its menu, settings, layout, printing and export. showRecords() or
 * showTexts() must come first, as they create the grid and set m_records or m_texts, between which
 * the commands then choose. FormShow() offers the classes, fills the grid and sets its note; the
 * filter menus call refresh() when the user changes them. The layout lies in two places, the
 * settings and a column file of the record grid.
 */
#include "GridWindow.h"

#include "DataGrid.h"
#include "Dialogs.h"
#include "DockDrag.h"
#include "GridOutput.h"
#include "Guarded.h"
#include "Places.h"
#include "PrintJob.h"
#include "SettingsFile.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "ShownWork.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "WindowFont.h"

#include <QFileInfo>
#include <QVBoxLayout>

GridWindow::GridWindow(const QString &name, const QString &caption)
    : Form(name),
      mnuClasses(u"mnuClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs),
      mnuRatings(u"mnuRatings"_qs, u"Driver Ratings"_qs, u"Drivers.txt"_qs)
{
    setWindowTitle(caption);
    setDockable(true);
    canDetach = true;
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    menus = {&ppmMenu};
    // The docking entries are put together anew each time the menu opens.
    ppmMenu.onPopup = [this] { ppmMenuPopup(); };
    describeCommands();
}

void GridWindow::describeCommands()
{
    using enum MenuRow::Kind;
    describe({
        {ITEM(mnuRefresh), u"Refresh\tF5", [this] { refresh(); }},
        {ITEM(mnuPrint), u"Print\tCtrl+P", [this] { print(); }},
        {ITEM(mnuSaveCSV), u"Save CSV\tCtrl+S", [this] { saveCsv(); }},
        {ITEM(mnuCopyToClipboard), u"Copy To Clipboard\tCtrl+C", [this] { copyToClipboard(); }},
        {ITEM(mnuCopyImageToClipboard), u"Copy Image To Clipboard\tCtrl+Shift+C",
         [this] { CopyImageToClipboard(m_grid); }},
        {ITEM(mnuClose), u"Close",
         [this] {
             // Does nothing while the window is docked.
             if (!isDocked())
                 close();
         }},
        {ITEM(mnuHideColumn), u"Hide Column", Disabled, [this] { hideColumn(); }},
        {ITEM(mnuResetColumns), u"Reset Columns", [this] { resetColumns(); }},
        {ITEM(mnuSavelayout), u"Save layout", [this] { saveLayout(); }},
        {ITEM(mnuLoadLayout), u"Load Layout", [this] { loadLayout(); }},
        {ITEM(mnuSetFont), u"Set Font", [this] { chooseFont(); }},
    });
    mnuDocking.setCaption(u"Docking"_qs);

    mnuClasses.all.name = u"mnuAllClasses"_qs;
    mnuClasses.otherSection = u"frmMain"_qs;
    mnuRatings.all.name = u"mnuAllRatings"_qs;
    mnuRatings.all.autoCheck = true;
    mnuRatings.all.setChecked(true);
    // Both keep their settings under the window's name, and a changed filter fills the grid again.
    for (FilterMenu *filter : {&mnuClasses, &mnuRatings}) {
        filter->section = name();
        filter->onFilter = [this] { refresh(); };
    }
}

// Settings

void GridWindow::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void GridWindow::LoadSettings(const SettingsFile &settings)
{
    // Files of before name the font twice, or only here.
    QFont own = font();
    // The present family is the default, so a missing entry changes nothing. This comes before
    // Form::LoadSettings(), which can still set another font.
    own.setFamily(settings.text(section(), u"Font"_qs, own.family()));
    if (own.family() != font().family())
        setFont(own);
    Form::LoadSettings(settings);
    keepFit(SettingsSection::loading(settings, section()));
    m_grid->setFont({}); // the window's, whatever grids of the same name in other windows have
}

void GridWindow::SaveSettings(SettingsFile &settings)
{
    settings.setText(section(), u"Font"_qs, font().family());
    keepFit(SettingsSection::saving(settings, section()));
    Form::SaveSettings(settings);
    // Text grids have no column file, and a record grid with two columns or fewer doesn't write
    // one.
    if (!m_records || m_records->columnCount() <= 2)
        return;
    const QString file = QFileInfo(settings.path()).path() + u'/' + columnFile();
    if (!m_records->saveColumns(file))
        reportFailure("Save settings", u"Could not write "_qs + file);
}

void GridWindow::keepFit(const SettingsSection &section)
{
    // One method serves loading and saving, depending on how the section was made. QSize gives its
    // parts by value, so they go through variables and back.
    int width = m_fitted.width(), height = m_fitted.height();
    section.keep(u"FittedWidth"_qs, width);
    section.keep(u"FittedHeight"_qs, height);
    m_fitted = {width, height};
}

void GridWindow::fitTo(QSize size)
{
    // The same wish again changes nothing, so filling the grid anew doesn't undo a size that was
    // set since.
    if (size == std::exchange(m_wanted, size))
        return;
    // A side that differs from what the last fit made of it was sized by someone else and is kept.
    // Fitted to 400 x 300 and then widened to 500, a wish for 450 x 350 gives 500 x 350. As long
    // as nothing was fitted, 0, the wish counts.
    const bool hasOwnWidth = m_fitted.width() > 0 && width() != m_fitted.width();
    const bool hasOwnHeight = m_fitted.height() > 0 && height() != m_fitted.height();
    size = {hasOwnWidth ? width() : size.width(), hasOwnHeight ? height() : size.height()};
    makeRoomToGrow(*this, size);
    sizeWithinScreen(*this, size);
    // Stores what the window really got, which the screen may have limited. A side of its own
    // keeps the old value, so it still differs next time.
    if (!hasOwnWidth)
        m_fitted.setWidth(width());
    if (!hasOwnHeight)
        m_fitted.setHeight(height());
}

QString GridWindow::columnFile() const
{
    // Window and grid both go into the name, so that windows whose grids are named alike don't
    // share a file.
    return name() + u'_' + m_grid->objectName() + u".dbg"_qs;
}

void GridWindow::saveLayout()
{
    SettingsFile settings(OwnSettingsFile());
    SaveSettings(settings);
}

void GridWindow::loadLayout()
{
    if (m_records)
        m_records->loadColumns(DataFolder + columnFile());
}

// The grid

void GridWindow::setGrid(const QString &gridName, Grid *grid)
{
    m_grid = add(gridName, grid);
    layout()->addWidget(grid);
    setFocusProxy(grid);
    setPopupMenu(*grid, &ppmMenu);
    // Runs on every press, before the menu's command can be chosen. Only a right press on a column
    // enables Hide Column; a press with another button, or outside the cells, where the column is
    // -1, disables it.
    grid->onMouseDown = [this](int column, int, Qt::MouseButton button) {
        m_activeColumn = button == Qt::RightButton ? column : -1;
        mnuHideColumn.setEnabled(m_activeColumn >= 0);
    };
    // Title rows have no car, so carAt() is asked only about rows below them.
    grid->onDoubleClick = [this](int, int row) {
        const QString car = row < m_grid->fixedRows() ? QString() : carAt(row);
        if (!car.isEmpty())
            shell().showTimeCard(car);
    };
}

TDBGrid &GridWindow::showRecords(RecordSet &records)
{
    // Made without a parent; addWidget() in setGrid() makes it a child of the window, which then
    // deletes it.
    m_records = new TDBGrid;
    setGrid(u"dbgResults"_qs, m_records);
    m_records->setRecords(&records);
    m_records->setDefaultColumns();
    return *m_records;
}

TStringGrid &GridWindow::showTexts()
{
    m_texts = new TStringGrid;
    setGrid(u"sgdResults"_qs, m_texts);
    return *m_texts;
}

void GridWindow::FormShow()
{
    const QStringList classes = shell().classNames();
    // With one class or none there is nothing to choose, and showsClass() then lets everything
    // through.
    mnuClasses.setVisible(classes.size() > 1);
    if (mnuClasses.isVisible())
        mnuClasses.offer(classes);
    // Comes after the class menu is up to date, as showsClass() answers by it.
    fillGrid();
    m_grid->setNote(note());
    if (!m_records)
        return;
    // Only when there are none, so that a loaded layout isn't replaced.
    if (m_records->columnCount() == 0)
        m_records->setDefaultColumns();
    m_records->refresh();
}

bool GridWindow::showsClass(const QString &name)
{
    // A name that is empty can't be picked in the menu, so it passes.
    return !mnuClasses.isVisible() || name.isEmpty() || mnuClasses.passes(name);
}

// Commands

void GridWindow::ppmMenuPopup()
{
    fillDockMenu(mnuDocking, *this);
}

void GridWindow::print()
{
    // Shared with the step function below, which keeps the job alive after this method has
    // returned.
    const auto job = std::make_shared<PrintJob>();
    if (!job->begin(windowTitle()))
        return;
    job->printsInSteps = true;
    printInto(*job, 0);
    workOnShown(*m_grid, u"Printing"_qs, [job] { return job->step(); });
}

void GridWindow::printInto(PrintJob &job, int fontSize)
{
    const QString title = printTitle(windowTitle());
    if (m_records)
        job.print(*m_records, title,
                  {.fontSize = fontSize,
                   .numbersAsTimes = shell().showsMinutes(),
                   .digits = shell().timeDigits()});
    else
        job.print(*m_texts, title, {.fontSize = fontSize});
}

void GridWindow::saveCsv()
{
    const QString file = dialogs().saveFile(
        {.title = u"Save CSV"_qs, .filter = u"CSV|*.csv|All Files|*.*"_qs, .extension = u"csv"_qs});
    if (file.isEmpty())
        return;
    // Records are saved with all their fields, also those in hidden columns; a text grid is saved
    // as it is shown.
    if (m_records)
        SaveDataSetToCSV(*m_records, file);
    else
        SaveGridToCSV(*m_texts, file);
}

void GridWindow::copyToClipboard()
{
    if (m_records)
        CopyGridToClipboard(*m_records);
    else
        CopyGridToClipboard(*m_texts);
}

void GridWindow::hideColumn()
{
    // Width 0 is how the grid hides a column.
    if (m_activeColumn >= 0)
        m_grid->setColumnWidth(m_activeColumn, 0);
}

void GridWindow::resetColumns()
{
    // The layout is saved last, so that the file gets the default columns and not the ones before.
    refresh();
    if (m_records)
        m_records->setDefaultColumns();
    saveLayout();
}

void GridWindow::chooseFont()
{
    // Empty when no font was chosen; the window then stays as it is.
    const std::optional<QFont> chosen = dialogs().font(font());
    if (!chosen)
        return;
    setFontOfWindow(*this, *chosen);
    refresh();
}
