#include "ScoreboardLook.h"

#include "CarFigures.h"
#include "DisplaySettings.h"
#include "Flags.h"
#include "Laps.h"
#include "Moments.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Pictures.h"
#include "RedFlags.h"
#include "RowColors.h"
#include "ScoreboardFields.h"
#include "ScoreboardRows.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Theme.h"
#include "Vocabulary.h"

#include <QGuiApplication>
#include <QPainter>

namespace {

using Car = const TCompetitorInfo;
using Style = const ScoreboardStyle;

void paint(CellLook &look, Color background, Color text = CellLook::Unset)
{
    look.background = background;
    look.text = text;
}

bool advances(Car &car, const TSessionInfo &session)
{
    const QString &round = session.SessionCode;
    const int place = car.QualifyingPosition;
    if (!isKnockoutQualifying(session) || place < 1)
        return false;
    if (round == u"IQ04")
        return place <= 6;
    return HasTime(car.BestLapTime)
        && ((round == u"IQ01" && car.Position <= 6) || (round == u"IQ02" && place <= 12)
            || (round == u"IQ03" && place <= 6));
}

// The mark beside the place

Color crossingColor(Car &car, bool isArrow)
{
    switch (flagLetter(car.TrackStatus).unicode()) {
    case u'Y':
        return Yellow;
    case u'R':
        return Red;
    case u'U':
        return White;
    case u'C':
        return Black;
    case u'K':
        return isArrow ? Lime : Black;
    default:
        return Lime;
    }
}

void drawMark(QPainter &painter, PlaceMark mark, int m)
{
    const QRectF box(0, 0, m, m);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0.5, 0.5);
    painter.setPen(toQColor(mark.color == Black ? Gray : Black)); // the row may be dark too
    painter.setBrush(toQColor(mark.color));
    if (mark.shape == PlaceMark::Gained) {
        const QPoint arrow[] = {{m / 2, 0}, {m, m / 2},     {3 * m / 4, m / 2}, {3 * m / 4, m},
                                {m / 4, m}, {m / 4, m / 2}, {0, m / 2}};
        painter.drawPolygon(arrow, std::size(arrow));
    } else if (mark.shape == PlaceMark::Overdue) {
        painter.drawRect(box);
    } else {
        painter.drawEllipse(box);
    }
    if (mark.shape != PlaceMark::InPit)
        return;
    QFont font;
    font.setPixelSize(std::max(1, m * 4 / 5));
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(box, Qt::AlignCenter, u"P"_qs);
}

std::shared_ptr<const QPixmap> markPicture(PlaceMark mark, int rowHeight)
{
    static std::map<std::tuple<int, Color, int>, std::shared_ptr<const QPixmap>> pictures;
    const int size = rowHeight / 2 * 2 - 4;
    if (mark.shape == PlaceMark::None || size < 1)
        return nullptr;
    std::shared_ptr<const QPixmap> &known = pictures[{mark.shape, mark.color, size}];
    if (!known) {
        const qreal ratio = qGuiApp->devicePixelRatio();
        QPixmap picture(QSize(size + 1, size + 1) * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        drawMark(painter, mark, size);
        painter.end();
        known = std::make_shared<const QPixmap>(picture);
    }
    return known;
}

// Columns

void plain(CellView &, Car &, Style &) {}

template <bool showsGain>
void place(CellView &cell, Car &car, Style &style)
{
    const PlaceMark mark = placeMark(car, showsGain && hasGained(car), style.session);
    cell.look.picture = markPicture(mark, style.rowHeight);
}

void tire(CellView &cell, Car &, Style &)
{
    cell.look.alignment = Qt::AlignHCenter;
    if (cell.text.startsWith(u'A'))
        paint(cell.look, ColorAlternateTires, White);
    else if (cell.text.startsWith(u'P'))
        paint(cell.look, Black, White);
    else if (cell.text.startsWith(u'W'))
        paint(cell.look, Blue, White);
    else if (!cell.text.isEmpty())
        paint(cell.look, White, Black);
}

void overtake(CellView &cell, Car &car, Style &)
{
    cell.look.alignment = Qt::AlignHCenter;
    if (!car.PushToPassActive)
        return;
    paint(cell.look, Lime);
    cell.text = QString::number(roundToInt(car.Location.PushToPassLeft));
    if (car.PushToPassRemaining > 0)
        cell.text.prepend(QString::number(car.PushToPassRemaining) + u'/');
}

void status(CellView &cell, Car &car, Style &style)
{
    if (hasComeIn(car))
        paint(cell.look, Red, White);
    else
        cell.look.text = isActive(car) ? style.textColor : themeColors().faintText;
}

void name(CellView &cell, Car &, Style &)
{
    cell.look.alignment = Qt::AlignLeft;
}

void lapsDown(CellView &cell, Car &, Style &)
{
    cell.look.alignment = Qt::AlignLeft;
    if (cell.text != u"0")
        paint(cell.look, Yellow);
}

void ofClass(CellView &cell, Car &car, Style &)
{
    cell.look.alignment = Qt::AlignLeft;
    if (isTeamCar(car.Number))
        paint(cell.look, isFirstTeamCar(car.Number) ? TeamCarColor : HighlightColor);
    else if (const Color color = classColor(car.ClassName); color != CellLook::Unset)
        paint(cell.look, color);
}

void engine(CellView &cell, Car &, Style &)
{
    cell.look.picture = pictureOf(cell.text);
    if (cell.look.picture)
        cell.text.clear();
}

} // namespace

