/*
 * Wraps a QTimer whose ticks call onTimer under guarded(). Both setters end in restart(), so the
 * timer runs just while it is enabled and its interval is above 0.
 */
#include "TickTimer.h"

#include "Guarded.h"

TSVATimer::TSVATimer(const QString &name, QObject *owner) : QObject(owner)
{
    setObjectName(name);
    m_timer.setTimerType(Qt::PreciseTimer);
    connect(&m_timer, &QTimer::timeout, this, [this] {
        const std::function<void()> handler = onTimer; // it may delete the timer
        if (handler)
            guarded(("timer " + objectName().toUtf8()), handler);
    });
}

void TSVATimer::setEnabled(bool enabled)
{
    if (m_enabled == enabled)
        return;
    m_enabled = enabled;
    restart();
}

void TSVATimer::setInterval(int milliseconds)
{
    // Setting the same interval again must not start the current wait anew.
    if (m_interval == milliseconds)
        return;
    m_interval = milliseconds;
    restart();
}

void TSVATimer::restart()
{
    if (m_enabled && m_interval > 0)
        m_timer.start(m_interval);
    else
        m_timer.stop();
}
