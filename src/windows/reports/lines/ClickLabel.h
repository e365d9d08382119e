#pragma once

#include "Guarded.h"

#include <QLabel>

#include <functional>

/// A label that takes a double-click.
class ClickLabel : public QLabel
{
public:
    using QLabel::QLabel;
    std::function<void()> onDoubleClick;

protected:
    void mouseDoubleClickEvent(QMouseEvent *) override { guarded("Label", onDoubleClick); }
};
