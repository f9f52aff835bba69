/*
 * Puts one grid layer on an 800 by 600 map and hands its levels' output straight to a test. The
 * constructor sets up the view and gives all renderers the same projection cache; build() then
 * calculates one level into a fresh collector. Tests change the public display between builds. The
 * renderers keep their state, so a later build may return no lines if the earlier ones still
 * serve.
 */
#pragma once

#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/grids/grid_layer.h"
#include "core/map_renderer/grids/grid_renderer.h"
#include "testing/map/offscreen_map.h"

#include <set>

namespace Vorl_runtimecore::Map_renderer {

// A view of 800 by 600 pixels whose middle is a geographic point; it wraps if it can.
struct Grid_view {
    int wkid;
    Geometry::Point_2D centre;
    // The denominator, so 1e6 means 1:1,000,000; the rotation is in degrees.
    double scale;
    double rotation = 0;
};

// A grid on a map that is never pulsed, so that a test sees what each level builds.
class Grid_scene {
public:
    using Point_2D = Geometry::Point_2D;

    Grid_scene(Grid_layer::Grid_type type, const Grid_view& view)
        : layer(Grid_layer::create(type, Grid_layer::all_levels)),
          cache(Projection_cache::create(Spatial_reference_factory::create(view.wkid))) {
        // to_map() needs wgs84 and cache, which are initialised before this body runs. The 1 is
        // provisional, as the scale is set next.
        map_.show(view.wkid, to_map(view.centre), 1);
        map_->set_scale(view.scale);
        map_->set_orientation(view.rotation);
        // This is a copy: changing it leaves the map alone.
        display = map_->copy_display_properties();
        display->set_world_width(map_->wrap_around_boundary());
        display->set_is_wrap_around(display->world_width() > 0);
        for (const auto& renderer : layer->renderers())
            renderer->init(*map_.map, cache);
    }

    Grid_sequences build(int level) {
        Grid_sequences collector;
        layer->renderers().at(level)->calculate(*display, collector);
        return collector;
    }

    Point_2D to_map(Point_2D point) const {
        cache->project_to(wgs84, std::span(&point, 1));
        return point;
    }
    Point_2D to_geographic(Point_2D point) const {
        cache->project_from(wgs84, std::span(&point, 1));
        return point;
    }

    // Infinite if nothing was built. Copies of the world are not considered, so the point must lie
    // in the same one as the line.
    double pixels_to_line(const Grid_sequences& built, Point_2D point) const {
        double least = Geometry::positive_infinity;
        for (const Grid_sequences::Line& line : built.lines())
            for (std::size_t i = 1; i < line.points.size(); ++i) {
                const Point_2D along = line.points[i] - line.points[i - 1];
                const Point_2D aside = point - line.points[i - 1];
                // Clamping keeps the nearest point on the segment: from (0, 0) to (10, 0), the
                // point (13, 4) gives 1.3, cut to 1, and a distance of 5.
                const double t = std::clamp(aside.dot_product(along) / along.sqr_length(), 0., 1.);
                least = std::min(least, Point_2D::distance(aside, along * t));
            }
        return least / display->units_per_pixel();
    }

    static std::multiset<std::string> texts_of(const Grid_sequences& built) {
        std::multiset<std::string> texts;
        for (const Grid_sequences::Label& label : built.labels())
            texts.insert(label.text);
        return texts;
    }

private:
    Testing::Offscreen_map map_{800, 600};

public:
    const Spatial_reference_ptr wgs84 = Spatial_reference_factory::create(4326);
    const std::shared_ptr<Grid_layer> layer;
    const std::shared_ptr<Projection_cache> cache;
    std::shared_ptr<Display_properties> display;
};

} // namespace Vorl_runtimecore::Map_renderer
