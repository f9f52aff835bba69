/*
 * Turns places along street lines into points or houses, and finds the vertices where streets
 * meet. Two plug-ins share Street_sides, which holds offsets in the units of the locator's
 * reference: one goes from a percentage to a point, the other from a point to the nearest house.
 * The other two compare the end vertices of streets. One joins two arrays in a single call, while
 * the other gathers streets one by one, so it needs start_session, then the calculate calls, then
 * finish_session.
 */
#include "core/geocoding/plugins/street_plugins.h"

#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/plugins/house_ranges.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

namespace Vorl_runtimecore::Geocoding {

namespace {

bool is_unprojected(const Geometry::Spatial_reference& reference) {
    return reference.get_coordinate_system_type() != Geometry::Spatial_reference::projected;
}

// The first and the last vertex of a line; none for an empty one.
std::vector<Geometry::Point> ends_of_street(const Geometry::Geometry* geometry) {
    // In a line of several parts these are the start of the first part and the end of the last;
    // the ends in between are not seen.
    const Geometry::Multi_path& line = as_multi_path(geometry);
    if (line.is_empty())
        return {};
    std::vector<Geometry::Point> ends(2);
    line.get_point_by_val(0, ends[0]);
    line.get_point_by_val(line.get_point_count() - 1, ends[1]);
    return ends;
}

// An Int_node_info is a vertex with the streets that end there.
struct Int_node_info {
    // The street is a plain pointer, so the candidates must outlive the nodes.
    // Plugin_intersection::calculate keeps both arrays in locals for that.
    struct Entry {
        const Candidate* street;
        bool is_start;
    };

    Geometry::Point point;
    std::vector<Entry> entries;
};

using Int_nodes = std::map<std::array<double, 3>, Int_node_info>; // by x, y and z

Int_nodes get_intersection_nodes_from_search_result(const Variant& streets) {
    Int_nodes nodes;
    for (const Variant& item : streets.items()) {
        Candidate& street = as_candidate(item);
        const auto ends =
            ends_of_street(argument(&street, Candidate::geometry_index).geometry().get());
        for (std::size_t i = 0; i < ends.size(); ++i) {
            if (ends[i].is_empty())
                continue;
            const auto [x, y, z] = ends[i].get_xyz();
            // Keys are compared exactly, so ends that differ in the last bit do not meet. A NaN
            // would break the ordering of the map, so a missing z becomes 0.
            Int_node_info& node = nodes[{x, y, std::isnan(z) ? 0 : z}];
            if (node.entries.empty())
                node.point = ends[i];
            node.entries.push_back({&street, i == 0});
        }
    }
    return nodes;
}

Variant new_intersection(const Geometry::Point& point, const Int_node_info::Entry& first,
                         const Int_node_info::Entry& second) {
    auto crossing = new_candidate_at(point);
    crossing->set_text(first.street->get_text() + L" & " + second.street->get_text());
    crossing->set_score((first.street->get_score() + second.street->get_score()) / 2);
    for (const Int_node_info::Entry& entry : {first, second}) {
        // One street can take part in many crossings, and at both of its ends, so setting
        // Pct_along on a shared candidate would change the other crossings.
        auto street = std::make_shared<Candidate>(*entry.street);
        street->set_property("Pct_along", Variant(entry.is_start ? 0.0 : 100.0));
        crossing->add_source_candidate(std::move(street));
    }
    return Variant(std::move(crossing));
}

} // namespace

void Street_sides::initialize(Property_set& settings,
                              const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    left = setting_or(settings, "Interpolate.SideValue.Left", L"L").to_wstring();
    right = setting_or(settings, "Interpolate.SideValue.Right", L"R").to_wstring();
    const double side_offset = setting_or(settings, "SideOffset", 0).to_double();
    const double end_offset = setting_or(settings, "EndOffset", 0).to_double();
    const Unit_type end_unit = setting_or(settings, "EndOffsetUnits", L"Meters").to_unit_type();
    const Unit_type side_unit = setting_or(settings, "SideOffsetUnits", L"Meters").to_unit_type();

    placement.side_offset = get_distance_in_units(reference, side_unit, side_offset);
    // An end offset without a unit is a percentage of the street's length.
    placement.end_offset_is_fraction = end_unit == Unit_type::none;
    // A percentage takes off at most half the length, where the two trimmed ends meet: 10 becomes
    // 0.1, and 60 becomes 0.5.
    placement.end_offset = placement.end_offset_is_fraction
                               ? std::min(0.5, end_offset * 0.01)
                               : get_distance_in_units(reference, end_unit, end_offset);
}

// Callers multiply the side offset by this sign, so 0 puts a house on the line itself. The right
// side wins if both settings hold the same text.
double Street_sides::sign_of(std::wstring_view side) const {
    return equals_ignoring_case(side, right) ? -1 : equals_ignoring_case(side, left) ? 1 : 0;
}

void Plugin_interpolate::read_settings_(Property_set& settings, const Field_positions&) {
    const auto reference = locator_spatial_reference(settings);
    sides_.initialize(settings, reference);
    sides_.placement.geographic =
        reference->get_coordinate_system_type() == Geometry::Spatial_reference::geographic;
}

void Plugin_interpolate::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    const std::size_t count = argument_count(parameters);
    if (count < 3 || count > 5)
        throw_wrong_setting();
    const Variant street = argument(parameters, 0);
    if (street.type() != Variant::Variant_type::geometry)
        throw_wrong_argument();
    const Variant along = argument(parameters, 1);
    // No percentage means the middle of the street. Others are held to its ends, so 150 counts as
    // 100 and -10 as 0.
    const double percentage = along.is_empty() ? 50 : std::clamp(along.to_double(), 0.0, 100.0);

