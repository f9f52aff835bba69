/*
 * Writes a reference as text for other programs or for reading back, changing only what plain text
 * can't convey: grids turned by a negative scale, and local systems.
 */
#include "core/geometry/references/exchanged_text.h"

#include "core/geometry/references/foreign_projections.h"
#include "core/geometry/references/spatial_reference_impl.h"

#include <charconv>

namespace Vorl_runtimecore::Geometry {

std::string text_for_other_programs(const Spatial_reference& reference, int verbosity) {
    std::string text = reference.get_text_extended(verbosity);
    if (reference.get_coordinate_system_type() != Spatial_reference::projected)
        return text;
    // A clone, because turning changes the object and the original belongs to the reference.
    const auto turned =
        clone_engine_object(Spatial_reference_impl::of(reference).get_value().get_engine_object());
    if (scale_that_turns(*turned).value_or(1) > 0 || !turn_half_round(*turned))
        return text;

    const std::string_view before = projected_part(text);
    std::string system = Projection_utils::get_WKT(*turned, verbosity);
    // The last UNIT is the projected system's, as the geographic one is nested further ahead. The
    // axes go right behind its closing bracket.
    const std::size_t unit_at = system.rfind(",UNIT[");
    system.insert(unit_at + first_object(std::string_view(system).substr(unit_at)).size(),
                  R"(,AXIS["Westing",WEST],AXIS["Southing",SOUTH])");
    return text.replace(before.data() - text.data(), before.size(), system);
}

std::string text_to_read_back(const Spatial_reference& reference) {
    if (reference.get_coordinate_system_type() != Spatial_reference::local)
        return reference.get_text();
    const Unit& unit = *reference.get_unit();
    char size[32];
    // Without a precision, to_chars writes the shortest digits that read back as the same double.
    char* const end = std::to_chars(size, std::end(size), unit.get_unit_to_base_factor()).ptr;
    return R"(LOCAL_CS["Local",UNIT[")" + unit.get_name() + "\"," + std::string(size, end) + "]]";
}

} // namespace Vorl_runtimecore::Geometry
