/*
 * Copies markers, measures them and finds the colour of their border. A clone starts as an empty
 * instance of the same class, which copy_to fills. Boxes are centred on the origin, then rotated
 * and offset. The border colour is found by recursion: a vector marker asks the symbols of its
 * graphics, a symbol its layers, and a marker layer its marker. A picture is decoded from its data
 * URL on the first request and then kept.
 */
#include "core/cim_rasterizer/model/marker.h"

#include "core/cim_rasterizer/model/checks.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/geometry/model/geometry.h"
#include "core/hal/image_argb_32.h"

#include <optional>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// This finds out whether all the colours that it is given are the same.
struct Single_color {
    std::optional<Color_RGBA> color;
    bool is_mixed = false;

    // An empty colour changes nothing, and a mix is remembered while `color` stays set: red, none,
    // red ends as red, but red, none, blue ends as mixed.
    void add(std::optional<Color_RGBA> other) {
        if (other && color && other != color)
            is_mixed = true;
        else if (other)
            color = other;
    }
};

std::optional<Color_RGBA> visible_color_of(const Pattern* pattern) {
    Color_RGBA color;
    if (pattern && pattern->get_color(color) && !color.is_transparent())
        return color;
    return {};
}

std::optional<Color_RGBA> border_color_of(const Symbol_layer& layer) {
    if (const auto* fill = dynamic_cast<const Fill_layer*>(&layer))
        return visible_color_of(fill->pattern_.get());
    if (const auto* stroke = dynamic_cast<const Stroke_layer*>(&layer); stroke && stroke->stroke_)
        return visible_color_of(stroke->stroke_->pattern().get());
    const auto* marker = dynamic_cast<const Marker_layer*>(&layer);
    if (Color_RGBA color; marker && marker->marker_ && marker->marker_->get_border_color(color))
        return color;
    return {};
}

// Strokes decide, or else fills, or else markers.
std::optional<Color_RGBA> border_color_of(const Symbol& symbol) {
    for (const auto type :
         {Symbol_layer_type::stroke, Symbol_layer_type::fill, Symbol_layer_type::marker}) {
        Single_color found;
        for (const auto& layer : symbol.get_layers())
            if (layer && layer->enabled_ && layer->get_symbol_layer_type() == type)
                found.add(border_color_of(*layer));
        // Mixed colours end the search too, so a red and a blue stroke over a green fill give no
        // colour rather than green. The next type is tried only if this one has no visible colour.
        if (found.color)
            return found.is_mixed ? std::nullopt : found.color;
    }
    return {};
}

// The result is a view into `url` and must not outlive its text.
std::optional<std::string_view> picture_in_data_url(std::string_view url) {
    for (const std::string_view prefix : {"data:image/png;base64,", "data:image/jpeg;base64,",
                                          "data:image/gif;base64,", "data:image/bmp;base64,"})
        if (url.starts_with(prefix))
            return url.substr(prefix.size());
    return {};
}

HAL::Image_ARGB_32::color to_image_color(Color_RGBA color) {
    return {color.alpha, color.red, color.green, color.blue};
}

} // namespace

std::unique_ptr<Marker> Marker::clone() const {
    auto copy = create_instance();
    copy_to(*copy);
    return copy;
}

void Marker::normalize_cim_anchor_point() {
    if (anchor_point_units_ != relative_units)
        return;
    // Each coordinate is judged alone: 50 becomes 0.5, while 1 and NaN stay as they are. Run this
    // once per value, as 150 becomes 1.5, which a second run would divide again.
    for (double* coordinate : {&anchor_point_.x, &anchor_point_.y})
        if (std::abs(*coordinate) > 1)
            *coordinate /= 100;
}

// With y upward a positive angle turns counter-clockwise, hence the sign change. The offsets come
// last and are not turned: at 90 degrees clockwise with offset (5, 0), the point (0, 10) goes to
// (10, 0) and then to (15, 0).
Transformation_2D Marker::get_rotation_and_offset() const {
    Transformation_2D result;
    if (rotation_ != 0)
        result.rotate(to_radians(rotate_clockwise_ ? -rotation_ : rotation_));
    result.shift(offset_x_, offset_y_);
    return result;
}

Envelope_2D Marker::get_box_envelope_(double width, double height) const {
    // A box that was set is returned as it is, without rotation or offset.
    if (!envelope_.is_empty())
        return envelope_;
    Envelope_2D box;
    box.set_coords(-width / 2, -height / 2, width / 2, height / 2);
    if (!box.is_empty())
        get_rotation_and_offset().transform(box);
    return box;
}

std::unique_ptr<Marker> Simple_marker::create_instance() const {
    return std::make_unique<Simple_marker>();
}

void Simple_marker::copy_to(Marker& target) const {
    copy_target<Simple_marker>(target, "not a simple marker") = *this;
}

// Half of the outline lies outside the shape on either side, so size 10 with outline 2 gives a box
// from -6 to 6.
Envelope_2D Simple_marker::get_envelope() const {
    return get_box_envelope_(size_ + outline_width_, size_ + outline_width_);
}

bool Simple_marker::get_border_color(Color_RGBA& color) const {
    const Color_RGBA border = outline_width_ > 0 ? outline_color_ : fill_color_;
    if (border.is_transparent())
        return false;
    color = border;
    return true;
}

