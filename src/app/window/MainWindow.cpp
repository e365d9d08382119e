#include "MainWindow.h"

#include "CarLayer.h"
#include "ControlSettings.h"
#include "DateTimes.h"
#include "FormSettings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SettingsSection.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QCloseEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QPainter>
#include <QScreen>
#include <QShortcut>
#include <QSplitter>
#include <QVBoxLayout>

namespace {

constexpr int SmallestClock = 8; ///< points

/// Its text is never cut: in a narrow panel the letters are smaller.
class FlagPanel : public QLabel
{
protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        QFont fitted = font();
        const int needed = fontMetrics().horizontalAdvance(text() + u"  "_qs);
        if (needed > width())
            fitted.setPixelSize(std::max(1, fitted.pixelSize() * width() / needed));
        painter.setFont(fitted);
        painter.drawText(rect(), Qt::AlignCenter, text());
    }
};

/// A layout without gaps: splitters are the only space between the panels.
template <class Layout>
Layout *tight(QWidget *widget)
{
    auto *layout = new Layout(widget);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    return layout;
}

/// With a text colour that can be read on it. Without a colour the theme's come back.
void setBackground(QWidget &widget, const QColor &color)
{
    QPalette palette;
    if (color.isValid()) {
        const QColor text = toQColor(ContrastingTextColor(toColor(color), Black));
        palette.setColor(QPalette::Window, color);
        palette.setColor(QPalette::Base, color);
        palette.setColor(QPalette::WindowText, text);
        palette.setColor(QPalette::Text, text);
    }
    widget.setAutoFillBackground(color.isValid());
    widget.setPalette(palette);
}

/// On a larger or smaller screen its parts keep their shares. What is docked beside them later
/// keeps its size.
QSplitter *makeSplitter(Qt::Orientation orientation, std::initializer_list<QWidget *> parts)
{
    auto *splitter = new QSplitter(orientation);
    for (QWidget *part : parts) {
        splitter->addWidget(part);
        splitter->setStretchFactor(splitter->indexOf(part), 1);
    }
    splitter->setChildrenCollapsible(false);
    return splitter;
}

struct PanelSize
{
    const QWidget *panel;
    SettingsSection section;
    QString key;
};

/// Shares of one another: a single one tells nothing. What is hidden has no size.
void keepSizes(QSplitter &splitter, const std::vector<PanelSize> &panels)
{
    QList<int> sizes = splitter.sizes();
    const bool isSaving = panels.front().section.isSaving();
    const auto isKept = [=](const PanelSize &each) { return !isSaving || !each.panel->isHidden(); };
    if (std::ranges::count_if(panels, isKept) < 2 || (!isSaving && !splitter.isVisible()))
        return;
    bool isLoaded = false;
    for (const PanelSize &each : panels)
        if (isKept(each))
            isLoaded |= each.section.keep(
                each.key, sizes[splitter.indexOf(const_cast<QWidget *>(each.panel))]);
    if (isLoaded)
        splitter.setSizes(sizes);
}

PanelSite *makePanelFor(const QString &formName, const QString &name, const QString &title)
{
    auto *panel = new PanelSite(name, title);
    panel->accepts = [formName](const Form &form) { return form.name() == formName; };
    return panel;
}

} // namespace

TfrmMain::TfrmMain() : Form(u"frmMain"_qs)
{
    using enum MenuRow::Kind;
    ppmAnnouncements.build({{ITEM(mnuClearAnnouncements), u"Clear", Command},
                            {ITEM(mnuSaveAnnouncements), u"Save Announcements", Command},
                            {ITEM(mnuMonitorSteering), u"Monitor Steering", Check | Hidden}});
    mainMenu = &menu;
    menus.push_back(&menu);
    menus.push_back(&ppmAnnouncements);
    resize(screen()->availableSize() * 0.85);
    centerIn(screen()->availableGeometry());
    setWindowState(Qt::WindowMaximized);

    auto *layout = tight<QVBoxLayout>(this);
    layout->setMenuBar(menu.makeBar(this));
    pgMaster = new TabSite(u"pgMaster"_qs, u"Main window"_qs, this);
    pgMaster->setTabPosition(QTabWidget::South);
    pgMaster->setTabBarAutoHide(true);
    layout->addWidget(makeSidePanels());
    auto *page = new QWidget;
    pgMaster->addTab(page, u"Main"_qs);
    auto *lines = tight<QVBoxLayout>(page);
    lines->addWidget(makeStatusLine());
    lines->addWidget(makePanels(), 1);
    followResultsFont();
    results.sgdSessionResults->setFocus();

    results.onFont = [this] { followResultsFont(); };
    // Its item is hidden, and menus give keys only to items that can be seen.
    connect(new QShortcut(Qt::Key_Home, this), &QShortcut::activated, this,
            [this] { menu.mnuMain.click(); });
    m_announcementIsNew.setSingleShot(true);
    connect(&m_announcementIsNew, &QTimer::timeout, this, &TfrmMain::announcementsAreOld);
}

