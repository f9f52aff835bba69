/*
 * Draws the items of a canvas layer into a bitmap, and works out how symbols turn and how far they
 * reach when the map is rotated. The layer posts its items to a queue that passes them straight on
 * to the draw helper. Under simplified load the queue visits one copy of the world after another
 * and expands the symbols itself, keeping the result for a run of like items; otherwise the items
 * come expanded, with their own anchor and clip box. Queue and helper both hold the current anchor
 * and box, which have to change together. The picture is turned only when shown, so upright
 * symbols are turned back in advance.
 */
#include "core/map_renderer/canvas/canvas_renderer.h"

#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/symbol_image.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/view_math.h"

#include <chrono>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_2D;

// Only a simple line counts as an outline. A fill without one, or with any other kind of line
// symbol, gives false, and its glow then follows the fill.
bool shows_outline(const Fill_symbol& fill) {
    const auto* line = dynamic_cast<const Simple_line_symbol*>(fill.outline().get());
    return line && line->width_points() > 0 && !line->color().is_transparent() &&
           line->style() != Simple_line_symbol_style::Null;
}

// Whether the glow of a selection has to follow the fill, for want of an outline.
bool glows_around_fill(const Symbol& symbol) {
    if (const auto* fill = dynamic_cast<const Fill_symbol*>(&symbol))
        return !shows_outline(*fill);
    if (const auto* cim = dynamic_cast<const CIM_symbol*>(&symbol))
        return cim->check_highlight_type_() == CIM_symbol::Highlight_type::fill;
    // The first direct fill member decides for the whole composite. CIM members and nested
    // composites are passed over, and without a fill the answer is false.
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(&symbol))
        for (const Symbol_ptr& member : composite->get_symbols())
            if (const auto* fill = dynamic_cast<const Fill_symbol*>(member.get()))
                return !shows_outline(*fill);
    return false;
}

// This queue hands every item to the helper as it is posted, so one item serves for all.
class Item_draw_queue final : public Canvas_layer::Item::Queue {
public:
    // Everything that holds for the whole pass is set on the helper here, before the first item;
    // only the anchor, the clip box and the selection change later.
    Item_draw_queue(Raster::Bitmap& bitmap, Canvas_layer& layer, const Canvas_layer::Pass_ptr& pass,
                    const std::function<void()>& show_progress, std::function<void()> prepare)
        : layer_(layer), pass_(pass), helper_(bitmap, layer.antialias(), pass.get()),
          show_progress_(show_progress) {
        if (prepare)
            helper_.set_late_target({pass->width, pass->height}, std::move(prepare));
        // Pixels per point. The values derived below build on it: with 2 pixels per point and 10
        // map units per pixel, a point covers 20 map units.
        const double scale = double(layer.effective_pixels_per_inch()) /
                             points_conversion_factor() * pass->symbol_scale * pass->detail;
        const double ratio = layer.reference_scale_factor(pass->scale * pass->symbol_scale);
        const float glow = layer.selection_size();
        // The y factor is negative because y grows upward in the map and downward in the bitmap.
        helper_.set_device_scale(scale, -scale);
        helper_.set_thinnest_stroke(pass->detail);
        helper_.set_geom_units_per_point(pass->units_per_pixel * scale);
        helper_.set_ref_scale_ratio(ratio);
        helper_.set_device_anchor(pass->device_anchor.x, pass->device_anchor.y);
        helper_.set_highlight(layer.selection_color(), glow);
        helper_.set_use_display_list(layer.use_display_list());
        // Unlike the units per point given to the helper, this includes the reference scale: 20
        // map units per point and a ratio of 1.5 give 30.
        fringe_scale_ = scale * pass->units_per_pixel * ratio;
        // One pixel for smoothed edges, and with a selection also the glow, rounded up to whole
        // pixels. A glow of 3 points at 2 pixels per point gives 6 + 1 = 7 pixels, or 70 map units
        // at 10 per pixel.
        margin_ = pass->units_per_pixel * (layer.has_selection() ? std::ceil(glow * scale) + 1 : 1);

        // Null if the layer binds no symbol resources or is not owned by a shared pointer. The
        // pipeline then stays null too, and `draw_symbol_` skips the binding.
        binder_ = std::dynamic_pointer_cast<Symbol_resource_bind>(layer.weak_from_this().lock());
        if (const auto map = binder_ ? layer.bound_map() : nullptr)
            pipeline_ = map->vector_pipeline();
    }

