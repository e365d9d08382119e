#include "CarColors.h"
#include "CarFilter.h"
#include "CheckMarks.h"
#include "Dialogs.h"
#include "Form.h"
#include "GridOutput.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PrintJob.h"
#include "Registry.h"
#include "ResultsGrid.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Vocabulary.h"
#include "WindowKinds.h"

#include <QApplication>
#include <QLineEdit>
#include <QTimer>

namespace {

/// The numbers in a text, which commas or blanks separate.
QStringList numbersIn(const QString &text)
{
    return QString(text).replace(u',', u' ').split(u' ', Qt::SkipEmptyParts);
}

QStringList without(QStringList list, const QStringList &numbers)
{
    list.removeIf([&](const QString &number) { return numbers.contains(number); });
    return list;
}

/// Begins the answer to the question that is about to open.
void typeAhead(const QString &text)
{
    QTimer::singleShot(0, qApp, [text] {
        const QWidget *question = QApplication::activeModalWidget();
        if (auto *edit = question ? question->findChild<QLineEdit *>() : nullptr)
            edit->insert(text);
    });
}

} // namespace

ResultsGrid::ResultsGrid(Form &owner)
    : mnuClasses(u"mnuClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs), m_owner(owner)
{
    sgdSessionResults = owner.add(u"sgdSessionResults"_qs, new TStringGrid);
    sgdSessionResults->setFixed(0, 1);
    sgdSessionResults->setRowCount(5);
    cbxFieldList = new FieldList(*sgdSessionResults);
    cbxFieldList->onChosen = [this](const QString &code, bool) {
        changeResultsField(m_popupColumn, code);
    };
    buildMenu();

    TStringGrid &grid = *sgdSessionResults;
    grid.onMouseDown = [this](int column, int row, Qt::MouseButton button) {
        pressed(column, row, button);
    };
    grid.onMouseUp = [this](int column, int row, Qt::MouseButton button) {
        released(column, row, button);
    };
    grid.onDoubleClick = [this](int column, int row) { doubleClicked(column, row); };
    grid.onColumnMoved = [this](int, int) { UpdateScoreboard(); };
    grid.onTyped = [this](const QString &text) {
        const bool isDigit = text[0].isDigit();
        if (isDigit) {
            typeAhead(text);
            findCar();
        }
        return isDigit;
    };
    grid.wheelRows = 1;
}

void ResultsGrid::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this](MenuItem *sender) {
        if (onOption)
            onOption(sender);
        else
            UpdateScoreboard();
    };
    ppmSessionResults.build({
        {ITEM(mnuEditColumn), u"Edit Column", [this] { editColumn(); }},
        {ITEM(mnuInsertColumn), u"Insert Column", [this] { addColumnHere(); }},
        {ITEM(mnuDeleteColumn), u"Delete Column", [this] { DeleteColumn(m_popupColumn); }},
        {ITEM(mnuAutoSizeColumns), u"AutoSize Columns",
         [this] { AutoSizeStringGridColumns(*sgdSessionResults, 10, true, true); }},
        {ITEM(mnuSortColumnTitles), u"Sort Column Titles", Check, option},
        {},
        {ITEM(mnuSelectAll), u"Select All", [this] { markCars(); }},
        {ITEM(mnuClearAll), u"Clear All", [this] { clearMarks(); }},
        {ITEM(mnuFindCar), u"Find Car", [this] { findCar(); }},
        {&mnuClasses},
        {},
        {ITEM(mnuSessionTime), u"Session Time", Check, option},
        {ITEM(mnuFullName), u"Full Name", Check, option},
        {ITEM(mnuResultsShowAsSpeed), u"Show As Speed", Check, option},
        {ITEM(mnuHeatMap), u"Heat Map", Check, option},
        {ITEM(mnuSortByNTR), u"Sort By Non-Tow Rank", Check, option},
        {ITEM(mnuSortbyQRank), u"Sort by QRank", Check, option},
        {ITEM(mnuIncludeTowCar), u"Include Tow Car", Check, option},
        {ITEM(mnuFlipwithTrackMap), u"Flip with Track Map", Check, option},
        {ITEM(mnuLapTimeRemaining),
         u"Lap Time Remaining",
         {{ITEM(mnuLTR_AverageLap), u"Average Lap", Radio | On, option},
          {ITEM(mnuLTR_BestLap), u"Best Lap", Radio, option},
          {ITEM(mnuLTR_LastLap), u"Last Lap", Radio, option},
          {ITEM(mnuLTR_P1AverageLap), u"P1 Average Lap", Radio, option},
          {ITEM(mnuLTR_P1BestLap), u"P1 Best Lap", Radio, option},
          {ITEM(mnuLTR_P1LastLap), u"P1 Last Lap", Radio, option}}},
        {ITEM(mnuSetLapFactor), u"Set Lap Factor", [this] { setLapFactor(); }},
        {ITEM(mnuFont), u"Font",
         [this] {
             if (const auto font = dialogs().font(sgdSessionResults->font()))
                 setFont(*font);
         }},
        {},
        {ITEM(mnuCopyToClipboard), u"Copy To Clipboard",
         [this] { CopyGridToClipboard(*sgdSessionResults); }},
        {ITEM(mnuCopytoClipboardCSV), u"Copy to Clipboard (CSV)",
         [this] { CopyGridToClipboard(*sgdSessionResults, u","_qs); }},
        {ITEM(mnuCopyGraphicToClipboard), u"Copy Graphic To Clipboard",
         [this] { CopyImageToClipboard(sgdSessionResults); }},
        {ITEM(mnuPrintResults), u"Print", [this] { print(); }},
    });
    ppmSessionResults.onPopup = [this] {
        offerClasses(mnuClasses);
        mnuDeleteColumn.setVisible(m_popupColumn >= 0);
    };
    mnuMyClass.setCaption(u"My Class"_qs);
    mnuMyClass.onClick = [this] { showTeamClassOnly(mnuClasses); };
    mnuClasses.add(mnuMyClass);
    mnuClasses.section = m_owner.name();
    mnuClasses.onFilter = [this] { UpdateScoreboard(); };
    setPopupMenu(*sgdSessionResults, &ppmSessionResults);
    m_owner.menus.push_back(&ppmSessionResults);
}

