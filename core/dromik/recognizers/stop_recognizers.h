#pragma once

#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// A Stop_recognizer finds the two stops of a leg.
class Stop_recognizer final : public Maneuver_recognizer {
public:
    explicit Stop_recognizer(std::string_view id) : Maneuver_recognizer(id, Type::stop) {}

    void recognize_at(int record, Recognition_results& results) override;
};

// A Depart_recognizer finds the first road that a leg travels. It heads toward the first junction
// at which the connection fact holds, if that is within the threshold.
class Depart_recognizer final : public Maneuver_recognizer {
public:
    Depart_recognizer(std::string_view id, std::string connection_fact, double toward_threshold)
        : Maneuver_recognizer(id, Type::depart), connection_fact_(std::move(connection_fact)),
          toward_threshold_(toward_threshold) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;
    bool meets_only_itself_(int record) const;
    void add_connection_road_(int record, Recognition_result& result) const;

    const std::string connection_fact_;
    const double toward_threshold_;
    bool has_departed_ = false;
};

} // namespace Vorl_runtimecore::Dromik
