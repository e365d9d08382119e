#pragma once

#include <QString>

/// Finds the car that a record is about, and adds it when it is new; -1 = there is none. A car may
/// have no transponder yet (0), several, or another one from now on. In a series' qualifying it may
/// have several entries, each with a key.
int carOf(const QString &number, qint32 transponder, bool add = true, qint32 entryKey = -1);
/// The same for an entry. Only entries tell of two cars with one number: they are of two classes.
int entryOf(const QString &number, qint32 transponder, const QString &className);
