#pragma once

#include "core/map_renderer/grids/grid_util.h"

#include <array>

namespace Vorl_runtimecore::Map_renderer {

// The UPS grid is the cap around the pole of a polar map, where UTM gives way to the Universal
// Polar Stereographic system. It serves one thread at a time.
class UPS_grid {
public:
    using Point_2D = Geometry::Point_2D;

    enum class Pole_type { none = 1, north = 2, south = 3 };

    static constexpr int c_ups_north_wkid = 32661;
    static constexpr int c_ups_south_wkid = 32761;
    static constexpr double c_ups_north_latitude = 84;
    static constexpr double c_ups_south_latitude = -80;
    static constexpr Point_2D c_ups_pole{2'000'000, 2'000'000};

    static std::shared_ptr<UPS_grid> create() { return std::make_shared<UPS_grid>(); }

    // Polar maps are known by their well-known ids.
    static Pole_type pole_type_from_sr(const Geometry::Spatial_reference& reference);

    // Takes the pole of this map, in place of any before.
    void initialize(const Geometry::Spatial_reference& map_reference);

    Pole_type pole_type() const { return pole_; }

    // The next three need a pole. The cap is a circle of this many metres of UPS.
    double radius() const { return radius_; }
    const Spatial_reference_ptr& spatial_reference() const {
        return ups_cache_->spatial_reference();
    }
    void to_wgs84(std::span<Point_2D> points) const { ups_cache_->project_from(wgs84_, points); }

    // The axes through the pole, on the map: from 0° to 180°, and from 90° west to 90° east. NaN
    // without a pole.
    std::array<Point_2D, 2> get_0_180_line(Projection_cache& map_cache) const;
    std::array<Point_2D, 2> get_90_90_line(Projection_cache& map_cache) const;

private:
    std::array<Point_2D, 2> axis_along_(Point_2D direction, Projection_cache& map_cache) const;

    Pole_type pole_ = Pole_type::none;
    double radius_ = 0;
    Spatial_reference_ptr wgs84_;
    std::shared_ptr<Projection_cache> ups_cache_;
};

} // namespace Vorl_runtimecore::Map_renderer
