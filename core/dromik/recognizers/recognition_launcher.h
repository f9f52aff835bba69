#pragma once

#include "core/dromik/evaluators/directions_rule.h"
#include "core/dromik/recognizers/conflict_resolver.h"
#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

// A Recognition_results_evaluator gives each result the first of the style's instructions whose
// rule holds for it, and drops those for which there is none.
class Recognition_results_evaluator {
public:
    // An instruction whose rule names something that the data lack is left out.
    Recognition_results_evaluator(const std::vector<Directions_configuration::Evaluator>& entries,
                                  const Recognition_data& data);

    void evaluate(Result_groups& groups) const;

private:
    struct Instruction {
        Directions_configuration::Instruction wording;
        std::optional<Directions_rule> rule;
    };

    bool evaluate_result_(Recognition_result& result) const;

    std::map<std::uint64_t, std::vector<Instruction>> evaluators_; // by the results' ids
};

// A Recognition_launcher finds what a style has to say about a leg.
class Recognition_launcher {
public:
    // The data may be any leg's, but their evaluators must outlive the launcher.
    Recognition_launcher(const Directions_configuration::Style& style, const Recognition_data& data,
                         Attribute_units length_units);

    // A group for each record, or none at all if no recognizer can work with the data. The results
    // are in order, and each maneuver reaches as far as the next one.
    Result_groups execute(const Recognition_data& data);

private:
    Result_groups recognize_(const Recognition_data& data);

    std::vector<std::unique_ptr<Maneuver_recognizer>> recognizers_;
    Conflict_resolver conflict_resolver_;
    Recognition_results_evaluator results_evaluator_;
    const double widest_road_; // between the near and the far carriageway
};

} // namespace Vorl_runtimecore::Dromik
