#pragma once

#include "core/cim_rasterizer/model/property_set.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Whether the effect looks the same within a window whatever dashes are missing outside it, so that
// one period of them shows how all look. A null effect changes nothing.
bool acts_locally(const std::shared_ptr<Geometric_effect>& effect);

} // namespace Vorl_runtimecore::Cim_rasterizer
