/*
 * Draws a symbol over a geometry by breaking it down into the fills, strokes, images and markers
 * that a back end can draw. An outer draw puts overrides in force and hands over to the plain
 * draw, which tries a kept image for a point and otherwise runs the symbol's effects, then each
 * layer's effects, and sends the results to the code for the layer's type. Hatches and vector
 * markers come back into the plain draw, so it nests. Units, pixel scale, transformation, window
 * and rotation are shared state that guards set and restore, and nested drawings read whatever is
 * on top.
 */
#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"

#include "core/cim_rasterizer/drawing/scoped.h"
#include "core/cim_rasterizer/drawing/texture_conversion.h"
#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/model/point.h"

#include <list>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// This keeps overrides applied to a symbol's layers.
class Applied_overrides {
public:
    // The layers are changed in place and stay so for the life of this object. A null layer passes
    // for a fill, which has nothing to override here. Groups are entered, but the graphics inside
    // a marker are not.
    void apply(const Symbol_layers& layers, const Overrides& overrides) {
        for (const auto& layer : layers) {
            const auto type = layer ? layer->get_symbol_layer_type() : Symbol_layer_type::fill;
            if (type == Symbol_layer_type::group)
                apply(static_cast<Group_layer&>(*layer).get_layers(), overrides);
            else if (type == Symbol_layer_type::text)
                apply_(static_cast<Text_layer&>(*layer), overrides);
            else if (type == Symbol_layer_type::marker)
                apply_(static_cast<Marker_layer&>(*layer), overrides);
        }
    }

    // Undoes them, the latest first: a layer may stand in a symbol twice.
    ~Applied_overrides() {
        // A list gives no promise about the order in which it destroys its elements, so they are
        // popped by hand. If a layer with text "a" stands twice and is overridden with "b", the
        // first guard holds "a" and the second "b"; undone in the wrong order, the layer would
        // keep "b".
        while (!texts_.empty())
            texts_.pop_back();
        while (!markers_.empty())
            markers_.pop_back();
    }

    // The drawing turns to this to keep images and textured forms, which were made from the
    // layers' usual markers, out of use.
    bool changes_markers() const { return !markers_.empty(); }

private:
    void apply_(Text_layer& layer, const Overrides& overrides) {
        if (std::string text;
            overrides.get_override(layer.identifier_, Overrides::text_index, text))
            texts_.emplace_back(layer.text_, std::move(text));
    }

    // A size goes to a copy, as other layers and threads may have the same marker.
    void apply_(Marker_layer& layer, const Overrides& overrides) {
        // The marker override is read before the size, so a size applies to the replacement if
        // there is one.
        std::shared_ptr<Marker> marker = layer.marker_;
        overrides.get_override(layer.identifier_, Overrides::marker_index, marker);
        if (double size;
            marker && overrides.get_override(layer.identifier_, Overrides::size_index, size)) {
            marker = clone_of(marker);
            marker->size_ = size;
        }
        // The pointers differ only if an override took effect, and no guard is made otherwise.
        if (marker != layer.marker_)
            markers_.emplace_back(layer.marker_, std::move(marker));
    }

    // A guard can be neither copied nor moved, and a list builds its elements in place and leaves
    // them there. A vector would have to move them as it grows.
    std::list<Scoped_value<std::string>> texts_;
    std::list<Scoped_value<std::shared_ptr<Marker>>> markers_;
};

// Calls `draw` with each geometry that the effects make, or with the geometry itself.
template <class Function>
void for_each_result(const Effect_chain& effects, const Geometry_ptr& geometry, double scale,
                     const Envelope_2D& window, Function draw) {
    // A null cursor stands for no effects. A cursor without results is another matter: the effects
    // left nothing, and nothing is drawn. A result is good only until the next one is asked for,
    // so `draw` must clone what it wants to keep.
    const auto cursor = effects.execute_effects(geometry, scale, window);
    if (!cursor)
        return draw(geometry);
    while (const Geometry_ptr result = cursor->next())
        draw(result);
}

