#include "ClockWarning.h"

#include "Host.h"

bool clockIsBehind(DateTime feedTime, const std::function<QString()> &warning)
{
    static bool told = false;
    const bool behind = feedTime - now() > 1;
    if (behind && !told)
        host().message(warning());
    told = behind;
    return behind;
}
