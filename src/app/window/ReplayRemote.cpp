#include "ReplayRemote.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "Guarded.h"
#include "ReplayStops.h"
#include "ReplayedView.h"
#include "SessionLoad.h"
#include "SnapshotLoad.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QElapsedTimer>
#include <QEvent>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSlider>

namespace {

constexpr int MostSpeed = 50;
constexpr int NoticeableMilliseconds = 10;

QSlider *makeBar(int minimum, int maximum, int tick)
{
    auto *bar = new QSlider(Qt::Horizontal);
    bar->setRange(minimum, maximum);
    bar->setTickInterval(tick);
    bar->setTickPosition(QSlider::TicksBelow);
    return bar;
}

QString timeOfDay()
{
    return formatDateTime(u"h:mm:ss.zzz"_qs, now());
}

void tellWindows()
{
    announceInTurn(Change::Lines | Change::Splits | Change::Positions | Change::Laps);
}

} // namespace

TfrmReplayRemote::TfrmReplayRemote() : Form(u"frmReplayRemote"_qs)
{
    setWindowTitle(u"Replay Remote (βeta)"_qs);
    setBorderStyle(BorderStyle::SizeToolWindow);
    setStaysOnTop(true);
    makeControls();
    resize(QSize(364, 126).expandedTo(minimumSizeHint()));

    const auto command = [this](auto *control, auto signal, auto work) {
        connect(control, signal, this, [work] { guarded("SetReplayElapsedTime", work); });
    };
    command(btnLive, &QPushButton::clicked, [this] { btnLiveClick(); });
    command(btnSetTargetTime, &QPushButton::clicked, [this] { goTo(); });
    command(btnPlay, &QPushButton::clicked, [this] { setPlaying(!replayTimer.isEnabled()); });
    command(tbrPosition, &QSlider::valueChanged, [this] {
        SetReplayElapsedTime(SessionRecord.ElapsedSeconds * tbrPosition->value()
                             / tbrPosition->maximum());
    });
    command(tbrPosition, &QSlider::sliderReleased, tellWindows);
    command(tbrSpeed, &QSlider::valueChanged,
            [this] { edtSpeed->setText(QString::number(tbrSpeed->value())); });
    command(edtSpeed, &QLineEdit::textEdited, [this] {
        if (const int speed = edtSpeed->text().toInt(); speed != 0)
            tbrSpeed->setValue(speed);
    });

    replayTimer.setInterval(100);
    replayTimer.onTimer = [this] { advance(); };
    StatusTimer.onTimer = [this] { UpdateStatus(); };
    StatusTimer.setEnabled(true);
    showPosition();
}

void TfrmReplayRemote::makeControls()
{
    btnLive = new QPushButton(u"Live"_qs);
    btnSetTargetTime = new QPushButton(u"Go To"_qs);
    btnPlay = new QPushButton(u">"_qs);
    btnPlay->setFixedWidth(36);
    edtSpeed = new QLineEdit(u"1"_qs);
    edtSpeed->setFixedWidth(40);
    tbrSpeed = makeBar(-MostSpeed, MostSpeed, 5);
    tbrSpeed->setValue(1);
    tbrPosition = makeBar(0, 100, 10);
    m_time = new QLabel;
    m_note = new QLabel;
    m_note->setTextFormat(Qt::PlainText);
    m_note->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(6, 6, 6, 4);
    int column = 0;
    for (QWidget *control :
         std::initializer_list<QWidget *>{btnLive, btnSetTargetTime, btnPlay, edtSpeed, tbrSpeed})
        grid->addWidget(control, 0, column++);
    grid->setColumnStretch(column - 1, 1);
    grid->addWidget(tbrPosition, 1, 0, 1, column);
    grid->addWidget(m_time, 2, 0);
    grid->addWidget(m_note, 2, 1, 1, column - 1);
}

