#pragma once

#include <QTimer>

#include <functional>

/// A timer whose ticks run on the UI thread and never pile up. It keeps its enabled state when the
/// interval changes; interval 0 is silent. An error in the handler is logged, the timer goes on.
class TSVATimer : public QObject
{
public:
    explicit TSVATimer(const QString &name = {}, QObject *owner = nullptr);

    bool isEnabled() const { return m_enabled; }
    void setEnabled(bool enabled);
    int interval() const { return m_interval; }
    void setInterval(int milliseconds);

    std::function<void()> onTimer;

private:
    void restart();

    QTimer m_timer;
    int m_interval = 1000;
    bool m_enabled = false;
};
