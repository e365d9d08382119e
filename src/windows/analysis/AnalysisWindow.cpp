#include "AnalysisWindow.h"

#include "Dialogs.h"
#include "GridOutput.h"
#include "Numbers.h"
#include "ShownTimes.h"

AnalysisWindow::AnalysisWindow(const QString &name, const QString &caption)
    : ReportWindow(name, caption), sgdResults(showTexts())
{
    mnuClose.shortcut = QKeySequence(name);
    mnuClose.onClick = [this] { hide(); };
    sgdResults.movesColumns = false;
    sgdResults.onMouseDown = [this, ofFrame = sgdResults.onMouseDown](int column, int row,
                                                                      Qt::MouseButton button) {
        ofFrame(column, row, button);
        cellPressed(column, row);
    };
}

void AnalysisWindow::LoadSettings(const SettingsFile &settings)
{
    ReportWindow::LoadSettings(settings);
    showCaption();
}

MenuRow AnalysisWindow::copyGraphic(const char *name, const char16_t *caption)
{
    mnuCopyImageToClipboard.name = QString::fromLatin1(name);
    mnuCopyImageToClipboard.setCaption(QString::fromUtf16(caption));
    return &mnuCopyImageToClipboard;
}

void AnalysisWindow::saveAsCsv(const QString &title, const QString &fileType,
                               const std::function<void()> &writeTexts)
{
    const QString file = dialogs().saveFile(
        {.title = title, .filter = fileType + u"|*.csv|All Files|*.*"_qs, .extension = u"csv"_qs});
    if (file.isEmpty())
        return;
    writeTexts();
    SaveGridToCSV(sgdResults, file);
}

int AnalysisWindow::widthFor(const QString &text) const
{
    return sgdResults.textWidth(text) + CellMargins;
}

bool countOrShare(QString answer, double &value)
{
    const bool isShare = answer.contains(u'%');
    double number = 0;
    if (!userNumber(answer.remove(u'%').trimmed(), number) || !(std::abs(number) < 1e9))
        return false;
    value = isShare ? number / 100 : number;
    return true;
}
