#pragma once

#include "core/cim_rasterizer/model/property_set.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Whether a window shows the same of the effect if dashes outside of it are left out. Then one
// period of them shows how all look. A null effect changes nothing.
bool acts_locally(const std::shared_ptr<Geometric_effect>& effect);

} // namespace Vorl_runtimecore::Cim_rasterizer
