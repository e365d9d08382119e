#pragma once

#include "Outcome.h"

#include <QList>

#include <vector>

class Grid;
struct LapTimesTable;

/// A page of a spreadsheet. It shares nothing with the session, so a job can write it.
struct Sheet
{
    struct Cell
    {
        QString text; ///< never a formula
        double number = 0;
        QString numberFormat; ///< it is a text without one
    };

    QString name;
    std::vector<std::vector<Cell>> rows; ///< the first one has the titles
};

/// The columns and rows that are not hidden.
Sheet sheetOf(const QString &name, const Grid &grid);
Sheet sheetOf(const QString &name, const LapTimesTable &table);

/// An ".xlsx" file, which is either the old one or the new one. Its printed pages name the session.
Outcome writeWorkbook(const QString &path, const std::vector<Sheet> &sheets,
                      const QString &session);
