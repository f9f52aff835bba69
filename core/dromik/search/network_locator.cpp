/*
 * Finds the places on the network for stops and barriers. A point is projected and searched for in
 * growing circles; in each, the candidates of every locatable source are compared by distance and
 * must have an edge or junction that can be used. Line and polygon barriers are instead
 * intersected with the features near them, which gives covered edges, parts of edges and
 * junctions. The settings are read once by the constructor, and negative attribute indices, an
 * empty world or an absent bearing switch off the steps that depend on them.
 */
#include "core/dromik/search/network_locator.h"

#include "core/dromik/search/route_shape_creator.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/tables/table.h"
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/relations/relation_operators.h"

#include <numbers>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geodatabase::Value_type;
using Geometry::Envelope_2D;
using Geometry::Point_2D;
using Geometry::Polyline;
using Shape_ptr = std::shared_ptr<Geometry::Geometry>;

// Calls `visit` with the object id and the shape of each feature that passes the filter and has
// one.
template <class Visit>
void for_each_shape(Geodatabase::Table& table, Geodatabase::Query_filter filter, Visit visit) {
    const auto quoted = [&](Value_type type) {
        return Sqlite_rs::quote_bare_name(table.describe().get_field_name(type));
    };
    // The rows are read by column number below, so the geometry has to come first and the object
    // id second.
    filter.set_subfields(quoted(Value_type::geometry) + ',' + quoted(Value_type::object_id));
    for (auto rows = table.query(filter); rows.next();) {
        if (const Shape_ptr shape = rows[0].get_geometry(); shape && !shape->is_empty())
            visit(rows[1].as<std::int64_t>(), shape);
    }
}

// In metres. Far out it doubles again, so that a hopeless search ends soon.
double get_next_radius(double radius) {
    // From 50 the radii run 100, 200, 400, 800, 1600 and 3200, then in steps of 1600 up to 32,000,
    // and then 64,000 and so on.
    return radius > 1600 && radius < 32'000 ? radius + 1600 : 2 * radius;
}

bool is_empty_range(const Edge_range& range) {
    return range.from_position == range.to_position;
}

} // namespace

Network_locator::Network_locator(const Transportation_network_view& view,
                                 const Route_settings& settings)
    : view_(view), definition_(view.get_definition()),
      network_spatial_reference_(create_network_spatial_reference(definition_)),
      input_spatial_reference_(settings.input_spatial_reference),
      impedance_attribute_index_(
          definition_.find_attribute(settings.impedance_attribute, Attribute_type::cost)) {
    if (const auto& reference = network_spatial_reference_) {
        is_geographic_ =
            reference->get_coordinate_system_type() == Geometry::Spatial_reference::geographic;
        // A degree of latitude is taken as about 111,320 metres. East-west distances are corrected
        // by the metric of each query.
        meters_per_native_unit_ =
            is_geographic_ ? 1 / 8.98312e-06 : reference->get_unit()->get_unit_to_base_factor();
        if (reference->is_pannable())
            world_ = reference->get_pannable_extent();
    }
    // If several cost attributes are in units of length, the last one is used.
    for (int i = 0; i < definition_.get_attribute_count(); ++i) {
        const auto& attribute = definition_.get_attributes()[i];
        if (attribute.usage_type == Attribute_type::cost &&
            definition_.convert_units_to_meters(attribute.units) > 0)
            length_attribute_index_ = i;
    }
    for (int i = 0; i < definition_.get_source_count(); ++i) {
        const auto& source = definition_.get_sources()[i];
        if (source.default_locatable && source.element_type != Element_type::turn)
            locatable_sources_.push_back(i);
    }
    if (settings.start_bearing >= 0 && settings.start_bearing_tolerance >= 0)
        bearing_ = {settings.start_bearing, settings.start_bearing_tolerance};
    // The advance is the product of the factors in metres, so 12 and 5 give 60. Without a length
    // attribute the edges could not be measured, and the walk would throw.
    if (settings.start_advance_factor_a > 0 && settings.start_advance_factor_b > 0 &&
        length_attribute_index_ >= 0)
        advance_meters_ = settings.start_advance_factor_a * settings.start_advance_factor_b;
}

Shape_ptr Network_locator::project_(const Shape_ptr& geometry) const {
    return project_between(geometry, input_spatial_reference_, network_spatial_reference_);
}