    bool draw_layer() {
        if (layer_.simplified_load())
            load_by_worlds_();
        else if (!pass_->pieces.empty())
            load_at_once_();
        // Runs however the loading ended, also after a cancel or without pieces. The result is
        // read only afterwards, so a cancel during this step still makes it false.
        helper_.finish();
        return drew_ && !pass_->canceled();
    }

    // Wipes the one shared item, so a layer has to post an item before it asks for the next, and
    // may not keep it afterwards.
    std::shared_ptr<Canvas_layer::Item> get_next_available_item() override {
        item_->reset();
        return item_;
    }

    void post_item(const std::shared_ptr<Canvas_layer::Item>& item) override {
        if (!item || is_null_or_empty(item->geometry) || pass_->canceled())
            return;
        if (layer_.simplified_load())
            draw_symbol_(*item);
        else
            draw_expanded_(*item);
        // The time is looked at only when an item has been drawn, so a layer that posts nothing
        // for a while shows no progress either.
        if (show_progress_ && Clock::now() - last_progress_ > std::chrono::milliseconds(500)) {
            if (!layer_.use_display_list())
                helper_.replay_display_list();
            show_progress_();
            // Taken after the callback, so that a slow one does not use up the half second of
            // drawing before the next.
            last_progress_ = Clock::now();
        }
    }

private:
    using Clock = std::chrono::steady_clock;

    // Takes points and returns map units. Merging in the origin keeps the item's own place inside
    // the reach, even if the symbol is drawn wholly to one side. At 30 units per point and a
    // margin of 70, a reach from 2 to 6 becomes 0 to 6, then 0 to 180, then -70 to 250.
    Envelope_2D to_map_units_(Envelope_2D reach) const {
        reach.merge(0, 0);
        reach.scale(fringe_scale_);
        return reach.get_inflated(margin_, margin_);
    }

    // The only place that changes `anchor_` and `clip_`. They have to match what the helper holds,
    // since `draw_expanded_` compares against them to skip needless calls.
    void move_to_(Geometry::Point_2D anchor, const Envelope_2D& clip) {
        anchor_ = anchor;
        clip_ = clip;
        helper_.set_world_anchor(anchor);
        helper_.set_clip_envelope(clip, pass_->world_width);
    }

    // Where the items of one copy of the world may stand: also just across its edges.
    std::vector<Envelope_2D> places_for_(double anchor_x, const Envelope_2D& fringe) const {
        const double edge = pass_->world_width / 2;
        std::vector<Envelope_2D> places;
        for (const auto& piece : pass_->pieces) {
            if (piece.world_anchor.x != anchor_x)
                continue;
            // A copy, not a reference: the `push_back` calls below may move the vector's elements.
            const Envelope_2D box = places.emplace_back(places_reaching(piece.envelope, fringe));
            // Items just past the edge are stored at the world's other end. With a width of 360, a
            // box that ends at 185 and a fringe of 10 to the left, this adds the strip from -180
            // to -170. An item at -175 stands at 185 in the next copy, and its symbol reaches back
            // over the edge.
            if (edge > 0 && box.xmax > edge)
                places.push_back({-edge, box.ymin, -edge - fringe.xmin, box.ymax});
            // The mirror case: a box that begins at -185, with a fringe of 10 to the right, adds
            // 170 to 180.
            if (edge > 0 && box.xmin < -edge)
                places.push_back({edge - fringe.xmax, box.ymin, edge, box.ymax});
        }
        return places;
    }

