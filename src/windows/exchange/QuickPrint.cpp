/*
 * Prints the ticked reports one after another into a single PrintJob, driven by a timer so that
 * each window can fill its rows first. print() opens the job and queues the names;
 * continuePrinting() then waits on every tick until the current window is no longer busy and lets
 * printNext() take one step. A window goes through three: it is shown, it is printed once filled,
 * and it is put back when its printing is over. m_printing holds all the state of a run and is
 * null between runs.
 */
#include "QuickPrint.h"

#include "FormSettings.h"
#include "Guarded.h"
#include "Menu.h"
#include "PrintJob.h"
#include "Printable.h"
#include "RefreshTurns.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "ShownWork.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

#include <QFormLayout>
#include <QListWidget>
#include <QPointer>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>

namespace {

// Serves as both name and caption of the first entry, and it is the choice before any settings are
// loaded.
const QString Results = u"Results"_qs; ///< of the main window

struct Report
{
    QString name, caption;
};

/// Those that have a menu item of their own, open or not; of the others, those that are open.
std::vector<Report> availableReports()
{
    std::vector<Report> reports = {{Results, Results}};
    for (const WindowKind &kind : windowKinds())
        if (const MenuItem *item = kind.prints ? shell().mainItem(kind.menuItem) : nullptr)
            reports.push_back({kind.name, QString(item->caption()).remove(u'&')});
    // Kinds that print were dealt with above, so leaving them out here keeps a window from being
    // listed twice.
    for (Form *form : Form::all()) {
        const WindowKind *kind = windowKind(form->name());
        if (dynamic_cast<Printable *>(form) && !form->isHidden() && !(kind && kind->prints))
            reports.push_back({form->name(), form->windowTitle()});
    }
    return reports;
}

/// A hidden window does no work. For as long as this lives it counts as shown: a closed one without
/// appearing on the screen, one behind another tab by coming to the front.
class ShownForPrint
{
public:
    explicit ShownForPrint(Form &form) : m_form(&form), m_wasHidden(form.isHidden())
    {
        // The front page of every tab widget around the form is noted before bringUp() can change
        // it. Tabs may be nested, hence the walk through all the parents.
        for (QWidget *around = form.parentWidget(); around; around = around->parentWidget())
            if (auto *tabs = qobject_cast<QTabWidget *>(around))
                m_pages.emplace_back(tabs, tabs->currentWidget());
        if (m_wasHidden && form.isWindow()) {
            form.setAttribute(Qt::WA_DontShowOnScreen);
            form.show();
        } else if (!form.isVisible()) {
            form.bringUp();
        }
        form.refresh();
    }
    ~ShownForPrint()
    {
        // The form or a tab widget may have been freed in the meantime; the QPointers are null
        // then and that part is left out.
        if (m_form && m_wasHidden) {
            m_form->hide();
            m_form->setAttribute(Qt::WA_DontShowOnScreen, false);
        }
        for (const auto &[tabs, page] : m_pages)
            if (tabs && page)
                tabs->setCurrentWidget(page);
    }
    Q_DISABLE_COPY_MOVE(ShownForPrint)

    /// With the rows that it has now, in steps.
    void printInto(const std::shared_ptr<PrintJob> &job, int fontSize)
    {
        // Set before anything can fail, so a window whose printing breaks off is not printed a
        // second time.
        m_isPrinted = true;
        if (!printable())
            return;
        printable()->printInto(*job, fontSize);
        // The lambda shares ownership of the job, which therefore lives as long as the steps do.
        workOnShown(*m_form, u"Printing"_qs, [job] { return job->step(); });
    }
    bool isPrinted() const { return m_isPrinted; }
    bool isBusy() const
    {
        // A window that is gone or has been hidden does no more work, and waiting for it would
        // never end. Until it is printed, busy means that rows are still to come; after that, that
        // its printing goes on.
        if (!printable() || !m_form->isVisible())
            return false;
        return m_isPrinted ? isWorkedOn(*m_form)
                           : printable()->isFilling() || isMarkedForRefresh(*m_form);
    }

private:
    /// Null when a layout has freed it meanwhile.
    Printable *printable() const { return dynamic_cast<Printable *>(m_form.data()); }

    QPointer<Form> m_form;
    bool m_isPrinted = false;
    const bool m_wasHidden;
    std::vector<std::pair<QPointer<QTabWidget>, QPointer<QWidget>>> m_pages; ///< that were in front
};

} // namespace

struct TfrmQuickPrint::Printing
{
    std::shared_ptr<PrintJob> job = std::make_shared<PrintJob>();
    QStringList waiting;
    // Declared last and so destroyed first: the window is put back while the job still exists.
    std::unique_ptr<ShownForPrint> next;
};

