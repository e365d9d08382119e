#include "MainWindow.h"

#include "ControlSettings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "ProgramTitle.h"
#include "SettingsSection.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QCloseEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QScreen>
#include <QShortcut>
#include <QSplitter>
#include <QTime>
#include <QVBoxLayout>

namespace {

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

/// The first panel keeps its size while the window changes.
QSplitter *makeSplitter(Qt::Orientation orientation, QWidget *first, QWidget *second, int firstSize)
{
    auto *splitter = new QSplitter(orientation);
    splitter->addWidget(first);
    splitter->addWidget(second);
    splitter->setStretchFactor(1, 1);
    splitter->setChildrenCollapsible(false);
    splitter->setSizes({firstSize, firstSize});
    return splitter;
}

} // namespace

TfrmMain::TfrmMain() : Form(u"frmMain"_qs)
{
    using enum MenuRow::Kind;
    ppmAnnouncements.build({{ITEM(mnuClearAnnouncements), u"Clear", Command},
                            {ITEM(mnuSaveAnnouncements), u"Save Announcements", Disabled},
                            {ITEM(mnuMonitorSteering), u"Monitor Steering", Check | Hidden}});
    mainMenu = &menu;
    menus.push_back(&menu);
    menus.push_back(&ppmAnnouncements);
    resize(screen()->availableSize() * 0.85);
    setWindowState(Qt::WindowMaximized);

    auto *layout = tight<QVBoxLayout>(this);
    layout->setMenuBar(menu.makeBar(this));
    pgMaster = new TabSite(u"pgMaster"_qs, u"Main window"_qs, this);
    pgMaster->setTabPosition(QTabWidget::South);
    pgMaster->setTabBarAutoHide(true);
    layout->addWidget(pgMaster);
    auto *page = new QWidget;
    pgMaster->addTab(page, u"Main"_qs);
    auto *lines = tight<QVBoxLayout>(page);
    lines->addWidget(makeStatusLine());
    lines->addWidget(makePanels(), 1);
    followResultsFont();

    results.onFont = [this] { followResultsFont(); };
    // Its item is hidden, and menus give keys only to items that can be seen.
    connect(new QShortcut(Qt::Key_Home, this), &QShortcut::activated, this,
            [this] { menu.mnuMain.click(); });
    m_announcementIsNew.setSingleShot(true);
    connect(&m_announcementIsNew, &QTimer::timeout, this, &TfrmMain::announcementsAreOld);
    setShell(this);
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
    imgPitStatus = new QLabel;
    imgPitStatus->setAlignment(Qt::AlignCenter);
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
    // Wide enough for the columns of every kind of session, with a digit more and a scroll bar
    results.SetDefaultResultsColumns();
    const int resultsWidth = results.sgdSessionResults->contentSize().width() + 90;
    m_top = makeSplitter(Qt::Horizontal, results.sgdSessionResults, lstAnnouncements, resultsWidth);
    pgMain = new TabSite(u"pgMain"_qs, u"Live sections"_qs);
    pgMain->setTabPosition(QTabWidget::West);
    auto *page = new QWidget;
    auto *grids = tight<QVBoxLayout>(page);
    grids->addWidget(splits.sgdFastestSplits);
    grids->addWidget(sections.sgdLiveSections, 1);
    pgMain->addTab(page, u"Live Sections"_qs);
    m_rows = makeSplitter(Qt::Vertical, m_top, pgMain, screen()->availableSize().height() * 2 / 5);
    return m_rows;
}

TfrmMain::~TfrmMain()
{
    setShell(nullptr);
}

void TfrmMain::addAnnouncement(const QString &text)
{
    auto *item = new QListWidgetItem(text);
    item->setBackground(toQColor(AnnouncementColor));
    item->setForeground(toQColor(ContrastingTextColor(AnnouncementColor, Black)));
    lstAnnouncements->insertItem(0, item);
    lstAnnouncements->scrollToTop();
    m_announcementIsNew.start(2000);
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
    QStringList numbers;
    for (const TScoreboard &place : std::as_const(PitLaneOrder)) {
        const QString number =
            CompetitorList.has(place.Index) ? CompetitorList[place.Index].Number : QString();
        if (!number.isEmpty() && number.size() <= 4 && number[0].isDigit())
            numbers += number;
    }
    setBackground(*txtCarsInPit, {});
    txtCarsInPit->setText(u"IN PIT: %1 [%2 cars on track]"_qs.arg(
        numbers.join(u','), QString::number(results.activeCars())));
}

void TfrmMain::warnOfFeed(const QString &text)
{
    const bool isOdd = QTime::currentTime().second() % 2 == 1; // it blinks
    setBackground(*txtCarsInPit, toQColor(isOdd ? 0x00FFFF : 0x0000FF));
    txtCarsInPit->setText(text);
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

QString TfrmMain::sessionTitle() const
{
    QStringList names{SessionRecord.EventName, TrackRecord.TrackName};
    names.removeAll(QString());
    return names.join(u'-');
}

QString TfrmMain::printHeader() const
{
    return ProgramTitle + u" - Live timing and scoring"_qs;
}

QStringList TfrmMain::classNames() const
{
    QStringList names;
    for (const TClassLeader &each : ClassList)
        names += each.Name;
    return names;
}

bool TfrmMain::showsMinutes() const
{
    return ShowMinutes;
}

int TfrmMain::timeDigits() const
{
    return SessionRecord.Decimals;
}

void TfrmMain::FormActivate()
{
    if (onActivate)
        onActivate();
}

/// The clocks have the font of the results. The flag is as large as fits beside them.
void TfrmMain::followResultsFont()
{
    TStringGrid &status = *sgdSessionStatus;
    status.setFont(results.sgdSessionResults->font());
    status.setDefaultColumnWidth(status.textWidth(u"0:00:00.000"_qs) + 10);
    status.setFixedSize(status.contentSize());
    QFont font = status.font();
    font.setPixelSize(status.height() * 2 / 3);
    font.setBold(true);
    imgPitStatus->setFont(font);
}

void TfrmMain::keepPanels(const SettingsSection &layout)
{
    const auto keep = [&layout](const QString &key, QSplitter &panels) {
        const QList<int> sizes = panels.sizes();
        int first = sizes[0];
        const bool isSplit = sizes[1] > 0; // nothing is hidden
        if ((isSplit || !layout.isSaving()) && layout.keep(key, first) && first > 0)
            panels.setSizes({first, first});
    };
    keep(u"TopHeight"_qs, *m_rows);
    keep(u"ResultsWidth"_qs, *m_top);
}

void TfrmMain::keepLiveTab(const SettingsSection &layout)
{
    int page = layout.isSaving() ? pgMain->currentIndex() : 0;
    layout.keep(u"MainPageTabIndex"_qs, page);
    pgMain->setCurrentIndex(pgMain->widget(page) && pgMain->isTabVisible(page) ? page : 0);
}

void TfrmMain::keepOptions(const SettingsSection &section)
{
    keepPanels(section.other(u"Layout"_qs));
    keepLiveTab(section.other(u"Layout"_qs));
    keepFont(section.other(u"Application"_qs), *results.sgdSessionResults);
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
