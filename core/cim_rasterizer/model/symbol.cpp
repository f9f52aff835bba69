/*
 * Builds, copies and measures symbols, which are stacks of layers under a chain of effects.
 * Copying runs from the symbol downwards: `clone` makes an empty object of the same type and
 * `copy_to` fills it, with deep copies of what hangs below. Measuring takes the same path and adds
 * the reach of effects, placements and strokes to the box of each enabled layer; a rougher pass
 * takes over if a limit is used up. The functions at the end read plain colours and widths out of
 * a symbol, which text layers keep for their drawing.
 */
#include "core/cim_rasterizer/model/symbol.h"

#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/effects/geometric_effect.h"
#include "core/cim_rasterizer/model/checks.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

constexpr const char* bad_layer_index = "layer index out of range";
constexpr const char* bad_effect_index = "geometric effect index out of range";

// Unlike `clone_of`, this leaves the target as it is where the source has nothing.
template <class T>
void clone_if_set(const std::shared_ptr<T>& source, std::shared_ptr<T>& target) {
    if (source)
        target = clone_of(source);
}

// Effects run one after the other, so their sizes add up: 2 and 3 make 5.
double get_reach(const Effect_chain& chain) {
    double reach = 0;
    for (const auto& effect : chain.get_effects())
        if (effect)
            reach += effect->get_inflate_size();
    return reach;
}

// From the origin to the farthest corner.
double radius_of(const Envelope_2D& box) {
    // The box may lie on either side of the origin, so each axis takes the larger of -min and max:
    // {-3, -1, 2, 4} gives 3 and 4, and so a radius of 5.
    return std::hypot(std::max(-box.xmin, box.xmax), std::max(-box.ymin, box.ymax));
}

Envelope_2D get_symbol_reach(const Symbol& symbol, bool is_rough);

// Takes each effect to reach as far as it can in any direction, and so runs none.
Envelope_2D get_rough_envelope(const Marker& marker) {
    const auto* vector = dynamic_cast<const Vector_marker*>(&marker);
    if (!vector || !vector->envelope_.is_empty())
        return marker.get_envelope();
    const Transformation_2D place = vector->get_graphics_transformation();
    const double growth = std::max(std::abs(vector->get_resize_factor()), 1.0);
    double radius = 0;
    for (std::size_t i = 0; i < vector->get_graphic_count(); ++i) {
        const auto& geometry = vector->get_graphic_geometry(i);
        const auto& symbol = vector->get_graphic_symbol(i);
        if (!geometry || geometry->is_empty() || !symbol)
            continue;
        Envelope_2D box = geometry->get_envelope_2D();
        place.transform(box);
        // Distances are added, not boxes, as effects may push in any direction. A graphic 5 from
        // the origin whose symbol reaches 2 counts as 11 at a resize factor of 3, but as 7 at 0.5,
        // since `growth` never falls below 1.
        radius =
            std::max(radius, radius_of(box) + growth * radius_of(get_symbol_reach(*symbol, true)));
    }
    return {-radius, -radius, radius, radius};
}

// `reach` arrives with what the symbol's own effects add. For a stroke 2 wide with round cap and
// join, under effects of 3, it grows to 3 + 1 = 4.
Envelope_2D get_layer_reach(const Symbol_layer& layer, double reach, bool is_rough) {
    reach += get_reach(layer);
    // This is the point at the origin, not an empty box, so the result holds the origin even if a
    // marker lies off to one side.
    Envelope_2D box{0, 0, 0, 0};
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer)) {
        if (marker->placement_)
            reach += marker->placement_->get_inflate_size();
        if (marker->marker_)
            box.merge(is_rough ? get_rough_envelope(*marker->marker_)
                               : marker->marker_->get_envelope());
    } else if (const auto* line = dynamic_cast<const Stroke_layer*>(&layer);
               line && line->stroke_) {
        reach += get_stroke_reach(line->stroke_->width_, line->stroke_->cap_, line->stroke_->join_);
    }
    return box.get_inflated(reach, reach);
}

