/*
 * Paints the pit lane, the track and its labels, and returns the captions and label places of the
 * picture. drawStaticMap sets up a MapCanvas, which carries the painter, the scene, the label
 * placer and the result through the drawing functions; drawDisplayType then chooses between
 * summary, comparison and plain map. The labels share one placer, so the order of the calls
 * decides who finds room first: control line, custom labels, time lines, sections. The font is
 * shared too, so a function that sets another one puts MapFont back.
 */
#include "StaticMap.h"

#include "DisplaySettings.h"
#include "Flags.h"
#include "Guarded.h"
#include "MapCanvas.h"
#include "MapComparison.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"
#include "TrackDistances.h"

#include <QPainter>

namespace {

QPolygonF wholeLine(const QPolygonF &line, int step)
{
    return pointsBetween(line, 0, double(line.size()), step);
}

void DrawPitLane(MapCanvas &canvas)
{
    const MapLook &look = canvas.scene.look;
    const char16_t status = ShownSession().PitLaneStatus;
    const Color color = status == u'C'     ? Red
        : status == u'M' || status == u'P' ? look.CautionColor
                                           : ColorInPits;
    // Integer division: a TrackWidth of 5 gives a lane 2 wide.
    canvas.band(wholeLine(canvas.scene.geometry.PitScreenPoints, look.SmoothFactor), color,
                look.TrackWidth / 2);
}

void drawTrack(MapCanvas &canvas, Color color)
{
    const MapGeometry &geometry = canvas.scene.geometry;
    const Outline &outline = geometry.track();
    QPolygonF points;
    // If the outline begins with a vertex, its vertices alone make the line, except on paper,
    // where it is drawn from points in steps of SmoothFactor.
    if (!outline.empty() && outline.front().IsVertex && canvas.medium != Medium::Paper) {
        for (size_t index = 0; index < outline.size(); ++index)
            if (outline[index].IsVertex)
                points += pointAt(geometry.ScreenPoints, double(index));
    } else {
        points = wholeLine(geometry.ScreenPoints, canvas.scene.look.SmoothFactor);
    }
    // Repeats the first point to close the ring. first() needs a non-empty polygon, which the
    // early return in drawStaticMap ensures.
    points += geometry.ScreenPoints.first();
    // Yellow and silver would get lost on a light ground.
    const int width = canvas.scene.look.TrackWidth;
    // The gray band has to go down first and 2 wider, so that an edge of 1 stays visible on each
    // side of the coloured one.
    if (ColorBrightness(canvas.background) >= 50 && ColorBrightness(ColorToRGB(color)) >= 70)
        canvas.band(points, Gray, width + 2);
    canvas.band(points, color, width);
}

/// Across a line of points, from its left to its right. It shows beside the track at any scale.
QLineF across(const MapCanvas &canvas, const QPolygonF &points, double distance, double metres)
{
    const QPointF middle = pointAt(points, distance);
    // The direction comes from a chord between 10 before and 10 after the place. The normal starts
    // at the chord's first end and has to be moved to the middle.
    QLineF half =
        QLineF(pointAt(points, distance - 10), pointAt(points, distance + 10)).normalVector();
    half.translate(middle - half.p1());
    // This is half of the marker. At a Scale of 0.2, 25 metres come to 5, less than a TrackWidth
    // of 5 plus 1, so 6 is used and the whole marker is 12 long.
    half.setLength(
        std::max(metres * canvas.scene.geometry.Scale, canvas.scene.look.TrackWidth + 1.0));
    return {half.p2(), 2 * middle - half.p2()};
}

/// At the marker's second end.
void nameMarker(MapCanvas &canvas, const QLineF &whole, const QString &name)
{
    QLineF marker(whole.center(), whole.p2());
    marker.setLength(std::max<double>(marker.length(), LabelPlacer::Clearance));
    const QSize size = canvas.sizeOf({name});
    // Hangs the label on the side to which the marker points. For a marker of length 20 pointing
    // right, dx 20 is above 8, so the text starts at its end, and dy 0 centres it in height. With
    // dx and dy both 14, the label's top left corner sits at the end.
    const auto shift = [](double way, double length, int room) {
        return way < -0.4 * length ? -room : way > 0.4 * length ? 0 : -room / 2;
    };
    const QPoint corner(shift(marker.dx(), marker.length(), size.width()),
                        shift(marker.dy(), marker.length(), size.height()));
    canvas.write(canvas.placer.prefer({marker.p2().toPoint() + corner, size}, marker.p1()), name,
                 canvas.background);
}

void drawTemperature(MapCanvas &canvas, int index, QPointF usualPlace)
{
    const TTimeLine &line = TrackRecord.TimeLines[index];
    const QString text = ShownSession().MetricUnits
        ? fixedText(line.TrackTemperature, 6, 1) + u"°C"_qs
        : fixedText(line.TrackTemperature * 9 / 5 + 32, 6, 1) + u"°F"_qs;
    canvas.setFont(canvas.scene.look.TemperatureFont);
    const QPoint stored(line.TempLocationX, line.TempLocationY);
    // A stored place of (0, 0) counts as none, and the label then looks for room near the marker's
    // end. Either way the point is the middle of the text's left edge.
    const QPoint left =
        stored.isNull() ? usualPlace.toPoint() : canvas.scene.geometry.TrackPointToScreen(stored);
    const QRect wanted(left - QPoint(0, canvas.lineHeight() / 2), canvas.sizeOf({text}));
    const QRect place =
        stored.isNull() ? canvas.placer.prefer(wanted, usualPlace) : canvas.placer.take(wanted);
    canvas.write(place, text, canvas.background);
    // The index refers to TrackRecord.TimeLines, so it is valid only while that array keeps its
    // order.
    canvas.picture.labels.push_back({MapLabel::Temperature, index, place});
    canvas.setFont(canvas.scene.look.MapFont);
}

void drawTimeLines(MapCanvas &canvas)
{
    const MapScene &scene = canvas.scene;
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    for (int index = 0; index < lines.size(); ++index) {
        const TTimeLine &line = lines[index];
        const bool isOnTrack = line.Name == line.TrackLine;
        const QPolygonF &points =
            isOnTrack ? scene.geometry.ScreenPoints : scene.geometry.PitScreenPoints;
        // A Distance of two laps or more is treated as 0 and so lands at the start of the points.
        const double distance = line.Distance < 2 * lapMetres() ? line.Distance : 0;
        // With 4000 points, a line at 3973 is drawn and one at 3974 is not. A pit lane of 26
        // points or fewer, or none, gets no markers.
        if (distance < 0 || distance + 26 >= double(points.size()))
            continue;
        QLineF marker = across(canvas, points, distance, 25);
        // The name goes to p2 and the temperature to p1. Without the flip, lines on the track are
        // named on their right and pit lines on their left.
        if (isOnTrack == scene.menu.mnuFlipTimelineLabels.isChecked())
            marker = {marker.p2(), marker.p1()};
        if (line.Enabled)
            canvas.line(marker.p1(), marker.p2(), canvas.markerColor());
        if (line.Enabled && scene.menu.mnuTimeLineLabels.isChecked())
            nameMarker(canvas, marker, line.Name);
        // Enabled is not asked here, so a line without marker and name can still show its
        // temperature.
        if (scene.menu.mnuTrackTemperatures.isChecked() && line.TemperatureTime > 0
            && canvas.medium != Medium::Paper)
            drawTemperature(canvas, index, marker.p1());
    }
}

QLineF controlMarker(const MapCanvas &canvas)
{
    const QPolygonF &points = canvas.scene.geometry.ScreenPoints;
    // This is the reach to each side: with more than 500 points the control line spans 100 metres
    // in all.
    const int metres = points.size() <= 100 ? 1 : points.size() <= 500 ? 5 : 50;
    return across(canvas, points, 0, metres);
}

void drawSectionNames(MapCanvas &canvas)
{
    const bool areMovable = canvas.medium == Medium::FurtherMap;
    for (const ShownSection &section : canvas.sections()) {
        const QString name = sectionCaption(section.index);
        const QSize size = canvas.sizeOf({name});
        const QRect place = areMovable ? canvas.placeLabel(section, size)
                                       : canvas.placer.beside(size, section.middle);
        const bool isMarked = section.isTrap && canvas.medium == Medium::Paper;
        canvas.pointer(place, section.middle);
        canvas.write(place, name,
                     canvas.fill(place, isMarked ? Purple : canvas.scene.look.LabelColor));
    }
}

void drawCustomLabels(MapCanvas &canvas)
{
    for (size_t index = 0; index < CustomLabels.size(); ++index) {
        const TLabelLocations &label = CustomLabels[index];
        canvas.setFont(label.Font);
        QRect place({}, canvas.sizeOf({label.Caption}));
        place.moveCenter(canvas.scene.geometry.TrackPointToScreen(label.Position));
        // Without a stored position, the converted null point serves merely as the anchor beside
        // which room is sought.
        place = label.Position.isNull() ? canvas.placer.beside(place.size(), place.center())
                                        : canvas.placer.take(place);
        canvas.write(place, label.Caption, canvas.background);
        canvas.picture.labels.push_back({MapLabel::Custom, int(index), place});
    }
    canvas.setFont(canvas.scene.look.MapFont);
}

QString telemetryCaption(const MapMenu &menu)
{
    const std::pair<const MenuItem *, const char16_t *> channels[] = {
        {&menu.mnuTelemetryCarSpeed, u"Car Speed"},
        {&menu.mnuTelemetryGear, u"Gear"},
        {&menu.mnuTelemetryThrottle, u"Throttle"},
        {&menu.mnuTelemetryBrake, u"Braking"}};
    for (const auto &[item, name] : channels)
        if (item->isChecked())
            return u"Telemetry - "_qs + QString::fromUtf16(name);
    return u"Telemetry"_qs;
}

/// The names of the time lines have their places before the labels of the sections look for one.
void drawDisplayType(MapCanvas &canvas)
{
    const MapScene &scene = canvas.scene;
    const MapMenu &menu = scene.menu;
    LapSummary summary;
    LapComparison laps;
    // Compare 2 Laps wins when Summary Format is checked as well. At most one of laps and summary
    // gets filled, so joining their captions below yields the one that exists.
    if (menu.mnuDisplayTypeSummary.isChecked() && !menu.mnuCompare2Laps.isChecked())
        summary = summarize(menu);
    else if (menu.comparesLaps())
        laps = chooseComparison(menu, scene.compared);
    else if (menu.mnuDisplayTypeTelemetry.isChecked())
        laps.caption = telemetryCaption(menu);
    // Has to come before the drawing, because the functions below append to picture.labels and
    // this assignment empties it.
    canvas.picture = {
        laps.caption + summary.caption, laps.shortCaption, laps.pageTitle + summary.caption, {}};

    // Without valid laps or summary rows the map falls back to the plain one: the track is
    // coloured by the flag, and the sections show their names if that option is on.
    const bool compares = laps.isValid || !summary.rows.empty();
    drawTrack(canvas, compares ? scene.look.TrackColor : trackColor(scene, canvas.background));
    const QLineF control = controlMarker(canvas);
    canvas.placer.take(QRectF(control.p1(), control.p2()).normalized().toAlignedRect());
    if (menu.mnuShowCustomLabels.isChecked())
        drawCustomLabels(canvas);
    drawTimeLines(canvas);
    if (laps.isValid)
        DrawSectionDeltas(canvas, laps);
    else if (compares)
        DrawSummaryTables(canvas, summary);
    else if (menu.mnuSectionLabels.isChecked())
        drawSectionNames(canvas);
    // Drawn last so that it lies on top, although its room was taken before any label was placed.
    canvas.line(control.p1(), control.p2(), Red, 3);
}

// The first checked item in the list decides, so Summary Format names the failure whatever the
// display type is.
const char *failureOf(const MapMenu &menu)
{
    const std::pair<const MenuItem *, const char *> failures[] = {
        {&menu.mnuDisplayTypeSummary, "Error drawing Summary lap"},
        {&menu.mnuDisplayTypeVsBestLap, "Error drawing Best lap"},
        {&menu.mnuDisplayTypeVsBestSplits, "Error drawing Best Splits map"},
        {&menu.mnuDisplayTypeVsBestRollingLap, "Error drawing Best Rolling Lap map"}};
    for (const auto &[item, text] : failures)
        if (item->isChecked())
            return text;
    return "Error default map";
}

} // namespace

