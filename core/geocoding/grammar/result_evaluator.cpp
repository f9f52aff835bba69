/*
 * Binds a computed value to the properties of one match: evaluate points the host at them, reads
 * the value and puts the earlier properties back.
 */
#include "core/geocoding/grammar/result_evaluator.h"

namespace Vorl_runtimecore::Geocoding {

Result_evaluator::Result_evaluator(std::string address_type, std::unique_ptr<Virtual_value> value,
                                   Candidate_formatter* formatter)
    : address_type_(std::move(address_type)), value_(std::move(value)), formatter_(formatter) {
    value_->set_host(&host_);
}

Variant Result_evaluator::evaluate(Property_set& properties) {
    // As a destructor does the restoring, it also happens when the value throws, and nested
    // evaluations unwind in order.
    const struct Restorer {
        ~Restorer() { host.set_data(nullptr, outer); }
        Virtual_record_base& host;
        Property_set* outer;
    } restorer{host_, host_.get_current_properties()};

    host_.set_data(nullptr, &properties);
    Variant result;
    value_->get_value(result);
    return result;
}

} // namespace Vorl_runtimecore::Geocoding
