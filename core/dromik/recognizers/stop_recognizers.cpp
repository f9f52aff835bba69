/*
 * Reports the stops of a leg and the place where its first valid road begins. Stop_recognizer
 * turns every stop listed at a record into a bare result with flags, side and times, and keeps no
 * state between records. Depart_recognizer gives one result per run, at the first valid edge, and
 * may add the record of a connecting road further on. Its has_departed_ flag makes it ignore later
 * records, so start_ has to run before another leg can get a departure.
 */
#include "core/dromik/recognizers/stop_recognizers.h"

#include "core/dromik/evaluators/stop_evaluators.h"

namespace Vorl_runtimecore::Dromik {
namespace {

Stop_role get_stop_role(const Recognition_data& data, int stop) {
    return Stop_role(data[Recognition_data::stop_type].at_stop<std::int32_t>(stop));
}

} // namespace

void Stop_recognizer::recognize_at(int record, Recognition_results& results) {
    const auto stops = data_()[Keys::stops].at_edge<Evaluator_base::Numbers>(record);
    for (std::size_t i = 0; i < stops.size(); ++i) {
        const int stop = stops[i];
        // Only the first stop of record 0 is a departure. On a leg of one record with two stops,
        // the first gets position 0.0 and the second, an arrival, 1.0.
        const bool departs = record == 0 && i == 0;
        const bool ends_route = get_stop_role(data_(), stop) != Stop_role::intermediate;
        const Result_type type =
            departs ? (ends_route ? Result_type::route_start : Result_type::stop_departure)
                    : (ends_route ? Result_type::route_end : Result_type::stop_arrival);
        // The flags are combined as bits: leaving an intermediate stop gives depart alone, while a
        // departure that starts the route gives depart and header.
        std::int32_t flags = std::int32_t(departs ? Stop_type::depart : Stop_type::arrive);
        if (ends_route)
            flags |= std::int32_t(departs ? Stop_type::header : Stop_type::footer);

        Recognition_result& result = add_bare_result_(results, type, {record, departs ? 0.0 : 1.0});
        result.set_extra(Extra_data_type::stop_index, stop);
        result.set_extra(Extra_data_type::stop_type, flags);
        result.set_extra(Extra_data_type::stop_side,
                         data_()[Keys::stop_side].at_stop<std::int32_t>(stop));
        const bool leaves = type == Result_type::stop_departure;
        if (const Evaluator_base* times = data_().find(leaves ? Keys::s_stop_depart_time_evaluator
                                                              : Keys::s_stop_arrive_time_evaluator))
            times->get_stop_info(stop, result.time);
        if (const Evaluator_base* times =
                data_().find(leaves ? Keys::s_stop_UTC_depart_time_evaluator
                                    : Keys::s_stop_UTC_arrive_time_evaluator))
            times->get_stop_info(stop, result.utc_time);
    }
}

bool Depart_recognizer::start_() {
    has_departed_ = false;
    return true;
}

void Depart_recognizer::recognize_at(int record, Recognition_results& results) {
    if (has_departed_ || !check_valid_edge_(record))
        return;
    has_departed_ = true;
    // The stop is read from record 0 even if the first valid edge comes later. The call to at
    // throws std::out_of_range when record 0 lists no stop.
    const int stop = data_()[Keys::stops].at_edge<Evaluator_base::Numbers>(0).at(0);
    // Both conditions must hold: a leg from an intermediate stop whose cumulative length is still
    // 0 counts as a first departure.
    const bool continues = get_stop_role(data_(), stop) != Stop_role::first &&
                           data_()[Keys::cumulative_length].at_edge<double>(record) > 0;
    Recognition_result& result = add_result_(
        results, continues ? Result_type::later_departure : Result_type::first_departure, record);
    result.maneuver_type = Maneuver_type::straight;
    result.set_extra(Extra_data_type::department_type,
                     continues ? Department_type::continuation : Department_type::start);
    add_connection_road_(record, result);
}

// Whether all ways on from a record's start are parts of the feature that the route comes by.
bool Depart_recognizer::meets_only_itself_(int record) const {
    const Evaluator_base* adjacencies = data_().find(Keys::s_adjacencies_evaluator);
    const int before = record - 1;
    const auto is_own = [&](int way) {
        return data_()[Keys::oid].at_adjacent<std::int64_t>(before, way) ==
                   data_()[Keys::oid].at_edge<std::int64_t>(before) &&
               data_()[Keys::sid].at_adjacent<std::int32_t>(before, way) ==
                   data_()[Keys::sid].at_edge<std::int32_t>(before);
    };
    // An empty list of ways gives true, so such a junction is passed over. Data without
    // adjacencies give false, and the connection fact alone then decides.
    return adjacencies &&
           std::ranges::all_of(adjacencies->at_edge<Evaluator_base::Numbers>(before), is_own);
}

void Depart_recognizer::add_connection_road_(int record, Recognition_result& result) const {
    const Evaluator_base* connects = data_().find(connection_fact_);
    double length = 0;
    // The sum runs from the start of the departure's record to that of next. With a threshold of
    // 100 and roads of 40, 50 and 30, the junctions at 40 and 90 are tried, and the search ends at
    // 120.
    for (int next = record + 1; connects && next < get_record_count_(); ++next) {
        length += get_length_(next - 1);
        if (length > toward_threshold_)
            return;
        if (connects->get_fact(next - 1, next) && !meets_only_itself_(next))
            return result.set_extra(Extra_data_type::first_record, next);
    }
}

} // namespace Vorl_runtimecore::Dromik
