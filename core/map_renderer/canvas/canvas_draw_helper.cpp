/*
 * Draws the symbols of graphics on a bitmap in two stages. The drawing methods turn shapes, text
 * and images into device coordinates and record them in a display list, which
 * `replay_display_list` then paints on the target and, for a selection, mirrors to a highlighter.
 * `finish` has to come last, since it paints what is still recorded and puts the glow on top.
 * Markers and patterns become images of their own, for which a second helper draws on a small
 * bitmap with the same methods.
 */
#include "core/map_renderer/canvas/canvas_draw_helper.h"

#include "core/common/exception.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/symbols/cim_lettering.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/text/text_layout.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

namespace Cim = Cim_rasterizer;

// A bit for each side of the box that the point lies beyond.
unsigned sides_passed(const Raster::Rect& box, Geometry::Point_2D point) {
    // The bits are 1 for left, 2 for right, 4 for above and 8 for below, so a point to the upper
    // left gives 5. If two points share a bit, the line between them cannot touch the box. A point
    // on the edge counts as inside.
    return (point.x < box.left) | (point.x > box.right) << 1 | (point.y < box.top) << 2 |
           (point.y > box.bottom) << 3;
}

// Leaves out points whose absence changes what a fill covers by no more than a trace of a pixel,
// and those in the midst of a stretch that stays beyond one side of `window`.
void add_contour(Raster::Path& path, std::span<const Geometry::Point_2D> points,
                 const Geometry::Transformation_2D& to_device, const Raster::Rect& window) {
    constexpr double most_lost_area = 1.0 / 32; // of a pixel
    // Needs at least one point. `kept` is the last point that went into the path and `before` the
    // last one looked at; they differ while points are being left out.
    Geometry::Point_2D kept = to_device.transform(points.front());
    Geometry::Point_2D before = kept;
    double lost_area = 0; // between the contour and the chord from `kept` to `before`
    bool is_before_left_out = false;
    unsigned common_sides = sides_passed(window, kept);
    path.move_to({kept.x, kept.y});
    const auto keep = [&](Geometry::Point_2D point) {
        path.line_to({point.x, point.y});
        kept = point;
        lost_area = 0;
    };

    for (const Geometry::Point_2D source : points.subspan(1)) {
        const Geometry::Point_2D point = to_device.transform(source);
        const unsigned sides = sides_passed(window, point);
        // The whole stretch since `kept` lies beyond a common side, and so does the chord that
        // replaces it. With the window's left side at 0, the x values -20, -30, -40, 5 become -20,
        // -40, 5: the last point outside is put back below, so that the line enters the window at
        // its true place.
        if (common_sides & sides) {
            common_sides &= sides;
            is_before_left_out = true;
        } else {
            if (common_sides && is_before_left_out)
                keep(before);
            else if (is_before_left_out) {
                // Adds the triangle that the chord cuts off. For (0, 0), (0.4, 0), (0.4, 0.4) it
                // has 0.08 of a pixel, more than 1/32, so the middle point stays; with 0.2 instead
                // of 0.4 it has 0.02 and the point goes. The sum is signed, so small bumps to
                // either side cancel out, while a steady curve adds up until a point is kept.
                lost_area += (before - kept).cross_product(point - kept) / 2;
                if (std::abs(lost_area) > most_lost_area)
                    keep(before);
            }
            common_sides = sides;
            // Only a point inside the window and less than a pixel from `kept` may be left out for
            // now. The next point decides whether it has to be put back.
            is_before_left_out =
                !sides && std::abs(point.x - kept.x) < 1 && std::abs(point.y - kept.y) < 1;
            if (!is_before_left_out)
                keep(point);
        }
        before = point;
    }
    // The last point is added even if it was to be left out, so an open line keeps its true end. A
    // single point gets a line to itself, as a move alone draws nothing.
    if (is_before_left_out || points.size() == 1)
        keep(before);
}

double snapped_to_one(double factor) {
    // Rounding may turn a factor of 1 into 0.999999, which would resample an image that fits pixel
    // by pixel.
    return std::abs(factor - 1) < 1e-5 ? 1 : factor;
}

