#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <cstdint>
#include <vector>

// A grapheme is a character with its marks: the smallest piece of a label that is placed by itself.
// Measures are in pixels, y upwards.
namespace Vorl_runtimecore::Labeling {

struct Grapheme_metric {
    Geometry::Envelope_2D box; // around the grapheme's origin on the baseline
    double advance = 0;        // to the next grapheme's origin
    bool bend_exempt = false;  // white space, at which a curved label may bend sharply
};

// The graphemes of a text, as its symbol has measured them.
class Grapheme_metrics {
public:
    virtual ~Grapheme_metrics() = default;

    std::vector<Grapheme_metric> metrics;

    // For each row, the index behind its last grapheme.
    std::vector<std::uint16_t> row_ends;
};

// The place of one grapheme of a label.
struct Grapheme_position {
    bool operator==(const Grapheme_position&) const = default;

    Geometry::Point_2D point{};         // its origin, from the label's anchor
    Geometry::Point_2D direction{1, 0}; // of its baseline; a unit vector
};

} // namespace Vorl_runtimecore::Labeling
