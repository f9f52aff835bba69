#include "core/dromik/evaluators/recognition_data.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

void Recognition_data::Evaluator_base::refuse_() {
    throw std::runtime_error("The evaluation method is not implemented.");
}

Recognition_data::Recognition_data(const Evaluator_references& references,
                                   const std::vector<std::string>& road_name_keys,
                                   const std::vector<std::string>& restriction_names)
    : references_(&references) {
    for (std::int32_t i = 0; i < std::ssize(references); ++i) {
        if (references[i])
            keys_[references[i]->get_name()] = i;
    }
    for (const std::string& key : road_name_keys) {
        if (const std::int32_t index = find_key(key); index > 0)
            road_name_indexes_.push_back(index);
    }
    for (const std::string& name : restriction_names)
        restriction_indexes_.push_back(std::max(0, find_key(name)));
}

std::map<std::string, std::int32_t> Recognition_data::get_required_keys() {
    return {{s_records_count_evaluator, records_count},
            {s_stops_evaluator, stops},
            {s_stop_name_evaluator, stop_name},
            {s_stop_type_evaluator, stop_type},
            {s_stop_side_evaluator, stop_side},
            {s_length_evaluator, length},
            {s_time_evaluator, time},
            {s_sid_evaluator, sid},
            {s_oid_evaluator, oid},
            {s_eid_evaluator, eid},
            {s_position_difference_evaluator, position_difference},
            {s_cumulative_length, cumulative_length},
            {s_shape_evaluator, shape},
            {s_road_class_evaluator, road_class}};
}

Recognition_data::Source_type Recognition_data::get_source_type(Road_class of) {
    if (of >= Road_class::street && of <= Road_class::major_road)
        return Source_type::streets;
    if (of == Road_class::walkway || of == Road_class::turning_arc)
        return Source_type::walkways;
    if (of >= Road_class::stairs && of <= Road_class::pedestrian_ramp)
        return Source_type::elevations;
    return Source_type::unknown;
}

std::int32_t Recognition_data::find_key(std::string_view key) const {
    const auto found = keys_.find(key);
    return found == keys_.end() ? s_invalid_key_index : found->second;
}

Recognition_data::Evaluator_reference Recognition_data::find(std::string_view key) const {
    const std::int32_t index = find_key(key);
    return index == s_invalid_key_index ? nullptr : (*references_)[index];
}

int Recognition_data::get_record_count() const {
    std::int32_t count = 0;
    (*this)[records_count].get_table_info(count);
    return count;
}

double Recognition_data::sum(std::int32_t index, int first, int end) const {
    const Evaluator_base& evaluator = (*this)[index];
    double total = 0;
    for (int record = first; record < end; ++record)
        total += evaluator.at_edge<double>(record);
    return total;
}

} // namespace Vorl_runtimecore::Dromik
