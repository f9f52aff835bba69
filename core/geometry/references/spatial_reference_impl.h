#pragma once

#include "core/geometry/references/coordinate_system_value.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

class Attribute_stream_base;

// A spatial reference as the geometry library itself sees it.
class Spatial_reference_impl final : public Spatial_reference,
                                     public std::enable_shared_from_this<Spatial_reference_impl> {
public:
    using Descriptor = Spatial_reference_precision_descriptor;

    // What a spatial reference consists of. A local one has no values.
    struct Definition {
        std::shared_ptr<PE_coord_sys_value> horizontal{};
        std::shared_ptr<PE_vertical_coord_sys_value> vertical{};
        std::shared_ptr<Unit> unit{};
        Descriptor descriptor{};
        int ID = 0;
        int vertical_ID = 0;
    };

    // Every spatial reference is one of these.
    static const Spatial_reference_impl& of(const Spatial_reference& reference) {
        return static_cast<const Spatial_reference_impl&>(reference);
    }

    // The objects stay with the caller; `vertical` may be null. Without the cache, which suits a
    // system made for one calculation, the result equals no other spatial reference.
    static std::shared_ptr<Spatial_reference_impl> create_impl(const PE::PeCoordsys* horizontal,
                                                               const PE::PeVertcs* vertical,
                                                               Descriptor::Precision precision,
                                                               bool use_cache);

    explicit Spatial_reference_impl(Definition definition);

    const Definition& get_definition() const { return definition_; }
    std::shared_ptr<Spatial_reference> share() const {
        return std::const_pointer_cast<Spatial_reference_impl>(shared_from_this());
    }

    // Throws the invalid-call error for a local system.
    const PE_coord_sys_value& get_value() const {
        if (!definition_.horizontal)
            throw_invalid_call_exception();
        return *definition_.horizontal;
    }

    // `get_GCS` for as long as this one lives.
    const Spatial_reference_impl& get_GCS_impl() const;

    // Move points to and from `get_GCS`. Those that survive come first in `destination`, which may
    // be `source` and must be as long; their number is returned.
    std::size_t to_GCS(const Points& source, Points& destination) const;
    std::size_t from_GCS(const Points& source, Points& destination) const;

    // Metres or radians per unit.
    double get_horz_unit_factor() const { return definition_.unit->get_unit_to_base_factor(); }

    // Only before anybody else gets to see the object. Throws the invalid-argument error for a
    // negative value and for attributes other than position, z and m.
    void set_tolerance(Semantics semantics, double tolerance);

    void query_valid_coordinate_range(Envelope_2D& range) const {
        range = definition_.descriptor.get_xy_grid_range();
    }

    // Round x and y, z and m to their grids, if there are any. `count` is in vertices. Envelopes
    // and lone segments stay as they are.
    void snap_coordinates(Point_2D* points, std::int64_t count) const;
    void snap_attributes(Semantics semantics, Attribute_stream_base& stream,
                         std::int64_t count) const;
    void snap_geometry(Geometry& geometry) const;

    bool requires_re_simplify(const std::shared_ptr<Spatial_reference>& other) const {
        return other.get() != this;
    }

    Type get_coordinate_system_type() const override { return type_; }
    int get_ID() const override { return definition_.ID; }
    int get_latest_ID() const override;
    int get_old_ID() const override;
    int get_vertical_ID() const override { return definition_.vertical_ID; }
    int get_latest_vertical_ID() const override;
    int get_old_vertical_ID() const override;
    bool has_vertical_coordinate_system() const override { return bool(definition_.vertical); }
    std::string get_text_extended(int verbosity) const override;
    const std::shared_ptr<Unit>& get_unit() const override { return definition_.unit; }
    const std::shared_ptr<Unit>& get_vertical_unit() const override { return vertical_unit_; }
    double get_tolerance(Semantics semantics) const override {
        return semantics == Semantics::POSITION ? xy_tolerance_
                                                : definition_.descriptor.get_tolerance(semantics);
    }
    const Descriptor& get_precision_descriptor() const override { return definition_.descriptor; }
    bool equals(const Spatial_reference& other) const override;
    bool equal_horizontal(const Spatial_reference& other) const override {
        return definition_.horizontal == of(other).definition_.horizontal;
    }
    bool equal_vertical(const Spatial_reference& other) const override {
        return definition_.vertical == of(other).definition_.vertical;
    }
    std::int64_t get_hash_code() const override;
    std::shared_ptr<Spatial_reference> get_GCS() const override { return get_GCS_impl().share(); }
    void query_spheroid_data(Spheroid_data& data) const override;
    bool is_pannable() const override { return type_ != local && get_value().is_pannable(); }
    Envelope_2D get_pannable_extent() const override;
    Envelope_2D get_full_world_extent() const override;
    pe_object_t* get_pe_coordsys_copy() const override;
    pe_object_t* get_pe_vertcs_copy() const override;

private:
    Definition definition_;
    Type type_;
    double xy_tolerance_;
    std::shared_ptr<Unit> vertical_unit_;
    Lazy_value<std::shared_ptr<Spatial_reference_impl>> GCS_; // of a projected system
};

} // namespace Vorl_runtimecore::Geometry
