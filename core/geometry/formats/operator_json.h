#pragma once

// The JSON of the REST interface: geometries, spatial references and transformations.
//
//     {"hasZ":true,"rings":[[[0,0,5],[0,1,5],[1,1,5],[0,0,5]]],"spatialReference":{"wkid":4326}}

#include "core/common/json_iterator.h"
#include "core/common/json_writer.h"
#include "core/geometry/base/operator.h"
#include "core/geometry/formats/map_geometry.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {
class JSON_object;
class JSON_value;
} // namespace Vorl_runtimecore::Common

namespace Vorl_runtimecore::Geometry {

class Composite_geographic_transformation;
class Geographic_transformation;
class Projection_transformation;

// Export flags. Bits 13 to 15 hold how many digits fewer than 17 a coordinate gets.
enum REST_export_flags : int {
    rest_write_wkt = 0x1, // also for what has a well-known id
    rest_drop_z = 0x2,
    rest_drop_m = 0x4,
};

// Reads from a text, from a tree, or from the middle of a longer document: an iterator stands on
// the first token of the value and is left on its last.
//
// A `type` other than GEOMETRY_UNKNOWN hides the members of all other kinds of geometry. A spatial
// reference that cannot be made reads as null. Rings are taken as they come, not reoriented. Import
// flags have no effect. What is malformed throws the invalid-argument error or a JSON_exception.
class Operator_import_from_JSON
    : public Operator_interface<Operator_import_from_JSON, Operator_type::import_from_JSON> {
public:
    using Operator_interface::Operator_interface;

    // Null when the object has neither a geometry nor a spatial reference.
    virtual std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type,
                                                  Common::JSON_iterator& json,
                                                  Progress_tracker* tracker) const = 0;
    std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type, std::string_view text,
                                          Progress_tracker* tracker) const;
    std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type,
                                          const Common::JSON_object& object,
                                          Progress_tracker* tracker) const;

    // Skips the spatial reference. Null when the object has no geometry.
    virtual std::shared_ptr<Geometry> import_geometry(int flags, Geometry_type type,
                                                      Common::JSON_iterator& json,
                                                      Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> import_geometry(int flags, Geometry_type type,
                                              const Common::JSON_object& object,
                                              Progress_tracker* tracker) const;

    // Of an object like {"wkid":4326}. An unknown vertical system is left out.
    virtual std::shared_ptr<Spatial_reference>
    import_spatial_reference(Common::JSON_iterator& json, Progress_tracker* tracker) const = 0;
    std::shared_ptr<Spatial_reference> import_spatial_reference(const Common::JSON_object& object,
                                                                Progress_tracker* tracker) const;

    // Null without a usable "srIn" and "srOut". Chooses the datum shift itself unless there is a
    // "geoTransformations".
    virtual std::shared_ptr<Projection_transformation>
    import_projection_transformation(Common::JSON_iterator& json,
                                     Progress_tracker* tracker) const = 0;
    std::shared_ptr<Projection_transformation>
    import_projection_transformation(const Common::JSON_object& object,
                                     Progress_tracker* tracker) const;

    // Of an array of steps; null for null. An element that names nothing is left out, an unknown
    // step throws the invalid-argument error.
    virtual std::shared_ptr<Composite_geographic_transformation>
    import_composite_geographic_transformation(Common::JSON_iterator& json,
                                               Progress_tracker* tracker) const = 0;
    std::shared_ptr<Composite_geographic_transformation>
    import_composite_geographic_transformation(const Common::JSON_value& array,
                                               Progress_tracker* tracker) const;
};

class Operator_import_from_JSON_local final : public Operator_import_from_JSON {
public:
    using Operator_import_from_JSON::execute;
    using Operator_import_from_JSON::import_composite_geographic_transformation;
    using Operator_import_from_JSON::import_geometry;
    using Operator_import_from_JSON::import_projection_transformation;
    using Operator_import_from_JSON::import_spatial_reference;
    using Operator_import_from_JSON::Operator_import_from_JSON;

    std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type,
                                          Common::JSON_iterator& json,
                                          Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> import_geometry(int flags, Geometry_type type,
                                              Common::JSON_iterator& json,
                                              Progress_tracker* tracker) const override;
    std::shared_ptr<Spatial_reference>
    import_spatial_reference(Common::JSON_iterator& json, Progress_tracker* tracker) const override;
    std::shared_ptr<Projection_transformation>
    import_projection_transformation(Common::JSON_iterator& json,
                                     Progress_tracker* tracker) const override;
    std::shared_ptr<Composite_geographic_transformation>
    import_composite_geographic_transformation(Common::JSON_iterator& json,
                                               Progress_tracker* tracker) const override;
};

