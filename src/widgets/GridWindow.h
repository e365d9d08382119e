#pragma once

#include "FilterMenu.h"
#include "Form.h"
#include "Printable.h"

class Grid;
class RecordSet;
class TDBGrid;
class TStringGrid;

/// The base of windows that show one grid. It has the commands, the filters, the settings and the
/// docking that they share. A window puts those that it wants into its menu, between its own:
///     ppmMenu.build({&mnuRefresh, &mnuPrint, {ITEM(mnuEngine), u"Engine", Check, option}, {},
///                    {ITEM(mnuClose), u"Close\tF8"}});
class GridWindow : public Form, public Printable
{
    Q_OBJECT

public:
    GridWindow(const QString &name, const QString &caption);

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void printInto(PrintJob &job, int fontSize) override;

    Menu ppmMenu;
    MenuItem mnuRefresh, mnuPrint, mnuSaveCSV, mnuCopyToClipboard, mnuCopyImageToClipboard;
    MenuItem mnuClose; ///< hides the window while it floats
    MenuItem mnuHideColumn, mnuResetColumns, mnuSavelayout, mnuLoadLayout, mnuSetFont;
    MenuItem mnuDocking; ///< every place that the window can go to
    FilterMenu mnuClasses, mnuRatings;

    /// Brings the items up to date before the menu opens.
    virtual void ppmMenuPopup();

protected:
    // One of them builds the grid.
    TDBGrid &showRecords(RecordSet &records);
    TStringGrid &showTexts();
    Grid &grid() const { return *m_grid; }

    /// Brings the records or texts up to date, each time the window refreshes.
    virtual void fillGrid() = 0;
    bool showsClass(const QString &name); ///< as the user chose in mnuClasses
    /// Gives the window that size, as far as its screen has room. A width or height that the user
    /// has changed since stays as it is, also after a restart.
    void fitTo(QSize size);
    void forgetFit() { m_wanted = m_fitted = {}; } ///< the next one holds for both again
    /// Why the grid has nothing to show, while that is so.
    virtual QString note() const { return {}; }
    /// The number of the car in a grid row: a double-click opens its time card.
    virtual QString carAt(int /*row*/) const { return {}; }

    virtual void print();
    virtual void saveCsv();
    virtual void copyToClipboard();
    virtual void resetColumns();
    virtual void saveLayout(); ///< into the program settings
    virtual void loadLayout();
    /// Where the layout commands of a data grid keep its columns, beside the settings file.
    virtual QString columnFile() const;

private:
    void FormShow() final;
    void describeCommands();
    void setGrid(const QString &name, Grid *grid);
    void keepFit(const SettingsSection &section);
    void hideColumn();
    void chooseFont();

    Grid *m_grid = nullptr;
    TDBGrid *m_records = nullptr; ///< the grid, when it shows records
    TStringGrid *m_texts = nullptr; ///< or when it shows texts
    int m_activeColumn = -1; ///< under the last right click
    QSize m_wanted, m_fitted; ///< what fitTo() was told last, and what it has made of it
};
