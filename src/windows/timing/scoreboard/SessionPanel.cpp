#include "SessionPanel.h"

#include "FlagSeconds.h"
#include "Guarded.h"
#include "Model.h"
#include "NamedColors.h"
#include "Pictures.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

enum Figure { Session, SessionTime, ToGo, GreenTime, YellowTime, YellowPeriods, TimeOfDay };

constexpr int Margin = 5, Spacing = 10;
constexpr int NarrowestColumn = 150;
constexpr int ValueAlignment = Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap;

SessionFigure toGo(const TSessionInfo &session)
{
    const QString laps = QString::number(session.LapsToGo);
    const QString time = IntegerPartText(session.TimeToGoText);
    const bool isTimed = session.TimeLimitSeconds > 0 && session.LapsToGo == 0;
    const bool hasLaps = isRace(session) && !isTimed && session.LapsToGo < NoLapsToGo;
    if (hasLaps && time == u"0")
        return {SessionFigure::Plain, u"Laps To Go"_qs, laps};
    if (hasLaps && session.LapsToGo > 0)
        return {SessionFigure::Plain, u"Laps/Time To Go"_qs, laps + u'/' + time};
    return {SessionFigure::Plain, u"Time To Go"_qs, isTimeToGoKnown(session) ? time : QString()};
}

SessionFigure flagTime(SessionFigure::Kind kind, const TSessionInfo &session)
{
    if (isOvalQualifying(session) || !AreFlagTimesKnown(session))
        return {kind, {}, {}};
    const bool isGreen = kind == SessionFigure::Green;
    const QString name = isGreen ? u"Green"_qs : u"Yellow"_qs;
    const QString time = FormatSeconds(std::floor(secondsUnder(name[0], session)), true, 0);
    if (!isRace(session))
        return {kind, name + u" Time"_qs, time};
    const int laps = isGreen ? session.GreenLaps : session.YellowLaps;
    return {kind, name + u" Laps/Time"_qs, QString::number(laps) + u'/' + time};
}

Color colorOf(SessionFigure::Kind kind, bool isCaption)
{
    constexpr Color Olive = 0x008080, LightGreen = 0x60D050, Gold = 0x40D0F0;
    const bool isDark = theme() == Theme::Dark;
    if (kind == SessionFigure::Green)
        return isDark ? LightGreen : Green;
    if (kind == SessionFigure::Yellow)
        return isDark ? Gold : Olive;
    return isCaption && kind != SessionFigure::Plain ? themeColors().faintText
                                                     : themeColors().cellText;
}

} // namespace

QList<SessionFigure> sessionFigures(const TSessionInfo &session)
{
    QList<SessionFigure> figures = {
        {SessionFigure::Name, u"Session"_qs, session.RunName},
        {SessionFigure::Quiet, u"Session Time"_qs, FormatSeconds(session.ElapsedSeconds, true, 0)},
        toGo(session),
        flagTime(SessionFigure::Green, session),
        flagTime(SessionFigure::Yellow, session),
        {SessionFigure::Yellow, u"Yellow Periods"_qs,
         AreFlagTimesKnown(session) ? QString::number(session.NumYellows) : QString()},
        {SessionFigure::Quiet, u"Time Of Day"_qs, session.TimeOfDayText},
    };
    if (!isRace(session) && session.RaceLaps > 0)
        figures += {SessionFigure::Quiet, u"Total Laps"_qs, QString::number(session.RaceLaps)};
    return figures;
}

SessionPanel::SessionPanel()
{
    QFont large = font();
    large.setPointSize(13);
    setFont(large);
    setStrip(false);
}

void SessionPanel::UpdateSessionPanel(const TSessionInfo &session)
{
    if (const QString name = flagPictureName(session.TrackStatus); name != m_flagName) {
        m_flagName = name;
        loadFlag();
    }
    if (const QList<SessionFigure> figures = sessionFigures(session); figures != m_figures) {
        m_figures = figures;
        ResetSessionInfo();
    }
}

void SessionPanel::setStrip(bool isStrip)
{
    m_isStrip = isStrip;
    setSizePolicy(isStrip ? QSizePolicy::Ignored : QSizePolicy::Fixed,
                  isStrip ? QSizePolicy::Fixed : QSizePolicy::Ignored);
    ResetSessionInfo();
}

void SessionPanel::fillRoom(const QSize &room)
{
    if (room != std::exchange(m_room, room))
        ResetSessionInfo();
}

void SessionPanel::setLogo(const QPixmap &logo)
{
    m_logo = logo;
    ResetSessionInfo();
}

