/*
 * Writes geometries, spatial references and transformations as JSON. The operator's methods set up
 * a string writer and pass it to the static cursor functions, which write one value each and call
 * one another for nested ones. Geometries go through REST_geometry_writer, which fixes once which
 * attributes and how many digits are written, so that the announced attributes and the vertices
 * agree. The id and text rules for references and for transformations are alike and share one
 * helper.
 */
#include "core/geometry/formats/operator_json.h"

#include "core/common/json_string_writer.h"
#include "core/geometry/formats/vertex_view.h"
#include "core/geometry/formats/written_coordinate.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/exchanged_text.h"
#include "core/geometry/references/projection_transformation.h"

namespace Vorl_runtimecore::Geometry {

using Common::JSON_writer;

namespace {

// Writes the members of one geometry into an open object.
class REST_geometry_writer {
public:
    // An attribute is written only if the geometry has it and the flags do not drop it.
    REST_geometry_writer(int flags, const Geometry& geometry, JSON_writer& writer)
        : has_z_(geometry.has_attribute(Semantics::Z) && !(flags & rest_drop_z)),
          has_m_(geometry.has_attribute(Semantics::M) && !(flags & rest_drop_m)),
          digits_(significant_digits(flags)), writer_(writer) {}

    void export_point_to_json(const Point& point) {
        // An empty point still gets all its members, with NaN handed on as their value, and its
        // coordinates are not asked for.
        const bool empty = point.is_empty();
        add_coordinate_("x", empty ? quiet_nan : point.get_x());
        add_coordinate_("y", empty ? quiet_nan : point.get_y());
        if (has_z_)
            add_coordinate_("z", empty ? quiet_nan : point.get_z());
        if (has_m_)
            add_coordinate_("m", empty ? quiet_nan : point.get_m());
    }

    void export_envelope_to_json(const Envelope& envelope) {
        // End 0 is the minimum and end 1 the maximum. The axis tells x from y in a position and is
        // 0 for z and m.
        const auto add_end = [&](std::string_view name, int end, Semantics semantics, int axis) {
            add_coordinate_(name, envelope.is_empty()
                                      ? quiet_nan
                                      : envelope.get_attribute_as_dbl_impl_(end, semantics, axis));
        };
        add_end("xmin", 0, Semantics::POSITION, 0);
        add_end("ymin", 0, Semantics::POSITION, 1);
        add_end("xmax", 1, Semantics::POSITION, 0);
        add_end("ymax", 1, Semantics::POSITION, 1);
        if (has_z_) {
            add_end("zmin", 0, Semantics::Z, 0);
            add_end("zmax", 1, Semantics::Z, 0);
        }
        if (has_m_) {
            add_end("mmin", 0, Semantics::M, 0);
            add_end("mmax", 1, Semantics::M, 0);
        }
    }

    void export_multi_point_to_json(const Multi_vertex_geometry_impl& points) {
        // The view is told what to leave out, hence the negations. They keep it in step with
        // add_vertex_, which reads z and m by the same two members.
        const Vertex_view vertices(points, !has_z_, !has_m_);
        start_vertices_("points");
        for (std::int64_t i = 0; i < points.get_point_count(); ++i)
            add_vertex_(vertices, i);
        writer_.end_array();
    }

    void export_multi_path_to_json(const Multi_path_impl& paths) {
        const Vertex_view vertices(paths, !has_z_, !has_m_);
        start_vertices_(paths.is_polygon() ? "rings" : "paths");
        // An empty geometry has its paths left unvisited and gives an empty array.
        for (std::int64_t path = 0; !paths.is_empty() && path < paths.get_path_count(); ++path) {
            const std::int64_t start = paths.get_path_start(path), end = paths.get_path_end(path);
            writer_.start_array();
            for (std::int64_t i = start; i < end; ++i)
                add_vertex_(vertices, i);
            // A closed path may be stored with or without its first vertex repeated at the end.
            // The text always shows the closure: A, B, C is written as A, B, C, A, and A, B, C, A
            // stays as it is.
            if (start < end && paths.is_closed_path(path) && !coincide_(vertices, start, end - 1))
                add_vertex_(vertices, start);
            writer_.end_array();
        }
        writer_.end_array();
    }

private:
    // Compares what is written, not only the position. A ring that returns to the same x and y
    // with another z therefore gets its first vertex once more. Dropped attributes do not count.
    static bool coincide_(const Vertex_view& vertices, std::int64_t a, std::int64_t b) {
        return vertices.xy[a] == vertices.xy[b] &&
               (!vertices.z || equal_values(vertices.z[a], vertices.z[b])) &&
               (!vertices.m || equal_values(vertices.m[a], vertices.m[b]));
    }

