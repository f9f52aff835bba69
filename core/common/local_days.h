#pragma once

#include "core/common/date_time.h"

#include <ctime>

namespace Vorl_runtimecore::Common {

// Days and hours as the clock of this process shows them, in the Gregorian calendar throughout.
//
// All throw Invalid_argument_exception for what no calendar reaches.

// The day of a moment. Where clocks change at midnight, Qt and its scripts take 23:00 of the day
// before for the first moment of a day; that counts as the day that they mean.
std::chrono::sys_days local_day_of(Date_time moment);

// The first moment of a day.
Date_time start_of_local_day(std::chrono::sys_days day);

// When it shows that time on that day. Of an hour that comes twice this is the first, and one that
// is skipped counts on from before it, as in scripts.
Date_time local_time(std::chrono::sys_days day, std::chrono::milliseconds time_of_day);

// What the clock shows. Scripts do so too: for the time before there were clocks, they take the
// first that those had, and not the sun's time as the system does.
std::tm local_clock(std::time_t time);

} // namespace Vorl_runtimecore::Common
