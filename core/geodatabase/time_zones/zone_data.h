#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// The compiled-in zones and daylight-saving rules of the tz database; tools/generate_time_zones
// writes their values. Offsets and amounts are seconds, positive east of Greenwich.
namespace Time_zone_data {

// 2038-01-01T00:00:00Z, the first instant that the data don't cover.
inline constexpr int end_of_data = 2145916800;

// The clock that a rule's day and time are read on. The wall clock shows the standard time plus the
// amount that is in effect before the rule.
enum class Time_base : std::uint8_t { wall, standard, universal };

// A Rule sets the daylight-saving amount once in each of its years.
struct Rule {
    std::int16_t first_year;
    std::int16_t last_year;
    std::int8_t month; // January is 0
    char day[8];       // as `resolve_day` reads it
    std::int8_t hour;  // up to 24
    std::int8_t minute;
    Time_base base;
    std::int16_t amount;
};

// The rules of any one year are in the order of the calendar.
using Rule_set = std::span<const Rule>;

// An Era is a stretch of a zone's history that has one standard offset.
struct Era {
    int end; // UTC, exclusive
    int standard_offset;
    std::int16_t amount;   // holds where there is no rule set
    std::int16_t rule_set; // -1 for none
};

struct Zone {
    std::string_view name;
    std::span<const Era> eras; // empty for a switch code that is not in use
};

extern const std::string_view release;
extern const std::span<const Rule_set> rule_sets;

// The zone of switch code 1 comes first.
extern const std::span<const Zone> zones;

} // namespace Time_zone_data
