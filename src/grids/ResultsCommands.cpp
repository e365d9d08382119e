#include "DataFiles.h"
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
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

#include <QApplication>
#include <QLineEdit>

namespace {

/// ",3,7,": so that 7 is found, but not in 17.
QString delimited(const QString &list)
{
    return u',' + list + u',';
}

QString normalised(const QString &list)
{
    return QString(list).replace(u',', u' ').simplified().replace(u' ', u',');
}

QString without(const QString &list, const QString &number)
{
    return normalised(delimited(list).replace(delimited(number), u","_qs));
}

void selectCar(TCompetitorInfo &car, bool selected, SettingsFile &file)
{
    if (car.Selected == selected)
        return;
    car.Selected = selected;
    if (selected)
        file.setBoolean(car.Number, u"Selected"_qs, true);
    else
        file.deleteKey(car.Number, u"Selected"_qs);
}

} // namespace

ResultsGrid::ResultsGrid(Form &owner)
    : mnuClasses(u"mnuClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs), m_owner(owner)
{
    sgdSessionResults = owner.add(u"sgdSessionResults"_qs, new TStringGrid);
    sgdSessionResults->setFixed(0, 1);
    sgdSessionResults->setRowCount(5);
    cbxFieldList = new QComboBox(sgdSessionResults->viewport());
    cbxFieldList->setEditable(true);
    cbxFieldList->hide();
    QObject::connect(cbxFieldList, &QComboBox::activated, [this] { changeResultsField(); });
    QObject::connect(cbxFieldList->lineEdit(), &QLineEdit::editingFinished,
                     [this] { changeResultsField(); });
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
    grid.wheelRows = 1;
}

void ResultsGrid::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this](MenuItem *sender) {
        if (onOption)
            onOption(sender);
        UpdateScoreboard();
    };
    ppmSessionResults.build({
        {ITEM(mnuEditColumn), u"Edit Column", [this] { editColumn(); }},
        {ITEM(mnuInsertColumn), u"Insert Column", [this] { insertColumn(); }},
        {ITEM(mnuDeleteColumn), u"Delete Column", [this] { deleteColumn(); }},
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
             if (const auto font = dialogs().font(sgdSessionResults->font())) {
                 sgdSessionResults->parentWidget()->setFont(*font);
                 SetResultsColumnWidths(true);
             }
         }},
        {},
        {ITEM(mnuCopyToClipboard), u"Copy To Clipboard",
         [this] { CopyGridToClipboard(*sgdSessionResults, true); }},
        {ITEM(mnuCopytoClipboardCSV), u"Copy to Clipboard (CSV)",
         [this] { CopyGridToClipboard(*sgdSessionResults, true, u","_qs); }},
        {ITEM(mnuCopyGraphicToClipboard), u"Copy Graphic To Clipboard",
         [this] { CopyImageToClipboard(sgdSessionResults); }},
        {ITEM(mnuPrintResults), u"Print", [this] { print(); }},
    });
    ppmSessionResults.onPopup = [this] {
        QStringList names;
        for (const TClassLeader &known : std::as_const(ClassList))
            names += known.Name;
        mnuClasses.offer(names);
        mnuClasses.setVisible(ClassList.size() > 1);
        mnuDeleteColumn.setVisible(m_popupColumn >= 0);
    };
    mnuMyClass.setCaption(u"My Class"_qs);
    mnuMyClass.onClick = [this] { mnuClasses.showOnly(TeamCarRecord().ClassName); };
    mnuClasses.add(mnuMyClass);
    mnuClasses.section = m_owner.name();
    mnuClasses.onFilter = [this] { UpdateScoreboard(); };
    setPopupMenu(*sgdSessionResults, &ppmSessionResults);
    m_owner.menus.push_back(&ppmSessionResults);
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
    job.print(*sgdSessionResults, shell().sessionTitle());
    job.end();
}

// Cars

QString ResultsGrid::numberAt(int row) const
{
    QString number = sgdSessionResults->text(nrColumn(), row);
    for (const QChar mark : {u'K', u'C'}) // of the writer
        if (number.startsWith(mark))
            number.remove(0, 1);
    return number.trimmed();
}

TCompetitorInfo *ResultsGrid::carAt(int row) const
{
    const QString number = row > 0 ? numberAt(row) : QString();
    const int car = number.isEmpty() ? -1 : FindOrAddCompetitor(number);
    return CompetitorList.has(car) ? &CompetitorList[car] : nullptr;
}

void ResultsGrid::pressed(int column, int row, Qt::MouseButton button)
{
    m_popupColumn = column;
    const Qt::KeyboardModifiers keys = QApplication::keyboardModifiers();
    if (button != Qt::LeftButton || row < 1)
        return;
    const QString title = sgdSessionResults->text(column, 0);
    TCompetitorInfo *car = carAt(row);
    if (keys == Qt::ControlModifier && title == u"CLASS") {
        setClassColor(row);
    } else if (keys == Qt::ControlModifier && title == u"Nr" && car) {
        setCarColors(*car);
    } else if (keys & Qt::ControlModifier && keys & Qt::ShiftModifier) {
        TeamCarList.clear();
        onTeamCars();
    } else if (keys & Qt::ShiftModifier && car) {
        clickTeamCar(car->Number, keys & Qt::AltModifier);
    }
}

