#pragma once

#include "core/map_renderer/layers/drawable.h"
#include "core/map_renderer/map/map.h"

#include <chrono>

namespace Vorl_runtimecore::Map_renderer {

// The drawables of a frame in drawing order, each bound to the map for as long as it is listed.
//
// A drawable's last unbind may wait for its tasks, and these for the map: never let a list that is
// not empty die under one of the map's mutexes.
class Drawable_list {
public:
    struct Entry {
        std::shared_ptr<Drawable> drawable;
        Drawable::Render_properties_ptr render_properties;
    };

    Drawable_list() = default;
    Drawable_list(const Drawable_list& other);
    Drawable_list(Drawable_list&& other) noexcept = default;
    Drawable_list& operator=(Drawable_list&& other) noexcept {
        entries_.swap(other.entries_);
        return *this;
    }
    ~Drawable_list();

    void add(std::shared_ptr<Drawable> drawable, const std::shared_ptr<Map>& map);
    void remove(const Drawable* drawable); // if it is listed

    // Lets drawables show their own images that still show former ones, where each that was to take
    // over from these has one by now. Returns the render properties that said so.
    [[nodiscard]] std::vector<Drawable::Render_properties_ptr> end_successions();

    std::span<Entry> entries() { return entries_; }
    std::span<const Entry> entries() const { return entries_; }

private:
    std::vector<Entry> entries_;
};

// The layers, the drawables and the view of a map. The live one is guarded by the map's mutex; a
// snapshot is filled by its pulse and only read after that.
class Map::Layer_manager {
public:
    static std::shared_ptr<Layer_manager> create() { return std::make_shared<Layer_manager>(); }

    // A snapshot, with a view and groups of its own; null without a view.
    std::shared_ptr<Layer_manager> copy() const;

    // The three return the drawables that were listed; see Drawable_list. Indexes must be valid.
    [[nodiscard]] Drawable_list insert_layer(Layer_ptr layer, int index);
    [[nodiscard]] Drawable_list remove_layer(int index);
    [[nodiscard]] Drawable_list clear_drawables();

    // Does nothing for a layer that is no Drawable.
    void add_drawable(const Layer_ptr& layer, const std::shared_ptr<Map>& map);

    // Appends the drawables of all layers; neighbouring canvas layers share one where they can. If
    // the snapshot `shown`, which may be null, has one of the very same layers, that is kept with
    // its image. A new one shows the images of those with which it shares a layer until it has its
    // own. `map` is the owner, null while that is being destroyed.
    void populate_drawables_(const std::shared_ptr<Map>& map, const Layer_manager* shown);

    // The listed drawables without the layers that are not among `staying`.
    Drawable_list drawables_of(const std::set<const Layer*>& staying,
                               const std::shared_ptr<Map>& map) const;

    // These visit a group before its children.
    void for_each_layer(const Layer_visitor& visit, bool recurse) const;

    const std::vector<Layer_ptr>& layers() const { return layers_; }

    // These need a view. The world's width is that of the map.
    void fit_view(const Geometry::Envelope_2D& extent, double world_width);
    void resize_view(int viewport_x, int viewport_y, int width, int height, double world_width);
    // After an extent has been fitted into the view.
    void note_fitted(const Geometry::Envelope_2D& extent);

    std::shared_ptr<Display_properties> display_properties;
    Drawable_list drawables;

private:
    // The view as it was when an extent was last fitted into it.
    struct Fitted_view {
        Geometry::Envelope_2D extent;
        Geometry::Point_2D anchor;
        double scale;
        double rotation;
        std::chrono::steady_clock::time_point time;
    };

    bool grows_into_place_() const;

    std::vector<Layer_ptr> layers_;
    std::optional<Fitted_view> fitted_;
};

// Calls `visit` for `layer` and, if that is a group, for all that it holds.
void for_layer_and_descendants(const Layer_ptr& layer,
                               const std::function<void(const Layer_ptr&)>& visit);

// Whether the layer's data don't say where on Earth they lie.
bool has_local_system(const Layer& layer);

// The one that gives a map its spatial reference: the first, groups aside, that has one or may
// still get one. One with a local system counts only if there is no other. Null for none.
Layer_ptr find_reference_layer(const std::vector<Layer_ptr>& layers);

} // namespace Vorl_runtimecore::Map_renderer
