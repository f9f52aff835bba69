/*
 * Converts between the JSON shapes that the service stores and the core's geometry objects,
 * changing the spatial reference on the way. Both directions go through projected() and drop empty
 * geometries, so a caller sees either a shape with coordinates or nothing.
 */
#include "testing/feature_service/shapes.h"

#include "core/geodatabase/sql/geometry_codec.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/references/spatial_reference.h"
#include "testing/feature_service/datasets.h"

namespace Testing::Service {
namespace {

namespace Geometry = Vorl_runtimecore::Geometry;

Shape projected(const Shape& shape, int fromWkid, int toWkid) {
    // Equal references hand back the very same object, not a copy.
    if (fromWkid == toWkid)
        return shape;
    return Vorl_runtimecore::Geodatabase::Projector().project(
        shape, Geometry::Spatial_reference::create(fromWkid),
        Geometry::Spatial_reference::create(toWkid));
}

} // namespace

Shape shapeOf(const QVariant& json, int fromWkid, int toWkid) {
    QVariantMap members = json.toMap();
    // take() also removes the reference from the members, so JSON that holds only a spatial
    // reference counts as no shape below instead of failing as unreadable geometry.
    fromWkid = members.take("spatialReference").toMap().value("wkid", fromWkid).toInt();
    if (members.isEmpty())
        return nullptr;
    const auto read = Geometry::Operator_import_from_JSON::local()->execute(
        0, Geometry::Geometry::GEOMETRY_UNKNOWN, jsonText(members).toStdString(), nullptr);
    if (!read || !read->get_geometry())
        throw Failure(400, "This is no geometry: " + jsonText(members).left(100));
    return read->get_geometry()->is_empty() ? nullptr
                                            : projected(read->get_geometry(), fromWkid, toWkid);
}

QVariant jsonOf(const Shape& shape, int fromWkid, int toWkid) {
    if (!shape || shape->is_empty())
        return {};
    return parseJson(QString::fromStdString(Geometry::Operator_export_to_JSON::local()->execute(
        0, projected(shape, fromWkid, toWkid), nullptr, nullptr)));
}

} // namespace Testing::Service
