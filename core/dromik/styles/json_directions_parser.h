#pragma once

#include "core/dromik/styles/directions_configuration.h"

namespace Vorl_runtimecore::Dromik {

// A JSON_directions_parser reads style documents, in one pass. Members that it does not know, or
// that have another JSON type than it expects, are skipped.
class JSON_directions_parser {
public:
    // The styles in the order of the document. A missing item or an unknown name throws
    // std::runtime_error, and a text that is no JSON an exception of the JSON parser.
    static std::vector<std::unique_ptr<Directions_configuration::Style>>
    parse_directions(std::string_view document);
};

} // namespace Vorl_runtimecore::Dromik
