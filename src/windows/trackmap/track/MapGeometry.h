#pragma once

#include "Outline.h"

#include <QPolygonF>
#include <QSize>

/// How one map shows the outlines: turned about their first point, scaled, moved, and with Y
/// downwards.
class MapGeometry
{
public:
    double Angle = 0; ///< degrees
    double Scale = 0; ///< pixels per metre
    int OffsetX = 0, OffsetY = 0;
    bool isCircle = false;
    bool isCounterClockwise = false; ///< of the circle
    bool resizes = true; ///< a fit chooses scale and offsets

    /// The outlines in pixels, a point per metre. They are not rounded, or cars would shake.
    QPolygonF ScreenPoints, PitScreenPoints;

    const Outline &track() const { return isCircle ? CircleOutline : TrackOutline; }
    const Outline &pitLane() const { return isCircle ? CirclePitOutline : PitOutline; }

    /// On a page, the height of a line of text is given.
    void FitMapToWindow(QSize area, int pageLine = 0);
    QPoint TrackPointToScreen(QPoint metres) const;
    QPoint ScreenToTrack(QPoint pixels) const;

private:
    QPoint origin() const;
    QPolygonF turned(const Outline &outline) const;
    void chooseScale(const QRect &box, QSize area, int pageLine);
};

/// The place so many metres along a line of ScreenPoints; one of its ends beyond it.
QPointF pointAt(const QPolygonF &line, double metres);
/// Every step-th point from one distance to another, over the control line if that lies between.
QPolygonF pointsBetween(const QPolygonF &line, double from, double to, int step);
QPointF turnedAbout(QPointF point, double angle, QPointF centre);
