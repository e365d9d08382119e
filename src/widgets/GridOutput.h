#pragma once

#include <QString>

class Grid;
class QPixmap;
class QWidget;
class RecordSet;
class TDBGrid;
class TStringGrid;

// Grids as text, files and pictures, and what fits them to their contents

/// Rows end with CR alone. Stripped of its markers, "1:23.456T" is "1:23.456".
QString gridText(const TStringGrid &grid, bool stripMarkers, const QString &separator = {});
/// The values of the fields, whatever the grid shows; rows end with CR LF.
QString gridText(const TDBGrid &grid, bool formatTimes, int digits);
void CopyGridToClipboard(const TStringGrid &grid, bool stripMarkers, const QString &separator = {});
void CopyDBGridToClipboard(const TDBGrid &grid, bool formatTimes, int digits);
/// A form as it looks, or a whole grid: the control on which a menu was opened.
void CopyImageToClipboard(QWidget *source);
void CopyImageToClipboard(const QPixmap &picture);

/// False, with the user told, when the file can't be written; an old one then stays.
bool SaveStringGridToCSV(const TStringGrid &grid, const QString &fileName);
bool SaveGridToCSV(const Grid &grid, const QString &fileName); ///< what its cells show
bool SaveDataSetToCSV(const RecordSet &records, const QString &fileName);
bool writeCsv(QString fileName, const QString &text);

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow);
void AutoSizeDBGridColumns(TDBGrid &grid, int spareWidth, bool startFromZero, bool countTitles);
void ClearStringGrid(TStringGrid &grid);
