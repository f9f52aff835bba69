#pragma once

#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// The Recognizers_factory makes the recognizers that a style lists.
struct Recognizers_factory {
    // Rules are bound to the data's evaluators, and distances converted into the length units. An
    // entry that lacks what its type needs is left out, except that of a double turn, which throws
    // std::runtime_error.
    static std::vector<std::unique_ptr<Maneuver_recognizer>>
    create(const std::vector<Directions_configuration::Recognizer>& entries,
           const Recognition_data& data, Attribute_units length_units);
};

} // namespace Vorl_runtimecore::Dromik
