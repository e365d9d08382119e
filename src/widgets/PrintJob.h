#pragma once

#include <QPainter>
#include <QPrinter>

#include <functional>
#include <memory>

class CellFont;
class TDBGrid;
class TStringGrid;
struct PrintedTable;

/// Inches inside the printable area. The program settings keep these.
extern double PrintMarginTop, PrintMarginLeft, PrintMarginBottom, PrintMarginRight;
extern qint32 PrintOrientation; ///< 1: landscape
void EditPrintMargins();

struct GridPrintOptions
{
    int fontSize = 0; ///< 0 = the grid's
    bool numbersAsTimes = false;
    int digits = 3;
    bool blankMinusOne = false;
};

/// A print-out as every window makes it: the header line, grids as on screen scaled into the
/// margins, further pages with the titles again, and the footer.
class PrintJob
{
public:
    PrintJob();
    ~PrintJob();

    /// Asks for a printer. False when the user cancels, or was told that it doesn't work.
    bool begin(const QString &name);
    /// On another device, such as a PDF file.
    bool begin(QPagedPaintDevice &device);
    /// Below what has been printed so far, or on a new page when it fits only there.
    void print(const TStringGrid &grid, const QString &title, const GridPrintOptions &options = {});
    void print(const TDBGrid &grid, const QString &title, const GridPrintOptions &options = {});
    /// Leaves the rows of a grid to step(), which prints one and tells what part of them is done.
    /// The grid has to stay as it is until then.
    bool printsInSteps = false;
    double step();
    void finishRows(); ///< at once
    /// Writes the footer and hands the pages over.
    void end();

    // Maps and charts between the grids
    QPainter &painter() { return m_painter; }
    QRect room() const; ///< what is left of the page inside the margins
    void moveDown(int height) { m_y += height; }
    void newPage();
    /// A new page, unless half of this one is left; the pen and the font are those of a title.
    void makeRoomForPicture();

private:
    struct Rest;
    QRect page() const;
    void print(const PrintedTable &table);
    void tryTo(const std::function<void()> &print);
    void printNextRow();
    void printTitles(const PrintedTable &table, const CellFont &font);
    void printRow(const PrintedTable &table, int row, const CellFont &font);

    std::unique_ptr<QPrinter> m_printer;
    QPagedPaintDevice *m_device = nullptr;
    QPainter m_painter;
    QString m_header;
    int m_y = 0;
    std::unique_ptr<Rest> m_rest; ///< of the last grid
};

/// The title of a print-out: the window's caption, the names of the session and the time.
QString printTitle(const QString &caption);
