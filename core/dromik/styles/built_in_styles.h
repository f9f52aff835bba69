#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Dromik {

// The JSON document of a built-in style; nothing for any other id.
std::optional<std::string> built_in_style_document(std::string_view id);

} // namespace Vorl_runtimecore::Dromik
