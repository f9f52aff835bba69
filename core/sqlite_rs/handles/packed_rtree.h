#pragma once

#include "core/sqlite_rs/handles/insert_run.h"

#include <span>

namespace Vorl_runtimecore::Sqlite_rs {

// Adds the entries to the R-tree of that bare name in the main database; a row's last entry counts.
// Few are inserted one by one. Beside many, the tree is built anew: its nodes are written directly,
// packed by place, which takes a fraction of the time and makes a smaller tree that is faster to
// search.
void add_to_rtree(Connection& connection, const std::string& index,
                  std::span<const Insert_run::Index_entry> entries);

} // namespace Vorl_runtimecore::Sqlite_rs
