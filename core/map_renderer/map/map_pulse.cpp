#include "core/common/exception.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/hal/magnifier.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/canvas/canvas_drawable.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/map_renderer/layers/former_images.h"
#include "core/map_renderer/layers/group_layer.h"
#include "core/map_renderer/layers/hit_testable.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/map_renderer/map/map_screen_overlay.h"
#include "core/map_renderer/map/simple_grid.h"
#include "core/map_renderer/tiles/service_image_layer.h"
#include "core/map_renderer/tiles/service_tile_layer.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

struct Preparation {
    bool needs_frame = false;
    bool unfinished = false; // the position's marker, too, which may move all day long
    bool working = false;
    bool busy = false; // with what was asked for by the time that counts
    bool drawing = false;
    bool draws_features = false; // of canvas layers
    bool lacks_features = false; // these have no picture that would do
    bool lacks_picture = false;  // any layer
    bool has_arrivals = false;
};

bool awaits_server(const Drawable& drawable) {
    return dynamic_cast<const Service_tile_layer*>(&drawable) ||
           dynamic_cast<const Service_image_layer*>(&drawable);
}

Preparation prepare_drawables(Drawable_list& drawables,
                              const Spatial_reference_ptr& spatial_reference,
                              const Display_properties_ptr& display, const Drawable* position_layer,
                              std::optional<Drawable::Clock::time_point> asked) {
    Preparation result;
    for (auto& [drawable, render_properties] : drawables.entries()) {
        if (!drawable->check_spatial_reference(spatial_reference))
            continue;
        const Drawable_locker lock(*drawable);
        const bool awaits_image = Image_succession::former_of(render_properties) != nullptr;
        result.needs_frame |= drawable->prepare(render_properties, display);
        const bool lacks_picture = drawable->lacks_picture(render_properties, *display);
        result.lacks_picture |= lacks_picture;
        result.has_arrivals |= drawable->has_arrivals();
        if (auto* const canvas = dynamic_cast<Canvas_drawable*>(drawable.get())) {
            result.draws_features |= canvas->is_drawing();
            result.lacks_features |= lacks_picture;
        }
        if (!drawable->processing_() && !awaits_image)
            continue;
        result.unfinished = true;
        if (drawable.get() == position_layer)
            continue;
        result.working = true;
        if (awaits_image || !asked || drawable->is_behind_(*asked)) {
            result.busy = true;
            result.drawing |= !awaits_server(*drawable);
        }
    }
    return result;
}

// For a frame of a view that has not changed: a drawable that saw no reason to prepare one has to
// after all.
void prepare_steady_view(Map::Layer_manager& snapshot,
                         const Spatial_reference_ptr& spatial_reference) {
    // A copy, since tasks may be reading the first by now.
    snapshot.display_properties = snapshot.display_properties->copy();
    snapshot.display_properties->mark_steady_view();
    for (auto& [drawable, render_properties] : snapshot.drawables.entries()) {
        if (render_properties || !drawable->render_properties_required() ||
            !drawable->check_spatial_reference(spatial_reference))
            continue;
        const Drawable_locker lock(*drawable);
        drawable->prepare(render_properties, snapshot.display_properties);
    }
}

// How much coarser than the screen's pixels those are that the layer is drawn with.
double enlargement_of(const Layer& layer) {
    const float own = layer.render_pixels_per_inch();
    return own > 0 ? std::max(double(pixels_per_inch() / own), 1.0) : 1;
}

// What a view that took its place from a layer keeps to. Rows may be added anywhere, whereas tiles
// cover a fixed area. Empty for no limit.
Geometry::Envelope_2D room_around(const Layer& layer, Geometry::Envelope_2D data) {
    const auto& reference = *layer.spatial_reference();
    if (layer.finest_resolution())
        return data;
    if (reference.get_coordinate_system_type() == Geometry::Spatial_reference::local)
        return {};
    data.merge(reference.get_full_world_extent());
    return data;
}

// What a layer asks to show first, for a map that begins with it. Across the edge of the world this
// needs copies of the world, and a centre within it; without copies it is empty.
Geometry::Envelope_2D first_view_across_edge(Geometry::Envelope_2D box, const Layer& layer,
                                             bool world_repeats) {
    const auto& reference = *layer.spatial_reference();
    if (!has_area(box) || !reference.is_pannable())
        return box;
    const Geometry::Envelope_2D world = reference.get_pannable_extent();
    const double rounding = 1e-9 * world.get_width();
    // All of the world with a margin reaches out, too.
    const bool is_narrow = box.get_width() <= world.get_width() / 2;
    const bool reaches_west = is_narrow && box.xmin < world.xmin - rounding;
    const bool reaches_east = box.xmin > world.xmin && box.xmax > world.xmax + rounding;
    if (!reaches_west && !reaches_east)
        return box;
    if (box.get_center().x < world.xmin)
        box.move(world.get_width(), 0);
    else if (box.get_center().x > world.xmax)
        box.move(-world.get_width(), 0);
    return world_repeats ? box : Geometry::Envelope_2D{};
}