// An image that may not be kept is neither looked up nor stored, because the key says nothing of
// the overrides it was made under. A render that gives null is not stored either, and is tried
// again at the next call.
template <class Cache, class Key, class Function>
std::shared_ptr<Image> find_or_render(Cache& cache, const Key& key, bool may_keep,
                                      Function render) {
    if (!key)
        return nullptr;
    if (const auto found = may_keep ? cache.find(key) : cache.end(); found != cache.end())
        return found->second;
    std::shared_ptr<Image> image = render();
    if (image && may_keep)
        cache.emplace(key, image);
    return image;
}

// Whether the symbol's inflate envelope holds what the layer draws.
bool has_known_reach(const std::shared_ptr<Symbol_layer>& layer) {
    // Layers without a boxed form pass, and so do null ones. Of the boxed layers only markers
    // pass, and only without alignment or text placement, since either may put them elsewhere. One
    // layer that fails makes get_window_ give up the window for the whole symbol.
    const Boxed_layer* boxed = layer ? layer->as_boxed() : nullptr;
    return !boxed || (layer->get_symbol_layer_type() == Symbol_layer_type::marker &&
                      !boxed->alignment_ && !boxed->text_placement_);
}

// The width of the first arrow of the last stroke layer that has one; 0 if none has.
double get_arrow_width(const Symbol& symbol) {
    double width = 0;
    for (const auto& layer : symbol.get_layers()) {
        if (!layer || layer->get_symbol_layer_type() != Symbol_layer_type::stroke)
            continue;
        for (const auto& effect : layer->get_effects()) {
            if (effect && effect->type_ == Property_set_type::arrow) {
                width = effect->get_as_double(Properties::Arrow::width);
                break;
            }
        }
    }
    return width;
}

// Whether pieces that lie over each other would show, were they drawn one by one.
bool is_translucent_stroke(const Symbol_layer& layer) {
    // A textured stroke has a marker and is left out. The colour starts as opaque black, as it
    // does in draw_stroke_layer_, so both judge a pattern by the same default.
    const auto* line = dynamic_cast<const Stroke_layer*>(&layer);
    if (!line || !line->stroke_ || line->stroke_->marker_)
        return false;
    Color_RGBA color = opaque_black;
    line->stroke_->pattern()->get_color(color);
    return color.alpha < 255;
}

bool is_hatch(const Symbol_layer& layer) {
    const auto* fill = dynamic_cast<const Fill_layer*>(&layer);
    return fill && fill->pattern_ && fill->pattern_->get_pattern_type() == Pattern_type::hatch;
}

} // namespace

void Symbol_draw_helper::set_device_scale(double x, double y) {
    device_scale_x_ = x;
    device_scale_y_ = y;
    update_dev_transfo_();
}

void Symbol_draw_helper::set_device_rotation(double angle) {
    device_rotation_ = angle;
    update_dev_transfo_();
}

void Symbol_draw_helper::set_device_anchor(double x, double y) {
    device_anchor_ = {x, y};
    update_dev_transfo_();
}

// A point is scaled, then turned, then moved to the anchor: with scales 2 and -2, no rotation and
// an anchor at (100, 50), the point (3, 4) goes to (106, 42). Each setter rebuilds the whole
// matrix, so they may be called in any order.
void Symbol_draw_helper::update_dev_transfo_() {
    dev_transfo_.set_scale(device_scale_x_, device_scale_y_);
    dev_transfo_.rotate(device_rotation_);
    dev_transfo_.shift(device_anchor_.x, device_anchor_.y);
}

Transformation_2D Symbol_draw_helper::to_world_transfo() const {
    Transformation_2D result = base_transfo_;
    // The top of the stack takes a marker's own points outwards and must come before the base,
    // hence the multiplication from the left.
    if (!transfo_stack_.empty())
        result.mul_left(transfo_stack_.back());
    return result;
}

