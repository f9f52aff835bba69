/*
 * Draws the named circles of the globe as lines between the borders of a geographic extent.
 * calc_intersecting_geographic_ picks those that the extent touches and hands each to add_circle_,
 * which projects it, adds the line and then, if the circle has a name, one label. The request
 * decides whether lines, labels or both are added.
 */
#include "core/map_renderer/grids/lat_lon_circle_renderer.h"

#include "core/common/runtime_environment.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

void Lat_lon_circle_renderer::calc_intersecting_geographic_(const Envelope_2D& extent,
                                                            const Request& request) {
    // In degrees, minutes and seconds these are 66 33'44" and 23 26'16", which add up to 90
    // degrees.
    constexpr double polar_circle = 66 + 33 / 60.0 + 44 / 3600.0;
    constexpr double tropic = 23 + 26 / 60.0 + 16 / 3600.0;
    const auto environment = Common::Runtime_environment::query_instance();
    const Common::String_resources& names = environment->string_resources();
    // This is a named object because Circle keeps only a reference to its name, which has to last
    // until add_circle_ returns.
    const std::string no_name;

    // Of a view in two parts, the one that begins at the antimeridian has the names.
    const bool names_parallels =
        !request.collector.crosses_world_edge || extent.xmin < Grid_util::c_min_lon_degrees + 1e-3;
    for (const auto& [latitude, name] : {std::pair{polar_circle, &names.arctic_circle},
                                         {tropic, &names.tropic_of_cancer},
                                         {0, &names.equator},
                                         {-tropic, &names.tropic_of_capricorn},
                                         {-polar_circle, &names.antarctic_circle}})
        if (latitude >= extent.ymin && latitude <= extent.ymax)
            add_circle_({{extent.xmin, latitude},
                         {extent.xmax, latitude},
                         names_parallels ? *name : no_name,
                         latitude == 0,
                         0.5},
                        request);

    if (extent.xmin > 0 || extent.xmax < 0)
        return;
    if (pole_type_() != UPS_grid::Pole_type::none) // it goes on across the pole
        add_circle_({{180, extent.ymin}, {180, extent.ymax}, no_name, true, 0}, request);
    add_circle_({{0, extent.ymin}, {0, extent.ymax}, names.prime_meridian, true, 0.7}, request);
}

void Lat_lon_circle_renderer::add_circle_(const Circle& circle, const Request& request) const {
    const bool is_cylindrical = cache_->spatial_reference()->is_pannable();
    std::vector<Point_2D> points;
    // On a cylindrical map the label is placed along the projected line, so the points are needed
    // even if only labels are asked for.
    if (request.lines || is_cylindrical)
        points = Grid_util::project_and_densify_line_from_wgs84(circle.from, circle.to, *cache_);
    if (request.lines) {
        Style line_style = style();
        if (circle.is_solid)
            line_style.line_style = Simple_line_symbol_style::Solid;
        request.collector.add_to_buffer(points, line_style);
    }
    if (!request.labels || circle.name.empty())
        return;
    // In the middle of a world map, the prime meridian's name would hide the equator's.
    const double fraction = pole_type_() == UPS_grid::Pole_type::none ? circle.label_fraction : 0.5;
    // The fraction is taken in degrees, before projecting: at 0.7, a prime meridian from -90 to 90
    // has its name at latitude 36.
    const Point_2D along = circle.from + (circle.to - circle.from) * fraction;
    const Point_2D place =
        is_cylindrical ? Grid_util::position_cylindrical_label(request.display, points,
                                                               request.display.visible_bounds(),
                                                               circle.label_fraction)
                       : Grid_util::from_wgs84(along.x, along.y, *cache_);
    // A place that is NaN needs no test here, as the collector leaves such labels out.
    request.collector.add_to_buffer(place, circle.name,
                                    {.vertical = Grid_sequences::Vertical::bottom}, style());
}

} // namespace Vorl_runtimecore::Map_renderer
