#pragma once

#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/sequence_factory.h"

namespace Vorl_runtimecore::Map_renderer {

// The sequences of all parts of a CIM symbol, its markers and texts turned by a further `rotation`
// degrees clockwise.
//
// Hatches and repeated markers become tiles, and nothing is clipped. Throws
// Internal_error_exception if a tile cannot be made.
Multi_sequence_ptr build_cim_sequences(const Sequence_factory& factory, Textures_manager& textures,
                                       const CIM_symbol& symbol,
                                       const Sequence_factory::Geometry_ptr& geometry,
                                       const Sequence::Setting& setting, double rotation,
                                       Line_connector_mode connectors);

} // namespace Vorl_runtimecore::Map_renderer
