#pragma once

#include "CarMarker.h"
#include "Form.h"

/// What the shapes and colours of the primary map stand for.
class TfrmLegend : public Form
{
public:
    TfrmLegend();

protected:
    void FormShow() override { update(); }
    void paintEvent(QPaintEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
};

struct LegendEntry
{
    CarMarker marker; ///< with the number of a car of the session
    QString text;
};
std::vector<LegendEntry> legendCars(const MapScene &scene);
