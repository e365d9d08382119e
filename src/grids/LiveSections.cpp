#include "LiveSections.h"

#include "CarFilter.h"
#include "Dialogs.h"
#include "Form.h"
#include "GridOutput.h"
#include "Model.h"
#include "Registry.h"
#include "StalledCars.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

LiveSections::LiveSections(Form &owner)
    : mnuLiveSectionClasses(u"mnuLiveSectionClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs),
      m_owner(owner)
{
    sgdLiveSections = owner.add(u"sgdLiveSections"_qs, new TStringGrid);
    sgdLiveSections->setFixed(1, 1);
    sgdLiveSections->wheelRows = 1;
    sgdLiveSections->onMouseDown = [this](int column, int row, Qt::MouseButton) {
        m_popupColumn = column;
        m_popupRow = row;
        m_popupNumber = m_numbers.value(row);
    };
    sgdLiveSections->onClick = [this](int, int) { RefreshLiveSections(); };
    sgdLiveSections->onColumnMoved = [this](int, int) { columnsChanged(); };
    sgdLiveSections->onColumnResized = [this](int) { columnsChanged(); };
    buildMenu();
}

void LiveSections::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this](MenuItem *sender) { applyOption(sender); };
    ppmLiveSections.build({
        {ITEM(mnuCopyLiveSectionsToClipboard), u"Copy To Clipboard\tCtrl+C",
         [this] { CopyGridToClipboard(*sgdLiveSections); }},
        {ITEM(mnuCopyLiveSectionsGraphicToClipboard), u"Copy Graphic To Clipboard\tCtrl+Shift+C",
         [this] { CopyImageToClipboard(sgdLiveSections); }},
        {ITEM(mnuSetLiveSectionFont), u"Font",
         [this] {
             if (const auto font = dialogs().font(sgdLiveSections->font()))
                 setFont(*font);
         }},
        {},
        {ITEM(mnuResetLiveSectionColumns), u"Reset Columns", [this] { resetColumns(); }},
        {ITEM(mnuResetSectionColumns), u"Reset Section Columns", [this] { ResetSectionColumns(); }},
        {ITEM(mnuShowColumnAsSpeed), u"Show Column as Speed", [this] { showAsSpeed(); }},
        {ITEM(mnuHideColumn), u"Hide Column",
         [this] {
             if (m_popupColumn >= 0)
                 sgdLiveSections->setColumnWidth(m_popupColumn, 0);
             columnsChanged();
         }},
        {ITEM(mnuFreezeColumns), u"Freeze Columns",
         [this](MenuItem *sender) {
             if (m_popupColumn < 0)
                 return;
             sgdLiveSections->setFixed(m_popupColumn, 1);
             columnsChanged();
             sender->setCaption(u"Freeze Columns [%1]"_qs.arg(m_popupColumn));
         }},
        {ITEM(mnuHideCompetitor), u"Hide Competitor\tCtrl+H", [this] { hideCompetitor(); }},
        {},
        {ITEM(mnuSnTn), u"Track Sections (Sn/Tn)", Check | On, option},
        {ITEM(mnuIn), u"Intermediates (In)", Check, option},
        {ITEM(mnuLn), u"Logical Sections (Ln)", Check, option},
        {ITEM(mnuPn), u"Pit Sections (Pn/Pxx)", Check, option},
        {ITEM(mnuSpeedSections), u"Speed Sections (SPn)", Check, option},
        {ITEM(mnuCustomSections), u"Custom Sections", Check, option},
        {ITEM(mnuBasicFieldsOnly), u"Basic Fields Only", Check | On, option},
        {ITEM(mnuResetonNewSession), u"Reset on NewSession", Check | On, option},
        {},
        {ITEM(mnuShowAllLiveSections), u"Show All Cars", Check | On, option},
        {ITEM(mnuLiveSectionsExcludeOtherClasses), u"Exclude Other Classes", Check | On, option},
        {&mnuLiveSectionClasses},
        {ITEM(mnuAllAsSpeed), u"Show as Speed", Check, option},
        {ITEM(mnuHideDeltas), u"Hide Deltas", Check | On, option},
        {ITEM(mnuOnlyDeltas), u"Only Deltas", Check, option},
        {ITEM(mnuClearSectionsonNewLap), u"ClearSectionsOnNewLap", Check | On, option},
        {ITEM(mnuHideSections), u"Hide Sections", Check, option},
        {ITEM(mnuLiveSectionsByTrackPosition), u"Live Sections By Track Position", Check, option},
        {ITEM(mnuLiveSectionsbyProjRank), u"Live Sections by ProjRank", Check, option},
        {ITEM(mnuUseProjTimeForP1), u"± P1 = Proj - P1 Time", Check | On, option},
        {ITEM(mnuIncludeProjTimes), u"P+ Include Proj. Times", Check | On, option},
        {},
        {ITEM(mnuVsBS), u"Delta vs BestSplits", Radio, option},
        {ITEM(mnuVsBL), u"Delta vs Best Lap", Radio | On, option},
        {ITEM(mnuVsP1), u"Delta vs P1 Lap", Radio, option},
        // Only a settings file checks these, and names no car: each is compared with itself.
        {ITEM(mnuVsCarBestSplits), u"Delta vs Car BestSplits", Radio | Hidden | Disabled},
        {ITEM(mnuvsCarBestLap), u"Delta vs Car Best Lap", Radio | Hidden | Disabled},
    });
    ppmLiveSections.onPopup = [this] {
        offerClasses(mnuLiveSectionClasses);
        const bool isColumn = m_popupColumn >= 0 && m_popupColumn < int(m_columns.size());
        const LiveColumn column = isColumn ? m_columns[size_t(m_popupColumn)] : LiveColumn();
        mnuShowColumnAsSpeed.setCaption(column.asSpeed ? u"Show Column As Time"_qs
                                                       : u"Show Column As Speed"_qs);
        mnuShowColumnAsSpeed.setEnabled(column.titleAs(!column.asSpeed) != column.title);
    };
    mnuMyClass.setCaption(u"My Class"_qs);
    mnuMyClass.onClick = [this] { showTeamClassOnly(mnuLiveSectionClasses); };
    mnuLiveSectionClasses.add(mnuMyClass);
    // They begin with the classes of the results, but don't change those.
    mnuLiveSectionClasses.section = sgdLiveSections->objectName();
    mnuLiveSectionClasses.otherSection = m_owner.name();
    mnuLiveSectionClasses.onFilter = [this] { RefreshLiveSections(); };
    setPopupMenu(*sgdLiveSections, &ppmLiveSections);
    m_owner.menus.push_back(&ppmLiveSections);
}