// In a world from -180 to 180, a box from -181 to -179 also gives one from 179 to 181, so that
// features stored on the far side are found. A feature may then be visited twice.
std::vector<Envelope_2D> Network_locator::copies_in_world_(const Envelope_2D& box) const {
    std::vector<Envelope_2D> copies{box};
    const double width = world_.get_width();
    if (box.xmin < world_.xmin)
        copies.push_back({box.xmin + width, box.ymin, box.xmax + width, box.ymax});
    if (box.xmax > world_.xmax)
        copies.push_back({box.xmin - width, box.ymin, box.xmax - width, box.ymax});
    return copies;
}

template <class Visit>
void Network_locator::for_each_feature_in_(int source, const Envelope_2D& box, Visit visit) const {
    // Held until the last visit has returned, so `visit` runs with the tables locked.
    const auto lock = view_.get_network()->lock_tables();
    Geodatabase::Query_filter filter;
    filter.set_search_envelope(std::make_shared<Geometry::Envelope>(box));
    for_each_shape(*view_.get_network()->get_table_for_source(source), std::move(filter), visit);
}

// True if the location of some stop was worked out anew, even if no place was found for it. Stops
// that had a location already are kept unless `relocate` is set, but are still settled at the end
// of their edge.
bool Network_locator::locate_route_stops(std::vector<Stop>& stops, bool relocate) const {
    bool located_any = false;
    std::optional<Transportation_network::Table_reading> reading; // for a few stops at a time
    for (Stop& stop : stops) {
        // Without an impedance attribute no route can be found, so what an earlier solve located
        // is wiped. Only the side is kept.
        if (impedance_attribute_index_ < 0) {
            stop.location_status = Location_status::not_located;
            stop.network_location = {.side = stop.network_location.side};
            stop.distance_to_network = 0;
            stop.located_point.reset();
            stop.located_source_name.clear();
        } else if (!stop.source_name_override.empty()) {
            stop.located_point = locate_override_(stop);
            located_any = true;
        } else if (relocate || stop.location_status == Location_status::not_located) {
            const bool is_first = &stop == &stops.front();
            // The reading is renewed at indices 0, 8, 16 and so on, or when the stops before
            // needed none. The old one is released before the new one is taken, so that two are
            // not held at once.
            if ((&stop - stops.data()) % 8 == 0 || !reading) {
                reading.reset();
                reading = view_.get_network()->read_tables();
            }
            const Candidate best = query_sources_with_point_(stop, stop.curb_approach,
                                                             is_first ? bearing_ : std::nullopt);
            const bool found = best.status != Location_status::not_located;
            stop.location_status = best.status;
            stop.network_location = best.location;
            stop.distance_to_network = found ? best.distance * meters_per_native_unit_ : -1;
            stop.located_point = found ? std::make_shared<Geometry::Point>(best.point) : nullptr;
            stop.located_source_name =
                found ? definition_.get_sources()[best.location.source_index].name : "";
            // Only the network location moves on. The located point and the distance stay those of
            // the place nearest to the stop.
            if (found && is_first && advance_meters_ > 0 &&
                !is_junction_feature(view_, best.location.get_source_object()))
                stop.network_location =
                    traverse_forward(best.location, best.along, advance_meters_);
            located_any = true;
        }
        if (stop.location_status != Location_status::not_located)
            settle_at_edge_end_(stop.network_location);
    }
    return located_any;
}

bool Network_locator::locate_point_barriers(std::vector<Point_barrier>& barriers,
                                            bool relocate) const {
    bool located_any = false;
    for (Point_barrier& barrier : barriers) {
        if (!barrier.source_name_override.empty()) {
            locate_override_(barrier);
            located_any = true;
        } else if (relocate || barrier.location_status == Location_status::not_located) {
            const auto reading = view_.get_network()->read_tables();
            // A barrier has no direction of travel, so neither a curb side nor a bearing limits
            // the search.
            const Candidate best =
                query_sources_with_point_(barrier, Curb_approach::either_side, {});
            barrier.location_status = best.status;
            barrier.network_location = best.location;
            located_any = true;
        }
    }
    return located_any;
}

