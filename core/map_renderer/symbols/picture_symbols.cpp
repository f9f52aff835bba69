/*
 * Keeps the image of picture markers and picture fills, works out their size in points, and
 * converts them to and from JSON and into the symbols that are drawn. A size either follows the
 * image or has been set, and each new image goes through set_image, which decides between the two.
 * In a marker, a positive dpi_ means that the size follows the image. The image's mutex guards the
 * image together with the size taken from it, and the marker's private helpers expect it to be
 * held already. Reading JSON applies the image first and the size after it.
 */
#include "core/map_renderer/symbols/picture_symbols.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/report.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_conversion.h"
#include "core/map_renderer/symbols/rest_json.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

bool has_pixels(const Symbol_image::Image_ptr& image) {
    return image && image->has_data();
}

// Images loaded separately count as the same if their dimensions and checksums agree. Two null
// images do too, but two different ones without pixels do not.
bool have_same_pixels(const Symbol_image::Image_ptr& a, const Symbol_image::Image_ptr& b) {
    return a == b || (has_pixels(a) && has_pixels(b) && a->width() == b->width() &&
                      a->height() == b->height() && a->checksum() == b->checksum());
}

// The icon is known by its pointer, not by its pixels. The null test comes first so that a missing
// image is never taken for it.
bool is_error_icon(const Symbol_image::Image_ptr& image) {
    return image && image == Vector_pipeline::error_icon();
}

Color_RGBA with_opacity(Color_RGBA color, int opacity) {
    // Without the clamp the cast would wrap around, and 300 would become 44 instead of 255.
    return color.with_alpha(std::uint8_t(std::clamp(opacity, 0, 255)));
}

// A size from JSON, where 0 is missing. A height alone keeps the proportions.
template <class Picture_symbol>
void apply_read_size(Picture_symbol& symbol, float width, float height) {
    // The width must be set before the height, as it is scaled by the height still in place. With
    // 40 by 20 and a height of 10 read, the width becomes 40 * 10 / 20 = 20.
    if (width > 0)
        symbol.set_width(width);
    else if (height > 0 && symbol.height() > 0)
        symbol.set_width(symbol.width() * height / symbol.height());
    if (height > 0)
        symbol.set_height(height);
}

} // namespace

std::shared_ptr<Picture_marker_symbol> Picture_marker_symbol::create(Image_ptr image) {
    auto symbol = std::make_shared<Picture_marker_symbol>(Private_key{});
    symbol->set_image(std::move(image), true);
    return symbol;
}

void Picture_marker_symbol::set_image(Image_ptr image, bool resize) {
    const std::lock_guard lock(image_mutex_);
    if (have_same_pixels(image_, image))
        return;
    image_ = std::move(image);
    // A size set by hand survives a new image only if both sides are set, dpi_ is 0, no resize is
    // asked for and no offsets wait to be converted.
    if (resize || dpi_ > 0 || width_ == 0 || height_ == 0 || top_left_relative_)
        set_size_from_image_();
    set_dirty();
}

// The image must not be null. An image 96 pixels wide at 96 per inch gives 72 points, or 36 if its
// density is 2.
float Picture_marker_symbol::to_points_(int pixels) const {
    const float count = float(std::max(pixels, 0)) / image_->density();
    return dpi_ > 0 ? count * 72 / dpi_ : pixels_to_device_points(count);
}

void Picture_marker_symbol::set_size_from_image_() {
    if (!image_)
        return;
    // This comes before the sides are cleared, so that a size read from JSON is kept when the
    // image arrives later, even with a resize.
    if (top_left_relative_)
        return adjust_for_top_left_relative_();
    // If just one side is set and dpi_ is 0, that side stays and the other follows from it.
    // Otherwise both are taken anew.
    if (dpi_ > 0 || (width_ > 0) == (height_ > 0))
        width_ = height_ = 0;
    if (has_pixels(image_))
        set_missing_sides_();
}

void Picture_marker_symbol::set_missing_sides_() {
    const float image_width = to_points_(image_->width());
    // For an image of 72 by 36 points and a set height of 18, the width becomes 72 * (18 / 36) =
    // 36. If both sides are missing, the width is filled first and the height then comes out as
    // the image's own.
    const float image_height = to_points_(image_->height());
    if (!(width_ > 0))
        width_ = height_ > 0 ? image_width * (height_ / image_height) : image_width;
    if (!(height_ > 0))
        height_ = image_height * (width_ / image_width);
}