Envelope_2D get_symbol_reach(const Symbol& symbol, bool is_rough) {
    const double reach = get_reach(symbol);
    Envelope_2D result{0, 0, 0, 0};
    for (const auto& layer : symbol.get_layers())
        if (layer && layer->enabled_)
            result.merge(get_layer_reach(*layer, reach, is_rough));
    return result;
}

} // namespace

Stroke::Stroke(double width, Color_RGBA color, Cap_type cap, Join_type join)
    : width_(width), cap_(cap), join_(join), color_(color) {}

Stroke::Stroke(double width, std::shared_ptr<Pattern> pattern, Cap_type cap, Join_type join)
    : width_(width), cap_(cap), join_(join) {
    // This goes through the setter so that a solid pattern fills in `color_` as well.
    set_pattern(std::move(pattern));
}

// `default_pattern_` is left out, as it is a cache that the copy makes anew from `color_`. A new
// member must be added here by hand, or copies get its default.
Stroke::Stroke(const Stroke& other)
    : width_(other.width_), cap_(other.cap_), join_(other.join_), miter_limit_(other.miter_limit_),
      alignment_(other.alignment_), line_style_3D_(other.line_style_3D_),
      pattern_follows_stroke_(other.pattern_follows_stroke_), marker_(clone_of(other.marker_)),
      color_(other.color_), pattern_(clone_of(other.pattern_)) {}

void Stroke::set_color(Color_RGBA color) {
    // `std::exchange` returns the old colour. Without the reset, `pattern()` would go on painting
    // with it.
    if (std::exchange(color_, color) != color)
        default_pattern_.reset();
}

void Stroke::set_pattern(std::shared_ptr<Pattern> pattern) {
    pattern_ = std::move(pattern);
    if (Color_RGBA color; pattern_ && pattern_->get_color(color))
        set_color(color);
}

// This fills a cache although it is const. The result refers to a member, which `set_color` may
// empty and `set_pattern` may replace, so copy the pointer to keep the pattern.
const std::shared_ptr<Pattern>& Stroke::pattern() const {
    if (pattern_)
        return pattern_;
    if (!default_pattern_)
        default_pattern_ = std::make_shared<Solid_pattern>(color_);
    return default_pattern_;
}

void Effect_chain::add_effect(std::shared_ptr<Geometric_effect> effect) {
    effects_.push_back(std::move(effect));
}

void Effect_chain::insert_effect(std::size_t index, std::shared_ptr<Geometric_effect> effect) {
    insert_or_append(effects_, index, std::move(effect));
}

const std::shared_ptr<Geometric_effect>& Effect_chain::get_effect(std::size_t index) const {
    return checked_at(effects_, index, bad_effect_index);
}

void Effect_chain::remove_effect(std::size_t index) {
    checked_erase(effects_, index, bad_effect_index);
}

void Effect_chain::append_effects_to_(Effect_chain& target) const {
    // The count is taken first and elements are reached by index because the target may be this
    // very chain: a symbol copied onto itself goes from two effects to four, and the loop still
    // ends.
    for (std::size_t i = 0, count = effects_.size(); i < count; ++i)
        target.add_effect(clone_of(effects_[i]));
}

// Both calls are virtual. A new kind of layer must override both, or its own members are missing
// from the clone.
std::unique_ptr<Symbol_layer> Symbol_layer::clone() const {
    auto copy = create_instance();
    copy_to(*copy);
    return copy;
}

void Symbol_layer::copy_to(Symbol_layer& target) const {
    // Without this, `remove_effects` below would clear the very effects that are to be copied.
    if (&target == this)
        return;
    target.name_ = name_;
    target.index_ = index_;
    target.enabled_ = enabled_;
    target.color_locked_ = color_locked_;
    // The target's optimized layer belonged to the contents that are now replaced, so it no longer
    // counts as made.
    target.optimized_done_ = false;
    target.remove_effects();
    append_effects_to_(target);
}

