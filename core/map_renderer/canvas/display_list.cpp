/*
 * Records drawing items by level and paints them later, either into a picture or into the two
 * helper bitmaps from which the glow of a selection is made. add_item() stores an item with its
 * bounds and an index to a shared paint; paint_() walks the levels, keeps the clips, and hands
 * what lies in an area to a callback. replay() draws that way into the target, mirror() into a
 * highlighter. A glow takes create(), then mirror() for the lists in the order of their painting,
 * then output(). The highlighter's lit cells and bounds add up over several mirror() calls.
 */
#include "core/map_renderer/canvas/display_list.h"

#include "core/common/background_task.h"
#include "core/raster/filters.h"

#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

bool is_canceled(const Cancelable* cancelable) {
    return cancelable && cancelable->canceled();
}

bool overlap(const Raster::Rect& a, const Raster::Rect& b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// The box is in target pixels and decides what paint_() may skip, so one that is too small would
// make parts of an item vanish. For text the outset comes before the matrix, and so is scaled and
// turned with the glyphs. A clip gets an empty box, which is not used: paint_() handles clips
// before it looks at bounds.
Raster::Rect bounds_of(const Display_list::Content& content, const Raster::Paint& paint) {
    if (const auto* shape = std::get_if<Display_list::Shape>(&content))
        return shape->path.bounds().outset(paint.reach());
    if (const auto* image = std::get_if<Display_list::Image>(&content)) {
        const Raster::Size size = image->bitmap->size();
        return image->matrix.map_rect({0, 0, double(size.width), double(size.height)}).outset(1);
    }
    if (const auto* text = std::get_if<Display_list::Text>(&content))
        return text->matrix.map_rect(
            paint.font.measure(text->glyphs).bounds.outset(paint.reach() + 1));
    return {};
}

void draw_content(Raster::Canvas& canvas, const Display_list::Content& content,
                  const Raster::Paint& paint) {
    if (const auto* shape = std::get_if<Display_list::Shape>(&content))
        return canvas.draw_path(shape->path, paint);
    // Shapes are already in target pixels, but images and text bring their own matrix. The old one
    // is put back afterwards, or the next item would be moved as well.
    const Raster::Matrix before = canvas.matrix();
    if (const auto* image = std::get_if<Display_list::Image>(&content)) {
        canvas.concat(image->matrix);
        canvas.draw_bitmap(*image->bitmap, 0, 0, paint);
    } else if (const auto* text = std::get_if<Display_list::Text>(&content)) {
        canvas.concat(text->matrix);
        canvas.draw_glyphs(text->glyphs, {}, paint);
    }
    canvas.set_matrix(before);
}

// output() reads only the alpha of a silhouette, so the colour and pattern can go. Opaque white
// also gives a half-transparent item a solid silhouette, while the rest of the paint, and with it
// the outline, stays the same.
Raster::Paint silhouette_of(Raster::Paint paint) {
    paint.color = Raster::Color::white();
    paint.pattern = nullptr;
    return paint;
}

} // namespace

void Display_list::add_item(int level, Content content, const Raster::Paint& paint, Role role) {
    // Fills and their outlines alternate, so a paint is most often one of the last few.
    const auto recent = styles_.end() - std::min<std::ptrdiff_t>(std::ssize(styles_), 4);
    // With 10 styles, indexes 6 to 9 are compared. If none matches, the result is 10, which equals
    // the size, and the paint is appended under that index. A match further back is not seen; the
    // paint is then stored twice, which costs only memory.
    const auto style = std::uint32_t(std::find(recent, styles_.end(), paint) - styles_.begin());
    if (style == styles_.size())
        styles_.push_back(paint);

    const auto* shape = std::get_if<Shape>(&content);
    // A shape with 12 points adds 20, and any other item adds 32. replay() decides by the sum
    // whether to paint in bands.
    weight_ += shape ? 8 + shape->path.points().size() : 32;
    has_highlight_ |= role == Role::selected;
    // Measured before the content is moved into the list, after which neither `content` nor
    // `shape` may be read.
    const Raster::Rect bounds = bounds_of(content, paint);
    items_[level].push_back({std::move(content), bounds, style, role});
}

void Display_list::clear() {
    items_.clear();
    styles_.clear();
    weight_ = 0;
    has_highlight_ = false;
}

