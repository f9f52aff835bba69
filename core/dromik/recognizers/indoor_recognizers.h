#pragma once

#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// An Elevation_recognizer makes one maneuver of each flight of stairs, escalator, elevator or
// pedestrian ramp, together with a turning arc that leads into it.
class Elevation_recognizer final : public Maneuver_recognizer {
public:
    explicit Elevation_recognizer(std::string_view id) : Maneuver_recognizer(id, Type::elevation) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;
    static Maneuver_type get_maneuver_type_(Road_class road_class);

    std::int32_t heights_ = Keys::s_invalid_key_index;
    const Evaluator_base* to_azimuths_ = nullptr;
    int run_end_ = 0; // the record after the last run
};

// A Door_transition_recognizer finds doors, which are the junctions that have a name.
class Door_transition_recognizer final : public Maneuver_recognizer {
public:
    // The attribute is empty out of doors; without it no door is known to lead in or out.
    Door_transition_recognizer(std::string_view id, std::string building_name_attribute)
        : Maneuver_recognizer(id, Type::door_transition),
          building_name_attribute_(std::move(building_name_attribute)) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;
    Door_transition_type get_transition_(int record) const;

    const std::string building_name_attribute_;
    const Evaluator_base* buildings_ = nullptr;
};

// A Turning_arc_recognizer finds the curves that stand for turns between walkways.
class Turning_arc_recognizer final : public Maneuver_recognizer {
public:
    explicit Turning_arc_recognizer(std::string_view id)
        : Maneuver_recognizer(id, Type::turning_arc) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;

    const Evaluator_base* curves_ = nullptr;
    const Evaluator_base* from_positions_ = nullptr;
};

} // namespace Vorl_runtimecore::Dromik
