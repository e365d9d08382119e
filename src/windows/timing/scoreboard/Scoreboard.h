#pragma once

#include "ColumnSets.h"
#include "GridWindow.h"
#include "ScoreboardRows.h"

#include <QHash>

class FieldList;
class QBoxLayout;
class SessionPanel;
struct ScoreboardStyle;

inline constexpr Changes ScoreboardChanges = Change::Tick | Change::Selection | Change::TeamCar
    | Change::Track | Change::Options | Change::Cleared;

/// A results board for the wall: a row per car under the field codes that the user chose or, in
/// "Auto Display Mode", that suit the session.
class TF7 : public GridWindow
{
public:
    TF7();

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;
    void printInto(PrintJob &job, int fontSize) override;
    /// Applies the options.
    void toggleMenuItem();

    TStringGrid &sgdResults;
    TStringGrid &sgdResults2; ///< goes on with the rows in a knockout qualifying
    SessionPanel &pnlSessionInfo;
    FieldList &cbxFieldList;
    MenuItem mnuEditColumn, mnuAddColumn, mnuDeleteColumn, mnuFullScreen, mnuSessionFont, mnuTopRow,
        mnuApplyToAll, mnuBackgroundColor;
    MenuItem mnuSaveFields, mnuLoadFields, mnuCopyFieldsfromSessionResults, mnuResetColumnWidths;
    MenuItem mnuAutoDisplayMode, mnuAutosize, mnuShowAll, mnuShadeRows, mnuGridBorders,
        mnuHideBorders, mnuShowSpeed, mnuExcludeOtherClasses;

    int TopRow = 0; ///< the first place shown; 0 or less shows all
    int RowSpace; ///< pixels more than the font needs

protected:
    void fillGrid() override;
    QString note() const override { return m_note; }
    void keepOptions(const SettingsSection &section) override;
    void saveCsv() override;
    void copyToClipboard() override;
    void FormHide() override;
    void FormResize() override;
    void changeEvent(QEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void leaveFullScreen() override;

private:
    QStringList titles() const;
    QString optionsSection() const;
    bool isNumbered() const { return section() == optionsSection(); }

    // The fill
    void SetDefaultLayout();
    void FillScoreboard(const ScoreboardRows &entries, const CarFilter &filter);
    int wantedRows(int cars) const;
    int rowsPerGrid(int cars) const;
    void fillRows(TStringGrid &grid, const ScoreboardRows &rows, int firstPlace,
                  const ScoreboardStyle &style, const ScoreboardContext &shown);
    void AutosizeColumns();
    void followContents();
    double enlargement() const;
    void fitLetters(int cars);
    void rebuild();

    // Commands
    void buildMenu();
    void listenTo(TStringGrid &grid);
    void released(TStringGrid &grid, int column, int row, Qt::MouseButton button);
    void doubleClicked(TStringGrid &grid, int column, int row);
    void InsertColumn();
    void EditColumn();
    void ChangeField(const QString &code, bool isListed);
    void DeleteColumn();
    void chooseTitles(const QStringList &titles);
    void takeAllRows(const std::function<void()> &output);
    void SaveFields();
    void LoadFields();
    void applyToAll();
    void chooseFont(QWidget &part);
    void chooseBackground();
    void setDefaultLogo();
    void setTopRow();
    void setBorders(bool shown);
    void fillScreen();

    QBoxLayout *m_body;
    Color m_background = WindowColor;
    QRect m_normalPlace; ///< of its inside, while it fills the screen
    bool m_keepsLetters = false; ///< the user chose them while it fills the screen
    QStringList m_chosenTitles; ///< for when "Auto Display Mode" is off
    ColumnWidths m_ownWidths; ///< of columns that don't follow their texts
    ScoreboardSort m_sort;
    QString m_note;
    QHash<const TStringGrid *, QStringList> m_numbers; ///< of the cars, from the first row on
    QStringList m_laidOutFor; ///< what of the session the layout depends on
    bool m_rebuildPending = true;
    int m_clickedColumn = -1;
};
