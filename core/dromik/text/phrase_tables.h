#pragma once

#include "core/dromik/text/directions_resources.h"

#include <span>

// The tables in wording/, whose README explains their notation.
namespace Vorl_runtimecore::Dromik {

// Their texts by path, without the extension: "languages/en". The build makes this function.
std::span<const std::pair<std::string_view, std::string_view>> wording_files();

// Fills the gaps of a style's skeleton with a language's phrases. `style` is named as in the
// skeleton, and the result's style id stays empty. A fault in the tables throws std::logic_error.
Directions_resources::Language compose_language(std::string_view style, std::string_view code);

} // namespace Vorl_runtimecore::Dromik