    void load_by_worlds_() {
        // The layer's fringe holds for unturned symbols. Once the map is rotated or north is not
        // straight up, a symbol may point anywhere, so the fringe is widened to suit any angle.
        const Envelope_2D fringe =
            to_map_units_(pass_->rotation == 0 && has_north_up(pass_->spatial_reference)
                              ? layer_.get_fringe()
                              : reach_when_turned(layer_.get_fringe()));
        // Each copy of the world has its own anchor x. The set joins pieces of the same copy, so
        // the layer is asked once for all of them.
        std::set<double> anchors;
        for (const auto& piece : pass_->pieces)
            anchors.insert(piece.world_anchor.x);
        for (const double x : anchors) {
            if (pass_->canceled())
                return;
            Envelope_2D clip = pass_->extent.get_inflated(margin_, margin_);
            // Brings the box into the coordinates of that copy. With the origin at 0 and an anchor
            // at -360, an extent from 170 to 200 becomes -190 to -160, which is where the layer's
            // items for it are stored.
            clip.move(x - pass_->origin.x, 0);
            move_to_({x, pass_->origin.y}, clip);
            layer_.load_items_for_display_(*this, pass_, places_for_(x, fringe));
        }
    }

    // Needs at least one piece, which `draw_layer` checks. The first piece's anchor serves until
    // an item brings its own.
    void load_at_once_() {
        move_to_(pass_->pieces.front().world_anchor, pass_->pieces.front().envelope);
        layer_.load_items_for_display_(*this, pass_);
    }

    void draw_expanded_(const Canvas_layer::Item& item) {
        // An item without an anchor keeps the current one. The test is needed because NaN equals
        // nothing, itself included, so it would otherwise be taken for a new anchor.
        const Geometry::Point_2D anchor = item.world_anchor.is_NAN() ? anchor_ : item.world_anchor;
        if (anchor != anchor_ || !item.clip_envelope.equals(clip_))
            move_to_(anchor, item.clip_envelope);
        helper_.set_selected(item.selected, item.highlight_mode);
        helper_.draw_symbols(item.cim_symbols, item.geometry);
        drew_ = true;
    }

    // 0 where it does not matter to the symbol.
    float north_for_(const Canvas_layer::Item& item) const {
        // Reads the symbol, so it may be called only after the null check in `draw_symbol_`. The
        // constant 0 elsewhere keeps items in different places alike, so that they can share one
        // expansion.
        return counts_from_north(*item.symbol) ||
                       (item.follows_north && item.geometry->get_dimension() == 0)
                   ? turn_to_north(pass_->spatial_reference,
                                   item.geometry->get_envelope_2D().get_center())
                   : 0;
    }

