#include "core/dromik/evaluators/time_evaluators.h"

#include "core/dromik/search/search_front.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// The edge whose time zone holds at a record, or -1.
std::int64_t find_zone_edge(const Traversal_result& path, std::size_t record) {
    for (; record < path.records.size(); ++record) {
        if (path.records[record].edge_eid >= 0)
            return path.records[record].edge_eid;
    }
    return -1;
}

} // namespace

void UTC_arrival_time_evaluator::reset_() {
    times_.clear();
    if (!get_leg_().has_clock())
        return;
    const Date_time departure = *get_stop_(get_leg_().first_stop).utc_depart_time;

    // The sum is rounded and not its terms, or a route of many short edges would drift.
    double seconds = 0;
    for (int record = 0; record < get_record_count_(); ++record) {
        times_.push_back(add_seconds(departure, std::round(seconds)));
        seconds += time_.at_edge<double>(record);
    }
}

void UTC_arrival_time_evaluator::get_edge_info(int record, Date_time& time) const {
    if (!times_.empty())
        time = times_.at(record);
}

void Local_arrival_time_evaluator::reset_() {
    times_.clear();
    if (!get_leg_().has_clock())
        return;
    for (int record = 0; record < get_record_count_(); ++record) {
        Date_time time = utc_time_.at_edge<Date_time>(record);
        if (const std::int64_t edge = find_zone_edge(get_path_(), record); edge >= 0)
            time = get_view_().convert_utc_time_to_local_time(Element_type::edge, edge, time);
        times_.push_back(time);
    }
}

void Local_arrival_time_evaluator::get_edge_info(int record, Date_time& time) const {
    if (!times_.empty())
        time = times_.at(record);
}

void UTC_shift_evaluator::get_edge_info(int record, std::int32_t& seconds) const {
    const auto offset = [&](int at) {
        return local_time_.at_edge<Date_time>(at) - utc_time_.at_edge<Date_time>(at);
    };
    seconds = record == 0 ? 0 : std::int32_t((offset(record) - offset(record - 1)).count() / 1000);
}

} // namespace Vorl_runtimecore::Dromik
