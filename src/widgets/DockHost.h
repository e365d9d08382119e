#pragma once

#include "Docking.h"

/// The floating window whose tabs are forms that were dropped onto each other.
class TfrmDockHost : public Form
{
    Q_OBJECT

public:
    TfrmDockHost();
    static TfrmDockHost &instance(); ///< made when it is missing

    TabSite *pgPageControl;
    /// Both floating windows become tabs, at the place of the receiver when the host was empty.
    void receive(Form &receiver, Form &dropped);

protected:
    void FormResize() override;
};
