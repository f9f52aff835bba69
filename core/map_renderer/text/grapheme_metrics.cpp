/*
 * Splits the glyph runs of a laid-out text into graphemes and measures each of them. For every run
 * it first settles which glyphs belong together and then derives advance, white space and box from
 * the finished ranges. Ranges and metrics grow in step, so one index serves both, and the row ends
 * count into them.
 */
#include "core/map_renderer/text/grapheme_metrics.h"

#include "core/common/exception.h"

namespace Vorl_runtimecore::Map_renderer {

Grapheme_metrics::Grapheme_metrics(Text_layout::Glyph_runs runs) : runs_(std::move(runs)) {
    for (std::size_t index = 0; index < runs_.runs.size(); ++index) {
        const Text_layout::Glyph_run& run = runs_.runs[index];
        // There is one position more than there are glyphs, the last being the end of the run: 3
        // glyphs need 3 flags and 4 positions.
        if (run.flags.size() != run.glyphs.size() || run.positions.size() != run.glyphs.size() + 1)
            throw Common::Invalid_argument_exception("The glyph runs do not mark their graphemes.",
                                                     Common::Library::map_renderer);
        row_ends.resize(run.line + 1, std::uint16_t(metrics.size()));
        add_graphemes_of_(index);
        row_ends.back() = std::uint16_t(metrics.size());
    }
}

void Grapheme_metrics::add_graphemes_of_(std::size_t run_index) {
    const Text_layout::Glyph_run& run = runs_.runs[run_index];
    const std::size_t first_range = ranges_.size();
    if (run_index == 0) { // most texts have one run
        ranges_.reserve(run.glyphs.size());
        metrics.reserve(run.glyphs.size());
    }

    // A grapheme's origin is that of its first glyph with an advance: from right to left, the marks
    // come before it.
    std::size_t start = 0;
    // While no origin is found, a new grapheme does not move the start. For three graphemes of one
    // glyph each with the advances 5, 0, 6 the ranges are [0, 1) and [1, 3).
    bool has_origin = false;
    for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
        if (has_origin && (run.flags[i] & Text_layout::starts_grapheme)) {
            start = i;
            has_origin = false;
        }
        if (has_origin || !(run.font->getGlyphAdvance(run.glyphs[i]) > 0))
            continue;
        if (ranges_.size() == 0xFFFF) // as many as the row ends can count
            break;
        // Only within this run, because an end counts the glyphs of its own run.
        if (ranges_.size() > first_range)
            ranges_.back().end = start;
        ranges_.push_back({run_index, start, run.glyphs.size(), run.positions[i].x});
        has_origin = true;
    }

    for (std::size_t index = first_range; index < ranges_.size(); ++index) {
        const Glyph_range& range = ranges_[index];
        // Measured between origins, so that spacing set by the layout is included: origins at 0
        // and 7 in a run ending at 12 give 7 and 5.
        const float next_x =
            index + 1 < ranges_.size() ? ranges_[index + 1].origin_x : run.positions.back().x;
        Labeling::Grapheme_metric metric{{},
                                         next_x - range.origin_x,
                                         (run.flags[range.first] & Text_layout::is_white_space) !=
                                             0};
        for (std::size_t i = range.first; i < range.end; ++i) {
            const auto glyph = run.font->glyph_metrics(run.glyphs[i]);
            // Positions grow downwards but the box upwards. A bearing of 9 and a height of 11 at y
            // = 0 span 9 to -2.
            const double top = glyph.bearing_y - run.positions[i].y;
            metric.box.merge(0, top);
            metric.box.merge(metric.advance, top - glyph.height);
        }
        metrics.push_back(metric);
    }
}

} // namespace Vorl_runtimecore::Map_renderer
