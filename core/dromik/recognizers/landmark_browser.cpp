/*
 * Finds the landmarks of one table that stand within a tolerance of given route segments, with the
 * distance and direction from the route to each. A search first fetches rows by a box drawn
 * generously around the segments, then measures each landmark against the segments its level
 * allows and keeps the nearest place. Distances are geodesic metres on a spheroid and scaled plane
 * lengths otherwise, so the tolerance means metres in both cases. A location found points into the
 * caller's segments, which must outlive it.
 */
#include "core/dromik/recognizers/landmark_browser.h"

#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/tables/table.h"
#include "core/geometry/geodesic/geodetic_utils.h"

#include <numbers>

namespace Vorl_runtimecore::Dromik {
namespace {

bool is_on_spheroid(const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    return reference &&
           reference->get_coordinate_system_type() != Geometry::Spatial_reference::local;
}

// The shape, the object id, the label and the level, as far as they are named.
std::string list_landmark_fields(const Geodatabase::Table_definition& table,
                                 const Landmarks_context& context) {
    std::string fields;
    // The order is fixed, because search() reads the columns by number: 0 is the shape, 1 the
    // object id, 2 the label and 3 the level. A field without a name yields NULL, which keeps the
    // later columns in their places.
    for (const std::string& name :
         {table.get_field_name(Value_type::geometry), table.get_field_name(Value_type::object_id),
          context.source.label_field_name, context.source.level_field_name}) {
        // SQLite would take an unknown name in quotes for a text.
        fields += fields.empty() ? "" : ",";
        fields +=
            name.empty() ? "NULL" : Sqlite_rs::quote_bare_name(table.get_field(name).get_name());
    }
    return fields;
}

} // namespace

Geometry::Envelope_2D
Landmark_browser::get_search_extent_(const std::vector<Route_segment>& segments) const {
    std::vector<Geometry::Point_2D> points;
    for (const Route_segment& segment : segments) {
        Geometry::Envelope_2D box(segment.point.x, segment.point.y, segment.point.x,
                                  segment.point.y);
        if (segment.line)
            segment.line->query_envelope(box);
        points.insert(points.end(), {{box.xmin, box.ymin}, {box.xmax, box.ymax}});
    }
    // For an empty list at() throws, so a search needs at least one segment.
    Geometry::Point_2D low = points.at(0);
    Geometry::Point_2D high = low;
    for (const Geometry::Point_2D point : points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }

    // The corners move diagonally, so each side of the box moves out by the reach times sin 45°,
    // about 1.06 times the tolerance. On a plane, 50 m gives a reach of 75 m and a margin of 53 m;
    // a reach of 50 m would leave only 35 m and lose landmarks straight out from a side.
    const double reach = 1.5 * context_.search_tolerance;
    const auto move = [&](Geometry::Point_2D corner, double degrees) {
        const double azimuth = degrees * std::numbers::pi / 180;
        if (!is_on_spheroid(context_.reference)) {
            return corner + Geometry::Point_2D{std::sin(azimuth), std::cos(azimuth)} *
                                (reach * metric_.get_units_per_meter());
        }
        Geometry::Geodetic_utils::move_points_by_distance(
            context_.reference, &corner, 1, reach, azimuth, Geometry::Geodetic_curve::geodesic);
        return corner;
    };
    low = move(low, 225);
    high = move(high, 45);
    return {low.x, low.y, high.x, high.y};
}

// Metres and degrees.
std::pair<double, double> Landmark_browser::measure_(Geometry::Point_2D from,
                                                     Geometry::Point_2D to) const {
    // The route's bearings are the grid's, so this one must be too.
    const double azimuth = metric_.calculate_azimuth(from, to);
    if (!is_on_spheroid(context_.reference))
        return {(to - from).length() / metric_.get_units_per_meter(), azimuth};
    double forward = 0;
    double back = 0;
    return {Geometry::Geodetic_utils::calculate_distance_and_azimuth(
                context_.reference, from, to, Geometry::Geodetic_curve::geodesic, forward, back),
            azimuth};
}

void Landmark_browser::search_nearest_section_(const Route_segment& segment,
                                               Landmark_location& best) const {
    std::optional<Place_on_line> place = Place_on_line{segment.point, 0, 0, 0, false};
    if (segment.line)
        place = find_nearest_place(*segment.line, best.point, metric_.get_local_metric(best.point));
    if (!place)
        return;
    const auto [meters, azimuth] = measure_(place->point, best.point);
    // The strict comparison keeps the earlier segment when two are equally near, as at a point
    // that two records share. A null segment means that nothing has been found yet.
    if (meters <= context_.search_tolerance && (!best.segment || meters < best.nearest.distance)) {
        best.segment = &segment;
        best.nearest = *place;
        // Replaces the distance that came with the place by the metres measured above, which
        // callers compare and test.
        best.nearest.distance = meters;
        best.azimuth = azimuth;
    }
}

std::vector<Landmark_location> Landmark_browser::search(const std::vector<Route_segment>& segments,
                                                        bool use_levels) const {
    // The lock lives to the end of the search, past the last row read.
    const auto lock = context_.network->lock_tables();
    const auto table = context_.network->get_table(context_.source.feature_class_name);
    Geodatabase::Query_filter filter(list_landmark_fields(table->describe(), context_), "");
    filter.set_search_geometry(Geodatabase::Spatial_operator::envelope_intersects,
                               std::make_shared<Geometry::Envelope>(get_search_extent_(segments)),
                               context_.reference);
    // The landmarks must come in the same coordinates as the segments, or the distances between
    // them would mean nothing.
    filter.set_output_spatial_reference(context_.reference);

    std::vector<Landmark_location> found;
    for (auto rows = table->query(filter); rows.next();) {
        const auto shape = std::dynamic_pointer_cast<Geometry::Point>(rows[0].get_geometry());
        if (!shape || shape->is_empty())
            continue;
        const std::int64_t level =
            use_levels ? Geodatabase::Row_value(rows[3], -1).get_integer() : -1;
        Landmark_location location;
        location.point = shape->get_xy();
        for (const Route_segment& segment : segments) {
            if (!use_levels || segment.level == level)
                search_nearest_section_(segment, location);
        }
        // The box also lets in landmarks that lie beyond the tolerance or on another level; these
        // are left without a segment.
        if (!location.segment)
            continue;
        location.object_id = std::int32_t(rows[1].as<std::int64_t>());
        location.label = Geodatabase::Row_value(rows[2], "").as<std::string>();
        found.push_back(std::move(location));
    }
    return found;
}

} // namespace Vorl_runtimecore::Dromik
