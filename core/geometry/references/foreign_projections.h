#pragma once

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// The projected system in `text`, which may lie in a combined one. Empty when there is none.
std::string_view projected_part(std::string_view text);

// Rewrites a projected system whose projection is named and parameterised as the first version of
// the OGC's well-known text does it, "Lambert_Conformal_Conic_2SP" for "Lambert_Conformal_Conic",
// so that the engine can read it; a combined system loses its vertical one. Empty when there is
// nothing to rewrite, and for a projection that the engine does not have in that form.
std::string with_own_projection(const std::string& text);

// Whether the engine reads the text, but may read it otherwise than `with_own_projection` does.
bool may_mean_another_projection(std::string_view text);

} // namespace Vorl_runtimecore::Geometry
