#pragma once

#include "core/map_renderer/grids/grid_renderer.h"

namespace Vorl_runtimecore::Map_renderer {

// An angle that is not negative, then the letter unless it is 0. The first has at most that many
// decimals; the second leaves out the seconds, and then the minutes, where they are 0.
std::string to_decimal_degree(double degrees, int decimals, char letter);
std::string to_dms(double degrees, char letter);

// This renderer draws the graticule: meridians and parallels at an interval that suits the scale.
class Lat_lon_grid_renderer final : public Grid_renderer {
public:
    static std::shared_ptr<Lat_lon_grid_renderer> create(std::string name, const Style& style) {
        return std::make_shared<Lat_lon_grid_renderer>(std::move(name), style);
    }
    Lat_lon_grid_renderer(std::string name, const Style& style)
        : Grid_renderer(std::move(name), style) {}

    void apply_properties(const Grid_properties& properties) override;

private:
    using Line_directions = Grid_sequences::Line_directions;

    // The lines from `first` up to `end`; each lies at its number times the interval.
    struct Line_numbers {
        int first, end;
    };

    void follow_view_(const Display_properties& display) override;
    void calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                       const Request& request) override;
    void calc_intersecting_geographic_(const Envelope_2D& extent, const Request& request) override;

    Line_numbers numbers_between_(double low, double high) const;
    void add_line_(Point_2D from, Point_2D to, std::span<const Grid_util::Label_axis> axes,
                   const std::string& text, int angle, const Request& request) const;
    void add_intersection_labels_(Line_numbers meridians, Line_numbers parallels,
                                  const Request& request) const;

    std::string lon_label_(double longitude) const;
    std::string lat_label_(double latitude) const;
    std::string angle_label_(double degrees, const std::string& hemisphere) const;

    int label_style_ = Grid_axes_label_style::left | Grid_axes_label_style::bottom;
    int label_format_ = 0;
    float label_offset_ = 30;

    double interval_ = -1; // degrees

    // Of the lines, only every so manyth has labels at its intersections; chosen for that scale.
    int meridian_label_step_ = 10;
    int parallel_label_step_ = 10;
    double label_step_scale_ = -1;
    double lettering_turn_ = 0; // a state of Line_directions
};

} // namespace Vorl_runtimecore::Map_renderer