/// Clocks and flag, and a line for the pit lane and the newest announcement.
QWidget *TfrmMain::makeStatusLine()
{
    auto *line = new QWidget;
    auto *grid = tight<QGridLayout>(line);
    sgdSessionStatus = add(u"sgdSessionStatus"_qs, new TStringGrid);
    sgdSessionStatus->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdSessionStatus->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdSessionStatus->setFixed(0, 1);
    sgdSessionStatus->setColumnCount(6);
    sgdSessionStatus->setRowCount(2);
    imgPitStatus = new FlagPanel;
    imgPitStatus->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    grid->addWidget(sgdSessionStatus, 0, 0);
    grid->addWidget(imgPitStatus, 0, 1);
    grid->setColumnStretch(1, 1);
    txtCarsInPit = new QLabel;
    txtAnnouncements = new QLabel;
    for (QLabel *label : {txtCarsInPit, txtAnnouncements}) {
        label->setMargin(2);
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // however long the text
    }
    // The warnings of the feed come and go in it: the grids stay where they are.
    QSizePolicy room = txtCarsInPit->sizePolicy();
    room.setRetainSizeWhenHidden(true);
    txtCarsInPit->setSizePolicy(room);
    auto *texts = new QHBoxLayout;
    texts->addWidget(txtCarsInPit, 1);
    texts->addWidget(txtAnnouncements, 1);
    grid->addLayout(texts, 1, 0, 1, 2);
    return line;
}

QWidget *TfrmMain::makePanels()
{
    lstAnnouncements = add(u"lstAnnouncements"_qs, new QListWidget);
    setPopupMenu(*lstAnnouncements, &ppmAnnouncements);
    pgMain = new TabSite(u"pgMain"_qs, u"Live sections"_qs);
    pgMain->setTabPosition(QTabWidget::West);
    pgMain->setMinimumSize(640, 100);
    auto *page = new QWidget;
    auto *grids = tight<QVBoxLayout>(page);
    grids->addWidget(splits.sgdFastestSplits);
    grids->addWidget(sections.sgdLiveSections, 1);
    pgMain->addTab(page, u"Live Sections"_qs);
    m_rows = makeSplitter(Qt::Vertical, {makeTopPanel(), pgMain, lstAnnouncements});
    const int height = screen()->availableSize().height();
    m_rows->setSizes({height * 9 / 20, height / 3, height / 14});
    return m_rows;
}

QWidget *TfrmMain::makeTopPanel()
{
    pnlTrackMap = makePanelFor(u"frmCarTracker"_qs, u"pnlTrackMap"_qs, u"Beside the results"_qs);
    pnlTrackMap->setMinimumWidth(100);
    m_top = makeSplitter(Qt::Horizontal, {pnlTrackMap, results.sgdSessionResults});
    // The results have room for the columns of every kind of session.
    results.SetDefaultResultsColumns();
    const int resultsWidth = results.sgdSessionResults->contentSize().width() + 90;
    const int width = screen()->availableSize().width();
    m_top->setSizes({std::clamp(width - resultsWidth, width / 5, width / 3), resultsWidth});
    pnlTop = makePanelFor(u"frmRunningOrder"_qs, u"pnlTop"_qs, u"Beside the results"_qs);
    pnlTop->placeIn(*m_top);
    return m_top;
}

QWidget *TfrmMain::makeSidePanels()
{
    QSplitter *columns = makeSplitter(Qt::Horizontal, {pgMaster});
    pnlRightSide = makePanelFor(u"frmLinearMap"_qs, u"pnlRightSide"_qs, u"Right side"_qs);
    pnlRightSide->placeIn(*columns);
    pnlMainSide = makePanelFor(u"frmRunningOrder"_qs, name(), u"Right side"_qs);
    pnlMainSide->placeIn(*columns);
    return columns;
}

void TfrmMain::placeTrackMap(bool isRight)
{
    if (m_top->indexOf(pnlTrackMap) != int(isRight))
        m_top->insertWidget(int(isRight), pnlTrackMap);
}

void TfrmMain::addAnnouncement(const QString &text)
{
    auto *item = new QListWidgetItem(text);
    item->setBackground(toQColor(AnnouncementColor));
    item->setForeground(toQColor(ContrastingTextColor(AnnouncementColor, Black)));
    lstAnnouncements->insertItem(0, item);
    delete lstAnnouncements->takeItem(Limits::Announcements);
    lstAnnouncements->scrollToTop();
    m_announcementIsNew.start(2000);
}

