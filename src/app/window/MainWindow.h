#pragma once

#include "BestSplitsGrid.h"
#include "Docking.h"
#include "Form.h"
#include "LiveSections.h"
#include "MainMenu.h"
#include "ResultsGrid.h"

#include <QTimer>

class QLabel;
class QListWidget;
class QSplitter;
class TStringGrid;

/// The main window: session status, results, live sections and announcements, and the places where
/// other windows dock. It shows things; what its menu does stands in the program's
/// parts.
class TfrmMain : public Form
{
    Q_OBJECT

public:
    TfrmMain();

    MainMenu menu;
    Menu ppmAnnouncements;
    MenuItem mnuClearAnnouncements, mnuSaveAnnouncements, mnuMonitorSteering;

    TabSite *pgMaster; ///< its first page holds everything below
    TStringGrid *sgdSessionStatus; ///< clocks and flag times
    QLabel *imgPitStatus; ///< the flag panel
    QLabel *txtCarsInPit;
    QLabel *txtAnnouncements; ///< the newest announcement, while the list is hidden
    PanelSite *pnlTrackMap; ///< beside the results
    ResultsGrid results{*this};
    PanelSite *pnlTop; ///< for the running order, right of the results
    PanelSite *pnlRightSide; ///< for the linear map, right of all pages
    PanelSite *pnlMainSide; ///< for the running order, at the window's right edge
    QListWidget *lstAnnouncements; ///< the newest at the top
    TabSite *pgMain; ///< its first page is "Live Sections"
    LiveSections sections{*this};
    BestSplitsGrid splits{*this, sections};

    Color AnnouncementColor = 0xFFFF00; ///< of new announcements
    /// At the top of the list, where it stands out for a moment.
    void addAnnouncement(const QString &text);
    /// Among the newest ones.
    bool isAnnounced(const QString &text) const;
    void showMainPage();
    void placeTrackMap(bool isRight); ///< of the results
    void showPitLane(); ///< the cars in it
    void warnOfFeed(const QString &text); ///< in the place of it
    void showFlag(const QString &text, Color color);
    void showStatus(const QString &text); ///< in the place of the newest announcement
    /// The sizes of its panels, the order of the tabs and which are in front: to be read when the
    /// windows are docked. Also in layout templates.
    void keepArrangement(const SettingsSection &layout);

    /// Asks before the window closes; true lets it.
    std::function<bool()> onCloseQuery;
    std::function<void()> onClose; ///< it closes now
    std::function<void()> onActivate;

private:
    QWidget *makeStatusLine();
    QWidget *makePanels();
    QWidget *makeTopPanel();
    QWidget *makeSidePanels();
    void followResultsFont();
    void announcementsAreOld();

    QSplitter *m_rows; ///< results, live sections, announcements
    QSplitter *m_top; ///< track map, results, running order
    QTimer m_announcementIsNew;

protected:
    void FormActivate() override;
    void keepOptions(const SettingsSection &section) override;
    void closeEvent(QCloseEvent *event) override;
};
