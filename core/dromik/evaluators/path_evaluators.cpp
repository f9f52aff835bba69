#include "core/dromik/evaluators/path_evaluators.h"

#include "core/dromik/evaluators/adjacencies_evaluator.h"

namespace Vorl_runtimecore::Dromik {

void Road_class_evaluator::reset_() {
    classes_.clear();
    for (const Traversal_result_record& record : get_path_().records)
        classes_.push_back(read_(record.edge_eid));
}

std::int32_t Road_class_evaluator::read_(std::int64_t edge) const {
    if (attribute_ < 0 || edge < 0)
        return 0;
    return get_view_().get_attribute_value(Element_type::edge, edge, attribute_).as_int32();
}

void Road_class_evaluator::get_edge_info(int record, std::int32_t& road_class) const {
    road_class = classes_.at(record);
}

void Road_class_evaluator::get_adjacent_info(int record, int adjacent,
                                             std::int32_t& road_class) const {
    road_class = read_(get_path_().get_adjacent_edge_element_info(record, adjacent).eid);
}

Cost_evaluator_ex::Cost_evaluator_ex(std::string key,
                                     const Transportation_network_definition& definition,
                                     std::int32_t attribute)
    : Evaluator_observer(std::move(key), Value_type::float64), attribute_(attribute) {
    if (attribute < 0)
        return;
    const auto& described = definition.get_attributes().at(attribute);
    attribute_name_ = described.name;
    if (const double seconds = definition.convert_units_to_seconds(described.units); seconds > 0)
        factor_ = seconds;
}

void Cost_evaluator_ex::reset_() {
    if (attribute_ >= 0)
        accumulated_index_ = get_path_().get_attribute_index(attribute_name_);
}

void Cost_evaluator_ex::get_edge_info(int record, double& cost) const {
    cost = attribute_ < 0 ? 0 : factor_ * get_record_(record).get_cost(accumulated_index_);
}

void Cost_evaluator_ex::get_adjacent_info(int record, int adjacent, double& cost) const {
    const Edge_range range = get_path_().get_adjacent_edge_element_info(record, adjacent);
    cost = attribute_ < 0 ? 0 : get_view_().get_edge_cost(range, attribute_);
}

void Cost_evaluator_ex::get_stop_info(int stop, double& added_cost) const {
    added_cost = attribute_ < 0 ? 0 : factor_ * get_stop_(stop).get_added_cost(attribute_name_);
}

void Cumulative_length_evaluator::reset_() {
    const Evaluators_settings& leg = get_leg_();
    const bool starts_anew = !leg.is_continuation() && leg.length_offset == 0;
    sums_ = {starts_anew ? length_.at_stop<double>(leg.first_stop) : leg.length_offset};
    for (int record = 0; record < get_record_count_(); ++record)
        sums_.push_back(sums_.back() + length_.at_edge<double>(record));
}

void Oneway_fact_evaluator::reset_() {
    restrictions_ = get_restrictions_in_use(get_leg_());
}

bool Oneway_fact_evaluator::is_oneway_(std::int64_t edge) const {
    const Transportation_network_view& view = get_view_();
    const auto is_restricted = [&](std::int64_t way) {
        return std::ranges::any_of(restrictions_, [&](std::int32_t restriction) {
            return view.get_attribute_value(Element_type::edge, way, restriction).as_bool();
        });
    };
    return edge >= 0 && !is_restricted(edge) &&
           is_restricted(view.get_edge_in_other_direction(edge));
}

void Oneway_fact_evaluator::get_edge_info(int record, bool& is_oneway) const {
    is_oneway = is_oneway_(get_record_(record).edge_eid);
}

void Oneway_fact_evaluator::get_adjacent_info(int record, int adjacent, bool& is_oneway) const {
    is_oneway = is_oneway_(get_path_().get_adjacent_edge_element_info(record, adjacent).eid);
}

} // namespace Vorl_runtimecore::Dromik