// Whether a first view is that of all rows, which lie nearer to each other across the edge of the
// world than within it.
bool holds_all_across_edge(const Geometry::Envelope_2D& view, const Geometry::Envelope_2D& data,
                           const Layer& layer) {
    const auto& reference = *layer.spatial_reference();
    return has_area(view) && !layer.finest_resolution() && reference.is_pannable() &&
           view.ymin == data.ymin && view.ymax == data.ymax &&
           view.get_width() < data.get_width() && !reference.get_pannable_extent().contains(view);
}

// What to show first of a layer that has no data yet, or all of it in one place or line.
Geometry::Envelope_2D first_view_of(Geometry::Envelope_2D data,
                                    const Geometry::Spatial_reference& reference) {
    if (reference.get_coordinate_system_type() == Geometry::Spatial_reference::local)
        return data.is_empty() ? Geometry::Envelope_2D{0, 0, 1000, 1000}
                               : data.get_inflated(500, 500);
    const Geometry::Envelope_2D world = reference.get_full_world_extent();
    const double margin = world.get_width() / 80'000; // some 500 m
    return data.is_empty() ? world : data.get_inflated(margin, margin);
}

} // namespace

bool Map::pulse() {
    if (m_p_pulse_thread)
        throw Common::Internal_error_exception("Map::pulse: m_p_pulse_thread == nullptr",
                                               Common::Library::map_renderer);
    const auto self = shared_from_this(); // a callback may drop the caller's reference
    return on_pulse_();
}

bool Map::on_pulse_() {
    complete_deferred_unbinds_();
    if (paused_) {
        const std::lock_guard lock(disposer_mutex_);
        return !release_list_.empty();
    }
    animator_->pulse();
    pulse_location_display_();
    pulse_label_layer_();
    if (!find_spatial_reference_())
        return false;

    const Pulse_state state = begin_pulse_();
    if (!state.snapshot)
        return false;
    try {
        return prepare_frame_(state);
    } catch (...) { // the next pulse must still know of the change
        const std::lock_guard lock(mutex_);
        redraw_requested_ |= state.redraw;
        display_()->restore_change_marks(*state.snapshot->display_properties);
        throw;
    }
}

bool Map::prepare_frame_(const Pulse_state& state) {
    Layer_manager& snapshot = *state.snapshot;
    const Display_properties_ptr display = snapshot.display_properties;

    const auto prepare_hit_tests = [&](const Layer_ptr& layer) {
        if (auto* testable = dynamic_cast<Hit_testable*>(layer.get()))
            testable->prepare_hit_tests(display);
    };
    snapshot.for_each_layer(prepare_hit_tests, true);
    for (const auto& layer : state.own_layers) {
        snapshot.add_drawable(layer, weak_from_this().lock());
        prepare_hit_tests(layer);
    }

    std::unique_lock lock(mutex_);
    const std::shared_ptr<Layer_2D> position_layer = GPS_layer_;
    const std::shared_ptr<Layer_2D> label_layer = label_layer_;
    lock.unlock();
    const Preparation prepared =
        prepare_drawables(snapshot.drawables, state.spatial_reference, display,
                          dynamic_cast<const Drawable*>(position_layer.get()), asked_(*display));
    const bool grid_fades = background_grid_->prepare(*display) || background_grid_->is_animating();
    const bool names_return = names_wait_ && !prepared.draws_features;
    const bool redraw = state.redraw || prepared.needs_frame || grid_fades || names_return ||
                        magnifier_->is_dirty() ||
                        std::ranges::any_of(screen_overlays_(), &Map_screen_overlay::dirty);
    working_ = prepared.working;
    busy_ = prepared.busy || display->is_changed();
    const bool drawing = prepared.drawing || display->is_changed();
    if (drawing_.exchange(drawing) && !drawing)
        drawn_.restart();
    track_drawing_(prepared.unfinished || redraw);
    give_back_memory_at_rest();
    if (!redraw)
        return false;
    if (keeps_last_frame_(*display, prepared.lacks_picture)) {
        names_wait_ = false;
        lock.lock();
        redraw_requested_ = true;
        lock.unlock();
        const bool has_layer_left = asked_generation_ != state.snapshot_generation;
        // For late features the arrivals can wait: the names would fade from the frame meanwhile.
        const bool is_drawn_again =
            has_layer_left || (prepared.has_arrivals && !prepared.lacks_features);
        if (is_drawn_again)
            ask_for_frame_(state.snapshot_generation);
        return is_drawn_again;
    }
    names_wait_ = prepared.draws_features && (names_wait_ || (lacking_ && prepared.lacks_features));
    if (names_wait_)
        snapshot.drawables.remove(dynamic_cast<const Drawable*>(label_layer.get()));
    if (!display->is_changed())
        prepare_steady_view(snapshot, state.spatial_reference);
    return hand_over_(state);
}

