#pragma once

#include "core/map_renderer/grids/grid_renderer.h"

namespace Vorl_runtimecore::Map_renderer {

// This renderer draws the lines of the globe that have names: the polar circles, the tropics, the
// equator and the prime meridian. The last two are always solid.
class Lat_lon_circle_renderer final : public Grid_renderer {
public:
    static std::shared_ptr<Lat_lon_circle_renderer> create(std::string name, const Style& style) {
        return std::make_shared<Lat_lon_circle_renderer>(std::move(name), style);
    }
    Lat_lon_circle_renderer(std::string name, const Style& style)
        : Grid_renderer(std::move(name), style) {}

private:
    struct Circle {
        Point_2D from, to;
        const std::string& name; // empty for no label
        bool is_solid;
        double label_fraction;
    };

    void follow_view_(const Display_properties& display) override {
        invalidate_(false, has_moved_since_labelling_(display));
    }
    using Grid_renderer::calc_intersecting_geographic_;
    void calc_intersecting_geographic_(const Envelope_2D& extent, const Request& request) override;
    void add_circle_(const Circle& circle, const Request& request) const;
};

} // namespace Vorl_runtimecore::Map_renderer
