#pragma once

namespace Vorl_runtimecore::Geodatabase {

// Where the world repeats, the envelope of a search geometry is looked for in the index at three
// places: its own, and a turn of the world to either side of it.
struct Search_copy {
    const char* suffix; // of its parameters in the statement
    int turns;
};

inline constexpr Search_copy search_copies[] = {{"", 0}, {"_west", -1}, {"_east", 1}};

} // namespace Vorl_runtimecore::Geodatabase