// Returns the point of the place that the item was given, or null when the network has no such.
std::shared_ptr<Geometry::Point> Network_locator::locate_override_(Located_point& item) const {
    Network_location& location = item.network_location;
    location.source_index = definition_.find_source(item.source_name_override);
    // Set first, so that each early return leaves the item not located.
    item.location_status = Location_status::not_located;
    const Source_object object = location.get_source_object();
    if (object.object_id <= 0 || !view_.has_elements(object))
        return nullptr;
    const Element_type type = definition_.get_sources()[object.source_index].element_type;
    // The position is tested for being inside the range, and not for being outside, so that one
    // that is not a number is refused too. Sources that are neither junctions nor edges are
    // refused as well.
    if (type != Element_type::junction &&
        (type != Element_type::edge || !(location.position >= 0 && location.position <= 1) ||
         view_.get_edges_for_source_object(location.get_source_position(), false).empty()))
        return nullptr;

    const auto lock = view_.get_network()->lock_tables();
    const auto table = view_.get_network()->get_table_for_source(object.source_index);
    const std::string where =
        Sqlite_rs::quote_bare_name(table->describe().get_field_name(Value_type::object_id)) +
        " = " + std::to_string(object.object_id);
    std::shared_ptr<Geometry::Point> point;
    for_each_shape(*table, {"", where}, [&](std::int64_t, const Shape_ptr& stored) {
        const Shape_ptr shape = continue_past_edge(stored, network_spatial_reference_);
        const auto* line = dynamic_cast<const Polyline*>(shape.get());
        point =
            line
                ? std::make_shared<Geometry::Point>(get_point_at_position(*line, location.position))
                : std::dynamic_pointer_cast<Geometry::Point>(shape);
    });
    // The network elements alone are not enough: without a stored shape there is no point to
    // return, and the item stays not located.
    if (point)
        item.location_status = Location_status::located;
    return point;
}

// Searches ever wider circles, until one has a usable feature or holds the whole network.
Network_locator::Candidate
Network_locator::query_sources_with_point_(const Located_point& item, Curb_approach approach,
                                           std::optional<Bearing> bearing) const {
    Point_query query{static_cast<const Geometry::Point&>(*project_(item.point)).get_xy_unchecked(),
                      {},
                      approach,
                      bearing};
    Candidate best;
    // A point that cannot be projected has no finite coordinates, and no circle around it would
    // ever hold the network.
    if (!std::isfinite(query.point.sqr_length()))
        return best;
    // At latitude 60 a degree east counts for half a degree north. The lower bound keeps the
    // divisions by the scale finite at the poles.
    if (is_geographic_)
        query.metric.x_scale = std::max(std::cos(query.point.y * (std::numbers::pi / 180)), 1e-6);

    for (double meters = 50;; meters = get_next_radius(meters)) {
        const double radius = meters / meters_per_native_unit_;
        // Stays true only if the circle holds the farthest corner of each source's extent. It ends
        // the search when nothing usable exists, and at once when there are no sources with
        // features.
        bool reaches_everything = true;
        for (const int source : locatable_sources_) {
            const Envelope_2D extent =
                view_.get_network()->get_table_for_source(source)->get_extent()->get_envelope_2D();
            if (extent.is_empty())
                continue;
            // The copy of the point nearest to the middle of the extent is used. With a world 360
            // wide, x = -179 and a middle at 170, the quotient rounds to -1 and the point moves to
            // 181.
            Point_2D near = query.point;
            if (!world_.is_empty()) // of its copies
                near.x -= std::round((near.x - extent.get_center().x) / world_.get_width()) *
                          world_.get_width();
            const Point_2D farthest{std::max(near.x - extent.xmin, extent.xmax - near.x),
                                    std::max(near.y - extent.ymin, extent.ymax - near.y)};
            reaches_everything &= !(query.metric.scale(farthest).length() > radius);
            // Scaling the whole distance by x_scale can only make it too small, as the scale is at
            // most 1 in degrees. So no source is skipped that could have a feature within the
            // radius.
            if (extent.distance(near) * query.metric.x_scale > radius)
                continue;
            // The best distance so far limits the next source, and an equal distance does not
            // replace it, so on a tie the earlier source wins.
            const Candidate own =
                query_source_with_point_(source, query, std::min(radius, best.distance));
            if (own.distance < best.distance)
                best = own;
        }
        // The sources have all been searched to this radius, so a feature outside the circle could
        // not be nearer than the one found.
        if (best.status != Location_status::not_located || reaches_everything)
            return best;
    }
}

