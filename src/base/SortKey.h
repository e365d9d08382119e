#pragma once

#include <QString>

/// Texts order by it as people expect: case doesn't count, and numbers, times and gaps go by their
/// value: "-1 L", "-1.5", "03", "4", "12A", "1:02.3", "1 L", "GT".
QString sortKey(const QString &text);
