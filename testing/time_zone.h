#pragma once

#include <cstdlib>
#include <ctime>

namespace Testing {

// Where days and hours go wrong: behind UTC and ahead of it, with a clock that changes in the
// south's summer, at midnight, and with an odd quarter of an hour.
inline constexpr const char* time_zones[] = {"Europe/Berlin", "America/New_York",
                                             "Australia/Sydney", "Africa/Cairo", "Asia/Kathmandu"};

// The process's clock shows this zone's time for as long as the object lives.
class Time_zone {
public:
    explicit Time_zone(const char* name) {
        setenv("TZ", name, 1);
        tzset();
    }
    ~Time_zone() {
        unsetenv("TZ");
        tzset();
    }
    Time_zone(const Time_zone&) = delete;
    Time_zone& operator=(const Time_zone&) = delete;
};

} // namespace Testing
