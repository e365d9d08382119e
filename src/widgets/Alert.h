#pragma once

#include "Form.h"
#include "TickTimer.h"

#include <QLabel>

/// A large text over the main window, which a click or its timer hides. Whoever shows it sets what
/// differs from the look of a plain alert; hiding it restores that look.
class TfrmAlert : public Form
{
    Q_OBJECT

public:
    TfrmAlert();
    static TfrmAlert &instance(); ///< made when it is missing

    // Nothing of it is kept.
    void LoadSettings(const SettingsFile &) override {}
    void SaveSettings(SettingsFile &) override {}

    QString AlertText; ///< what the next showing says
    QLabel *txtAlert;
    QLabel *imgAlert; ///< a picture behind the text; hidden unless it is shown
    void setTextSize(int points);
    bool closesOnClick = true;
    TSVATimer Timer; ///< interval 0: it stays until it is clicked
    void HideAlert();

protected:
    void FormShow() override;
    void FormHide() override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
};
