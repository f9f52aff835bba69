#pragma once

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {

// SQLite takes a name in double quotes for a text if no column has it: once another program has
// renamed a column, a statement would read its former name as the value of each row. Nothing is
// taken so in backquotes or brackets.
//
// Gives the first statement of the SQL with its names in those, as long as it was. It stays as it
// is if it creates or alters something, as that text is kept in the file. What is kept there may
// rely on such texts, as the views and triggers of other programs do, and so SQLite goes on knowing
// them.
std::string with_unmistakable_names(std::string_view sql);

} // namespace Vorl_runtimecore::Sqlite_rs
