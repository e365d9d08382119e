/*
 * Paints one row of bars per car on a lap axis, level with the rows of a grid. New data enters
 * through show(), which compares it with what is stored, marks the changed areas for repainting
 * and then keeps it. paintEvent() later builds a ChartPainter for that one event and hands it the
 * scale strip and each car row that is touched. Laps become pixels through LapAxis alone, so bars,
 * lines and labels agree. Row 0 of the grid lies beside the scale, which puts car number index in
 * grid row index + 1.
 */
#include "PitWindowsChart.h"

#include "CellFont.h"
#include "Grid.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Theme.h"
#include "Vocabulary.h"

#include <QCoreApplication>
#include <QPaintEvent>
#include <QPainter>

#include <map>

namespace {

// Also the span up to which labelStep() may label every single lap.
constexpr int FewestLaps = 20;
constexpr Color LightGray = 0xDCDCDC; ///< red can be read on it

Color textOn(Color background)
{
    return ContrastingTextColor(background, Black);
}

// Lives for one paint event and refers to the chart's look without copying it, so the look must
// not change meanwhile. Later calls paint over earlier ones, which makes the order of drawing
// matter.
class ChartPainter
{
public:
    ChartPainter(QWidget &chart, const QFont &font, const PitWindowsChart::Look &look)
        : m_painter(&chart),
          m_font(font),
          m_look(look),
          m_size(chart.size()),
          m_step(look.axis.labelStep(m_size.width(), m_font.width(u"000"_qs) + 4))
    {
        m_painter.setFont(font);
    }

    void fill(const QRect &rect, Color color) { m_painter.fillRect(rect, toQColor(color)); }

    void DrawLapScale(const QRect &strip)
    {
        fill(strip, Silver);
        // Below one pixel per lap, two neighbouring laps can round to the same x; the minimum
        // width of 1 keeps such a caution lap visible. The labels follow, so yellow never covers
        // them.
        for (const int lap : m_look.cautionLaps)
            fill({x(lap), strip.top(), std::max(1, x(lap + 1) - x(lap)), strip.height()}, Yellow);
        for (int lap = m_look.axis.start; lap <= m_look.axis.end; lap += m_step) {
            const QString label = QString::number(lap);
            // The axis begins only 5 pixels from the edge, so a wide first label would be cut off
            // if it were centred.
            write(label, std::max(0, x(lap) - m_font.width(label) / 2), strip, Black);
        }
    }

    void drawLapLines(const QRect &rect)
    {
        for (int lap = m_look.axis.start; lap <= m_look.axis.end; lap += m_step)
            fill({x(lap), rect.top(), 1, rect.height()}, themeColors().line);
    }

    // The row colour covers the lines painted for the whole chart, hence they are drawn again
    // here. Stop discs wait for a second loop, since the next stint's bar would otherwise hide
    // half of each. The car's own marker comes last and stays on top.
    void DrawCarBars(const CarBars &car, const QRect &row)
    {
        fill(row, car.background);
        drawLapLines(row);
        for (const StintBar &stint : car.stints)
            drawStint(car, stint, row);
        for (const StintBar &stint : car.stints) {
            // A stint of 15 laps from lap 10 has its stop disc at lap 25, where the next bar can
            // begin.
            const int lap = stint.firstLap + stint.laps;
            if (stint.endsInStop && stint.laps > 0)
                drawDisc(lap, row, stint.isRefuelled ? LightGray : Gray,
                         m_look.stopLaps ? QString::number(lap) : car.number,
                         stint.isRefuelled ? Red : White);
        }
        for (const StopWindow &window : car.windows)
            drawWindow(car, window, row);
        if (car.lastLap > 0)
            fill({x(car.lastLap) - 1, row.top(), 2, row.height()}, Red);
        drawDisc(car.lap, row, car.markerColor, isSensor(car.number) ? QString() : car.number,
                 textOn(car.markerColor));
    }

private:
    int x(int lap) const { return m_look.axis.x(lap, m_size.width()); }
    bool isInView(int left, int right) const { return right > 0 && left < m_size.width(); }

    void write(const QString &text, int left, const QRect &row, Color color)
    {
        m_painter.setPen(toQColor(color));
        m_font.draw(m_painter, {left, row.top() + (row.height() - m_font.height()) / 2}, text);
    }