    void draw_symbol_(const Canvas_layer::Item& item) {
        if (!item.symbol)
            return;
        // Has to come before `symbol_` is replaced below, since the comparison with the previous
        // item tells whether the symbol is new.
        if (item.symbol != symbol_ && pipeline_)
            pipeline_->bind_symbol_resources(item.symbol, binder_);
        const Geometry::Geometry_type type = item.geometry->get_geometry_type();
        const double map_rotation = item.follows_north ? 0 : pass_->rotation;
        float rotation = item.rotation, north = north_for_(item);
        // With rotation 30 and north 5 this leaves 35 and 0, so that `push_upright_symbols` does
        // not add north again. For other items the two stay apart, because in a composite only
        // some members may count from north.
        if (item.follows_north)
            rotation += std::exchange(north, 0.f);
        // Expanding a symbol is repeated only when something it depends on changes. The geometry
        // type belongs to that, as it decides what stays upright and whether hatches are adjusted.
        // Symbols are compared by pointer.
        if (item.symbol != symbol_ || rotation != rotation_ || north != north_ || type != type_ ||
            map_rotation != map_rotation_) {
            symbol_ = item.symbol;
            rotation_ = rotation;
            north_ = north;
            type_ = type;
            map_rotation_ = map_rotation;
            if (!item.follows_north && stays_upright(*symbol_, type))
                layer_.note_upright_symbol();
            // The absolute values keep opposite angles from cancelling out: 30 and -30 give 60,
            // not 0, and 0 would mean that the symbol is not turned at all.
            reach_ = to_map_units_(reach_of_symbol(
                *symbol_, std::abs(map_rotation) + std::abs(rotation_) + std::abs(north_)));
            expansion_.clear();
            push_upright_symbols(expansion_, symbol_, type, rotation_, north_, map_rotation,
                                 Symbol::Internal_symbol_use_case::drawing);
        }

        copies_.clear();
        // Fills `copies_` with what is to be drawn of the geometry, given the clip box and the
        // symbol's reach. If it returns false, the item does not count as drawn.
        if (!normalize_geometry(copies_, item.geometry, pass_->world_width, clip_, reach_))
            return;
        helper_.set_selected(item.selected, item.selected && glows_around_fill(*symbol_));
        for (const auto& geometry : copies_)
            draw_copy_(geometry);
        drew_ = true;
    }

    // Patterns start from the map's origin. In the other copies of the world they go on from there,
    // so that neighbours are in step across its edge.
    void draw_copy_(const std::shared_ptr<Geometry::Geometry>& geometry) {
        const double shift = pass_->origin.x - anchor_.x;
        // Only areas have patterns to keep in step, and in the origin's own copy they already are,
        // so the clone below is avoided for everything else.
        if (shift == 0 || !Geometry::Geometry::is_area(type_))
            return helper_.draw_symbols(expansion_, geometry);
        // The item's geometry must not be changed, so a clone is moved. With the origin at 0 and
        // an anchor at -360, a vertex at -170 moves to 190. It lies 190 from its anchor both
        // before and after, so it lands on the same pixel and only the start of the pattern
        // differs.
        const std::shared_ptr<Geometry::Geometry> moved = geometry->clone();
        moved->apply_transformation(Geometry::Transformation_2D{.xd = shift});
        helper_.set_world_anchor(pass_->origin);
        helper_.draw_symbols(expansion_, moved);
        // The items that follow rely on the anchor that `move_to_` set for this copy of the world.
        helper_.set_world_anchor(anchor_);
    }

    Canvas_layer& layer_;
    // This and `show_progress_` refer to arguments of `draw_pass`. That is enough because the
    // queue is a temporary there and ends before they do.
    const Canvas_layer::Pass_ptr& pass_;
    Canvas_draw_helper helper_;
    const std::function<void()>& show_progress_;
    Clock::time_point last_progress_ = Clock::now();
    const std::shared_ptr<Canvas_layer::Item> item_ = std::make_shared<Canvas_layer::Item>();
    std::shared_ptr<Symbol_resource_bind> binder_;
    std::shared_ptr<Vector_pipeline> pipeline_;

    double fringe_scale_; // map units in a point
    double margin_;       // map units for smoothed edges and the glow
    Geometry::Point_2D anchor_{};
    Envelope_2D clip_;
    // Set once an item has been handed to the helper, whether or not it changed a pixel.
    bool drew_ = false;

    // Of the item before.
    Symbol_ptr symbol_;
    float rotation_ = 0;
    float north_ = 0;
    Geometry::Geometry_type type_{};
    double map_rotation_ = 0;
    Envelope_2D reach_;
    Cim_symbol_list expansion_;
    std::vector<std::shared_ptr<Geometry::Geometry>> copies_;
};

