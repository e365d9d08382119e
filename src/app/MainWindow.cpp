/*
 * Builds the main window and gives the rest of the program simple calls to show announcements, the
 * flag, cars in the pits and warnings. Three rows lie one above the other in a splitter: session
 * results with map and right side, the list of announcements, and the live sections. The figures
 * come from the global session, track and competitor records when a method is called. Activating
 * and closing are passed on to handlers that others set, and the window works without them too.
 * While it exists it is also registered as the shell.
 */
#include "MainWindow.h"

#include "Model.h"
#include "ModelSettings.h"
#include "ProgramTitle.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QCloseEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QShortcut>
#include <QSplitter>
#include <QTime>
#include <QVBoxLayout>

namespace {

/// A layout without gaps: splitters are the only space between the panels.
template <class Layout>
Layout *tight(QWidget *widget)
{
    // The layout installs itself on the widget, which then owns it; the return value is only for
    // adding to it.
    auto *layout = new Layout(widget);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    return layout;
}

/// With a text colour that can be read on it. Without a colour the theme's come back.
void setBackground(QWidget &widget, const QColor &color)
{
    // An empty palette sets no colours of its own, which is what brings the theme's back.
    QPalette palette;
    if (color.isValid()) {
        const QColor text = toQColor(ContrastingTextColor(toColor(color), Black));
        palette.setColor(QPalette::Window, color);
        // Labels are painted with Window and lists with Base, so both are set and the function
        // serves either.
        palette.setColor(QPalette::Base, color);
        palette.setColor(QPalette::WindowText, text);
        palette.setColor(QPalette::Text, text);
    }
    // A label doesn't paint its background by itself; without this the colour would not show.
    widget.setAutoFillBackground(color.isValid());
    widget.setPalette(palette);
}

} // namespace

TfrmMain::TfrmMain() : Form(u"frmMain"_qs)
{
    using enum MenuRow::Kind;
    ppmAnnouncements.build({{ITEM(mnuClearAnnouncements), u"Clear", Command},
                            {ITEM(mnuSaveAnnouncements), u"Save Announcements", Command},
                            {ITEM(mnuMonitorSteering), u"Monitor Steering", Check}});
    mainMenu = &menu;
    resize(desktopRect().size() * 0.85);
    menus.push_back(&menu);
    menus.push_back(&ppmAnnouncements);

    auto *layout = tight<QVBoxLayout>(this);
    layout->setMenuBar(menu.makeBar(this));
    pgMaster = new TabSite(u"pgMaster"_qs, u"Main window"_qs, this);
    pgMaster->setTabPosition(QTabWidget::South);
    layout->addWidget(pgMaster);

    tabDefault = new QWidget;
    pgMaster->addTab(tabDefault, u"Main"_qs);
    m_rows = new QSplitter(Qt::Vertical);
    tight<QVBoxLayout>(tabDefault)->addWidget(m_rows);

    pnlTop = new QSplitter(Qt::Horizontal);
    pnlSessionResults = new QWidget;
    auto *panel = tight<QVBoxLayout>(pnlSessionResults);
    // The plain widget made here has no name of its own and is fetched again through
    // parentWidget() when the row is added to the panel.
    auto *status = tight<QHBoxLayout>(new QWidget);
    sgdSessionStatus = add(u"sgdSessionStatus"_qs, new TStringGrid);
    imgPitStatus = new QLabel;
    imgPitStatus->setAlignment(Qt::AlignCenter);
    // The grid takes three quarters of the width and the flag one.
    status->addWidget(sgdSessionStatus, 3);
    status->addWidget(imgPitStatus, 1);
    panel->addWidget(status->parentWidget());
    panel->addWidget(results.sgdSessionResults, 1);
    pnlTrackMap = new QWidget;
    txtAnnouncements = new QLabel;
    txtCarsInPit = new QLabel;
    pnlRightSide = new PanelSite(u"pnlRightSide"_qs, u"Right side"_qs);
    // The cast is right because pnlTop was created as a QSplitter a few lines above. Should it
    // become another kind of widget, this has to change with it.
    auto *top = static_cast<QSplitter *>(pnlTop);
    top->addWidget(pnlSessionResults);
    top->addWidget(pnlTrackMap);
    top->addWidget(pnlRightSide);
    panel->addWidget(txtCarsInPit);
    panel->addWidget(txtAnnouncements);
    pnlTrackMap->hide();

    lstAnnouncements = add(u"lstAnnouncements"_qs, new QListWidget);
    setPopupMenu(*lstAnnouncements, &ppmAnnouncements);
    pgMain = new TabSite(u"pgMain"_qs, u"Live sections"_qs);
    pgMain->setTabPosition(QTabWidget::West);
    pnlSplits = new QWidget;
    auto *sectionsPage = tight<QVBoxLayout>(pnlSplits);
    sectionsPage->addWidget(splits.sgdFastestSplits);
    sectionsPage->addWidget(sections.sgdLiveSections, 1);
    pgMain->addTab(pnlSplits, u"Live Sections"_qs);
    m_rows->addWidget(pnlTop);
    m_rows->addWidget(lstAnnouncements);
    m_rows->addWidget(pgMain);
    // The results can be made smaller but not dragged shut, unlike the other two rows.
    m_rows->setCollapsible(0, false);
    setTopHeight(height() / 2);
    // Its item is hidden, and menus give keys only to items that can be seen.
    connect(new QShortcut(Qt::Key_Home, this), &QShortcut::activated, this,
            [this] { menu.mnuMain.click(); });
    // Fires once after the last announcement and takes the highlight off the list.
    m_announcementIsNew.setSingleShot(true);
    connect(&m_announcementIsNew, &QTimer::timeout, this,
            [this] { setBackground(*lstAnnouncements, {}); });
    setShell(this);
}