    void drawBox(const QRect &box, Color color)
    {
        fill(box, themeColors().faintText);
        fill(box.adjusted(1, 1, -1, -1), color);
    }

    Color colorOf(const CarBars &car, const StintBar &stint) const
    {
        if (!m_look.tires || stint.tire.isNull())
            return m_look.drivers && stint.driver >= 0 ? car.stintColor : car.background;
        return stint.tire == u'A' ? m_look.alternateTires : stint.tire == u'W' ? Aqua : Black;
    }

    void drawStint(const CarBars &car, const StintBar &stint, const QRect &row)
    {
        static constexpr Qt::BrushStyle hatches[] = {
            Qt::NoBrush,      Qt::FDiagPattern, Qt::DiagCrossPattern, Qt::BDiagPattern,
            Qt::CrossPattern, Qt::VerPattern,   Qt::HorPattern};
        // Kept one pixel inside the row at top and bottom, so that bars of neighbouring cars don't
        // touch.
        const QRect bar(QPoint(x(stint.firstLap), row.top() + 1),
                        QPoint(x(stint.firstLap + stint.laps), row.bottom() - 1));
        if (stint.laps < 1 || !isInView(bar.left(), bar.right()))
            return;
        Color color = colorOf(car, stint);
        // A negative driver means none is known, and the test also keeps the index into the
        // hatches valid.
        const bool showsDriver = m_look.drivers && stint.driver >= 0;
        // Three shades and seven hatches repeat together only after 21 drivers: driver 4 gets the
        // darker shade with hatch 4, driver 21 looks like driver 0 again.
        if (showsDriver && stint.driver % 3 == 0)
            color = LightenColorByPercent(color, 25);
        else if (showsDriver && stint.driver % 3 == 1)
            color = DarkenColorByPercent(color, 25);
        if (m_look.tires || showsDriver)
            drawBox(bar, color);
        if (showsDriver)
            m_painter.fillRect(bar,
                               QBrush(toQColor(Gray), hatches[stint.driver % std::size(hatches)]));

        const QString length = u" <-%1-> "_qs.arg(stint.laps);
        const int disc = discWidth(row, car.number) / 2;
        // The length is set against the right end, clear of half a disc. A stint still running
        // ends at the first window instead if that comes earlier, because the window is painted
        // over it.
        int end = bar.right() - disc;
        if (!stint.endsInStop && !car.windows.empty())
            end = std::min(end, x(car.windows.front().first));
        const int left = end - m_font.width(length);
        if (m_look.stintLengths && left > bar.left() + disc)
            write(length, left, row, textOn(color));
    }

    void drawWindow(const CarBars &car, const StopWindow &window, const QRect &row)
    {
        const QString first = QString::number(window.first), last = QString::number(window.last);
        const int left = x(window.first);
        // A window of a single lap has no width on the axis and gets 2 pixels.
        const int right = window.first < window.last ? x(window.last) : left + 2;
        if (!isInView(left, right))
            return;
        drawBox({QPoint(left, row.top() + 1), QPoint(right, row.bottom() - 1)}, car.windowColor);
        // Compares addresses, so the caller must pass the element of car.windows itself; a copy
        // would never count as the first window.
        if (&window == &car.windows.front() && writeBesideDisc(car, left, right, row))
            return;
        const int labels = m_font.width(first + last) + 8;
        if (labels < right - left) {
            write(first, left + 3, row, textOn(car.windowColor));
            write(last, right - 2 - m_font.width(last), row, textOn(car.windowColor));
            return;
        }
        // Beside the bar, as far as they don't run into the next window; the last lap matters most.
        const int period = car.windows.size() < 2 ? m_size.width()
                                                  : x(car.windows[1].last) - x(car.windows[0].last);
        // The distance between the ends of the first two windows stands for the period of all.
        // With ends at 200 and 300 and a bar 40 wide, 60 pixels are left for text between bars.
        const int room = period - (right - left);
        if (window.first < window.last && room > labels + 6)
            write(first, left - 2 - m_font.width(first), row, textOn(car.background));
        if (room > m_font.width(last) + 4)
            write(last, besideLastLap(car, right + 3, last), row, textOn(car.background));
        else if (right - left > m_font.width(last) + 4)
            write(last, right - 2 - m_font.width(last), row, textOn(car.windowColor));
    }