void ResultsGrid::clickTeamCar(const QString &number, bool atEnd)
{
    if (delimited(TeamCarList).contains(delimited(number)))
        TeamCarList = without(TeamCarList, number);
    else
        TeamCarList = normalised(atEnd ? TeamCarList + u',' + number : number + u',' + TeamCarList);
    onTeamCars();
}

void ResultsGrid::released(int column, int row, Qt::MouseButton button)
{
    if (button != Qt::LeftButton || sgdSessionResults->text(column, 0) != u"CK")
        return;
    if (TCompetitorInfo *car = carAt(row)) {
        SettingsFile file(DataFolder + u"CarColors.ini"_qs);
        selectCar(*car, !car->Selected, file);
        updateDataFile(file);
        announceChange(Change::Selection);
    }
    UpdateScoreboard();
}

/// Inverts the marks of the cars in view.
void ResultsGrid::markCars()
{
    const TStringGrid &grid = *sgdSessionResults;
    if (grid.columnTitled(u"CK"_qs) < 0)
        return;
    SettingsFile file(DataFolder + u"CarColors.ini"_qs);
    const int last = std::min(grid.rowCount(), grid.topRow() + grid.visibleRowCount());
    for (int row = grid.topRow(); row < last; ++row)
        if (TCompetitorInfo *car = carAt(row))
            selectCar(*car, !car->Selected, file);
    updateDataFile(file);
    announceChange(Change::Selection);
    UpdateScoreboard();
}

/// Until the next click on a car the file keeps its mark.
void ResultsGrid::clearMarks()
{
    for (const TScoreboard &place : std::as_const(LiveOrder)) {
        if (!CompetitorList.has(place.Index))
            continue;
        TCompetitorInfo &car = CompetitorList[place.Index];
        if (ClassList.size() < 2 || mnuClasses.passes(car.ClassName))
            car.Selected = false;
    }
    UpdateScoreboard();
}

void ResultsGrid::findCar()
{
    const QString answer = dialogs().inputBox(
        u"Find Car (%1)"_qs.arg(TeamCarList),
        u"Enter Car Number(s) to Find. Use comma or space to separate car numbers.\r\n"
        "Enter 'x' to clear all, 'xNr' to remove Nr"_qs,
        {});
    if (answer.compare(u"x", Qt::CaseInsensitive) == 0)
        TeamCarList.clear();
    else if (answer.startsWith(u'x'))
        TeamCarList = without(TeamCarList, answer.mid(1).trimmed());
    else if (!answer.isEmpty())
        TeamCarList = normalised(answer + u',' + without(TeamCarList, answer));
    onTeamCars();
}

void ResultsGrid::setClassColor(int row)
{
    QString name = sgdSessionResults->text(sgdSessionResults->columnTitled(u"CLASS"_qs), row);
    if (FindOrAddClass(name, false) < 0 && FindOrAddClass(u"LM"_qs + name, false) >= 0)
        name.prepend(u"LM"_qs);
    if (const std::optional<Color> color = dialogs().color(GetClassColor(name)))
        SetClassColor(name, *color);
    UpdateScoreboard();
}

void ResultsGrid::setCarColors(TCompetitorInfo &car)
{
    const QString number = car.Number;
    const std::optional<Color> color = dialogs().color(car.CarColor);
    const std::optional<Color> outline = color ? dialogs().color(car.PenColor) : std::nullopt;
    const int index = FindOrAddCompetitor(number); // the feed ran on meanwhile
    if (!color || !CompetitorList.has(index))
        return;
    TCompetitorInfo &present = CompetitorList[index];
    present.CarColor = *color;
    present.PenColor = outline.value_or(present.PenColor);
    SaveCarColors(present);
    UpdateScoreboard();
}

void ResultsGrid::doubleClicked(int column, int row)
{
    TCompetitorInfo *car = column > 0 ? carAt(row) : nullptr;
    if (!car)
        return;
    if (sgdSessionResults->text(column, 0) != u"Status")
        return shell().openTimeCard(car->Number);
    if (car->Status == u"Active" || car->Status.compare(u"IN PIT", Qt::CaseInsensitive) == 0) {
        car->Status = u"(Active)"_qs;
        return;
    }
    const QString number = car->Number;
    QString status = car->Status;
    const bool isGiven = dialogs().inputQuery(u"Change Car #%1 Status"_qs.arg(number),
                                              u"Change Car Satus (%1)"_qs.arg(status), status);
    const int index = FindOrAddCompetitor(number);
    if (isGiven && CompetitorList.has(index))
        CompetitorList[index].Status = status;
}