Network_locator::Candidate Network_locator::query_source_with_point_(int source,
                                                                     const Point_query& query,
                                                                     double radius) const {
    // The box is widened in x by the inverse of the scale: at latitude 60 it is twice as wide as
    // high in degrees, but covers the same distance each way.
    const Envelope_2D square = Envelope_2D::from_corners(query.point, query.point)
                                   .get_inflated(radius / query.metric.x_scale, radius);
    const bool of_junctions = is_junction_feature(view_, {source, 0});
    Candidate best;
    double nearest_unusable = unbounded;
    const auto consider = [&](std::int64_t id, const Shape_ptr& stored) {
        const Shape_ptr shape =
            continue_past_edge(stored, network_spatial_reference_, query.point.x);
        const auto* line = dynamic_cast<const Polyline*>(shape.get());
        const auto* dot = dynamic_cast<const Geometry::Point*>(shape.get());
        if (of_junctions ? !dot : !line) {
            throw std::runtime_error(
                "Locator encountered a table whose shape type was not point or polygon.");
        }
        // Shrinks as candidates are found, so that the cheap test of the envelope spares the later
        // features the exact one. Its small margin keeps rounding from dropping a feature that
        // lies just at the limit.
        const double limit = std::min(radius, best.distance);
        if (shape->get_envelope_2D().distance(query.point) * query.metric.x_scale >
            limit * 1.000001)
            return;
        const std::optional<Place_on_line> place =
            line ? find_nearest_place(*line, query.point, query.metric)
                 : Place_on_line{dot->get_xy(),
                                 query.metric.get_distance(dot->get_xy(), query.point), 0, 0, true};
        // At equal distances the smaller object id wins, so that the choice does not hang on the
        // order of the rows. Testing for elements comes last, since it has to ask the network.
        if (!place || !(place->distance <= limit) ||
            (place->distance == best.distance && id > best.location.object_id) ||
            !view_.has_elements({source, id}))
            return;

        Candidate candidate{place->distance >= nearest_unusable
                                ? Location_status::located_on_farther
                                : Location_status::located,
                            {source, id, place->position, place->right_side},
                            place->point,
                            place->distance};
        // fit_to_edges_ may change the candidate's side and position, so it must run before the
        // candidate is stored.
        if (line ? fit_to_edges_(candidate, *line, place->segment, query)
                 : is_junction_usable_({source, id}))
            best = candidate;
        else
            nearest_unusable = std::min(nearest_unusable, place->distance);
    };
    for (const Envelope_2D& box : copies_in_world_(square))
        for_each_feature_in_(source, box, consider);
    return best;
}

// A negative cost marks a junction as closed, even if it is traversable otherwise.
bool Network_locator::is_junction_usable_(const Source_object& object) const {
    const std::int64_t junction = view_.get_junction_for_source_object(object);
    return view_.check_traversable_junction(junction) >= 0 &&
           (impedance_attribute_index_ < 0 ||
            view_.get_junction_cost(junction, impedance_attribute_index_) >= 0);
}

// A negative cost closes the edge. Without an impedance attribute there is no cost to close it.
bool Network_locator::has_usable_cost_(std::int64_t edge) const {
    return impedance_attribute_index_ < 0 ||
           view_.get_edge_cost(edge, impedance_attribute_index_) >= 0;
}

// A stop within a centimetre of an edge's end lies at that end. Otherwise the route to or from a
// crossing could have a turn into a stretch that is too short to be seen.
void Network_locator::settle_at_edge_end_(Network_location& location) const {
    if (is_junction_feature(view_, location.get_source_object()))
        return;
    // Open means that the cost is usable and that the stretch around the position has some length
    // left between barriers.
    const auto is_open = [&](const Edge_position& at) {
        return has_usable_cost_(at.eid) &&
               !is_empty_range(view_.get_traversable_edge_range(at).edge_range);
    };
    const auto here = get_edge_positions(view_, location.get_source_position());
    // The two directions run to opposite ends of the edge, so testing the end of each covers both.
    // At position 0.99992 of a 100 metre edge 8 millimetres remain, and the location moves to the
    // end.
    for (const Edge_position& at : here) {
        if (at.position == 1 || !is_at_edge_end(at))
            continue;
        Network_location end = location;
        end.position = view_.get_source_object_for_edge(Edge_position{at.eid, 1}).position;
        // Where two edges of the feature meet there, the other one may be closed.
        const auto there = get_edge_positions(view_, end.get_source_position());
        // Comparing the flags demands that a direction open here is open there too. If both are
        // open here and one is closed there, the location stays.
        if (is_open(there[0]) >= is_open(here[0]) && is_open(there[1]) >= is_open(here[1])) {
            location = end;
            return;
        }
    }
}