    // The copy keeps the optional arguments of one call from reaching the next.
    Arc_placement placement = sides_.placement;
    const double sign = sides_.sign_of(argument(parameters, 2).to_wstring());
    // An offset given as an argument still gets its sign from the side, but it is not converted,
    // so it must be in the units of the reference.
    placement.side_offset =
        sign * (count > 3 ? argument(parameters, 3).to_double() : placement.side_offset);
    if (count > 4)
        placement.end_offset = argument(parameters, 4).to_double();
    result = Variant(arc_calc_along(street.geometry(), placement, percentage / 100));
}

void Plugin_generate_houses_from_range::read_settings_(Property_set& settings,
                                                       const Field_positions& fields) {
    const auto field = [&](const char* name) {
        return position_of_field(fields, setting_or(settings, name, L"").to_wstring());
    };
    from_field_ = field("FromField");
    to_field_ = field("ToField");
    side_field_ = field("SideField");
    const auto reference = locator_spatial_reference(settings);
    sides_.initialize(settings, reference);
    sides_.placement.geographic = is_unprojected(*reference);
}

void Plugin_generate_houses_from_range::calculate(Value_buffer* parameters, Property_set*,
                                                  Variant& result) {
    result = {};
    if (argument_count(parameters) != 3)
        throw_wrong_argument();
    const Variant source = argument(parameters, 2);
    Candidate& street = as_candidate(source);
    const auto range = House_range::USPS_range_parse(argument(&street, from_field_).to_wstring(),
                                                     argument(&street, to_field_).to_wstring());
    // A range that cannot be parsed is no error; the street then gives no house, and result stays
    // empty.
    if (!range)
        return;

    const Variant place = argument(parameters, 0);
    if (place.type() != Variant::Variant_type::geometry)
        throw_wrong_argument();
    const Geometry::Point_2D location = as_point(place.geometry().get()).get_xy();
    const double distance = argument(parameters, 1).to_double();
    const auto line = geometry_of_record(street);
    if (!line)
        throw_wrong_argument();
    if (!may_be_near_(*line, location, distance))
        return;

    Arc_placement placement = sides_.placement;
    placement.side_offset *= sides_.sign_of(argument(&street, side_field_).to_wstring());
    const Closest_house house =
        range_arc_find_closest(range->first, range->last, location, *line, placement);
    // The comparison is strict, so a house exactly at the limit is dropped. Negating it, rather
    // than testing for >=, drops a NaN distance too.
    if (house.point.is_empty() || !(house.distance < distance))
        return;

    auto candidate = new_candidate_at(house.point);
    candidate->add_source_candidate(source.candidate());
    // The search works on plain numbers, and text_of turns the winner back into a house text, such
    // as N12W151 for the range N12W101 to N12W201.
    candidate->set_property("House", Variant(range->text_of(house.number)));
    candidate->set_property("Pct_along", Variant(house.ratio));
    candidate->set_property("Distance", Variant(house.distance));
    candidate->set_property("X", Variant(house.point.get_x()));
    candidate->set_property("Y", Variant(house.point.get_y()));
    result = Variant(std::move(candidate));
}

// A cheap test that spares distant streets the search of their range. A house may stand the side
// offset away from the line, and the point the distance away from the house, so the box around the
// line grows by both. In degrees the reach along x is widened by the latitude: at 60° the cosine
// is 0.5, so x gets twice the reach of y.
bool Plugin_generate_houses_from_range::may_be_near_(const Geometry::Geometry& line,
                                                     Geometry::Point_2D location,
                                                     double distance) const {
    const double reach = std::abs(sides_.placement.side_offset) + distance;
    const double x_scale =
        sides_.placement.geographic ? std::cos(location.y * radians_per_degree) : 1;
    return line.get_envelope_2D().get_inflated(reach / x_scale, reach).contains(location);
}

