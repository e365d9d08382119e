#pragma once

#include "CardCells.h"
#include "CardQuery.h"
#include "CardTable.h"
#include "GridWindow.h"

/// Two cars, and a moment of the race: the lap that each of them was in is compared.
struct ComparedLaps
{
    QString first, second;
    double seconds; ///< 0: their last laps
};

/// The laps of one car, of several or of all. Any number of cards can be open; one more, with Tag
/// -1, is never shown and holds what a new card begins with.
class TfrmTimeCard : public GridWindow
{
public:
    explicit TfrmTimeCard(int tag = -1);

    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;
    void ppmMenuPopup() override;
    /// Its size and font, and the place of a card that is alone.
    void takeLookOf(const TfrmTimeCard &other);
    void takeOptionsOf(TfrmTimeCard &other);

    /// Adds the cars to those shown, and brings the rows up to date. No car stands for all.
    void RefreshTimeCard(const QString &cars);
    void AddCarToTimeCard(const QString &car);
    void refreshRows();
    void UpdateMenuItem(); ///< an option of the rows was changed
    void Compare2Laps(const ComparedLaps &laps);

    QString tableName() const; ///< in queries
    bool isBusy() const { return m_rowsAreOld || m_query.isRunning(); }

    TCardTable CardTable;
    QStringList CarList;
    QString CardCar; ///< that it was opened for
    TDBGrid &dbgResults;

    MenuItem mnuUpdateCarList, mnuCompare2Laps, mnuAllSections, mnuTrackSections,
        mnuTrackTrapSections, mnuPitSections, mnuLogicalSections, mnuIntermediateSections,
        mnuCustomSections, mnuWeather, mnuEngine, mnuTeam, mnuLiveUpdate, mnuShowSpeed,
        mnuExcludeTowLaps, mnuIncludeInvalid, mnuShowAll, mnuCarColorRows, mnuMPG, mnuStintFuel,
        mnuIncludeSessionSummary, mnuCustomQuery, mnuTopLapsFilter, mnuP2PLaps, mnuNonP2PLaps,
        mnuGreenLaps, mnuNonGreenLaps;

protected:
    void fillGrid() override;
    void FormHide() override;
    void saveCsv() override;
    void resetColumns() override;
    void saveLayout() override;
    void loadLayout() override;

private:
    void buildMenu();
    void keepLook(const SettingsSection &section);
    void passOnToNewCards();
    CardColumnOptions columnOptions() const;
    CardCellOptions cellOptions() const;
    void updateRows(QDeadlineTimer deadline);
    void completeRows();
    void showRows(RecordSet &records);
    void showTitles();
    void showCaption();
    QString filterName() const; ///< of what is shown; empty for whole cards

    // Queries
    void UpdateCarList();
    void TopLapsFilter();
    void filterBy(const QString &condition);
    void setCustomQuery(const QString &proposed);
    void runQuery();
    void showResult(const CardQuery::Result &result);
    void endQuery();

    bool m_rowsAreOld = false;
    int m_rowsShown = 0; ///< as of the last showRows()
    QString m_rowsAsOf; ///< session and time, for the caption
    CardQuery m_query;
    QString m_sql; ///< as last asked
    std::shared_ptr<RecordSet> m_result; ///< shown in place of the table
    QString m_resultSql; ///< that made it
    QString m_wantedSql; ///< is run, and again as laps come
    bool m_resultIsOld = false;
};

/// Asks which ones, from the first cars on that are shown.
ComparedLaps askForComparedLaps(const QStringList &proposed);
