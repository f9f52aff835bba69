#pragma once

#include "core/cim_rasterizer/model/overrides.h"
#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Map_renderer {

// How many points a symbol's texts, and the markers that are laid out like texts, reach beyond its
// geometry; empty if it has none. The symbol's own inflate envelope leaves them out, as it knows no
// fonts. No other thread may be using either argument, and the overrides may be null.
Geometry::Envelope_2D
measure_lettering(const std::shared_ptr<Cim_rasterizer::Symbol>& symbol,
                  const std::shared_ptr<Cim_rasterizer::Overrides>& overrides);

// The marker's envelope, widened by the texts among its graphics.
Geometry::Envelope_2D
envelope_with_lettering(const std::shared_ptr<Cim_rasterizer::Marker>& marker);

} // namespace Vorl_runtimecore::Map_renderer