void Picture_marker_symbol::adjust_for_top_left_relative_() {
    // The flag stays set without pixels, so that set_image does the conversion once they are
    // there.
    if (!has_pixels(image_))
        return;
    // The sides must be complete before the offsets use their halves, and they need dpi_, which is
    // cleared only afterwards. Clearing it keeps later images from changing the size that the
    // offsets now rest on.
    set_missing_sides_();
    dpi_ = 0;
    top_left_relative_ = false;
    // With 40 by 20 points and offsets of 5 and 5 from the corner, the new ones are 20 - 5 = 15
    // and 5 - 10 = -5. The flag is cleared because a second pass would shift them again.
    set_offset(width_ * 0.5f - xoffset(), yoffset() - height_ * 0.5f);
    set_dirty();
}

void Picture_marker_symbol::set_opacity(int opacity) {
    set_color(with_opacity(color(), opacity));
}

void Picture_marker_symbol::set_dpi(float dpi) {
    const std::lock_guard lock(image_mutex_);
    // Negative values and NaN become 0 as well.
    dpi_ = dpi > 0 ? dpi : 0;
    set_size_from_image_();
    set_dirty();
}

void Picture_marker_symbol::set_width(float width) {
    // With dpi_ left positive, the next image would replace the width set here.
    dpi_ = 0;
    Marker_symbol::set_width(width);
}

void Picture_marker_symbol::set_height(float height) {
    dpi_ = 0;
    Marker_symbol::set_height(height);
}

Cim_symbol_ptr Picture_marker_symbol::build_internal_symbol(Internal_symbol_use_case) const {
    // The lock keeps the image and the size that belongs to it from changing between the reads.
    const std::lock_guard lock(image_mutex_);
    if (!has_pixels(image_))
        return nullptr;
    return create_symbol_pms(
        image_,
        {width_, height_, opacity(), angle(), {xoffset(), yoffset()}, {xanchor(), yanchor()}});
}

std::string Picture_marker_symbol::to_JSON() const {
    auto json = Rest_json::begin_object("vorlPMS");
    write_image_(json, width(), height(), "Invalid JSON. image encoding unknown");
    Rest_json::write_color(json, "color", color());
    if (dpi_ == 0 || !has_error_icon()) { // or else it is the icon's size
        Rest_json::write_measure(json, "width", width());
        Rest_json::write_measure(json, "height", height());
    }
    write_placement_(json);
    return Rest_json::end_object(json);
}

void Picture_marker_symbol::read_JSON_(Common::JSON_parser& parser) {
    // Members can come in any order, so the image, the size and the flag are collected here and
    // applied after the loop.
    Image_ptr image;
    float width = 0;
    float height = 0;
    bool top_left_relative = top_left_relative_;
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "url") {
            set_url(parser.current_string());
        } else if (name == "imageData") {
            image = HAL::Image_ARGB_32::create(parser.current_string_view());
            // A bad image is only reported. The symbol keeps the one it had, and reading goes on.
            if (!has_pixels(image))
                Common::report(
                    "Picture_marker_symbol: Error creating Image_ARGB_32 from JSON string!");
        } else if (name == "contentType") {
            read_content_type_(parser, "Invalid JSON. PictureMarker contentType unknown.");
        } else if (name == "color") {
            set_color(Rest_json::read_color(parser, Color_RGBA::white()));
        } else if (name == "width") {
            width = Rest_json::read_float(parser);
        } else if (name == "height") {
            height = Rest_json::read_float(parser);
        } else if (name == "__offsetTopLeftRelative") {
            top_left_relative = parser.current_int32_value() == 1;
        } else {
            read_placement_(name, parser);
        }
    });

    // The offsets can be counted from the centre only once the size is settled.
    top_left_relative_ = false;
    // The image goes first because its resize would discard a size set before it, and because a
    // height alone is scaled by the image's proportions. The lock is taken only afterwards, as
    // set_image takes it itself.
    if (has_pixels(image))
        set_image(std::move(image), true);
    apply_read_size(*this, width, height);
    const std::lock_guard lock(image_mutex_);
    top_left_relative_ = top_left_relative;
    if (top_left_relative_)
        adjust_for_top_left_relative_();
}

std::shared_ptr<Picture_fill_symbol> Picture_fill_symbol::create(Image_ptr image) {
    auto symbol = std::make_shared<Picture_fill_symbol>(Private_key{});
    symbol->set_image(std::move(image), true);
    return symbol;
}

