#pragma once

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

// What the first word of a shape buffer says. Its low byte is a code; a basic code implies z and m,
// a general one has them, curves and ids in the top bits of the word.
struct Shape_type {
    // Throws the invalid-argument error for an unknown code.
    static Shape_type from_word(std::uint32_t word);
    std::uint32_t to_word() const;

    Geometry_type geometry = Geometry::GEOMETRY_UNKNOWN; // unknown for the null record
    bool has_z = false;
    bool has_m = false;
    bool has_curves = false;
    bool has_IDs = false;
    bool may_omit_m = false; // the 3-D types of shapefiles, whose records may end behind z
};

} // namespace Vorl_runtimecore::Geometry