void SessionPanel::loadFlag()
{
    m_flag = *flagPicture(m_flagName);
    ResetSessionInfo();
}

// Layout

void SessionPanel::ResetSessionInfo()
{
    const QSize former = m_size;
    m_logoPlace = {{Margin, Margin}, m_logo.size()};
    m_places = QList<QRect>(m_figures.size());
    m_scale = 1;
    if (!m_figures.isEmpty())
        m_isStrip ? layOutStrip() : layOutColumn();
    if (m_size != former)
        updateGeometry();
    update();
}

QFont SessionPanel::valueFont(const SessionFigure &figure) const
{
    QFont own = font();
    own.setBold(own.bold() || figure.kind == SessionFigure::Name);
    return own;
}

/// Only the name of the session takes several lines.
QSize SessionPanel::sizeOf(const SessionFigure &figure, int mostWidth) const
{
    const QFontMetrics metrics = fontMetrics();
    const QSize value = figure.kind == SessionFigure::Name
        ? QFontMetrics(valueFont(figure))
              .boundingRect({0, 0, mostWidth, 0}, ValueAlignment, figure.value)
              .size()
        : QSize(metrics.horizontalAdvance(figure.value), 0);
    return {std::max(metrics.horizontalAdvance(figure.caption), value.width()),
            metrics.height() + std::max(metrics.height(), value.height())};
}

void SessionPanel::layOutColumn()
{
    int width = std::max({NarrowestColumn, m_logo.width(), m_flag.width()});
    for (const SessionFigure &figure : std::as_const(m_figures))
        width = std::max(width, sizeOf(figure, width).width());
    m_flagPlace = {{Margin + (width - m_flag.width()) / 2, m_logoPlace.bottom() + 1 + Spacing},
                   m_flag.size()};
    int y = m_flagPlace.bottom() + 1;
    for (int figure = 0; figure < m_figures.size(); ++figure) {
        y += figure == YellowPeriods ? 0 : Spacing;
        m_places[figure] = {Margin, y, width, sizeOf(m_figures[figure], width).height()};
        y += m_places[figure].height();
    }
    const QSizeF column(width + 2 * Margin, y + Margin);
    m_scale =
        std::max(1.0, std::min(m_room.width() / column.width(), m_room.height() / column.height()));
    m_size = {int(column.width() * m_scale), 0};
}

void SessionPanel::layOutStrip()
{
    constexpr int None = -1, Wide = 10000;
    constexpr std::pair<int, int> Columns[] = {
        {Session, SessionTime}, {TimeOfDay, ToGo}, {GreenTime, YellowTime}, {None, YellowPeriods}};
    const int height = 2 * fontMetrics().height();
    m_flagPlace = {{m_logoPlace.right() + 1 + Spacing, Margin}, m_flag.size()};
    int x = m_flagPlace.right() + 1 + Spacing;
    for (const auto &[upper, lower] : Columns) {
        const int width = std::max(upper == None ? 0 : sizeOf(m_figures[upper], Wide).width(),
                                   sizeOf(m_figures[lower], Wide).width());
        if (upper != None)
            m_places[upper] = {x, 0, width, height};
        m_places[lower] = {x, height + Spacing, width, height};
        x += width + Spacing;
    }
    m_size = {0, std::max({m_logo.height(), m_flag.height(), 2 * height + Spacing}) + Spacing};
}

// Events

void SessionPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(m_scale, m_scale);
    painter.drawPixmap(m_logoPlace, m_logo);
    painter.drawPixmap(m_flagPlace, m_flag);
    for (int index = 0; index < m_figures.size(); ++index) {
        const SessionFigure &figure = m_figures[index];
        const QRect place = m_places[index];
        if (place.isEmpty())
            continue;
        painter.setFont(font());
        painter.setPen(toQColor(colorOf(figure.kind, true)));
        painter.drawText(place, Qt::AlignHCenter, figure.caption);
        painter.setFont(valueFont(figure));
        painter.setPen(toQColor(colorOf(figure.kind, false)));
        painter.drawText(place.adjusted(0, fontMetrics().height(), 0, 0), ValueAlignment,
                         figure.value);
    }
}

void SessionPanel::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange)
        ResetSessionInfo();
    QWidget::changeEvent(event);
}

void SessionPanel::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QRect logo = m_logo.isNull() ? m_flagPlace : m_logoPlace;
    const auto &handler = logo.contains(event->pos() / m_scale) ? onLogoDoubleClick : onDoubleClick;
    if (handler)
        guarded("Session panel", handler);
}