// The even number of pixels that holds that many.
int even_size(double pixels) {
    // Gives 6 for 5 pixels, and also for 6.000001, since the small deduction keeps a rounding
    // error from adding two more pixels.
    return 2 * int(std::ceil(pixels / 2 - 1e-6));
}

bool is_upright_picture(const Cim::Marker* marker) {
    return dynamic_cast<const Cim::Picture_marker*>(marker) && is_quarter_turn(marker->rotation_);
}

// Where an upright picture has to lie to be sharp. One that is to begin between two pixels goes the
// way that it goes on the GPU.
Raster::Rect snapped_to_pixels(const Raster::Rect& box) {
    // A left side at 10.48 goes to 11, where plain rounding would give 10. The right side follows
    // from the rounded width, not from its own place, so a picture keeps its size wherever it
    // lies.
    constexpr double nudge = 1.0 / 32;
    const double left = std::floor(box.left + 0.5 + nudge);
    const double top = std::floor(box.top + 0.5 + nudge);
    return {left, top, left + std::max(std::round(box.width()), 1.0),
            top + std::max(std::round(box.height()), 1.0)};
}

} // namespace

Canvas_draw_helper::Canvas_draw_helper(Raster::Bitmap& target, bool anti_alias,
                                       const Cancelable* cancelable)
    : target_(target), cancelable_(cancelable), anti_alias_(anti_alias) {}

// `prepare` runs once, right before the first replay that has something to paint. If nothing is
// recorded, it does not run at all.
void Canvas_draw_helper::set_late_target(Raster::Size size, std::function<void()> prepare) {
    late_size_ = size;
    prepare_target_ = std::move(prepare);
}

void Canvas_draw_helper::fit_hatch(const Cim::Marker& tile) {
    const auto* lines = dynamic_cast<const Cim::Vector_marker*>(&tile);
    if (!lines || lines->get_graphic_count() != 1)
        return;
    const auto& line = lines->get_graphic_geometry(0);
    const auto& symbol = lines->get_graphic_symbol(0);
    const auto* layer = symbol && symbol->get_layer_count() == 1
                            ? dynamic_cast<const Cim::Stroke_layer*>(symbol->get_layer(0).get())
                            : nullptr;
    if (!line || !layer || !layer->stroke_)
        return;
    const Geometry::Envelope_2D box = line->get_envelope_2D();
    if (box.xmin != 0 || box.ymin != 0 || box.ymax != 0) // where the one line of a hatch lies
        return;

    const int height = size_().height;
    const double width = std::abs(layer->stroke_->width_ * device_scale_y_ * ref_scale_ratio_);
    // Has to thicken the line as `draw_stroke` does, or the parity would be that of another width.
    const double pixels = std::round(std::max(width, thinnest_stroke_));
    if (pixels < height && (height - int(pixels)) % 2 != 0)
        set_device_anchor(device_anchor_.x, device_anchor_.y + 0.5);
}

// The first replay with a selected item creates the highlighter from these values. Later changes
// do not reach it until `finish` has put it out.
void Canvas_draw_helper::set_highlight(Color_RGBA color, float width) {
    highlight_color_ = color;
    highlight_width_ = width;
}

// Applies to what is recorded from now on; items already in the list keep their role.
void Canvas_draw_helper::set_selected(bool selected, bool highlight_fills) {
    selected_ = selected;
    highlight_fills_ = highlight_fills;
}

double Canvas_draw_helper::glow_pixels_() const {
    const bool glows = highlight_width_ > 0 && !highlight_color_.is_transparent();
    return glows ? std::ceil(highlight_width_ * device_scale_x_) : 0;
}

void Canvas_draw_helper::set_clip_envelope(Geometry::Envelope_2D box, double world_width) {
    // The clip is applied when the list is replayed, so what was recorded under the old one must
    // be painted before it changes.
    replay_display_list();
    clip_.reset();
    if (box.is_empty())
        return;
    if (world_width > 0) {
        box.xmin = std::max(box.xmin, -world_width / 2);
        box.xmax = std::min(box.xmax, world_width / 2);
    }
    // An empty box has lifted the clip above. One that loses its area only at the bounds of the
    // world still sets a clip here, though with a default rectangle.
    clip_.emplace();
    if (has_area(box)) {
        to_dev_transfo().transform(box);
        clip_ = {box.xmin, box.ymin, box.xmax, box.ymax};
    }
}

