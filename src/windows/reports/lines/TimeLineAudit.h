#pragma once

#include "CrossingTable.h"
#include "Form.h"
#include "Menu.h"

#include <QFrame>

class ClickLabel;
struct CellView;
class QGridLayout;
class QHBoxLayout;
class TDBGrid;

/// The crossings of one time line, and a button for each line that it could watch instead.
class TTimeLineMonitor : public QFrame
{
public:
    TTimeLineMonitor();

    CrossingTable table;
    TDBGrid *grid;
    ClickLabel *LineLabel;
    std::function<void()> onPressed; ///< anywhere on it
    std::function<void(const QString &line)> onLineChosen;

    bool isAssigned() const { return !table.LineName().isEmpty(); }
    QString LineName() const; ///< "Tn" until it has a line
    void watch(const QString &line);
    void RebuildLineButtons(); ///< when the track has other lines
    void showOnly(const std::optional<QString> &car);
    bool copy(); ///< true while more waits
    void moveTo(qint64 elapsed);

protected:
    void mousePressEvent(QMouseEvent *) override { onPressed(); }

private:
    QGridLayout *m_buttons;
    QStringList m_lines; ///< of the buttons
    std::optional<QString> m_onlyCar;
    int m_topAtEnd = -1; ///< the top row as the last copy left it, while the view follows the end
};

/// What the feed delivered at the time lines, side by side. A double-click on a crossing lines all
/// monitors up on that moment.
class TfrmTimeLineAudit : public Form
{
public:
    TfrmTimeLineAudit();

    Menu ppmMenu;
    MenuItem mnuAddMonitor, mnuDeleteMonitor, SaveLayout1, LoadLayout1, mnuTeamCarOnly;
    MenuItem mnuCopyDataToClipboard, mnuCopyImagetoClipboard, mnuClearData, mnuStayOnTop;
    MenuItem mnuDocking;
    std::vector<TTimeLineMonitor *> Monitors; ///< from the left

    void FormCreate() override;
    void onChange(Changes changes, int car) override;

protected:
    void FormShow() override;
    void keepOptions(const SettingsSection &section) override;

private:
    void buildMenu();
    void AddMonitor();
    void DeleteMonitor(TTimeLineMonitor *monitor);
    void ClearData();
    void keepLayout(const SettingsSection &section);
    void askForLine(TTimeLineMonitor &monitor);
    void lineUp(const TTimeLineMonitor &monitor, int record);
    void showCell(const RecordSet &rows, int record, const QString &field, CellView &cell) const;
    void fitMonitors();

    QHBoxLayout *m_row;
    TTimeLineMonitor *m_selected = nullptr; ///< where a mouse button last went down
    QString m_selectedCar;
};