void TfrmReplayRemote::SetReplayElapsedTime(double seconds)
{
    if (seconds < 0 || SessionLoad::isRunning() || SnapshotLoad::isRebuilding())
        return btnLiveClick();
    QElapsedTimer timer;
    timer.start();
    m_seconds = std::min(seconds, SessionRecord.ElapsedSeconds);
    const QString unseen = ShowReplayedMoment(qint64(m_seconds * unitsPerSecond()));
    if (!unseen.isEmpty())
        m_note->setText(u"No Line Crossing Found for Car #%1 @ %2"_qs.arg(unseen, timeOfDay()));
    else if (timer.elapsed() > NoticeableMilliseconds)
        m_note->setText(u"Took %1 ms at %2"_qs.arg(timer.elapsed()).arg(timeOfDay()));
    else
        m_note->clear();
    showPosition();
}

void TfrmReplayRemote::btnLiveClick()
{
    setPlaying(false);
    ShowLiveSession();
    m_note->clear();
    showPosition();
    tellWindows();
}

void TfrmReplayRemote::setPlaying(bool plays)
{
    replayTimer.setEnabled(plays);
    btnPlay->setText(plays ? u"||"_qs : u">"_qs);
    if (plays && !ReplayState.Active && tbrSpeed->value() < 0)
        m_seconds = SessionRecord.ElapsedSeconds;
}

void TfrmReplayRemote::goTo()
{
    QString text = FormatSeconds(ShownSession().ElapsedSeconds, true, SessionRecord.Decimals);
    if (!dialogs().inputQuery(u"Go to time"_qs, u"Elapsed Time"_qs, text))
        return;
    const std::optional<double> seconds = readTimeText(text);
    SetReplayElapsedTime(seconds.value_or(-1));
    tellWindows();
    if (!seconds)
        dialogs().message(u"Invalid Time:"_qs + text);
}

void TfrmReplayRemote::advance()
{
    const double seconds = m_seconds + replayTimer.interval() * tbrSpeed->value() / 1000.0;
    if (seconds <= SessionRecord.ElapsedSeconds)
        return SetReplayElapsedTime(seconds);
    m_seconds = 0; // it has caught up
    btnLiveClick();
}

/// A moment that stands still is made anew too: the user may have marked a car or changed an
/// option.
void TfrmReplayRemote::UpdateStatus()
{
    if (ReplayState.Active) {
        if (!replayTimer.isEnabled())
            SetReplayElapsedTime(m_seconds);
        tellWindows();
    } else if (isVisible()) {
        showPosition();
    }
}

void TfrmReplayRemote::showPosition()
{
    const double whole = SessionRecord.ElapsedSeconds;
    const double shown = ShownSession().ElapsedSeconds;
    m_time->setText(FormatSeconds(shown, true, 0));
    if (!tbrPosition->isSliderDown()) {
        const QSignalBlocker notByUser(tbrPosition);
        tbrPosition->setValue(whole > 0 ? qRound(shown / whole * tbrPosition->maximum()) : 0);
    }
    QPalette colors;
    colors.setColor(QPalette::Button, ReplayState.Active ? Qt::red : Qt::green);
    colors.setColor(QPalette::ButtonText, ReplayState.Active ? Qt::white : Qt::black);
    btnLive->setPalette(colors);
}

/// Its session is gone, or the program saves the real one.
void TfrmReplayRemote::onChange(Changes, int)
{
    m_seconds = 0;
    setPlaying(false);
    ShowLiveSession();
    m_note->clear();
    showPosition();
}

/// Without it nothing leads back from the past.
void TfrmReplayRemote::FormHide()
{
    btnLiveClick();
    Form::FormHide();
}

void TfrmReplayRemote::FormResize()
{
    const QSignalBlocker notByUser(tbrPosition);
    tbrPosition->setMaximum(std::max(1, tbrPosition->width()));
    showPosition();
}

void TfrmReplayRemote::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange)
        setWindowOpacity(isActiveWindow() ? 1 : 64 / 255.0);
    Form::changeEvent(event);
}
