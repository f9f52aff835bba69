/*
 * Keeps a map's ordered layers and its view, and turns the layers into the list of drawables for a
 * frame. A change of the layers empties that list, and populate_drawables_ fills it again from the
 * bottom up, joining runs of canvas layers. Canvas_succession compares the new canvases with those
 * of an earlier snapshot: equal ones are used again, others may show the earlier images until
 * end_successions finds these replaced. A list holds one map binding per entry, taken on adding or
 * copying and given back on removal or destruction.
 */
#include "core/map_renderer/map/layer_manager.h"

#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/canvas/canvas_drawable.h"
#include "core/map_renderer/layers/former_images.h"
#include "core/map_renderer/layers/group_layer.h"
#include "core/map_renderer/view/flat_view.h"

#include <ranges>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Former_images_ptr = std::shared_ptr<const Former_images>;

// Finds or makes the canvases of a new list of drawables, from the bottom up. In the end the new
// ones take over what those `shown` show that have some of their layers.
class Canvas_succession {
public:
    Canvas_succession(const Map::Layer_manager* shown, Drawable_list& list,
                      std::shared_ptr<Map> map)
        : list_(list), map_(std::move(map)) {
        if (!shown)
            return;
        for (const auto& [drawable, properties] : shown->drawables.entries())
            if (auto canvas = std::dynamic_pointer_cast<Canvas_drawable>(drawable))
                shown_.push_back({std::move(canvas), properties});
    }

    void add(Canvas_drawable::Group group) {
        // The layers must be the same in the same order. A shown canvas of A and B is not found
        // for B and A, which get a new one.
        const auto found = std::ranges::find_if(
            shown_, [&](const Canvas& canvas) { return canvas.drawable->layers() == group; });
        if (found != shown_.end()) {
            list_.add(found->drawable, map_);
            list_.entries().back().render_properties = found->properties;
            return;
        }
        const auto canvas = Canvas_drawable::create(std::move(group));
        list_.add(canvas, map_);
        // A canvas that doesn't fit the map takes over nothing. It also leaves the shown ones
        // unmarked, so complete() gathers no images on its account.
        if (!canvas->fits_map())
            return;
        bool is_heir = false;
        // One canvas may follow several. If A, B and C, D were shown, a new canvas of B, C follows
        // both and is listed once as an heir.
        for (Canvas& other : shown_) {
            const auto& layers = other.drawable->layers();
            if (std::ranges::find_first_of(layers, canvas->layers()) != layers.end()) {
                other.is_followed = true;
                canvas->follow_(*other.drawable);
                is_heir = true;
            }
        }
        if (is_heir)
            heirs_.push_back(canvas.get());
    }

    // Must come after the last add(), as it needs all heirs and the marks on the canvases they
    // follow.
    void complete() {
        Former_images::List images;
        std::set<Former_images_ptr> unfinished; // their heirs are heirs of the new ones, too
        for (const Canvas& canvas : shown_) {
            if (!canvas.is_followed)
                continue;
            const auto former = Image_succession::former_of(canvas.properties);
            // A shown canvas that was still showing former images passes on these instead of its
            // own. Where several share a set, it is added once, since only the first insert
            // succeeds.
            if (former && unfinished.insert(former).second)
                std::ranges::transform(former->images(), std::back_inserter(images),
                                       &Image_drawable::Images::share);
            else if (auto own = canvas.drawable->share_images_(); !former && own.has_any())
                images.push_back(std::move(own));
        }
        Former_images_ptr newest;
        if (!images.empty()) {
            newest = std::make_shared<Former_images>(std::move(images), map_);
            for (Canvas_drawable* heir : heirs_)
                heir->set_awaited_(true);
        }

        std::set<Former_images_ptr> met;
        // From the top down, so the flag is true for the topmost entry of each set and false for
        // those below. If the first and third of three entries share a set, the third gets true.
        for (auto& [drawable, properties] : list_.entries() | std::views::reverse) {
            auto former = Image_succession::former_of(properties);
            if (unfinished.contains(former) ||
                std::ranges::find(heirs_, drawable.get()) != heirs_.end())
                former = newest;
            if (former)
                properties = std::make_shared<Image_succession>(former, met.insert(former).second);
        }
    }

private:
    struct Canvas {
        std::shared_ptr<Canvas_drawable> drawable;
        Drawable::Render_properties_ptr properties;
        bool is_followed = false; // by a new one
    };

    Drawable_list& list_;
    const std::shared_ptr<Map> map_;
    std::vector<Canvas> shown_;
    // Not owned: list_ keeps them alive, so nothing may be removed from it before complete().
    std::vector<Canvas_drawable*> heirs_;
};

} // namespace

