/*
 * Turns changes of graphics into areas to redraw, and finds the graphics again for passes and hit
 * tests. Each change measures the graphic's footprint, updates the index, and merges the old and
 * the new place into `changed_`. The next pulse, in `request_data_`, takes that region, converts
 * its reach to map units and asks for an update. Passes and hit tests both go through
 * `find_in_order_`, which gives index hits their draw order. `mutex_` guards the graphics;
 * `region_mutex_` guards the gathered region and the fringe, and may be taken inside `mutex_` but
 * not the other way round.
 */
#include "core/map_renderer/graphics/graphics_canvas_layer.h"

#include "core/common/exception.h"
#include "core/geometry/model/multi_path.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/shown_geometry.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

std::shared_ptr<Graphics_canvas_layer>
Graphics_canvas_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback) {
    return std::make_shared<Graphics_canvas_layer>(Private_key{}, std::move(callback));
}

Graphics_canvas_layer::Graphics_canvas_layer(
    Private_key, std::shared_ptr<Spatial_reference_status_callback> callback)
    : Canvas_layer(std::move(callback)), Graphics_container({.has_strict_selection = true,
                                                             .keeps_selection_on_replacing = true,
                                                             .tracks_need_time_awareness = true,
                                                             .tracks_follow_drawing = true}) {
    set_simplified_load_(true);
}

bool Graphics_canvas_layer::on_bind_to_map_() {
    on_label_source_change_(Source_change_type::bound);
    return true;
}

void Graphics_canvas_layer::on_unbind_from_map_() {
    on_label_source_change_(Source_change_type::unbound);
    abandon_hit_tests_();
}

void Graphics_canvas_layer::replace_graphics(const std::map<int, Graphic_ptr>& graphics) {
    if (graphics.empty())
        throw Common::Null_value_exception("Graphics map is empty.", Common::Library::map_renderer);
    // The base class meets a null only when its loop gets there, with earlier entries already
    // replaced. Checking all of them here means that a null changes nothing.
    if (std::ranges::any_of(graphics, [](const auto& entry) { return !entry.second; }))
        throw Common::Null_ptr_exception("Graphic must not be null!",
                                         Common::Library::map_renderer);
    Graphics_container::replace_graphics(graphics);
}

void Graphics_canvas_layer::set_selectable(bool selectable) {
    const std::lock_guard lock(mutex_);
    selectable_ = selectable;
    // Clearing goes through `change_display_`, which does not ask whether the layer is selectable,
    // so it works although the flag is already false.
    if (!selectable)
        clear_selection_();
}

// The selection symbol comes first, then the graphic's own symbol, then the renderer's. Only the
// last brings the renderer's rotation along. The symbol is null if the graphic has none and there
// is no renderer.
Graphics_container::Look Graphics_canvas_layer::look_of_(const Graphic_2D_ptr& graphic) const {
    if (selection_symbol_ && graphic->selected() && selectable_)
        return {selection_symbol_};
    if (graphic->symbol() || !renderer_)
        return {graphic->symbol()};
    return {symbol_for_(graphic), renderer_->evaluate_rotation_expression(graphic)};
}

Graphics_canvas_layer::Footprint
Graphics_canvas_layer::footprint_of_(const Graphic_2D_ptr& graphic) const {
    Footprint footprint;
    if (is_null_or_empty(graphic->geometry()))
        return footprint;
    // The box is measured in the map's reference and wrap width, so every footprint is out of date
    // once either changes. `request_data_` watches for that.
    shown_geometry(graphic->geometry(), map_reference(), get_wrap_width_())
        ->query_loose_envelope(footprint.box);
    if (const Look look = look_of_(graphic); look.symbol) {
        // A symbol that counts its angle from north is turned further by the direction of north at
        // the middle of the box, so its reach depends on where the graphic lies.
        const float north = counts_from_north(*look.symbol)
                                ? turn_to_north(map_reference(), footprint.box.get_center())
                                : 0;
        footprint.reach =
            reach_of_symbol(*look.symbol, graphic->orientation_angle() + look.rotation + north);
    }
    return footprint;
}

void Graphics_canvas_layer::measure_(Drawn& drawn) {
    const Footprint former = std::exchange(drawn.footprint, footprint_of_(drawn.graphic));
    // A change of symbol alone alters only the reach and spares the tree. This relies on the
    // stored box and the indexed one agreeing, which is why a leaving graphic is taken out of both
    // `drawn_` and `index_`.
    if (!drawn.footprint.box.equals(former.box))
        index_.set(drawn.graphic->id(), drawn.footprint.box);
}

