#pragma once

#include "Colors.h"

#include <QPixmap>
#include <QString>

#include <memory>

/// How a cell looks. It is small and compares fast, since every refresh sets it anew.
struct CellLook
{
    static constexpr Color Unset = -1; ///< the grid's own colour

    Color background = Unset;
    Color text = Unset; ///< unset on a background of its own: whatever reads well there
    Color frame = Unset;
    Qt::Edges frameEdges = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;
    quint8 frameWidth = 1;
    Color topLine = Unset; ///< two pixels, over the frame
    qint8 fontGrowth = 0; ///< points more than the grid's font
    bool bold = false;
    bool italic = false;
    Qt::Alignment alignment = Qt::AlignLeft; ///< or AlignRight, AlignHCenter
    /// At the left of the text, or in the middle when there is none. Cells share it.
    std::shared_ptr<const QPixmap> picture;

    bool operator==(const CellLook &other) const = default;
};

/// What a cell shows.
struct CellView
{
    QString text;
    CellLook look;
};
