#pragma once

#include <QLabel>

#include <functional>

/// A label that takes a double-click.
class ClickLabel : public QLabel
{
public:
    using QLabel::QLabel;
    std::function<void()> onDoubleClick;

protected:
    void mouseDoubleClickEvent(QMouseEvent *) override { onDoubleClick(); }
};
