#pragma once

#include <string>

namespace Vorl_runtimecore::Geometry {

// Rewrites a projected system whose projection is named and parameterised as the first version of
// the OGC's well-known text does it, "Lambert_Conformal_Conic_2SP" for "Lambert_Conformal_Conic",
// so that the engine can read it. Empty when there is nothing to rewrite, and for a projection that
// the engine does not have in that form.
std::string with_own_projection(const std::string& text);

} // namespace Vorl_runtimecore::Geometry
