#pragma once

#include "core/map_renderer/canvas/cancelable.h"
#include "core/raster/canvas.h"

#include <map>
#include <optional>
#include <variant>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// A display list records drawing under levels, and paints it later: the lowest level first, and
// within a level in the order of recording. A long list is painted in horizontal bands, by as many
// task threads as are free. Places are in pixels of the target.
class Display_list {
public:
    class Highlighter;

    struct Shape {
        Raster::Path path;
    };
    struct Image {
        std::shared_ptr<const Raster::Bitmap> bitmap;
        Raster::Matrix matrix; // from the bitmap's pixels
    };
    struct Text {
        std::vector<Raster::Glyph_id> glyphs;
        Raster::Matrix matrix; // from where the pen starts
    };

    // Narrows the clip for the rest of its level, until one with an empty path undoes that.
    struct Clip {
        Raster::Path path;
    };

    using Content = std::variant<Shape, Image, Text, Clip>;

    // What the glow of a selection does with an item.
    enum class Role {
        ground,   // lies on it
        symbol,   // lies on it only if the item is painted before what is selected there
        selected, // surrounds it
    };

    void add_item(int level, Content content, const Raster::Paint& paint = {},
                  Role role = Role::symbol);
    void clear();

    bool has_highlight() const { return has_highlight_; }

    // A measure of the work and the memory: the items plus their points.
    bool is_empty() const { return items_.empty(); }
    std::size_t weight() const { return weight_; }

    // Paints the pixels whose centres lie in `clip`. Once canceled it stops, and leaves the
    // picture unfinished; `cancelable` may be null.
    void replay(Raster::Bitmap& target, const std::optional<Raster::Rect>& clip,
                const Cancelable* cancelable) const;

    // Paints what is selected, for the glow to be made from, and what lies above that glow.
    void mirror(Highlighter& highlighter, const std::optional<Raster::Rect>& clip) const;

private:
    struct Item {
        Content content;
        Raster::Rect bounds; // of all that it may paint
        std::uint32_t style;
        Role role;
    };

    // Calls `paint` for each item that may show in the area, with the canvas clipped for it.
    template <class Paint_item>
    void paint_(Raster::Canvas& canvas, const Raster::Rect& area, Paint_item paint,
                const Cancelable* cancelable) const;

    std::map<int, std::vector<Item>> items_;
    std::vector<Raster::Paint> styles_;
    std::size_t weight_ = 0;
    bool has_highlight_ = false;
};

// A highlighter collects the silhouettes of selected features, and paints a glow around them.
class Display_list::Highlighter {
public:
    // For a target of that size; `width` is in pixels. Null if there is no memory for it.
    static std::unique_ptr<Highlighter> create(Raster::Size size, Raster::Color color,
                                               double width);

    // Paints the glow over the target, except where the silhouettes and what lies above it are.
    // Returns whether it did.
    bool output(Raster::Bitmap& target, const Cancelable* cancelable) const;

private:
    friend Display_list;

    Highlighter() = default;
    template <class Visit>
    void visit_cells_(const Raster::Rect& bounds, Visit visit);
    void note_selected_(const Raster::Rect& bounds);
    bool may_glow_at_(const Raster::Rect& bounds);
    bool halo_(Raster::Bitmap& coverage, const Cancelable* cancelable) const;

    static constexpr int cell_side = 32;

    Raster::Bitmap silhouettes_;      // with a margin on every side
    Raster::Bitmap covers_;           // what lies above the glow, likewise
    Raster::Rect bounds_;             // of the silhouettes, in the target's pixels
    std::vector<char> glowing_cells_; // of `cell_side` pixels, row after row
    Raster::Color glow_color_;
    double glow_width_ = 0;
    int margin_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