// In a view much nearer than the old pictures were made for, these would show their symbols many
// times as large; in one farther away they would shrink to a stamp in an empty window, as tiles do.
// So the last frame stays until there are new ones. If features are very late, the names wait for
// them instead.
bool Map::keeps_last_frame_(const Display_properties& display, bool lacks_picture) {
    constexpr double longest = 2; // seconds

    std::unique_lock lock(draw_mutex_);
    const Display_properties_ptr last = snapshot_ ? snapshot_->display_properties : nullptr;
    lock.unlock();
    const bool has_frame =
        last && last->width() == display.width() && last->height() == display.height();
    if (!has_frame || !lacks_picture) {
        lacking_.reset();
        return false;
    }
    if (!lacking_)
        lacking_.emplace();
    return lacking_->elapsed() < longest;
}

// What changes with each frame would leave the map undrawn for ever. So after a while the map
// counts as drawn for a moment, once it shows all that it was to show when it began. Empty before
// that.
std::optional<Drawable::Clock::time_point> Map::asked_(const Display_properties& display) {
    constexpr std::chrono::milliseconds patience(500);
    constexpr double moment = 0.2; // seconds

    const auto now = Drawable::Clock::now();
    if (!working_ || display.is_changed() || (!drawing_ && drawn_.elapsed() > moment))
        work_began_ = now;
    return now - work_began_ > patience ? std::optional(work_began_) : std::nullopt;
}

// Takes a layer's if the map has none, and has the groups check theirs.
bool Map::find_spatial_reference_() {
    std::unique_lock lock(mutex_);
    if (!spatial_reference_) {
        const Layer_ptr layer = find_reference_layer(layer_manager_->layers());
        auto of_layer = layer ? layer->spatial_reference() : nullptr;
        if (!of_layer)
            return false;
        adopt_view_of_(*layer);
        set_spatial_reference_(std::move(of_layer));
        make_room_for_(requested_.initial_extent);
        make_room_for_({requested_.map_anchor.x, requested_.map_anchor.y, requested_.map_anchor.x,
                        requested_.map_anchor.y});
        if (!initialize_layer_manager_(lock))
            return false;
    } else if (display_()) {
        lock.unlock();
    } else {
        return false;
    }

    for (const Layer_ptr& layer : layers())
        if (as_group(*layer))
            layer->verify_spatial_reference(spatial_reference());
    return true;
}

// Fills in what the application has not asked for.
void Map::adopt_view_of_(const Layer& layer) {
    const auto full_extent = layer.full_extent();
    const Geometry::Envelope_2D initial_extent = first_view_across_edge(
        layer.initial_extent(), layer, wrap_around_ != Wrap_around_state::off);
    if (requested_.maximum_extent.is_empty() && full_extent) {
        requested_.maximum_extent = holds_all_across_edge(initial_extent, *full_extent, layer)
                                        ? initial_extent
                                        : *full_extent;
        requested_.room = room_around(layer, *full_extent);
    }
    if (!has_area(requested_.initial_extent)) {
        if (has_area(initial_extent))
            requested_.initial_extent = initial_extent;
        else if (full_extent)
            requested_.initial_extent = *full_extent;
    }
    if (!has_area(requested_.initial_extent))
        requested_.initial_extent =
            first_view_of(layer.Layer::full_extent().value_or(Geometry::Envelope_2D()),
                          *layer.spatial_reference());
    if (std::isnan(requested_.maximum_scale) && layer.maximum_scale() > 0)
        requested_.maximum_scale = layer.maximum_scale();
    if (std::isnan(requested_.minimum_scale) && layer.minimum_scale() > 0)
        requested_.minimum_scale = layer.minimum_scale();
    if (const auto finest = layer.finest_resolution();
        finest && std::isnan(requested_.minimum_units_per_pixel) && requested_.maximum_scale != 0)
        requested_.minimum_units_per_pixel = *finest / 2 / enlargement_of(layer);
}

