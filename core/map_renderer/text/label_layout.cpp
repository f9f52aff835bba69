/*
 * Lays out a label by moving glyphs that were measured earlier to the places given for their
 * graphemes. The measured runs tell which glyphs to show and how they lie within a grapheme, while
 * the positions tell where each grapheme goes and in which direction it runs. Positions can be
 * replaced while other threads lay out, so they are guarded by the mutex; the metrics are set only
 * in create(), before the layout is handed out.
 */
#include "core/map_renderer/text/label_layout.h"

#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <typeinfo>

namespace Vorl_runtimecore::Map_renderer {

namespace {

void append_placed_grapheme(Text_layout::Glyph_run& to, const Text_layout::Glyph_run& from,
                            const Grapheme_metrics::Glyph_range& range,
                            const Labeling::Grapheme_position& place) {
    const Geometry::Point_2D along = place.direction;
    // At a right angle to the direction, with y upwards: (1, 0) gives (0, -1). The direction must
    // have length 1, or the glyphs would be spread or squeezed.
    const Geometry::Point_2D down{along.y, -along.x};
    const double scale = pixels_per_coarse_pixel();
    for (std::size_t i = range.first; i < range.end; ++i) {
        // Takes the glyph's offset from its grapheme's origin and turns it into the direction. At
        // (10, 5) with direction (1, 0), a glyph 3 below the baseline at the origin comes to (10,
        // 2).
        const Geometry::Point_2D point =
            (place.point + along * (from.positions[i].x - range.origin_x) +
             down * from.positions[i].y) *
            scale;
        to.glyphs.push_back(from.glyphs[i]);
        to.flags.push_back(from.flags[i]);
        // The runs have y downwards, so the angle changes its sign as y does below: direction (0,
        // 1) gives -90.
        to.angles.push_back(float(-std::atan2(along.y, along.x) / radians_per_degree));
        // The run always ends with one spare position. It is filled for this glyph and then
        // repeated, which keeps one position more than glyphs.
        to.positions.back() = {float(point.x), float(-point.y)};
        to.positions.push_back(to.positions.back());
    }
}

} // namespace

std::shared_ptr<Label_layout>
Label_layout::create(const std::shared_ptr<const Labeling::Grapheme_metrics>& metrics,
                     Positions positions) {
    const auto layout = create();
    layout->metrics_ = std::dynamic_pointer_cast<const Grapheme_metrics>(metrics);
    // Null metrics end here too, as the cast of a null pointer is null.
    if (!layout->metrics_)
        throw std::bad_cast();
    layout->positions_ = std::move(positions);
    return layout;
}

Label_layout::Positions Label_layout::grapheme_positions() const {
    // The copy is made under the lock, so a caller's list does not change when new positions are
    // set.
    const std::lock_guard lock(mutex_);
    return positions_;
}

void Label_layout::set_grapheme_positions(Positions positions) {
    const std::lock_guard lock(mutex_);
    positions_ = std::move(positions);
}

Text_layout::Glyph_runs Label_layout::layout(const Layout_font_ptr& font, float halo_size,
                                             std::string_view text, Horizontal_alignment horizontal,
                                             Vertical_alignment vertical, Layout_metrics metrics,
                                             std::uint32_t trim_flags) const {
    if (!metrics_)
        return {};
    const std::vector<Glyph_run>& measured = metrics_->get_glyph_runs().runs;
    // The size is that of the straight text, and the runs are returned as measured, without being
    // placed.
    if (metrics == Layout_metrics::size_only) {
        const auto box = measure(font, halo_size, text, horizontal, vertical, trim_flags);
        return {measured, float(box.get_width()), float(box.get_height())};
    }

    Glyph_runs placed;
    // Each measured run gets a counterpart, even if no glyph ends up in it, so that a range's run
    // number fits both lists.
    for (const Glyph_run& run : measured)
        placed.runs.push_back({.font = font,
                               .line = run.line,
                               .right_to_left = run.right_to_left,
                               .positions = {Position{}}});
    const auto& ranges = metrics_->glyph_ranges();
    const std::lock_guard lock(mutex_);
    // Stops at the shorter list: surplus positions are ignored.
    for (std::size_t i = 0; i < std::min(ranges.size(), positions_.size()); ++i)
        append_placed_grapheme(placed.runs[ranges[i].run], measured[ranges[i].run], ranges[i],
                               positions_[i]);
    return placed;
}

Geometry::Envelope_2D Label_layout::measure(const Layout_font_ptr& font, float,
                                            std::string_view text, Horizontal_alignment horizontal,
                                            Vertical_alignment vertical, std::uint32_t) const {
    return create_compatible(text)->measure(font, 0, text, horizontal, vertical, trim_nothing);
}

} // namespace Vorl_runtimecore::Map_renderer
