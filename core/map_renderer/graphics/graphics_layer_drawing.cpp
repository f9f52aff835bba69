/*
 * Carries the layer's graphics from the pulse to the screen and answers hit tests on them.
 * `prepare` runs with the pulse: it follows view, label range and resolution, queues what must be
 * rebuilt, and starts the task or shows a finished batch. `draw` works from a copy of the frame
 * state, visits the buffer's sequences and then answers the queued GPU hit tests. Binding to a map
 * supplies the buffer that both depend on, and unbinding takes it away. Where both mutexes are
 * needed, `mutex_` is taken before `frame_mutex_`.
 */
#include "core/common/exception.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/layers/opacity_pass.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/sequences/sequence_visitors.h"
#include "core/map_renderer/sequences/vector_pipeline.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Null where the shape is as good as its box.
std::shared_ptr<Raster::Bitmap> pick_mask_of(const Raster::Path& shape, int width, int height) {
    // A 2 by 2 box gets no mask, while a 3 by 1 box gets one unless the shape is a rectangle.
    if ((width <= 2 && height <= 2) || shape.is_rectangle())
        return nullptr;
    const auto mask = std::make_shared<Raster::Bitmap>();
    if (!mask->allocate(width, height, Raster::Bitmap::Format::alpha_8))
        throw Common::Internal_error_exception("Unable to allocate mask pixels.",
                                               Common::Library::map_renderer);
    Raster::Canvas canvas(*mask);
    // Moves the shape's upper left corner to the mask's origin. A shape from x = 100 to 110 would
    // otherwise fall outside a mask 10 pixels wide.
    canvas.translate(-shape.bounds().left, -shape.bounds().top);
    canvas.draw_path(shape, {.color = Color_RGBA::white()});
    return mask;
}

} // namespace

Graphics_layer::Frame_state Graphics_layer::frame_state_() const {
    // The copy shares ownership of the buffer, so a caller can go on using it without a lock even
    // if the layer is unbound meanwhile.
    const std::lock_guard lock(frame_mutex_);
    return frame_;
}

bool Graphics_layer::on_bind_to_map_() {
    const auto buffer = Graphic_buffer::create(bound_map()->vector_pipeline(),
                                               HAL::Buffer_type::indices_32, buffer_update_mode_);
    buffer->set_update_interval_ms(40);
    {
        const std::lock_guard lock(mutex_);
        graphic_buffer_ = buffer;
        make_sequence_factories_();
        on_all_looks_changed_();
        // `frame_mutex_` is taken inside `mutex_`. Code that holds `frame_mutex_` must not ask for
        // `mutex_`, or two threads could wait for each other.
        const std::lock_guard frame_lock(frame_mutex_);
        frame_.buffer = buffer;
    }
    on_label_source_change_(Source_change_type::bound);
    set_dirty();
    return true;
}

// A task that is still running gives up its graphic and finds the queue empty, so there is no need
// to wait for it.
void Graphics_layer::on_unbind_from_map_() {
    std::shared_ptr<Graphic_buffer> buffer;
    {
        const std::lock_guard lock(mutex_);
        // The member is null from here on, which sends `gpu_hit_test_` to the CPU. The local
        // pointer keeps the buffer for clearing it and, after the lock is released, for handing it
        // to the map.
        buffer = std::move(graphic_buffer_);
        make_sequence_factories_();
        abandon_build_();
        update_queue_.clear();
        pending_updates_.clear();
        removed_.clear();
        has_removed_ = false;
        removed_in_batch_.clear();
        batch_end_.reset();
        has_pending_updates_ = false;
        if (buffer)
            buffer->clear_buffer();
        for_each_drawn_([](const Graphic_2D_ptr& graphic) { graphic->release_sequences_(); });
        const std::lock_guard frame_lock(frame_mutex_);
        frame_ = {};
    }
    on_label_source_change_(Source_change_type::unbound);
    // No frame would answer the GPU requests any more, since `draw` returns before it reaches them
    // once there is no buffer.
    abandon_hit_tests_();
    if (const auto map = bound_map())
        map->dispose_gpresource(std::move(buffer));
}

void Graphics_layer::on_map_pause_() {
    const std::lock_guard lock(mutex_);
    // `prepare` resets this when it next takes up pending updates.
    is_paused_ = true;
}

