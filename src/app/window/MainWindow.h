#pragma once

#include "BestSplitsGrid.h"
#include "Docking.h"
#include "Form.h"
#include "LiveSections.h"
#include "MainMenu.h"
#include "ResultsGrid.h"
#include "Shell.h"

#include <QTimer>

class QLabel;
class QListWidget;
class QSplitter;
class TStringGrid;

/// The main window: session status, results, live sections and announcements, and the places where
/// other windows dock. It shows things; what its menu does stands in the program's
/// parts.
class TfrmMain : public Form, public Shell
{
    Q_OBJECT

public:
    TfrmMain();
    ~TfrmMain() override;

    MainMenu menu;
    Menu ppmAnnouncements;
    MenuItem mnuClearAnnouncements, mnuSaveAnnouncements, mnuMonitorSteering;

    TabSite *pgMaster; ///< its first page holds everything below
    TStringGrid *sgdSessionStatus; ///< clocks and flag times
    QLabel *imgPitStatus; ///< the flag panel
    QLabel *txtCarsInPit;
    QLabel *txtAnnouncements; ///< the newest announcement, while the list is hidden
    ResultsGrid results{*this};
    QListWidget *lstAnnouncements; ///< the newest at the top
    TabSite *pgMain; ///< its first page is "Live Sections"
    LiveSections sections{*this};
    BestSplitsGrid splits{*this, sections};

    Form *mainForm() override { return this; }
    Color AnnouncementColor = 0xFFFF00; ///< of new announcements
    /// At the top of the list, where it stands out for a moment.
    void addAnnouncement(const QString &text) override;
    void showMainPage();
    void showPitLane(); ///< the cars in it
    void warnOfFeed(const QString &text); ///< in the place of it
    void showFlag(const QString &text, Color color);
    void showStatus(const QString &text); ///< in the place of the newest announcement
    void keepPanels(const SettingsSection &layout); ///< their sizes, also in layout templates
    void keepLiveTab(const SettingsSection &layout); ///< to be read when the windows are docked
    QString sessionTitle() const override;
    QString printHeader() const override;
    QStringList classNames() const override;
    bool showsMinutes() const override;
    int timeDigits() const override;

    /// Asks before the window closes; true lets it.
    std::function<bool()> onCloseQuery;
    std::function<void()> onClose; ///< it closes now
    std::function<void()> onActivate;

private:
    QWidget *makeStatusLine();
    QWidget *makePanels();
    void followResultsFont();
    void announcementsAreOld();

    QSplitter *m_rows; ///< results above, live sections below
    QSplitter *m_top; ///< results and announcements
    QTimer m_announcementIsNew;

protected:
    void FormActivate() override;
    void keepOptions(const SettingsSection &section) override;
    void closeEvent(QCloseEvent *event) override;
};
