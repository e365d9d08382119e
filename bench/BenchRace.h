#pragma once

#include "FeedSource.h"
#include "LineBuffer.h"
#include "MainParts.h"

#include <QCoreApplication>

#include <chrono>
#include <numeric>

/// Of 60 cars on 25 time lines.
inline feed::FeedSource longRace(int hours, bool isTimeGear)
{
    return feed::FeedSource(
        {.runs = {feed::RunKind::Race}, .lines = 25, .cars = 60, .minutes = 60 * hours},
        feed::makeEncoder(isTimeGear));
}

/// Shows the program and hands it a long race, without a server.
class BenchRace
{
public:
    BenchRace(MainParts &program, int hours, bool isTimeGear)
        : m_program(program), m_source(longRace(hours, isTimeGear))
    {
        program.show();
        program.feed.stop();
    }

    const feed::RunRecord &run() const { return m_source.simulation().run(); }

    void goOnTo(std::chrono::milliseconds raceTime)
    {
        while (run().elapsed(m_source.clock()) < raceTime.count()) {
            InputBuffer.append(m_source.next());
            if (InputBuffer.unread() > Backlog) {
                decode();
                QCoreApplication::processEvents();
            }
        }
        decode();
    }

    void chooseTeamCar()
    {
        TeamCarList = run().cars[4].entry.number;
        m_program.options.setTeamCar();
    }

    /// Until a car has completed a lap. The windows are marked, and have not had their turn.
    void oneMoreLap()
    {
        for (const int before = laps(); laps() == before && !m_source.isOver();)
            InputBuffer.append(m_source.next());
        decode();
    }

private:
    static constexpr qsizetype Backlog = 1'000'000; ///< bytes

    int laps() const
    {
        return std::accumulate(run().cars.begin(), run().cars.end(), 0,
                               [](int sum, const feed::Car &car) { return sum + car.laps; });
    }
    void decode()
    {
        while (InputBuffer.unread() > 0) {
            const qsizetype before = InputBuffer.unread();
            m_program.input.ProcessInputBuffer();
            if (InputBuffer.unread() == before) // it waits for a job
                QCoreApplication::processEvents();
        }
    }

    MainParts &m_program;
    feed::FeedSource m_source;
};