TfrmQuickPrint::TfrmQuickPrint()
    : Form(u"frmQuickPrint"_qs),
      lstReports(new QListWidget),
      edtFontSize(new QSpinBox),
      btnPrint(new QPushButton(u"Print"_qs)),
      m_chosen{Results}
{
    setWindowTitle(u"Quick Print"_qs);
    closesOnEscape = true;
    resize(380, 560);
    edtFontSize->setRange(0, 24);
    edtFontSize->setSpecialValueText(u"As on screen"_qs);
    lstReports->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *layout = new QFormLayout(this);
    layout->addRow(lstReports);
    layout->addRow(u"Font size"_qs, edtFontSize);
    layout->addRow(btnPrint);

    connect(lstReports, &QListWidget::itemChanged, this, [this](const QListWidgetItem *item) {
        const QString name = item->data(Qt::UserRole).toString();
        // Only this one name is touched, so the choice of windows that aren't listed now is kept.
        m_chosen.removeAll(name);
        if (item->checkState() == Qt::Checked)
            m_chosen += name;
        listReports();
    });
    connect(btnPrint, &QPushButton::clicked, this,
            [this] { guarded("Print", [this] { print(); }); });
    tmrPrint.setInterval(10);
    tmrPrint.onTimer = [this] { continuePrinting(); };
}

TfrmQuickPrint::~TfrmQuickPrint() = default;

void TfrmQuickPrint::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void TfrmQuickPrint::keepOptions(const SettingsSection &section)
{
    // Names are stored as one text with commas between them. Skipping empty parts turns an empty
    // text into an empty list, not into one nameless report.
    if (QString chosen = m_chosen.join(u','); section.keep(u"Reports"_qs, chosen)) {
        m_chosen = chosen.split(u',', Qt::SkipEmptyParts);
        refresh();
    }
    if (int size = edtFontSize->value(); section.keep(u"PrintFontSize"_qs, size))
        edtFontSize->setValue(size);
}

/// Also when the settings are not saved at the end.
void TfrmQuickPrint::keepChoice()
{
    SettingsFile settings(OwnSettingsFile());
    keepOptions(SettingsSection::saving(settings, section()));
    settings.update();
}

/// The items stay, since the click that has activated the window may be meant for one.
void TfrmQuickPrint::listReports()
{
    // Setting the text, data or check state of an item emits itemChanged, whose handler calls this
    // method again.
    const QSignalBlocker withoutHandlers(lstReports);
    const std::vector<Report> reports = availableReports();
    // takeItem() hands the item over to the caller, so it has to be deleted here.
    while (lstReports->count() > int(reports.size()))
        delete lstReports->takeItem(lstReports->count() - 1);
    bool hasChoice = false;
    for (int row = 0; const Report &report : reports) {
        auto *item =
            row < lstReports->count() ? lstReports->item(row) : new QListWidgetItem(lstReports);
        item->setText(report.caption);
        item->setData(Qt::UserRole, report.name);
        item->setCheckState(m_chosen.contains(report.name) ? Qt::Checked : Qt::Unchecked);
        // Counts listed reports only: a chosen window that is closed and not on offer doesn't
        // enable the button.
        hasChoice |= m_chosen.contains(report.name);
        ++row;
    }
    btnPrint->setEnabled(hasChoice && !isPrinting());
}

void TfrmQuickPrint::print()
{
    keepChoice();
    auto printing = std::make_unique<Printing>();
    // When the job doesn't begin, m_printing is still null and the button stays usable.
    if (!printing->job->begin(windowTitle()))
        return;
    printing->job->printsInSteps = true;
    // The queue follows the order of the list, not the order in which the reports were ticked.
    for (const Report &report : availableReports())
        if (m_chosen.contains(report.name))
            printing->waiting += report.name;
    m_printing = std::move(printing);
    btnPrint->setEnabled(false);
    tmrPrint.setEnabled(true);
}

/// A window at a time, each when it has all its rows.
void TfrmQuickPrint::continuePrinting()
{
    if (m_printing->next && m_printing->next->isBusy())
        return;
    tmrPrint.setEnabled(false); // an error is told in a box, while timers run on
    guarded("Print", [this] { printNext(); });
    // After an error the run goes on with what is left, as printNext() has already taken the
    // failed report off the queue.
    if (m_printing->next || !m_printing->waiting.isEmpty())
        return tmrPrint.setEnabled(true);
    // m_printing is null before end() runs, while the temporary keeps the job alive until the
    // statement is over. listReports() then finds no printing and can enable the button.
    std::exchange(m_printing, nullptr)->job->end();
    listReports();
}

void TfrmQuickPrint::printNext()
{
    auto &[job, waiting, next] = *m_printing;
    if (next && !next->isPrinted())
        return next->printInto(job, edtFontSize->value());
    // The old window must be put back before the next is shown. With a plain assignment further
    // down, the new object would note the old one's tab as the page in front, and go back to the
    // wrong one.
    next = nullptr;
    if (waiting.isEmpty())
        return;
    const QString name = waiting.takeFirst();
    // An eighth of an inch: 75 units at 600 dpi.
    job->moveDown(job->painter().device()->logicalDpiY() / 8); // between two reports
    if (const TStringGrid *grid = shell().resultsGrid(); grid && name == Results) {
        // The grid of the main window needs no showing or waiting, so its rows are finished within
        // this call and next stays null.
        job->print(*grid, printTitle(Results), {.fontSize = edtFontSize->value()});
        job->finishRows();
    } else if (Form *form = Form::byName(name) ? Form::byName(name) : windowFor(name)) {
        next = std::make_unique<ShownForPrint>(*form);
    }
}
