#pragma once

#include "Form.h"
#include "Outcome.h"
#include "TickTimer.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;

/// Writes the results and the laps of our cars into a workbook: once, or whenever they have a new
/// result. That goes on while the window is closed.
class TfrmExcelInterface : public Form
{
public:
    TfrmExcelInterface();

    void FormCreate() override;
    void onChange(Changes changes, int car) override;

    QLineEdit *edtFile;
    QCheckBox *ckGapAhead; ///< the car behind ours in its class counts as one of ours
    QCheckBox *ckLive; ///< not kept: a start or a layout must not begin to overwrite a file
    QPushButton *btnBrowse, *btnExport;
    QLabel *labStatus;

    bool NewData = false; ///< that the file lacks
    int ExportCount = 0, ExportedLaps = 0; ///< files written of this session; laps in the last

protected:
    void keepOptions(const SettingsSection &section) override;

private:
    QStringList exportedCars() const;
    QString freeFile() const;
    bool chooseFile();
    void exportNow();
    void exportSoon();
    void showOutcome(const Outcome &outcome);

    TSVATimer tmrLive{QStringLiteral("tmrLive")};
    QString m_folder; ///< of the last workbook
    bool m_isWriting = false;
    bool m_hasFailed = false; ///< the last time
};