// `Boxed_layer` is no base of `Symbol_layer`, so the pointer goes down to the concrete type first
// and is then adjusted to that type's second base. The casts are unchecked and rely on the
// reported type; a new layer with a box needs a case here.
Boxed_layer* Symbol_layer::as_boxed() {
    switch (get_symbol_layer_type()) {
    case Symbol_layer_type::marker:
        return static_cast<Marker_layer*>(this);
    case Symbol_layer_type::text:
        return static_cast<Text_layer*>(this);
    case Symbol_layer_type::group:
        return static_cast<Group_layer*>(this);
    default:
        return nullptr;
    }
}

const Boxed_layer* Symbol_layer::as_boxed() const {
    return const_cast<Symbol_layer*>(this)->as_boxed();
}

void Boxed_layer::copy_box_to_(Boxed_layer& target) const {
    target.identifier_ = identifier_;
    clone_if_set(text_placement_, target.text_placement_);
    clone_if_set(alignment_, target.alignment_);
    target.box_ = box_;
}

std::unique_ptr<Symbol_layer> Fill_layer::create_instance() const {
    return std::make_unique<Fill_layer>();
}

void Fill_layer::copy_to(Symbol_layer& target) const {
    // The type is checked before anything is written, so a target that does not fit throws and
    // stays unchanged.
    auto& copy = copy_target<Fill_layer>(target, "not a fill layer");
    Symbol_layer::copy_to(copy);
    clone_if_set(pattern_, copy.pattern_);
}

std::unique_ptr<Symbol_layer> Stroke_layer::create_instance() const {
    return std::make_unique<Stroke_layer>();
}

void Stroke_layer::copy_to(Symbol_layer& target) const {
    auto& copy = copy_target<Stroke_layer>(target, "not a stroke layer");
    Symbol_layer::copy_to(copy);
    clone_if_set(stroke_, copy.stroke_);
}

std::unique_ptr<Symbol_layer> Marker_layer::create_instance() const {
    return std::make_unique<Marker_layer>();
}

void Marker_layer::copy_to(Symbol_layer& target) const {
    auto& copy = copy_target<Marker_layer>(target, "not a marker layer");
    Symbol_layer::copy_to(copy);
    copy_box_to_(copy);
    clone_if_set(marker_, copy.marker_);
    clone_if_set(placement_, copy.placement_);
}

std::unique_ptr<Symbol_layer> Text_layer::create_instance() const {
    return std::make_unique<Text_layer>();
}

void Text_layer::copy_to(Symbol_layer& target) const {
    auto& copy = copy_target<Text_layer>(target, "not a text layer");
    Symbol_layer::copy_to(copy);
    copy_box_to_(copy);
    copy.text_ = text_;
    copy.font_style_name_ = font_style_name_;
    // Here null does replace the target's symbol, in step with the colours in `text_info_`, which
    // are copied whole.
    copy.fill_symbol_ = clone_of(fill_symbol_);
    copy.text_case_ = text_case_;
    copy.text_direction_ = text_direction_;
    copy.height_ = height_;
    copy.letter_width_ = letter_width_;
    copy.line_gap_ = line_gap_;
    copy.word_spacing_ = word_spacing_;
    copy.letter_spacing_ = letter_spacing_;
    copy.x_offset_ = x_offset_;
    copy.y_offset_ = y_offset_;
    copy.angle_ = angle_;
    copy.font_info_ = font_info_;
    copy.text_info_ = text_info_;
}

void Text_layer::set_font_style_name(std::string name) {
    font_style_name_ = std::move(name);
    // On a new layer "Bold Italic" turns the flags from 16 into 16 + 1 + 2 = 19. "Bold" and then
    // "Italic" end up the same.
    const bool both = font_style_name_ == "Bold Italic";
    if (both || font_style_name_ == "Bold")
        font_info_.flags |= Font_info::bold;
    if (both || font_style_name_ == "Italic")
        font_info_.flags |= Font_info::italic;
}

