#pragma once

// The names of tables, fields and indexes. They ignore ASCII letter case, and every function here
// takes them bare or quoted.

#include "core/geodatabase/base/value_type.h"
#include "core/sqlite_rs/handles/names.h"

#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

using Sqlite_rs::is_quoted_name;
using Sqlite_rs::quote_name;
using Sqlite_rs::unquote_name;

// The function object `iless` orders names whatever their case and quoting. Maps that use it can
// be searched with a view.
struct iless {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// Whether neither name comes before the other.
bool same_name(std::string_view a, std::string_view b);

// For showing and looking up names, not for SQL: only quotes, blanks and dots call for quotes.
std::string quote_only_if_required(std::string_view name);

// The two names quoted, with a dot between them.
std::string qualify(std::string_view first, std::string_view second);

// The bare last part of a dotted name.
std::string unqualify(std::string_view name);

// The pieces between the separators that stand outside double quotes; at least one.
std::vector<std::string_view> split_outside_quotes(std::string_view text, char separator);

// At most 128 characters, without the five underscores that mark a placeholder.
bool is_valid_name(std::string_view name);

// A placeholder is a column alias that stands for "table.column", which SQLite would report
// without the table. It is made quoted and read bare; any other name is read as itself.
std::string make_placeholder(std::string_view table, std::string_view column);
bool is_placeholder(std::string_view name);
std::string read_placeholder(std::string_view name);

// The bare name without most of its vowels, in at most `max_length` bytes.
std::string trim_name(std::string_view name, std::uint64_t max_length);

// What stands for the spatial index of a virtual table, whose shape column answers MATCH itself.
inline constexpr std::string_view virtual_spatial_index = "VIRTUALXY";

// The quoted name of the table that indexes a geometry column.
std::string create_spatial_index_name(std::string_view table, std::string_view column,
                                      Geometry_storage storage);

// The bare name of the view that shows the current rows of a change-tracked table. Throws
// Name_longer_than_128_characters_exception if that is no valid name.
std::string construct_table_view_name(std::string_view table);

// The editor of a database that has no user. Rows created under this name belong to everybody.
inline constexpr std::string_view anonymous_editor = "Vorl_Anonymous";

} // namespace Vorl_runtimecore::Geodatabase
