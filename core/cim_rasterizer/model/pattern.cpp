/*
 * Copies patterns deeply and builds the helper objects that some of them need on demand. A hatch
 * pattern makes a default line symbol from its colour and width, and a tiled pattern a picture
 * marker for its tile. Both are cached in mutable members that const getters fill, so a change of
 * settings has to discard them: the hatch setters do so at once, while the tile is compared with
 * the settings at each request.
 */
#include "core/cim_rasterizer/model/pattern.h"

#include "core/cim_rasterizer/model/checks.h"
#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

std::unique_ptr<Pattern> Pattern::clone() const {
    auto copy = create_instance();
    copy_to(*copy);
    return copy;
}

bool Pattern::get_color(Color_RGBA& color) const {
    if (get_pattern_type() != Pattern_type::solid)
        return false;
    // The cast holds because Solid_pattern alone reports this type.
    color = static_cast<const Solid_pattern&>(*this).color_;
    return true;
}

std::unique_ptr<Pattern> Solid_pattern::create_instance() const {
    return std::make_unique<Solid_pattern>();
}

void Solid_pattern::copy_to(Pattern& target) const {
    copy_target<Solid_pattern>(target, "not a solid pattern") = *this;
}

std::unique_ptr<Pattern> Hatch_pattern::create_instance() const {
    return std::make_unique<Hatch_pattern>();
}

void Hatch_pattern::copy_to(Pattern& target) const {
    auto& copy = copy_target<Hatch_pattern>(target, "not a hatch pattern") = *this;
    copy.line_symbol_ = clone_of(line_symbol_);
    // The copy builds its own default symbol when asked, instead of sharing the source's.
    copy.default_line_symbol_.reset();
}

void Hatch_pattern::set_color(Color_RGBA color) {
    // std::exchange returns the old colour, so setting an equal one keeps the cached symbol.
    if (std::exchange(color_, color) != color)
        default_line_symbol_.reset();
}

void Hatch_pattern::set_width(double width) {
    if (std::exchange(width_, width) != width)
        default_line_symbol_.reset();
}

const std::shared_ptr<Symbol>& Hatch_pattern::line_symbol() const {
    if (line_symbol_)
        return line_symbol_;
    if (!default_line_symbol_)
        default_line_symbol_ = Symbol::create(std::make_shared<Stroke_layer>(
            std::make_shared<Stroke>(width_, color_, Cap_type::butt, Join_type::miter)));
    return default_line_symbol_;
}

std::unique_ptr<Pattern> Marker_pattern::create_instance() const {
    return std::make_unique<Marker_pattern>();
}

void Marker_pattern::copy_to(Pattern& target) const {
    auto& copy = copy_target<Marker_pattern>(target, "not a marker pattern");
    copy.symbol_ = clone_of(symbol_);
    copy.placement_ = clone_of(placement_);
}

std::unique_ptr<Pattern> Gradient_pattern::create_instance() const {
    return std::make_unique<Gradient_pattern>();
}

void Gradient_pattern::copy_to(Pattern& target) const {
    copy_target<Gradient_pattern>(target, "not a gradient pattern") = *this;
}

std::unique_ptr<Pattern> Tiled_pattern::create_instance() const {
    return std::make_unique<Tiled_pattern>();
}

void Tiled_pattern::copy_to(Pattern& target) const {
    auto& copy = copy_target<Tiled_pattern>(target, "not a tiled pattern") = *this;
    // This clones the marker, but an image that it has decoded stays shared.
    copy.tile_ = clone_of(tile_);
}

const std::shared_ptr<Picture_marker>& Tiled_pattern::get_tile() const {
    // The settings are public fields that can change without notice, so they are compared here. A
    // new marker is needed because Picture_marker keeps its decoded image even when its URL
    // changes.
    if (!tile_ || tile_->url_ != url_ || tile_->color_substitutions_ != color_substitutions_ ||
        tile_->size_ != height_ || tile_->scale_x_ != scale_x_) {
        tile_ = std::make_shared<Picture_marker>();
        tile_->url_ = url_;
        tile_->color_substitutions_ = color_substitutions_;
        tile_->size_ = height_;
        tile_->scale_x_ = scale_x_;
    }
    return tile_;
}

std::unique_ptr<Pattern> Texture_pattern::create_instance() const {
    return std::make_unique<Texture_pattern>();
}

void Texture_pattern::copy_to(Pattern& target) const {
    auto& copy = copy_target<Texture_pattern>(target, "not a texture pattern");
    copy.marker_ = clone_of(marker_);
    copy.angle_ = angle_;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
