/*
 * Finds out whether a symbol leaves nothing to see, by looking for a layer that might show. The
 * search goes from layers to patterns and markers, and returns to is_invisible for the symbols
 * inside markers. Kinds that it cannot judge, such as text layers, count as visible.
 */
#include "core/cim_rasterizer/model/is_invisible.h"

#include "core/hal/image_argb_32.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

bool is_clear(const Pattern* pattern) {
    Color_RGBA color;
    return pattern && pattern->get_color(color) && color.is_transparent();
}

bool is_clear(const HAL::Image_ARGB_32* image) {
    // Every byte has to be zero, so a transparent pixel that still holds a colour keeps the image
    // from counting as clear.
    return image && image->has_data() &&
           std::ranges::all_of(image->bitmap()->bytes(), [](auto byte) { return byte == 0; });
}

bool is_clear(const Marker& marker) {
    // Fill and outline must both be unseen. The negated comparison also takes a width that is not
    // a number as no outline.
    if (const auto* simple = dynamic_cast<const Simple_marker*>(&marker))
        return simple->fill_color_.is_transparent() &&
               (simple->outline_color_.is_transparent() || !(simple->outline_width_ > 0));
    if (const auto* picture = dynamic_cast<const Picture_marker*>(&marker))
        return picture->opacity_ <= 0 || is_clear(picture->image_.get());
    if (const auto* character = dynamic_cast<const Character_marker*>(&marker))
        return character->symbol_ && is_invisible(*character->symbol_);
    const auto* vector = dynamic_cast<const Vector_marker*>(&marker);
    // One visible graphic settles it. A vector marker without graphics is clear, while a marker of
    // an unknown class skips the loop and gives false.
    for (std::size_t i = 0; vector && i < vector->get_graphic_count(); ++i)
        if (const auto& symbol = vector->get_graphic_symbol(i); symbol && !is_invisible(*symbol))
            return false;
    return vector;
}

// Declared ahead, as groups contain layers and the two functions call each other.
bool are_clear(const Symbol_layers& layers);

bool is_clear(const Symbol_layer& layer) {
    if (const auto* fill = dynamic_cast<const Fill_layer*>(&layer))
        return is_clear(fill->pattern_.get());
    // A stroke with a marker counts as visible whatever its pattern.
    if (const auto* line = dynamic_cast<const Stroke_layer*>(&layer))
        return !line->stroke_ ||
               (!line->stroke_->marker_ && is_clear(Stroke(*line->stroke_).pattern().get()));
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer))
        return !marker->marker_ || is_clear(*marker->marker_);
    const auto* group = dynamic_cast<const Group_layer*>(&layer);
    return group && are_clear(group->get_layers());
}

bool are_clear(const Symbol_layers& layers) {
    // Null and disabled layers draw nothing, and an empty list is clear as well.
    return std::ranges::all_of(
        layers, [](const auto& layer) { return !layer || !layer->enabled_ || is_clear(*layer); });
}

} // namespace

bool is_invisible(const Symbol& symbol) {
    return are_clear(symbol.get_layers());
}

} // namespace Vorl_runtimecore::Cim_rasterizer