TfrmMain::~TfrmMain()
{
    // Nobody may reach the window through the shell once its parts are being destroyed.
    setShell(nullptr);
}

void TfrmMain::addAnnouncement(const QString &text)
{
    // The newest stands at the top, hence the scrolling to the top.
    lstAnnouncements->insertItem(0, text);
    lstAnnouncements->scrollToTop();
    setBackground(*lstAnnouncements, toQColor(AnnouncementColor));
    // Starting a running timer begins its time anew, so in a quick series the highlight stays
    // until 2 seconds after the last one.
    m_announcementIsNew.start(2000);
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
        // A place may name a car that is no longer in the list; its number is then empty and it is
        // left out.
        const QString number =
            CompetitorList.has(place.Index) ? CompetitorList[place.Index].Number : QString();
        // Only short numbers that begin with a digit are shown: "7" and "12T" are, "PACE" and
        // "12345" are not. The size test also keeps number[0] from being read in an empty text.
        if (!number.isEmpty() && number.size() <= 4 && number[0].isDigit())
            numbers += number;
    }
    // Takes off the colour that warnOfFeed may have left on the same label.
    setBackground(*txtCarsInPit, {});
    txtCarsInPit->setText(u"IN PIT: %1 [%2 cars on track]"_qs.arg(
        numbers.join(u','), QString::number(results.activeCars())));
}

void TfrmMain::warnOfFeed(const QString &text)
{
    // The colour follows the parity of the second, so it blinks only as long as the caller repeats
    // the warning.
    const bool isOdd = QTime::currentTime().second() % 2 == 1; // it blinks
    setBackground(*txtCarsInPit, toQColor(isOdd ? 0x00FFFF : 0x0000FF));
    txtCarsInPit->setText(text);
}

int TfrmMain::topHeight() const
{
    return m_rows->sizes().first();
}

// The rest is shared one to three between announcements and live sections: 400 of 800 pixels leave
// 100 and 300. A height of zero or less, or one that leaves no rest, changes nothing.
void TfrmMain::setTopHeight(int pixels)
{
    const int rest = height() - pixels;
    if (pixels > 0 && rest > 0)
        m_rows->setSizes({pixels, rest / 4, rest * 3 / 4});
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
    // A missing name is dropped, so no dash stands at the beginning or end.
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

/// The status line is as high as its two rows, the flag beside it as large as fits.
void TfrmMain::FormResize()
{
    const int rows = 2 * sgdSessionStatus->defaultRowHeight() + 2;
    sgdSessionStatus->setFixedHeight(rows);
    imgPitStatus->setFixedHeight(rows);
    // Starts from the panel's font and not from the label's own, which would grow by half with
    // each resize.
    QFont font = pnlSessionResults->font();
    font.setPointSizeF(font.pointSizeF() * 1.5);
    font.setBold(true);
    imgPitStatus->setFont(font);
}

void TfrmMain::closeEvent(QCloseEvent *event)
{
    // A refusal must ignore the event and return before onClose, which stops the input and ends
    // the program. Without a handler the window closes unasked.
    if (onCloseQuery && !onCloseQuery()) {
        event->ignore();
        return;
    }
    if (onClose)
        onClose();
    event->accept();
}