void Map::settle_wrap_around_() {
    // A layer that shows nothing has no say. One that has failed may yet load.
    const auto shows = [](const Layer_ptr& layer) {
        return !layer->has_failed() && layer->effective_visible();
    };
    const auto is_flat = [&](const Layer_ptr& layer) {
        return shows(layer) && layer->is_initialized() &&
               !dynamic_cast<const Layer_2D&>(*layer).supports_wrap_around();
    };
    const auto is_awaited = [&](const Layer_ptr& layer) {
        return shows(layer) && !layer->is_initialized();
    };
    const auto& all = layer_manager_->layers();
    if (wrap_around_ != Wrap_around_state::off) {
        if (!(world_width_ > 0) || std::ranges::any_of(all, is_flat))
            wrap_around_ = Wrap_around_state::unavailable;
        else if (std::ranges::none_of(all, is_awaited))
            wrap_around_ = Wrap_around_state::active;
        else if (wrap_around_ == Wrap_around_state::unavailable)
            wrap_around_ = Wrap_around_state::requested;
    }

    Display_properties& display = *display_();
    const bool wraps = wrap_around_ == Wrap_around_state::active;
    if (display.is_wrap_around() && !wraps) {
        // Show the same place, not the edge of the world nearest to another copy of it.
        const Geometry::Point_2D anchor = display.map_anchor();
        display.set_map_anchor({normalize_x(anchor.x, world_width_), anchor.y});
    }
    display.set_world_width(world_width_);
    display.set_is_wrap_around(wraps);
}

Map::Pulse_state Map::begin_pulse_() {
    const auto self = weak_from_this().lock();
    Pulse_state state;
    Drawable_list incomplete;
    std::vector<Drawable::Render_properties_ptr> ended; // like all above, dies without the lock
    const std::lock_guard lock(mutex_);
    if (paused_)
        return state;

    Display_properties& display = *display_();
    settle_wrap_around_();
    display.compute_world_origin();
    display.compute_pattern_origin();
    if (layer_manager_->drawables.entries().empty()) {
        try {
            const std::lock_guard draw_lock(draw_mutex_);
            layer_manager_->populate_drawables_(self, snapshot_.get());
        } catch (...) {
            incomplete = layer_manager_->clear_drawables();
            throw;
        }
    }
    ended = layer_manager_->drawables.end_successions();
    state.snapshot = layer_manager_->copy();
    state.snapshot_generation = snapshot_generation_;
    state.spatial_reference = spatial_reference_;
    state.own_layers = own_layers_();
    state.redraw = std::exchange(redraw_requested_, false) || display.is_changed() ||
                   display.is_time_changed() || !ended.empty();
    display.clear_change_marks();
    return state;
}

void Map::track_drawing_(bool busy) {
    if (!tracking_callback_ || std::exchange(drawing_tracked_, busy) == busy)
        return;
    if (busy)
        tracking_callback_->drawing_started();
    else
        tracking_callback_->drawing_finished();
}

bool Map::hand_over_(const Pulse_state& state) {
    {
        std::shared_ptr<Layer_manager> former; // dies without the lock
        const std::lock_guard lock(draw_mutex_);
        if (state.snapshot_generation != snapshot_generation_)
            return false; // it holds a layer that has left since; the next pulse redraws
        former = std::exchange(snapshot_, state.snapshot);
    }
    ask_for_frame_(state.snapshot_generation);
    return true;
}

void Map::ask_for_frame_(unsigned generation) {
    asked_generation_ = generation;
    if (draw_request_callback_)
        draw_request_callback_->draw_request_callback();
}

void Map::set_animating(bool animating) {
    const std::lock_guard lock(mutex_);
    if (auto* display = display_())
        display->set_animating(animating);
}

bool Map::animating() const {
    const std::lock_guard lock(mutex_);
    return display_() && display_()->is_animating();
}

void Map::set_interacting(bool interacting) {
    const std::lock_guard lock(mutex_);
    if (auto* display = display_())
        display->set_interacting(interacting);
}

bool Map::interacting() const {
    const std::lock_guard lock(mutex_);
    return display_() && display_()->is_interacting();
}

} // namespace Vorl_runtimecore::Map_renderer
