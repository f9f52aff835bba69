/*
 * Writes a resource's class and id, then lets each part print itself through its virtual `print`,
 * with one space written ahead of it.
 */
#include "core/hal/graphics_hardware_resource.h"

#include <ostream>
#include <string>

namespace Vorl_runtimecore::HAL {

void Graphics_hardware_resource::print_(
    std::ostream& out, std::string_view class_name, int id,
    std::initializer_list<const Graphics_hardware_resource*> parts) {
    out << class_name << ' ' << std::to_string(id) << '\n';
    for (const Graphics_hardware_resource* part : parts)
        if (part)
            part->print(out << ' ');
}

} // namespace Vorl_runtimecore::HAL
