#pragma once

#include <algorithm>
#include <stdexcept>
#include <string>
#include <vector>

namespace Sample_data::Locator {

// The field and the output that the writer adds for the records' shapes.
inline constexpr const char* c_shape_name = "Shape";

// Returns the place of the first item of a name. Throws std::invalid_argument if there is none.
template <class Named>
std::size_t index_of(const std::vector<Named>& items, const std::string& name, const char* kind) {
    const auto found = std::ranges::find(items, name, &Named::name);
    if (found == items.end())
        throw std::invalid_argument("The locator has no " + (kind + (" \"" + name)) + "\".");
    return std::size_t(found - items.begin());
}

} // namespace Sample_data::Locator
