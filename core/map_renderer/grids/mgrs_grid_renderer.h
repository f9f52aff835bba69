#pragma once

#include "core/map_renderer/grids/grid_patch.h"
#include "core/map_renderer/grids/grid_renderer.h"
#include "core/map_renderer/grids/utm_grid.h"

namespace Vorl_runtimecore::Map_renderer {

// This renderer draws one level of MGRS or USNG: the lines at one interval in each cell of UTM and
// in the cap of a polar map. The 100 km level writes the letters of its squares, the finer ones
// eastings and northings. A line that a coarser level has too takes that level's style.
class MGRS_grid_renderer final : public Grid_renderer {
public:
    // `interval` is in metres. The grids are those that the level of the zones sets up; without
    // `ups_grid` there is no cap. `parent` is the next coarser level, or null.
    static std::shared_ptr<MGRS_grid_renderer>
    create(std::string name, std::shared_ptr<UTM_grid> utm_grid, std::shared_ptr<UPS_grid> ups_grid,
           const Style& style, int interval, std::shared_ptr<MGRS_grid_renderer> parent) {
        return std::make_shared<MGRS_grid_renderer>(std::move(name), std::move(utm_grid),
                                                    std::move(ups_grid), style, interval,
                                                    std::move(parent));
    }
    MGRS_grid_renderer(std::string name, std::shared_ptr<UTM_grid> utm_grid,
                       std::shared_ptr<UPS_grid> ups_grid, const Style& style, int interval,
                       std::shared_ptr<MGRS_grid_renderer> parent);

    void apply_properties(const Grid_properties& properties) override;

private:
    using Points = Grid_patch::Points;
    using Placement = Grid_sequences::Placement;
    using Line_directions = Grid_sequences::Line_directions;

    // The eastings and northings of a patch's outermost lines.
    struct Line_range {
        int west, south, east, north;
    };

    // How much of an MGRS reference a label shows.
    enum class Square_label { designation, square_letters };

    void follow_view_(const Display_properties& display) override;
    Envelope_2D get_xydomain_() const override { return UTM_grid::get_projected_xydomain(*cache_); }
    void calc_intersecting_map_(std::span<const Envelope_2D> extents,
                                const Request& request) override;
    using Grid_renderer::calc_intersecting_geographic_;
    void calc_intersecting_geographic_(const Envelope_2D& extent, const Request& request) override;

    bool is_polar_grid_() const;
    bool labels_squares_() const { return interval_ >= Grid_patch::square_size; }
    int label_style_() const;
    const Style& matching_style_(int coordinate) const;
    const Style& coarsest_style_() const { return parent_ ? parent_->coarsest_style_() : style(); }
    int coarser_style_changes_() const;

    void calc_utm_grid_(const Zone_patch& patch, const Request& request) const;
    void calc_patch_grid_(const Grid_patch& patch, const Request& request) const;
    void add_lines_(const Grid_patch& patch, const Line_range& range, const Request& request) const;

    // The label step: names stand along every so manyth line, one at each line that it crosses.
    int calc_geographic_labelling_parameters_(const Display_properties& display) const;

    // How many map units a pixel or a point of a label covers, at most.
    double units_per_pixel_(const Request& request) const;
    double units_per_point_(const Request& request) const;

    void label_axes_geographic_(const Grid_patch& patch, const Line_range& range,
                                const Request& request) const;
    void label_squares_(const Grid_patch& patch, const Line_range& range,
                        const Request& request) const;
    void label_screen_corners_(const Zone_patch& patch, const Request& request) const;

    // Writes at each position on the map what MGRS says of its probe, a geographic point.
    void label_100km_(const Points& positions, const Points& probes, Square_label kind,
                      const Placement& placement, Grid_sequences& collector) const;
    std::string modulo_100KM_label_(int coordinate, char suffix) const;

    const std::shared_ptr<MGRS_grid_renderer> parent_;
    const std::shared_ptr<UTM_grid> utm_grid_;
    const std::shared_ptr<UPS_grid> ups_grid_;
    const int interval_;
    char easting_suffix_ = 'e';
    char northing_suffix_ = 'n';

    int axes_label_style_ = Grid_axes_label_style::intersections;
    int label_digits_ = 1;
    float label_offset_ = 20;

    int label_step_ = 1;
    double lettering_scale_ = 0; // the view's, rounded up so that a zoom seldom changes it
    double lettering_turn_ = 0;  // a state of Line_directions
    int seen_coarser_style_changes_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