void for_layer_and_descendants(const Layer_ptr& layer,
                               const std::function<void(const Layer_ptr&)>& visit) {
    visit(layer);
    if (const Group_layer* group = as_group(*layer))
        for (const Layer_ptr& child : group->layers())
            for_layer_and_descendants(child, visit);
}

bool has_local_system(const Layer& layer) {
    const auto reference = layer.spatial_reference();
    return reference &&
           reference->get_coordinate_system_type() == Geometry::Spatial_reference::local;
}

Layer_ptr find_reference_layer(const std::vector<Layer_ptr>& layers) {
    Layer_ptr first;
    Layer_ptr local;
    // The walk can't be stopped, so visits after the first find just return. Of a local layer, one
    // not yet initialised and one with a global reference, in this order, the second is chosen.
    const auto visit = [&](const Layer_ptr& layer) {
        if (first || as_group(*layer))
            return;
        // Graphics, for one, are initialised without any.
        const bool may_get_one = !layer->has_failed() && !layer->is_initialized();
        if (has_local_system(*layer))
            local = local ? local : layer;
        else if (may_get_one || layer->spatial_reference())
            first = layer;
    };
    for (const Layer_ptr& layer : layers)
        for_layer_and_descendants(layer, visit);
    return first ? first : local;
}

// The copy shares the drawables but needs a binding of its own for each, because either list
// unbinds its entries when it is destroyed.
Drawable_list::Drawable_list(const Drawable_list& other) : entries_(other.entries_) {
    for (const Entry& entry : entries_)
        entry.drawable->lock_drawable_to_map_binding_();
}

Drawable_list::~Drawable_list() {
    for (Entry& entry : entries_) {
        entry.render_properties.reset(); // they may hand GPU objects to the drawable's map
        entry.drawable->unbind_drawable_from_map_();
    }
}

void Drawable_list::add(std::shared_ptr<Drawable> drawable, const std::shared_ptr<Map>& map) {
    drawable->bind_drawable_to_map_(map);
    entries_.push_back({std::move(drawable), nullptr});
}

void Drawable_list::remove(const Drawable* drawable) {
    const auto found = std::ranges::find(entries_, drawable,
                                         [](const Entry& entry) { return entry.drawable.get(); });
    if (found == entries_.end())
        return;
    // Keeps the drawable alive while its entry is erased. The render properties go with the entry,
    // thus before the unbinding, as in the destructor.
    const auto removed = std::move(found->drawable);
    entries_.erase(found);
    removed->unbind_drawable_from_map_();
}

// A set of former images stays until none of its heirs is awaited. If X and Y share one and Y
// still lacks its image, both keep their properties; afterwards both lose them in the same call.
std::vector<Drawable::Render_properties_ptr> Drawable_list::end_successions() {
    std::set<Former_images_ptr> needed;
    for (const auto& [drawable, properties] : entries_)
        if (const auto* image = dynamic_cast<const Image_drawable*>(drawable.get());
            image && image->is_awaited_())
            needed.insert(Image_succession::former_of(properties));

    std::vector<Drawable::Render_properties_ptr> ended;
    for (auto& [drawable, properties] : entries_)
        if (const auto former = Image_succession::former_of(properties);
            former && !needed.contains(former))
            ended.push_back(std::move(properties));
    return ended;
}

void Map::Layer_manager::fit_view(const Geometry::Envelope_2D& extent, double world_width) {
    Display_properties& display = *display_properties;
    const double fitted = units_per_pixel_to_fit(extent, display.width(), display.height());
    Geometry::Point_2D center = extent.get_center();
    if (!display.is_wrap_around())
        center.x = x_in_flat_view(center.x, display.maximum_extent(), world_width);
    display.set_view(center, display.display_anchor(), display.scale_from_units_per_pixel(fitted),
                     display.rotation());
    // Comes after set_view, because it records what the display made of the request.
    // grows_into_place_ compares these values exactly, so older ones would look like a moved view.
    note_fitted(extent);
}

void Map::Layer_manager::note_fitted(const Geometry::Envelope_2D& extent) {
    fitted_ = {extent, display_properties->map_anchor(), display_properties->scale(),
               display_properties->rotation(), std::chrono::steady_clock::now()};
}

void Map::Layer_manager::resize_view(int viewport_x, int viewport_y, int width, int height,
                                     double world_width) {
    // Asked before the update, as it goes by the old size: a window that grows from 40 to 600
    // pixels still counts as small here.
    const bool grows = grows_into_place_();
    display_properties->update_window_size(viewport_x, viewport_y, width, height);
    if (grows)
        fit_view(Geometry::Envelope_2D(fitted_->extent), world_width);
}