template <class Paint_item>
void Display_list::paint_(Raster::Canvas& canvas, const Raster::Rect& area, Paint_item paint,
                          const Cancelable* cancelable) const {
    for (const auto& [level, items] : items_) {
        // Clips nest: a second one narrows the first, and an empty path undoes only the latest, or
        // nothing if none is open. The loop at the end undoes the rest, so that no clip reaches
        // the next level.
        int open_clips = 0;
        for (const Item& item : items) {
            if (const auto* clip = std::get_if<Clip>(&item.content)) {
                if (!clip->path.is_empty()) {
                    ++open_clips;
                    canvas.save();
                    canvas.clip_path(clip->path);
                } else if (open_clips > 0) {
                    --open_clips;
                    canvas.restore();
                }
            } else if (overlap(item.bounds, area)) {
                // Asked only before an item that will be drawn. The return leaves clips open on
                // the canvas, so a caller that can be canceled must not draw on it afterwards; in
                // replay() the canvas ends with its band.
                if (is_canceled(cancelable))
                    return;
                paint(item);
            }
        }
        for (; open_clips > 0; --open_clips)
            canvas.restore();
    }
}

void Display_list::replay(Raster::Bitmap& target, const std::optional<Raster::Rect>& clip,
                          const Cancelable* cancelable) const {
    // A shape is worked out once for each band that it lies in, so bands should not be thin.
    constexpr int band_height = 128;
    constexpr std::size_t least_weight_for_bands = 2000;

    if (items_.empty())
        return;
    // A light list is one band as high as the target. A heavy one on 300 rows gives (300 + 127) /
    // 128 = 3 bands, the last of them partly below the picture. The maximum with 1 avoids a
    // division by zero for a target without rows, which then gets no bands.
    const int rows = weight_ < least_weight_for_bands ? std::max(target.height(), 1) : band_height;
    Common::run_in_parallel((target.height() + rows - 1) / rows, [&](int band) {
        const int top = band * rows;
        Raster::Canvas canvas(target, top, rows);
        if (clip)
            canvas.clip_path(Raster::Path::rectangle(*clip));
        paint_(
            canvas, {0, double(top), double(target.width()), double(top + rows)},
            [&](const Item& item) { draw_content(canvas, item.content, styles_[item.style]); },
            cancelable);
    });
}

void Display_list::mirror(Highlighter& highlighter, const std::optional<Raster::Rect>& clip) const {
    const double margin = highlighter.margin_;
    const Raster::Size size = highlighter.silhouettes_.size();
    // The highlighter's bitmaps in target coordinates: with a margin of 8 and a bitmap 116 wide,
    // the area runs from -8 to 108. Items just outside the target are thus painted too, since
    // their glow may reach into it.
    const Raster::Rect area =
        Raster::Rect{0, 0, double(size.width), double(size.height)}.moved(-margin, -margin);
    const auto paint_on = [&](Raster::Bitmap& bitmap, auto choose) {
        Raster::Canvas canvas(bitmap);
        canvas.translate(margin, margin);
        if (clip)
            canvas.clip_path(Raster::Path::rectangle(*clip));
        paint_(
            canvas, area,
            [&](const Item& item) {
                const Raster::Paint& paint = styles_[item.style];
                if (choose(item))
                    draw_content(canvas, item.content,
                                 item.role == Role::selected ? silhouette_of(paint) : paint);
            },
            nullptr);
    };
    if (has_highlight_)
        paint_on(highlighter.silhouettes_,
                 [](const Item& item) { return item.role == Role::selected; });
    // The order of the walk matters: a selected item lights its cells when it is passed, and a
    // symbol is chosen only if cells under it are lit by then, so symbols painted earlier stay
    // under the glow. This runs even for a list without a selection, as cells lit by an earlier
    // list still count.
    paint_on(highlighter.covers_, [&](const Item& item) {
        if (item.role == Role::selected)
            highlighter.note_selected_(item.bounds);
        return item.role == Role::symbol && highlighter.may_glow_at_(item.bounds);
    });
}

std::unique_ptr<Display_list::Highlighter>
Display_list::Highlighter::create(Raster::Size size, Raster::Color color, double width) {
    constexpr double widest_glow = 256;

    std::unique_ptr<Highlighter> highlighter(new Highlighter);
    highlighter->glow_color_ = color;
    // A width that is zero, negative or not a number becomes 0. The margin is rounded up, so a
    // width of 2.5 gives 3 pixels on every side.
    highlighter->glow_width_ = width > 0 ? std::min(width, widest_glow) : 0;
    const int margin = highlighter->margin_ = int(std::ceil(highlighter->glow_width_));
    const int full_width = size.width + 2 * margin;
    const int full_height = size.height + 2 * margin;
    if (!highlighter->silhouettes_.allocate(full_width, full_height) ||
        !highlighter->covers_.allocate(full_width, full_height))
        return nullptr;
    highlighter->glowing_cells_.resize(std::size_t(full_width / cell_side + 1) *
                                       std::size_t(full_height / cell_side + 1));
    return highlighter;
}