void Picture_fill_symbol::set_image(Image_ptr image, bool resize) {
    const std::lock_guard lock(image_mutex_);
    // This must be read before the image is replaced. A tile with the icon's size got it from the
    // placeholder, so the real image may bring its own. Without the icon, -1 matches no size,
    // since the setters refuse negative ones.
    const float icon_size =
        is_error_icon(image_) ? pixels_to_device_points(float(image_->width())) : -1;
    const bool has_size_of_icon = width_ == icon_size && height_ == icon_size;
    image_ = std::move(image);
    if (has_pixels(image_) && (resize || has_size_of_icon || width_ == 0 || height_ == 0)) {
        // An image 64 pixels wide with a density of 2 counts as 32 pixels.
        width_ = pixels_to_device_points(float(image_->width()) / image_->density());
        height_ = pixels_to_device_points(float(image_->height()) / image_->density());
    }
    set_dirty();
}

void Picture_fill_symbol::set_opacity(int opacity) {
    set_color(with_opacity(color(), opacity));
}

void Picture_fill_symbol::set_width(float width) {
    // NaN fails this test too. A 0 is accepted and lets the next image with pixels set the size.
    if (width >= 0)
        change_(width_, width);
}

void Picture_fill_symbol::set_height(float height) {
    if (height >= 0)
        change_(height_, height);
}

void Picture_fill_symbol::set_angle(double angle) {
    // Nothing is marked dirty, since the internal symbol is built without the angle.
    angle_ = static_cast<float>(angle);
}

Cim_symbol_ptr Picture_fill_symbol::build_internal_symbol(Internal_symbol_use_case use_case) const {
    auto symbol = std::make_shared<Cim_rasterizer::Symbol>();
    // A hit counts anywhere in the area, even where the picture is transparent or has not been
    // set, so a solid fill stands in for it.
    if (use_case == Internal_symbol_use_case::hit_testing) {
        add_fill_layer(*symbol, Color_RGBA::white(), Simple_fill_symbol_style::Solid);
    } else {
        const std::lock_guard lock(image_mutex_);
        add_picture_fill_layer(*symbol, create_picture_marker(image_, {width_, height_, opacity()}),
                               0);
    }
    add_outline_layers_(*symbol, use_case);
    return symbol;
}

std::string Picture_fill_symbol::to_JSON() const {
    auto json = Rest_json::begin_object("vorlPFS");
    write_image_(json, width(), height(), "Invalid JSON. image encoding invalid");
    Rest_json::write_nested(json, "outline", outline());
    for (const auto& [name, value] : {std::pair{"width", width_},
                                      {"height", height_},
                                      {"angle", angle_},
                                      {"xoffset", xoffset_},
                                      {"yoffset", yoffset_},
                                      {"xscale", xscale_},
                                      {"yscale", yscale_}})
        Rest_json::write_measure(json, name, value);
    return Rest_json::end_object(json);
}

void Picture_fill_symbol::read_JSON_(Common::JSON_parser& parser) {
    float width = 0;
    float height = 0;
    // The width and height go to locals, because an image read after them would overwrite the
    // fields. The other numbers do not depend on the image and go straight to their fields.
    const std::pair<std::string_view, float*> numbers[] = {
        {"width", &width},      {"height", &height},  {"angle", &angle_},  {"xoffset", &xoffset_},
        {"yoffset", &yoffset_}, {"xscale", &xscale_}, {"yscale", &yscale_}};
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "url") {
            set_url(parser.current_string());
        } else if (name == "imageData") {
            Image_ptr image = HAL::Image_ARGB_32::create(parser.current_string_view());
            // Unlike in the marker, a bad image is refused here and not just reported.
            if (!has_pixels(image))
                Rest_json::refuse("Invalid JSON. picturefillSymbol failed to create image");
            set_image(std::move(image), true);
        } else if (name == "contentType") {
            // A value that is not a string, such as null, is passed over.
            if (parser.current_token() == Common::JSON_token::value_string)
                read_content_type_(parser, "Invalid JSON. picturefillSymbol contentType unknown");
        } else if (name == "outline") {
            read_outline_(parser,
                          "Invalid JSON. picturefillSymbol failed to create outline symbol");
        }
        for (const auto& [known, field] : numbers)
            if (name == known)
                *field = Rest_json::read_float(parser);
    });
    apply_read_size(*this, width, height);
}

} // namespace Vorl_runtimecore::Map_renderer
