#pragma once

#include <QByteArrayList>

/// Damages a feed as it happens to feeds: lines are lost, come twice or in another order, and
/// fields are lost, exchanged or hold what is at the edge of their limits.
QByteArray mutateRecords(const QByteArray &feed, unsigned seed);
