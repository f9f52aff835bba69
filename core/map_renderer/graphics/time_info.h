#pragma once

#include "core/values/time_extent.h"

#include <string>

namespace Vorl_runtimecore::Common {
class JSON_object;
}

namespace Vorl_runtimecore::Map_renderer {

// This says in which fields the rows of a layer keep their times. Either name may be empty; with
// only one, every row is an instant.
struct Time_info {
    // From a layer's "timeInfo" object. A member that is missing or no string changes nothing.
    void initialize_(const Common::JSON_object& json);

    // The SQL condition for rows whose times, in Julian days, meet the extent, its bounds included.
    // Empty if all do. The names are quoted; the caller checks that the table has such fields.
    std::string get_time_extent_where(const Values::Time_extent& extent) const;

    std::string start_time_field;
    std::string end_time_field;
};

} // namespace Vorl_runtimecore::Map_renderer
