/*
 * Sorts the list and removes repeated names only when the names are not strictly ascending
 * already, then hands the whole sequence to the map.
 */
#include "core/values/attribute_map.h"

#include <algorithm>

namespace Vorl_runtimecore::Values {

Attribute_map to_attribute_map(Attribute_list attributes) {
    const auto name = &Attribute_list::value_type::first;
    if (std::ranges::adjacent_find(attributes, std::greater_equal(), name) != attributes.end()) {
        // `unique` keeps the first of equals, so reversing makes that the last given: b=1, a=2,
        // b=3 becomes a=2, b=3.
        std::ranges::reverse(attributes);
        std::ranges::stable_sort(attributes, {}, name);
        const auto repeated = std::ranges::unique(attributes, {}, name);
        attributes.erase(repeated.begin(), repeated.end());
    }
    Attribute_map map;
    // The map takes the order on trust; unsorted names would break its binary search.
    map.adopt_sequence(boost::container::ordered_unique_range, std::move(attributes));
    return map;
}

} // namespace Vorl_runtimecore::Values
