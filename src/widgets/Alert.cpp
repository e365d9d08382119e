#include "Alert.h"

#include "Shell.h"
#include "TextLiterals.h"

#include <QGridLayout>
#include <QPainter>
#include <QPointer>

namespace {

constexpr int plainTextSize = 36;
constexpr int plainSize = 640;

/// A chequered flag that fades to its edges, so that a text stays readable on it.
QPixmap flagPicture(int size)
{
    QPixmap picture(size, size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    const int square = size / 8;
    for (int row = 0; row < 8; ++row) {
        for (int column = row % 2; column < 8; column += 2)
            painter.fillRect(column * square, row * square, square, square, Qt::gray);
    }
    QRadialGradient fade(picture.rect().center(), size / 2.0);
    fade.setColorAt(0, QColor(0, 0, 0, 110));
    fade.setColorAt(1, Qt::transparent);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.fillRect(picture.rect(), fade);
    return picture;
}

} // namespace

TfrmAlert::TfrmAlert() : Form(u"frmAlert"_qs)
{
    setBorderStyle(BorderStyle::None);
    setStaysOnTop(true);
    setAttribute(Qt::WA_ShowWithoutActivating); // the keys stay where the user is
    resize(plainSize, plainSize);

    imgAlert = new QLabel;
    imgAlert->setAlignment(Qt::AlignCenter);
    imgAlert->setMinimumSize(1, 1); // the picture gives way
    imgAlert->setPixmap(flagPicture(height()));
    txtAlert = new QLabel;
    txtAlert->setAlignment(Qt::AlignCenter);
    txtAlert->setTextFormat(Qt::PlainText);
    txtAlert->setWordWrap(true);
    auto *layout = new QGridLayout(this);
    layout->addWidget(imgAlert, 0, 0);
    layout->addWidget(txtAlert, 0, 0);

    Timer.setInterval(0);
    Timer.onTimer = [this] { HideAlert(); };
    FormHide();
}

TfrmAlert &TfrmAlert::instance()
{
    static QPointer<TfrmAlert> alert;
    if (!alert)
        alert = new TfrmAlert;
    return *alert;
}

void TfrmAlert::setTextSize(int points)
{
    QFont font = txtAlert->font();
    font.setPointSize(points);
    txtAlert->setFont(font);
}

void TfrmAlert::HideAlert()
{
    hide();
    Timer.setInterval(0);
    Timer.setEnabled(false);
}

void TfrmAlert::FormShow()
{
    if (Form *main = shell().mainForm()) {
        centerIn(main->frameGeometry());
        main->installEventFilter(this);
    }
    txtAlert->setText(AlertText);
    QPalette colors = txtAlert->palette();
    colors.setColor(QPalette::WindowText, toQColor(ContrastingTextColor(color(), Black)));
    txtAlert->setPalette(colors);
}

/// At the start the desktop maximises the main window after the alert has come.
bool TfrmAlert::eventFilter(QObject *watched, QEvent *event)
{
    if (const Form *main = shell().mainForm();
        watched == main && event->type() == QEvent::Resize && isVisible())
        centerIn(main->frameGeometry());
    return Form::eventFilter(watched, event);
}

/// The look for the next alert.
void TfrmAlert::FormHide()
{
    imgAlert->hide();
    resize(plainSize, plainSize);
    setTextSize(plainTextSize);
    setWindowOpacity(200 / 255.0);
    setColor(WindowColor);
    closesOnClick = true;
}

void TfrmAlert::mouseReleaseEvent(QMouseEvent *)
{
    if (closesOnClick)
        HideAlert();
}