void Plugin_intersection::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 2)
        throw_wrong_setting();
    const Variant first = argument(parameters, 0);
    const Variant second = argument(parameters, 1);
    if (first.type() != Variant::Variant_type::array || second.type() != first.type())
        throw_wrong_argument();
    // An empty array leaves result as it came, whereas two arrays without a common vertex give an
    // empty array.
    if (first.items().empty() || second.items().empty())
        return;

    const Int_nodes nodes = get_intersection_nodes_from_search_result(first);
    const Int_nodes others = get_intersection_nodes_from_search_result(second);
    std::vector<Variant> crossings;
    // The map is walked by x, then y, then z, so the crossings come in that order, whatever the
    // order of the streets.
    for (const auto& [place, node] : nodes) {
        const auto other = others.find(place);
        if (other == others.end())
            continue;
        for (const Int_node_info::Entry& a : node.entries) {
            for (const Int_node_info::Entry& b : other->second.entries)
                crossings.push_back(new_intersection(node.point, a, b));
        }
    }
    result = Variant(std::move(crossings));
}

void Plugin_reverse_intersection::read_settings_(Property_set& settings,
                                                 const Field_positions& fields) {
    geographic_ = is_unprojected(*locator_spatial_reference(settings));
    Variant names = setting_or(settings, "FeatureNameFields", Variant());
    names.change_type(Variant::Variant_type::array);
    name_fields_.clear();
    for (const Variant& name : names.items())
        name_fields_.push_back(position_of_field(fields, trim(name.to_wstring())));
}

// The old state goes before the arguments are checked, so a throw leaves nothing of the last
// session behind. The x scale is taken once, at the latitude of the point.
void Plugin_reverse_intersection::start_session(Value_buffer* parameters) {
    best_.reset();
    pending_ends_.clear();
    best_distance_ = std::numeric_limits<double>::max();
    if (argument_count(parameters) != 2)
        throw_wrong_argument();
    location_ = as_point(argument(parameters, 0).geometry().get()).get_xy();
    search_distance_ = argument(parameters, 1).to_double();
    x_scale_ = geographic_ ? std::cos(location_.y * radians_per_degree) : 1;
}

void Plugin_reverse_intersection::calculate(Value_buffer* parameters, Property_set*, Variant&) {
    if (argument_count(parameters) != 1)
        throw_wrong_argument();
    const Variant source = argument(parameters, 0);
    Candidate& street = as_candidate(source);
    std::vector<Variant> names;
    for (const std::size_t field : name_fields_)
        names.push_back(argument(&street, field));
    // One name that is filled in is enough to keep a street. If there are no name fields, all_of
    // holds for the empty list and every street is passed over.
    if (std::ranges::all_of(names,
                            [](const Variant& name) { return trim(name.to_wstring()).empty(); }))
        return;

    for (const Geometry::Point& end : ends_of_street(geometry_of_record(street).get())) {
        const double distance = approx_geo_dist(location_, end.get_xy_unchecked(), x_scale_);
        // An end no nearer than the best meeting cannot improve on it, so the earlier one stays on
        // a tie. An end exactly at the search distance still counts.
        if (distance < best_distance_ && distance <= search_distance_)
            add_end_({end, distance, source.candidate(), names});
    }
}

// One end for each vertex is enough: a later end with other names makes a meeting with it, and one
// with the same names adds nothing. As calculate passes in only ends nearer than best_distance_, a
// meeting found here is the new best without another comparison.
void Plugin_reverse_intersection::add_end_(Street_end end) {
    const auto partner = std::ranges::find_if(pending_ends_, [&](const Street_end& other) {
        return other.point.is_equal_xy(end.point.get_xy());
    });
    if (partner == pending_ends_.end()) {
        pending_ends_.push_back(std::move(end));
    } else if (partner->names != end.names) {
        best_ = new_candidate_at(partner->point);
        best_->add_source_candidate(partner->street);
        best_->add_source_candidate(end.street);
        best_distance_ = end.distance;
        // Ends farther away than this meeting can no longer win, and dropping them keeps the
        // search above short. Erasing invalidates partner, so it has to come last.
        std::erase_if(pending_ends_,
                      [&](const Street_end& other) { return other.distance > best_distance_; });
    }
}

// Without a meeting, result stays as it came. Clearing the rest lets go of the streets now and not
// at the next start_session.
void Plugin_reverse_intersection::finish_session(Property_set*, Variant& result) {
    if (best_)
        result = Variant(std::move(best_));
    best_.reset();
    pending_ends_.clear();
}

} // namespace Vorl_runtimecore::Geocoding
