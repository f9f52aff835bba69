/*
 * Recognises a polar map by its id, measures the polar cap in UPS coordinates and projects the two
 * axes of the cap onto the map. The axis methods read the pole, the radius and the UPS reference
 * that initialize sets, so it has to run first for a new map.
 */
#include "core/map_renderer/grids/ups_grid.h"

#include "core/geometry/references/spatial_reference.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

UPS_grid::Pole_type UPS_grid::pole_type_from_sr(const Geometry::Spatial_reference& reference) {
    constexpr int northern[] = {32661, 3408, 3411, 3413, 102016, 102017, 102018, 102034, 102035};
    constexpr int southern[] = {32761, 3031, 3409, 3412, 102019, 102020, 102021, 102036, 102037};
    if (std::ranges::count(northern, reference.get_ID()))
        return Pole_type::north;
    return std::ranges::count(southern, reference.get_ID()) ? Pole_type::south : Pole_type::none;
}

void UPS_grid::initialize(const Geometry::Spatial_reference& map_reference) {
    *this = {};
    const Pole_type pole = pole_type_from_sr(map_reference);
    if (pole == Pole_type::none)
        return;
    const bool is_north = pole == Pole_type::north;
    wgs84_ = Spatial_reference_factory::create(Grid_util::c_wgs84_wkid);
    ups_cache_ = Projection_cache::create(
        Spatial_reference_factory::create(is_north ? c_ups_north_wkid : c_ups_south_wkid));
    ups_cache_->get_or_create_transformation_(wgs84_);
    const double rim = is_north ? c_ups_north_latitude : c_ups_south_latitude;
    // UPS is centred on the pole, so the rim parallel is a circle around it and longitude 0 serves
    // as well as another.
    radius_ = Point_2D::distance(c_ups_pole, Grid_util::from_wgs84(0, rim, *ups_cache_));
    // Set last, so that an exception above leaves a grid without a pole.
    pole_ = pole;
}

std::array<Geometry::Point_2D, 2> UPS_grid::get_0_180_line(Projection_cache& map_cache) const {
    // In UPS the 0° meridian runs down from the north pole but up from the south pole; the sign
    // makes 0° the first end in both cases.
    return axis_along_({0, pole_ == Pole_type::north ? 1.0 : -1.0}, map_cache);
}

std::array<Geometry::Point_2D, 2> UPS_grid::get_90_90_line(Projection_cache& map_cache) const {
    return axis_along_({1, 0}, map_cache);
}

std::array<Geometry::Point_2D, 2> UPS_grid::axis_along_(Point_2D direction,
                                                        Projection_cache& map_cache) const {
    if (pole_ == Pole_type::none)
        return {Grid_util::missing_point, Grid_util::missing_point};
    std::array ends{c_ups_pole - direction * radius_, c_ups_pole + direction * radius_};
    map_cache.project_to(spatial_reference(), ends);
    return ends;
}

} // namespace Vorl_runtimecore::Map_renderer
