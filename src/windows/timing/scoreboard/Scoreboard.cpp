#include "Scoreboard.h"

#include "CarFigures.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "FieldList.h"
#include "FormSettings.h"
#include "Model.h"
#include "Numbers.h"
#include "Places.h"
#include "RowColors.h"
#include "RunningOrders.h"
#include "ScoreboardLook.h"
#include "SessionPanel.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QBoxLayout>
#include <QFileInfo>

namespace {

const QString Caption = u"F7 - Scoreboard"_qs;
constexpr int SpareWidth = 10; ///< of a column, beside its longest text

/// Another kind of session has other columns.
QStringList layoutKey(const TSessionInfo &session)
{
    return {session.SessionCode,
            session.RunType,
            session.Series,
            QString::number(session.QualifyingLaps),
            QString::number(TrackRecord.IsOval),
            QString::number(IsRankedBySeries())};
}

/// That of the series, else the one that the user has chosen.
QPixmap logoOf(const TSessionInfo &session)
{
    const QPixmap ofSeries(DataFolder + u"images/%1.bmp"_qs.arg(MakeSafeName(session.Series)));
    return ofSeries.isNull() ? QPixmap(SettingsFile(MainSettingsFile()).text(u"F7"_qs, u"Logo1"_qs))
                             : ofSeries;
}

int neededWidth(const TStringGrid &grid, int column)
{
    int width = grid.text(column, 0) == u"P" ? grid.textWidth(u"X XX"_qs) : 0;
    for (int row = 0; row < grid.rowCount(); ++row) {
        const QPixmap *picture = grid.look(column, row).picture.get();
        width = std::max(
            width,
            grid.contentWidth(column, row)
                + (picture ? Grid::pictureSize(*picture, grid.rowHeight(row)).width() : 0));
    }
    return width + std::max(SpareWidth, grid.textHeight() * 2 / 3); // large figures need more
}

/// Also behind the last column and below the last row.
void setBackground(Grid &grid, Color color)
{
    if (QPalette colors = grid.palette(); colors.color(QPalette::Window) != toQColor(color)) {
        colors.setColor(QPalette::Window, toQColor(color));
        grid.setPalette(colors);
    }
}

} // namespace

TF7::TF7()
    : GridWindow(u"F7"_qs, Caption),
      sgdResults(showTexts()),
      sgdResults2(*new TStringGrid),
      pnlSessionInfo(*new SessionPanel),
      cbxFieldList(*new FieldList(sgdResults)),
      RowSpace(::RowSpace),
      m_body(new QBoxLayout(QBoxLayout::LeftToRight))
{
    auto *grids = new QHBoxLayout;
    grids->setSpacing(SpareWidth);
    layout()->removeWidget(&sgdResults);
    static_cast<QBoxLayout *>(layout())->addLayout(m_body);
    m_body->addWidget(&pnlSessionInfo);
    m_body->addLayout(grids, 1);
    for (TStringGrid *grid : {&sgdResults, &sgdResults2}) {
        grids->addWidget(grid, 1);
        grid->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        listenTo(*grid);
    }
    sgdResults2.hide();
    buildMenu();

    if (const TStringGrid *results = shell().resultsGrid())
        setFont(results->font());
    setBorderWidth(10);
    setStaysOnTop(true);
    resize(QSize(940, 742).boundedTo(desktopRect().size() * 0.9)); // on a laptop too
}

// Settings

/// The window that is there from the start shares it with the first numbered one.
QString TF7::optionsSection() const
{
    return u"TimingWindow_%1"_qs.arg(Tag);
}

void TF7::FormCreate()
{
    const SettingsFile settings(MainSettingsFile());
    if (isNumbered()) // whoever opens it says which settings follow
        return LoadMenuChecks(ppmMenu.root, settings, u"F7"_qs);
    LoadSettings(settings);
    setVisible(settings.boolean(section(), u"Visible"_qs) || isDocked());
}

void TF7::LoadSettings(const SettingsFile &settings)
{
    mnuClasses.section = optionsSection();
    offerClasses(mnuClasses);
    m_chosenTitles = storedTitles(settings, optionsSection());
    m_rebuildPending = true;
    m_normalPlace = {};
    GridWindow::LoadSettings(settings);
    toggleMenuItem();
}

