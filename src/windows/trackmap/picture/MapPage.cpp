/*
 * Prints a map as a block of a page and names the print job. The map is drawn by drawStaticMap
 * with a private copy of the geometry, and the heading is written last, since its title comes back
 * from that drawing.
 */
#include "MapPage.h"

#include "ShownCars.h"
#include "StaticMap.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <QPainter>

namespace {

QString sessionLine()
{
    const TSessionInfo &session = ShownSession();
    return u"%1-%2 [%3] Printed at: %4 SessionTime:%5"_qs.arg(
        session.EventName, session.TrackName, session.SessionCode, session.TimeOfDayText,
        FormatSeconds(session.ElapsedSeconds, true, 3));
}

} // namespace

int printMapBlock(QPainter &painter, const QRect &room, const MapScene &scene)
{
    const PaperColors onPaper;
    QFont font;
    font.setPointSize(8);
    painter.save();
    painter.setFont(font);
    const int line = painter.fontMetrics().height();
    // Lines and labels keep the proportions that they have on the screen.
    const int screenLine = QFontMetrics(font).height();
    // If a text line is 60 high on paper and 15 on the screen, dots is 4. A room of 4000 by 3120
    // then leaves an area of 1000 by 750, which scale() enlarges to fill the space below the two
    // heading lines.
    const double dots = double(line) / screenLine;
    const QSize area = QSize(room.width(), room.height() - 2 * line) / dots;
    MapGeometry geometry = scene.geometry;
    geometry.resizes = true;
    geometry.FitMapToWindow(area, screenLine);

    painter.save();
    painter.translate(room.left(), room.top() + 2 * line);
    painter.scale(dots, dots);
    const MapPicture picture = drawStaticMap(
        painter, area, {scene.menu, scene.look, geometry, scene.compared}, Medium::Paper);
    painter.restore();

    painter.setPen(Qt::black);
    painter.drawText(room, picture.pageTitle + u'\n' + sessionLine());
    painter.restore();
    // QRect::bottom() would be one less, the last row inside the room.
    return room.top() + room.height();
}

QString mapJobTitle(const MapScene &scene)
{
    // If shownCar finds no car for RegNr1, the team car takes its place.
    const TCompetitorInfo *first =
        scene.menu.mnuCompare2Cars.isChecked() ? shownCar(scene.compared.RegNr1) : nullptr;
    const TCompetitorInfo &car = first ? *first : TeamCarRecord();
    const QString name = car.Number.isEmpty()
        ? u"Track Map"_qs
        : u"Car #%1 - %2 %3"_qs.arg(car.Number, car.FirstName, car.LastName);
    return u"%1 (%2 %3)"_qs.arg(name, ShownSession().EventName, ShownSession().SessionCode);
}