    /// The disc of a car that is near its next window, or in it, would hide the numbers: they stand
    /// right of it, the first one until it is reached, or left of it where the next window is too
    /// near. False when there is no need or no room.
    bool writeBesideDisc(const CarBars &car, int left, int right, const QRect &row)
    {
        const StopWindow &window = car.windows.front();
        const QString first = QString::number(window.first), last = QString::number(window.last);
        const int middle = x(car.lap), disc = discWidth(row, car.number) / 2 + 3;
        if (middle + disc < left - m_font.width(first)
            || middle - disc > right + m_font.width(last))
            return false;
        const bool isAhead = car.lap < window.first && window.first < window.last;
        const int end = car.windows.size() > 1 ? x(car.windows[1].first) : m_size.width();
        // Tries a text such as 43-48 first and falls back to 48 alone. Each is tested inside the
        // bar right of the disc, then behind both bar and disc, then inside the bar left of the
        // disc.
        for (const QString &text : {isAhead ? first + u'-' + last : last, last}) {
            const int inBar = right - 2 - m_font.width(text);
            const int behind = besideLastLap(car, std::max(right + 3, middle + disc), text);
            const int before = middle - disc - m_font.width(text);
            if (inBar > std::max(left, middle + disc))
                write(text, inBar, row, textOn(car.windowColor));
            else if (behind + m_font.width(text) <= end)
                write(text, behind, row, textOn(car.background));
            else if (before > left)
                write(text, before, row, textOn(car.windowColor));
            else
                continue;
            return true;
        }
        return false;
    }

    /// Behind the mark of the car's last lap, which would make a 43 of a 48.
    int besideLastLap(const CarBars &car, int left, const QString &text) const
    {
        const int mark = x(car.lastLap);
        const bool isCrossed =
            car.lastLap > 0 && left <= mark && left + m_font.width(text) >= mark - 1;
        // With the mark at 110, a text 14 wide at 100 would be crossed and moves to 114.
        return isCrossed ? mark + 4 : left;
    }

    int discHeight(const QRect &row) const { return std::min(row.height(), m_font.height() + 6); }
    /// A long number makes it wider than high.
    int discWidth(const QRect &row, const QString &label) const
    {
        return std::max(discHeight(row), m_font.width(label) + 8);
    }

    void drawDisc(int lap, const QRect &row, Color color, const QString &label, Color text)
    {
        const QSize size(discWidth(row, label), discHeight(row));
        const int left = x(lap) - size.width() / 2;
        if (!isInView(left, left + size.width()))
            return;
        m_painter.drawPixmap(left, row.top() + (row.height() - size.height()) / 2,
                             disc(size, color));
        write(label, x(lap) - m_font.width(label) / 2, row, text);
    }

    /// Smooth edges are slow to draw, and a long race has a thousand stops in view.
    const QPixmap &disc(QSize size, Color color)
    {
        // The label is not part of the picture, so all discs of equal size and colour share one.
        // The cache ends with the painter, so no picture outlives a change of theme or screen
        // scale.
        QPixmap &picture = m_discs[{size.width(), size.height(), color}];
        if (picture.isNull()) {
            const qreal ratio = m_painter.device()->devicePixelRatioF();
            picture = QPixmap(size * ratio);
            picture.setDevicePixelRatio(ratio);
            picture.fill(Qt::transparent);
            QPainter painter(&picture);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(toQColor(themeColors().faintText));
            painter.setBrush(toQColor(color));
            const double radius = (size.height() - 1) / 2.0;
            painter.drawRoundedRect(QRectF(0.5, 0.5, size.width() - 1, size.height() - 1), radius,
                                    radius);
        }
        return picture;
    }

    QPainter m_painter;
    const CellFont m_font;
    const PitWindowsChart::Look &m_look;
    const QSize m_size;
    // Computed from m_font, m_look and m_size, which must therefore stay declared above it.
    const int m_step;
    std::map<std::tuple<int, int, Color>, QPixmap> m_discs;
};

} // namespace

// The axis

double LapAxis::pixelsPerLap(int width) const
{
    return double(std::max(1, width - 20)) / std::max(1, end - start);
}