void LiveSections::applyOption(MenuItem *sender)
{
    if (sender->radioGroup > 0)
        sender->setChecked(true); // one of them always is
    if (sender == &mnuHideDeltas && sender->isChecked())
        mnuOnlyDeltas.setChecked(false);
    if (sender == &mnuOnlyDeltas && sender->isChecked())
        mnuHideDeltas.setChecked(false);
    if (sender == &mnuAllAsSpeed)
        applySpeedTitles();
    SetLiveSectionsColumnWidths();
    RefreshLiveSections();
}

/// With the number of a hidden car it is shown again.
void LiveSections::hideCompetitor()
{
    QString number = m_popupNumber;
    const QString title = u"Hide Competitor"_qs;
    if (m_popupRow < 1 || !dialogs().inputQuery(title, title, number))
        return;
    number = number.trimmed();
    const int index = FindOrAddCompetitor(number);
    if (!CompetitorList.has(index))
        return;
    const TCompetitorInfo &car = CompetitorList[index];
    const bool wasHidden = m_hiddenCars.removeAll(number) > 0;
    if (!wasHidden && (isActive(car) || isInPits(car))) {
        m_hiddenCars += number;
    } else if (!wasHidden) {
        QString answer = CarStatus::Active;
        if (!dialogs().inputQuery(u"Change Car Status"_qs,
                                  u"Change Car Status (%1)"_qs.arg(car.Status), answer))
            return;
        changeLiveSession([&] {
            if (TCompetitorInfo *present = liveCar(number))
                present->Status = answer;
        });
    }
    RefreshLiveSections();
}