// Moves the candidate out of a barrier and to the side that a one-way street allows. False when no
// direction of travel can be used there.
bool Network_locator::fit_to_edges_(Candidate& candidate, const Polyline& line,
                                    std::int64_t segment, const Point_query& query) const {
    Network_location& location = candidate.location;
    const auto edges = view_.get_edges_for_source_object(location.get_source_position(), false);
    if (edges.empty())
        return false;
    // A direction is usable if it agrees with the bearing, where one is given, and has an open
    // position. Against digitizing, the azimuths are turned by 180: with a line at 80 and a
    // bearing of 265 within 20, travel along it is off by 175 and fails, while travel against it
    // is off by 5 and fits.
    const auto try_direction = [&](const Edge_position& at, double turn) -> std::optional<double> {
        const auto matches = [&](double azimuth) {
            return get_angular_delta(azimuth + turn, query.bearing->degrees) <=
                   query.bearing->tolerance;
        };
        // Directions up to 15 metres away are compared too, so that one short, crooked segment
        // does not decide alone.
        if (query.bearing &&
            std::ranges::none_of(get_azimuths_near(line, segment, query.point,
                                                   15 / meters_per_native_unit_, query.metric),
                                 matches))
            return std::nullopt;
        return find_usable_position_(at, location.position);
    };
    const std::optional<double> along = try_direction(edges[0], 0);
    const std::optional<double> against = try_direction(edges[1], 180);
    if (!along && !against)
        return false;
    // With only one direction left, the stop must be on a side that the curb approach allows for
    // it. If not, the other side is taken.
    if ((!along || !against) && !location.allows(query.curb_approach, along.has_value()))
        location.side = !location.side;
    location.position = against ? *against : *along;
    // Without a bearing, a later advance goes along the digitized direction. With one, it goes
    // along only if that direction was usable.
    candidate.along = !query.bearing || along;
    return true;
}

// The position on the feature if a route can use it there, or else the nearest one just inside a
// part of the edge that barriers leave open at either end.
std::optional<double> Network_locator::find_usable_position_(const Edge_position& at,
                                                             double position) const {
    if (!has_usable_cost_(at.eid))
        return std::nullopt;
    if (!is_empty_range(view_.get_traversable_edge_range(at).edge_range))
        return position;
    // Here a barrier covers the position. If it leaves 0 to 0.4 and 0.6 to 1 open, the proposals
    // are 0.396 and 0.604, just inside the open parts. From 0.45 the first is nearer by 0.054 to
    // 0.154.
    std::optional<double> nearest;
    for (const double end : {0.0, 1.0}) {
        const Edge_range open = view_.get_traversable_edge_range({at.eid, end}).edge_range;
        if (is_empty_range(open))
            continue;
        const double inside =
            std::lerp(open.from_position, open.to_position, end == 0 ? 0.99 : 0.01);
        const double proposal =
            view_.get_source_object_for_edge(Edge_position{at.eid, inside}).position;
        // Positions on the edge and on the feature may run in opposite directions or cover
        // different stretches, so the proposals are compared on the feature. On a tie the one from
        // the end of the edge wins.
        if (!nearest || std::abs(proposal - position) <= std::abs(*nearest - position))
            nearest = proposal;
    }
    return nearest;
}

// The length from the position to the end of the edge: at 0.25 on an edge of 200 metres, 150
// remain. Throws if the network has no length attribute.
double Network_locator::get_edge_length_in_meters(const Edge_position& position) const {
    if (length_attribute_index_ < 0)
        throw std::runtime_error("Transportation network has no length attribute");
    const Attribute_units units = definition_.get_attributes()[length_attribute_index_].units;
    return (1 - position.position) * view_.get_edge_cost(position.eid, length_attribute_index_) *
           definition_.convert_units_to_meters(units);
}

bool Network_locator::is_at_edge_end(const Edge_position& position) const {
    // The index is checked first, so that a network without lengths gives false and does not
    // throw.
    return length_attribute_index_ >= 0 && get_edge_length_in_meters(position) <= 0.01;
}