// Drawing changes symbols, so it works on a clone and leaves the caller's symbol alone. A clone is
// reused as long as the same pointer comes in, even if the original has changed since. The
// reference must not be kept across another call: the 1025th symbol clears the clones, together
// with the images.
const Cim_symbol_ptr& Canvas_draw_helper::own_clone_of_(const Cim_symbol_ptr& symbol) {
    constexpr std::size_t most_clones = 1024; // every graphic may have a symbol of its own

    if (const auto found = clones_.find(symbol); found != clones_.end())
        return found->second;
    if (clones_.size() >= most_clones) {
        clones_.clear();
        forget_images_();
    }
    return clones_.emplace(symbol, symbol->clone()).first->second;
}

void Canvas_draw_helper::draw_symbols(const Cim_symbol_list& symbols,
                                      const std::shared_ptr<Geometry::Geometry>& geometry) {
    constexpr std::size_t batch_weight = 1 << 19;

    // The glow of a graphic just outside the bitmap may reach into it, so the visible area is
    // widened by that much and 2 pixels more before it is turned into map units.
    const double margin = glow_pixels_() + 2;
    Geometry::Envelope_2D visible{-margin, -margin, size_().width + margin,
                                  size_().height + margin};
    Geometry::Transformation_2D to_map = to_dev_transfo();
    to_map.invert();
    to_map.transform(visible);
    set_visible_area(visible);

    for (const auto& [symbol, overrides] : symbols) {
        if (!symbol || (cancelable_ && cancelable_->canceled()))
            continue;
        // A symbol of this name shows nothing unless selected; `draw_stroke` then draws it in the
        // highlight color.
        selection_outline_only_ = symbol->name_ == null_line_name;
        // Overrides may hold markers, which drawing changes too.
        draw(own_clone_of_(symbol), geometry, Cim::clone_of(overrides));
    }
    selection_outline_only_ = false;
    // Painting early keeps the list from growing without bound. With `by_levels_` it has to wait,
    // since a symbol still to come may belong below one already recorded.
    if (!by_levels_ && display_list_.weight() > batch_weight)
        replay_display_list();
}

// May be called at any time between drawings, and empties the list. The exchange clears the
// callback before calling it, so it cannot run twice. Once there is a highlighter, later lists are
// mirrored to it even if nothing in them is selected.
void Canvas_draw_helper::replay_display_list() {
    if (prepare_target_ && !display_list_.is_empty())
        std::exchange(prepare_target_, nullptr)();
    display_list_.replay(target_, clip_, cancelable_);
    if (display_list_.has_highlight() && !highlighter_)
        highlighter_ = Display_list::Highlighter::create(size_(), highlight_color_, glow_pixels_());
    if (highlighter_)
        display_list_.mirror(*highlighter_, clip_);
    display_list_.clear();
}

void Canvas_draw_helper::finish() {
    replay_display_list();
    // Moving the highlighter out makes a second `finish` harmless: the glow is not put on the
    // target again.
    if (const auto highlighter = std::move(highlighter_))
        highlighter->output(target_, cancelable_);
}

void Canvas_draw_helper::record_(Display_list::Content content, const Raster::Paint& paint,
                                 bool is_fill) {
    using enum Display_list::Role;
    // Fills glow only if `highlight_fills_` asks for it; strokes, text and images of a selection
    // do so whenever a glow is set.
    const bool glows = selected_ && (highlight_fills_ || !is_fill) && glow_pixels_() > 0;
    display_list_.add_item(level_(), std::move(content), paint,
                           glows     ? selected
                           : is_fill ? ground
                                     : symbol);
}

Raster::Paint Canvas_draw_helper::paint_of_(Color_RGBA color) const {
    // A transparent override stands for none, so it cannot be used to hide a symbol.
    return {.color = override_color_.is_transparent() ? color : override_color_,
            .anti_alias = anti_alias_};
}

Raster::Point Canvas_draw_helper::to_device_(Geometry::Point_2D point) const {
    const Geometry::Point_2D place = to_dev_transfo().transform(point);
    return {place.x, place.y};
}