void Graphics_canvas_layer::redraw_(const Footprint& footprint) {
    const std::lock_guard lock(region_mutex_);
    // Box and reach are kept apart because the reach is in points, and its size in map units is
    // known only at the pulse.
    changed_.box.merge(footprint.box);
    changed_.reach.merge(footprint.reach);
    // Here the fringe can only grow. It shrinks when all looks are measured anew or when the last
    // graphic leaves.
    fringe_.merge(footprint.reach);
}

void Graphics_canvas_layer::on_graphic_changed_(const Graphic_2D_ptr& graphic, Change) {
    Drawn& drawn = drawn_[graphic->id()];
    drawn.graphic = graphic;
    // The footprint is still the former one here. Marking it before measuring, and the new one
    // after, redraws both the place the graphic left and the one it now takes.
    redraw_(drawn.footprint);
    measure_(drawn);
    redraw_(drawn.footprint);
}

// The container calls this while the graphic still has its id, which the index and `drawn_` need.
// A successor needs nothing here, since it enters through `on_graphic_changed_`.
void Graphics_canvas_layer::on_graphic_leaving_(Graphic_2D& graphic, const Graphic_2D_ptr&) {
    index_.remove(graphic.id());
    if (const auto entry = drawn_.extract(graphic.id()))
        redraw_(entry.mapped().footprint);
    if (drawn_.empty()) {
        const std::lock_guard lock(region_mutex_);
        fringe_ = {0, 0, 0, 0};
    }
}

void Graphics_canvas_layer::on_all_looks_changed_() {
    // Starting from zero lets the fringe shrink if the new symbols are smaller. It is gathered in
    // a local so that `region_mutex_` is held only for the assignment.
    Geometry::Envelope_2D fringe{0, 0, 0, 0};
    for (auto& [id, drawn] : drawn_) {
        measure_(drawn);
        fringe.merge(drawn.footprint.reach);
    }
    set_dirty();
    const std::lock_guard lock(region_mutex_);
    fringe_ = fringe;
}

Geometry::Envelope_2D Graphics_canvas_layer::get_fringe() const {
    const std::lock_guard lock(region_mutex_);
    return fringe_;
}

// An image may arrive within a pass. A symbol that had no size takes the image's, so the next
// pulse measures the graphics anew.
void Graphics_canvas_layer::bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                                           const std::shared_ptr<HAL::Image_ARGB_32>& image) {
    symbol_image->set_image(image, false);
    // Raised after the image is set, so that the pulse which sees the flag also measures with the
    // image.
    has_new_images_ = true;
}

void Graphics_canvas_layer::request_data_(const Display_properties_ptr& display) {
    const auto world = [this] { return std::pair(get_wrap_width_(), map_reference()); };
    const auto former_world = world();
    follow_view_(*display);
    // The flag is cleared before the measuring, so an image that arrives meanwhile raises it again
    // for the next pulse.
    if (has_new_images_.exchange(false) || world() != former_world) {
        const std::lock_guard lock(mutex_);
        on_all_looks_changed_();
    }
    std::unique_lock lock(region_mutex_);
    // Taking the region and emptying it in one step under the lock leaves changes that come later
    // to the next pulse.
    auto [area, reach] = std::exchange(changed_, {});
    lock.unlock();
    if (area.is_empty())
        return;
    reach.scale(get_fringe_scale_());
    // The selection's width goes from points to pixels, gets 2 pixels of slack, and then becomes
    // map units. A size of 3 at 2 pixels per point and 10 units per pixel gives (6 + 2) * 10 = 80.
    const double glow = (selection_size() * pixels_per_point() + 2) * display->units_per_pixel();
    // The reach starts as zero on all sides and merging only widens it, so its minima are at most
    // 0 and its maxima at least 0. An area from 100 to 200 with a reach from -5 to 8 becomes 95 to
    // 208.
    area = {area.xmin + reach.xmin, area.ymin + reach.ymin, area.xmax + reach.xmax,
            area.ymax + reach.ymax};
    if (std::isfinite(area.get_width() + area.get_height()))
        update(area.get_inflated(glow, glow));
    else
        set_dirty();
}

