// A view's costs with their adjustments, and its other attribute values.

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/element_ids.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"
#include "core/geodatabase/network/transportation_network_view.h"
#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

using View = Transportation_network_view;
using namespace Network_ids;

// Adjustments of one junction collect in one record, with added costs summed and factors
// multiplied, so their order does not matter: adding 3, scaling by 2 and adding 2 leaves an added
// cost of 5 and a factor of 2. The three edge lists go through adjust_cost_, a whole edge as the
// range 0 to 1 and a position as a range with equal ends.
void View::adjust_costs_(const Network_cost_adjustments& adjustments) {
    for (const auto& [junction, adjustment] : adjustments.junctions) {
        require_(is_attribute_(adjustment.attribute, Attribute_type::cost),
                 "Transportation_network_view::adjust_cost");
        // The record is made on first use, even for an added cost of 0 or a factor of 1, and from
        // then on are_junctions_free answers false for this attribute.
        Junction_adjustment& sum = attributes_[adjustment.attribute].junction_adjustments[junction];
        if (adjustment.type == Cost_adjustment_type::add_cost)
            sum.added_cost += adjustment.value;
        else
            sum.factor *= adjustment.value;
    }
    for (const auto& [edge, adjustment] : adjustments.edges)
        adjust_cost_({edge, 0, 1}, adjustment);
    for (const auto& [at, adjustment] : adjustments.edge_positions)
        adjust_cost_({at.eid, at.position, at.position}, adjustment);
    for (const auto& [range, adjustment] : adjustments.edge_ranges)
        adjust_cost_(range, adjustment);
}

// Adjustments are kept under the directed edge, so one for edge 2e - 1 leaves 2e as it was.
// Scaling needs a stretch and is passed over at a single point. Adding needs a single point and
// throws on a stretch, and therefore on a whole edge too.
void View::adjust_cost_(const Edge_range& range, const Cost_adjustment& adjustment) {
    require_(is_edge_range_(range) && is_attribute_(adjustment.attribute, Attribute_type::cost),
             "Transportation_network_view::adjust_cost_for_edge_range");
    auto& by_edge = attributes_[adjustment.attribute].edge_adjustments;
    const bool is_point = range.from_position == range.to_position;
    if (adjustment.type != Cost_adjustment_type::add_cost) {
        // A factor of 1, like an added cost of 0 below, makes no entry. An attribute without
        // entries skips the lookup and the work on lengths in get_adjusted_edge_range_cost_.
        if (!is_point && adjustment.value != 1)
            by_edge[range.eid].scale(range.from_position, range.to_position, adjustment.value);
    } else if (!is_point) {
        throw Common::Internal_error_exception(
            "Cost_adjustment_type::add_cost can only be applied for an edge range with "
            "from_position == to_position.",
            this_library);
    } else if (adjustment.value != 0) {
        by_edge[range.eid].added_costs[range.from_position] += adjustment.value;
    }
}

// Cuts the steps at both ends of the range and multiplies those in between. From {0: 1, 1: 1},
// scaling 0.2 to 0.6 by 2 gives {0: 1, 0.2: 2, 0.6: 1, 1: 1}; scaling 0.4 to 1 by 3 then gives {0:
// 1, 0.2: 2, 0.4: 6, 0.6: 3, 1: 1}. The step at 1 only closes the list and keeps its factor of 1.
void View::Edge_adjustments::scale(double from, double to, double factor) {
    const auto split_at = [&](double position) {
        // The step before upper_bound is the one that holds at the position, and it exists because
        // there is a step at 0. A new step copies its factor, so that a cut alone changes no cost;
        // emplace leaves a step that is already there untouched.
        return factors.emplace(position, std::prev(factors.upper_bound(position))->second).first;
    };
    // Inserting into a std::map keeps iterators valid, so the second cut does not disturb the
    // first.
    for (auto step = split_at(from), end = split_at(to); step != end; ++step)
        step->second *= factor;
}

template <class Get_share>
double View::Edge_adjustments::apply(double from, double to, double cost,
                                     Get_share get_share) const {
    // Splits the cost over the steps by their shares of the range's length. With factors {0: 1,
    // 0.5: 2, 1: 1}, even lengths and a cost of 10 for 0.25 to 0.75, each half carries 5, and the
    // total is 5 + 10 = 15. A range of a single point skips the loop and costs only what is added
    // there.
    double total = 0;
    const double whole = get_share(to) - get_share(from);
    // The body reads the step after the current one. That stays within the map because `to` is at
    // most 1 and the step at 1 is never below it.
    for (auto step = factors.begin(); step->first < to && from < to;) {
        const auto [start, factor] = *step++;
        const double first = std::max(start, from);
        const double last = std::min(step->first, to);
        // A negative factor on any stretch that the range really overlaps closes the whole range.
        // Touching such a stretch at one end does not.
        if (first < last && factor < 0)
            return -1;
        // Without any length there is nothing to divide by, so the scaled part then adds nothing.
        if (first < last && whole > 0)
            total += (get_share(last) - get_share(first)) / whole * cost * factor;
    }
    // Added costs are not scaled. As both ends count, a cost at 0.5 belongs to the range 0 to 0.5
    // and to 0.5 to 1 alike.
    for (auto point = added_costs.lower_bound(from); point != added_costs.upper_bound(to); ++point)
        total += point->second;
    return total;
}

