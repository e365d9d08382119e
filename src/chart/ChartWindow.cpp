/*
 * Fills a dockable window with one ChartView and turns its chart into print, an image,
 * tab-separated text or CSV. Showing the window builds the chart and then has the view draw it;
 * news from the feed goes through takeNews, which a single-shot timer holds to one refresh per 500
 * milliseconds. The two table outputs hand runJob a copy of the chart and finish in a callback, so
 * later changes to the chart do not reach them.
 */
#include "ChartWindow.h"

#include "ChartEditor.h"
#include "ChartTexts.h"
#include "Dialogs.h"
#include "FileWriting.h"
#include "GridOutput.h"
#include "Host.h"
#include "Job.h"
#include "PrintJob.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>
#include <QScopeGuard>
#include <QVBoxLayout>

ChartWindow::ChartWindow(const QString &name, const QString &caption)
    : Form(name), editorTitle(u"Chart Editor"_qs), m_view(new ChartView)
{
    setWindowTitle(caption);
    setDockable(true);
    setStaysOnTop(true);
    canDetach = true;
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    setFocusProxy(m_view);

    m_rest.setSingleShot(true);
    m_rest.setInterval(500);
    m_rest.setTimerType(Qt::PreciseTimer);
    // News that came during the rest is taken now, which starts the next rest; without this the
    // last of a burst would stay unseen until more came.
    connect(&m_rest, &QTimer::timeout, this, [this] {
        if (std::exchange(m_hasNews, false))
            takeNews();
    });
}

void ChartWindow::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void ChartWindow::FormShow()
{
    // Whatever a builder that fails has left is shown, and the mouse finds what is there.
    const auto redraw = qScopeGuard([this] { m_view->chartChanged(); });
    buildChart();
}

// With news at 0, 100 and 300 milliseconds it refreshes at 0 and once more at 500.
void ChartWindow::takeNews()
{
    if (m_rest.isActive()) {
        m_hasNews = true;
        return;
    }
    m_rest.start();
    refreshForFeed();
}

void ChartWindow::showChartEditor()
{
    auto *editor = new ChartEditor(chart(), this);
    editor->setWindowTitle(editorTitle);
    editor->setAttribute(Qt::WA_DeleteOnClose);
    connect(editor, &QDialog::accepted, this, [this, editor] {
        chart().look = editor->look();
        m_view->undoZoom();
        lookEdited();
        refresh();
    });
    // open() returns at once, so the new look is taken over in the handler above.
    editor->open();
}

void ChartWindow::print()
{
    PrintJob job;
    if (job.begin(windowTitle()))
        printInto(job, 0);
}

void ChartWindow::printInto(PrintJob &job, int)
{
    job.makeRoomForPicture();
    QPainter &painter = job.painter();
    painter.drawText(job.room(), Qt::AlignTop | Qt::AlignHCenter, printTitle(windowTitle()));
    job.moveDown(painter.fontMetrics().height());

    // Laid out as on a screen of the paper's size, and drawn three times as fine.
    constexpr double ScreenDots = 110, Fineness = 3;
    QRect room = job.room();
    room.setHeight(std::min(room.height(), room.width()));
    // From paper dots to screen dots: at 1200 dots per inch, a room 9600 wide gives a picture 880
    // wide.
    const QSize size = room.size() * (ScreenDots / painter.device()->logicalDpiX());
    painter.drawPixmap(room,
                       m_view->canvas().picture(size, Fineness, ChartLook::Background::White));
    job.moveDown(room.height());
}

void ChartWindow::copyImage()
{
    CopyImageToClipboard(m_view->grab(), windowTitle());
}

void ChartWindow::copyData()
{
    static QPointer<QObject> order; // whatever is copied after it calls it off
    // Has to come before setCursor: the end of a former order unsets the cursor of its window,
    // which may be this one.
    delete order;
    QClipboard *clipboard = QGuiApplication::clipboard();
    order = new QObject(clipboard);
    // The setText below changes the clipboard too, so a copy that succeeds also ends here and
    // gives the cursor back.
    connect(clipboard, &QClipboard::dataChanged, order, [] { delete order; });
    connect(order, &QObject::destroyed, this, [this] { unsetCursor(); });
    setCursor(Qt::BusyCursor);
    runJob(
        order,
        [chart = chart(), decimals = tableDecimals()] {
            return chartTable(chart, decimals, u'\t');
        },
        [clipboard](const QString &text) { clipboard->setText(text); });
}

void ChartWindow::saveCsv()
{
    const QString file = dialogs().saveFile(
        {.title = u"Save CSV"_qs, .filter = u"CSV|*.csv|All Files|*.*"_qs, .extension = u"csv"_qs});
    if (file.isEmpty())
        return;
    runJob(
        qApp, // the user is told also when the window is gone by then
        [file, chart = chart(), decimals = tableDecimals()] {
            return writeTextFile(file, chartTable(chart, decimals, u','));
        },
        [file](const Outcome &written) {
            if (written)
                host().announce(u"CSV Saved "_qs + file);
            else
                dialogs().message(written.reason);
        });
}