void TF7::SaveSettings(SettingsFile &settings)
{
    mnuClasses.section = optionsSection(); // saving may have given it another number
    if (!m_rebuildPending && !mnuAutoDisplayMode.isChecked())
        m_chosenTitles = asScoreboardTitles(titles());
    if (isNumbered() || !isHidden())
        storeTitles(settings, optionsSection(), m_chosenTitles);
    GridWindow::SaveSettings(settings);
}

void TF7::keepOptions(const SettingsSection &section)
{
    QFont panelFont = pnlSessionInfo.font();
    QString family = panelFont.family();
    int size = panelFont.pointSize();
    bool maximized = isMaximized();
    if (section.keep(u"Maximized"_qs, maximized) && maximized)
        setWindowState(Qt::WindowMaximized);
    int left, top, width, height;
    m_normalPlace.getRect(&left, &top, &width, &height);
    section.keep(u"NormalLeft"_qs, left);
    section.keep(u"NormalTop"_qs, top);
    section.keep(u"NormalWidth"_qs, width);
    section.keep(u"NormalHeight"_qs, height);
    m_normalPlace.setRect(left, top, width, height);
    section.keep(u"KeepLetters"_qs, m_keepsLetters);
    keepWidths(section, m_ownWidths);
    section.keep(u"Background"_qs, m_background);
    section.keep(u"RowSpace"_qs, RowSpace);
    section.keep(u"TopRow"_qs, TopRow);
    section.keep(u"SessionFontName"_qs, family);
    section.keep(u"SessionFontSize"_qs, size);
    panelFont.setFamily(family);
    panelFont.setPointSize(std::max(1, size));
    pnlSessionInfo.setFont(panelFont);
}

/// The end of the program hides it too: which windows come back is for the saved layout to say.
void TF7::FormHide()
{
    SettingsFile settings(OwnSettingsFile());
    const bool isWanted = settings.boolean(section(), u"Visible"_qs, isNumbered());
    SaveSettings(settings);
    settings.setBoolean(section(), u"Visible"_qs, isWanted);
    settings.save();
    GridWindow::FormHide();
}

// The layout

void TF7::onChange(Changes changes, int car)
{
    m_rebuildPending |= changes.testAnyFlags(Change::Track | Change::Cleared);
    GridWindow::onChange(changes, car);
}

void TF7::FormResize()
{
    refreshSoon();
}

/// Rows and columns begin anew, whoever has chosen the font.
void TF7::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange) {
        m_ownWidths.clear();
        m_rebuildPending = true;
    }
    GridWindow::changeEvent(event);
}

void TF7::toggleMenuItem()
{
    if (!mnuHideBorders.isChecked() && !m_normalPlace.isEmpty())
        return leaveFullScreen();
    mnuClasses.file = QFileInfo(OwnSettingsFile()).fileName();
    mnuClasses.onlyOne = mnuExcludeOtherClasses.isChecked();
    setBorderStyle(mnuHideBorders.isChecked() ? BorderStyle::None : BorderStyle::Sizeable);
    rebuild();
}

void TF7::rebuild()
{
    m_rebuildPending = true;
    refresh();
}

QStringList TF7::titles() const
{
    return sgdResults.rowTexts(0);
}

void TF7::SetDefaultLayout()
{
    const TSessionInfo &session = SessionRecord;
    const bool isAutomatic = mnuAutoDisplayMode.isChecked();
    const bool isDouble = isAutomatic && isKnockoutQualifying(session);
    m_rebuildPending = false;
    setWindowTitle(TopRow > 0 ? u"Top Row [%1]"_qs.arg(TopRow) : Caption);
    if (std::exchange(m_laidOutFor, layoutKey(session)) != layoutKey(session) && isAutomatic)
        m_sort = {};
    pnlSessionInfo.setLogo(logoOf(session));
    pnlSessionInfo.loadFlag();
    pnlSessionInfo.setStrip(isDouble);
    pnlSessionInfo.setVisible(isAutomatic);
    sgdResults2.setVisible(isDouble);
    m_body->setDirection(isDouble ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight);

    const TStringGrid *results = shell().resultsGrid();
    const QStringList titles = isAutomatic ? automaticTitles(session)
        : m_chosenTitles.isEmpty() ? firstTitles(results ? results->rowTexts(0) : QStringList())
                                   : m_chosenTitles;
    for (TStringGrid *grid : {&sgdResults, &sgdResults2}) {
        grid->setColumnCount(int(titles.size()));
        grid->setRowTexts(0, titles);
        grid->setDefaultColumnWidth(SpareWidth);
        grid->setDefaultRowHeight(std::max(1, grid->textHeight() + RowSpace + 2));
        grid->setGridLineWidth(mnuGridBorders.isChecked() ? 1 : 0);
        grid->setVerticalScrollBarPolicy(TopRow > 0 ? Qt::ScrollBarAlwaysOff
                                                    : Qt::ScrollBarAsNeeded);
        grid->setHorizontalScrollBarPolicy(grid->verticalScrollBarPolicy());
    }
}

