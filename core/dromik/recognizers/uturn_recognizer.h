#pragma once

#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// A UTurn_recognizer finds where the route turns back along the road that it came on: on the spot,
// or by way of a short link between two carriageways, a ramp or a roundabout.
class UTurn_recognizer final : public Maneuver_recognizer {
public:
    // The thresholds are the greatest lengths of the way round, in the length attribute's units.
    UTurn_recognizer(std::string_view id, std::string class_change_fact,
                     double connection_threshold, double roundabout_threshold)
        : Maneuver_recognizer(id, Type::u_turn), class_change_fact_(std::move(class_change_fact)),
          connection_threshold_(connection_threshold), roundabout_threshold_(roundabout_threshold) {
    }

    void recognize_at(int record, Recognition_results& results) override;

private:
    enum class UTurn_type { plain, ramp, roundabout };

    // A Candidate is a way round that starts at `first`, and is back on the road at `end` or, if it
    // is plain, sooner.
    struct Candidate {
        UTurn_type type;
        int first;
        int end;
    };

    bool start_() override;

    double get_bend_(int record) const;
    bool recognize_by_azimuths_(int record) const;
    Candidate get_uturn_properties_(int record) const;
    bool check_recognition_preconditions_(const Candidate& candidate) const;
    std::optional<int> recognize_by_angle_in_sequence_(const Candidate& candidate) const;
    bool recognize_at_first_road_(int record) const;
    bool check_road_continues_with_the_same_name_(int record) const;

    const std::string& get_name_(int record) const { return names_->get_kept_edge_text(record); }
    bool compare_names_(int a, int b) const { return get_name_(a) == get_name_(b); }
    bool is_intersection_(int record) const {
        return valencies_->at_edge<std::int32_t>(record) > 1;
    }
    bool is_ramp_or_roundabout_(int record) const;
    bool check_turn_in_range_(int record, double low, double high) const;

    const std::string class_change_fact_;
    const double connection_threshold_;
    const double roundabout_threshold_;

    const Evaluator_base* class_changes_ = nullptr;
    const Evaluator_base* adjacencies_ = nullptr;
    const Evaluator_base* names_ = nullptr;
    const Evaluator_base* valencies_ = nullptr;
    const Evaluator_base* curves_ = nullptr;
    const Evaluator_base* to_azimuths_ = nullptr;
    const Evaluator_base* oneways_ = nullptr;
    const Evaluator_base* ways_back_ = nullptr;
    int last_end_ = 0; // the first record after the last U-turn
};

} // namespace Vorl_runtimecore::Dromik
