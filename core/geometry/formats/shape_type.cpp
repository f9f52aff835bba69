/*
 * Translates between the type word of a shape record and the flags that describe its contents.
 * Both directions use one table, so a code added there is read and written alike.
 */
#include "core/geometry/formats/shape_type.h"

namespace Vorl_runtimecore::Geometry {
namespace {

struct Shape_codes {
    Geometry_type geometry;
    // Both functions rely on the index: bit 0 means z and bit 1 means m. Polygon code 19 is at
    // index 1, so it has z only.
    std::uint8_t basic[4]; // plain, with z, with m, with both
    std::uint8_t general;
};

constexpr Shape_codes shape_codes[] = {
    {Geometry::GEOMETRY_POINT, {1, 9, 21, 11}, 52},
    {Geometry::GEOMETRY_POLYGON, {5, 19, 25, 15}, 51},
    {Geometry::GEOMETRY_POLYLINE, {3, 10, 23, 13}, 50},
    {Geometry::GEOMETRY_MULTI_POINT, {8, 20, 28, 18}, 53},
};

constexpr std::uint32_t shape_z_bit = 0x80000000;
constexpr std::uint32_t shape_m_bit = 0x40000000;
constexpr std::uint32_t shape_curves_bit = 0x20000000;
constexpr std::uint32_t shape_IDs_bit = 0x10000000;

} // namespace

Shape_type Shape_type::from_word(std::uint32_t word) {
    const std::uint8_t code = word & 0xFF;
    if (code == 0)
        return {};
    for (const Shape_codes& codes : shape_codes) {
        // The curves bit counts only for polylines and polygons; on other kinds it is dropped.
        if (code == codes.general)
            return {codes.geometry, bool(word & shape_z_bit), bool(word & shape_m_bit),
                    word & shape_curves_bit && Geometry::is_multi_path(codes.geometry),
                    bool(word & shape_IDs_bit)};
        // A code that isn't found gives index 4, one past the array. The top bits are ignored for
        // basic codes.
        if (const auto index = std::ranges::find(codes.basic, code) - codes.basic; index < 4)
            return {.geometry = codes.geometry,
                    .has_z = bool(index & 1),
                    .has_m = bool(index & 2),
                    .may_omit_m = index == 3};
    }
    throw_invalid_argument_exception("invalid shape type");
}

std::uint32_t Shape_type::to_word() const {
    const Shape_codes* codes = std::ranges::find(shape_codes, geometry, &Shape_codes::geometry);
    if (codes == std::end(shape_codes))
        return 0;
    // Curves and IDs fit only the general form. A polyline with m and IDs becomes 0x50000032, one
    // with z alone becomes 10.
    if (!has_curves && !has_IDs)
        return codes->basic[has_z + 2 * has_m];
    return codes->general | has_z * shape_z_bit | has_m * shape_m_bit |
           has_curves * shape_curves_bit | has_IDs * shape_IDs_bit;
}

} // namespace Vorl_runtimecore::Geometry