// The fill

LiveOptions::Reference LiveSections::reference() const
{
    return mnuVsBS.isChecked()           ? LiveOptions::BestSplits
        : mnuVsP1.isChecked()            ? LiveOptions::P1Lap
        : mnuVsCarBestSplits.isChecked() ? LiveOptions::OwnBestSplits
                                         : LiveOptions::OwnBestLap;
}

CarFilter LiveSections::filter()
{
    return {.showAll = mnuShowAllLiveSections.isChecked(),
            .withTeamCars = true,
            .excludeOtherClasses = mnuLiveSectionsExcludeOtherClasses.isChecked(),
            .classes = &mnuLiveSectionClasses};
}

/// One per row.
std::vector<const TCompetitorInfo *> LiveSections::cars()
{
    const bool byTrackPosition = mnuLiveSectionsByTrackPosition.isChecked();
    const bool byRank = !byTrackPosition && mnuLiveSectionsbyProjRank.isChecked();
    const TArrayOfScoreboard &order = byTrackPosition ? TrackPositionOrder
        : byRank                                      ? TrackProgressOrder
                                                      : DisplayOrder();
    const ArrayOfCompetitors &all = DisplayCompetitors();
    const CarFilter shown = filter();
    std::vector<const TCompetitorInfo *> cars;
    for (const TScoreboard &place : order) {
        if (!all.has(place.Index))
            continue;
        const TCompetitorInfo &car = all[place.Index];
        const bool isPlaced = car.Position > 0 && (!byTrackPosition || car.LastLineTime > 0)
            && (byTrackPosition || byRank || !hasNoPlace(car.Number));
        if (isPlaced && !isHidden(car) && !m_hiddenCars.contains(car.Number) && shown.passes(car))
            cars.push_back(&car);
    }
    return cars;
}

void LiveSections::fillRows(const std::vector<const TCompetitorInfo *> &cars)
{
    TStringGrid &grid = *sgdLiveSections;
    if (int(cars.size()) >= grid.rowCount())
        grid.setRowCount(int(cars.size()) + 1);
    const LiveOptions texts{reference(),
                            mnuClearSectionsonNewLap.isChecked(),
                            mnuHideSections.isChecked(),
                            mnuUseProjTimeForP1.isChecked(),
                            mnuIncludeProjTimes.isChecked(),
                            ListedCars(filter())};
    const LiveCells cells(texts);
    showTitles();
    m_numbers = {QString()};
    for (const TCompetitorInfo *car : cars)
        m_numbers += car->Number;
    for (int row = 1; row < grid.rowCount(); ++row) {
        const TCompetitorInfo *car = row <= int(cars.size()) ? cars[size_t(row - 1)] : nullptr;
        const RowLook look = gridRowLook(car, row, options);
        const std::vector<CellView> shown = car
            ? cells.row(look, m_columns)
            : std::vector<CellView>(m_columns.size(), CellView{{}, look.look});
        for (int column = 0; column < int(m_columns.size()); ++column)
            if (m_columns[size_t(column)].isShown)
                grid.setCell(column, row, shown[size_t(column)].text, shown[size_t(column)].look);
    }
}

void LiveSections::RefreshLiveSections()
{
    if (!sgdLiveSections->isVisible())
        return;
    followSession();
    sgdLiveSections->setGridLineWidth(options.borders ? 1 : 0);
    std::vector<const TCompetitorInfo *> shown;
    if (!TrackRecord.Sections.isEmpty()) {
        shown = cars();
        const ArrayOfCompetitors &all = DisplayCompetitors();
        const bool isAnyChosen =
            !TeamCarList.isEmpty() || std::ranges::any_of(all, &TCompetitorInfo::Selected);
        if (shown.empty() && !all.isEmpty() && !isAnyChosen)
            mnuShowAllLiveSections.setChecked(true);
    }
    fillRows(shown);
    if (onFill)
        onFill();
}