std::unique_ptr<Marker> Vector_marker::create_instance() const {
    return std::make_unique<Vector_marker>();
}

void Vector_marker::copy_to(Marker& target) const {
    auto& copy = copy_target<Vector_marker>(target, "not a vector marker");
    // Assigning the whole marker would share the geometries and symbols, so just the base part is
    // assigned and the graphics are cloned. The count is read beforehand, so that copying a marker
    // onto itself ends.
    copy.Marker::operator=(*this);
    for (std::size_t i = 0, count = graphics_.size(); i < count; ++i)
        copy.add_graphic(clone_of(graphics_[i].geometry), clone_of(graphics_[i].symbol));
    copy.frame_ = frame_;
}

Point_2D Vector_marker::anchor_point() const {
    if (frame_.is_empty())
        return anchor_point_;
    if (anchor_point_.is_NAN())
        return -frame_.get_center();
    if (anchor_point_units_ != relative_units)
        return anchor_point_;
    // Relative x is a fraction of the scaled frame width and y one of the size: a 20 by 10 frame
    // at size 30 with anchor (0.5, -0.5) gives (30, -15).
    return {frame_.get_width() * anchor_point_.x * get_resize_factor(), size_ * anchor_point_.y};
}

double Vector_marker::get_resize_factor() const {
    if (frame_.is_empty() || size_ == 0 || frame_.get_height() == 0)
        return 1;
    return size_ / frame_.get_height();
}

Transformation_2D Vector_marker::get_graphics_transformation() const {
    // The order matters, as the anchor point is in scaled points from the frame's centre. For a
    // frame from (0, 0) to (20, 10), size 30 and relative anchor (0.5, -0.5), the corner (20, 0)
    // goes to (10, -5), to (30, -15) and then to (0, 0).
    Transformation_2D result;
    if (!frame_.is_empty())
        result.shift(-frame_.get_center().x, -frame_.get_center().y);
    result.scale(get_resize_factor(), get_resize_factor());
    if (const Point_2D anchor = anchor_point(); !anchor.is_NAN())
        result.shift(-anchor.x, -anchor.y);
    result.multiply(get_rotation_and_offset());
    return result;
}

bool Vector_marker::get_border_color(Color_RGBA& color) const {
    Single_color found;
    for (const Graphic& graphic : graphics_)
        if (graphic.symbol)
            found.add(border_color_of(*graphic.symbol));
    // A mix leaves `color` alone, but finding no colour resets it, so read it only when the result
    // is true.
    if (found.is_mixed)
        return false;
    color = found.color.value_or(Color_RGBA{});
    return found.color.has_value();
}

void Vector_marker::add_graphic(Geometry_ptr geometry, std::shared_ptr<Symbol> symbol) {
    graphics_.push_back({std::move(geometry), std::move(symbol)});
}

void Vector_marker::insert_graphic(std::size_t index, Geometry_ptr geometry,
                                   std::shared_ptr<Symbol> symbol) {
    insert_or_append(graphics_, index, {std::move(geometry), std::move(symbol)});
}

// The reference points into the list, so adding, inserting or removing graphics can invalidate it.
const Geometry_ptr& Vector_marker::get_graphic_geometry(std::size_t index) const {
    return checked_at(graphics_, index, "geometry index out of range").geometry;
}

const std::shared_ptr<Symbol>& Vector_marker::get_graphic_symbol(std::size_t index) const {
    return checked_at(graphics_, index, "symbol index out of range").symbol;
}

void Vector_marker::remove_graphic(std::size_t index) {
    checked_erase(graphics_, index, "graphic index out of range");
}

std::unique_ptr<Marker> Character_marker::create_instance() const {
    return std::make_unique<Character_marker>();
}

void Character_marker::copy_to(Marker& target) const {
    auto& copy = copy_target<Character_marker>(target, "not a character marker") = *this;
    copy.symbol_ = clone_of(symbol_);
}

Envelope_2D Character_marker::get_envelope() const {
    return get_box_envelope_(size_ * scale_x_, size_);
}

std::unique_ptr<Marker> Picture_marker::create_instance() const {
    return std::make_unique<Picture_marker>();
}

void Picture_marker::copy_to(Marker& target) const {
    copy_target<Picture_marker>(target, "not a picture marker") = *this;
}

Envelope_2D Picture_marker::get_envelope() const {
    return get_box_envelope_(get_width(), size_);
}

double Picture_marker::get_width() const {
    // Without data there is no ratio to compute, hence NaN, while a null image counts as square. A
    // 200 by 100 picture at size 20 and scale 1 is 40 wide.
    const auto& image = get_image_data();
    if (image && !image->has_data())
        return Geometry::quiet_nan;
    return size_ * scale_x_ * (image ? double(image->width()) / image->height() : 1);
}

const std::shared_ptr<HAL::Image_ARGB_32>& Picture_marker::get_image_data() const {
    // Once there is an image, later changes to the URL or the substitutions have no effect on it.
    if (image_)
        return image_;
    if (const auto base64 = picture_in_data_url(url_)) {
        image_ = HAL::Image_ARGB_32::create(*base64);
        if (image_ && image_->has_data())
            for (const auto& [from, to] : color_substitutions_)
                image_->substitute_colors(to_image_color(from), to_image_color(to));
    }
    return image_;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
