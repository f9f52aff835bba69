#pragma once

#include "core/map_renderer/grids/grid_renderer.h"

namespace Vorl_runtimecore::Map_renderer {

// This renderer draws squares in the map's own coordinates, 1, 2, 4 or 8 times a power of ten
// apart, and writes the coordinates along every other line. It draws nothing while the map wraps.
class Map_grid_renderer final : public Grid_renderer {
public:
    static std::shared_ptr<Map_grid_renderer> create(std::string name, const Style& style) {
        return std::make_shared<Map_grid_renderer>(std::move(name), style);
    }
    Map_grid_renderer(std::string name, const Style& style)
        : Grid_renderer(std::move(name), style) {}

private:
    void follow_view_(const Display_properties& display) override;
    void calc_intersecting_map_(std::span<const Envelope_2D>, const Request& request) override;

    bool need_to_recalculate_grid_(const Display_properties& display) const;
    void calculate_new_grid_params_(const Display_properties& display);

    // `numbers` has those of the outermost lines; a line lies at its number times the interval.
    void compute_grid_lines_(const Envelope_2D& numbers, Grid_sequences& collector) const;
    void compute_grid_text_(const Envelope_2D& numbers, Grid_sequences& collector) const;
    std::string coordinate_text_(double coordinate) const;

    double interval_ = 1;
    int decimals_ = 0;

    // The interval stays while the view keeps within these.
    int window_width_ = 0;
    int window_height_ = 0;
    Envelope_2D valid_anchors_;
    double lowest_resolution_ = 0;
    double highest_resolution_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
