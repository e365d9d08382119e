#pragma once

#include <QString>

class Grid;
class MenuItem;
class QObject;
class QPainter;
class QPrinter;
class RecordSet;
class TDBGrid;
class TStringGrid;

// Grids as text, files and pictures

/// Rows end with CR alone; "1:23.456T" loses its marks when they are stripped.
QString gridText(const TStringGrid &grid, bool stripMarkers, const QString &separator);
QString gridText(const TDBGrid &grid, bool formatTimes, int digits);
void CopyGridToClipboard(const TStringGrid &grid, bool stripMarkers, const QString &separator = {});
void CopyDBGridToClipboard(const TDBGrid &grid, bool formatTimes, int digits);
/// A form, a picture, or the grid on which a menu was opened.
void CopyImageToClipboard(QObject *source);

/// False, with the user told, when the file can't be written.
bool SaveStringGridToCSV(const TStringGrid &grid, const QString &fileName);
bool SaveDataSetToCSV(const RecordSet &records, const QString &fileName);

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow);
void AutoSizeDBGridColumns(TDBGrid &grid, int spareWidth, bool startFromZero, bool countTitles);
void ClearStringGrid(TStringGrid &grid);
