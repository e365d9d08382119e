#pragma once

#include "RecordSet.h"

#include <QObject>

#include <atomic>

/// SQL that the user typed, over a card's table and the session's. "GreenLaps" and "NonGreenLaps"
/// list cars and laps. It can only read, and runs as a job on a connection of its own: however long
/// it takes, nothing waits for it.
class CardQuery : public QObject
{
public:
    struct Result
    {
        std::shared_ptr<RecordSet> rows; ///< null after an error
        QString error;
    };

    ~CardQuery() override { stop(); }

    /// In place of one that still runs. The query knows the table by that name.
    void run(const QString &sql, const RecordSet &table, const QString &tableName,
             std::function<void(const Result &)> done);
    bool isRunning() const { return m_stop != nullptr; }
    void stop(); ///< nobody hears of it again

private:
    std::shared_ptr<std::atomic<bool>> m_stop;
};