bool Graphics_layer::shows_in_(const Display_properties& display) const {
    return effective_visible() && is_in_scale_range(display.scale());
}

bool Graphics_layer::prepare(Render_properties_ptr&, const Display_properties_ptr& display) {
    const std::shared_ptr<Graphic_buffer> buffer = frame_state_().buffer;
    // `processing_` reads this too, so a layer that is hidden or out of its scale range does not
    // report work, even with updates in the queue.
    is_shown_ = buffer && shows_in_(*display);
    if (!is_shown_) {
        if (has_pending_updates_) { // what was taken away must not show once more
            const std::lock_guard lock(mutex_);
            if (is_exchanging_()) {
                close_batch_();
                show_batch_();
            }
        }
        return take_dirty_();
    }

    // The clock is read before the flag, so a change queued after the check is later than the
    // stored time. In the other order, a change queued in between could count as built.
    if (const Clock::time_point now = Clock::now(); !has_pending_updates_)
        built_until_ = now;
    const bool navigating = display->is_animating() || display->is_interacting();
    // True just in the pulse in which the movement ends. It asks for one more frame, because
    // `draw` allows nearest sampling only at rest. The new value must be stored before
    // `follow_resolution_` reads it.
    const bool has_come_to_rest = navigating_.exchange(navigating) && !navigating;
    buffer->on_world_origin_changed(display->world_origin());
    follow_view_(*display);
    follow_label_visibility_(display->scale());
    follow_resolution_(*display);
    replace_placeholder_sequences_();
    leave_outdated_atlases_(*buffer);
    // The exchange claims the task, so that a second one is not started while one runs. If the
    // batch turns out to be built already, the claim is given back below and the batch is shown
    // without a task.
    if (has_pending_updates_ && !is_task_running_.exchange(true)) {
        std::unique_lock lock(mutex_);
        is_paused_ = false;
        close_batch_();
        is_task_running_ = !is_batch_built_();
        if (!is_task_running_)
            show_batch_();
        // `start_sequence_task_` is to be called without `mutex_`.
        lock.unlock();
        if (is_task_running_)
            start_sequence_task_();
    } else if (has_removed_) {
        // Reached with nothing pending, but also while a task is at work, so a long build does not
        // hold up these removals.
        const std::lock_guard lock(mutex_);
        take_away_without_successors_();
    }
    return take_dirty_() || has_come_to_rest || buffer->vbo_update_required() ||
           !gpu_hit_test_requests_.is_empty();
}

bool Graphics_layer::processing_() {
    const std::shared_ptr<Graphic_buffer> buffer = frame_state_().buffer;
    return is_shown_ && buffer && (has_pending_updates_ || buffer->has_pending_updates());
}

void Graphics_layer::follow_label_visibility_(double scale) {
    const bool shown = labels_visible_at_scale(scale);
    // Reading without the lock is enough here, as the pulse alone writes this field. The write
    // below needs the lock for readers on other threads.
    if (shown == labels_shown_)
        return;
    const std::lock_guard lock(mutex_);
    labels_shown_ = shown;
    for_each_drawn_([shown](const Graphic_2D_ptr& graphic) { graphic->set_text_visible(shown); });
    set_dirty();
}

