#pragma once

#include "core/geometry/references/engine.h"

namespace Vorl_runtimecore::Geometry {

// Other programs write the same systems with names of their own, "WGS 84" for "GCS_WGS_1984", and
// the engine finds datum shifts by name. This returns `system` as the engine spells it: the
// built-in system that its EPSG code or its names stand for, or failing that, its projection on a
// built-in geographic system. Codes and names count only where the numbers agree with them. A
// system that is built in as it stands, or not at all, is returned unchanged.
Engine_ptr<PE::PeCoordsys> in_own_spelling(Engine_ptr<PE::PeCoordsys> system);
Engine_ptr<PE::PeVertcs> in_own_spelling(Engine_ptr<PE::PeVertcs> system);

// For a text that the engine cannot read, since its projection has another program's name: the
// built-in system of the EPSG code that it ends with if their numbers agree, and else null.
Engine_ptr<PE::PeCoordsys> by_code_of_unreadable_text(const std::string& text);

// The same for a text that not even `with_own_projection` can translate, by the system's name. Only
// the geographic system and the false easting are compared, since some projections of one country
// are built in with their turn or their origin in other parameters.
Engine_ptr<PE::PeCoordsys> by_name_of_unreadable_text(const std::string& text);

} // namespace Vorl_runtimecore::Geometry
