#pragma once

#include "Colors.h"

#include <QAbstractScrollArea>
#include <QPixmap>

#include <functional>
#include <vector>

/// How a cell looks. Unset colours are the grid's own.
struct CellLook
{
    static constexpr Color Unset = -1;

    Color background = Unset;
    Color text = Unset;
    Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignVCenter;
    bool bold = false;
    bool italic = false;
    Color frame = Unset;
    QPixmap picture;

    bool operator==(const CellLook &other) const;
};

/// What every grid has: columns that the user drags and resizes, fixed rows and columns, scrolling
/// by whole cells, and a painter that draws any cell anywhere, also one out of view.
class Grid : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit Grid(QWidget *parent = nullptr);

    int columnCount() const { return int(m_columnWidths.size()); }
    int rowCount() const { return m_rowCount; }
    int fixedColumns() const { return m_fixedColumns; }
    int fixedRows() const { return m_fixedRows; }
    void setFixed(int columns, int rows);

    int columnWidth(int column) const;
    void setColumnWidth(int column, int pixels); ///< 0 hides it
    void setDefaultColumnWidth(int pixels); ///< resets every column
    int rowHeight(int row) const;
    void setRowHeight(int row, int pixels); ///< 0 hides it
    void setDefaultRowHeight(int pixels); ///< resets every row; 0 follows the font
    int gridLineWidth() const { return m_gridLineWidth; }
    void setGridLineWidth(int pixels);

    int topRow() const { return m_topRow; }
    void setTopRow(int row);
    int leftColumn() const { return m_leftColumn; }
    void setLeftColumn(int column);
    int visibleRowCount() const; ///< fully visible ones
    int visibleColumnCount() const;
    QRect cellRect(int column, int row) const; ///< empty when out of view
    QPoint cellAt(QPoint position) const; ///< column and row; (-1, -1) outside
    int selectedRow() const { return m_selectedRow; }
    int selectedColumn() const { return m_selectedColumn; }
    void select(int column, int row);
    int textWidth(const QString &text) const;

    virtual QString cellText(int column, int row) const = 0;
    virtual CellLook cellLook(int column, int row) const = 0;
    /// Draws a cell into any painter: printing and pictures use it.
    void drawCell(QPainter &painter, const QRect &rect, int column, int row) const;
    QPixmap picture() const; ///< the whole grid

    std::function<void(int column, int row)> onClick;
    std::function<void(int column, int row)> onDoubleClick;
    std::function<void(int column, int row, Qt::MouseButton)> onMouseDown;
    std::function<void(int column)> onTitleClick;
    std::function<void(int from, int to)> onColumnMoved;
    std::function<void(int column)> onColumnResized;
    std::function<QString(int column, int row)> toolTip;

protected:
    void setCounts(int columns, int rows);
    virtual void moveColumn(int from, int to);
    void updateCell(int column, int row); ///< repaints it

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool viewportEvent(QEvent *event) override;

private:
    std::vector<int> m_columnWidths;
    std::vector<int> m_rowHeights; ///< of rows that differ from the default; may be shorter
    int m_rowCount = 0;
    int m_defaultColumnWidth = 64;
    int m_defaultRowHeight = 0;
    int m_fixedColumns = 0;
    int m_fixedRows = 1;
    int m_gridLineWidth = 1;
    int m_topRow = 0;
    int m_leftColumn = 0;
    int m_selectedColumn = 0;
    int m_selectedRow = 0;
};
