#pragma once

#include <QString>

class Grid;
class QPixmap;
class QWidget;
class TDBGrid;
class TStringGrid;

// Grids as text, files and pictures, and what fits them to their contents

/// What the grid shows, with a TAB between the fields. For tests: a long table takes its time.
QString gridText(const Grid &grid);
/// Copies that, or with another separator, as in a CSV file.
void CopyGridToClipboard(Grid &grid, const QString &separator = {});
void CopyTextsToClipboard(TStringGrid &grid); ///< the cells' own texts, with their marks
/// A form as it looks, or a whole grid: the control on which a menu was opened. Above it stands
/// what it is, and of which session.
void CopyImageToClipboard(QWidget *source);
void CopyImageToClipboard(const QPixmap &picture, const QString &title);

// The user is told when the file can't be written; an old one then stays.
void SaveGridToCSV(Grid &grid, const QString &fileName); ///< what it shows
/// The cells' own texts: their marks tell what colours say on the screen.
void SaveTextsToCSV(TStringGrid &grid, const QString &fileName);
void SaveDataSetToCSV(TDBGrid &grid, const QString &fileName); ///< all fields of its records

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow);
void ClearStringGrid(TStringGrid &grid);
