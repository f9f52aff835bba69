#pragma once

#include "core/values/variant.h"

#include <map>
#include <set>
#include <string>

namespace Vorl_runtimecore::Labeling {

using Map_renderer::Variant;

// The attributes of one feature. Names are compared byte for byte, so letter case counts.
using Attribute_map = std::map<std::string, Variant, std::less<>>;
using Attribute_names = std::set<std::string, std::less<>>;

} // namespace Vorl_runtimecore::Labeling
