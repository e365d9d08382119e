#include "DesktopMap.h"

#include "Form.h"
#include "Menu.h"
#include "Numbers.h"
#include "TextLiterals.h"

#include <QBackingStore>
#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

namespace {

/// What the window has painted last. Painting it again would take far longer.
QPixmap shownContent(const Form &form, QSize size)
{
    QBackingStore *store = form.backingStore();
    if (!store || store->size().isEmpty()) // the desktop hasn't shown it yet
        return {};
    store->beginPaint({});
    const auto *content = dynamic_cast<const QImage *>(store->paintDevice());
    const QImage scaled =
        content ? content->scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : QImage();
    const QPixmap picture = QPixmap::fromImage(scaled.copy()); // at full size, it shares its pixels
    store->endPaint();
    return picture;
}

} // namespace

DesktopMap::DesktopMap(QWidget *parent) : QWidget(parent)
{
    m_blinkTimer.setInterval(250);
    m_blinkTimer.onTimer = [this] {
        m_blinkTimer.setEnabled(--m_blinks > 0);
        update();
    };
    m_renewing.setInterval(50);
    m_renewing.onTimer = [this] { renewPicture(); };
}

void DesktopMap::refresh(const QRect &desktop, const QList<QRect> &monitors)
{
    if (m_dragged)
        return;
    m_desktop = desktop;
    m_monitors = monitors;
    m_scale = std::min(double(width()) / desktop.width(), double(height()) / desktop.height());
    const std::vector<Picture> former = std::exchange(m_pictures, {});
    for (Form *form : Form::all()) {
        if (!form->isVisible() || !form->isWindow() || form->isMinimized())
            continue;
        const auto known = std::ranges::find(former, QPointer(form), &Picture::form);
        Picture &picture = m_pictures.emplace_back(known == former.end() ? Picture{form} : *known);
        picture.rect = toMap({form->pos(), form->size()});
        picture.isOld |= !m_renewing.isEnabled(); // else the round goes on
    }
    m_renewing.setEnabled(true);
    update();
}

void DesktopMap::renewPicture()
{
    const auto picture = std::ranges::find(m_pictures, true, &Picture::isOld);
    if (picture == m_pictures.end())
        return m_renewing.setEnabled(false);
    picture->isOld = false;
    if (picture->form && picture->form != window())
        picture->content = shownContent(*picture->form, picture->rect.size());
    update(picture->rect);
}

/// Corner by corner, so that neighbours stay neighbours.
QRect DesktopMap::toMap(const QRect &onDesktop) const
{
    const auto scaled = [this](int pixels) { return roundToInt32(pixels * m_scale); };
    const QRect place = onDesktop.translated(-m_desktop.topLeft());
    const QPoint corner(scaled(place.left()), scaled(place.top()));
    const QPoint opposite(scaled(place.left() + place.width()),
                          scaled(place.top() + place.height()));
    return {corner, opposite - QPoint(1, 1)};
}

void DesktopMap::blink(Form &form)
{
    const auto picture = std::find_if(m_pictures.begin(), m_pictures.end(),
                                      [&](const Picture &each) { return each.form == &form; });
    if (picture == m_pictures.end())
        return;
    std::rotate(picture, picture + 1, m_pictures.end());
    m_blinking = &form;
    m_blinks = 8;
    m_blinkTimer.setEnabled(true);
}

void DesktopMap::drawMonitors(QPainter &painter) const
{
    painter.fillRect(rect(), Qt::black);
    painter.setPen(Qt::white);
    for (int i = 0; i < m_monitors.size(); ++i) {
        const QRect monitor = toMap(m_monitors[i]);
        painter.fillRect(monitor, QColor(192, 192, 192));
        painter.drawText(QRect(monitor.center(), monitor.bottomRight()), QString::number(i));
        painter.drawRect(monitor.adjusted(0, 0, -1, -1));
    }
}

void DesktopMap::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    drawMonitors(painter);
    for (const Picture &picture : m_pictures) {
        const QRect rect = picture.rect.translated(picture.form == m_dragged ? m_moved : QPoint());
        if (picture.form == window()) {
            painter.fillRect(rect, QColor(0, 255, 0, 128));
            painter.setPen(Qt::white);
            painter.drawRect(rect.adjusted(0, 0, -1, -1));
            const QString name = picture.form->name();
            const QRect label = painter.boundingRect(rect.adjusted(2, 2, -2, -2), 0, name);
            painter.fillRect(label & rect, QColor(0, 255, 0)); // whatever lies below it
            painter.setPen(Qt::black);
            painter.drawText(label, name);
        } else if (picture.form && (picture.form != m_blinking || m_blinks % 2 == 0)) {
            painter.drawPixmap(rect, picture.content);
        }
    }
}

const DesktopMap::Picture *DesktopMap::pictureAt(QPoint position) const
{
    for (auto picture = m_pictures.rbegin(); picture != m_pictures.rend(); ++picture) {
        if (picture->form && picture->form != window() && picture->rect.contains(position))
            return &*picture;
    }
    return nullptr;
}

void DesktopMap::mousePressEvent(QMouseEvent *event)
{
    const Picture *picture = pictureAt(event->position().toPoint());
    if (event->button() != Qt::LeftButton)
        return;
    m_dragged = picture ? picture->form : nullptr;
    m_start = event->position().toPoint();
    m_moved = {};
    if (!picture && onClick)
        onClick();
}

void DesktopMap::mouseMoveEvent(QMouseEvent *event)
{
    m_moved = event->position().toPoint() - m_start;
    update();
}

void DesktopMap::mouseReleaseEvent(QMouseEvent *event)
{
    Form *form = std::exchange(m_dragged, nullptr);
    const QPoint moved = event->position().toPoint() - m_start;
    if (!form || moved.isNull() || event->button() != Qt::LeftButton)
        return;
    form->move(form->pos()
               + QPoint(roundToInt32(moved.x() / m_scale), roundToInt32(moved.y() / m_scale)));
    refresh(m_desktop, m_monitors);
}

void DesktopMap::mouseDoubleClickEvent(QMouseEvent *event)
{
    const Picture *picture = pictureAt(event->position().toPoint());
    if (picture && onDoubleClick)
        onDoubleClick(*picture->form);
}

/// The menu is that of the window, or of its first control that has one.
void DesktopMap::contextMenuEvent(QContextMenuEvent *event)
{
    const Picture *picture = pictureAt(event->pos());
    if (!picture)
        return;
    std::vector<QObject *> owners = picture->form->components();
    owners.insert(owners.begin(), picture->form);
    for (QObject *owner : owners) {
        auto *widget = qobject_cast<QWidget *>(owner);
        if (Menu *menu = widget ? popupMenu(*widget) : nullptr) {
            menu->popup(*widget, event->globalPos());
            return;
        }
    }
}

bool DesktopMap::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const Picture *picture = pictureAt(help->pos());
    QString text;
    if (picture) {
        const std::vector<Form *> &all = Form::all();
        const auto index = std::find(all.begin(), all.end(), picture->form) - all.begin();
        text = QString::number(index) + u'-' + picture->form->name();
    }
    QToolTip::showText(help->globalPos(), text, this);
    return true;
}