Transformation_2D Symbol_draw_helper::to_dev_transfo() const {
    // The anchor is taken off first, so that a marker's small shifts don't drown in large numbers.
    Transformation_2D result = base_transfo_;
    result.shift(-world_anchor_.x, -world_anchor_.y);
    // The device transformation expects points, so world units are divided out again. With 2 units
    // per point, a place 6 units from the anchor is 3 points from it.
    result.scale(1 / geom_units_per_point_, 1 / geom_units_per_point_);
    if (!transfo_stack_.empty())
        result.mul_left(transfo_stack_.back());
    result.multiply(dev_transfo_);
    return result;
}

// The reference scale ratio is in the value used while the stack is empty. What is pushed later
// stands by itself, such as the 1 that draw_marker sets for graphics laid out in points.
double Symbol_draw_helper::units_per_point_() const {
    return units_per_point_stack_.empty() ? geom_units_per_point_ * ref_scale_ratio_
                                          : units_per_point_stack_.back();
}

// A stroke's width has no direction, so it follows the x scale alone.
double Symbol_draw_helper::points_to_device_() const {
    return points_to_device_stack_.empty() ? device_scale_x_ * ref_scale_ratio_
                                           : points_to_device_stack_.back();
}

void Symbol_draw_helper::draw(const std::shared_ptr<Symbol>& symbol, const Geometry_ptr& geometry,
                              const std::shared_ptr<Overrides>& overrides) {
    if (!symbol || !geometry)
        return;
    // This is declared before the guards below and so is destroyed last, when the drawing is over.
    Applied_overrides applied;
    double rotation = 0;
    if (overrides) {
        applied.apply(symbol->get_layers(), *overrides);
        overrides->get_override("", Overrides::rotation_index, rotation);
    }
    rotation = std::isfinite(rotation) ? rotation : 0;
    // Hatches turn with the rest of the symbol unless they have a rotation of their own.
    double hatch_rotation = rotation;
    if (overrides)
        overrides->get_override("", Overrides::hatch_rotation_index, hatch_rotation);
    const Scoped_value rotated(rotation_override_, rotation);
    const Scoped_value hatch_rotated(hatch_rotation_, hatch_rotation);
    const Scoped_value overridden(markers_overridden_, applied.changes_markers());
    // The arrow's width is looked up only now, with the overrides in force.
    draw(symbol, adjust_arrow_width_(*symbol, geometry));
}

void Symbol_draw_helper::draw(const std::shared_ptr<Symbol>& symbol, const Geometry_ptr& geometry) {
    if (!symbol || !geometry || geometry->is_empty())
        return;
    // One image stands for the whole symbol at a point. It is drawn at scale 1 and turned as a
    // whole, so the rotation goes into its placement. If none can be made, the symbol is drawn
    // layer by layer as usual.
    if (geometry->get_geometry_type() == Geometry_type::GEOMETRY_POINT && may_use_images_() &&
        can_rasterize_symbol_(*symbol)) {
        if (const auto image = get_symbol_image(symbol)) {
            const Point_2D point = static_cast<const Geometry::Point&>(*geometry).get_xy();
            return draw_image(image, {point, 1, to_radians(rotation_override_) + device_rotation_});
        }
    }

    const Level level(*this, symbol, geometry);
    if (!Drawing_limit::spend())
        return;
    const Scoped_value window(window_, get_window_(*symbol, *geometry));
    resolve_alignments_(symbol->get_layers());
    // Only effects can split one geometry into several that overlap. If a translucent stroke would
    // show that, the results are gathered and drawn together, so that each layer can join its
    // pieces. Otherwise each result is drawn through all the layers as soon as it comes, and
    // nothing is cloned.
    const bool shows_overlaps =
        symbol->get_effect_count() > 0 &&
        std::ranges::any_of(symbol->get_layers(), [](const auto& layer) {
            return layer && layer->enabled_ && is_translucent_stroke(*layer);
        });
    std::vector<Geometry_ptr> results;
    for_each_result(*symbol, geometry, units_per_point_(), window_,
                    [&](const Geometry_ptr& result) {
                        if (!shows_overlaps)
                            draw_layers_(*symbol, {&result, 1});
                        else if (Drawing_limit::spend(1))
                            results.push_back(result->clone()); // the cursor reuses it
                    });
    if (!results.empty())
        draw_layers_(*symbol, results);
}

