#pragma once

// An example:
//
//     #include "core/geometry/model/polygon.h"
//     Polygon square;
//     square.add_envelope(Envelope_2D{0, 0, 10, 10}, false);
//     const std::unique_ptr<Geometry> copy = square.clone();
//     const Envelope_2D box = copy->get_envelope_2D(); // 0 to 10
//     copy->add_attribute(Vertex_description::Semantics::Z); // 0 at each vertex
//     const bool is_area = Geometry::is_area(copy->get_geometry_type());

#include "core/geometry/model/envelope_2d.h"
#include "core/geometry/model/envelope_3d.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/model/vertex_description.h"

#include <atomic>
#include <memory>

namespace Vorl_runtimecore::Geometry {

class Envelope;
class Multi_vertex_geometry_impl;
struct Transformation_2D;
struct Transformation_3D;

// The modification counter of a geometry: any number of changes between two reads advance it by
// one. It belongs to the object, not to its value: a copy starts at 0, an assignment is a change.
class State_flag {
public:
    State_flag() = default;
    State_flag(const State_flag&) noexcept {}
    State_flag& operator=(const State_flag&) noexcept {
        touch();
        return *this;
    }

    void touch() noexcept {
        const std::uint32_t value = value_.load(std::memory_order_relaxed);
        if ((value & changed_) == 0)
            value_.store((value + 1) | changed_, std::memory_order_relaxed);
    }

    // Several threads may read at once.
    std::int32_t read() const noexcept {
        const std::uint32_t value = value_.load(std::memory_order_relaxed);
        if (value & changed_)
            value_.store(value & ~changed_, std::memory_order_relaxed);
        return static_cast<std::int32_t>(value & ~changed_);
    }

private:
    static constexpr std::uint32_t changed_ = 0x80000000;

    mutable std::atomic<std::uint32_t> value_ = 0;
};

// The root of all geometries: points, envelopes, segments, multipoints, polylines and polygons.
//
// Any number of threads may read a geometry while nobody changes it.
class Geometry {
public:
    // The properties that a type number is made of, above its kind in the low four bits.
    enum Type_bit : std::int32_t {
        point_bit = 0x200,
        linear_bit = 0x400,
        area_bit = 0x800,
        segment_bit = 0x1000,
        multi_vertex_bit = 0x2000,
        multi_path_bit = 0x4000,
    };

    enum Geometry_type : std::int32_t {
        GEOMETRY_UNKNOWN = 0,
        GEOMETRY_POINT = 1 | point_bit,
        GEOMETRY_LINE = 2 | linear_bit | segment_bit,
        GEOMETRY_CUBIC_BEZIER = 3 | linear_bit | segment_bit,
        GEOMETRY_ELLIPTIC_ARC = 4 | linear_bit | segment_bit,
        GEOMETRY_ENVELOPE = 5 | linear_bit | area_bit,
        GEOMETRY_MULTI_POINT = 6 | point_bit | multi_vertex_bit,
        GEOMETRY_POLYLINE = 7 | linear_bit | multi_vertex_bit | multi_path_bit,
        GEOMETRY_POLYGON = 8 | linear_bit | area_bit | multi_vertex_bit | multi_path_bit,
    };

    static constexpr bool is_point(std::int32_t type) { return type & point_bit; }
    static constexpr bool is_linear(std::int32_t type) { return type & linear_bit; } // areas too
    static constexpr bool is_area(std::int32_t type) { return type & area_bit; }
    static constexpr bool is_segment(std::int32_t type) { return type & segment_bit; }
    static constexpr bool is_multi_vertex(std::int32_t type) { return type & multi_vertex_bit; }
    static constexpr bool is_multi_path(std::int32_t type) { return type & multi_path_bit; }

    static constexpr int get_dimension_from_type(Geometry_type type) {
        constexpr int dimension_of_kind[16] = {0, 0, 1, 1, 1, 2, 0, 1, 2, 2};
        return dimension_of_kind[type & 0xF];
    }

    // An empty geometry; without a description it has x and y only. Throws the invalid-argument
    // error for curves, which have only their constructors, and for unknown types.
    static std::unique_ptr<Geometry> create(Geometry_type type,
                                            const Vertex_description* description = nullptr);

