#pragma once

#include "core/raster/shapes.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Raster {

class Bitmap;

// The number of a glyph in its typeface; 0 is the sign for a missing character. The lower half
// counts the glyphs of a face, the upper half the faces that lend what the typeface lacks.
using Glyph_id = std::uint32_t;

// The unhinted shape of a glyph, in ems from the pen's place on the baseline, y downwards.
struct Glyph_outline {
    // Each takes its control points, if any, and its end from `points`. Contours are closed.
    enum class Verb : std::uint8_t { move, line, quadratic, cubic };

    std::vector<Verb> verbs;
    std::vector<Point> points;
    Rect bounds;
    double advance = 0;

    // What a glyph with colours of its own has instead of contours; it fills the bounds.
    std::shared_ptr<const Bitmap> picture;
};

// Vertical measures of a typeface in ems, or of a font in pixels.
struct Font_metrics {
    double ascent = 0;       // above the baseline, positive
    double descent = 0;      // below the baseline, positive
    double line_spacing = 0; // from baseline to baseline
};

// One face of an installed font family, at no particular size. What it lacks it borrows from the
// other installed faces, the most similar first. Any threads may use it at once.
class Typeface {
public:
    struct Style {
        bool bold = false;
        bool italic = false;
    };

    // The installed face that fits best; for an unknown or empty family, the system's default. A
    // style that the family lacks is imitated. Faces are kept for the life of the process, so the
    // same request gives the same object. Throws Not_found_exception if no font is installed.
    static std::shared_ptr<const Typeface> find(std::string_view family, Style style);
    static std::shared_ptr<const Typeface> find(std::string_view family);

    // The libraries' side of a face; private to core/raster.
    struct Face;
    explicit Typeface(std::unique_ptr<Face> face);
    ~Typeface();
    const Face& face() const { return *face_; }

    // The family that was found, which need not be the one asked for.
    const std::string& family() const;

    int units_per_em() const;
    const Font_metrics& metrics() const;

    // 0 if no installed face has the character. Control and private characters, which mean
    // something else in every font, are not borrowed.
    Glyph_id glyph(char32_t code_point) const;

    // The number, as in the upper half of a glyph's, of the face that shows these characters
    // together: 0 for the typeface itself, also if none can. `preferred` is asked right after it.
    // Emoji come from a face with coloured pictures if there is one, anything else from outlines.
    unsigned find_lender(std::u32string_view characters, unsigned preferred = 0) const;

    // The face of a number that `find_lender` gave; null for any other.
    const Typeface* lender(unsigned number) const;

    // Lives as long as the typeface. Empty for a glyph that does not exist or is damaged.
    const Glyph_outline& outline(Glyph_id glyph) const;

    // The OpenType table of a tag such as 0x47535542 ("GSUB"); empty if there is none.
    std::vector<std::uint8_t> table(std::uint32_t tag) const;

private:
    const Typeface* open_lender_(unsigned number) const;

    std::unique_ptr<Face> face_;
};

} // namespace Vorl_runtimecore::Raster