void ResultsGrid::setFont(const QFont &font)
{
    sgdSessionResults->setFont(font);
    m_widths.clear();
    SetResultsColumnWidths();
    if (onFont)
        onFont();
}

void ResultsGrid::setLapFactor()
{
    toInteger(dialogs().inputBox(u"Lap Factor for Outing Laps"_qs, u"Laps per marker"_qs,
                                 QString::number(LapFactor)),
              LapFactor);
}

void ResultsGrid::print()
{
    PrintJob job;
    if (!job.begin(shell().printHeader()))
        return;
    job.print(*sgdSessionResults, printTitle({}));
    job.end();
}

// Cars

bool ResultsGrid::isTitled(int column, const QString &code) const
{
    return sgdSessionResults->text(column, 0).compare(code, Qt::CaseInsensitive) == 0;
}

TCompetitorInfo *ResultsGrid::carAt(int row) const
{
    return row > 0 ? liveCar(m_numbers.value(row)) : nullptr;
}

void ResultsGrid::pressed(int column, int row, Qt::MouseButton button)
{
    m_popupColumn = column;
    const Qt::KeyboardModifiers keys = QApplication::keyboardModifiers();
    const TCompetitorInfo *car = button == Qt::LeftButton ? carAt(row) : nullptr;
    if (!car)
        return;
    const bool withControl = keys & Qt::ControlModifier, withShift = keys & Qt::ShiftModifier;
    if (withControl && isTitled(column, u"CLASS"_qs))
        askForClassColor(sgdSessionResults->text(column, row));
    else if (withControl && isTitled(column, u"Nr"_qs))
        setCarColors(*car);
    else if (withControl && withShift)
        setTeamCars({});
    else if (withShift)
        clickTeamCar(car->Number, keys & Qt::AltModifier);
}

