/*
 * Draws one level of a military grid, whose coarser levels hang on it as a chain of parents that
 * lend their styles to shared lines. follow_view_ settles the label step, the lettering scale and
 * the turn, and invalidates what depends on them. The two calc_intersecting methods then cut the
 * view into patches, a cap around a pole or boxes of bands within a zone. Both kinds pass through
 * calc_patch_grid_, which rounds the patch to whole intervals and adds lines and labels; zone
 * patches may get designations in the screen's corners as well.
 */
#include "core/map_renderer/grids/mgrs_grid_renderer.h"

#include "core/common/runtime_environment.h"

namespace Vorl_runtimecore::Map_renderer {

MGRS_grid_renderer::MGRS_grid_renderer(std::string name, std::shared_ptr<UTM_grid> utm_grid,
                                       std::shared_ptr<UPS_grid> ups_grid, const Style& style,
                                       int interval, std::shared_ptr<MGRS_grid_renderer> parent)
    : Grid_renderer(std::move(name), style), parent_(std::move(parent)),
      utm_grid_(std::move(utm_grid)), ups_grid_(std::move(ups_grid)), interval_(interval) {
    const auto environment = Common::Runtime_environment::query_instance();
    const Common::String_resources& words = environment->string_resources();
    // An empty resource leaves the suffix at its initial value; front() may not be called on an
    // empty string.
    if (!words.easting_label.empty())
        easting_suffix_ = words.easting_label.front();
    if (!words.northing_label.empty())
        northing_suffix_ = words.northing_label.front();
}

void MGRS_grid_renderer::apply_properties(const Grid_properties& properties) {
    read_grid_property(properties, Grid_property_tag::mgrs_label_style, axes_label_style_);
    read_grid_property(properties, Grid_property_tag::mgrs_label_format, label_digits_);
    read_grid_property(properties, Grid_property_tag::mgrs_label_offset, label_offset_);
    // The base class comes last, so that anything it does with the properties finds the label
    // fields already up to date.
    Grid_renderer::apply_properties(properties);
}

bool MGRS_grid_renderer::is_polar_grid_() const {
    return ups_grid_ && ups_grid_->pole_type() != UPS_grid::Pole_type::none;
}

// Around a pole the lines run every way, and no edge of the screen belongs to one kind of them.
int MGRS_grid_renderer::label_style_() const {
    // Zero turns off both the screen's axes and the intersections, so that a level which labels
    // squares gets its text from label_squares_ alone.
    if (labels_squares_())
        return 0;
    return is_polar_grid_() ? Grid_axes_label_style::intersections : axes_label_style_;
}

// That of the coarsest level which has this line and its lines switched on.
const Grid_style& MGRS_grid_renderer::matching_style_(int coordinate) const {
    const Style* match = &style();
    for (const MGRS_grid_renderer* level = parent_.get(); level; level = level->parent_.get())
        if (coordinate % level->interval_ == 0 && level->style().lines_visible)
            match = &level->style();
    return *match;
}

int MGRS_grid_renderer::coarser_style_changes_() const {
    // The sum covers all ancestors but not this level. matching_style_ borrows from them, so a
    // change in any of them has to redraw this level too.
    return parent_ ? parent_->style_changes() + parent_->coarser_style_changes_() : 0;
}

void MGRS_grid_renderer::follow_view_(const Display_properties& display) {
    const int changes = coarser_style_changes_();
    if (std::exchange(seen_coarser_style_changes_, changes) != changes)
        invalidate_(true, true);
    // The label step is measured by projecting to this reference. The check for style changes
    // stands above, as it does not need one.
    if (!geographic_reference_)
        return;
    // The scale is rounded up to the next quarter power of two, so 100,000 becomes about 110,218.
    // Labels are laid out anew only when a step is crossed, and units_per_pixel_, which uses this
    // value, does not underestimate the room a label takes in between.
    const double scale = std::exp2(std::ceil(4 * std::log2(display.scale())) / 4);
    invalidate_(false, std::exchange(lettering_scale_, scale) != scale);
    const double turn = Line_directions::state_of(display.rotation());
    invalidate_(false, std::exchange(lettering_turn_, turn) != turn);
    if (labels_squares_())
        return;
    const int step = calc_geographic_labelling_parameters_(display);
    const bool follows_screen = Grid_axes_label_style::has_screen_axes(label_style_());
    // The exchange stands first so that the new step is stored in any case. Labels on the screen's
    // axes must also follow a mere pan, whereas those at intersections stay with the map.
    if (std::exchange(label_step_, step) != step ||
        (follows_screen && has_moved_since_labelling_(display)))
        invalidate_(false, true);
}

void MGRS_grid_renderer::calc_intersecting_map_(std::span<const Envelope_2D> extents,
                                                const Request& request) {
    Grid_renderer::calc_intersecting_map_(extents, request);
    // The cap is built from the first extent alone, so the list must not be empty.
    if (is_polar_grid_() && !extents.empty())
        calc_patch_grid_(Cap_patch(*ups_grid_, extents.front(), *cache_), request);
}

void MGRS_grid_renderer::calc_intersecting_geographic_(const Envelope_2D& extent,
                                                       const Request& request) {
    const auto range = utm_grid_->intersecting_cells(extent);
    if (!range)
        return;
    for (int zone = range->zone_min; zone <= range->zone_max; ++zone) {
        const auto add_cells = [&](char lowest_band, char highest_band) {
            const Envelope_2D box = UTM_grid::geographic_box(zone, lowest_band, highest_band);
            calc_utm_grid_(Zone_patch(zone, box, extent, *cache_), request);
        };
        // Bands that can be joined form one patch, so their lines are traced and labelled once.
        // Otherwise each valid band gets its own box; in band X, for example, MGRS has no zones
        // 32, 34 and 36.
        if (utm_grid_->can_coalesce_bands(zone, range->band_min, range->band_max)) {
            add_cells(range->band_min, range->band_max);
            continue;
        }
        for (char band = range->band_min; band <= range->band_max; band = UTM_grid::next_band(band))
            if (utm_grid_->is_valid(zone, band))
                add_cells(band, band);
    }
}

void MGRS_grid_renderer::calc_utm_grid_(const Zone_patch& patch, const Request& request) const {
    calc_patch_grid_(patch, request);
    // A polar grid does not get here, as its style is limited to intersections.
    if (request.labels && Grid_axes_label_style::has_screen_axes(label_style_()))
        label_screen_corners_(patch, request);
}

void MGRS_grid_renderer::calc_patch_grid_(const Grid_patch& patch, const Request& request) const {
    // Where a projection squeezes the globe, a view can hold far more than its scale says.
    constexpr double most_lines = 500;

    const Envelope_2D metres = patch.range();
    // The limit holds for each direction by itself and comes before the rounding and the loops,
    // whose work grows with the range.
    if (metres.is_empty() ||
        std::max(metres.get_width(), metres.get_height()) > most_lines * interval_)
        return;
    // floor also rounds negative values downwards, where a cast alone would go towards zero.
    // Negating twice rounds up: at an interval of 1,000, a range from 448,300 to 451,200 becomes
    // 448,000 to 452,000.
    const auto below = [&](double value) { return int(std::floor(value / interval_)) * interval_; };
    const Line_range range{below(metres.xmin), below(metres.ymin), -below(-metres.xmax),
                           -below(-metres.ymax)};
    add_lines_(patch, range, request);
    if (request.labels && labels_squares_())
        label_squares_(patch, range, request);
    if (request.labels && (label_style_() & Grid_axes_label_style::intersections))
        label_axes_geographic_(patch, range, request);
}

// With their labels on the screen's axes.
void MGRS_grid_renderer::add_lines_(const Grid_patch& patch, const Line_range& range,
                                    const Request& request) const {
    // Pieces of some 50 pixels stay within a pixel of their curve, also far north on a cylinder.
    constexpr double metres_per_piece_at_scale_1 = 0.0125;
    // In metres: 1,250 at a scale of 1:100,000, while from 1:20,000 on to larger scales the floor
    // of 250 applies.
    const double step = std::max(request.display.scale() * metres_per_piece_at_scale_1, 250.0);
    const Grid_util::Screen_axes axes =
        screen_axes_(request.labels ? label_style_() : 0, label_offset_, request);

    const auto add = [&](bool is_column, int coordinate, Point_2D from, Point_2D to) {
        // Columns are labelled where they cross the horizontal axes, rows where they cross the
        // vertical ones. The line is traced even if only labels are wanted, since the crossings
        // are found on its points.
        const auto& crossed_axes = is_column ? axes.horizontal : axes.vertical;
        if (!request.lines && crossed_axes.empty())
            return;
        const Points points = patch.trace(from, to, step);
        const Style& line_style = matching_style_(coordinate);
        if (request.lines)
            request.collector.add_to_buffer(points, line_style);
        const char suffix = is_column ? easting_suffix_ : northing_suffix_;
        for (const Point_2D crossing : Grid_util::crossings_of(points, crossed_axes))
            request.collector.add_to_buffer(crossing, modulo_100KM_label_(coordinate, suffix),
                                            {.angle = is_column != axes.swapped ? 90 : 0},
                                            line_style);
    };
    const auto at = [](double x, double y) { return Point_2D{x, y}; };
    // Both ends are included, as the range holds the coordinates of the outermost lines: 448,000
    // to 452,000 gives five columns at an interval of 1,000.
    for (int x = range.west; x <= range.east; x += interval_)
        add(true, x, at(x, range.south), at(x, range.north));
    for (int y = range.south; y <= range.north; y += interval_)
        add(false, y, at(range.west, y), at(range.east, y));
}

} // namespace Vorl_runtimecore::Map_renderer