// No adjustment makes an element usable that is not.
inline double View::get_adjusted_junction_cost_(std::int64_t junction, std::int32_t attribute,
                                                double cost) const {
    // The test for a negative cost comes before the arithmetic, since -1 with an added cost of 5
    // would otherwise become 4 and open the junction. A cost of 10 with a factor of 2 and an added
    // cost of 5 gives 25.
    const auto& adjustments = attributes_[attribute].junction_adjustments;
    if (adjustments.empty() || cost < 0)
        return cost;
    const auto found = adjustments.find(junction);
    return found == adjustments.end() ? cost
                                      : cost * found->second.factor + found->second.added_cost;
}

inline double View::get_adjusted_edge_range_cost_(const Edge_range& range, std::int32_t attribute,
                                                  double cost) const {
    const auto& adjustments = attributes_[attribute].edge_adjustments;
    if (adjustments.empty() || cost < 0)
        return cost;
    // The range goes on in plain positions, as the steps and added costs are keyed by them; the
    // lambda turns positions into shares of length only where apply weighs a stretch.
    const auto found = adjustments.find(range.eid);
    return found == adjustments.end()
               ? cost
               : found->second.apply(
                     range.from_position, range.to_position, cost,
                     [&](double position) { return get_length_share_(range.eid, position); });
}

// This is the raw weight from the index. Adjustments and the conversion to the attribute's data
// type are left to the callers.
inline double View::get_stored_value_(Element_type type, std::int64_t eid,
                                      std::int32_t attribute) const {
    return index_->get_weight_value(type, to_stored_id(type, eid),
                                    get_attribute_slot(type, eid, attribute));
}

// The ends need no lengths, so costs of whole, unadjusted edges never read a shape. Other
// positions fill edge_lengths_ on first use; since this const method writes to it, threads cannot
// share a view.
double View::get_length_share_(std::int64_t edge, double position) const {
    if (position == 0 || position == 1)
        return position;
    // Both directions share one entry, measured in the digitized direction.
    const std::int32_t stored = to_stored_edge(edge);
    auto known = edge_lengths_.find(stored);
    if (known == edge_lengths_.end())
        known =
            edge_lengths_.emplace(stored, read_edge_lengths_(to_directed_edge(stored, true))).first;
    const auto& [feature, start, end] = known->second;
    if (feature.are_positions())
        return position;
    const double before = feature.get_length(start);
    const double whole = feature.get_length(end) - before;
    if (whole == 0)
        return position;
    // Against the digitized direction the position is mirrored, and the share is mirrored back.
    // For an edge from 0.2 to 0.6 of its feature, position 0.25 against it lies at 0.2 + 0.75 *
    // 0.4 = 0.5. If 70 of the edge's 100 units of length lie before that point, the share is 1 -
    // 0.7 = 0.3.
    const double at = std::lerp(start, end, is_along(edge) ? position : 1 - position);
    const double share = (feature.get_length(at) - before) / whole;
    return is_along(edge) ? share : 1 - share;
}

// An edge whose lengths cannot be told gets a default Edge_lengths, for instance when its feature
// has no row or no polyline. The caller caches that too, so the table is not asked again.
View::Edge_lengths View::read_edge_lengths_(std::int64_t edge) const {
    // The cost of a hyperedge goes by positions on the edges that it spans.
    if (network_->get_radians_per_unit() == 0 || get_edge_is_hyperedge(edge))
        return {};

    const auto [object, start, end] = get_source_object_for_edge(Edge_range{edge, 0, 1});
    // The lock is held until the method returns, and so covers the query and the reading of its
    // row.
    const auto lock = network_->lock_tables();
    const auto table = network_->get_table_for_source(object.source_index);
    const std::string shape = table->describe().get_field_name(Value_type::geometry);
    Query_filter filter(Sqlite_rs::quote_bare_name(shape), "");
    filter.set_ids({object.object_id});
    Cursor rows = table->query(filter);
    const auto line = rows.next()
                          ? std::dynamic_pointer_cast<Geometry::Polyline>(rows[0].get_geometry())
                          : nullptr;
    if (!line)
        return {};
    Edge_lengths lengths{Ground_lengths(*line, network_->get_radians_per_unit()), start, end};
    // Lengths that do not grow from start to end would make the shares meaningless, so they are
    // dropped.
    return lengths.feature.get_length(start) < lengths.feature.get_length(end) ? lengths
                                                                               : Edge_lengths();
}

