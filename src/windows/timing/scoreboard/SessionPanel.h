#pragma once

#include "SessionRecords.h"

#include <QWidget>

/// A value of the session under its caption.
struct SessionFigure
{
    enum Kind { Name, Quiet, Plain, Green, Yellow } kind;
    QString caption;
    QString value;

    bool operator==(const SessionFigure &) const = default;
};
/// Session, its time, time to go, green, yellow, yellow periods, time of day and, unless it is a
/// race, total laps.
QList<SessionFigure> sessionFigures(const TSessionInfo &session);

/// Logo, flag and figures of the session: in a column beside a scoreboard, or in a strip above it.
class SessionPanel : public QWidget
{
public:
    SessionPanel();

    void UpdateSessionPanel(const TSessionInfo &session);
    void setStrip(bool isStrip);
    /// Enlarges the column as far as it fits; without a room it has its own size.
    void fillRoom(const QSize &room);
    void setLogo(const QPixmap &logo);
    void loadFlag(); ///< again: its file may be another

    std::function<void()> onLogoDoubleClick; ///< while there is no logo, the flag stands for it
    std::function<void()> onDoubleClick;

    QSize sizeHint() const override { return m_size; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void changeEvent(QEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    void ResetSessionInfo();
    void layOutColumn();
    void layOutStrip();
    QFont valueFont(const SessionFigure &figure) const;
    QSize sizeOf(const SessionFigure &figure, int mostWidth) const;

    QList<SessionFigure> m_figures;
    QString m_flagName;
    QPixmap m_logo, m_flag;
    bool m_isStrip = false;
    QSize m_room;
    double m_scale = 1; ///< of what is painted
    QSize m_size;
    QRect m_logoPlace, m_flagPlace;
    QList<QRect> m_places; ///< of the figures; empty for one that is left out
};
