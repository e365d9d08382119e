#pragma once

#include "TickTimer.h"

#include <QPixmap>
#include <QPointer>
#include <QWidget>

class Form;

/// The whole desktop scaled into a widget: its monitors as grey areas and every floating window as
/// a live picture, which the user drags to move the window.
class DesktopMap : public QWidget
{
public:
    explicit DesktopMap(QWidget *parent = nullptr);

    void refresh(const QRect &desktop, const QList<QRect> &monitors);
    double scale() const { return m_scale; }
    QRect toMap(const QRect &onDesktop) const;
    void blink(Form &form);

    std::function<void()> onClick; ///< on the desktop itself
    std::function<void(Form &)> onDoubleClick;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct Picture
    {
        QPointer<Form> form;
        QRect rect;
        QPixmap content;
        bool isOld = true;
    };
    void renewPicture();
    void drawMonitors(QPainter &painter) const;
    const Picture *pictureAt(QPoint position) const;

    QRect m_desktop;
    QList<QRect> m_monitors;
    double m_scale = 1;
    std::vector<Picture> m_pictures; ///< the last one is on top
    QPointer<Form> m_dragged;
    QPoint m_start;
    QPoint m_moved; ///< how far the dragged picture is from its place
    QPointer<Form> m_blinking;
    int m_blinks = 0; ///< half ones that are still to come
    TSVATimer m_blinkTimer;
    TSVATimer m_renewing; ///< a picture at a time: all of them would hold the program up
};