// These two take the arguments of a time, or none.
template <class... Time>
double View::get_point_cost_(Element_type type, std::int64_t eid, std::int32_t attribute,
                             const char* operation, Time... time) const {
    // Without an evaluator the stored value holds, whatever the time. `if constexpr` leaves out
    // the call that does not fit the number of time arguments. Only junctions are adjusted here:
    // turns have no adjustments, and edges go through get_range_cost_.
    require_(is_element_(type, eid) && is_attribute_(attribute, Attribute_type::cost), operation);
    const auto* evaluator = evaluators_->get_evaluator(type, attribute, eid);
    double cost = 0;
    if (!evaluator)
        cost = get_stored_value_(type, eid, attribute);
    else if constexpr (sizeof...(time) > 0)
        cost = evaluator->get_value_at_time(eid, time...).as_double();
    else
        cost = evaluator->get_value(eid).as_double();
    return type == Element_type::junction ? get_adjusted_junction_cost_(eid, attribute, cost)
                                          : cost;
}

template <class... Time>
double View::get_range_cost_(const Edge_range& range, std::int32_t attribute, const char* operation,
                             Time... time) const {
    require_(is_edge_range_(range) && is_attribute_(attribute, Attribute_type::cost), operation);
    const auto* evaluator = evaluators_->get_evaluator(Element_type::edge, attribute, range.eid);
    Edge_range part = range; // by lengths on the ground
    const bool is_whole = range.from_position == 0 && range.to_position == 1;
    // A single point and a whole edge span shares of 0 and 1 whatever the lengths are, so neither
    // needs the shape.
    if (!is_whole && range.from_position < range.to_position) {
        part.from_position = get_length_share_(range.eid, range.from_position);
        part.to_position = get_length_share_(range.eid, range.to_position);
    }
    double cost = 0;
    if (!evaluator) {
        cost = get_stored_value_(Element_type::edge, range.eid, attribute);
        // A stored cost of 10 over shares 0.3 to 0.8 gives 5. A negative cost is not multiplied,
        // because at a single point -1 times 0 would no longer be negative and the closed edge
        // would seem usable.
        cost *= cost < 0 ? 1 : part.to_position - part.from_position;
    } else if constexpr (sizeof...(time) > 0) {
        cost = evaluator->get_value_at_time(part, time...).as_double();
    } else {
        cost = evaluator->get_value(part).as_double();
    }
    // The original range is passed, not `part`: apply converts positions to shares itself, and
    // converting twice would misplace the steps.
    return get_adjusted_edge_range_cost_(range, attribute, cost);
}

double View::get_junction_cost(std::int64_t junction, std::int32_t attribute) const {
    return get_point_cost_(Element_type::junction, junction, attribute,
                           "Transportation_network_view::get_junction_cost");
}

double View::get_turn_cost(std::int64_t turn, std::int32_t attribute) const {
    return get_point_cost_(Element_type::turn, turn, attribute,
                           "Transportation_network_view::get_turn_cost");
}

double View::get_edge_cost(const Edge_range& range, std::int32_t attribute) const {
    return get_range_cost_(range, attribute, "Transportation_network_view::get_edge_cost");
}

// The time and its usage reach only an evaluator, so a stored cost is the same here as in
// get_junction_cost.
double View::get_junction_cost_at_time(std::int64_t junction, std::int32_t attribute,
                                       Common::Date_time time, Time_usage usage) const {
    return get_point_cost_(Element_type::junction, junction, attribute,
                           "Transportation_network_view::get_junction_cost_at_time", time, usage);
}

double View::get_turn_cost_at_time(std::int64_t turn, std::int32_t attribute,
                                   Common::Date_time time, Time_usage usage) const {
    return get_point_cost_(Element_type::turn, turn, attribute,
                           "Transportation_network_view::get_turn_cost_at_time", time, usage);
}

double View::get_edge_cost_at_time(const Edge_range& range, std::int32_t attribute,
                                   Common::Date_time time, Time_usage usage) const {
    return get_range_cost_(range, attribute, "Transportation_network_view::get_edge_cost_at_time",
                           time, usage);
}

// A wrong attribute gives false instead of throwing, and must be ruled out first because the next
// test indexes attributes_. Any doubt also gives false: an adjustment of any value, or a value
// that is not stored.
bool View::are_junctions_free(std::int32_t attribute) const {
    return is_attribute_(attribute, Attribute_type::cost) &&
           attributes_[attribute].junction_adjustments.empty() &&
           evaluators_->are_all_values_stored(Element_type::junction, attribute) &&
           index_->is_constant_false_weight_value(
               Element_type::junction, get_attribute_slot(Element_type::junction, -1, attribute));
}