// A map in a panel that unfolds is first shown with a few pixels. What fits into those is not the
// scale for the whole, so the extent counts until the map has its size or somebody moves it.
bool Map::Layer_manager::grows_into_place_() const {
    constexpr int few_pixels = 100;
    constexpr std::chrono::seconds longest_pause(1); // between two steps of a transition
    const Display_properties& display = *display_properties;
    // Each fit renews the time, so a transition may last longer than the pause. A window of 600 by
    // 400 pixels fitted 0.3 seconds ago is fitted again; after 2 seconds it keeps its scale.
    return fitted_ && fitted_->anchor == display.map_anchor() &&
           fitted_->scale == display.scale() && fitted_->rotation == display.rotation() &&
           (std::min(display.width(), display.height()) < few_pixels ||
            std::chrono::steady_clock::now() - fitted_->time < longest_pause);
}

std::shared_ptr<Map::Layer_manager> Map::Layer_manager::copy() const {
    if (!display_properties)
        return nullptr;
    // This also copies the drawable list and so locks its bindings. The view and the groups are
    // replaced by copies next, while the other top-level layers stay shared with the live map.
    auto snapshot = std::make_shared<Layer_manager>(*this);
    snapshot->display_properties = display_properties->copy();
    for (Layer_ptr& layer : snapshot->layers_)
        if (as_group(*layer))
            layer = dynamic_cast<Group_layer&>(*layer).copy();
    return snapshot;
}

Drawable_list Map::Layer_manager::insert_layer(Layer_ptr layer, int index) {
    // An index equal to the number of layers appends. All drawables go, since a new layer can
    // split or extend a run that shares a canvas.
    layers_.insert(layers_.begin() + index, std::move(layer));
    return clear_drawables();
}

Drawable_list Map::Layer_manager::remove_layer(int index) {
    layers_.erase(layers_.begin() + index);
    return clear_drawables();
}

Drawable_list Map::Layer_manager::clear_drawables() {
    if (display_properties)
        display_properties->mark_changed();
    return std::move(drawables);
}

void Map::Layer_manager::add_drawable(const Layer_ptr& layer, const std::shared_ptr<Map>& map) {
    if (auto drawable = std::dynamic_pointer_cast<Drawable>(layer))
        drawables.add(std::move(drawable), map);
}

void Map::Layer_manager::populate_drawables_(const std::shared_ptr<Map>& map,
                                             const Layer_manager* shown) {
    Canvas_succession canvases(shown, drawables, map);
    Canvas_drawable::Group group;
    const auto close_group = [&] {
        if (!group.empty())
            canvases.add(std::exchange(group, {}));
    };
    // Canvas layers A and B, another drawable D and a canvas layer C become A with B, then D, then
    // C, if A and B can join. D closes the run first to keep the drawing order. A layer of neither
    // kind leaves the run open.
    const auto add = [&](const Layer_ptr& layer) {
        if (auto canvas_layer = std::dynamic_pointer_cast<Canvas_layer>(layer)) {
            if (!group.empty() && !Canvas_drawable::can_join(group, *canvas_layer))
                close_group();
            group.push_back(std::move(canvas_layer));
        } else if (dynamic_cast<const Drawable*>(layer.get())) {
            close_group();
            add_drawable(layer, map);
        }
    };
    for_each_layer(add, true);
    close_group();
    canvases.complete();
}

Drawable_list Map::Layer_manager::drawables_of(const std::set<const Layer*>& staying,
                                               const std::shared_ptr<Map>& map) const {
    Drawable_list list;
    Canvas_succession canvases(this, list, map);
    for (const Drawable_list::Entry& entry : drawables.entries()) {
        if (const auto* canvas = dynamic_cast<const Canvas_drawable*>(entry.drawable.get())) {
            // If B leaves a canvas of A, B and C, a new one of A and C is made. If all stay, the
            // group equals the shown one and that canvas is kept with its image.
            Canvas_drawable::Group group = canvas->layers();
            std::erase_if(group, [&](const Canvas_layer_ptr& layer) {
                return !staying.contains(layer.get());
            });
            if (!group.empty())
                canvases.add(std::move(group));
        } else if (staying.contains(dynamic_cast<const Layer*>(entry.drawable.get()))) {
            list.add(entry.drawable, map);
            list.entries().back().render_properties = entry.render_properties;
        }
    }
    canvases.complete();
    return list;
}

void Map::Layer_manager::for_each_layer(const Layer_visitor& visit, bool recurse) const {
    for (const Layer_ptr& layer : layers_) {
        if (recurse)
            for_layer_and_descendants(layer, visit);
        else
            visit(layer);
    }
}

} // namespace Vorl_runtimecore::Map_renderer