void Text_layer::set_fill_symbol(std::shared_ptr<Symbol> symbol) {
    fill_symbol_ = std::move(symbol);
    // The colours are read once, so later changes to the symbol show only when it is set again.
    text_info_.color = color_from_fill_symbol(fill_symbol_);
    double width = 0;
    outline_info_from_fill_symbol(fill_symbol_, text_info_.border_line_color, width);
    text_info_.border_line_size = static_cast<float>(width);
}

void Text_layer::set_text_direction(Text_direction direction) {
    text_direction_ = direction;
    text_info_.right_to_left = direction == Text_direction::right_to_left;
}

void Text_layer::set_height(double height) {
    height_ = height;
    font_info_.size = static_cast<float>(height);
}

void Text_layer::set_text_horizontal_alignment(Text_horizontal_alignment alignment) {
    using enum Text_horizontal_alignment;
    if (alignment >= left && alignment <= justify)
        text_info_.horizontal_alignment = static_cast<Text_info::Horizontal_alignment>(alignment);
}

void Text_layer::set_text_vertical_alignment(Text_vertical_alignment alignment) {
    using enum Text_info::Vertical_alignment;
    // The order is that of the incoming values, which `Text_info` numbers differently: 2 stands
    // for baseline, which is 3 there. A negative value becomes a huge index and is ignored like
    // others out of range.
    constexpr Text_info::Vertical_alignment in_order[] = {top, middle, baseline, bottom};
    if (const auto index = static_cast<std::size_t>(alignment); index < std::size(in_order))
        text_info_.vertical_alignment = in_order[index];
}

std::unique_ptr<Symbol_layer> Group_layer::create_instance() const {
    return std::make_unique<Group_layer>();
}

void Group_layer::copy_to(Symbol_layer& target) const {
    auto& copy = copy_target<Group_layer>(target, "not a group layer");
    Symbol_layer::copy_to(copy);
    copy_box_to_(copy);
    for (std::size_t i = 0, count = layers_.size(); i < count; ++i)
        copy.add_layer(clone_of(layers_[i]));
    // The group has its own name already; this call is for the children, who are named by their
    // place in the target.
    copy.set_identifier(identifier_);
}

void Group_layer::add_layer(std::shared_ptr<Symbol_layer> layer) {
    insert_layer(layers_.size(), std::move(layer));
}

// Keeps the rule that `set_identifier` relies on: no child is null and each has a box. It names
// nothing, so call `set_identifier` afterwards to renumber.
void Group_layer::insert_layer(std::size_t index, std::shared_ptr<Symbol_layer> layer) {
    if (!layer)
        return;
    if (!layer->as_boxed())
        throw std::invalid_argument("not a valid layer for a group layer");
    insert_or_append(layers_, index, std::move(layer));
}

const std::shared_ptr<Symbol_layer>& Group_layer::get_layer(std::size_t index) const {
    return checked_at(layers_, index, bad_layer_index);
}

void Group_layer::remove_layer(std::size_t index) {
    checked_erase(layers_, index, bad_layer_index);
}

void Group_layer::set_identifier(const std::string& identifier) {
    identifier_ = identifier;
    // Names nest: if the second child of "L2" is a group, it becomes "L2.1" and its first child
    // "L2.1.0".
    for (std::size_t i = 0; i < layers_.size(); ++i) {
        const std::string child = identifier + '.' + std::to_string(i);
        layers_[i]->as_boxed()->identifier_ = child;
        if (auto* group = dynamic_cast<Group_layer*>(layers_[i].get()))
            group->set_identifier(child);
        else if (auto* layer = dynamic_cast<Marker_layer*>(layers_[i].get());
                 layer && layer->marker_)
            layer->marker_->identifier_ = child;
    }
}