// `reach` is how many pixels beyond the path its drawing may touch.
Raster::Path Canvas_draw_helper::geometry_to_path_(const Multi_path& geometry, double reach) const {
    const Geometry::Transformation_2D to_device = to_dev_transfo();
    if (geometry.has_non_linear_segments()) {
        // A fifth of a pixel, in map units: at 4 pixels per unit, curves may deviate by 0.05
        // units. The call below gets straight segments and so does not come back here.
        const double tolerance = 0.2 / to_device.transform(1.0);
        const Geometry::Straightened lines(
            geometry, Geometry::Straightened::practical_deviation(geometry, tolerance));
        return geometry_to_path_(static_cast<const Multi_path&>(lines.get()), reach);
    }

    // Lines are cut short beyond this window, so it must include what the stroke, its corners and
    // the glow can add. Were it smaller, the chords of left-out stretches could show at the
    // border.
    const Raster::Rect window =
        Raster::Rect{0, 0, double(size_().width), double(size_().height)}.outset(
            reach + glow_pixels_() + 2);
    Raster::Path path;
    if (transfo_stack_.empty()) // not in a marker: as the GPU fills areas, and geometry counts
        path.set_fill_rule(Raster::Path::Fill_rule::odd_winding);
    // A guess with a ceiling, since `add_contour` may leave out a large part of a detailed
    // geometry.
    path.reserve(std::min<std::int64_t>(geometry.get_point_count() + 1, 256));
    for (std::int64_t i = 0; i < geometry.get_path_count(); ++i) {
        const std::span points = geometry.get_path_points(i);
        if (points.empty())
            continue;
        add_contour(path, points, to_device, window);
        if (geometry.is_closed_path(i))
            path.close();
    }
    return path;
}

void Canvas_draw_helper::draw_solid_fill(const Multi_path& geometry, Color_RGBA color) {
    if (Raster::Path path = geometry_to_path_(geometry, 0); !path.is_empty())
        record_(Display_list::Shape{std::move(path)}, paint_of_(color), true);
}

void Canvas_draw_helper::draw_stroke(const Multi_path& geometry, double width, Cim::Cap_type cap,
                                     Cim::Join_type join, Color_RGBA color) {
    using Raster::Paint;
    // Written as a negation so that NaN is refused too.
    if (!(width > 0))
        throw Common::Invalid_argument_exception("Invalid stroke width.",
                                                 Common::Library::map_renderer);
    if (selection_outline_only_ && !selected_)
        return;
    Paint paint = paint_of_(selection_outline_only_ ? highlight_color_ : color);
    paint.style = Paint::Style::stroke;
    paint.stroke_width = std::max(width, thinnest_stroke_);
    paint.cap = cap == Cim::Cap_type::round    ? Paint::Cap::round
                : cap == Cim::Cap_type::square ? Paint::Cap::square
                                               : Paint::Cap::butt;
    paint.join = join == Cim::Join_type::round   ? Paint::Join::round
                 : join == Cim::Join_type::bevel ? Paint::Join::bevel
                                                 : Paint::Join::miter;
    // A sharp corner can stick out by half the width times the miter limit: 20 pixels for a width
    // of 4 and a limit of 10.
    Raster::Path path = geometry_to_path_(geometry, paint.stroke_width * paint.miter_limit / 2);
    if (!path.is_empty())
        record_(Display_list::Shape{std::move(path)}, paint, false);
}

void Canvas_draw_helper::push_clip_path(const Multi_path& geometry) {
    Raster::Path path = geometry_to_path_(geometry, 0);
    // An empty path is not recorded, as it would look like the item that ends a clip. The flag
    // tells `pop_clip_path` whether there is one to end, so the calls have to come in pairs either
    // way.
    clip_flags_.push_back(!path.is_empty());
    if (clip_flags_.back())
        display_list_.add_item(level_(), Display_list::Clip{std::move(path)});
}

void Canvas_draw_helper::pop_clip_path() {
    if (clip_flags_.empty())
        return;
    if (clip_flags_.back())
        display_list_.add_item(level_(), Display_list::Clip{});
    clip_flags_.pop_back();
}