bool TfrmMain::isAnnounced(const QString &text) const
{
    constexpr int Newest = 1000; // a feed may have told many thousands
    for (int row = 0; row < std::min(lstAnnouncements->count(), Newest); ++row) {
        if (lstAnnouncements->item(row)->text() == text)
            return true;
    }
    return false;
}

void TfrmMain::announcementsAreOld()
{
    for (int row = 0; row < lstAnnouncements->count(); ++row) {
        QListWidgetItem &item = *lstAnnouncements->item(row);
        if (item.background() == QBrush())
            return;
        item.setBackground({});
        item.setForeground({});
    }
}

void TfrmMain::showMainPage()
{
    pgMaster->setCurrentIndex(0);
    pgMain->setCurrentIndex(0);
    if (isMinimized())
        showNormal();
}

void TfrmMain::showPitLane()
{
    txtCarsInPit->setVisible(pnlTrackMap->isHidden()); // else the map says it
    setBackground(*txtCarsInPit, {});
    showCarsInPit(*txtCarsInPit, results.activeCars());
}

void TfrmMain::warnOfFeed(const QString &text)
{
    const bool isOdd = fromDateTime(now()).time().second() % 2 == 1; // it blinks
    setBackground(*txtCarsInPit, toQColor(isOdd ? 0x00FFFF : 0x0000FF));
    txtCarsInPit->setText(text);
    txtCarsInPit->show();
}

void TfrmMain::showFlag(const QString &text, Color color)
{
    imgPitStatus->setText(text);
    setBackground(*imgPitStatus, toQColor(color));
}

void TfrmMain::showStatus(const QString &text)
{
    txtAnnouncements->setText(text);
}

void TfrmMain::FormActivate()
{
    if (onActivate)
        onActivate();
}

/// The clocks have the font of the results, as far as it leaves a third of the screen to the flag.
void TfrmMain::followResultsFont()
{
    TStringGrid &status = *sgdSessionStatus;
    const int third = screen()->availableSize().width() / 3;
    QFont font = results.sgdSessionResults->font();
    for (int points = QFontInfo(font).pointSize();; font.setPointSize(--points)) {
        status.setFont(font);
        status.setDefaultColumnWidth(status.textWidth(u"0:00:00.000"_qs) + 10);
        if (status.contentSize().width() <= 2 * third || points <= SmallestClock)
            break;
    }
    status.setFixedSize(status.contentSize());
    font.setPixelSize(std::min(status.height() * 2 / 3, third / 9));
    font.setBold(true);
    imgPitStatus->setFont(font);
}

void TfrmMain::keepArrangement(const SettingsSection &layout)
{
    keepSizes(*m_rows,
              {{m_top, layout, u"TopHeight"_qs},
               {pgMain, layout, u"SectionsHeight"_qs},
               {lstAnnouncements, layout.other(u"Announcements"_qs), u"WindowHeight"_qs}});
    keepSizes(*m_top,
              {{pnlTrackMap, layout, u"MapWidth"_qs},
               {results.sgdSessionResults, layout, u"ResultsWidth"_qs}});
    if (!layout.isSaving())
        LoadTabOrder(layout);
    for (DockSite *site : DockSite::all()) {
        auto *tabs = dynamic_cast<TabSite *>(site);
        if (!tabs || tabs == pgMaster) // which begins with the main page
            continue;
        int page = layout.isSaving() ? tabs->currentIndex() : 0;
        layout.keep(tabs == pgMain ? u"MainPageTabIndex"_qs : u"FloatingTabIndex"_qs, page);
        tabs->setCurrentIndex(tabs->isTabVisible(page) ? page : 0);
    }
}

void TfrmMain::keepOptions(const SettingsSection &section)
{
    keepArrangement(section.other(u"Layout"_qs));
    keepFont(section.other(u"Application"_qs), *results.sgdSessionResults);
    keepFont(section.other(u"LiveSections"_qs), *sections.sgdLiveSections);
    keepFont(section.other(u"Announcements"_qs), *lstAnnouncements);
    followResultsFont();

    const SettingsSection colors = section.other(u"Colors"_qs);
    colors.keep(u"Announcement"_qs, AnnouncementColor);
    Color window = color();
    if (colors.keep(u"Application"_qs, window))
        setColor(window);
}

void TfrmMain::closeEvent(QCloseEvent *event)
{
    if (onCloseQuery && !onCloseQuery()) {
        event->ignore();
        return;
    }
    if (onClose)
        onClose();
    event->accept();
}
