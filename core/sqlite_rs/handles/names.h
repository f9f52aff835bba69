#pragma once

// Names and texts as they enter SQL.

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {

// Whether the name stands between double quotes or apostrophes, with every such character inside
// it doubled.
bool is_quoted_name(std::string_view name);

// The name as one SQL token. Callers may pass a name that is quoted already, or "*"; those stay.
std::string quote_name(std::string_view name);

// The same for a name that is known to be bare because a file or SQLite itself supplied it: there,
// quotes and "*" are characters like any other.
std::string quote_bare_name(std::string_view name);

// The bare form of a quoted name; any other name as it is.
std::string unquote_name(std::string_view name);

// A string literal, for the places where SQL takes no parameter.
std::string quote_text(std::string_view text);

// Whether SQL reserves the word, in any letter case.
bool is_keyword(std::string_view name);

} // namespace Vorl_runtimecore::Sqlite_rs
