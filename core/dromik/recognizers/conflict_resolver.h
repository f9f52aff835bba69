#pragma once

#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/evaluators/recognition_result.h"

namespace Vorl_runtimecore::Dromik {

// A Conflict_resolver settles what becomes of results that overlap, such as the turns within a
// roundabout. All conflicts of one priority are settled along the whole leg before the next
// greater one, which so may name their outcomes.
class Conflict_resolver {
public:
    // Throws std::runtime_error for an unknown action.
    Conflict_resolver(const std::vector<Directions_configuration::Conflict>& conflicts,
                      Attribute_units length_units);

    void resolve(const Recognition_data& data, Result_groups& groups) const;

private:
    using Action = Directions_configuration::Conflict_resolve_action;
    using Slot = std::unique_ptr<Recognition_result>; // null once its result is dropped

    struct Conflict_description {
        std::uint64_t primary_id;
        std::uint64_t secondary_id;
        Action action;
        std::optional<std::uint64_t> result_id;
        std::optional<double> distance_threshold; // in the length units
        bool has_origin;
    };
    using Descriptions = std::vector<Conflict_description>;

    static void process_result_(const Recognition_data& data, const Descriptions& descriptions,
                                Slot& primary, Result_groups& groups);
    static void process_conflict_(const Recognition_data& data, const Descriptions& descriptions,
                                  Slot& primary, Slot& secondary);
    static void apply_(const Conflict_description& conflict, Slot& primary, Slot& secondary);
    static void extend_(const Conflict_description& conflict, Slot& primary,
                        const Recognition_result& secondary);
    static void replace_(const Conflict_description& conflict, Slot& replaced,
                         const Recognition_result& secondary);

    std::map<std::int32_t, Descriptions> descriptions_; // by priority
};

} // namespace Vorl_runtimecore::Dromik