    void add_coordinate_(std::string_view name, double value) {
        writer_.add_field_name(name);
        write_coordinate(value, digits_, writer_);
    }

    void start_vertices_(std::string_view name) {
        // These members precede the vertices and settle what a third value means: with "hasM"
        // alone it is m, with both it is z.
        if (has_z_)
            writer_.add_pair("hasZ", true);
        if (has_m_)
            writer_.add_pair("hasM", true);
        writer_.add_field_name(name);
        writer_.start_array();
    }

    void add_vertex_(const Vertex_view& vertices, std::int64_t i) {
        OperatorExportToJSONCursor::write_point(has_z_, has_m_, vertices.xy[i].x, vertices.xy[i].y,
                                                has_z_ ? vertices.z[i] : 0,
                                                has_m_ ? vertices.m[i] : 0, digits_, writer_);
    }

    const bool has_z_;
    const bool has_m_;
    const int digits_;
    JSON_writer& writer_;
};

void write_REST_geometry(int flags, const Geometry& geometry, const Spatial_reference* reference,
                         JSON_writer& writer) {
    REST_geometry_writer members(flags, geometry, writer);
    switch (geometry.get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        return members.export_point_to_json(static_cast<const Point&>(geometry));
    case Geometry::GEOMETRY_ENVELOPE:
        return members.export_envelope_to_json(static_cast<const Envelope&>(geometry));
    case Geometry::GEOMETRY_MULTI_POINT:
        return members.export_multi_point_to_json(*geometry.get_impl_());
    case Geometry::GEOMETRY_POLYLINE:
    case Geometry::GEOMETRY_POLYGON: {
        // A null result means that the geometry itself can be written. Otherwise the local pointer
        // keeps the copy alive until the export has returned.
        const std::shared_ptr<Geometry> lines = copy_without_curves(geometry, reference);
        return members.export_multi_path_to_json(
            static_cast<const Multi_path_impl&>(*(lines ? *lines : geometry).get_impl_()));
    }
    default:
        throw_internal_error_exception();
    }
}

// The latest id is left out when it equals the old one. Ids 5 and 7 give both members, 5 and 5
// only the old one, and 0 and 7 only the latest.
void write_well_known_ids(std::string_view old_name, int old_id, std::string_view latest_name,
                          int latest_id, JSON_writer& writer) {
    if (old_id > 0)
        writer.add_pair(old_name, old_id);
    if (latest_id > 0 && latest_id != old_id)
        writer.add_pair(latest_name, latest_id);
}

template <class Object>
std::string to_json_document(int flags, const std::shared_ptr<Object>& object,
                             void (*write)(int, const Object&, JSON_writer&)) {
    // Null has no JSON form here and is refused before anything is written.
    if (!object)
        throw_invalid_argument_exception();
    Common::JSON_string_writer writer;
    write(flags, *object, writer);
    return writer.get_JSON_string();
}

} // namespace

// The values carry no names, so their order is fixed: x, y, then z, then m. Without z, m moves up
// to the third place.
void OperatorExportToJSONCursor::write_point(bool has_z, bool has_m, double x, double y, double z,
                                             double m, int digits, JSON_writer& writer) {
    writer.start_array();
    write_coordinate(x, digits, writer);
    write_coordinate(y, digits, writer);
    if (has_z)
        write_coordinate(z, digits, writer);
    if (has_m)
        write_coordinate(m, digits, writer);
    writer.end_array();
}

void OperatorExportToJSONCursor::export_to_JSON(int flags, const Geometry* geometry,
                                                const Spatial_reference* reference,
                                                JSON_writer& writer) {
    // With neither part nothing is written, not even an empty object. A reference alone gives an
    // object with just "spatialReference".
    if (!geometry && !reference)
        return;
    writer.start_object();
    // The geometry's members go straight into the object opened above, beside "spatialReference"
    // and not in an object of their own.
    if (geometry)
        write_REST_geometry(flags, *geometry, reference, writer);
    if (reference) {
        writer.add_field_name("spatialReference");
        export_spatial_reference_to_json(flags, *reference, writer);
    }
    writer.end_object();
}

void OperatorExportToJSONCursor::export_spatial_reference_to_json(
    int flags, const Spatial_reference& reference, JSON_writer& writer) {
    writer.start_object();
    write_well_known_ids("wkid", reference.get_old_ID(), "latestWkid", reference.get_latest_ID(),
                         writer);
    // The latest vertical id is written only together with an old one; by itself it is passed
    // over.
    if (reference.get_old_vertical_ID() > 0)
        write_well_known_ids("vcsWkid", reference.get_old_vertical_ID(), "latestVcsWkid",
                             reference.get_latest_vertical_ID(), writer);
    // Without an old id the text is what describes the system, so it is written whatever the flags
    // say. Otherwise the flag asks for it in addition to the ids.
    if (reference.get_old_ID() <= 0 || flags & rest_write_wkt)
        writer.add_pair("wkt", text_to_read_back(reference));
    writer.end_object();
}

void OperatorExportToJSONCursor::export_gt(int flags,
                                           const Geographic_transformation& transformation,
                                           JSON_writer& writer) {
    writer.start_object();
    write_well_known_ids("wkid", transformation.get_old_ID(), "latestWkid",
                         transformation.get_latest_ID(), writer);
    if (transformation.get_old_ID() <= 0 || flags & rest_write_wkt)
        writer.add_pair("wkt", transformation.get_text());
    // The ids and the text describe the transformation itself, so the direction needs this member:
    // an inverted one gives false.
    writer.add_pair("transformForward", !transformation.is_inverted());
    writer.end_object();
}

void OperatorExportToJSONCursor::export_composite_gt(
    int flags, const Composite_geographic_transformation& composite, JSON_writer& writer) {
    // An empty composite becomes null and not an empty array.
    if (composite.count() == 0)
        return writer.add_null();
    writer.start_array();
    // The steps keep the order they have in the composite.
    for (int i = 0; i < composite.count(); ++i)
        export_gt(flags, *composite.get_geog_tran(i), writer);
    writer.end_array();
}

void OperatorExportToJSONCursor::export_projection_transformation(
    int flags, const Projection_transformation& transformation, JSON_writer& writer) {
    writer.start_object();
    writer.add_field_name("srIn");
    export_spatial_reference_to_json(flags, *transformation.get_input_SR(), writer);
    writer.add_field_name("srOut");
    export_spatial_reference_to_json(flags, *transformation.get_output_SR(), writer);
    writer.add_field_name("geoTransformations");
    // An absent composite gives null, just as export_composite_gt does for an empty one.
    if (const auto& shift = transformation.get_geographic_transformations())
        export_composite_gt(flags, *shift, writer);
    else
        writer.add_null();
    writer.end_object();
}

std::string Operator_export_to_JSON::execute(int flags, const std::shared_ptr<Geometry>& geometry,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const {
    std::string text;
    // Forwards to the overload that fills a string, so both give the same text.
    execute(flags, geometry, reference, text, tracker);
    return text;
}

void Operator_export_to_JSON_local::execute(int flags, const std::shared_ptr<Geometry>& geometry,
                                            const std::shared_ptr<Spatial_reference>& reference,
                                            std::string& out, Progress_tracker*) const {
    if (!geometry && !reference)
        return out.clear();
    // The string is moved into the writer and filled again only at the end. If the export throws
    // in between, the caller cannot count on its former content.
    Common::JSON_string_writer writer(std::move(out));
    OperatorExportToJSONCursor::export_to_JSON(flags, geometry.get(), reference.get(), writer);
    writer.move_JSON_to_string(out);
}

std::string Operator_export_to_JSON_local::export_spatial_reference(
    int flags, const std::shared_ptr<Spatial_reference>& reference, Progress_tracker*) const {
    // Unlike execute, which gives an empty text when it gets nothing, this throws for a null
    // reference.
    return to_json_document(flags, reference,
                            OperatorExportToJSONCursor::export_spatial_reference_to_json);
}

std::string Operator_export_to_JSON_local::export_projection_transformation(
    int flags, const std::shared_ptr<Projection_transformation>& transformation,
    Progress_tracker*) const {
    return to_json_document(flags, transformation,
                            OperatorExportToJSONCursor::export_projection_transformation);
}

std::string Operator_export_to_JSON_local::export_composite_geographic_transformation(
    int flags, const std::shared_ptr<Composite_geographic_transformation>& composite,
    Progress_tracker*) const {
    // Only an existing but empty composite ends here; a null pointer goes on to to_json_document,
    // which throws.
    if (composite && composite->count() == 0)
        return "null"; // which the writer does not take for a document
    return to_json_document(flags, composite, OperatorExportToJSONCursor::export_composite_gt);
}

} // namespace Vorl_runtimecore::Geometry
