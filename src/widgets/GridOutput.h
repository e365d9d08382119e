#pragma once

#include <QString>

class Grid;
class QPixmap;
class QWidget;
class RecordSet;
class TDBGrid;
class TStringGrid;

// Grids as text, files and pictures, and what fits them to their contents

/// What the grid shows. Between its fields stands a TAB, or another separator as in a CSV file.
QString gridText(const Grid &grid, const QString &separator = {});
void CopyGridToClipboard(const Grid &grid, const QString &separator = {});
void CopyTextsToClipboard(const TStringGrid &grid); ///< the cells' own texts, with their marks
/// A form as it looks, or a whole grid: the control on which a menu was opened. Above it stands
/// what it is, and of which session.
void CopyImageToClipboard(QWidget *source);
void CopyImageToClipboard(const QPixmap &picture, const QString &title);

/// False, with the user told, when the file can't be written; an old one then stays.
bool SaveGridToCSV(const Grid &grid, const QString &fileName); ///< what it shows
/// The cells' own texts: their marks tell what colours say on the screen.
bool SaveTextsToCSV(const TStringGrid &grid, const QString &fileName);
bool SaveDataSetToCSV(const RecordSet &records, const QString &fileName);

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow);
void ClearStringGrid(TStringGrid &grid);