Network_location Network_locator::traverse_forward(const Network_location& location, bool along,
                                                   double meters) const {
    // The edge along digitizing comes first in the pair, so `!along` picks the index. If a barrier
    // covers some of this edge, the location is returned unchanged.
    Edge_position at = get_edge_positions(view_, location.get_source_position())[!along];
    if (view_.get_traversable_edge_range({at.eid, 0}).edge_range != Edge_range{at.eid, 0, 1})
        return location;
    // The count ends a walk round and round.
    for (std::int64_t edges_left = view_.get_element_count(Element_type::edge);; --edges_left) {
        // To go 60 metres from the middle of an 80 metre edge, 40 are used up there and 20 are
        // left. On a next edge of 100 metres this ends at position 0.2.
        const double remaining = get_edge_length_in_meters(at);
        // The second condition prevents a division of zero by zero when nothing is left to go on
        // an edge without length.
        if (remaining >= meters && remaining > 0) {
            at.position = std::lerp(at.position, 1.0, meters / remaining);
            break;
        }
        meters -= std::max(remaining, 0.0);
        const std::int64_t next = edges_left > 0 ? get_forward_edge_eid(at.eid) : -1;
        // Where no edge goes on, or the count has run out, the location stays at the end of the
        // last edge reached.
        if (next < 0) {
            at.position = 1;
            break;
        }
        at = {next, 0};
    }
    // The side is given in terms of digitizing, so the right-hand side of travel is the right one
    // only on an edge that runs along it.
    const auto [object, position] = view_.get_source_object_for_edge(at);
    return {object.source_index, object.object_id, position,
            view_.get_edge_direction(at.eid) == Geodatabase::Edge_direction::along_digitized};
}

// Picks the edge that departs most nearly in the direction of arrival. Arriving at 90, with
// departures at 100, 85 and 180, it takes the one at 85. Edges with a negative cost are passed
// over, and -1 means that there is no way on.
std::int64_t Network_locator::get_forward_edge_eid(std::int64_t edge) const {
    const double arrival = view_.get_from_to_azimuths(edge).second;
    std::vector<Adjacency> adjacencies;
    view_.query_traversable_adjacencies(view_.get_from_to_junctions(edge).second, edge, -1, true,
                                        Transportation_network_view::no_hierarchy_limit,
                                        adjacencies);
    std::int64_t straightest = -1;
    double least_delta = unbounded;
    for (const Adjacency& adjacency : adjacencies) {
        const std::int64_t next = adjacency.edge_range.eid;
        const double delta = get_angular_delta(arrival, view_.get_from_to_azimuths(next).first);
        if (delta < least_delta && has_usable_cost_(next)) {
            straightest = next;
            least_delta = delta;
        }
    }
    return straightest;
}

bool Network_locator::locate_line_barriers(std::vector<Line_barrier>& barriers,
                                           bool relocate) const {
    bool located_any = false;
    // The call is made for each barrier, even after one has returned true. A short-circuiting `or`
    // would leave the later ones unlocated.
    for (Line_barrier& barrier : barriers)
        located_any |= locate_complex_barrier_(barrier, relocate);
    return located_any;
}

bool Network_locator::locate_polygon_barriers(std::vector<Polygon_barrier>& barriers,
                                              bool relocate) const {
    bool located_any = false;
    for (Polygon_barrier& barrier : barriers)
        located_any |= locate_complex_barrier_(barrier, relocate);
    return located_any;
}

bool Network_locator::locate_complex_barrier_(Complex_barrier& barrier, bool relocate) const {
    if (!relocate && barrier.location_status != Location_status::not_located)
        return false;
    // The results are appended below, so those of an earlier solve must go first.
    barrier.location_status = Location_status::not_located;
    barrier.covered_edges.clear();
    barrier.covered_edge_ranges.clear();
    barrier.covered_junctions.clear();

    // The barrier's own geometry may be shared with other solves, and so is never accelerated.
    const auto& reference = network_spatial_reference_;
    const Shape_ptr shape = project_(barrier.geometry->clone());
    Geometry::Operator_intersection::local()->accelerate_geometry(
        *shape, reference, Geometry::Geometry_acceleration_degree::medium);
    const auto covers_point = [&](const Geometry::Geometry& point) {
        return shape->get_dimension() == 2
                   ? Geometry::Operator_contains::local()->execute(*shape, point, reference,
                                                                   nullptr)
                   : Geometry::Operator_touches::local()->execute(*shape, point, reference,
                                                                  nullptr);
    };
    // An empty barrier visits no source. It still counts as located, and covers nothing.
    for (const int source : shape->is_empty() ? std::vector<int>() : locatable_sources_) {
        for_each_feature_in_(
            source, shape->get_envelope_2D(), [&](std::int64_t id, const Shape_ptr& feature) {
                const Source_object object{source, id};
                if (!view_.has_elements(object))
                    return;
                if (is_junction_feature(view_, object)) {
                    if (covers_point(*feature))
                        barrier.covered_junctions.push_back(
                            std::int32_t(view_.get_junction_for_source_object(object)));
                } else if (const auto line = std::dynamic_pointer_cast<Polyline>(
                               continue_past_edge(feature, reference))) {
                    // A different pointer means that the line was given a new shape, which may lie
                    // beyond the stored world. The barrier is then brought to the same copy, by
                    // the middle of the line, or the two would not meet.
                    const bool crosses_edge = line != feature;
                    cover_line_(crosses_edge
                                    ? continue_past_edge(shape, reference,
                                                         line->get_envelope_2D().get_center().x)
                                    : shape,
                                object, line, barrier);
                }
            });
    }
    barrier.location_status = Location_status::located;
    return true;
}

