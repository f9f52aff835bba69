#pragma once

#include "sample_data/network/bytes.h"
#include "sample_data/network/layout.h"

namespace Sample_data::Network {

// Records are byte strings of differing lengths, with an int32 offset for each element.
struct Records {
    Bytes data;
    Bytes offsets;
    std::size_t longest = 0;
    std::size_t major_bytes = 0; // the start of the data that serves all levels but the lowest
};

// Restriction_lists name the attributes whose values the adjacency records carry as bits.
struct Restriction_lists {
    std::vector<int> junctions;
    std::vector<int> edges;
    std::vector<int> turns;
};

struct Adjacencies : Records {
    std::size_t largest_valence = 0;
};

// The edge ends and the turns of each junction.
Adjacencies encode_adjacencies(const Layout& layout, const Restriction_lists& restrictions);

// The chain of each street, which begins with the street's number in `handles`.
Records encode_chains(const Layout& layout, const std::vector<std::int32_t>& handles);

} // namespace Sample_data::Network
