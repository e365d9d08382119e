#pragma once

#include "DateTimes.h"

#include <memory>

/// Brings a stored session back from the open session database. The work is done in steps, so that
/// windows stay alive: a timer calls step() until it is false. Meanwhile decoding, the display
/// cycle and further loads wait. AbortRestore ends the loops early. Progress goes to
/// host().progress.
///
/// The session under way gets back what it lacks; another one gives way to the stored session. An
/// error of the database ends the load and reaches the caller, with the session as far as it was
/// restored.
class SessionLoad
{
public:
    enum class Extent {
        Whole,
        /// All but the former laps: what a program needs that joins its own run again.
        Present,
    };

    /// The session with this start, or the latest one. Only while no other load is under way.
    explicit SessionLoad(DateTime StartDateTime = 0, Extent extent = Extent::Whole);
    ~SessionLoad();

    /// Works for some 20 ms, or to the end of a phase; false when the load has finished.
    bool step();
    /// The laps are there: a window that shows the progress need not stay for the rest.
    bool hasLaps() const;

    /// A load is under way.
    static bool isRunning();

private:
    struct State;
    std::unique_ptr<State> m_state;
};

/// The whole load in one call.
void LoadSessionFromDatabase(DateTime StartDateTime = 0,
                             SessionLoad::Extent extent = SessionLoad::Extent::Whole);
