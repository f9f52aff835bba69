#pragma once

#include "core/map_renderer/grids/ups_grid.h"

namespace Vorl_runtimecore::Map_renderer {

// A grid patch is a part of the globe with one system of MGRS eastings and northings: cells of one
// UTM zone, or a polar cap. Its grid points are in metres, and right modulo 100 km.
//
// Lines are cut at its edge before they are projected. On the map that edge is a curve, and what
// lies beyond it may be on the other side of the world.
class Grid_patch {
public:
    using Point_2D = Geometry::Point_2D;
    using Points = std::vector<Point_2D>;

    static constexpr int square_size = 100'000;

    virtual ~Grid_patch() = default;

    // A box around the grid points that are in view; empty for none.
    virtual Geometry::Envelope_2D range() const = 0;

    // On the map, what lies inside of a line along a row or a column, in pieces of at most `step`
    // metres. NaN marks a gap.
    virtual Points trace(Point_2D from, Point_2D to, double step) const = 0;

    // Point for point; on the map, those outside are NaN.
    virtual Points to_map(Points points) const = 0;
    virtual Points to_geographic(Points points) const = 0;

    // Where the letters go of the 100 km square with this south-west corner; it may lie outside.
    virtual Point_2D square_label_point(Point_2D corner) const = 0;
};

// This patch is a geographic box in one zone.
class Zone_patch final : public Grid_patch {
public:
    // `extent` is what is in view.
    Zone_patch(int zone, const Geometry::Envelope_2D& box, const Geometry::Envelope_2D& extent,
               const Projection_cache& cache);

    // Without the northern and eastern edges, which are the neighbours'.
    bool contains(Point_2D geographic) const;

    Geometry::Envelope_2D range() const override;
    Points trace(Point_2D from, Point_2D to, double step) const override;
    Points to_map(Points points) const override;
    Points to_geographic(Points points) const override;
    Point_2D square_label_point(Point_2D corner) const override;

private:
    const int zone_;
    const Geometry::Envelope_2D box_;
    Geometry::Envelope_2D visible_box_;
    const Projection_cache& cache_;
};

// This patch is the cap of a polar map.
class Cap_patch final : public Grid_patch {
public:
    // `extent` is what is in view, in map coordinates.
    Cap_patch(const UPS_grid& cap, const Geometry::Envelope_2D& extent, Projection_cache& cache)
        : cap_(cap), extent_(extent), cache_(cache) {}

    Geometry::Envelope_2D range() const override;
    Points trace(Point_2D from, Point_2D to, double step) const override;
    Points to_map(Points points) const override;
    Points to_geographic(Points points) const override;
    Point_2D square_label_point(Point_2D corner) const override;

private:
    bool contains_(Point_2D point) const {
        return Point_2D::distance(point, UPS_grid::c_ups_pole) < cap_.radius();
    }

    const UPS_grid& cap_;
    const Geometry::Envelope_2D extent_;
    Projection_cache& cache_;
};

} // namespace Vorl_runtimecore::Map_renderer
