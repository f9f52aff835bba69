#pragma once

#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// A Restriction_recognizer finds an event wherever the route begins to use what it should avoid.
class Restriction_recognizer final : public Maneuver_recognizer {
public:
    explicit Restriction_recognizer(std::string_view id)
        : Maneuver_recognizer(id, Type::restriction) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override { return (restrictions_ = data_().find(Keys::s_restrictions)); }

    const Evaluator_base* restrictions_ = nullptr;
};

// A Time_zone_recognizer finds an event wherever the local clock jumps.
class Time_zone_recognizer final : public Maneuver_recognizer {
public:
    explicit Time_zone_recognizer(std::string_view id) : Maneuver_recognizer(id, Type::time_zone) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override { return (shifts_ = data_().find(Keys::s_UTC_shift_evaluator)); }

    const Evaluator_base* shifts_ = nullptr;
};

} // namespace Vorl_runtimecore::Dromik
