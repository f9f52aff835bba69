#pragma once

#include "sample_data/network/layout.h"

#include <map>

namespace Sample_data::Network {

// Index_options choose among forms of an index that all mean the same.
struct Index_options {
    int version = 3;              // 0, 2 or 3
    bool sparse_lookups = false;  // from features to elements; needs version 3
    bool restriction_bits = true; // the adjacency records repeat the stored restrictions
};

// The contents of an index's six files, by the endings of their names.
using Index_files = std::map<std::string, std::string>;

// The index's sources are those of the streets, then the junctions, then the turns.
Index_files encode_index(const Layout& layout, const Index_options& options);

} // namespace Sample_data::Network
