#pragma once

#include "core/labeling/model/graphemes.h"
#include "core/map_renderer/text/text_layout.h"

namespace Vorl_runtimecore::Map_renderer {

// These are the graphemes of a text that was laid out, with the glyphs that show them. A grapheme
// that takes no room counts as a part of its neighbour.
class Grapheme_metrics final : public Labeling::Grapheme_metrics {
public:
    // The glyphs of one grapheme.
    struct Glyph_range {
        std::size_t run;
        std::size_t first;
        std::size_t end;
        float origin_x; // in the run
    };

    // The runs must have been made with Layout_metrics::flags, or Invalid_argument_exception is
    // thrown.
    explicit Grapheme_metrics(Text_layout::Glyph_runs runs);

    const Text_layout::Glyph_runs& get_glyph_runs() const { return runs_; }

    // One for each of `metrics`.
    const std::vector<Glyph_range>& glyph_ranges() const { return ranges_; }

private:
    void add_graphemes_of_(std::size_t run_index);

    Text_layout::Glyph_runs runs_;
    std::vector<Glyph_range> ranges_;
};

} // namespace Vorl_runtimecore::Map_renderer