bool View::has_least_cost_for_distance(std::int32_t attribute) const {
    return network_->get_least_costs().has(attribute);
}

// The result must not exceed the true cost of any usable edge, so every reduction is taken as if
// it held everywhere at once. The cases that give 0 return before the network's least costs are
// asked for.
double View::get_least_cost_for_distance(std::int32_t attribute) const {
    require_(is_attribute_(attribute, Attribute_type::cost),
             "Transportation_network_view::get_least_cost_for_distance");
    if (!evaluators_->are_all_values_stored(Element_type::edge, attribute))
        return 0;
    double factor = 1 - 1e-9; // for what sums of costs lose by rounding
    // Penalties above 1 count as 1, since an edge may be free of that restriction. Soft factors of
    // 0.8, 0.5 and 3 give 0.4.
    for (const std::int32_t restriction : restrictions_[int(Element_type::edge)].soft)
        factor *= std::min(1.0, attributes_[restriction].penalty_factor);
    double least_factor = 1;
    for (const auto& [edge, adjustments] : attributes_[attribute].edge_adjustments) {
        // Starting from 1 accounts for edges without adjustments. Negative factors are skipped
        // because they close a stretch and make nothing cheaper.
        for (const auto& [position, scale] : adjustments.factors)
            least_factor = scale < 0 ? least_factor : std::min(least_factor, scale);
        for (const auto& [position, added_cost] : adjustments.added_costs) {
            // A positive added cost only raises what an edge costs, but a negative one is not tied
            // to distance, so no rate per unit of distance would hold.
            if (added_cost < 0)
                return 0;
        }
    }
    return factor * least_factor *
           network_->get_least_costs().get(attribute, definition_.get_attribute_count(),
                                           network_->get_radians_per_unit(), network_->get_schema(),
                                           network_->get_file_sections());
}

bool View::are_attribute_values_time_aware(Element_type type, std::int32_t attribute) const {
    require_(std::size_t(type) < 3 && is_attribute_(attribute),
             "Transportation_network_view::are_attribute_values_time_aware");
    return evaluators_->are_values_time_aware(type, attribute);
}

// The first call checks the attribute, so a wrong one throws here as well.
bool View::are_attribute_values_time_aware(std::int32_t attribute) const {
    return are_attribute_values_time_aware(Element_type::edge, attribute) ||
           are_attribute_values_time_aware(Element_type::junction, attribute) ||
           are_attribute_values_time_aware(Element_type::turn, attribute);
}

Attribute_value View::get_attribute_value(Element_type type, std::int64_t eid,
                                          std::int32_t attribute) const {
    constexpr const char* operation = "Transportation_network_view::get_attribute_value";
    require_(is_element_(type, eid) && is_attribute_(attribute), operation);
    const bool is_edge = type == Element_type::edge;
    // Costs are handled first so that they include adjustments; edges are taken whole, and no time
    // is involved.
    if (attributes_[attribute].usage == Attribute_type::cost) {
        return Attribute_value(is_edge ? get_edge_cost(eid, attribute)
                                       : get_point_cost_(type, eid, attribute, operation));
    }
    if (attributes_[attribute].usage == Attribute_type::hierarchy)
        return Attribute_value(is_edge ? get_edge_hierarchy_value(eid) : 0);
    // An evaluator's value is returned as it comes. Only stored weights are converted to the
    // attribute's data type below.
    if (const auto* evaluator = evaluators_->get_evaluator(type, attribute, eid))
        return evaluator->get_value(eid);

    const Attribute_value stored(get_stored_value_(type, eid, attribute));
    switch (definition_.get_attributes()[attribute].data_type) {
    case Attribute_value_type::boolean:
        return Attribute_value(stored.as_bool());
    case Attribute_value_type::integer:
        return Attribute_value(stored.as_int32());
    case Attribute_value_type::float32:
        return Attribute_value(float(stored.as_double()));
    case Attribute_value_type::float64:
        return stored;
    default:
        throw_invalid_argument_(operation);
    }
}

Attribute_value View::get_attribute_parameter_value(std::int32_t attribute,
                                                    const std::string& name) const {
    // The name must match exactly, and an unknown one throws. The attribute is tested first
    // because the lookup indexes attributes_ with it.
    require_(is_attribute_(attribute) && attributes_[attribute].parameters.contains(name),
             "Transportation_network_view::get_attribute_parameter_value");
    return attributes_[attribute].parameters.at(name);
}

} // namespace Vorl_runtimecore::Geodatabase
