#pragma once

// An example:
//
//     #include "core/geometry/operators/operator_buffer.h"
//     const auto reference = Spatial_reference::create(2056);
//     const std::shared_ptr<Geometry> tree = std::make_shared<Point>(2600000, 1200000);
//     const std::shared_ptr<Geometry> crown =
//         Operator_buffer::local()->execute(tree, reference, 5, nullptr); // 5 metres around it

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/geometry_accelerators.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"

#include <memory>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Map_geometry;
class Operator_factory;

// One operation of the geometry engine. A single instance serves all threads, so it keeps no state.
//
// What operators have in common:
// - The cursor form of `execute` returns at once, and its cursor works as it is read.
// - A result may be the input object itself: clone it before changing it.
// - A progress tracker may be null. Its callback stops the operation by throwing.
class Operator {
public:
    enum class Operator_type : std::int32_t {
        relate = 1,
        equals = 2,
        disjoint = 3,
        intersects = 4,
        touches = 5,
        crosses = 6,
        within = 7,
        contains = 8,
        overlaps = 9,

        append_cursors = 1000,

        intersection = 10000,
        union_ = 10001,
        difference = 10002,
        symmetric_difference = 10003,
        clip = 10004,
        cut = 10005,
        reshape = 10006,
        extend = 10007,
        auto_complete = 10008,

        distance = 10100,
        buffer = 10101,
        convex_hull = 10102,
        simplify = 10103,
        simplify_OGC = 10104,
        offset = 10108,
        boundary = 10109,
        geodesic_buffer = 10110,

        densify_by_length = 10201,
        densify = 10202,
        label_point = 10203,
        generalize = 10204,

        project = 10300,
        geodetic_densify_by_length = 10310,
        geodetic_length = 10311,
        geodetic_area = 10312,
        shape_preserving_area = 10314,
        shape_preserving_length = 10315,
        geodetic_distance = 10316,
        shape_preserving_densify = 10317,

        import_from_vorl_shape = 10400,
        export_to_vorl_shape = 10401,
        import_from_WKB = 10402,
        export_to_WKB = 10403,
        import_from_JSON = 10404,
        export_to_JSON = 10405,
        import_from_WKT = 10406,
        export_to_WKT = 10407,
        import_from_zq_shape = 10408,
        export_to_zq_shape = 10409,
        import_from_GeoJSON = 10410,
        export_to_GeoJSON = 10411,

        proximity_2D = 10500,
        sub_curve = 10600,
        multi_part_to_single_part = 10700,
    };

    explicit Operator(Operator_factory* factory);
    Operator(const Operator&) = delete;
    Operator& operator=(const Operator&) = delete;
    virtual ~Operator() = default;

    virtual Operator_type get_operator_type() const = 0;

    // Prepares a geometry that this operator will be given many times; false if nothing was built.
    virtual bool accelerate_geometry(Geometry&, const std::shared_ptr<Spatial_reference>&,
                                     Geometry_acceleration_degree) const {
        return false;
    }
    virtual bool can_accelerate_geometry(const Geometry&) const { return false; }
    static void deaccelerate_geometry(Geometry& geometry);

    // The factory that made this operator. Throws std::bad_weak_ptr once that is gone.
    std::shared_ptr<Operator_factory> get_engine() const {
        return std::shared_ptr<Operator_factory>(factory_);
    }

private:
    std::weak_ptr<Operator_factory> factory_;
};

using Operator_type = Operator::Operator_type;

// Hands out operators by type. Owned by a shared pointer before it makes any.
class Operator_factory : public std::enable_shared_from_this<Operator_factory> {
public:
    virtual bool is_operator_supported(Operator_type type) const = 0;

    // Throws the invalid-argument error for a type that is not supported.
    virtual std::shared_ptr<Operator> get_operator(Operator_type type) = 0;

protected:
    ~Operator_factory() = default;
};

// The factory of the operators that work in this process.
class Operator_factory_local : public Operator_factory {
public:
    // Made on first use, by any thread.
    static const std::shared_ptr<Operator_factory_local>& get_instance();

    // For debugging: geometries to and from files in the formats of the exchange operators, whose
    // errors pass through. A null path or text throws the invalid-argument error, a file that
    // cannot be read or written the IO error. The reference may be null.
    static void SaveJSONToTextFileDbg(const char* path, const Geometry& geometry,
                                      const Spatial_reference* reference);
    static std::string SaveGeometryToJSONStringDbg(const Geometry& geometry,
                                                   const Spatial_reference* reference);
    static std::string SaveGeometryToJSONStringDbg(const Map_geometry& geometry);
    static std::shared_ptr<Map_geometry> LoadGeometryFromJSONFileDbg(const char* path);
    static std::shared_ptr<Map_geometry> LoadGeometryFromJSONStringDbg(const char* text);
    static void SaveToWKTFileDbg(const char* path, const Geometry& geometry);
    static std::shared_ptr<Geometry> LoadGeometryFromWKTFileDbg(const char* path);
    static void SaveShapeToBinaryFileDbg(const char* path, const Geometry& geometry);
    static std::shared_ptr<Geometry> LoadShapeFromBinaryFileDbg(const char* path);

    // Polygons or polylines from drawing commands, one a line, up to the first empty line:
    //
    //     m x y    starts a path           b x y    a Bézier's control points and end, in turn
    //     l x y    a line                  a x y r1 r2 cx cy rotation clockwise    an elliptic arc
    //     h        closes the path         *        the next line begins a new geometry
    //
    // A missing number is that of the line before. Any other command, and drawing without a path,
    // throws the IO error.
    static std::vector<std::shared_ptr<Geometry>> LoadGeometryFromBGLFileDbg(const char* path,
                                                                             bool as_polygons);

protected:
    ~Operator_factory_local() = default;
};

// The base of an operator's interface class, to which it gives its type and the ways to obtain it.
// A new operator is
//
//     class Operator_x : public Operator_interface<Operator_x, Operator_type::x> {
//     public:
//         using Operator_interface::Operator_interface;
//         virtual double execute(const Geometry&, Progress_tracker*) const = 0;
//     };
//     class Operator_x_local final : public Operator_x { ... using Operator_x::Operator_x; ... };
//
// and its line in operator_factory_local.cpp.
template <class Interface, Operator_type Type, class Base = Operator>
class Operator_interface : public Base {
public:
    explicit Operator_interface(Operator_factory* factory) : Base(factory) {}

    static std::shared_ptr<Interface> local() {
        return from_engine(*Operator_factory_local::get_instance());
    }
    static std::shared_ptr<Interface> from_engine(Operator_factory& factory) {
        return std::static_pointer_cast<Interface>(factory.get_operator(Type));
    }

    Operator_type get_operator_type() const final { return Type; }
};

} // namespace Vorl_runtimecore::Geometry
