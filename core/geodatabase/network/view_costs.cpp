// A view's costs with their adjustments, and its other attribute values.

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/element_ids.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"
#include "core/geodatabase/network/transportation_network_view.h"

namespace Vorl_runtimecore::Geodatabase {

using View = Transportation_network_view;
using namespace Network_ids;

void View::adjust_costs_(const Network_cost_adjustments& adjustments) {
    for (const auto& [junction, adjustment] : adjustments.junctions) {
        require_(is_attribute_(adjustment.attribute, Attribute_type::cost),
                 "Transportation_network_view::adjust_cost");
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

void View::adjust_cost_(const Edge_range& range, const Cost_adjustment& adjustment) {
    require_(is_edge_range_(range) && is_attribute_(adjustment.attribute, Attribute_type::cost),
             "Transportation_network_view::adjust_cost_for_edge_range");
    auto& by_edge = attributes_[adjustment.attribute].edge_adjustments;
    const bool is_point = range.from_position == range.to_position;
    if (adjustment.type != Cost_adjustment_type::add_cost) {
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

void View::Edge_adjustments::scale(double from, double to, double factor) {
    const auto split_at = [&](double position) {
        return factors.emplace(position, std::prev(factors.upper_bound(position))->second).first;
    };
    for (auto step = split_at(from), end = split_at(to); step != end; ++step)
        step->second *= factor;
}

double View::Edge_adjustments::apply(double from, double to, double cost) const {
    double total = 0;
    for (auto step = factors.begin(); step->first < to && from < to;) {
        const auto [start, factor] = *step++;
        const double length = std::min(step->first, to) - std::max(start, from);
        if (length > 0 && factor < 0)
            return -1;
        if (length > 0)
            total += length / (to - from) * cost * factor;
    }
    for (auto point = added_costs.lower_bound(from); point != added_costs.upper_bound(to); ++point)
        total += point->second;
    return total;
}

// No adjustment makes an element usable that is not.
inline double View::get_adjusted_junction_cost_(std::int64_t junction, std::int32_t attribute,
                                                double cost) const {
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
    const auto found = adjustments.find(range.eid);
    return found == adjustments.end()
               ? cost
               : found->second.apply(range.from_position, range.to_position, cost);
}

inline double View::get_stored_value_(Element_type type, std::int64_t eid,
                                      std::int32_t attribute) const {
    return index_->get_weight_value(type, to_stored_id(type, eid),
                                    get_attribute_slot(type, eid, attribute));
}

// These two take the arguments of a time, or none.
template <class... Time>
double View::get_point_cost_(Element_type type, std::int64_t eid, std::int32_t attribute,
                             const char* operation, Time... time) const {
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
    double cost = 0;
    if (!evaluator) {
        cost = get_stored_value_(Element_type::edge, range.eid, attribute);
        cost *= cost < 0 ? 1 : range.to_position - range.from_position;
    } else if constexpr (sizeof...(time) > 0) {
        cost = evaluator->get_value_at_time(range, time...).as_double();
    } else {
        cost = evaluator->get_value(range).as_double();
    }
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

bool View::are_attribute_values_time_aware(Element_type type, std::int32_t attribute) const {
    require_(std::size_t(type) < 3 && is_attribute_(attribute),
             "Transportation_network_view::are_attribute_values_time_aware");
    return evaluators_->are_values_time_aware(type, attribute);
}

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
    if (attributes_[attribute].usage == Attribute_type::cost) {
        return Attribute_value(is_edge ? get_edge_cost(eid, attribute)
                                       : get_point_cost_(type, eid, attribute, operation));
    }
    if (attributes_[attribute].usage == Attribute_type::hierarchy)
        return Attribute_value(is_edge ? get_edge_hierarchy_value(eid) : 0);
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
    require_(is_attribute_(attribute) && attributes_[attribute].parameters.contains(name),
             "Transportation_network_view::get_attribute_parameter_value");
    return attributes_[attribute].parameters.at(name);
}

} // namespace Vorl_runtimecore::Geodatabase