void Canvas_draw_helper::draw_textured_fill(const Multi_path& geometry,
                                            const std::shared_ptr<Cim::Marker>& marker,
                                            double angle) {
    if (!marker)
        return;
    // Tells `rasterize_marker`, if it is called for the image, to make a seamless tile.
    // `create_image_` clears the flag, but is not reached if the image exists already, so it is
    // cleared below as well.
    rasterizing_pattern_ = true;
    const Image_ptr tile = get_marker_image(marker);
    rasterizing_pattern_ = false;
    if (!tile)
        return Symbol_draw_helper::draw_textured_fill(geometry, marker, angle);

    // Of the tile corners around the map's origin, start from the one next to the bitmap's.
    const Raster::Point origin = to_device_({0, 0});
    const Raster::Point offset = Raster::Matrix::rotation(-angle).map(origin);
    Raster::Paint paint{.anti_alias = anti_alias_, .filter_bitmap = angle != 0};
    paint.pattern = tile->pixels->bitmap();
    // With the origin at 1000 and a tile of 64 pixels, the shift is 40. Without rotation it is
    // rounded first, so the tile's pixels meet those of the target, and no filter is needed.
    const auto phase = [&](double along, int period) {
        return std::fmod(angle == 0 ? std::round(along) : along, period);
    };
    paint.pattern_matrix = Raster::Matrix::translation(phase(offset.x, paint.pattern->width()),
                                                       phase(offset.y, paint.pattern->height()))
                               .then(Raster::Matrix::rotation(angle));
    if (Raster::Path path = geometry_to_path_(geometry, 0); !path.is_empty())
        record_(Display_list::Shape{std::move(path)}, paint, true);
}

Geometry::Envelope_2D Canvas_draw_helper::get_text_box(const std::string& text,
                                                       const Cim::Font_info& font,
                                                       const Cim::Text_info& info) {
    // Measures with the same font and scale as `draw_text` uses, then divides by the pixels per
    // point, so the box is in points and fits what will be drawn.
    const double pixels = device_scale_x_ * ref_scale_ratio_; // in a point of the font
    const double scale = pixels / pixels_per_point();
    Geometry::Envelope_2D box = Text_layout::create_compatible(text)->measure(
        Layout_font_factory::create(Layout_engine_font::Descriptor::from_font_info(font, scale)),
        float(halo_size_of(info) * scale), text, info.horizontal_alignment, info.vertical_alignment,
        Text_layout::trim_nothing);
    box.scale(1 / pixels);
    return box;
}

void Canvas_draw_helper::draw_text(const std::string& text, const Cim::Font_info& font_info,
                                   const Cim::Text_info& info, const Placement& placement) {
    if (!(font_info.size > 0))
        return;
    const double scale = device_scale_x_ * ref_scale_ratio_ / pixels_per_point();
    const Layout_font_ptr font = Layout_font_factory::create(
        Layout_engine_font::Descriptor::from_font_info(font_info, scale));
    Cim::Text_info style = info;
    style.border_line_size = float(halo_size_of(info) * scale);
    style.color = paint_of_(info.color).color;
    style.border_line_color = paint_of_(info.border_line_color).color;
    const Text_layout::Glyph_runs block = Text_layout::create_compatible(text)->layout(
        font, style.border_line_size, text, info.horizontal_alignment, info.vertical_alignment,
        Text_layout::Layout_metrics::positions, Text_layout::trim_nothing);

    const Geometry::Envelope_2D box = aligned_box_of(block, *font, style);
    const Raster::Point anchor = to_device_(placement.anchor);
    // The text turns about its anchor and is moved afterwards, so the offsets do not turn with it.
    // They are in pixels here, with y upwards, whereas `draw_image` multiplies them by the device
    // scale.
    const Raster::Matrix to_device =
        Raster::Matrix::rotation(placement.angle / radians_per_degree)
            .then(Raster::Matrix::translation(anchor.x + placement.offset_x,
                                              anchor.y - placement.offset_y));
    const Geometry::Envelope_2D letters = letters_box_of(block, box, *font, style);
    // Boxes have y upwards and paths downwards: letters from -3 to 9 give a rectangle from -9 to
    // 3. It is recorded before the letters so that it lies below them.
    if (const auto ground = background_box_of(letters, *font, info); !ground.is_empty()) {
        Raster::Path path =
            Raster::Path::rectangle({ground.xmin, -ground.ymax, ground.xmax, -ground.ymin});
        path.transform(to_device);
        record_(Display_list::Shape{std::move(path)}, paint_of_(info.background_color), false);
    }
    const auto record_glyphs = [&](std::span<const Raster::Glyph_id> glyphs, Raster::Point pen,
                                   const Raster::Paint& paint) {
        // The glyphs are copied, because the list is replayed when `block` is gone.
        record_(Display_list::Text{{glyphs.begin(), glyphs.end()},
                                   Raster::Matrix::translation(pen.x, pen.y).then(to_device)},
                paint, false);
    };
    block.draw_to(record_glyphs, style, {box.xmin, -box.ymax}, Layout_engine_font::draw_all);
}

