/*
 * Turns the legs of a route into lists of maneuvers, one call for each leg. A leg passes through
 * the evaluators, the launcher that groups the recognition results, the landmarks and at last the
 * maneuver generator. These stages are taken from the wording for the first leg, reused for later
 * ones and handed back at destruction. The heading at the end of a leg is carried into the next
 * call, so legs have to come in travel order.
 */
#include "core/dromik/task/directions_generator.h"

#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/task/directions_stages.h"

namespace Vorl_runtimecore::Dromik {

Directions_generator::Directions_generator(std::shared_ptr<const Directions_wording> wording,
                                           const Route_settings& settings,
                                           const std::vector<std::int32_t>& stop_sequence)
    : wording_(std::move(wording)), settings_(settings), sequence_(stop_sequence) {}

// The stages remember the last leg, which may have been a very long one.
Directions_generator::~Directions_generator() {
    constexpr std::size_t longest_worth_keeping = 2000;
    // Stages are taken only after wording_ has been checked, so wording_ is set whenever stages_
    // is.
    if (stages_ && longest_leg_ <= longest_worth_keeping)
        wording_->keep_stages(std::move(stages_));
}

std::vector<Route_result::Direction_maneuver>
Directions_generator::execute(const Traversal_result& leg, std::size_t position) {
    try {
        return describe_(leg, position);
    } catch (const Dromik_exception&) {
        // Passes on unchanged, while any other standard exception is turned into a
        // directions_error that keeps its text.
        throw;
    } catch (const std::exception& error) {
        throw Dromik_exception(Exception_value::directions_error, error.what(), {});
    }
}

// The leg runs from sequence_[position - 1] to sequence_[position], so position starts at 1 and
// must stay below the length of the sequence.
std::vector<Route_result::Direction_maneuver>
Directions_generator::describe_(const Traversal_result& leg, std::size_t position) {
    if (!wording_)
        throw_empty_directions_content();
    // Later legs keep the stages made for the view and settings of the first one.
    if (!stages_)
        stages_ = wording_->take_stages(leg.get_view(), settings_);
    // Counted before the work starts, so a long leg that fails halfway still keeps its stages from
    // being handed back.
    longest_leg_ = std::max(longest_leg_, leg.records.size());

    const Transportation_network_definition& network = leg.get_view().get_definition();
    const std::int32_t first_stop = sequence_[position - 1];
    const double length_so_far = settings_.stops[first_stop].get_cumulative_cost(
        network.get_directions().length_attribute_name);
    const Evaluators_settings about{leg,       settings_,     first_stop,       sequence_[position],
                                    sequence_, length_so_far, previous_azimuth_};
    // At this point previous_azimuth_ still comes from an earlier leg. It is replaced further
    // down, after recognition.
    stages_->evaluators.update(about);

    const Recognition_data& data = stages_->data;
    Result_groups groups = stages_->launcher.execute(data);
    stages_->landmarks.recognize(data, groups);

    // One query then reads the names of all the cross streets.
    for (const Recognition_results& group : groups) {
        // The stored record number is one higher than the index, and 0 or a missing value means
        // none: 5 asks for the streets at record 4.
        for (const auto& result : group) {
            if (const int after = result->get_extra(Extra_data_type::first_record).value_or(0))
                leg.add_adjacent_records(after - 1, false);
        }
    }

    // A leg that goes nowhere leaves the heading as it was.
    const int count = data.get_record_count();
    // A positive sum also means that there is at least one record, so count - 1 is a valid index.
    if (data.sum(Recognition_data::position_difference, 0, count) > 0)
        previous_azimuth_ = data.find(data.s_to_azimuth_evaluator)->at_edge<double>(count - 1);

    // Negative if the network has no such attribute. The units are then unknown, and the last flag
    // below is false even when there is a clock.
    const int time_attribute = network.find_attribute(settings_.directions_time_attribute);
    const Maneuver_geometry_builder geometry(settings_.output_lines, stages_->reference,
                                             settings_.output_spatial_reference);
    return stages_->maneuvers.generate(
        data,
        {geometry, settings_.directions_length_units,
         time_attribute < 0 ? Attribute_units::unknown
                            : network.get_attributes()[time_attribute].units,
         stages_->evaluators.get_length_units(), about.has_clock() && time_attribute >= 0},
        groups);
}

} // namespace Vorl_runtimecore::Dromik
