#pragma once

#include "ReportWindow.h"
#include "StringGrid.h"

/// What the four analyses share beyond the frame of the reports: a grid of texts whose columns stay
/// in their places, and the key that opened the window closes it, also while it is docked.
class AnalysisWindow : public ReportWindow
{
public:
    TStringGrid &sgdResults;

    void LoadSettings(const SettingsFile &settings) override;

protected:
    static constexpr int CellMargins = 8; ///< pixels beside a text

    /// Its name is also its key: "F1".
    AnalysisWindow(const QString &name, const QString &caption);

    /// Also while the window is hidden: its tab has the title.
    virtual void showCaption() = 0;
    /// The command that copies the picture, which each of them names differently.
    MenuRow copyGraphic(const char *name, const char16_t *caption);
    /// The user pressed a mouse button there; the feed may change the cell before a command comes.
    virtual void cellPressed(int /*column*/, int /*row*/) {}
    /// The grid gets its texts when the file is chosen: the feed runs on until then.
    void saveAsCsv(const QString &title, const QString &fileType,
                   const std::function<void()> &writeTexts);
    /// Of a column that has room for the text.
    int widthFor(const QString &text) const;
};

/// An answer like "5" or "25%", which is 0.25; false leaves the value alone.
bool countOrShare(QString answer, double &value);
