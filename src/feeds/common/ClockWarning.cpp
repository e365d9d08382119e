/*
 * Subtracts now from the feed's time; one static flag for all callers mutes repeats.
 */
#include "ClockWarning.h"

#include "Host.h"

bool clockIsBehind(DateTime feedTime, const std::function<QString()> &warning, double days)
{
    static bool told = false;
    const bool behind = feedTime - now() > days;
    if (behind && !told)
        host().message(warning());
    told = behind;
    return behind;
}
