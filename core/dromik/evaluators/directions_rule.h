#pragma once

#include "core/dromik/evaluators/recognition_data.h"

#include <functional>

namespace Vorl_runtimecore::Dromik {

class Recognition_result;

// A Directions_rule is a condition of a style, such as "@Intersection And Not changed(NAME)", bound
// to evaluators. "Not" binds more tightly than "And", and that more than "Or".
class Directions_rule {
public:
    // A Context is the change from one record to a later one, and the result that spans it if any.
    struct Context {
        std::int32_t from_record = 0;
        std::int32_t to_record = 0;
        const Recognition_result* recognition_result = nullptr;
    };

    using Condition = std::function<bool(const Context&)>;
    using References = Recognition_data::Evaluator_references;

    // False if the text names a fact, an evaluator or a function that there is not; the rule then
    // never holds. A malformed text throws std::runtime_error. The evaluators must outlive the
    // rule.
    bool create(std::string_view text, const References& references);

    bool evaluate(const Context& context) const { return root_ && root_(context); }

private:
    Condition root_;
};

} // namespace Vorl_runtimecore::Dromik