// The pointers lead into `drawn_`, so they hold only while the caller keeps `mutex_`. Each id from
// the index must be in `drawn_`, or `at` throws.
std::vector<const Graphic_2D_ptr*>
Graphics_canvas_layer::find_in_order_(std::span<const Geometry::Envelope_2D> areas,
                                      double world_width) const {
    std::vector<std::pair<Draw_order, const Graphic_2D_ptr*>> found;
    for (const int id : index_.find(areas, world_width)) {
        const Graphic_2D_ptr& graphic = drawn_.at(id).graphic;
        found.emplace_back(draw_order_of_(*graphic), &graphic);
    }
    // The index returns ids in rising order, so graphics that share a draw index are often in
    // order already and need no sort.
    if (!std::ranges::is_sorted(found))
        std::ranges::sort(found);
    std::vector<const Graphic_2D_ptr*> graphics;
    graphics.reserve(found.size());
    for (const auto& [order, graphic] : found)
        graphics.push_back(graphic);
    return graphics;
}

void Graphics_canvas_layer::load_items_for_display_(
    Item::Queue& queue, const Pass_ptr& pass, const std::vector<Geometry::Envelope_2D>& envelopes) {
    struct Listed {
        Geometry_ptr geometry;
        Look look;
        bool glows;
    };
    std::vector<Listed> listed;
    const auto reference = map_reference();
    {
        const std::lock_guard lock(mutex_);
        for (const Graphic_2D_ptr* found : find_in_order_(envelopes, pass->world_width)) {
            const Graphic_2D& graphic = **found;
            // Hidden graphics stay in the index, so they have to be passed over here.
            if (!graphic.is_drawn())
                continue;
            Look look = look_of_(*found);
            look.rotation += graphic.orientation_angle();
            // A selected graphic shows either the selection symbol, through its look, or the glow,
            // but not both.
            listed.push_back({shown_geometry(graphic.geometry(), reference, pass->world_width),
                              std::move(look),
                              graphic.selected() && selectable_ && !selection_symbol_});
        }
    }
    for (Listed& entry : listed) {
        if (pass->canceled())
            return;
        const std::shared_ptr<Item> item = queue.get_next_available_item();
        item->geometry = std::move(entry.geometry);
        // Copied rather than moved, because `picture` below points at this symbol and is read
        // again after the item is posted.
        item->symbol = entry.look.symbol;
        item->rotation = entry.look.rotation;
        item->selected = entry.glows;

        // Drawing sets a picture that is at hand, and with it perhaps the symbol's size.
        const auto* picture = dynamic_cast<const Symbol_image*>(entry.look.symbol.get());
        const bool lacked_image = picture && picture->image_download_required();
        queue.post_item(item);
        if (lacked_image && !picture->image_download_required())
            has_new_images_ = true;
    }
}

std::vector<std::int64_t> Graphics_canvas_layer::hit_test_(const Hit_test_request_details& request,
                                                           const Display_properties_ptr& display) {
    if (!is_initialized())
        throw Common::Internal_error_exception("Layer has not been initialized!",
                                               Common::Library::map_renderer);
    const Raster::Path shape = ht_geometry_to_sk_path_(*request.pick_geometry());
    const double ratio = reference_scale_factor(display->scale());
    // The factor that `pick_` passes for a graphic is not used here; each helper tests at the
    // ratio of the reference scale.
    const auto make_helper = [&](double) {
        return Pick_helper(shape, display, ratio, antialias(),
                           Pick_helper::Dynamic_graphics_mode::canvas);
    };
    // The index knows only the boxes of geometries, so the search must be widened by the farthest
    // that any symbol reaches, with one point to spare. This takes `region_mutex_` and lets it go
    // before `mutex_` is locked.
    Geometry::Envelope_2D reach = get_fringe().get_inflated(1, 1);
    if (display->rotation() != 0 || !has_north_up(map_reference()))
        reach = reach_when_turned(reach);
    reach.scale(pixels_per_point() * display->units_per_pixel() * ratio);
    const Geometry::Envelope_2D area[] = {places_reaching(make_helper(1).pick_envelope(), reach)};

    std::unique_lock lock(mutex_);
    // These are owning copies, because `pick_` frees the lock at times and a graphic may then
    // leave the layer.
    std::vector<Graphic_2D_ptr> topmost_first;
    for (const Graphic_2D_ptr* graphic :
         find_in_order_(area, display->is_wrap_around() ? display->world_width() : 0))
        topmost_first.push_back(*graphic);
    std::ranges::reverse(topmost_first);
    return pick_(lock, topmost_first, request, display, make_helper);
}

} // namespace Vorl_runtimecore::Map_renderer
