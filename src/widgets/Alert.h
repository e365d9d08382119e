#pragma once

#include "Form.h"
#include "TickTimer.h"

#include <QLabel>

/// A large text over the main window, which a click or its timer hides.
class TfrmAlert : public Form
{
    Q_OBJECT

public:
    TfrmAlert();

    QString AlertText; ///< what the next showing says
    QLabel *txtAlert;
    QLabel *imgAlert;
    TSVATimer Timer; ///< interval 0: until it is clicked
    void HideAlert();

protected:
    void FormShow() override;
    void FormHide() override;
};
