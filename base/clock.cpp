#include "base/clock.h"

#include <boost/date_time/gregorian/gregorian_types.hpp>
#include <chrono>

namespace
{

using namespace std::chrono;

constexpr int epoch_year = 2000;

microseconds time_since_epoch()
{
    // Due times must be positive, so a machine that believes in 1970 counts from the epoch's second day.
    static const auto offset =
        std::max<nanoseconds>(system_clock::now() - sys_days(year(epoch_year) / 1 / 1), days(1)) -
        steady_clock::now().time_since_epoch();
    return duration_cast<microseconds>(offset + steady_clock::now().time_since_epoch());
}

} // namespace

double time_now_seconds()
{
    return duration<double>(time_since_epoch()).count();
}

int64_t time_now_milliseconds()
{
    return duration_cast<milliseconds>(time_since_epoch()).count();
}

double time_at_date_in_seconds(int year, int month, int day)
{
    using boost::gregorian::date;
    const date wanted{ uint16_t(year), uint16_t(month), uint16_t(day) };
    return duration<double>(days((wanted - date(epoch_year, 1, 1)).days())).count();
}

uint64_t timestamp_now()
{
    return uint64_t(nanoseconds(steady_clock::now().time_since_epoch()).count());
}

double timestamp_to_seconds(int64_t delta)
{
    return duration<double>(nanoseconds(delta)).count();
}
