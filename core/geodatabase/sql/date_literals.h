#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

// The SQL with each `date '2014-01-31'` and `timestamp '2014-01-31 12:00:00'`, which SQLite does
// not know, turned into a Julian day or, for `as_text`, a text that compares with a GeoPackage's
// dates as the moment that it is. Nothing if there is none outside quotes and comments. Throws like
// `check_date_literal`.
std::optional<std::string> rewrite_date_literals(std::string_view sql, bool as_text);

// Throws Invalid_date_exception if the quoted text is no date.
void check_date_literal(std::string_view quoted);

// Of the word, comment, quoted text or operator that a piece of SQL begins with. A doubled quote
// makes two texts of one.
std::size_t token_length(std::string_view sql);

} // namespace Vorl_runtimecore::Geodatabase
