#pragma once

#include <string_view>

// A switch code stands for a time zone within this process; 0 stands for none, and converts as UTC.
// Names must match exactly; an unknown one gives 0.

// For a name of the tz database, such as "Europe/Berlin".
int olson_string_to_switch_code(std::string_view name);

// For a Windows name, such as "W. Europe Standard Time".
int windows_string_to_switch_code(std::string_view name);