// Whether it fills areas with markers or pictures. Lines of a hatch turn with the map.
bool has_marker_pattern(const Symbol& symbol) {
    namespace Cim = Cim_rasterizer;
    // The symbol is expanded just to look at its layers, so `stays_upright` asks for this last.
    Cim_symbol_list parts;
    symbol.push_symbols(parts, 0, Symbol::Internal_symbol_use_case::drawing);
    const auto is_pattern = [](const std::shared_ptr<Cim::Symbol_layer>& layer) {
        if (const auto* fill = dynamic_cast<const Cim::Fill_layer*>(layer.get())) {
            using enum Cim::Pattern_type;
            // A fill without a pattern counts as solid.
            const auto type = fill->pattern_ ? fill->pattern_->get_pattern_type() : solid;
            return type == marker || type == tiled;
        }
        const auto* markers = dynamic_cast<const Cim::Marker_layer*>(layer.get());
        // Markers count only if they are spread inside a polygon, not if they stand along a line
        // or at a point.
        return markers && markers->placement_ &&
               markers->placement_->type_ == Cim::Property_set_type::inside_polygon;
    };
    return std::ranges::any_of(parts, [&](const auto& part) {
        return part.first && std::ranges::any_of(part.first->get_layers(), is_pattern);
    });
}

} // namespace

Envelope_2D reach_of_symbol(const Symbol& symbol, double angle) {
    Envelope_2D reach = symbol.get_inflate_envelope();
    reach.merge(0, 0);
    return angle == 0 ? reach : reach_when_turned(reach);
}

Envelope_2D reach_when_turned(Envelope_2D reach) {
    reach.merge(0, 0);
    // The distance to the farthest corner, for any angle. A reach from -1 to 3 and from -2 to 4
    // gives hypot(3, 4) = 5, and so 10 to each side. With the origin merged in, neither argument
    // can be negative.
    const double radius =
        std::hypot(std::max(-reach.xmin, reach.xmax), std::max(-reach.ymin, reach.ymax));
    // Twice: a text turns about its offset, anything else about the point.
    return {-2 * radius, -2 * radius, 2 * radius, 2 * radius};
}

bool stays_upright(const Symbol& symbol, Geometry::Geometry_type type) {
    // One upright member is enough, as the whole composite then has to be drawn again when the map
    // turns.
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(&symbol))
        return std::ranges::any_of(composite->get_symbols(), [type](const Symbol_ptr& member) {
            return stays_upright(*member, type);
        });
    if (const auto* marker = dynamic_cast<const Marker_symbol*>(&symbol)) {
        // A dot looks the same anyway, and need not be drawn again.
        const auto* simple = dynamic_cast<const Simple_marker_symbol*>(marker);
        // An offset dot is no exception: it would move around its point as the map turns.
        const bool is_dot = simple && simple->style() == Simple_marker_symbol_style::Circle &&
                            marker->xoffset() == 0 && marker->yoffset() == 0;
        return marker->alignment() == Marker_angle_alignment::screen && !is_dot;
    }
    if (dynamic_cast<const Picture_fill_symbol*>(&symbol))
        return true; // the pictures, as on the GPU
    // At a point a CIM symbol is always upright. Otherwise its fill decides, and only then is the
    // cost of expanding it paid.
    return dynamic_cast<const CIM_symbol*>(&symbol) &&
           (type == Geometry::Geometry::GEOMETRY_POINT || has_marker_pattern(symbol));
}

bool counts_from_north(const Symbol& symbol) {
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(&symbol))
        return std::ranges::any_of(composite->get_symbols(), [](const Symbol_ptr& member) {
            return counts_from_north(*member);
        });
    const auto* marker = dynamic_cast<const Marker_symbol*>(&symbol);
    return marker && marker->alignment() == Marker_angle_alignment::map;
}

