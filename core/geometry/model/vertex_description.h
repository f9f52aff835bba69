#pragma once

#include "core/geometry/model/numbers.h"

#include <array>
#include <span>

namespace Vorl_runtimecore::Geometry {

// The attributes that each vertex of a geometry has; position is always the first.
//
// There is exactly one immutable description per set of attributes, and it lives as long as the
// process: pass plain pointers around, on any thread, and compare those.
class Vertex_description {
public:
    enum class Semantics { POSITION, Z, M, ID, NORMAL, TEXTURE_1D, TEXTURE_2D, TEXTURE_3D };

    // The element type of an attribute's stream.
    enum class Persistence { FLOAT, DOUBLE, INT32, INT64, INT8 };

    // What an attribute is inside a segment: the value of the nearer end, linear in the segment's
    // parameter, or a direction (which segments refuse to interpolate).
    enum class Interpolation { NONE, LINEAR, ANGULAR };

    static constexpr int max_attribute_count = 8;
    static constexpr int max_component_count = 14; // of all attributes together

    static constexpr int get_component_count(Semantics semantics) {
        switch (semantics) {
        case Semantics::POSITION:
        case Semantics::TEXTURE_2D:
            return 2;
        case Semantics::NORMAL:
        case Semantics::TEXTURE_3D:
            return 3;
        default:
            return 1;
        }
    }

    static constexpr Persistence get_persistence(Semantics semantics) {
        if (semantics == Semantics::ID)
            return Persistence::INT32;
        return semantics < Semantics::ID ? Persistence::DOUBLE : Persistence::FLOAT;
    }

    // Bytes of one element.
    static constexpr int get_persistence_size(Persistence persistence) {
        if (persistence == Persistence::INT8)
            return 1;
        return persistence == Persistence::FLOAT || persistence == Persistence::INT32 ? 4 : 8;
    }

    // Bytes of one vertex.
    static constexpr int get_persistence_size(Semantics semantics) {
        return get_component_count(semantics) * get_persistence_size(get_persistence(semantics));
    }

    static constexpr Interpolation get_interpolation(Semantics semantics) {
        if (semantics == Semantics::ID)
            return Interpolation::NONE;
        return semantics == Semantics::NORMAL ? Interpolation::ANGULAR : Interpolation::LINEAR;
    }

    static constexpr double get_default_value(Semantics semantics) {
        return semantics == Semantics::M ? quiet_nan : 0.0;
    }

    // Compares bits: -0.0 and other NaNs are no defaults.
    static constexpr bool is_default_value(Semantics semantics, double value) {
        return std::bit_cast<std::uint64_t>(value) ==
               std::bit_cast<std::uint64_t>(get_default_value(semantics));
    }

    static constexpr int mask_of(Semantics semantics) { return 1 << static_cast<int>(semantics); }

    Vertex_description(const Vertex_description&) = delete;
    Vertex_description& operator=(const Vertex_description&) = delete;

    // The `mask_of` every attribute present. Also serves as the description's hash.
    int get_semantics_mask() const { return mask_; }

    bool has_attribute(Semantics semantics) const { return mask_ & mask_of(semantics); }
    bool has_attributes_from(const Vertex_description* other) const {
        return (other->mask_ & ~mask_) == 0;
    }

    // Attributes are indexed in the order of their semantics; -1 for an absent one.
    int get_attribute_count() const { return attribute_count_; }
    int get_attribute_index(Semantics semantics) const {
        return attribute_index_[static_cast<int>(semantics)];
    }
    Semantics get_semantics(int index) const { return semantics_[index]; }

    // The attributes present, position first.
    std::span<const Semantics> get_attributes() const {
        return std::span(semantics_).first(attribute_count_);
    }

    // A flattened vertex is the components of all attributes in order, as doubles, from x and y on.
    int get_total_component_count() const { return total_component_count_; }
    int get_point_attribute_offset_(int index) const { return offsets_[index]; }
    std::span<const double> get_default_point_attributes_() const {
        return std::span(defaults_).first(total_component_count_);
    }

private:
    friend class Vertex_description_designer;

    constexpr explicit Vertex_description(int mask);

    int mask_;
    int attribute_count_ = 0;
    int total_component_count_ = 0;
    std::array<int, max_attribute_count> attribute_index_{};
    std::array<int, max_attribute_count> offsets_{};
    std::array<Semantics, max_attribute_count> semantics_{};
    std::array<double, max_component_count> defaults_{};
};

using Semantics = Vertex_description::Semantics;
using Persistence = Vertex_description::Persistence;
using Interpolation = Vertex_description::Interpolation;

// Where end 0 or 1 begins when the components beyond x and y of two vertices follow each other.
inline int get_end_point_offset(const Vertex_description* description, int end) {
    return end * (description->get_total_component_count() - 2);
}

// Hands out the descriptions. Whatever would yield one without position throws the invalid-argument
// error.
class Vertex_description_designer {
public:
    static const Vertex_description* get_vertex_description(int mask);
    static const Vertex_description* get_default_description_2D() { return &all_[0]; }
    static const Vertex_description* get_default_description_3D() { return &all_[1]; }

    static const Vertex_description* get_merged_vertex_description(const Vertex_description* a,
                                                                   const Vertex_description* b) {
        return get_vertex_description(a->mask_ | b->mask_);
    }
    static const Vertex_description*
    get_merged_vertex_description(const Vertex_description* description, Semantics semantics) {
        return get_vertex_description(description->mask_ | Vertex_description::mask_of(semantics));
    }
    static const Vertex_description*
    remove_semantics_from_vertex_description(const Vertex_description* description,
                                             Semantics semantics) {
        return get_vertex_description(description->mask_ & ~Vertex_description::mask_of(semantics));
    }

    // For each attribute index of `source`, the index of that attribute in `destination`, else -1.
    static std::array<int, Vertex_description::max_attribute_count>
    map_attributes(const Vertex_description* source, const Vertex_description* destination);

private:
    // Indexed by the mask without its position bit.
    static constexpr int count_ = 1 << (Vertex_description::max_attribute_count - 1);
    static const std::array<Vertex_description, count_> all_;
};

} // namespace Vorl_runtimecore::Geometry
