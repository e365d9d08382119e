#pragma once

#include <QPainter>
#include <QPrinter>

class TDBGrid;
class TStringGrid;

/// Margins in inches, kept in the program settings.
extern double PrintMarginTop, PrintMarginLeft, PrintMarginBottom, PrintMarginRight;
void EditPrintMargins();

struct GridPrintOptions
{
    int fontSize = 0; ///< 0 = the grid's
    bool numbersAsTimes = false;
    int digits = 3;
    bool blankMinusOne = false;
};

/// A print-out as every window makes it: the header line, titles with " (Printed at:", grids as on
/// screen scaled into the margins, further pages with the title row, and the footer.
class PrintJob
{
public:
    /// Asks for a printer; false when the user cancels. Tests give a PDF file instead.
    bool begin();
    bool beginPdf(const QString &file);
    /// Below what has been printed so far, or on a new page when it fits only there.
    void print(const TStringGrid &grid, const QString &title, const GridPrintOptions &options = {});
    void print(const TDBGrid &grid, const QString &title, const GridPrintOptions &options = {});
    /// Writes the footer and hands the pages over.
    void end();

private:
    QPrinter m_printer{QPrinter::HighResolution};
    QPainter m_painter;
    int m_y = 0;
};

/// The window's caption with the session's names and the time.
QString printTitle(const QString &caption, const QString &session);
