#pragma once

#include "Form.h"
#include "TickTimer.h"

#include <memory>

class LapTimesImport;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
struct LapTimesFile;

/// What the importer needs of the program.
class ImportHost
{
public:
    virtual ~ImportHost() = default;

    /// Puts the session in memory aside, and opens a new database for one of this name.
    virtual void beginImport(const QString &name) = 0;
    /// The session is there, or it is to be cleared again.
    virtual void endImport(bool isWhole) = 0;
    virtual bool hasFeed() const = 0; ///< it waits while the session is an imported one
};

/// Makes a session of a lap-time CSV. The live one is shown until the import begins.
class TfrmCSVImporter : public Form
{
public:
    TfrmCSVImporter();
    ~TfrmCSVImporter() override;

    void ShowModal(ImportHost &host, const QString &startFolder); ///< returns at once
    bool isBusy() const { return m_isBusy; }

    // Nothing of it is kept.
    void LoadSettings(const SettingsFile &) override {}
    void SaveSettings(SettingsFile &) override {}

    QLineEdit *edtFile;
    QComboBox *cbxRunType;
    QPushButton *btnBrowse, *btnImport, *btnClose;
    QPlainTextEdit *memProgress; ///< what has failed begins with "*** "

protected:
    void FormHide() override;
    void closeEvent(QCloseEvent *event) override;

private:
    bool chooseFile();
    void checkFile();
    void import(const QString &path, LapTimesFile file);
    bool mayReplaceSession();
    void continueImport();
    void setBusy(bool isBusy);
    void tell(const QString &line);

    ImportHost *m_host = nullptr; ///< while it is shown
    QString m_folder;
    std::unique_ptr<LapTimesImport> m_import;
    TSVATimer tmrImport{QStringLiteral("tmrImport")};
    bool m_isBusy = false;
};