void Canvas_draw_helper::draw_image(const Image_ptr& image, const Placement& placement) {
    if (!image || !image->pixels || !image->pixels->has_data())
        return;
    std::shared_ptr<const Raster::Bitmap> bitmap = image->pixels->bitmap();
    const Raster::Point anchor = to_device_(placement.anchor);
    // The wanted pixels over those present: 16 points at 2 pixels each fill a bitmap of 32 pixels
    // at factor 1. The absolute value is needed because the vertical device scale may be negative.
    const auto stretch = [&](double pixels, int present) {
        return snapped_to_one(std::abs(pixels) * placement.scale / present);
    };
    Raster::Matrix matrix =
        Raster::Matrix::translation(image->center_offset_x - bitmap->width() * 0.5,
                                    -image->center_offset_y - bitmap->height() * 0.5)
            .then(
                Raster::Matrix::scaling(stretch(image->width * device_scale_x_, bitmap->width()),
                                        stretch(image->height * device_scale_y_, bitmap->height())))
            .then(Raster::Matrix::rotation(placement.angle / radians_per_degree))
            .then(Raster::Matrix::translation(anchor.x + placement.offset_x * device_scale_x_,
                                              anchor.y + placement.offset_y * device_scale_y_));
    // An upright image is shifted and stretched a little to whole pixels: a box from 10.4 to 26.6
    // becomes 10 to 26. At other angles it has to be filtered anyway.
    if (is_quarter_turn(placement.angle / radians_per_degree)) {
        const Raster::Rect box =
            matrix.map_rect({0, 0, double(bitmap->width()), double(bitmap->height())});
        const Raster::Rect snapped = snapped_to_pixels(box);
        matrix = matrix.then(Raster::Matrix::translation(-box.left, -box.top))
                     .then(Raster::Matrix::scaling(snapped.width() / box.width(),
                                                   snapped.height() / box.height()))
                     .then(Raster::Matrix::translation(snapped.left, snapped.top));
    }
    // Without the clamp, an alpha of 300 would wrap around to 44 in a byte.
    const Raster::Paint paint{.color = {0, 0, 0, std::uint8_t(std::clamp(image->alpha, 0, 255))},
                              .anti_alias = true,
                              .filter_bitmap = true};
    record_(Display_list::Image{std::move(bitmap), matrix}, paint, false);
}

