#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {
class Connection;
}

namespace Vorl_runtimecore::Geodatabase {

enum class Date_column { none, time, day };

// What a name in a clause stands for.
struct Clause_column {
    std::string_view name; // as the table has it
    Date_column date = Date_column::none;
    bool is_number = false;
    bool may_hold_text = false; // though it is for numbers
    bool is_indexed = false;
};
using Column_finder = std::function<std::optional<Clause_column>(std::string_view name)>;

// Makes a where clause that people write mean what they expect, where SQLite's SQL does not:
//
// - Whatever is compared with a date column is a date: a text, CURRENT_DATE, CURRENT_TIMESTAMP, a
//   Julian day or, beyond those, milliseconds since 1970. Texts without an offset are in UTC. A
//   column of days compares with the day that the process's clock shows at that time. A text that
//   has no time, or midnight without an offset, names its day itself.
//   Days can be added to a date, and two dates be subtracted: `CURRENT_DATE - Seen >= 14`.
//   Where it names no other dates, CURRENT_DATE is the clock's day within functions, too.
//   Throws Invalid_date_exception for a text alone that is no date. One in a GeoPackage's column
//   counts as null, as it reads, but for an indexed column of days: the index would be of no use.
// - A text among the numbers of a GeoPackage, such as "3,5", is neither greater nor less than a
//   number, and nothing is calculated with it. SQLite finds it above all of them, and reckons
//   with 3.
// - LIKE, lower and upper know the letters of all scripts. SQLite's own stay as they are, since
//   indexes and triggers in files rely on them. What `lower` gives is the same with either small
//   sigma: some programs write "ς" at a word's end, and others "σ".
// - A name in double quotes that no column has is an error, as it is without them. SQLite takes it
//   for a text, so that a misspelt one can find every row. It stays a text where people write one:
//   behind a comparison with a column that may hold it, and in a date function.
//
// `column` finds the names as the clause has them, and `is_elsewhere` says whether a table of a
// subquery has such a column. Dates are stored as Julian days or, for `dates_as_text`, as a
// GeoPackage's texts.
std::string rewrite_clause(std::string_view clause, bool dates_as_text, const Column_finder& column,
                           const std::function<bool(std::string_view name)>& is_elsewhere);

// Whether a name in the clause may need that: one that is no column's, or not written like it.
bool has_unusual_names(std::string_view clause, const Column_finder& column);

// The functions and collations that such a clause needs, and the collation `people_order`. Among
// them, `gdb_if_date` and `gdb_if_number` give null for what is none, and so does `gdb_utc_text`,
// which makes a time with its offset of any that a GeoPackage's column has.
void register_query_functions(Sqlite_rs::Connection& connection);

// Orders texts as the user's language does. It is for queries alone: in a file, other programs
// could not read what it orders.
inline constexpr std::string_view people_order = "gdb_people";

} // namespace Vorl_runtimecore::Geodatabase