Color greenFlagColor(Color background)
{
    return ColorBrightness(ColorToRGB(background)) < 50 ? Lime : Green;
}

// Red and caution come before the option and show even while mnuTrackFlag is off. The KW test
// leads to the caution colour only when the previous status was Y; the CG colours need the option.
Color trackColor(const MapScene &scene, Color background)
{
    const TSessionInfo &session = ShownSession();
    const QString &flag = session.TrackStatus;
    if (isFlag(flag, u"R"))
        return Red;
    if (isFlag(flag, u"Y") || (isFlag(flag, u"KW") && isFlag(session.PreviousTrackStatus, u"Y")))
        return scene.look.CautionColor;
    if (scene.menu.mnuTrackFlag.isChecked() && isFlag(flag, u"CG"))
        return isFlag(flag, u"C") ? Blue : greenFlagColor(background);
    return scene.look.TrackColor;
}

MapPicture drawStaticMap(QPainter &painter, QSize area, const MapScene &scene, Medium medium)
{
    // Nothing is painted without points or without a positive Scale, and the caller gets an empty
    // picture.
    if (scene.geometry.ScreenPoints.isEmpty() || scene.geometry.Scale <= 0)
        return {};
    MapCanvas canvas(painter, area, scene, medium);
    DrawPitLane(canvas);
    // On failure the caption is the error text, and the labels gathered so far are dropped with
    // the canvas.
    if (!guarded("DrawTrackMap", [&] { drawDisplayType(canvas); }))
        return {QString::fromLatin1(failureOf(scene.menu)), {}, {}, {}};
    return canvas.picture;
}
