#pragma once

#include "Form.h"
#include "TickTimer.h"

#include <memory>

class QListWidget;
class QPushButton;
class QSpinBox;

/// Prints the results and any other windows into one document.
class TfrmQuickPrint : public Form
{
public:
    TfrmQuickPrint();
    ~TfrmQuickPrint() override;

    void FormCreate() override;
    bool isPrinting() const { return bool(m_printing); }

    QListWidget *lstReports; ///< an item's user data is the name of its window
    QSpinBox *edtFontSize; ///< of the grids; 0 = each one's own
    QPushButton *btnPrint;

protected:
    void FormShow() override { listReports(); }
    void FormActivate() override { listReports(); }
    void keepOptions(const SettingsSection &section) override;

private:
    struct Printing;

    void listReports();
    void keepChoice();
    void print();
    void continuePrinting();
    void printNext();

    QStringList m_chosen; ///< also windows that are closed now
    std::unique_ptr<Printing> m_printing;
    TSVATimer tmrPrint{QStringLiteral("tmrPrint")};
};
