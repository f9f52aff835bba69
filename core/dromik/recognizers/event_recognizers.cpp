/*
 * Adds an event at a record where a restriction newly applies or the shift of the clock is not
 * zero. Both methods read the evaluator found by start_, which must have succeeded before.
 */
#include "core/dromik/recognizers/event_recognizers.h"

namespace Vorl_runtimecore::Dromik {

void Restriction_recognizer::recognize_at(int record, Recognition_results& results) {
    using Texts = Evaluator_base::Texts;
    std::set<std::string> names;
    const auto add = [&](const Texts& more) { names.insert(more.begin(), more.end()); };
    add(restrictions_->at_edge<Texts>(record));
    if (record > 0) {
        // With A on the record before and A and B here, only B remains. Names from the junction
        // and the turn come after this, so they are reported even if known.
        for (const std::string& known : restrictions_->at_edge<Texts>(record - 1))
            names.erase(known);
        add(restrictions_->at_from_junction<Texts>(record));
    }
    add(restrictions_->at_turn<Texts>(record));
    for (const std::string& name : names) {
        add_result_(results, Result_type::event, record)
            .set_extra(Extra_data_type::restriction_name, name);
    }
}

void Time_zone_recognizer::recognize_at(int record, Recognition_results& results) {
    if (shifts_->at_edge<std::int32_t>(record) != 0)
        add_result_(results, Result_type::event, record);
}

} // namespace Vorl_runtimecore::Dromik
