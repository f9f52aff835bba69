#pragma once

#include <string>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// The system's well-known text for programs that don't know the engine's ways: those refuse the
// negative scale factor of a grid that counts to the west and south, and want its axes named.
// `verbosity` is that of `get_text_extended`.
std::string text_for_other_programs(const Spatial_reference& reference, int verbosity);

// Well-known text that also tells of a local system, which has none of its own, so that reading it
// back doesn't make coordinates without a place on Earth look like some in a system that goes
// without saying.
std::string text_to_read_back(const Spatial_reference& reference);

} // namespace Vorl_runtimecore::Geometry
