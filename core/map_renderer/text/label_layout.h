#pragma once

#include "core/map_renderer/text/grapheme_metrics.h"

#include <mutex>

namespace Vorl_runtimecore::Map_renderer {

// This layout puts the graphemes of a label where the labeling engine has placed them, whatever
// text it is asked for. Its runs have no block: their places count from the label's anchor. The
// graphemes were measured and placed in the pixels of a coarse screen.
class Label_layout final : public Text_layout {
public:
    using Positions = std::vector<Labeling::Grapheme_position>;

    // Throws std::bad_cast unless the metrics are those of a text symbol.
    static std::shared_ptr<Label_layout>
    create(const std::shared_ptr<const Labeling::Grapheme_metrics>& metrics, Positions positions);

    // One that lays out nothing.
    static std::shared_ptr<Label_layout> create() { return std::make_shared<Label_layout>(); }

    static bool can_layout(std::string_view) { return true; }

    // One for each grapheme; those without one are left out.
    Positions grapheme_positions() const;
    void set_grapheme_positions(Positions positions);

    Glyph_runs layout(const Layout_font_ptr& font, float halo_size, std::string_view text,
                      Horizontal_alignment horizontal, Vertical_alignment vertical,
                      Layout_metrics metrics, std::uint32_t trim_flags) const override;

    // The text as if it were straight, without halo and untrimmed.
    Geometry::Envelope_2D measure(const Layout_font_ptr& font, float halo_size,
                                  std::string_view text, Horizontal_alignment horizontal,
                                  Vertical_alignment vertical,
                                  std::uint32_t trim_flags) const override;

private:
    std::shared_ptr<const Grapheme_metrics> metrics_;

    mutable std::mutex mutex_;
    Positions positions_;
};

} // namespace Vorl_runtimecore::Map_renderer
