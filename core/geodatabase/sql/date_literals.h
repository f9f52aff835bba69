#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

// The SQL with each `date '2014-01-31 12:00:00'`, which SQLite does not know, turned into a Julian
// day or, for `as_text`, an ISO 8601 text. Nothing if there is none outside quotes and comments.
std::optional<std::string> rewrite_date_literals(std::string_view sql, bool as_text);

} // namespace Vorl_runtimecore::Geodatabase
