#pragma once

namespace Vorl_runtimecore::Sqlite_rs {
class Connection;
} // namespace Vorl_runtimecore::Sqlite_rs

namespace Vorl_runtimecore::Geodatabase {

// Registers `gdb_near_box(xmin, xmax, ymin, ymax, west, east, turns)`, which a column of an R-tree
// can MATCH. In a world that repeats from `west` to `east`, one walk through the index finds what
// meets the box, or its copies a turn of the world to either side if `turns` is 1. It also finds
// what is at the box's height and spans more than half the world: a path that jumps from one edge
// of the world to the other lies where its box does not reach.
void register_box_search(Sqlite_rs::Connection& connection);

} // namespace Vorl_runtimecore::Geodatabase
