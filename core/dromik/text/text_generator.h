#pragma once

#include "core/dromik/model/network_types.h"
#include "core/dromik/model/route_settings.h"

#include <memory>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Dromik {

class Recognition_data;
class Recognition_result;

// A Text_generator is a rule of a language, or a piece of one, ready to word a recognition result.
// It does not change once it is made, and may be a child of many others.
class Text_generator {
public:
    // A Context says what is to be worded, and in which units.
    struct Context {
        // Choosing the words for a turn also settles the result's maneuver type.
        Recognition_result& result;
        const Recognition_data& data;

        Distance_units distance_units = Distance_units::miles; // those that are shown
        Attribute_units time_units = Attribute_units::minutes; // `unknown` if there are no times
        Attribute_units length_units = Attribute_units::miles; // those of the data's lengths
        bool eta_wanted = false;
        bool time_window_wanted = false;

        // The arguments that a token hands to the rule that words its value.
        std::vector<std::string> additional_strings{};
        std::vector<double> additional_numbers{};
    };

    enum class Result_type { constant, sequence, token };

    virtual ~Text_generator() = default;

    // Replaces `text`, with UTF-8. False makes the group around the generator vanish.
    virtual bool generate(const Context& context, std::string& text) const = 0;

    virtual Result_type get_result_type() const = 0;
};

using Shared_generator = std::shared_ptr<const Text_generator>;

} // namespace Vorl_runtimecore::Dromik
