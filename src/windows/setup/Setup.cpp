#include "Setup.h"

#include "DateTimes.h"
#include "Guarded.h"
#include "LineBuffer.h"
#include "Pages.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QBoxLayout>
#include <QScreen>
#include <QScrollArea>
#include <QStackedWidget>

namespace {

struct PageKind
{
    QStringView heading; ///< above it in the index
    QStringView title;
    void (*build)(SetupPage &, SetupHost &);
};
constexpr PageKind Pages[] = {
    {u"Program", TfrmSetup::tabGeneral, buildGeneralPage},
    {{}, TfrmSetup::tabPitStops, buildPitStopsPage},
    {{}, u"Options", buildOptionsPage},
    {{}, u"Colors and Fonts", buildColorsPage},
    {u"Data", u"Feed", buildFeedPage},
    {{}, TfrmSetup::tabTrackEditor, buildTrackEditorPage},
    {{}, u"Restore Session", buildRestorePage},
    {u"Windows", u"Results", buildResultsPage},
    {{}, u"Track Map", buildTrackMapPage},
    {{}, u"F1 - Best Splits", buildF1Page},
    {{}, u"F2 - Trap Speeds", buildF2Page},
    {{}, u"F3 - Lap Times", buildF3Page},
    {{}, u"F4 - Best Laps", buildF4Page},
    {{}, u"F6 - Timecards", buildTimeCardsPage},
    {{}, u"F9 - Running Order", buildRunningOrderPage},
    {{}, u"Graphing", buildGraphingPage},
    {u"Reports", u"RO2 - Pit Stop Report", buildPitStopReportPage},
    {{}, u"Driver Performance", buildDriverPerformancePage},
    {{}, u"Stints", buildStintsPage},
};

constexpr int PageRole = Qt::UserRole;
constexpr int FollowInterval = 250; ///< ms

/// A new user looks for "fuel".
QString indexText(QStringView title)
{
    const QString text =
        title == TfrmSetup::tabPitStops ? u"Pit Stops and Fuel"_qs : title.toString();
    return u"   "_qs + text;
}

QLabel *faintLabel()
{
    auto *label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

} // namespace

TfrmSetup::TfrmSetup(SetupHost &host)
    : Form(u"frmSetup"_qs),
      m_host(host),
      m_index(new QListWidget),
      m_title(new QLabel),
      pgMain(new QStackedWidget),
      m_backlog(faintLabel()),
      m_status(faintLabel()),
      m_pages(std::size(Pages)),
      m_follow(u"RefreshSettings"_qs)
{
    setWindowTitle(u"Configuration"_qs);
    closesOnEscape = true;
    auto *right = new QVBoxLayout;
    right->setContentsMargins(14, 10, 14, 10);
    right->setSpacing(8);
    right->addWidget(m_title);
    right->addWidget(pgMain, 1);
    right->addLayout(makeStatusBar());
    auto *whole = new QHBoxLayout(this);
    whole->setContentsMargins({});
    whole->setSpacing(0);
    whole->addWidget(makeIndex());
    whole->addLayout(right, 1);
    followFont();
    const int line = fontMetrics().height();
    resize(QSize(70 * line, 48 * line).boundedTo(screen()->availableSize() - QSize(20, 60)));

    m_index->setFocus();

    m_follow.onTimer = [this] { refreshSoon(); };
    m_follow.setInterval(FollowInterval);
}

/// An edit that loses the focus now must not reach windows that are gone.
TfrmSetup::~TfrmSetup()
{
    if (SetupPage *page = currentPage())
        page->dropTyping();
    m_index->disconnect();
}

QWidget *TfrmSetup::makeIndex()
{
    QFont bold;
    bold.setBold(true);
    for (int index = 0; const PageKind &kind : Pages) {
        if (!kind.heading.isEmpty()) {
            auto *heading = new QListWidgetItem(kind.heading.toString(), m_index);
            heading->setFlags(Qt::NoItemFlags);
            heading->setFont(bold);
            heading->setTextAlignment(Qt::AlignLeft | Qt::AlignBottom);
        }
        auto *entry = new QListWidgetItem(indexText(kind.title), m_index);
        entry->setData(PageRole, index++);
    }
    m_index->setFrameShape(QFrame::NoFrame);
    m_index->setSpacing(1);
    connect(m_index, &QListWidget::currentItemChanged, [this](const QListWidgetItem *entry) {
        if (entry && entry->data(PageRole).isValid())
            guarded("Setup", [&] { showPage(entry->data(PageRole).toInt()); });
    });
    return m_index;
}

void TfrmSetup::followFont()
{
    QFont large = font();
    large.setPointSizeF(font().pointSizeF() * 1.4);
    m_title->setFont(large);
    int widest = 0;
    for (int row = 0; row < m_index->count(); ++row) {
        QListWidgetItem &entry = *m_index->item(row);
        const int above = entry.data(PageRole).isValid() ? 0 : 6; // a heading
        entry.setSizeHint({0, std::max(24, fontMetrics().height() + 6) + above});
        widest = std::max(widest, fontMetrics().horizontalAdvance(entry.text()));
    }
    m_index->setFixedWidth(widest + 36);
}

void TfrmSetup::changeEvent(QEvent *event)
{
    Form::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        followFont();
}

QLayout *TfrmSetup::makeStatusBar()
{
    m_backlog->setToolTip(u"What has come from the feed and is not decoded yet"_qs);
    m_backlog->setMinimumWidth(fontMetrics().horizontalAdvance(u"Buffer: 00000"_qs));
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_status->setWordWrap(true);
    m_status->setObjectName(u"labStatus"_qs);
    m_status->setText(
        u"Changes take effect at once. Save Settings keeps them for the next start."_qs);
    auto *saveButton = new QPushButton(u"Save Settings"_qs);
    auto *closeButton = new QPushButton(u"Close"_qs);
    connect(saveButton, &QPushButton::clicked, [this] { guarded("Setup", [this] { save(); }); });
    connect(closeButton, &QPushButton::clicked, this, &QWidget::close);
    auto *bar = new QHBoxLayout;
    bar->addWidget(m_backlog);
    bar->addSpacing(12);
    bar->addWidget(m_status, 1);
    bar->addWidget(saveButton);
    bar->addWidget(closeButton);
    return bar;
}

QStringList TfrmSetup::pageTitles()
{
    QStringList titles;
    for (const PageKind &kind : Pages)
        titles += kind.title.toString();
    return titles;
}

void TfrmSetup::open(QStringView title)
{
    if (!title.isEmpty() || m_current < 0)
        m_index->setCurrentItem(
            m_index->findItems(indexText(title.isEmpty() ? tabGeneral : title), Qt::MatchExactly)
                .value(0));
    bringUp();
}

SetupPage *TfrmSetup::currentPage() const
{
    return m_current < 0 ? nullptr : m_pages[size_t(m_current)];
}

void TfrmSetup::showPage(int index)
{
    endTyping();
    m_current = index;
    m_title->setText(indexText(Pages[index].title).trimmed());
    SetupPage *&page = m_pages[size_t(index)];
    if (!page) {
        auto *scrolled = new QScrollArea;
        scrolled->setFrameShape(QFrame::NoFrame);
        scrolled->setWidgetResizable(true);
        scrolled->setFocusPolicy(Qt::NoFocus);
        pgMain->addWidget(scrolled);
        page = new SetupPage;
        guarded("Setup", [&] { Pages[index].build(*page, m_host); });
        scrolled->setWidget(page);
    }
    page->follow();
    pgMain->setCurrentWidget(page->parentWidget()->parentWidget());
}

/// The page goes out of view: what was typed counts, and what was refused is forgotten.
void TfrmSetup::endTyping()
{
    if (SetupPage *page = currentPage()) {
        page->commitTyping();
        page->dropTyping();
    }
}

void TfrmSetup::RefreshSettings()
{
    if (!m_follow.isEnabled() && isVisible())
        m_follow.setEnabled(true);
    m_backlog->setText(u"Buffer: %1"_qs.arg(InputBuffer.unread()));
    if (const QString progress = m_host.progress(); std::exchange(m_progress, progress) != progress)
        m_status->setText(progress);
    if (m_current < 0)
        m_index->setCurrentRow(1);
    else
        currentPage()->follow();
}

void TfrmSetup::save()
{
    if (SetupPage *page = currentPage())
        page->commitTyping();
    m_status->setText(m_host.saveProgramSettings()
                          ? u"Saved Settings at "_qs + formatDateTime(u"h:mm:ss"_qs, now())
                          : u"Settings NOT saved: "_qs + OwnSettingsFile());
}

void TfrmSetup::LoadSettings(const SettingsFile &settings)
{
    Form::LoadSettings(settings);
    refresh();
}

void TfrmSetup::FormHide()
{
    endTyping();
    m_follow.setEnabled(false);
    Form::FormHide();
}