CellLook scoreboardRowLook(const TCompetitorInfo *car, int row, const ScoreboardStyle &style)
{
    CellLook look;
    look.alignment = Qt::AlignRight;
    const bool isShaded = style.shadeRows && isShadedRow(row);
    paint(look, isShaded ? ColorShaded : style.background, style.textColor);
    if (!car)
        return look;
    if (style.marksAdvancing && advances(*car, style.session))
        paint(look, isShaded ? Lime : DarkenColorByPercent(Lime, 25), Black);
    if (car->FirstName.startsWith(u'*'))
        paint(look, HighlightColor);
    if (isTeamCar(car->Number))
        paint(look, TeamCarColor);
    if (hasOwnColors(*car))
        paint(look, car->CarColor, car->PenColor);
    if (car == style.lastToCross && TrackRecord.IsOval && style.session.RunName == u"Qualifying")
        paint(look, Yellow);
    return look;
}

PlaceMark placeMark(const TCompetitorInfo &car, bool hasGained, const TSessionInfo &session)
{
    if (isInPits(car))
        return {PlaceMark::InPit, Blue};
    const PlaceMark crossed{hasGained ? PlaceMark::Gained : PlaceMark::Crossed,
                            crossingColor(car, hasGained)};
    const qint64 atLine = endOfLatestLap(car);
    const double since = session.ElapsedSeconds * unitsPerSecond(session) - double(atLine);
    if (!isRace(session))
        return car.ElapsedTime >= 0 && since > 0 && since < HoldTime * double(timeUnits(1))
            ? crossed
            : PlaceMark();
    Car *leader = leaderOf(DisplayOrder());
    if (leader && leader->ElapsedTime > 0 && atLine >= endOfLatestLap(*leader))
        return crossed;
    const double lap = double(car.LastLapTime); // 0 in lap 1
    const RedFlags reds;
    const auto driven = double(reds.leftOut(elapsedNow(session)) - reds.leftOut(atLine));
    if (lap > 0 && driven > 1.5 * lap)
        return {PlaceMark::Overdue, driven > 2 * lap ? Black : Silver};
    return {};
}

CellRule scoreboardCellRule(const QString &title)
{
    static const QHash<QString, CellRule> rules = {
        {u"P"_qs, place<true>}, {u"POS"_qs, place<true>},   {u"OR"_qs, place<false>},
        {u"Tire"_qs, tire},     {u"P2P"_qs, overtake},      {u"OT"_qs, overtake},
        {u"Status"_qs, status}, {u"Name"_qs, name},         {u"Engine"_qs, engine},
        {u"LD"_qs, lapsDown},   {u"LapsDown"_qs, lapsDown}, {u"CLASS"_qs, ofClass},
        {u"PIC"_qs, ofClass},   {u"Nr"_qs, ofClass},
    };
    return rules.value(title, plain);
}

QString scoreboardTitle(const QString &title, bool asSpeed)
{
    if (title == u"OR" || title == u"QRank")
        return u"P"_qs;
    if (title == u"QLaps")
        return u"NL"_qs;
    return title == u"QTotal" && asSpeed ? u"Avg. SPD"_qs : title;
}
