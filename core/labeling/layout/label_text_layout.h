#pragma once

#include "core/labeling/layout/families.h"

// A label is tried at a position in three steps: its spec says where the text is attached, its
// layout how that is drawn, and its footprint what it then covers.
namespace Vorl_runtimecore::Labeling {

// This is what layout has to know of the view.
struct Layout_view {
    Layout_view() = default;
    explicit Layout_view(const Extent& extent);

    double units_per_pixel = 1;
    double wrap_width = 0;          // of a world that wraps around; 0 for any other
    Point_2D map_orientation{1, 0}; // the cosine and sine of the map's counter-clockwise turn
};

// A layout spec says where a text is attached to its feature.
struct Layout_spec {
    Label_position position{};
    Point_2D anchor{}; // map units

    // For a straight text: the lower left corner of its box, in pixels from the anchor.
    Point_2D corner{};

    // For a text on a line: how far along it, from 0 to 1, and how many pixels the baseline of the
    // first row lies above it.
    double along_fraction = 0;
    double line_offset = 0;
    double line_spacing = 0; // pixels

    // Whether a text on a line goes round narrow bends, and so keeps closer to the line.
    bool winds = false;

    // How far from each place, in pixels, the line counts for the way of the text there.
    double smoothing_reach() const { return (winds ? 0.5 : 1.5) * line_spacing; }
};

// A text place is where a text stands if not where its position puts it of its own accord.
struct Text_place {
    std::optional<double> along_fraction{}; // for the three positions along a line
    std::optional<Point_2D> anchor{};       // for the position in an area, in map units
    double rise = 0;                        // for texts that are not on lines, in pixels
    double shift = 0;                       // the same, to the right
};

// The positions along a line take the middle of the longest segment, or of a straighter stretch if
// the text is longer.
Layout_spec calc_layout_spec(const Label_family& family, Label_position position,
                             const Points& part, const Layout_view& view,
                             const Text_place& place = {});

// Sets all of `result` but scales and opacity. False if the text would go round a corner, or stick
// out of a line that bends.
bool calc_layout(const Label_family& family, const Points& part, const Layout_spec& spec,
                 const Layout_view& view, Render_position& result);

// False if the text is to be upright and a letter leans more than 30 degrees past the vertical.
bool calc_footprint(const Label_family& family, const Layout_view& view,
                    const Render_position& position, Footprint& result);

} // namespace Vorl_runtimecore::Labeling
