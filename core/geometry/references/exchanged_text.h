#pragma once

#include <string>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// The system's well-known text for programs that don't know the engine's ways: those refuse the
// negative scale factor of a grid that counts to the west and south, and want its axes named.
// `verbosity` is that of `get_text_extended`.
std::string text_for_other_programs(const Spatial_reference& reference, int verbosity);

} // namespace Vorl_runtimecore::Geometry
