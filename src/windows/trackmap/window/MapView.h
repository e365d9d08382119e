#pragma once

#include "CarLayer.h"
#include "CellFont.h"
#include "StaticMap.h"

#include <QPixmap>
#include <QWidget>

#include <optional>

/// The picture in a map window: the static map, which is kept, with the cars and the flag over it.
/// The mouse turns it and moves its labels.
class MapView : public QWidget
{
public:
    MapView(MapMenu &menu, MapLook &look, MapGeometry &projection, const ComparedCars &compared);

    MapScene scene() const { return {m_menu, m_look, m_projection, m_compared}; }
    Medium medium = Medium::FurtherMap;
    QPixmap BackgroundImage;
    double flagOpacity = 1;
    int SelectedLabel = -1; ///< the custom label that its menu was opened on

    bool RedrawMap = true; ///< the static map is drawn anew at the next refresh
    bool lapsChanged = true; ///< likewise, if they are among those that it compares
    /// Draws the cars where they are now, and the static map if that has changed.
    void refreshmap();
    void applyOptions(); ///< to the projection
    QPoint centredFlag() const; ///< its corner then
    const MapPicture &picture() const { return m_picture; }
    const CarLayer &cars() const { return m_cars; }

    std::function<void()> onClick; ///< whatever else it has done
    std::function<void()> onChanged; ///< it has another size or angle, or a label is on its way
    std::function<void(bool saves)> onLabelsChanged; ///< those of all maps

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    void drawStatic();
    QRect flagPlace() const;
    std::optional<MapLabel> labelAt(QPoint point) const;
    void moveLabel(const MapLabel &label);
    void moveMap(QPoint way, Qt::KeyboardModifiers keys);

    MapMenu &m_menu;
    MapLook &m_look;
    MapGeometry &m_projection;
    const ComparedCars &m_compared;

    QPixmap m_map;
    size_t m_drawnFor = 0, m_comparedLaps = 0; ///< fingerprints
    MapPicture m_picture;
    std::shared_ptr<const QPixmap> m_flag;
    CellFont m_carFont;
    CarLayer m_cars;
    QRegion m_carRegion;

    struct Drag
    {
        QPoint last;
        bool ofFlag = false;
        std::optional<MapLabel> label;
        bool hasMoved = false;
    };
    std::optional<Drag> m_drag;
};
