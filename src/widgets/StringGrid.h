#pragma once

#include "Grid.h"

#include <QStringList>

/// A grid that keeps a text and a look per cell. The fill sets both; setting what is there already
/// costs nothing, a change repaints that cell. Row 0 often holds the columns' codes or titles.
class TStringGrid : public Grid
{
    Q_OBJECT

public:
    explicit TStringGrid(QWidget *parent = nullptr); ///< 5 by 5

    /// Texts survive a shrink and come back when the grid grows.
    void setColumnCount(int columns);
    void setRowCount(int rows);

    /// Outside the current size: an empty text, and writing is harmless.
    const QString &text(int column, int row) const;
    void setText(int column, int row, const QString &text);
    const CellLook &look(int column, int row) const;
    void setLook(int column, int row, const CellLook &look);
    void setCell(int column, int row, const QString &text, const CellLook &look);

    QStringList rowTexts(int row) const;
    void setRowTexts(int row, const QStringList &texts);
    void clearBelowTitles();

    QString cellText(int column, int row) const override { return text(column, row); }
    CellLook cellLook(int column, int row) const override { return look(column, row); }

protected:
    void moveColumn(int from, int to) override;

private:
    struct Cell
    {
        QString text;
        CellLook look;
    };
    std::vector<std::vector<Cell>> m_rows;
};
