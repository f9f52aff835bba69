#pragma once

#include "core/cim_rasterizer/model/property_set.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Whether equal dashes come out equal and near their place, so that one period of them shows how
// all look. A null effect changes nothing.
bool acts_locally(const std::shared_ptr<Geometric_effect>& effect);

// Whether a stretch of a path comes out the same whatever the rest of the path looks like. A null
// effect changes nothing.
bool acts_on_stretches(const std::shared_ptr<Geometric_effect>& effect);

} // namespace Vorl_runtimecore::Cim_rasterizer