// While the map moves, only what would grow or shrink with it is built for the new resolution.
void Graphics_layer::follow_resolution_(const Display_properties& display) {
    const double resolution = display.units_per_pixel();
    const double world_width = display.is_wrap_around() ? display.world_width() : -1;
    // Gathers changes over several pulses, so that one made during a movement is still known when
    // the map comes to rest.
    resolution_changed_ |= resolution != sequence_resolution_;
    const Spatial_reference_ptr reference = map_reference();
    const bool has_new_edges = reference != sequence_reference_;
    const auto may_be_cut = [&](const Graphic_2D& graphic) {
        // With a pannable extent 360 units wide, a geometry 200 wide is rebuilt in full when the
        // reference changes, and one 100 wide is not. The order of the tests keeps a null
        // reference or an empty geometry from being used.
        return has_new_edges && reference && reference->is_pannable() &&
               !is_null_or_empty(graphic.geometry()) &&
               graphic.geometry()->get_envelope_2D().get_width() >
                   reference->get_pannable_extent().get_width() / 2;
    };

    const bool refreshes_all =
        world_width != world_width_ || has_new_edges || (resolution_changed_ && !navigating_);
    constexpr double visible_growth = 1.05;
    // Works in both directions: with sequences built for 100, a resolution of 104 or 96 is left
    // alone, while 106 or 95 starts a rebuild. Waiting for pending updates keeps a long zoom from
    // queueing the followers again at every step.
    const bool is_outgrown = has_zoom_followers_ && !has_pending_updates_ &&
                             std::max(resolution, sequence_resolution_) >
                                 visible_growth * std::min(resolution, sequence_resolution_);
    if (refreshes_all || is_outgrown) {
        const std::lock_guard lock(mutex_);
        // `exchange` stores the new width and returns the old one, so a changed width asks for
        // complete sequences and an unchanged one for the scale-dependent part.
        const auto type = std::exchange(world_width_, world_width) != world_width
                              ? Sequence_update_type::all
                              : Sequence_update_type::scale_dependent;
        sequence_resolution_ = resolution;
        sequence_reference_ = reference;
        // After a partial refresh the flag must stay set. If a zoom from 100 to 106 rebuilt just
        // the followers, `sequence_resolution_` is already 106 at rest, and only this flag still
        // brings the other graphics up to date.
        resolution_changed_ = !refreshes_all;
        make_sequence_factories_();
        for_each_drawn_([&](const Graphic_2D_ptr& graphic) {
            if (may_be_cut(*graphic))
                create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
            else if (type == Sequence_update_type::all ||
                     (refreshes_all ? graphic->is_scale_dependent() : graphic->follows_zoom()))
                create_or_replace_sequences_for_graphic_async_(graphic, type);
        });
    }
}

void Graphics_layer::draw(const HAL::Device_ptr& device, const Render_properties_ptr&,
                          const Display_properties_ptr& display) {
    const Map_binding_locker binding(shared_from_this());
    // Held just for the copy, so that other threads need not wait for a whole frame. The thread
    // and device noted here let `hit_test_` decide whether it may use the GPU.
    std::unique_lock frame_lock(frame_mutex_);
    frame_.draw_thread = std::this_thread::get_id();
    frame_.device = device;
    const Frame_state frame = frame_;
    frame_lock.unlock();
    if (!binding.locked() || !frame.buffer || !shows_in_(*display))
        return;

    Opacity_pass pass(device, binding.map().get(), *display, effective_opacity());
    if (pass.is_ready()) {
        Vector_pipeline::set_selection_color(selection_color());
        // Twice the reach, turned from points into pixels: a reach of 10 points at 2 pixels per
        // point gives 40.
        const auto visitor = Sequence_draw_visitor::create(
            device, display, float(2 * frame.symbol_reach * pixels_per_point()));
        visitor->allow_nearest_sampling = !navigating_;
        // Read before the visit, so that changes built while it runs are not reported as shown.
        // The time is passed on only if the buffer has nothing left to take in.
        const Clock::time_point built = built_until_;
        frame.buffer->visit_sequences(device, visitor, Graphic_buffer::Allow_throttling::yes);
        if (!frame.buffer->has_pending_updates())
            shown_until_ = built;
        pass.finish();
    }
    // Stands outside the test of the pass, so waiting requests are answered even when the pass is
    // not ready.
    gpu_hit_test_requests_.execute_all(
        [&](Hit_test_requests::Request& request) {
            request->results = gpu_hit_test_(device, display, *request);
        },
        true);
}

bool Graphics_layer::init_graphics_hardware_resources_(const HAL::Device_ptr& device) {
    const std::shared_ptr<Graphic_buffer> buffer = frame_state_().buffer;
    return !buffer || buffer->init_graphics_hardware_resources(device);
}

void Graphics_layer::release_graphics_hardware_resources() {
    std::unique_lock lock(frame_mutex_);
    frame_.device.reset();
    const std::shared_ptr<Graphic_buffer> buffer = frame_.buffer;
    lock.unlock();
    // Done after unlocking, as `frame_mutex_` is meant to be held only for a moment. With the
    // device reset, `hit_test_` falls back to the CPU.
    if (buffer)
        buffer->release_renderer_resources();
}