int LapAxis::x(int lap, int width) const
{
    // At a width of 820 and laps 0 to 20 a lap takes 40 pixels: lap 10 is at 405 and lap 20 at
    // 805, with 15 left over for the last label.
    return roundToInt32((lap - start) * pixelsPerLap(width)) + 5;
}

int LapAxis::labelStep(int width, int labelWidth) const
{
    const double laps = labelWidth / pixelsPerLap(width);
    if (end - start <= FewestLaps && laps <= 1)
        return 1;
    // Rounds up to a multiple of 5 laps: at 8 pixels per lap a label of 50 needs 6.25 laps and
    // gets 10.
    return 5 * std::max(1, int(std::ceil(laps / 5)));
}

LapAxis lapAxis(bool withPast, bool zoomsIn)
{
    const TSessionInfo &session = ShownSession();
    const TCompetitorInfo &ours = TeamCarRecord();
    // Laps on a full tank; 0 when the track length is unknown, and zooming in then has no effect.
    const double tank =
        session.TrackLength > 0 ? ours.GreenFuelEconomy * TankCapacity / session.TrackLength : 0;
    const qint64 finish = qint64(session.LeaderLaps) + session.ProjectedLeaderLaps - 1;
    qint64 start = isRace(session) && !withPast ? ours.Laps - 5 : 0;
    qint64 end = session.RaceLaps;
    if (zoomsIn && tank > 0) {
        start = ours.Laps - roundToInt(1.5 * tank);
        end = std::min(finish, roundToInt(ours.Laps + 2 * tank));
    } else if (!isRace(session)) {
        end = qint64(session.LeaderLaps) + 2;
    } else if (session.LeaderLaps >= session.RaceLaps) {
        end = std::max<qint64>(finish, session.LeaderLaps);
    }
    end = std::clamp<qint64>(end, FewestLaps, Limits::Laps);
    // The end is settled first, so the start always leaves at least 20 laps. On lap 50 of a 60-lap
    // race, without the past, the start goes back from 45 to 40.
    return {int(std::clamp<qint64>(start, 0, end - FewestLaps)), int(end)};
}

// The chart

PitWindowsChart::PitWindowsChart(Grid &rows) : m_rows(rows)
{
    // Qt no longer clears the background, so paintEvent() has to fill the whole area it is given.
    setAttribute(Qt::WA_OpaquePaintEvent);
    rows.onScrolled = [this] { update(); };
}

QRect PitWindowsChart::rowRect(int row) const
{
    const QRect cell = m_rows.cellRect(0, row);
    // Cell positions count from the grid's viewport, below any header; adding its offset fits only
    // while chart and grid share the same top edge.
    return cell.isEmpty() ? QRect()
                          : QRect(0, cell.top() + m_rows.viewport()->y(), width(), cell.height());
}

void PitWindowsChart::show(const Look &look, std::vector<CarBars> cars)
{
    // Must run before the members are overwritten. The row height belongs to the grid and is
    // remembered here, as a change of it moves every row.
    if (look != m_look || cars.size() != m_cars.size()
        || m_rowHeight != m_rows.defaultRowHeight()) {
        update();
    } else {
        for (size_t index = 0; index < cars.size(); ++index) {
            if (cars[index] != m_cars[index])
                update(rowRect(int(index) + 1));
        }
    }
    m_look = look;
    m_cars = std::move(cars);
    m_rowHeight = m_rows.defaultRowHeight();
}

void PitWindowsChart::paintEvent(QPaintEvent *event)
{
    ChartPainter painter(*this, m_rows.font(), m_look);
    painter.fill(event->rect(), themeColors().cell);
    painter.drawLapLines(event->rect());
    // Tests the region, not its bounding rectangle: when rows 2 and 9 change, those between are
    // skipped, and Qt's clipping protects them from the fill above.
    if (event->region().intersects(rowRect(0)))
        painter.DrawLapScale(rowRect(0));
    for (size_t index = 0; index < m_cars.size(); ++index) {
        if (const QRect row = rowRect(int(index) + 1); event->region().intersects(row))
            painter.DrawCarBars(m_cars[index], row);
    }
}

void PitWindowsChart::wheelEvent(QWheelEvent *event)
{
    // The grid does the scrolling, and its onScrolled callback then repaints the chart.
    QCoreApplication::sendEvent(m_rows.viewport(), event);
}
