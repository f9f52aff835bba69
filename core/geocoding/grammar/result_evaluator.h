#pragma once

#include "core/geocoding/base/candidate_formatter.h"

namespace Vorl_runtimecore::Geocoding {

// A Result_evaluator computes the value of an alternative from what its elements have matched.
class Result_evaluator {
public:
    // The address type may be empty, and the formatter, which is not owned, null.
    Result_evaluator(std::string address_type, std::unique_ptr<Virtual_value> value,
                     Candidate_formatter* formatter);

    // The value reads the match from `properties`. While it does, it may be evaluated again, for an
    // alternative that contains itself.
    Variant evaluate(Property_set& properties);

    // These two apply to the candidates among the results.
    const std::string& address_type() const { return address_type_; }
    Candidate_formatter* formatter() const { return formatter_; }

private:
    std::string address_type_;
    Virtual_record_base host_;
    std::unique_ptr<Virtual_value> value_;
    Candidate_formatter* formatter_;
};

} // namespace Vorl_runtimecore::Geocoding