void ResultsGrid::released(int column, int row, Qt::MouseButton button)
{
    TCompetitorInfo *car = button == Qt::LeftButton ? carAt(row) : nullptr;
    if (car && isTitled(column, u"CK"_qs))
        mark({car}, !car->Selected);
    UpdateScoreboard();
}

void ResultsGrid::doubleClicked(int column, int row)
{
    const TCompetitorInfo *car = column > 0 ? carAt(row) : nullptr;
    if (!car || sgdSessionResults->columnTitled(u"Nr"_qs) < 0)
        return;
    if (isTitled(column, u"Status"_qs))
        changeStatus(*car);
    else
        shell().showTimeCard(car->Number);
}

/// Hides an active car; any other status can be changed to anything.
void ResultsGrid::changeStatus(const TCompetitorInfo &car)
{
    const QString number = car.Number;
    QString status = car.Status;
    if (isActive(car) || isInPits(car))
        status = CarStatus::Stalled;
    else if (!dialogs().inputQuery(u"Change Car #%1 Status"_qs.arg(number),
                                   u"Change Car Status (%1)"_qs.arg(status), status))
        return;
    changeLiveSession([&] {
        if (TCompetitorInfo *present = liveCar(number))
            present->Status = status;
    });
    UpdateScoreboard();
}

// Team cars

void ResultsGrid::setTeamCars(const QStringList &numbers)
{
    TeamCarList = numbers.join(u',');
    if (onTeamCars)
        onTeamCars();
    UpdateScoreboard();
}

void ResultsGrid::clickTeamCar(const QString &number, bool atEnd)
{
    QStringList numbers = teamCarNumbers();
    if (!numbers.removeAll(number))
        numbers.insert(atEnd ? numbers.size() : 0, number);
    setTeamCars(numbers);
}

void ResultsGrid::findCar()
{
    const QString answer = dialogs().inputBox(
        u"Find Car (%1)"_qs.arg(TeamCarList),
        u"Enter Car Number(s) to Find. Use comma or space to separate car numbers.\r\n"
        "Enter 'x' to clear all, 'xNr' to remove Nr"_qs,
        {});
    const QStringList present = teamCarNumbers();
    if (answer.compare(u"x", Qt::CaseInsensitive) == 0)
        setTeamCars({});
    else if (answer.startsWith(u'x'))
        setTeamCars(without(present, numbersIn(answer.mid(1))));
    else if (const QStringList found = numbersIn(answer); !found.isEmpty())
        setTeamCars(found + without(present, found));
}

// Check marks

void ResultsGrid::mark(const std::vector<TCompetitorInfo *> &cars, bool marked)
{
    if (setCheckMarks(cars, marked))
        announceChange(Change::Selection);
}

/// Marks all listed cars, also those out of view.
void ResultsGrid::markCars()
{
    if (sgdSessionResults->columnTitled(u"CK"_qs) < 0)
        return;
    std::vector<TCompetitorInfo *> cars;
    for (int row = 1; row < sgdSessionResults->rowCount(); ++row) {
        if (TCompetitorInfo *car = carAt(row))
            cars.push_back(car);
    }
    mark(cars, true);
    UpdateScoreboard();
}

void ResultsGrid::clearMarks()
{
    std::vector<TCompetitorInfo *> cars;
    for (TCompetitorInfo &car : CompetitorList) {
        if (filter().passes(car))
            cars.push_back(&car);
    }
    mark(cars, false);
    UpdateScoreboard();
}

// Colours

void ResultsGrid::askForClassColor(const QString &className)
{
    QString name = className;
    if (FindOrAddClass(name, false) < 0 && FindOrAddClass(u"LM"_qs + name, false) >= 0)
        name.prepend(u"LM"_qs);
    if (const std::optional<Color> color =
            dialogs().color(GetClassColor(name), u"Set Color for Class: "_qs + name))
        SetClassColor(name, *color);
    UpdateScoreboard();
}

void ResultsGrid::setCarColors(const TCompetitorInfo &car)
{
    askForCarColors(car.Number);
    UpdateScoreboard();
}
