#pragma once

#include "core/geometry/references/engine.h"

#include <optional>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// The object that a well-known text starts with, to its closing bracket.
std::string_view first_object(std::string_view text);

// The projected system in `text`, which may lie in a combined one. Empty when there is none.
std::string_view projected_part(std::string_view text);

// Rewrites a projected system whose projection is named and parameterised as the first version of
// the OGC's well-known text does it, "Lambert_Conformal_Conic_2SP" for "Lambert_Conformal_Conic",
// so that the engine can read it; a combined system loses its vertical one. Empty when there is
// nothing to rewrite, and for a projection that the engine does not have in that form.
std::string with_own_projection(const std::string& text);

// Whether the engine reads the text, but may read it otherwise than `with_own_projection` does.
bool may_mean_another_projection(std::string_view text);

// The scale factor of a projection that a negative one turns by half a turn.
std::optional<double> scale_that_turns(const PE::PeCoordsys& system);

// Has such a system count the other way along both axes. False for any other.
bool turn_half_round(PE::PeCoordsys& system);

// Other programs give a projection other axes by naming them, "AXIS["Westing",WEST]", which the
// engine does not read. Turns `system`, read from `text`, so that it counts as the files of those
// programs do. Throws the invalid-argument error where the engine's projection cannot.
void turn_to_stated_axes(PE::PeCoordsys& system, const std::string& text);

} // namespace Vorl_runtimecore::Geometry
