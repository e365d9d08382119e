#pragma once

#include "CellLook.h"
#include "GridAxis.h"

#include <QAbstractScrollArea>

#include <functional>
#include <unordered_map>

class CellFont;

/// What every grid has: columns that the user drags and resizes, fixed rows and columns, scrolling
/// by whole cells, and a painter that draws any cell anywhere, also one out of view. Its colours
/// are those of its palette.
class Grid : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit Grid(QWidget *parent = nullptr);
    ~Grid() override;

    int columnCount() const { return m_columns.count; }
    int rowCount() const { return m_rows.count; }
    int fixedColumns() const { return m_columns.fixed; }
    int fixedRows() const { return m_rows.fixed; }
    void setFixed(int columns, int rows);
    void setFixedColor(Color color);

    int columnWidth(int column) const { return m_columns.size(column); }
    void setColumnWidth(int column, int pixels); ///< 0 hides it
    int defaultColumnWidth() const { return m_columns.defaultSize(); }
    void setDefaultColumnWidth(int pixels); ///< resets every column
    virtual void moveColumn(int from, int to); ///< with all that is in it
    int rowHeight(int row) const { return m_rows.size(row); }
    void setRowHeight(int row, int pixels); ///< 0 hides it
    int defaultRowHeight() const { return m_rows.defaultSize(); }
    void setDefaultRowHeight(int pixels); ///< resets every row; 0 follows the font
    int gridLineWidth() const { return m_rows.lineWidth; }
    void setGridLineWidth(int pixels);

    int topRow() const { return m_rows.first(); } ///< below the fixed ones
    void setTopRow(int row);
    int leftColumn() const { return m_columns.first(); }
    void setLeftColumn(int column);
    int visibleRowCount() const; ///< fully visible ones below the fixed ones
    int visibleColumnCount() const;
    QRect cellRect(int column, int row) const; ///< in the viewport; empty when out of view
    QPoint cellAt(QPoint position) const; ///< column and row; (-1, -1) outside
    QSize contentSize() const { return {m_columns.extent(), m_rows.extent()}; } ///< of all cells
    int textWidth(const QString &text) const; ///< also in the row of the first team car
    int textHeight() const;
    /// Widths that are kept are as good as the font that they were made for: with them goes how
    /// wide its letters were. 0 = nobody knows, and the car's row had no font of its own.
    int letterWidth() const;
    int adaptedWidth(int width, int letterWidth) const; ///< for as many letters as then
    int contentWidth(int column, int row) const; ///< of the cell's text in its own font
    static QSize pictureSize(const QPixmap &picture, int height); ///< as shown in such a row

    int selectedColumn() const { return m_selected.x(); } ///< -1 before the user selects any
    int selectedRow() const { return m_selected.y(); }
    void select(int column, int row);
    void setSelectsRows(bool wholeRows);
    bool movesColumns = true; ///< the user can drag their titles
    int wheelRows = 0; ///< per notch of the mouse wheel; 0 = as the desktop says

    /// What a cell shows. An error in it leaves the cell empty.
    virtual CellView cell(int column, int row) const = 0;
    void drawCell(QPainter &painter, const QRect &rect, int column, int row) const;
    QSize wholeSize() const; ///< also of what is out of view
    /// All cells of a row from the left edge on. Where the next one begins.
    int drawRow(QPainter &painter, int y, int row) const;
    /// A triangle in the title of the column that the rows are sorted by; -1 for none.
    void setSortMark(int column, bool descending);
    /// Why there is nothing to see, in a line below the rows.
    void setNote(const QString &note);

    std::function<void(int column, int row, Qt::MouseButton)> onMouseDown;
    std::function<void(int column, int row, Qt::MouseButton)> onMouseUp;
    std::function<void(int column, int row)> onMouseOver; ///< moved, with no button down
    std::function<void(int column, int row)> onClick;
    /// Follows onMouseUp of the first click.
    std::function<void(int column, int row)> onDoubleClick;
    std::function<void(int column)> onTitleClick;
    std::function<void(int column, int row)> onSelect; ///< by mouse or keys
    std::function<void(int from, int to)> onColumnMoved;
    std::function<void(int column)> onColumnResized;
    std::function<void()> onScrolled;
    std::function<bool(const QString &text)> onTyped; ///< true when it is of use
    std::function<QString(int column, int row)> toolTip; ///< may have several lines

protected:
    void setCounts(int columns, int rows);
    virtual void titleClicked(int column);
    void updateCell(int column, int row); ///< repaints it

    bool event(QEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    /// What the pressed mouse button does.
    struct Drag
    {
        enum Kind { None, Click, MoveColumn, ResizeColumn, ResizeRow } kind = None;
        QPoint cell; ///< where it was pressed
        int target = -1; ///< where the column would go
    };

    void layoutChanged();
    void updateScrollBars();
    void followFont();
    const CellFont &cellFont(const CellLook &look) const;
    bool isFixed(int column, int row) const;
    void drawLines(QPainter &painter, const QRect &rect, int column, int row) const;
    void drawContent(QPainter &painter, const QRect &rect, const CellView &view) const;
    void drawSelection(QPainter &painter) const;
    int noteHeight() const;
    int roomForRows() const { return viewport()->height() - noteHeight(); }
    void drawNote(QPainter &painter) const;
    Drag dragAt(QPoint position) const;
    void moveSelection(QPoint step);

    GridAxis m_columns{64};
    GridAxis m_rows{20};
    bool m_rowsFollowFont = true;
    QPoint m_selected{-1, -1};
    bool m_selectsRows = false;
    int m_sortColumn = -1;
    bool m_sortsDescending = false;
    QString m_note;
    Drag m_drag;
    int m_wheelAngle = 0;
    mutable std::unordered_map<int, CellFont> m_fonts; ///< by what a look changes in the font
};
