/*
 * Projects geometries, compares their spatial references and converts them from and to JSON. A
 * projection prepares its input with ready_to_project, runs the core's operator and passes the
 * result through joined; an envelope may then be replaced by the narrowest extent of its densified
 * outline, which goes through project once more. Failures leave their text in one static message
 * that error reads and clearError empties. The Engine_frame functions are the shared steps before
 * and after a core operator.
 */
#include "runtime_qt/geometry/geometry_engine.h"

#include "core/geometry/formats/map_geometry.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/geometry/references/same_coordinates.h"
#include "runtime_qt/core/error_message.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <array>

namespace VorlRuntimeQt {

using Engine_frame::core_of;
using Engine_frame::fail;
using Engine_frame::reference_of;

namespace {

Error_message s_geometry_engine_error_msg;

// By GeometryType.
constexpr std::array<const char*, 7> geometry_type_names = {nullptr,
                                                            "vorlGeometryPoint",
                                                            "vorlGeometryLine",
                                                            "vorlGeometryEnvelope",
                                                            "vorlGeometryMultipoint",
                                                            "vorlGeometryPolyline",
                                                            "vorlGeometryPolygon"};

// The importer's result may be null, which becomes a null geometry; so does a core type without a
// public kind, through create.
Geometry from_map_geometry(const std::shared_ptr<Core_geometry::Map_geometry>& read) {
    if (!read)
        return {};
    return Geometry_impl::create(read->get_geometry(),
                                 SpatialReference(read->get_spatial_reference()));
}

// The members of a point or an envelope.
class Coordinate_members {
public:
    explicit Coordinate_members(const QString& json)
        : readable_(JSON_helper::load_JSON(members_, json)) {}

    // Null is how an empty geometry is written.
    double operator[](const char* name) const {
        // A missing member takes the default 0, while an invalid value, or any member of
        // unreadable JSON, gives NaN. So {"x": 5} reads as x = 5 and y = 0, but broken text yields
        // no coordinates at all.
        const QVariant value = members_.value(name, 0.0);
        return readable_ && value.isValid() ? value.toDouble() : NAN;
    }

