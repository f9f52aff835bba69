/*
 * Builds, at compile time, one description for each set of attributes that includes position, and
 * answers lookups with pointers into that table, so equal sets yield equal pointers. The
 * constructor turns a mask into index, offset and default tables; a lookup drops the position bit
 * to find the entry; map_attributes relates two entries by attribute index.
 */
#include "core/geometry/model/vertex_description.h"

#include "core/geometry/model/geometry_exception.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {

constexpr Vertex_description::Vertex_description(int mask) : mask_(mask) {
    for (int number = 0; number < max_attribute_count; ++number) {
        const auto semantics = static_cast<Semantics>(number);
        attribute_index_[number] = -1;
        if ((mask & mask_of(semantics)) == 0)
            continue;
        attribute_index_[number] = attribute_count_;
        semantics_[attribute_count_] = semantics;
        // The offset is taken before the components are counted. Mask 5, position and M, gives
        // offsets 0 and 2 and defaults 0, 0, NaN.
        offsets_[attribute_count_++] = total_component_count_;
        for (int i = 0; i < get_component_count(semantics); ++i)
            defaults_[total_component_count_++] = get_default_value(semantics);
    }
}

// Built by the compiler, so it needs no lock and outlives every static geometry.
constinit const std::array<Vertex_description, Vertex_description_designer::count_>
    Vertex_description_designer::all_ = []<int... Index>(std::integer_sequence<int, Index...>) {
    return std::array<Vertex_description, count_>{Vertex_description(Index << 1 | 1)...};
}
(std::make_integer_sequence<int, count_>());

const Vertex_description* Vertex_description_designer::get_vertex_description(int mask) {
    if (mask < 0 || (mask & 1) == 0 || (mask >> 1) >= count_)
        throw_invalid_argument_exception(
            "vertex attributes must be known and include the position");
    // Mask 3 is entry 1.
    return &all_[mask >> 1];
}

std::array<int, Vertex_description::max_attribute_count>
Vertex_description_designer::map_attributes(const Vertex_description* source,
                                            const Vertex_description* destination) {
    std::array<int, Vertex_description::max_attribute_count> mapping;
    mapping.fill(-1);
    // Slots beyond the source's attribute count keep their -1.
    for (int i = 0; i < source->get_attribute_count(); ++i)
        mapping[i] = destination->get_attribute_index(source->get_semantics(i));
    return mapping;
}

} // namespace Vorl_runtimecore::Geometry
