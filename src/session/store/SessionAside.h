#pragma once

#include <QtGlobal>

#include <memory>

/// A session that has made way for another one, with all that the model knew of it. Its database
/// stays open, so that nobody else takes the file.
class SessionAside
{
public:
    /// Takes the session out of the model, which is empty then. No database is open.
    SessionAside();
    ~SessionAside();
    Q_DISABLE_COPY_MOVE(SessionAside)

    /// Back into its place, whatever is there now.
    void comeBack();

private:
    struct State;
    std::unique_ptr<State> m_state;
};
