#pragma once

// Gives a zone's standard offset and daylight-saving amount at an instant, in seconds: local time
// is UTC plus both. The instant counts seconds since 1970-01-01T00:00:00Z; earlier ones are taken
// for that one.
//
// An unknown switch code gives 0 and 0. Otherwise an instant after 2037 leaves both outputs alone.
void get_offset_for_tz(int switch_code, int instant, int& standard_offset, int& amount) noexcept;
