#pragma once

#include "core/values/attribute_map.h"

#include <set>
#include <string>

namespace Vorl_runtimecore::Labeling {

using Map_renderer::Attribute_map;
using Map_renderer::Variant;

using Attribute_names = std::set<std::string, std::less<>>;

} // namespace Vorl_runtimecore::Labeling