Hit_testable::Hit_test_requests&
Graphics_layer::queue_for_(const Hit_test_request_details& request) {
    // `gpu_hit_test_` returns at most one graphic, so requests for more go to the other queue.
    return request.maximum_results() == 1 ? gpu_hit_test_requests_ : hit_test_requests_;
}

void Graphics_layer::abandon_hit_tests_() {
    abandon_(hit_test_requests_);
    abandon_(gpu_hit_test_requests_);
}

// On the render thread the GPU answers at once.
std::vector<std::int64_t> Graphics_layer::hit_test_(const Hit_test_request_details& request,
                                                    const Display_properties_ptr& display) {
    const Frame_state frame = frame_state_();
    const bool can_pick =
        request.maximum_results() == 1 && frame.draw_thread == std::this_thread::get_id();
    const HAL::Device_ptr device = can_pick ? frame.device.lock() : nullptr;
    return device ? gpu_hit_test_(device, display, request) : cpu_hit_test_(request, display);
}

std::vector<std::int64_t> Graphics_layer::cpu_hit_test_(const Hit_test_request_details& request,
                                                        const Display_properties_ptr& display) {
    const Raster::Path shape = ht_geometry_to_sk_path_(*request.pick_geometry());
    std::unique_lock lock(mutex_);
    std::vector<Graphic_2D_ptr> topmost_first;
    topmost_first.reserve(graphics_.size());
    // `graphics_` is walked backwards to put the topmost graphic first. The copied pointers keep
    // the graphics alive independently of the container.
    for (auto entry = graphics_.rbegin(); entry != graphics_.rend(); ++entry)
        topmost_first.push_back(entry->second);
    const auto mode = marker_anchor_mode_ == Marker_transformation_anchor::position
                          ? Pick_helper::Dynamic_graphics_mode::turned_offsets
                          : Pick_helper::Dynamic_graphics_mode::screen_offsets;
    return pick_(lock, topmost_first, request, display,
                 [&](double factor) { return Pick_helper(shape, display, factor, true, mode); });
}

std::vector<std::int64_t> Graphics_layer::gpu_hit_test_(const HAL::Device_ptr& device,
                                                        const Display_properties_ptr& display,
                                                        const Hit_test_request_details& request) {
    const Raster::Path shape = ht_geometry_to_sk_path_(*request.pick_geometry());
    if (shape.points().empty())
        return {};
    const Raster::Rect bounds = shape.bounds();
    std::unique_lock lock(mutex_);

    // The GPU knows only what has been built, and its target has a limit of size.
    if (!graphic_buffer_ || has_pending_updates_ ||
        !(bounds.width() <= display->width() && bounds.height() <= display->height())) {
        // `cpu_hit_test_` locks `mutex_` itself, so this thread must let go of it first.
        lock.unlock();
        return cpu_hit_test_(request, display);
    }
    // A single point has a box of size 0 and still needs one pixel to be picked. Fractions are cut
    // off, so 7.9 becomes 7.
    const int width = std::max(int(bounds.width()), 1);
    const int height = std::max(int(bounds.height()), 1);
    const auto visitor = Sequence_pick_visitor::create(device, display);
    visitor->set_pick_parameters(
        {(bounds.left + bounds.right) / 2, (bounds.top + bounds.bottom) / 2}, width, height,
        pick_mask_of(shape, width, height));
    graphic_buffer_->visit_sequences(device, visitor, Graphic_buffer::Allow_throttling::no);

    std::optional<Draw_order> topmost;
    for (const std::int64_t number : visitor->picked_ids) {
        // With a table of {-1, 7, 9}, number 2 gives id 9, while 0 and the out-of-range 5 give -1.
        // `mutex_` has been held since before the visit, so the numbers still fit the table.
        const int id = number < std::ssize(ids_by_pick_number_) ? ids_by_pick_number_[number] : -1;
        // An empty optional compares less than any value, so the first graphic found replaces it
        // and later ones win only with a higher draw order.
        if (const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id))
            topmost = std::max(topmost, std::optional(draw_order_of_(*graphic)));
    }
    set_dirty(); // the visit may have taken in changes that no frame has shown
    if (!topmost)
        return {};
    return {topmost->second};
}

} // namespace Vorl_runtimecore::Map_renderer
