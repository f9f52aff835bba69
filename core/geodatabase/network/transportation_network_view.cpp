// The view's construction, its topology and its features.

#include "core/geodatabase/network/transportation_network_view.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/element_ids.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"

namespace Vorl_runtimecore::Geodatabase {

using View = Transportation_network_view;
using namespace Network_ids;

namespace {

// The view's object_id is wider than the index's, so this direction cannot lose anything; the
// reverse conversion below needs a check first.
View::Source_object to_source_object(Memory_mapped_network_index::Source_oid object) {
    return {object.source_index, object.object_id};
}

// The cast to 32 bits keeps the value only if the object has passed is_source_object_, which
// limits object_id to INT32_MAX. Callers check before they come here.
Memory_mapped_network_index::Source_oid to_source_oid(const View::Source_object& object) {
    return {object.source_index, std::int32_t(object.object_id)};
}

// A NaN fails both comparisons, so it is refused along with positions outside 0 to 1. Both ends
// are included.
bool is_fraction(double position) {
    return position >= 0 && position <= 1;
}

// How far a position lies on the way from `start` to `end`. The smaller share is always computed
// from the larger, so that those of the two directions add up to exactly 1.
double get_share(double position, double start, double end) {
    // A piece of no length would give a division by zero. The middle stands for it, and 1 - 0.5 is
    // the same share seen from the other direction.
    if (start == end)
        return 0.5;
    // For position 0.3 on a piece from 0.2 to 0.6 the first share is 0.25, so the result is taken
    // from the other side as 1 - 0.3 / 0.4. For 0.5 the first share is 0.75 and is returned as it
    // is.
    const double share = (position - start) / (end - start);
    return share >= 0.5 ? share : 1 - (end - position) / (end - start);
}

} // namespace

// An attribute takes two weight slots and the system slots follow them: with 5 attributes the
// first system slot is 10. The pointer arguments may be null, which skips their step and leaves
// the defaults. The steps in the body build on each other, so their order matters.
View::Transportation_network_view(const std::shared_ptr<Transportation_network>& network,
                                  Backtrack_policy backtrack_policy,
                                  const std::vector<std::int32_t>* restrictions,
                                  const Parameter_values* parameter_values,
                                  const Network_barriers* barriers,
                                  const Network_cost_adjustments* adjustments)
    : network_(network), definition_(network->get_definition()),
      index_(std::make_unique<Memory_mapped_network_index::Network_index>(
          network->get_schema(), network->get_file_sections())),
      first_system_slot_(2 * definition_.get_attribute_count()),
      backtrack_policy_(backtrack_policy) {
    const auto& [junctions, edges, turns] = network->get_schema().elements;
    // A stored edge counts twice, once for each direction, so 10 stored edges give eids for 20
    // directed ones. Junctions and turns have no direction and keep their stored counts.
    element_counts_ = {junctions.count, 2 * edges.count, turns.count};
    // Without a time zone attribute the slot keeps its initial value, and get_time_zone_ takes a
    // negative slot to mean that there is none. An attribute with index 3 has slot 6.
    if (const std::string& name = definition_.get_time_zone_attribute_name(); !name.empty())
        time_zone_slot_ = 2 * definition_.find_attribute(name); // the network has checked it

    // The states are added in the definition's order, so that one attribute index serves both
    // attributes_ and the definition's list. set_parameter_values_ relies on this.
    attributes_.reserve(definition_.get_attributes().size());
    for (const auto& attribute : definition_.get_attributes()) {
        Attribute_state& state = attributes_.emplace_back();
        state.usage = attribute.usage_type;
        for (const auto& parameter : attribute.parameters)
            state.parameters.emplace(parameter.name, parameter.value);
        // The penalty factor is a copy of the restriction usage parameter's default, kept as a
        // double beside the parameters. Attributes without such a parameter keep the state's
        // initial factor.
        if (const auto* usage = attribute.find_restriction_usage_parameter())
            state.penalty_factor = usage->value.as_double();
    }
    // The evaluators receive a view that is still under construction, so what they may read from
    // it has to be set above. They must exist before parameter values are applied, because
    // set_parameter_values_ hands each accepted value on to them.
    evaluators_ = std::make_unique<Transportation_network_evaluators>(*this, *index_);
    // The cast goes from one enumeration to another by number, so the view's and the index's
    // backtrack policies must keep matching values.
    index_->set_backtrack_policy(
        Memory_mapped_network_index::Network_index::Backtrack_policy(backtrack_policy));
    if (parameter_values)
        set_parameter_values_(*parameter_values);
    // An empty list is not the same as a null pointer: it replaces in_use_restrictions_ with
    // nothing and is still separated, while null skips both steps.
    if (restrictions) {
        in_use_restrictions_ = *restrictions;
        separate_in_use_restrictions_();
    }
    if (barriers)
        add_barriers_(*barriers);
    if (adjustments)
        adjust_costs_(*adjustments);
}

// Defined here and not in the view's header because destroying the evaluators needs their complete
// type. Their header includes the view's, so the view's header cannot include theirs in turn.
View::~Transportation_network_view() = default;

void View::throw_invalid_argument_(const char* operation) {
    throw Common::Invalid_argument_exception(operation, this_library);
}

// Entries are applied one by one in the given order, so the last of two entries for the same
// parameter wins. A bad entry throws after those before it have taken effect; during construction
// that ends the view as a whole.
void View::set_parameter_values_(const Parameter_values& values) {
    constexpr const char* problem =
        "Transportation_network_view (invalid attribute parameter value)";
    for (const auto& [attribute, name, value] : values) {
        // This check has to come before the index is used on attributes_ and on the definition's
        // attributes.
        require_(is_attribute_(attribute), problem);
        Attribute_state& state = attributes_[attribute];
        // The parameters and their types are fixed by the definition. An unknown name is refused
        // instead of added, and a value of another type is refused instead of converted.
        const auto stored = state.parameters.find(name);
        require_(stored != state.parameters.end() && stored->second.get_type() == value.get_type(),
                 problem);
        stored->second = value;
        // The factor copied in the constructor must follow its parameter, or the restriction would
        // go on using the old penalty.
        const auto* usage =
            definition_.get_attributes()[attribute].find_restriction_usage_parameter();
        if (usage && usage->name == name)
            state.penalty_factor = value.as_double();
        // The evaluators are told last, so they receive just those values whose attribute, name
        // and type have been checked.
        evaluators_->set_attribute_parameter_value(attribute, name, value);
    }
}

// The upper limit is what lets to_source_oid narrow the id to 32 bits without changing it.
bool View::is_source_object_(const Source_object& object) const {
    return object.source_index >= 0 && object.source_index < definition_.get_source_count() &&
           object.object_id >= 0 && object.object_id <= INT32_MAX;
}

// Unlike the lookups below, this answers false for an object that cannot exist and does not throw,
// so it can be used to test objects before asking for their elements.
bool View::has_elements(const Source_object& object) const {
    if (!is_source_object_(object))
        return false;
    const Element_type type = definition_.get_sources()[object.source_index].element_type;
    // An object the index does not know ends here. One that it knows may still have no elements,
    // which is why the lookups by type follow.
    if (!index_->has_source_oid(type, to_source_oid(object)))
        return false;
    // Junction eids start at 1, so a smaller result means that the object has no junction.
    if (type == Element_type::junction)
        return get_junction_for_source_object(object) >= 1;
    // Hyperedges are left out, as in get_edges_for_source_object without include_hyperedges.
    return type == Element_type::edge ? !get_pieces_(object, false).empty()
                                      : !get_turns_for_source_object(object).empty();
}

std::int64_t View::get_element_count(Element_type type) const {
    // The conversion to an unsigned type turns a negative value into a huge one, so a single
    // comparison guards both ends of the array.
    require_(std::size_t(type) < 3, "Transportation_network_view::get_element_count");
    return element_counts_[std::size_t(type)];
}

std::int32_t View::get_max_valence() const {
    return network_->get_schema().max_adjacency_count;
}

std::int32_t View::get_max_edge_hierarchy_value() const {
    return index_->get_max_edge_hierarchy_value();
}

// The value is stored once for an edge, so both of its directions have the same hierarchy.
std::int32_t View::get_edge_hierarchy_value(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_edge_hierarchy_value");
    return index_->get_edge_hierarchy_value(to_stored_edge(edge));
}

// The direction is part of the eid: odd ones run along the digitized line, even ones against it.
Edge_direction View::get_edge_direction(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_edge_direction");
    return is_along(edge) ? Edge_direction::along_digitized : Edge_direction::against_digitized;
}

// Goes through the stored edge, which the two directions share. Applying it twice gives back the
// first edge.
std::int64_t View::get_edge_in_other_direction(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_edge_in_other_direction");
    return to_directed_edge(to_stored_edge(edge), !is_along(edge));
}

// Reads by stored edge, so both directions get the same value. Where a value depends on the
// direction, as azimuths do, the caller has to turn it round. The caller also checks the edge.
double View::get_system_value_(std::int64_t edge, int slot) const {
    return index_->get_weight_value(Element_type::edge, to_stored_edge(edge),
                                    first_system_slot_ + slot);
}

std::pair<std::int64_t, std::int64_t> View::get_from_to_junctions(std::int64_t edge) const {
    constexpr const char* operation = "Transportation_network_view::get_from_to_junctions";
    require_(is_edge_(edge), operation);
    // The piece holds its junctions in digitized order, hence the swap below for an edge against
    // it. An edge for which the index finds no piece throws under this method's name.
    const Edge_info piece = get_piece_(edge, operation);
    if (is_along(edge))
        return {piece.from_junction, piece.to_junction};
    return {piece.to_junction, piece.from_junction};
}

std::pair<double, double> View::get_from_to_azimuths(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_from_to_azimuths");
    // Azimuths are stored in 256ths of a circle, so 64 means 90 degrees.
    const double from = get_system_value_(edge, from_azimuth_slot) * (360.0 / 256);
    const double to = get_system_value_(edge, to_azimuth_slot) * (360.0 / 256);
    // Adding or subtracting 180 by case keeps the result from 0 to below 360. An edge against the
    // line starts at its end: with stored 90 and 180 degrees, along gives (90, 180) and against
    // gives (0, 270).
    const auto turned = [](double azimuth) { return azimuth + (azimuth < 180 ? 180 : -180); };
    return is_along(edge) ? std::pair(from, to) : std::pair(turned(to), turned(from));
}

Geometry::Point_2D View::get_junction_coordinates(std::int64_t junction) const {
    require_(is_element_(Element_type::junction, junction),
             "Transportation_network_view::get_junction_coordinates");
    const auto read = [&](int slot) {
        return index_->get_weight_value(Element_type::junction, std::int32_t(junction),
                                        first_system_slot_ + slot);
    };
    return {read(x_slot), read(y_slot)};
}

// The coordinates are in the network's own unit, so its radians per unit are needed for the
// conversion. The junction is checked by get_junction_coordinates.
Network_place View::get_junction_place(std::int64_t junction) const {
    const auto [x, y] = get_junction_coordinates(junction);
    return to_network_place(x, y, network_->get_radians_per_unit());
}

View::Turn_participation_type View::get_turn_participation_type(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_turn_participation_type");
    // This slot decides first: the interior slot counts just for edges that take part in a turn.
    if (get_system_value_(edge, in_turn_slot) == 0)
        return Turn_participation_type::none;
    return get_system_value_(edge, interior_slot) == 0 ? Turn_participation_type::exterior
                                                       : Turn_participation_type::interior;
}

bool View::get_edge_is_hyperedge(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_edge_is_hyperedge");
    return get_system_value_(edge, hyperedge_slot) != 0;
}

double View::get_edge_freeflow_travel_time_in_minutes(std::int64_t edge) const {
    require_(is_edge_(edge),
             "Transportation_network_view::get_edge_freeflow_travel_time_in_minutes");
    // The free-flow time is taken from the profile of day 0 and does not depend on a day given by
    // the caller.
    const double seconds = index_->get_historical_profile(split_edge(edge), 0).free_flow_seconds;
    // A negative number is passed on undivided, so that -1 stays -1 and callers can still
    // recognise it.
    return seconds < 0 ? seconds : seconds / 60;
}

// Days run from 0 to 6, and another day throws just as a bad edge does.
std::int32_t View::get_edge_traffic_profile_id(std::int64_t edge, std::int32_t day_of_week) const {
    require_(is_edge_(edge) && day_of_week >= 0 && day_of_week <= 6,
             "Transportation_network_view::get_edge_traffic_profile_id");
    return index_->get_historical_profile(split_edge(edge), day_of_week).profile_id;
}

// Throws for an impossible object, but the index's answer for a possible one is passed on as it
// is. has_elements treats an answer below 1 as no junction.
std::int64_t View::get_junction_for_source_object(const Source_object& object) const {
    require_(is_source_object_(object),
             "Transportation_network_view::get_junction_for_source_object");
    return index_->get_eid_for_junction_source_oid(to_source_oid(object));
}

std::vector<std::int64_t> View::get_turns_for_source_object(const Source_object& object) const {
    require_(is_source_object_(object), "Transportation_network_view::get_turns_for_source_object");
    const std::vector<std::int32_t> turns =
        index_->get_eids_for_turn_source_oid(to_source_oid(object));
    // Copied because the index works with 32-bit ids and the view with 64-bit ones. Turn ids have
    // the same values in both.
    return {turns.begin(), turns.end()};
}

// Gives a reference to the index's own list, not a copy. The callers here finish with it before
// asking for another. They have also checked the object, which to_source_oid needs.
const std::vector<View::Edge_info>& View::get_pieces_(const Source_object& object,
                                                      bool hyperedges) const {
    return index_->get_edge_infos_for_source_oid(to_source_oid(object), hyperedges);
}

// Turns a missing piece into an exception that names the caller's operation, so callers can use
// the result without a test.
View::Edge_info View::get_piece_(std::int64_t edge, const char* operation) const {
    const std::optional<Edge_info> piece = index_->find_edge_info(to_stored_edge(edge));
    require_(piece.has_value(), operation);
    return *piece;
}

std::vector<View::Edge_position>
View::get_edges_for_source_object(const Source_object_position& position,
                                  bool include_hyperedges) const {
    const double at = position.position;
    require_(is_source_object_(position.source_object) && is_fraction(at),
             "Transportation_network_view::get_edges_for_source_object");
    std::vector<Edge_position> positions;
    for (const Edge_info& piece : get_pieces_(position.source_object, include_hyperedges)) {
        // Both ends belong to a piece. On a line split at 0.5, position 0.5 therefore lies on two
        // pieces and gives four results: shares 1 and 0 on the first piece, 0 and 1 on the second.
        if (at < piece.from_position || at > piece.to_position)
            continue;
        // The share is measured along the line, and the opposite edge gets the rest: position 0.1
        // on a piece from 0 to 0.4 gives 0.25 along and 0.75 against.
        const double share = get_share(at, piece.from_position, piece.to_position);
        positions.push_back({to_directed_edge(piece.edge, true), share});
        positions.push_back({to_directed_edge(piece.edge, false), 1 - share});
    }
    return positions;
}

std::vector<View::Edge_range> View::get_edges_for_source_object(const Source_object_range& range,
                                                                bool include_hyperedges) const {
    require_(is_source_object_(range.source_object) && is_fraction(range.from_position) &&
                 is_fraction(range.to_position),
             "Transportation_network_view::get_edges_for_source_object");
    // The order of the two positions chooses the direction of the edges returned. A range of no
    // length counts as along.
    const bool along = range.to_position >= range.from_position;
    // std::minmax returns references. Here they refer to the fields of `range`, which outlives
    // them.
    const auto [low, high] = std::minmax(range.from_position, range.to_position);
    std::vector<Edge_range> ranges;
    for (const Edge_info& piece : get_pieces_(range.source_object, include_hyperedges)) {
        const double start = piece.from_position;
        const double end = piece.to_position;
        // The comparisons are strict, so a piece that touches the range at one point stays in,
        // with a range of no length there.
        if (end < low || start > high)
            continue;
        // A piece whose end is covered gets exactly 0 or 1, without rounding. The maximum keeps
        // `to` from falling below `from`, since get_share may use a different formula for each. A
        // piece of no length that gets this far is covered whole.
        const double from = low <= start ? 0 : get_share(low, start, end);
        const double to = high >= end ? 1 : std::max(from, get_share(high, start, end));
        const std::int64_t edge = to_directed_edge(piece.edge, along);
        // Shares are measured along the line, so an edge against it needs them mirrored and
        // swapped. The range from 0.8 to 0.3 on an undivided line gives 0.3 and 0.8 here, and then
        // 0.2 to 0.7 on the edge against it.
        ranges.push_back(along ? Edge_range{edge, from, to} : Edge_range{edge, 1 - to, 1 - from});
    }
    return ranges;
}

View::Source_object View::get_source_object_for_junction(std::int64_t junction) const {
    require_(is_element_(Element_type::junction, junction),
             "Transportation_network_view::get_source_object_for_junction");
    return to_source_object(index_->get_source_oid(Element_type::junction, std::int32_t(junction)));
}

View::Source_object View::get_source_object_for_turn(std::int64_t turn) const {
    require_(is_element_(Element_type::turn, turn),
             "Transportation_network_view::get_source_object_for_turn");
    return to_source_object(index_->get_source_oid(Element_type::turn, std::int32_t(turn)));
}

View::Source_object View::get_source_object_for_edge(std::int64_t edge) const {
    require_(is_edge_(edge), "Transportation_network_view::get_source_object_for_edge");
    return to_source_object(index_->get_line_of_edge(to_stored_edge(edge)));
}

View::Source_object_position View::get_source_object_for_edge(const Edge_position& position) const {
    // A position is treated as a range of no length. Both of its ends come out equal, so either
    // one can be returned.
    const Source_object_range range =
        get_source_range_({position.eid, position.position, position.position},
                          "Transportation_network_view::get_source_object_position_for_edge");
    return {range.source_object, range.from_position};
}

View::Source_object_range View::get_source_object_for_edge(const Edge_range& range) const {
    return get_source_range_(range,
                             "Transportation_network_view::get_source_object_range_for_edge");
}

View::Source_object_range View::get_source_range_(const Edge_range& range,
                                                  const char* operation) const {
    require_(is_edge_range_(range), "Transportation_network_view::get_source_object_for_edge");
    const Source_object object = get_source_object_for_edge(range.eid);
    double start = 0;
    double end = 1;
    // An edge that is not partial covers its whole line, from 0 to 1, which saves looking up its
    // piece.
    if (get_system_value_(range.eid, partial_edge_slot) != 0) {
        const Edge_info piece = get_piece_(range.eid, operation);
        start = piece.from_position;
        end = piece.to_position;
    }
    // Position 0 on an edge is where its travel starts, which for an edge against the line is the
    // piece's end. On a piece from 0.2 to 0.6, the range 0.25 to 0.5 of that edge becomes 0.5 to
    // 0.4 on the line.
    if (!is_along(range.eid))
        std::swap(start, end);
    // std::lerp gives its end values exactly at 0 and 1, so a full edge range returns the piece's
    // own limits.
    return {object, std::lerp(start, end, range.from_position),
            std::lerp(start, end, range.to_position)};
}

// Zone 0 is the answer both when the network has no time zone attribute and when 0 is stored, and
// the two conversions below treat these alike.
std::int32_t View::get_time_zone_(Element_type type, std::int64_t eid) const {
    if (time_zone_slot_ < 0)
        return 0;
    return Attribute_value(index_->get_weight_value(type, to_stored_id(type, eid), time_zone_slot_))
        .as_int32();
}

// Clocks change only at full quarters. A search asks for each edge.
Common::Date_time::Duration View::get_device_offset_(Common::Date_time time) const {
    const std::time_t seconds = time.to_time_t();
    // The quarter is the cache's key: seconds 1800 to 2699 all fall into quarter 2 and share one
    // offset, so localtime_r runs just when the quarter differs from the last one.
    const std::int64_t quarter = seconds / 900;
    if (std::tm local{}; quarter != device_offset_.first && localtime_r(&seconds, &local))
        device_offset_ = {quarter, std::chrono::seconds(local.tm_gmtoff)};
    return device_offset_.second;
}

Common::Date_time View::convert_local_time_to_utc_time(Element_type type, std::int64_t eid,
                                                       Common::Date_time time) const {
    require_(is_element_(type, eid), "Transportation_network_view::convert_local_time_to_utc_time");
    const std::int32_t zone = get_time_zone_(type, eid);
    // The offset depends on the UTC time, which is not known yet. The inner call takes the local
    // time as UTC for a first guess, and the outer one looks again at the time so found. If +1 h
    // becomes +2 h at 01:00 UTC, local 01:30 first gives 23:30, where the offset is +1 h, and so
    // 00:30 UTC; a single look would be an hour off.
    if (zone == 0 && uses_device_clock_)
        return time - get_device_offset_(time - get_device_offset_(time));
    return network_->convert_local_time_to_utc_time(zone, time);
}

Common::Date_time View::convert_utc_time_to_local_time(Element_type type, std::int64_t eid,
                                                       Common::Date_time time) const {
    require_(is_element_(type, eid), "Transportation_network_view::convert_utc_time_to_local_time");
    const std::int32_t zone = get_time_zone_(type, eid);
    // One look is enough in this direction, as the given time is already UTC. Other zones, and
    // zone 0 when the device clock is not in use, are left to the network.
    if (zone == 0 && uses_device_clock_)
        return time + get_device_offset_(time);
    return network_->convert_utc_time_to_local_time(zone, time);
}

} // namespace Vorl_runtimecore::Geodatabase
