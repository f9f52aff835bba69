/*
 * Turns the XML of a query geometry into a geometry with x and y, and keeps the XML beside it. The
 * element's type attribute selects the reading function, and each of these leaves the reader where
 * a spatial reference may follow. Writing and comparing use the kept XML, while get_geometry uses
 * the parsed shape and projects it on request.
 */
#include "core/geodatabase/definitions/query_geometry.h"

#include "core/common/ascii.h"
#include "core/geodatabase/xml/xml_vocabulary.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// X has to be read before Y, as the elements stand in that order. `next` tells whether the reader
// moves on after Y; a point in an array passes false, because its caller then leaves the point.
Geometry::Point_2D read_xy(Xml_reader& reader, bool next) {
    const double x = reader.read_double("X");
    return {x, reader.read_double("Y", next)};
}

std::vector<Geometry::Point_2D> read_point_array(Xml_reader& reader) {
    std::vector<Geometry::Point_2D> points;
    reader.move_to_nonempty_inner("PointArray");
    for (; reader.is_element_name_equals("Point"); reader.move_next()) {
        require_xml(reader.move_to_inner());
        points.push_back(read_xy(reader, false));
        reader.move_out_of_inner();
    }
    reader.move_out_of_inner();
    return points;
}

// The values are dropped, since only x and y are kept.
void skip_flags_and_extent(Xml_reader& reader) {
    for (const char* name : {"HasID", "HasZ", "HasM", "Extent"})
        reader.skip_element(name);
}

std::shared_ptr<Geometry::Geometry> read_geometry_multipoint(Xml_reader& reader) {
    skip_flags_and_extent(reader);
    auto multi_point = std::make_shared<Geometry::Multi_point>();
    for (const Geometry::Point_2D point : read_point_array(reader))
        multi_point->add(point);
    // The reader is still on the point array here; read_geometry promises to leave it on what
    // follows.
    reader.move_next();
    return multi_point;
}

// `part` names both the container and its children: "Ring" stands for a "RingArray" of "Ring"
// elements, each with its own point array.
template <class Shape>
std::shared_ptr<Geometry::Geometry> read_geometry_paths(Xml_reader& reader,
                                                        const std::string& part) {
    skip_flags_and_extent(reader);
    auto shape = std::make_shared<Shape>();
    require_xml(reader.is_element_name_equals(part + "Array"));
    reader.for_each_child(part, [&] {
        require_xml(reader.move_to_inner());
        // A ring A, B, C, A is stored as A, B, C, whereas a polyline keeps its last point, which
        // ends a real segment. The size check keeps a ring of one point from losing it, as its
        // front and back are the same.
        std::vector<Geometry::Point_2D> points = read_point_array(reader);
        // A ring closes by itself.
        if (std::is_same_v<Shape, Geometry::Polygon> && points.size() > 1 &&
            points.front() == points.back())
            points.pop_back();
        if (!points.empty())
            shape->add_path(points);
        reader.move_out_of_inner();
    });
    reader.move_next();
    return shape;
}

// The first three sides go into locals because C++ does not fix the order in which arguments are
// evaluated, and the reader must meet the elements in sequence.
std::shared_ptr<Geometry::Geometry> read_geometry_envelope(Xml_reader& reader) {
    const double xmin = reader.read_double("XMin");
    const double ymin = reader.read_double("YMin");
    const double xmax = reader.read_double("XMax");
    return std::make_shared<Geometry::Envelope>(xmin, ymin, xmax, reader.read_double("YMax"));
}

// From the first child of the geometry's element to where its spatial reference would stand.
std::shared_ptr<Geometry::Geometry> read_geometry(Xml_reader& reader, std::string_view type) {
    if (type == "typens:PointN")
        return std::make_shared<Geometry::Point>(read_xy(reader, true));
    if (type == "typens:MultipointN")
        return read_geometry_multipoint(reader);
    if (type == "typens:PolylineN")
        return read_geometry_paths<Geometry::Polyline>(reader, "Path");
    if (type == "typens:PolygonN")
        return read_geometry_paths<Geometry::Polygon>(reader, "Ring");
    require_xml(type == "typens:EnvelopeN");
    return read_geometry_envelope(reader);
}

} // namespace

void Query_geometry::read(Xml_reader& reader) {
    if (!reader.is_element_name_equals("QueryGeometry"))
        return;
    *this = {};
    // Taken while the reader is still on the whole element, before it steps inside. An element
    // without a type or children thus keeps its XML but has no geometry.
    xml_ = reader.get_current_xml();
    const std::string type = reader.get_attribute_value(Xml_types::XSITYPE);
    if (!type.empty() && reader.move_to_inner()) {
        geometry_ = read_geometry(reader, type);
        type_ = type;
        if (reader.is_element_name_equals("SpatialReference")) {
            spatial_ref_ = Spatial_ref::init();
            spatial_ref_->read_spatial_ref_(reader);
        }
        reader.move_out_of_inner();
    }
    reader.pass_over();
}

void Query_geometry::write(Xml_writer& writer) const {
    if (xml_.empty())
        writer.add_empty_element("QueryGeometry");
    else
        writer.add_raw_element("QueryGeometry", xml_, type_);
}

std::shared_ptr<Geometry::Spatial_reference> Query_geometry::get_spatial_ref() const {
    return spatial_ref_ ? spatial_ref_->get_spatial_ref() : nullptr;
}

std::shared_ptr<Geometry::Geometry>
Query_geometry::get_geometry(const std::shared_ptr<Geometry::Spatial_reference>& reference) const {
    // Without a requested reference, or without one in the XML, `own` is null and the stored
    // geometry itself is returned, not a copy. If `own` is set there is a geometry to project,
    // because read fills in the geometry first.
    const auto own = reference ? get_spatial_ref() : nullptr;
    if (!own || own->equals(*reference))
        return geometry_;
    return Geometry::Operator_project::local()->execute(
        geometry_, Geometry::Projection_transformation::create(own, reference), nullptr);
}

// The same shape written with other spacing or number formats counts as different.
bool Query_geometry::operator==(const Query_geometry& other) const {
    return Common::Ascii::equals_ignoring_case(xml_, other.xml_);
}

} // namespace Vorl_runtimecore::Geodatabase
