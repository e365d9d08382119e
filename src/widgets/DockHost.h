#pragma once

#include "Docking.h"

/// The floating window whose tabs are forms that were dropped onto each other.
class TfrmDockHost : public Form
{
    Q_OBJECT

public:
    TfrmDockHost();
    ~TfrmDockHost() override;
    static TfrmDockHost &instance(); ///< made when it is missing
    void FormCreate() override;

    TabSite *pgPageControl;
    bool savesItsPlace = true; ///< when it is freed
    /// Both floating windows become tabs, at the place of the receiver when the host was empty.
    void receive(Form &receiver, Form &dropped);

protected:
    void FormShow() override;
    void FormResize() override;
    void closeEvent(QCloseEvent *event) override;
};
