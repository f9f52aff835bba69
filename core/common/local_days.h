#pragma once

#include "core/common/date_time.h"

namespace Vorl_runtimecore::Common {

// Days as the clock of this process shows them, in the Gregorian calendar throughout.
//
// Both throw Invalid_argument_exception for what no calendar reaches.

// The day of a moment. Where clocks change at midnight, Qt and its scripts take 23:00 of the day
// before for the first moment of a day; that counts as the day that they mean.
std::chrono::sys_days local_day_of(Date_time moment);

// The first moment of a day.
Date_time start_of_local_day(std::chrono::sys_days day);

} // namespace Vorl_runtimecore::Common
