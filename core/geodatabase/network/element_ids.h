#pragma once

#include "core/geodatabase/network/network_index.h"

// How the directed edges and the attributes of a view map to the edges and columns of an index.
namespace Vorl_runtimecore::Geodatabase::Network_ids {

constexpr bool is_along(std::int64_t directed_edge) {
    return directed_edge & 1;
}

// -1 gives 0, which stands for no edge there.
constexpr std::int32_t to_stored_edge(std::int64_t directed_edge) {
    return std::int32_t((directed_edge + 1) >> 1);
}

constexpr Memory_mapped_network_index::Network_index::Directed_edge
split_edge(std::int64_t directed_edge) {
    return {to_stored_edge(directed_edge), is_along(directed_edge)};
}

constexpr std::int64_t to_directed_edge(std::int32_t stored_edge, bool along) {
    return 2 * std::int64_t(stored_edge) - along;
}

constexpr std::int32_t to_stored_id(Element_type type, std::int64_t eid) {
    return type == Element_type::edge ? to_stored_edge(eid) : std::int32_t(eid);
}

// An attribute has two columns; the second serves only edges against their digitized direction.
constexpr std::int32_t get_attribute_slot(Element_type type, std::int64_t eid,
                                          std::int32_t attribute) {
    return 2 * attribute + (type == Element_type::edge && !is_along(eid));
}

// The columns behind those of the attributes. The first two are of junctions, the others of edges.
enum System_slot {
    x_slot,
    y_slot,
    from_azimuth_slot, // in 256ths of a circle
    to_azimuth_slot,
    partial_edge_slot, // whether it covers less than its whole feature
    hyperedge_slot,
    in_turn_slot,
    interior_slot,
};

} // namespace Vorl_runtimecore::Geodatabase::Network_ids