    virtual ~Geometry() = default;

    virtual Geometry_type get_geometry_type() const = 0;

    // 0 for points, 1 for lines, 2 for areas.
    virtual int get_dimension() const { return get_dimension_from_type(get_geometry_type()); }

    virtual const Vertex_description* get_description() const = 0;

    // Attributes in both descriptions keep their values, new ones get their defaults.
    virtual void assign_vertex_description(const Vertex_description* description) = 0;

    // Gains the attributes of `description`.
    virtual void merge_vertex_description(const Vertex_description* description);

    virtual bool has_attribute(Semantics semantics) const;
    virtual void add_attribute(Semantics semantics);

    // Throws the invalid-argument error for the position.
    virtual void drop_attribute(Semantics semantics);
    virtual void drop_all_attributes();

    // The range of one component of an attribute over all vertices.
    virtual Envelope_1D query_interval(Semantics semantics, int ordinate) const = 0;

    // The exact bounds; an `Envelope` also gets the description and the attributes' ranges.
    virtual void query_envelope(Envelope& envelope) const = 0;
    virtual void query_envelope(Envelope_2D& box) const = 0;
    virtual void query_envelope(Envelope_3D& box) const = 0;

    // A box that holds the geometry and may be larger, where that is cheaper.
    virtual void query_loose_envelope(Envelope_2D& box) const { query_envelope(box); }
    virtual void query_loose_envelope(Envelope_3D& box) const { query_envelope(box); }

    Envelope_2D get_envelope_2D() const {
        Envelope_2D box;
        query_envelope(box);
        return box;
    }

    virtual bool is_empty() const = 0;

    // Keeps the description.
    virtual void set_empty() = 0;

    virtual void apply_transformation(const Transformation_2D& transformation) = 0;

    // Adds z when it is missing.
    virtual void apply_transformation(const Transformation_3D& transformation) = 0;

    // An empty geometry of the same class and description.
    virtual std::unique_ptr<Geometry> create_instance() const = 0;

    // Copies everything, the description included. Throws the invalid-argument error for a
    // destination of another type.
    virtual void copy_to(Geometry& destination) const = 0;
    virtual std::unique_ptr<Geometry> clone() const;

    // Throws the invalid-argument error for a geometry of another type.
    virtual void swap(Geometry& other) = 0;

    // Clockwise rings count positive.
    virtual double calculate_area_2D() const = 0;
    virtual double calculate_length_2D() const = 0;

    // Null for points and multipoints, which have none.
    virtual std::unique_ptr<Geometry> get_boundary() const = 0;

    // The same type, description and contents, vertex by vertex; NaN attributes are equal.
    virtual bool equals(const Geometry& other) const = 0;
    virtual bool equals(const Geometry& other, double tolerance) const = 0;

    // Equal for equal geometries.
    virtual std::int32_t get_hash_code() const = 0;

    // Bytes of the object and of what it owns.
    virtual std::int64_t estimate_memory_size() const = 0;

    // A number that differs from the one read before when the geometry has changed in between.
    virtual std::int32_t get_state_flag() const = 0;
    virtual void modify_state_flag() = 0;

    // The storage of a multipoint, polyline or polygon; null for the others.
    virtual Multi_vertex_geometry_impl* get_impl_() { return nullptr; }
    virtual const Multi_vertex_geometry_impl* get_impl_() const { return nullptr; }

protected:
    Geometry() = default;
    Geometry(const Geometry&) = default;
    Geometry& operator=(const Geometry&) = default;
};

using Geometry_type = Geometry::Geometry_type;

// A sequence of geometries, read once: what operators consume and produce. A cursor shares the
// ownership of the cursor it reads from.
class Geometry_cursor {
public:
    virtual ~Geometry_cursor() = default;

    // Null after the last geometry.
    virtual std::shared_ptr<Geometry> next() = 0;

    // The id of the geometry that `next` returned last; in a list, its index.
    virtual std::int64_t get_geometry_ID() const = 0;

    // Lets a cursor that accumulates its input do one step without handing out a geometry.
    virtual bool tock() { return true; }
};

} // namespace Vorl_runtimecore::Geometry