void push_upright_symbols(Cim_symbol_list& out, const Symbol_ptr& symbol,
                          Geometry::Geometry_type type, double angle, double north,
                          double map_rotation, Symbol::Internal_symbol_use_case use_case) {
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(symbol.get())) {
        // Members are handled one by one, so that each gets north and the turn back only if it
        // needs them itself.
        for (const Symbol_ptr& member : composite->get_symbols())
            push_upright_symbols(out, member, type, angle, north, map_rotation, use_case);
        return;
    }
    if (counts_from_north(*symbol))
        angle += north;
    if (map_rotation == 0 || !stays_upright(*symbol, type))
        return symbol->push_symbols(out, float(angle), use_case);

    const auto text = std::dynamic_pointer_cast<Text_symbol>(symbol);
    // The symbol is shared with its owner, so the offset is changed on a clone. Without an offset
    // there is nothing to change and no need for one.
    const auto drawn = text && (text->xoffset() != 0 || text->yoffset() != 0)
                           ? std::static_pointer_cast<Text_symbol>(text->clone())
                           : nullptr;
    if (drawn) { // it turns about its offset
        Geometry::Transformation_2D turn;
        // The angle passed on below turns the text but not its offset, so the offset is turned
        // here by the same amount. The minus makes it clockwise like the symbol angles: a rotation
        // of 90 takes (10, 0) to (0, -10).
        turn.rotate(-map_rotation * radians_per_degree);
        const Geometry::Point_2D offset = turn.transform({text->xoffset(), text->yoffset()});
        drawn->set_offset(float(offset.x), float(offset.y));
    }
    // The list may already hold parts of other members, whose overrides must stay as they are.
    const std::size_t first = out.size();
    (drawn ? drawn : symbol)->push_symbols(out, float(angle + map_rotation), use_case);
    if (!Geometry::Geometry::is_area(type))
        return;
    using Cim_rasterizer::Overrides;
    for (auto& [part, overrides] : std::span(out).subspan(first)) { // hatches turn with the map
        // Never changed in place: the part gets a clone, or a new set if it had none.
        overrides = overrides ? overrides->clone() : std::make_unique<Overrides>();
        // With an angle of 10 and a map rotation of 30 the parts were pushed at 40, which suits
        // the markers of a pattern. This sets the hatch back to 10.
        overrides->add_override("", Overrides::hatch_rotation_index, angle);
    }
}

bool Canvas_renderer::draw_pass(Raster::Bitmap& bitmap, Canvas_layer& layer,
                                const Canvas_layer::Pass_ptr& pass,
                                const std::function<void()>& show_progress,
                                std::function<void()> prepare) {
    // The width is read after the drawing, because with `prepare` the bitmap is empty until
    // something is to be drawn, and an empty one must not be reported as drawn.
    return Item_draw_queue(bitmap, layer, pass, show_progress, std::move(prepare)).draw_layer() &&
           bitmap.width() > 0;
}

bool Canvas_renderer::draw_image(Raster::Bitmap& bitmap, const Canvas_layer_ptr& layer,
                                 const Display_properties& display) {
    if (!layer || !layer->is_initialized() || !layer->is_drawable_() || !layer->effective_visible())
        return false;
    const auto pass = std::make_shared<Canvas_layer::Render_properties>();
    const Envelope_2D view = display.visible_bounds();
    const bool wraps = display.is_wrap_around() && layer->supports_wrap_around();
    // The whole view is the only piece. A world width of 0 turns off the handling of copies and
    // edges.
    pass->set_envelope_information_({view}, view, display.map_anchor(),
                                    wraps ? display.world_width() : 0);
    pass->spatial_reference = layer->spatial_reference();
    pass->time_extent = display.time_extent();
    pass->width = display.width();
    pass->height = display.height();
    pass->units_per_pixel = display.units_per_pixel() / layer->render_scale_factor();
    pass->scale = display.scale() * layer->render_scale_factor();
    pass->device_anchor = display.flip_y(display.display_anchor().x, display.display_anchor().y);
    pass->begin();
    return draw_pass(bitmap, *layer, pass);
}

} // namespace Vorl_runtimecore::Map_renderer
