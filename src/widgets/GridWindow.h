#pragma once

#include "Form.h"
#include "Menu.h"

class Grid;
class SettingsFile;

/// The base of windows that show one grid: the commands that all of them have, their settings and
/// their docking. A window adds its own items and fills the grid in FormShow().
class GridWindow : public Form
{
public:
    GridWindow(const QString &name, const QString &caption);

    /// From a settings file or, without one, from the program settings.
    virtual void LoadSettings(SettingsFile *settings = nullptr);
    virtual void SaveSettings(SettingsFile *settings = nullptr);

    Menu ppmMenu;
    MenuItem mnuRefresh, mnuPrint, mnuSaveCSV, mnuCopyToClipboard, mnuCopyImageToClipboard,
        mnuClose;
    MenuItem mnuHideColumn, mnuResetColumns, mnuSavelayout, mnuLoadLayout, mnuSetFont;

protected:
    void setGrid(Grid *grid);
    Grid *grid() const { return m_grid; }

    virtual void print();
    virtual void saveCsv();
    virtual void copyToClipboard();
    virtual void resetColumns() {}
    virtual QString columnFile() const; ///< name of the grid's column file
    /// The number of the car in a grid row: a double-click opens its time card.
    virtual QString carAt(int row) const;

private:
    Grid *m_grid = nullptr;
    int m_activeColumn = -1;
};