// Vertex 0 of a military arrow carries its width on the ground.
Geometry_ptr Symbol_draw_helper::adjust_arrow_width_(const Symbol& symbol,
                                                     const Geometry_ptr& geometry) const {
    using Geometry::Semantics;
    // Geometries without the attribute, and widths that are zero, negative or NaN, go through
    // unchanged.
    if (geometry->get_geometry_type() != Geometry_type::GEOMETRY_POLYLINE || geometry->is_empty() ||
        !geometry->has_attribute(Semantics::TEXTURE_1D))
        return geometry;
    const auto& line = static_cast<const Polyline&>(*geometry);
    const double ground_width = line.get_attribute_as_dbl(Semantics::TEXTURE_1D, 0, 0);
    const double symbol_width = get_arrow_width(symbol);
    if (!(ground_width > 0 && symbol_width > 0))
        return geometry;
    // The factor goes onto a copy, as the caller's line must stay as it is. A ground width of 300
    // at 10 units per point is 30 points, and with an arrow of 15 points in the symbol the factor
    // is 2.
    auto copy = std::make_shared<Polyline>(line);
    set_arrow_width_factor(*copy, ground_width / geom_units_per_point_ / symbol_width);
    return copy;
}

// The images are kept under the marker or symbol alone, so what is drawn under another marker,
// size or reference scale cannot share them. Inside a marker the graphics are drawn as part of the
// whole.
bool Symbol_draw_helper::may_use_images_() const {
    return !rasterizing_ && ref_scale_ratio_ == 1 && !markers_overridden_ && !is_inside_marker_();
}

// A symbol whose layers are all null passes too. The boxed form is used without a test, so a
// marker layer must have one.
bool Symbol_draw_helper::can_rasterize_symbol_(const Symbol& symbol) const {
    return std::ranges::all_of(symbol.get_layers(), [](const auto& layer) {
        return !layer || (layer->get_symbol_layer_type() == Symbol_layer_type::marker &&
                          !layer->as_boxed()->alignment_);
    });
}

// An empty result means that nothing may be left out. That is the answer if no visible area is
// set, inside markers, for points, for a geometry that is wholly visible, and for symbols whose
// reach is not known.
Envelope_2D Symbol_draw_helper::get_window_(const Symbol& symbol,
                                            const Geometry::Geometry& geometry) const {
    if (visible_area_.is_empty() || is_inside_marker_() || geometry.get_dimension() == 0 ||
        visible_area_.contains(geometry.get_envelope_2D()) ||
        !std::ranges::all_of(symbol.get_layers(), has_known_reach))
        return {};
    const Envelope_2D box = symbol.get_inflate_envelope();
    // This is the furthest side of the box from the origin. For a box from (-3, -2) to (5, 2) it
    // is 5. With an arrow factor of 2 it is 10, and at 0.5 units per point the margin becomes (4 *
    // 10 + 2) * 0.5 = 21. A factor below 1 does not shrink it.
    double reach = std::max({-box.xmin, -box.ymin, box.xmax, box.ymax});
    if (const auto* paths = dynamic_cast<const Multi_path*>(&geometry))
        reach *= std::max(1.0, get_arrow_width_factor(*paths));

    // Miters and turned markers reach further than the envelope says.
    const double margin = (4 * reach + 2) * units_per_point_();
    // A margin that is not finite gives no window, which costs time but loses nothing.
    return std::isfinite(margin) ? visible_area_.get_inflated(margin, margin) : Envelope_2D{};
}

std::shared_ptr<Image> Symbol_draw_helper::get_marker_image(const std::shared_ptr<Marker>& marker) {
    return find_or_render(marker_image_cache_, marker, !markers_overridden_,
                          [&] { return rasterize_marker(marker); });
}