    SpatialReference reference() const {
        return SpatialReference::fromVariantMap(members_.value("spatialReference").toMap());
    }

private:
    // Must be declared before readable_: members are initialized in this order, and the
    // initializer of readable_ already fills the map.
    QVariantMap members_;
    bool readable_;
};

} // namespace

void Engine_frame::record(const QString& message) {
    s_geometry_engine_error_msg.set_message(message);
}

// Joins both texts when a core exception carries a message: what() "A" with message "B" gives "A:
// B". Other exceptions give what() alone.
QString Engine_frame::describe(const std::exception& exception) {
    const auto* core = dynamic_cast<const Vorl_runtimecore::Common::Exception*>(&exception);
    const QString label = QString::fromUtf8(exception.what());
    return core && !core->message().empty() ? label + ": " + QString::fromStdString(core->message())
                                            : label;
}

// An empty list passes the first test, as no element is empty, and is then refused by
// checkSpatialReference.
bool Engine_frame::are_usable(const QList<Geometry>& geometries, const char* operation) {
    if (std::any_of(geometries.begin(), geometries.end(), std::mem_fn(&Geometry::isEmpty)))
        return fail<bool>(empty_geometries);
    return GeometryEngine::checkSpatialReference(geometries, operation);
}

// An envelope must not be cut at the edge of the world here, because project reads its result as
// an Envelope again and a polygon would read like a null one. Crossing envelopes are dealt with
// there, after the projection.
Geometry Engine_frame::ready_to_project(const Geometry& geometry) {
    const bool stays =
        geometry.type() == GeometryType::Envelope ||
        geometry.spatialReference().coordinateSystemType() != SpatialReferenceType::Projected;
    return stays ? Wrap_around_util::by_short_way(geometry)
                 : Wrap_around_util::within_world(geometry);
}

Geometry Engine_frame::in_one_piece(const Geometry& geometry) {
    if (geometry.isEmpty())
        return geometry;
    const Geometry_impl::Core whole =
        Core_geometry::Projection_utils::in_one_piece(core_of(geometry), reference_of(geometry));
    // Compares pointers, not coordinates: if the core handed back the same object, the geometry is
    // returned as it is and no new value is made.
    return whole == core_of(geometry) ? geometry : wrap(whole, geometry);
}

// A straight side of a box can become a curve in the target, whose extremes lie between the
// corners, so the border gets extra vertices before it is projected.
Geometry Engine_frame::projected_outline(const Geometry& geometry, const SpatialReference& target) {
    const Envelope extent = geometry.queryEnvelope();
    // Half the perimeter divided by 400 makes about 800 pieces around the box: 300 by 100 gives a
    // step of 1 on a border of 800.
    const double step = (extent.width() + extent.height()) / 400;
    // Written as a negation so that NaN is refused along with 0, which a box without extent gives.
    if (!(step > 0) || !std::isfinite(step))
        return {};
    const Geometry outline =
        Geometry_impl::create(Core_geometry::Operator_densify_by_length::local()->execute(
                                  core_of(Wrap_around_util::within_world(geometry)), step, nullptr),
                              geometry.spatialReference());
    // Calls back into project, which calls this function for envelopes. The recursion ends only
    // because the densified outline is no longer an envelope.
    const Geometry projected = GeometryEngine::project(outline, target);
    return projected.type() == GeometryType::Polygon
               ? GeometryEngine::simplify(projected) // halves of a cut box
               : projected;
}

// The parts are rejoined in the target's coordinates, hence its reference and not the input's. A
// null core skips the rejoining and becomes a null geometry.
Geometry Engine_frame::joined(const Geometry_impl::Core& projected,
                              const SpatialReference& reference) {
    return Geometry_impl::create(projected ? Core_geometry::Projection_utils::rejoin_at_date_line(
                                                 projected, reference.core())
                                           : projected,
                                 reference);
}

QString GeometryEngine::error(bool clear) {
    return s_geometry_engine_error_msg.message(clear);
}
void GeometryEngine::clearError() {
    s_geometry_engine_error_msg.clear_message();
}

// Everything is measured against the first geometry, which must have a reference. Later ones may
// lack it and then count as being in the first one's system. The operation's name is put before
// each error text.
bool GeometryEngine::checkSpatialReference(const QList<Geometry>& geometries,
                                           const QString& operation) {
    if (geometries.isEmpty())
        return fail<bool>(operation + ':' + Engine_frame::empty_geometries);
    const SpatialReference& first = geometries.first().spatialReference();
    if (first.isEmpty())
        return fail<bool>(operation + ':' + Engine_frame::no_spatial_reference);
    for (const Geometry& geometry : geometries) {
        const SpatialReference& reference = geometry.spatialReference();
        if (!reference.isEmpty() && !isSameSystem(first, reference))
            return fail<bool>(operation +
                              ":Input geometries contain a different spatial reference.");
    }
    return true;
}

bool GeometryEngine::isSameSystem(const SpatialReference& first, const SpatialReference& second) {
    const bool is_local = first.coordinateSystemType() == SpatialReferenceType::Local ||
                          second.coordinateSystemType() == SpatialReferenceType::Local;
    // Local systems match only if they are equal. Past this return neither is local, and both
    // cores are dereferenced without a test.
    if (is_local || first == second)
        return first == second;
    const auto& one = *first.core();
    const auto& other = *second.core();
    // Heights are compared only if both references name a vertical system; one that names none
    // matches any.
    const bool have_heights =
        one.has_vertical_coordinate_system() && other.has_vertical_coordinate_system();
    return Core_geometry::have_same_coordinates(one, other) &&
           (!have_heights || one.equal_vertical(other));
}

Geometry GeometryEngine::project(const Geometry& geometry, const SpatialReference& target) {
    const auto is_on_earth = [](const SpatialReference& reference) {
        return reference.coordinateSystemType() != SpatialReferenceType::Local;
    };
    if (!is_on_earth(geometry.spatialReference()) || !is_on_earth(target))
        return fail<Geometry>(Engine_frame::no_spatial_reference);
    // A null geometry can still carry a spatial reference; it then gives a null result without an
    // error text.
    if (geometry.isNull())
        return {};
    const auto transformation =
        Core_geometry::Projection_transformation::create(reference_of(geometry), target.core());
    if (!transformation)
        return fail<Envelope>("Failed to create the ProjectionTransformation.");
    const Geometry projected = Engine_frame::joined(
        Core_geometry::Operator_project::local()->execute(
            core_of(Engine_frame::ready_to_project(geometry)), transformation, nullptr),
        target);
    if (geometry.type() != GeometryType::Envelope || geometry.isEmpty())
        return projected;

    const Envelope given = geometry, result = projected;
    const bool is_cut = Wrap_around_util::is_crosses_date_line(given.xMin(), given.xMax(),
                                                               given.spatialReference());
    // A box that crosses the edge of the target's world comes out with its sides near both edges,
    // almost as wide as the world. More than half the world's width is the sign to look closer;
    // the pannable test comes first because only a repeating world has such an extent to compare
    // with.
    const bool is_wide =
        target.isPannable() && result.width() > target.pannableExtent().width() / 2;
    if (is_cut || is_wide) {
        // In one piece though it crosses the edge of either world.
        const Envelope whole =
            Wrap_around_util::narrowest_extent(Engine_frame::projected_outline(given, target));
        // For a box that was cut, the outline's extent always wins if it has one. Otherwise it
        // must be clearly narrower: against a result 350 wide, an extent of 20 is taken, as the
        // limit is 346.5, but one of 348 is not.
        if (!whole.isEmpty() && (is_cut || whole.width() < 0.99 * result.width()))
            return whole;
    }
    return projected;
}

Geometry GeometryEngine::projectGeometry(const Geometry& geometry, const QString& wellKnownText) {
    return project(geometry, SpatialReference(wellKnownText));
}

// Takes degrees in WGS 84, longitude first as x.
Point GeometryEngine::project(double longitude, double latitude, const SpatialReference& target) {
    return project(Point(longitude, latitude, SpatialReference(4326)), target);
}

Envelope GeometryEngine::projectedEnvelope(const Geometry& geometry,
                                           const SpatialReference& target) {
    // narrowest_extent is inside the try as well, so its exceptions also end as an error text.
    try {
        return Wrap_around_util::narrowest_extent(project(geometry, target));
    } catch (const std::exception& exception) {
        return fail<Envelope>(Engine_frame::describe(exception));
    }
}

// A geometry that is empty or has no spatial reference gives null without an error text. One whose
// world does not repeat comes back unchanged, since there is nothing to fold it into.
Geometry GeometryEngine::normalizeCentralMeridianOfGeometry(const Geometry& geometry) {
    if (!geometry.isValid())
        return {};
    if (!geometry.spatialReference().isPannable())
        return geometry;
    try {
        return Engine_frame::wrap(
            Core_geometry::Operator_project::local()->fold_into_360_range(
                core_of(Wrap_around_util::by_short_way(geometry)), reference_of(geometry)),
            geometry);
    } catch (const std::exception& exception) {
        return fail<Geometry>(Engine_frame::describe(exception));
    }
}

Geometry GeometryEngine::fromJsonToGeometry(const QString& json) {
    try {
        // The string_view below only borrows these bytes, so the array has to live until the
        // import is done.
        const QByteArray text = json.toUtf8();
        return from_map_geometry(Core_geometry::Operator_import_from_JSON::local()->execute(
            0, Core_geometry::Geometry::GEOMETRY_UNKNOWN,
            std::string_view(text.data(), text.size()), nullptr));
    } catch (const std::exception&) {
        return fail<Geometry>("The Geometry JSON is invalid.");
    }
}

// Has no try block, unlike fromJsonToGeometry, so that a streaming reader sees the error where its
// iterator stopped.
Geometry GeometryEngine::readGeometry(Vorl_runtimecore::Common::JSON_iterator& json) {
    return from_map_geometry(Core_geometry::Operator_import_from_JSON::local()->execute(
        0, Core_geometry::Geometry::GEOMETRY_UNKNOWN, json, nullptr));
}

Point GeometryEngine::fromJsonToPoint(const QString& json) {
    const Coordinate_members read(json);
    const Point point(read["x"], read["y"], read.reference());
    // An empty point is replaced by a null one, which also drops the spatial reference that was
    // read.
    return point.isEmpty() ? Point() : point;
}

// Missing sides count as 0, so {"xmax": 10, "ymax": 4} gives the box from 0, 0 to 10, 4. An empty
// envelope turns into a null one.
Envelope GeometryEngine::fromJsonToEnvelope(const QString& json) {
    const Coordinate_members read(json);
    const Envelope envelope(read["xmin"], read["ymin"], read["xmax"], read["ymax"],
                            read.reference());
    return envelope.isEmpty() ? Envelope() : envelope;
}

QString GeometryEngine::geometryToJson(const Geometry& geometry) {
    if (geometry.isNull())
        return {};
    Geometry written = geometry;
    if (geometry.geometryType() == GeometryType::Line) { // which has no JSON of its own
        const Line line = geometry;
        Polyline path(line.spatialReference());
        // With an end missing the path gets no segment, and the line is written as an empty
        // polyline that keeps its spatial reference.
        if (!line.queryStart().isEmpty() && !line.queryEnd().isEmpty())
            path.addSegment(line, true);
        written = path;
    }
    return QString::fromStdString(Core_geometry::Operator_export_to_JSON::local()->execute(
        0, core_of(written), reference_of(written), nullptr));
}

QString GeometryEngine::toStringfromGeometryType(GeometryType type) {
    const auto index = static_cast<std::size_t>(type);
    // Entry 0 is a null pointer, so GeometryType::Geometry and values outside the table both give
    // a null string.
    return index < geometry_type_names.size() ? geometry_type_names[index] : nullptr;
}

GeometryType GeometryEngine::toGeometryTypefromString(const QString& name) {
    // Starts at 1 because entry 0 is no text to compare with. The match is exact and
    // case-sensitive: "vorlGeometryPolyline" gives 5, and an unknown name ends as
    // GeometryType::Geometry.
    for (std::size_t i = 1; i < geometry_type_names.size(); ++i) {
        if (name == QLatin1String(geometry_type_names[i]))
            return static_cast<GeometryType>(i);
    }
    return GeometryType::Geometry;
}

} // namespace VorlRuntimeQt
