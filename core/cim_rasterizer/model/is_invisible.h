#pragma once

#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Whether it certainly draws nothing, as it is empty or all of it is transparent. Overrides may
// change that.
bool is_invisible(const Symbol& symbol);

} // namespace Vorl_runtimecore::Cim_rasterizer