std::shared_ptr<Image> Symbol_draw_helper::get_symbol_image(const std::shared_ptr<Symbol>& symbol) {
    return find_or_render(symbol_image_cache_, symbol, !markers_overridden_,
                          [&] { return rasterize_symbol(symbol); });
}

void Symbol_draw_helper::draw_layers_(const Symbol& symbol,
                                      std::span<const Geometry_ptr> geometries) {
    // A nested symbol has the contexts of those around it below its own. It draws its layers as
    // they are, without textured forms, and leaves current_layer_index_ at the layer of the
    // outermost symbol.
    const bool is_outermost = graphic_stack_.size() == 1;
    for (std::size_t i = 0; i < symbol.get_layer_count(); ++i) {
        const Symbol_layer* layer = symbol.get_layer(i).get();
        if (!layer || !layer->enabled_ || !needs_(*layer))
            continue;
        const bool turns_apart = hatch_rotation_ != rotation_override_ && is_hatch(*layer);
        // build_hatch_polyline_ and the textured fills read rotation_override_ alone, so a hatch
        // layer has its own rotation put there for as long as it is drawn.
        const Scoped_value rotated(rotation_override_,
                                   turns_apart ? hatch_rotation_ : rotation_override_);
        if (is_outermost)
            current_layer_index_ = layer->index_;
        // Two crossing lines at half opacity would cover three quarters where they meet if drawn
        // one after the other. Gathered into one polyline, they are stroked in a single call.
        std::shared_ptr<Polyline> pieces; // which are painted as one
        for (const Geometry_ptr& geometry : geometries) {
            const Symbol_layer& drawn = is_outermost ? choose_layer_(*layer, i, geometry) : *layer;
            // A single geometry without effects on the layer has no pieces to join and is drawn
            // directly.
            const bool shows_overlaps = (geometries.size() > 1 || drawn.get_effect_count() > 0) &&
                                        is_translucent_stroke(drawn);
            if (shows_overlaps && !pieces)
                pieces = std::make_shared<Polyline>();
            for_each_result(drawn, geometry, units_per_point_(), window_,
                            [&](const Geometry_ptr& result) {
                                // Only polylines can be gathered. Points and polygons are drawn at
                                // once, and thus before the joined pieces.
                                if (!shows_overlaps ||
                                    result->get_geometry_type() != Geometry_type::GEOMETRY_POLYLINE)
                                    draw_layer_(drawn, result);
                                else if (Drawing_limit::spend(1))
                                    pieces->add(static_cast<const Polyline&>(*result), false);
                            });
        }
        if (pieces && !pieces->is_empty())
            draw_layer_(*layer, pieces);
    }
}

// The layer's textured form, if the back end wants that. A texture ends with the path, and so cuts
// what stands there; where little repeats, all of it is drawn one by one.
const Symbol_layer& Symbol_draw_helper::choose_layer_(const Symbol_layer& layer,
                                                      std::size_t position,
                                                      const Geometry_ptr& geometry) const {
    constexpr double few_repeats = 50;

    const bool fills = supports_fill_textures();
    const bool strokes = supports_stroke_textures();
    // The textured form was made from the layer's usual marker and would not show an overridden
    // one.
    const bool is_stale = markers_overridden_ && layer.as_boxed();
    if (is_stale ||
        !(strokes || (fills && layer.get_symbol_layer_type() != Symbol_layer_type::stroke)))
        return layer;
    // The period is in points. With a period of 8 and 0.5 units per point, a line shorter than 50
    // * 8 * 0.5 = 200 units is drawn piece by piece. A period of 0 skips the test.
    if (const double period = get_period_along_line(layer);
        strokes && period > 0 && geometry->get_dimension() > 0 &&
        geometry->calculate_length_2D() < few_repeats * period * units_per_point_())
        return layer;
    // The form need not have the type of its layer, so its own type decides which kind of texture
    // the back end must support. Without a form that fits, the layer is drawn as it is.
    const auto& textured = layer.get_optimized_layer(position);
    if (textured &&
        (textured->get_symbol_layer_type() == Symbol_layer_type::fill ? fills : strokes))
        return *textured;
    return layer;
}