/// Until the next layout they only grow: a board that twitches can't be read.
void TF7::AutosizeColumns()
{
    for (int column = 0; column < sgdResults.columnCount(); ++column) {
        const auto own = m_ownWidths.constFind(sgdResults.text(column, 0));
        const int width = own != m_ownWidths.cend()
            ? roundToInt32(*own * enlargement())
            : std::max({sgdResults.columnWidth(column), neededWidth(sgdResults, column),
                        sgdResults2.isHidden() ? 0 : neededWidth(sgdResults2, column)});
        sgdResults.setColumnWidth(column, width);
        sgdResults2.setColumnWidth(column, width);
    }
}

/// "Autosize": the window is as large as its rows and columns.
void TF7::followContents()
{
    if (!mnuAutosize.isChecked() || cbxFieldList.isVisible() || isDocked() || isMaximized())
        return;
    const int grids = sgdResults2.isHidden() ? 1 : 2;
    const QSize cells = sgdResults.contentSize();
    resize(sgdResults.x() + grids * (cells.width() + SpareWidth) + borderWidth(),
           sgdResults.y() + cells.height() + sgdResults.defaultRowHeight() + borderWidth());
}

/// Of the letters in the grids against the window's own.
double TF7::enlargement() const
{
    return double(sgdResults.font().pointSize()) / std::max(1, font().pointSize());
}

/// Whoever fills a screen with the board wants to read it from afar. With a top row it shows as
/// many cars as there is room for: larger letters would take some away.
void TF7::fitLetters(int cars)
{
    const int own = font().pointSize(), now = sgdResults.font().pointSize();
    int size = own;
    if (fillsScreen(*this) && !m_keepsLetters && TopRow <= 0) {
        const int rowHeight = sgdResults.defaultRowHeight() + sgdResults.gridLineWidth();
        const double fitting =
            std::min(double(sgdResults.width()) / sgdResults.contentSize().width(),
                     double(sgdResults.height()) / ((wantedRows(cars) + 1) * rowHeight));
        size = std::max(own, int(now * fitting));
        if (size == now + 1) // widths don't grow evenly: it could go back and forth
            size = now;
    }
    if (size == now)
        return;
    QFont letters = font();
    letters.setPointSize(size);
    for (TStringGrid *grid : {&sgdResults, &sgdResults2})
        grid->setFont(size == own ? QFont() : letters);
    m_rebuildPending = true;
    refreshSoon();
}

// The fill

void TF7::fillGrid()
{
    using enum Derived;
    for (const Derived what :
         {TrackAndPitOrders, TrackProgress, BestTimes, BestValidLaps, LastLaps, ClassLeaders})
        Ensure(what);
    const bool isOtherSession = m_laidOutFor != layoutKey(SessionRecord);
    if (isOtherSession)
        cbxFieldList.leave(); // its column is one of the former session
    if ((m_rebuildPending || isOtherSession) && !cbxFieldList.isVisible())
        SetDefaultLayout();
    pnlSessionInfo.UpdateSessionPanel(ShownSession());
    pnlSessionInfo.fillRoom(fillsScreen(*this) ? QSize(width() / 5, pnlSessionInfo.height())
                                               : QSize());
    layout()->activate(); // the grids have to know how many rows they can show

    const CarFilter filter{.showAll = mnuShowAll.isChecked(),
                           .excludeOtherClasses = mnuExcludeOtherClasses.isChecked(),
                           .classes = &mnuClasses};
    m_note = filter.contradiction();
    const ScoreboardRows entries = scoreboardEntries(filter, ShownSession());
    // Chosen cars may have no position yet: that is no reason to forget them.
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    if (!cars.isEmpty() && std::ranges::none_of(cars, std::bind_front(&CarFilter::passes, &filter)))
        mnuShowAll.setChecked(true);
    FillScoreboard(entries, filter);
    AutosizeColumns();
    followContents();
    fitLetters(int(entries.size()));
}

