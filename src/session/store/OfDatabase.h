#pragma once

#include "SessionStore.h"

#include <map>

/// What the program knows of the rows in the open session database. When other sessions have been
/// shown, that of the live run is there again. It is to be small, since one stays for every file.
template <class Value>
class OfDatabase
{
public:
    Value &present() { return m_values[SessionDatabase.generation()]; }
    /// The rows have moved here from the database of that generation.
    void takeFrom(int generation) { present() = m_values[generation]; }

private:
    std::map<int, Value> m_values;
};
