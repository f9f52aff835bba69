#include "core/geodatabase/base/spatial_operator.h"

#include <algorithm>
#include <array>

namespace Vorl_runtimecore::Geodatabase {

bool is_spatial_indexable(std::optional<Spatial_operator> op,
                          const std::optional<std::string>& relation) {
    if (op != Spatial_operator::relate)
        return op && op != Spatial_operator::disjoint;
    if (!relation || relation->size() < 5)
        return false;
    // The cells in which interiors and boundaries meet. A "*" there also lets distant rows pass.
    return std::ranges::any_of(std::array{0, 1, 3, 4}, [&](int cell) {
        return std::string_view("Tt012").find((*relation)[cell]) != std::string_view::npos;
    });
}

} // namespace Vorl_runtimecore::Geodatabase
