#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/evaluators/recognition_result.h"

namespace Vorl_runtimecore::Dromik {

// A Maneuver_recognizer looks along a leg for one kind of thing to speak of. It is started and
// shown every record in order, and may then be started on another leg.
class Maneuver_recognizer {
public:
    virtual ~Maneuver_recognizer() = default;

    // False if the data lack what it needs; it is then left alone for this leg. The data must stay
    // for as long as records are shown.
    bool start(const Recognition_data& data);

    // Appends what begins at the record.
    virtual void recognize_at(int record, Recognition_results& results) = 0;

protected:
    using Keys = Recognition_data;
    using Position = Recognition_result::Position;
    using Result_type = Recognition_result::Result_type;
    using Type = Recognition_result::Recognizer_type;
    using Maneuver_type = Route_result::Direction_maneuver_type;

    Maneuver_recognizer(std::string_view id, Type type)
        : id_(Recognition_result::make_id(id)), type_(type) {}

    // Looks up the evaluators, and forgets the leg before.
    virtual bool start_() { return true; }

    const Recognition_data& data_() const { return *leg_data_; }
    int get_record_count_() const { return record_count_; }

    // These two give 0 without their evaluators, and the third then leaves the result's times
    // alone.
    double get_turn_angle_(int record) const;
    double get_depart_bearing_angle_(int record) const;
    void set_arrive_time_(Recognition_result& result, int record) const;

    double get_length_(int record) const { return data_()[Keys::length].at_edge<double>(record); }

    // Whether the route covers some of an edge there.
    bool check_valid_edge_(int record) const;

    // Whether the route really goes from one road into another where the record starts. A stop at
    // the very end of a road leaves a record of no length, into or out of which nobody turns.
    bool is_passed_into_(int record) const {
        return record > 0 && check_valid_edge_(record - 1) && check_valid_edge_(record);
    }

    // Appends a result at one place, which leads onto the record there.
    Recognition_result& add_bare_result_(Recognition_results& results, Result_type type,
                                         Position place) const;

    // The same at the start of a record, with that record's turn, bearing and time.
    Recognition_result& add_result_(Recognition_results& results, Result_type type,
                                    int record) const;

private:
    const std::uint64_t id_;
    const Type type_;
    const Recognition_data* leg_data_ = nullptr;
    int record_count_ = 0;
    const Evaluator_base* turn_angles_ = nullptr;
    const Evaluator_base* bearings_ = nullptr;
    const Evaluator_base* times_ = nullptr;
    const Evaluator_base* utc_times_ = nullptr;
};

} // namespace Vorl_runtimecore::Dromik