template <class Visit>
void Display_list::Highlighter::visit_cells_(const Raster::Rect& bounds, Visit visit) {
    // Places outside the bitmap are drawn to its edge, so the index is always valid: for a width
    // of 100 there are 100 / 32 + 1 = 4 columns, and a place at 200 becomes 100 and falls in
    // column 3. A box wholly outside therefore visits cells at the border.
    const auto cell = [this](double place, int side) {
        return int(std::clamp(place + margin_, 0.0, double(side)) / cell_side);
    };
    const int columns = covers_.width() / cell_side + 1;
    const int left = cell(bounds.left, covers_.width());
    const int right = cell(bounds.right, covers_.width());
    const int bottom = cell(bounds.bottom, covers_.height());
    for (int row = cell(bounds.top, covers_.height()); row <= bottom; ++row)
        for (int column = left; column <= right; ++column)
            visit(glowing_cells_[std::size_t(row) * std::size_t(columns) + std::size_t(column)]);
}

void Display_list::Highlighter::note_selected_(const Raster::Rect& bounds) {
    bounds_.join(bounds);
    // The distance is the one by which output() widens the bounds. Cells are coarse, so
    // may_glow_at_() can say yes for a symbol that the glow just misses; that symbol is then
    // painted into the covers without harm.
    visit_cells_(bounds.outset(2 * glow_width_), [](char& glows) { glows = true; });
}

bool Display_list::Highlighter::may_glow_at_(const Raster::Rect& bounds) {
    bool any = false;
    visit_cells_(bounds, [&](char glows) { any |= glows != 0; });
    return any;
}

bool Display_list::Highlighter::halo_(Raster::Bitmap& coverage,
                                      const Cancelable* cancelable) const {
    // Half of the width goes to widening and half to blurring: a width of 10 gives 5 pixels of
    // each. `coverage` is changed in place, and a false result, from canceling or from a filter
    // that failed, means that it must not be used.
    const double radius = glow_width_ * 0.5;
    const int pixels = int(std::round(radius));
    return !is_canceled(cancelable) && Raster::dilate(coverage, pixels, pixels) &&
           !is_canceled(cancelable) && Raster::blur(coverage, radius);
}

bool Display_list::Highlighter::output(Raster::Bitmap& target, const Cancelable* cancelable) const {
    if (bounds_.is_empty() || glow_color_.is_transparent())
        return false;
    // Only the part of the bitmaps that the glow can reach is worked on. The bounds are in target
    // pixels and are moved by the margin into bitmap pixels, then rounded outwards and cut to the
    // bitmap.
    const Raster::Rect wanted = bounds_.outset(2 * glow_width_).moved(margin_, margin_);
    const auto within = [](double value, int end) {
        return int(std::clamp<double>(value, 0, end));
    };
    const int left = within(std::floor(wanted.left), silhouettes_.width());
    const int top = within(std::floor(wanted.top), silhouettes_.height());
    const int width = within(std::ceil(wanted.right), silhouettes_.width()) - left;
    const int height = within(std::ceil(wanted.bottom), silhouettes_.height()) - top;
    const auto alpha_at = [&](const Raster::Bitmap& bitmap, int x, int y) {
        return bitmap.pixel(left + x, top + y) >> 24;
    };

    Raster::Bitmap coverage;
    Raster::Bitmap glow;
    if (!coverage.allocate(width, height, Raster::Bitmap::Format::alpha_8) ||
        !glow.allocate(width, height))
        return false;
    // One pointer runs through all rows, which relies on alpha_8 rows lying together without
    // padding.
    std::uint8_t* byte = coverage.bytes().data();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *byte++ = std::uint8_t(alpha_at(silhouettes_, x, y));
    if (!halo_(coverage, cancelable))
        return false;

    byte = coverage.bytes().data();
    for (int y = 0; y < height; ++y) {
        const std::span row = glow.row(y);
        for (int x = 0; x < width; ++x, ++byte) {
            if (*byte == 0)
                continue;
            // `bare` is how much of the pixel neither the silhouette nor a cover hides, from 0 to
            // 255. With a silhouette alpha of 128 and no cover it is 127 * 255 / 255 = 127.
            const unsigned bare =
                (255 - alpha_at(silhouettes_, x, y)) * (255 - alpha_at(covers_, x, y)) / 255;
            // Dividing by 65025, which is 255 * 255, brings the product of three values back to
            // one byte. A halo of 200, `bare` of 127 and a colour alpha of 255 give 99. The
            // largest product, 255 cubed, fits in 32 bits.
            const unsigned alpha = *byte * bare * glow_color_.alpha / 65025;
            row[x] = glow_color_.with_alpha(std::uint8_t(alpha)).premultiplied();
        }
    }
    if (is_canceled(cancelable))
        return false;
    Raster::Canvas(target).draw_bitmap(glow, left - margin_, top - margin_);
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
