#pragma once

#include "core/common/date_time.h"

#include <optional>
#include <string>
#include <string_view>

struct sqlite3;

namespace Vorl_runtimecore::Geodatabase {

// The SQL with each `date '2014-01-31 12:00:00'`, which SQLite does not know, turned into a Julian
// day or, for `as_text`, a text that compares with a GeoPackage's dates as the moment that it is.
// Nothing if there is none outside quotes and comments.
std::optional<std::string> rewrite_date_literals(std::string_view sql, bool as_text);

// Such texts need this on the connection.
void register_date_collation(sqlite3* connection);

// A date as a GeoPackage has it. The second gives nothing for a text that is none.
Common::Date_time parse_geopackage_time(std::string_view text);
std::optional<Common::Date_time> find_geopackage_time(std::string_view text) noexcept;

} // namespace Vorl_runtimecore::Geodatabase
