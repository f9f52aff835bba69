#pragma once

#include "core/geodatabase/tables/table.h"

// A file states the extent of each table, so that nobody has to read all shapes for it. New rows
// make it larger. An edit that takes rows away from its border has to find it anew.
namespace Vorl_runtimecore::Geodatabase {

// Of the shapes of the rows that meet the condition, which is empty or begins with " and ". Nothing
// if there are more than `most_rows`.
std::optional<Geometry::Envelope> find_extent(Table& table, const std::string& condition,
                                              std::int64_t most_rows);

// Whether the extent may be smaller without these rows.
bool reach_border(Table& table, const Geometry::Envelope& extent, const Table::Ids& ids);

// After such an edit. The extent of a large table only becomes unknown: many edits would take as
// many readings of all rows, and whoever asks for it next needs one.
void state_extent_anew(Table& table);

} // namespace Vorl_runtimecore::Geodatabase