void Symbol_draw_helper::draw_layer_(const Symbol_layer& layer, const Geometry_ptr& geometry) {
    // The layer may be a textured form, and draw_layers_ has tested only the layer that it came
    // from. Effects may also leave an empty geometry.
    if (!layer.enabled_ || geometry->is_empty() || !Drawing_limit::spend(1))
        return;
    switch (layer.get_symbol_layer_type()) {
    case Symbol_layer_type::fill:
        // On the ground only areas are filled. In a marker's graphics lines are filled as well, if
        // they can be had as a path.
        if (geometry->get_dimension() == 2 || marker_graphic_depth_ > 0)
            if (const auto path = to_multi_path(geometry))
                draw_fill_layer_(static_cast<const Fill_layer&>(layer), *path);
        break;
    case Symbol_layer_type::stroke:
        if (const auto path = to_multi_path(geometry))
            draw_stroke_layer_(static_cast<const Stroke_layer&>(layer), *path);
        break;
    case Symbol_layer_type::marker:
        draw_marker_layer_(static_cast<const Marker_layer&>(layer), geometry);
        break;
    case Symbol_layer_type::text:
        draw_text_layer_(static_cast<const Text_layer&>(layer), geometry);
        break;
    case Symbol_layer_type::group:
        draw_group_layer_(static_cast<const Group_layer&>(layer), geometry);
        break;
    }
}

void Symbol_draw_helper::draw_fill_layer_(const Fill_layer& layer, const Multi_path& path) {
    if (!layer.pattern_)
        return;
    const Pattern& pattern = *layer.pattern_;
    switch (pattern.get_pattern_type()) {
    case Pattern_type::solid:
        draw_solid_fill(path, static_cast<const Solid_pattern&>(pattern).color_);
        break;
    // The lines are a drawing of their own, with the hatch's line symbol over a polyline wider
    // than the path, and the clip trims them to it. If no polyline is made, draw returns at once
    // and the clip is still popped.
    case Pattern_type::hatch: {
        const auto& hatch = static_cast<const Hatch_pattern&>(pattern);
        draw_clipped(*this, path,
                     [&] { draw(hatch.line_symbol(), build_hatch_polyline_(hatch, path)); });
        break;
    }
    // The call back into this method relies on the textured form being a fill layer, as the cast
    // does not check it.
    case Pattern_type::marker: // It has no other form than its texture.
        if (supports_fill_textures())
            if (const auto& textured = layer.get_optimized_layer(0))
                draw_fill_layer_(static_cast<const Fill_layer&>(*textured), path);
        break;
    case Pattern_type::gradient:
        draw_solid_fill(path, opaque_black);
        break;
    case Pattern_type::tiled: {
        const auto& tiled = static_cast<const Tiled_pattern&>(pattern);
        // The override turns the tiles along with the symbol, so both angles are added.
        draw_textured_fill(path, tiled.get_tile(), tiled.rotation_ + rotation_override_);
        break;
    }
    case Pattern_type::texture: {
        const auto& texture = static_cast<const Texture_pattern&>(pattern);
        if (texture.marker_)
            draw_textured_fill(path, texture.marker_, texture.angle_ + rotation_override_);
        break;
    }
    }
}

void Symbol_draw_helper::draw_stroke_layer_(const Stroke_layer& layer, const Multi_path& path) {
    if (!layer.stroke_)
        return;
    const Stroke& stroke = *layer.stroke_;
    // A marker takes the place of colour and width, which are then not looked at.
    if (stroke.marker_)
        return draw_textured_stroke(path, stroke.marker_);
    Color_RGBA color = opaque_black;
    stroke.pattern()->get_color(color);
    // The width is in points and goes to the back end in pixels: 1.5 points at 2 pixels per point
    // is 3. A width of zero or NaN draws nothing.
    if (!color.is_transparent() && stroke.width_ > 0)
        draw_stroke(path, stroke.width_ * points_to_device_(), stroke.cap_, stroke.join_, color);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
