#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// The codes of the languages in which every built-in style is worded, in ascending order.
std::vector<std::string> directions_languages();

// The JSON text of a built-in document, or nothing. `style` is "desktop", "navigation" or "campus",
// or the id of one of these. With a language's exact code it is the language document, which a
// Route_task takes as its directions content; without one, the document of the style itself.
std::optional<std::string> directions_document(std::string_view style,
                                               std::string_view language = {});

} // namespace Vorl_runtimecore::Dromik