void Network_locator::cover_line_(const Shape_ptr& barrier_shape, const Source_object& object,
                                  const std::shared_ptr<Polyline>& line,
                                  Complex_barrier& barrier) const {
    const auto& reference = network_spatial_reference_;
    const bool is_area = barrier_shape->get_dimension() == 2;
    // From cheap to costly: a line apart from the barrier needs nothing, and one wholly within an
    // area is covered from 0 to 1 without being cut. Only the rest is intersected.
    if (Geometry::Operator_disjoint::local()->execute(*barrier_shape, *line, reference, nullptr))
        return;
    if (is_area &&
        Geometry::Operator_contains::local()->execute(*barrier_shape, *line, reference, nullptr))
        return get_partial_edge_ranges_({object, 0, 1}, barrier);

    // Cutting moves vertices by up to the tolerance.
    const double tolerance = reference ? 2 * reference->get_tolerance(Geometry::Semantics::POSITION)
                                       : 1e-9 * line->calculate_length_2D();
    // These are bits of a mask. For an area only overlaps with some length are asked for, so a
    // line that merely touches it at a point is not covered. A line barrier also blocks where it
    // crosses.
    constexpr int points = 1, lines = 2;
    const auto results = Geometry::Operator_intersection::local()->execute(
        std::make_shared<Geometry::Simple_geometry_cursor>(line),
        std::make_shared<Geometry::Simple_geometry_cursor>(barrier_shape), reference, nullptr,
        is_area ? lines : points | lines);
    while (const Shape_ptr result = results->next()) {
        if (const auto* overlap = dynamic_cast<const Polyline*>(result.get())) {
            // The overlap has its own vertices and says nothing of positions, so it is first
            // matched back to the line.
            for (const auto& [from, to] : find_covered_ranges(*line, *overlap, tolerance))
                get_partial_edge_ranges_({object, from, to}, barrier);
        } else if (const auto* crossings =
                       dynamic_cast<const Geometry::Multi_point*>(result.get())) {
            // A crossing has no length, so it becomes a range with equal ends on the edges of both
            // directions.
            for (const Point_2D crossing : crossings->get_points()) {
                const double position = find_nearest_place(*line, crossing).value().position;
                for (const auto& [edge, at] : view_.get_edges_for_source_object(
                         Source_object_position{object, position}, true))
                    barrier.covered_edge_ranges.push_back({edge, at, at});
            }
        }
    }
}

// Adds the edges of both directions.
void Network_locator::get_partial_edge_ranges_(const Source_object_range& range,
                                               Complex_barrier& barrier) const {
    // Swapping the ends asks for the edges that run against digitizing, so that a barrier blocks
    // travel both ways.
    const Source_object_range reversed{range.source_object, range.to_position, range.from_position};
    for (const Source_object_range& direction : {range, reversed}) {
        for (const Edge_range& part : view_.get_edges_for_source_object(direction, true)) {
            // If a feature has two edges that meet at its middle, a range from 0.2 to 1 gives the
            // part from 0.4 to 1 of the first and the whole of the second, which goes to the
            // covered edges.
            if (part.from_position == 0 && part.to_position == 1)
                barrier.covered_edges.push_back(std::int32_t(part.eid));
            else
                barrier.covered_edge_ranges.push_back(part);
        }
    }
}

} // namespace Vorl_runtimecore::Dromik
