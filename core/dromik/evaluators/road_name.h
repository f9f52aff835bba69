#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// A Road_name is one name of a road, in the parts that the network keeps. A part is missing where
// no source has a field for it.
struct Road_name {
    enum Component_type {
        prefix,
        prefix_type,
        street_name,
        suffix,
        suffix_type,
        highway_direction,
        language,
        full_name,
        component_count,
    };

    // Empty for a missing part.
    const std::string& get_component(Component_type type) const;
    bool is_empty() const;

    // From 0 for equal names to 3 for those of different roads. Up to 1 they differ in no more
    // than a compass direction or the language.
    int compare(const Road_name& other) const;

    std::array<std::optional<std::string>, component_count> components{};
};

// The names of one edge, the primary one first.
using Road_names = std::vector<Road_name>;

// Reorders the names of a leg's records so that a road keeps one primary name for as long as it has
// it at all. A ramp often bears only the number of a street at its end, which still keeps its name:
// the ramp takes that.
void sort_road_names(std::vector<Road_names>& records, const std::vector<bool>& are_ramps);

} // namespace Vorl_runtimecore::Dromik