// The readers behind the operator. They rely on the iterator standing on the start of an object.
struct Operator_import_from_JSON_helper {
    static std::shared_ptr<Geometry> import_geometry_from_JSON(int flags,
                                                               Common::JSON_iterator& json);

    // Leaves an out-parameter alone when the object has nothing for it.
    static void import_map_geometry_from_JSON(Geometry_type type, int flags,
                                              Common::JSON_iterator& json,
                                              std::shared_ptr<Geometry>& geometry,
                                              std::shared_ptr<Spatial_reference>& reference,
                                              bool read_geometry, bool read_reference);

    // The current value as a coordinate: null and "NaN" are NaN.
    static double read_double(const Common::JSON_iterator& json);

    static std::shared_ptr<Spatial_reference>
    import_from_JSON_spatial_reference(Common::JSON_iterator& json);
    static std::shared_ptr<Projection_transformation>
    import_from_JSON_projection_transformation(Common::JSON_iterator& json);
    static std::shared_ptr<Geographic_transformation>
    import_from_JSON_geographic_transformation(Common::JSON_iterator& json);

    // This one stands on an array or on null.
    static std::shared_ptr<Composite_geographic_transformation>
    import_from_JSON_composite_geographic_transformation(Common::JSON_iterator& json);
};

// Writes points, envelopes, multipoints, polylines and polygons, their curves as lines within the
// reference's tolerance. Any other geometry throws the internal error. `flags` are
// `REST_export_flags`.
class Operator_export_to_JSON
    : public Operator_interface<Operator_export_to_JSON, Operator_type::export_to_JSON> {
public:
    using Operator_interface::Operator_interface;

    // Replaces `out`, reusing its storage. Geometry and reference may be null; with neither the
    // text is empty.
    virtual void execute(int flags, const std::shared_ptr<Geometry>& geometry,
                         const std::shared_ptr<Spatial_reference>& reference, std::string& out,
                         Progress_tracker* tracker) const = 0;
    std::string execute(int flags, const std::shared_ptr<Geometry>& geometry,
                        const std::shared_ptr<Spatial_reference>& reference,
                        Progress_tracker* tracker) const;

    // These throw the invalid-argument error for null.
    virtual std::string
    export_spatial_reference(int flags, const std::shared_ptr<Spatial_reference>& reference,
                             Progress_tracker* tracker) const = 0;
    virtual std::string export_projection_transformation(
        int flags, const std::shared_ptr<Projection_transformation>& transformation,
        Progress_tracker* tracker) const = 0;

    // "null" without any step.
    virtual std::string export_composite_geographic_transformation(
        int flags, const std::shared_ptr<Composite_geographic_transformation>& composite,
        Progress_tracker* tracker) const = 0;
};

class Operator_export_to_JSON_local final : public Operator_export_to_JSON {
public:
    using Operator_export_to_JSON::execute;
    using Operator_export_to_JSON::Operator_export_to_JSON;

    void execute(int flags, const std::shared_ptr<Geometry>& geometry,
                 const std::shared_ptr<Spatial_reference>& reference, std::string& out,
                 Progress_tracker* tracker) const override;
    std::string export_spatial_reference(int flags,
                                         const std::shared_ptr<Spatial_reference>& reference,
                                         Progress_tracker* tracker) const override;
    std::string export_projection_transformation(
        int flags, const std::shared_ptr<Projection_transformation>& transformation,
        Progress_tracker* tracker) const override;
    std::string export_composite_geographic_transformation(
        int flags, const std::shared_ptr<Composite_geographic_transformation>& composite,
        Progress_tracker* tracker) const override;
};

// The writers behind the operator. Each adds one whole value to a document, which may be longer.
struct OperatorExportToJSONCursor {
    // Writes nothing when both are null.
    static void export_to_JSON(int flags, const Geometry* geometry,
                               const Spatial_reference* reference, Common::JSON_writer& writer);

    static void export_spatial_reference_to_json(int flags, const Spatial_reference& reference,
                                                 Common::JSON_writer& writer);
    static void export_projection_transformation(int flags,
                                                 const Projection_transformation& transformation,
                                                 Common::JSON_writer& writer);
    static void export_composite_gt(int flags, const Composite_geographic_transformation& composite,
                                    Common::JSON_writer& writer);
    static void export_gt(int flags, const Geographic_transformation& transformation,
                          Common::JSON_writer& writer);

    // One vertex, as an array.
    static void write_point(bool has_z, bool has_m, double x, double y, double z, double m,
                            int digits, Common::JSON_writer& writer);
};

} // namespace Vorl_runtimecore::Geometry