std::shared_ptr<Symbol> Symbol::create(std::shared_ptr<Symbol_layer> layer) {
    auto symbol = std::make_shared<Symbol>();
    symbol->add_layer(std::move(layer));
    return symbol;
}

std::unique_ptr<Symbol> Symbol::clone() const {
    auto copy = std::make_unique<Symbol>();
    copy_to(*copy);
    return copy;
}

void Symbol::copy_to(Symbol& target) const {
    target.name_ = name_;
    append_effects_to_(target);
    for (std::size_t i = 0, count = layers_.size(); i < count; ++i)
        target.add_layer(clone_of(layers_[i]));
    target.symbol_type_ = symbol_type_;
    target.is_reference_ = is_reference_;
}

void Symbol::add_layer(std::shared_ptr<Symbol_layer> layer) {
    layers_.push_back(std::move(layer));
}

void Symbol::insert_layer(std::size_t index, std::shared_ptr<Symbol_layer> layer) {
    insert_or_append(layers_, index, std::move(layer));
}

const std::shared_ptr<Symbol_layer>& Symbol::get_layer(std::size_t index) const {
    return checked_at(layers_, index, bad_layer_index);
}

void Symbol::remove_layer(std::size_t index) {
    checked_erase(layers_, index, bad_layer_index);
}

// An enabled layer with a box rules this out, as does an effect that `acts_on_stretches` turns
// down. A symbol without layers gives true.
bool Symbol::paints_results_() const {
    return std::ranges::all_of(layers_, [](const auto& layer) {
        return !layer || !layer->enabled_ ||
               (!layer->as_boxed() && std::ranges::all_of(layer->get_effects(), acts_on_stretches));
    });
}

Envelope_2D Symbol::get_inflate_envelope() const {
    // The limit must exist before the measuring starts and is asked afterwards. If it is used up,
    // the first result is dropped for the rough one.
    const Measuring_limit limit;
    const Envelope_2D reach = get_symbol_reach(*this, false);
    return limit.is_used_up() ? get_symbol_reach(*this, true) : reach;
}

Color_RGBA color_from_fill_symbol(const std::shared_ptr<Symbol>& symbol) {
    if (!symbol)
        return opaque_black;
    // The first enabled fill decides, even if it has no pattern; later fills are not tried.
    for (const auto& layer : symbol->get_layers()) {
        if (const auto* fill = dynamic_cast<const Fill_layer*>(layer.get());
            fill && fill->enabled_) {
            Color_RGBA color = opaque_black;
            if (fill->pattern_)
                fill->pattern_->get_color(color);
            return color;
        }
    }
    return {};
}

void outline_info_from_stroke(const std::shared_ptr<Stroke>& stroke, Color_RGBA& color,
                              double& width) {
    color = {};
    width = stroke ? stroke->width_ : 0;
    if (stroke)
        stroke->pattern()->get_color(color);
}

void outline_info_from_fill_symbol(const std::shared_ptr<Symbol>& symbol, Color_RGBA& color,
                                   double& width) {
    outline_info_from_stroke(nullptr, color, width);
    if (!symbol)
        return;
    // Each enabled stroke layer overwrites the one before, so widths of 1 and 3 give 3. A last
    // layer without a stroke sets both back to zero.
    for (const auto& layer : symbol->get_layers())
        if (const auto* line = dynamic_cast<const Stroke_layer*>(layer.get());
            line && line->enabled_)
            outline_info_from_stroke(line->stroke_, color, width);
}

double get_stroke_reach(double width, Cap_type cap, Join_type join) {
    // A square cap's corner lies half a diagonal from the end of the path: for a width of 2 that
    // is 1.41, not 1.
    const bool has_corners = cap == Cap_type::square || join == Join_type::miter;
    return has_corners ? width / std::numbers::sqrt2 : width / 2;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
