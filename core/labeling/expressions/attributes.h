#pragma once

#include "core/values/attribute_map.h"

#include <set>
#include <string>

namespace Vorl_runtimecore::Labeling {

using Values::Attribute_map;
using Values::Variant;

using Attribute_names = std::set<std::string, std::less<>>;

} // namespace Vorl_runtimecore::Labeling
