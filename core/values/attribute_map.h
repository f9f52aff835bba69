#pragma once

#include "core/values/variant.h"

#include <functional>
#include <map>
#include <string>

namespace Vorl_runtimecore::Map_renderer {

// The attributes of one feature or graphic. Names are compared byte by byte, so letter case counts.
using Attribute_map = std::map<std::string, Variant, std::less<>>;

} // namespace Vorl_runtimecore::Map_renderer
