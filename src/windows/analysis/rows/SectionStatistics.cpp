#include "SectionStatistics.h"

#include "Numbers.h"

#include <cmath>
#include <numeric>

qsizetype timesToAverage(qsizetype available, double count)
{
    const double wanted = count >= 1 ? std::rint(count) : std::floor(double(available) * count) + 1;
    return qsizetype(std::clamp(wanted, 0.0, double(available)));
}

SectionStatistics sectionStatistics(std::span<const qint32> ascending, double count,
                                    bool slowerOfTwo)
{
    const auto times = ascending.first(size_t(timesToAverage(std::ssize(ascending), count)));
    const size_t used = times.size();
    if (used == 0)
        return {};
    const auto meanOf = [&](size_t best) {
        const auto some = times.first(std::min(best, used));
        const qint64 sum = std::accumulate(some.begin(), some.end(), qint64(0));
        return best <= used ? double(sum) / double(best) : 0;
    };
    const double mean = meanOf(used);
    SectionStatistics result{roundToInt(mean), qint64(meanOf(5)), qint64(meanOf(10))};
    if (used < 2)
        return result;

    double squares = 0;
    for (const qint32 time : times)
        squares += (time - mean) * (time - mean);
    result.deviation = qint64(std::sqrt(squares / double(used - 1)));
    const qint64 upper = times[used / 2];
    const bool isMiddle = used % 2 == 1 || (used == 2 && slowerOfTwo);
    result.median = isMiddle ? upper : (times[used / 2 - 1] + upper) / 2;
    return result;
}