// `envelope` is what `draw` covers, in points.
template <class Drawing>
Canvas_draw_helper::Image_ptr Canvas_draw_helper::create_image_(Geometry::Envelope_2D envelope,
                                                                bool is_picture, Drawing draw) {
    // Takes the flag and clears it at once, so that it applies to this image alone.
    const bool is_tile = std::exchange(rasterizing_pattern_, false);
    const double longest_side = is_tile ? 2048 : 512;
    const double scale = device_scale_x_ * ref_scale_ratio_;
    envelope.scale(scale);
    const Geometry::Point_2D center = envelope.get_center();
    // The negated comparisons turn away NaN as well. Null tells the caller that there is no image:
    // `draw_textured_fill` then leaves the work to its base class.
    if (!has_area(envelope) || !(center.length() < 1e6) ||
        !(std::max(envelope.get_width(), envelope.get_height()) <= longest_side))
        return nullptr;

    // A picture lies whole pixels from the sides of its bitmap, so that it is sharp.
    const auto size_for = [is_tile, is_picture](double pixels) {
        // For 15.3 pixels, a tile gets 15, a picture 15 + 2 and anything else 16 + 2. The 2 extra
        // pixels leave a margin for soft edges, which a tile must not have, or gaps would show
        // between its copies.
        return is_tile      ? std::max(int(std::round(pixels)), 1)
               : is_picture ? std::max(int(std::round(pixels)), 1) + 2
                            : even_size(pixels) + 2;
    };
    const auto bitmap =
        Raster::Bitmap::create(size_for(envelope.get_width()), size_for(envelope.get_height()));
    if (!bitmap)
        throw Common::Internal_error_exception("Failed to create Image_ARGB_32.",
                                               Common::Library::map_renderer);

    // A tile fills its bitmap exactly; what is neither keeps its origin on a pixel's corner.
    const double x_stretch = is_tile ? bitmap->width() / envelope.get_width() : 1;
    const double y_stretch = is_tile ? bitmap->height() / envelope.get_height() : 1;
    // Half of an even size less a whole number is whole, which puts the origin on a pixel's
    // corner: with 18 pixels and a center at 3.3, the anchor is at 9 - 3 = 6.
    const Geometry::Point_2D middle =
        is_tile || is_picture
            ? Geometry::Point_2D{center.x * x_stretch, center.y * y_stretch}
            : Geometry::Point_2D{std::floor(center.x + 0.5), std::floor(center.y + 0.5)};
    Canvas_draw_helper painter(*bitmap, anti_alias_);
    painter.set_thinnest_stroke(thinnest_stroke_);
    painter.rasterizing_ = true;
    // The vertical scale is negative, since symbols have y upwards and bitmaps downwards.
    painter.set_device_scale(scale * x_stretch, -scale * y_stretch);
    painter.set_device_anchor(bitmap->width() * 0.5 - middle.x, bitmap->height() * 0.5 + middle.y);
    draw(painter);
    // Until now the drawing is merely recorded; without this the bitmap would get nothing.
    painter.finish();
    // The size goes back to points by the same scale, so `draw_image` comes to a factor of 1 at
    // that scale. The offsets stay in pixels of the bitmap, as it expects them.
    return std::make_shared<Cim::Image>(Cim::Image{.pixels = HAL::Image_ARGB_32::create(bitmap),
                                                   .width = bitmap->width() / scale,
                                                   .height = bitmap->height() / scale,
                                                   .center_offset_x = float(middle.x),
                                                   .center_offset_y = float(middle.y)});
}

Canvas_draw_helper::Image_ptr
Canvas_draw_helper::rasterize_marker(const std::shared_ptr<Cim::Marker>& marker) {
    if (!marker)
        return nullptr;
    // `is_tile` is captured before the call, because `create_image_` has cleared the flag by the
    // time it draws. A tile is measured without lettering, as its envelope sets the distance at
    // which it repeats.
    return create_image_(rasterizing_pattern_ ? marker->get_envelope()
                                              : envelope_with_lettering(marker),
                         is_upright_picture(marker.get()),
                         [&, is_tile = rasterizing_pattern_](Canvas_draw_helper& painter) {
                             if (is_tile)
                                 painter.fit_hatch(*marker);
                             painter.draw_marker(marker);
                         });
}

Canvas_draw_helper::Image_ptr Canvas_draw_helper::rasterize_symbol(const Cim_symbol_ptr& symbol) {
    if (!symbol)
        return nullptr;
    const auto origin = std::make_shared<Geometry::Point>(0, 0);
    // The symbol is measured and drawn at a point at the origin, so the image's offsets are
    // relative to the place where it will be put. Lettering is merged in, or text beyond the
    // graphic would be cut off.
    Geometry::Envelope_2D box = symbol->get_graphic_envelope(origin);
    box.merge(measure_lettering(symbol, nullptr));
    const auto* layer = symbol->get_layer_count() == 1
                            ? dynamic_cast<const Cim::Marker_layer*>(symbol->get_layer(0).get())
                            : nullptr;
    return create_image_(box, layer && is_upright_picture(layer->marker_.get()),
                         [&](Canvas_draw_helper& painter) { painter.draw(symbol, origin); });
}

} // namespace Vorl_runtimecore::Map_renderer
