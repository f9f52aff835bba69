#pragma once

#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/model/route_settings.h"
#include "core/dromik/search/traversal_result.h"

namespace Vorl_runtimecore::Dromik {

using Evaluator_base = Recognition_data::Evaluator_base;
using Geodatabase::Value_type;

// Evaluators_settings describe the leg that evaluators are to answer for.
struct Evaluators_settings {
    const Traversal_result& traversal_result;
    const Route_settings& route_settings;
    std::int32_t first_stop; // these three hold positions in the settings' stops
    std::int32_t last_stop;
    const std::vector<std::int32_t>& stop_sequence;
    double length_offset;    // covered before the leg, in the length attribute's units
    double previous_azimuth; // in which the leg before ended

    bool is_continuation() const { return first_stop != stop_sequence.front(); }

    // A start time gives the stops their times only if the impedance is a time.
    bool has_clock() const {
        return route_settings.start_time && route_settings.stops.at(first_stop).utc_depart_time;
    }
};

// An Evaluator_observer is an evaluator that is told of each new leg.
class Evaluator_observer : public Evaluator_base {
public:
    using Evaluator_base::Evaluator_base;

    // The settings must stay for as long as questions are asked.
    void update(const Evaluators_settings& settings) {
        leg_ = &settings;
        reset_();
    }

protected:
    // Forgets what was found out about the leg before.
    virtual void reset_() {}

    const Evaluators_settings& get_leg_() const { return *leg_; }
    const Traversal_result& get_path_() const { return leg_->traversal_result; }
    const Transportation_network_view& get_view_() const { return get_path_().get_view(); }
    const Traversal_result_record& get_record_(int record) const {
        return get_path_().records.at(record);
    }
    int get_record_count_() const { return int(get_path_().records.size()); }
    const Stop& get_stop_(int stop) const { return leg_->route_settings.stops.at(stop); }

private:
    const Evaluators_settings* leg_ = nullptr;
};

// The same angle from `lower` up to, not including, `lower` + 360 degrees.
inline double normalize_angle(double angle, double lower = 0) {
    if (angle >= lower && angle < lower + 360)
        return angle;
    angle -= 360 * std::floor((angle - lower) / 360);
    return angle >= lower + 360 ? lower : angle;
}

} // namespace Vorl_runtimecore::Dromik
