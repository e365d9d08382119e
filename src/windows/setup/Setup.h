#pragma once

#include "Form.h"
#include "TickTimer.h"

class QLabel;
class QListWidget;
class QStackedWidget;
class SetupHost;
class SetupPage;

/// One place for the options of the program and of its windows. It owns none of them: a change
/// takes effect at once, and the page in view follows what is changed elsewhere.
class TfrmSetup : public Form
{
public:
    static constexpr QStringView tabGeneral = u"General";
    static constexpr QStringView tabPitStops = u"Pit Stops";
    static constexpr QStringView tabTrackEditor = u"Track Editor";

    explicit TfrmSetup(SetupHost &host);
    ~TfrmSetup() override;

    static QStringList pageTitles();
    /// Brings the window into view with that page; without a title, with the one shown last.
    void open(QStringView title = {});
    SetupPage *currentPage() const;
    void RefreshSettings();

    void LoadSettings(const SettingsFile &settings) override;

protected:
    void FormShow() override { RefreshSettings(); }
    void FormHide() override;
    void changeEvent(QEvent *event) override;

private:
    QWidget *makeIndex();
    void followFont(); ///< the settings may change it
    QLayout *makeStatusBar();
    void showPage(int index);
    void endTyping();
    void save();

    SetupHost &m_host;
    QListWidget *m_index;
    QLabel *m_title;
    QStackedWidget *pgMain;
    QLabel *m_backlog, *m_status;
    QString m_progress; ///< as last shown
    std::vector<SetupPage *> m_pages; ///< null until first shown
    int m_current = -1;
    TSVATimer m_follow;
};