/// Of each grid, without the titles.
int TF7::wantedRows(int cars) const
{
    return sgdResults2.isHidden() ? cars : (DisplayOrder().size() + 1) / 2;
}

int TF7::rowsPerGrid(int cars) const
{
    const int rows = wantedRows(cars);
    const bool isCut = (!sgdResults2.isHidden() || TopRow > 0) && !mnuAutosize.isChecked();
    const int fitting = sgdResults.viewport()->height()
            / (sgdResults.defaultRowHeight() + sgdResults.gridLineWidth())
        - 1;
    return std::max(1, isCut ? std::min(rows, fitting) : rows);
}

void TF7::FillScoreboard(const ScoreboardRows &entries, const CarFilter &filter)
{
    const ListedCars listed(filter);
    const ScoreboardContext shown{ShownSession(), filter, listed, mnuShowSpeed.isChecked()};
    ScoreboardRows rows = sortedRows(entries, TopRow, m_sort, shown);
    const int count = rowsPerGrid(int(rows.size()));
    if (!sgdResults2.isHidden()) { // every place has its own row
        ScoreboardRows byPlace(2 * size_t(count));
        for (const TCompetitorInfo *car : rows)
            if (const int row = filter.placeOf(*car) - std::max(1, TopRow);
                row >= 0 && row < 2 * count)
                byPlace[size_t(row)] = car;
        rows = byPlace;
    }
    rows.resize(2 * size_t(count));

    const ScoreboardStyle style{.session = shown.session,
                                .shadeRows = mnuShadeRows.isChecked(),
                                .marksAdvancing = mnuAutoDisplayMode.isChecked(),
                                .background = m_background,
                                .textColor = textColor(),
                                .lastToCross = lastToCross(entries),
                                .rowHeight = sgdResults.defaultRowHeight()};
    const int firstPlace = std::max(1, TopRow);
    fillRows(sgdResults, {rows.begin(), rows.begin() + count}, firstPlace, style, shown);
    if (!sgdResults2.isHidden())
        fillRows(sgdResults2, {rows.begin() + count, rows.end()}, firstPlace + count, style, shown);
}

/// A row without a car is emptied.
void TF7::fillRows(TStringGrid &grid, const ScoreboardRows &rows, int firstPlace,
                   const ScoreboardStyle &style, const ScoreboardContext &shown)
{
    const QStringList codes = titles();
    grid.setColumnCount(int(codes.size()));
    grid.setRowCount(int(rows.size()) + 1);
    setBackground(grid, m_background);
    QStringList &numbers = m_numbers[&grid];
    std::vector<CellLook> looks;
    numbers.clear();
    for (const TCompetitorInfo *car : rows) {
        numbers += car ? car->Number : QString();
        looks.push_back(scoreboardRowLook(car, int(numbers.size()), style));
    }

    const auto sorted =
        std::ranges::find_if(codes, [&](const QString &code) { return m_sort.isBy(code); });
    grid.setSortMark(sorted == codes.end() ? -1 : int(sorted - codes.begin()), m_sort.descends());
    for (int column = 0; column < codes.size(); ++column) {
        const QString &code = codes[column];
        const ScoreboardColumn texts(code);
        const CellRule rule = scoreboardCellRule(code);
        grid.setCell(column, 0, code, titleLook(), scoreboardTitle(code, shown.asSpeed));
        for (int row = 0; row < int(rows.size()); ++row) {
            const TCompetitorInfo *car = rows[size_t(row)];
            CellView cell{{}, looks[size_t(row)]};
            if (car) {
                cell.text = texts.text(*car, firstPlace + row, shown);
                rule(cell, *car, style);
            }
            cell.look.text = readableText(cell.look);
            grid.setCell(column, row + 1, cell.text, cell.look);
        }
    }
}
