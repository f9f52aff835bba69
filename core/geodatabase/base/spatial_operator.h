#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace Vorl_runtimecore::Geodatabase {

// How a row's geometry must stand to a search geometry: `within` finds the rows that lie within it.
// The first nine have the numbers of the geometry engine's operators.
enum class Spatial_operator : std::int32_t {
    relate = 1, // by a DE-9IM pattern
    equals = 2,
    disjoint = 3,
    intersects = 4,
    touches = 5,
    crosses = 6,
    within = 7,
    contains = 8,
    overlaps = 9,
    envelope_intersects = 10,
    index_intersects = 11, // the spatial index alone decides
};

// Whether every match touches the search geometry, so that a spatial index finds them all.
bool is_spatial_indexable(std::optional<Spatial_operator> op,
                          const std::optional<std::string>& relation);

// Whether a cell of a DE-9IM pattern accepts an intersection of any dimension.
constexpr bool is_relation_true(char cell) {
    return cell == '*' || cell == 'T' || cell == 't';
}

} // namespace Vorl_runtimecore::Geodatabase
