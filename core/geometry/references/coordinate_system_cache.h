#pragma once

#include "core/geometry/references/coordinate_system_value.h"

#include <string_view>

// Hands out one value for each coordinate system, however it is named, so that comparing systems is
// comparing pointers. Any thread may call; what names no system throws the invalid-argument error.
namespace Vorl_runtimecore::Geometry::Coordinate_system_cache {

struct Values {
    std::shared_ptr<PE_coord_sys_value> horizontal;
    std::shared_ptr<PE_vertical_coord_sys_value> vertical; // may be null
};

std::shared_ptr<PE_coord_sys_value> get_horizontal(int wkid);
std::shared_ptr<PE_vertical_coord_sys_value> get_vertical(int wkid);

// The objects stay with the caller.
std::shared_ptr<PE_coord_sys_value> get(const PE::PeCoordsys& system);
std::shared_ptr<PE_vertical_coord_sys_value> get(const PE::PeVertcs& system);

// From well-known text.
Values get(std::string_view text);

} // namespace Vorl_runtimecore::Geometry::Coordinate_system_cache
