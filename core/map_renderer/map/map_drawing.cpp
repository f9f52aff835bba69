/*
 * Draws the map's frames from the last snapshot and gives up its GPU objects when it is paused,
 * finalized or moved to another device. A frame first releases what waits, answers a pending
 * finalize, then copies the shared state under `draw_mutex_` and draws from the copies without
 * that mutex. `finalize_mutex_` is held throughout, so pausing and drawing exclude each other.
 * Discarded resources gather in `release_list_`, which is emptied as far as possible at the start
 * of a frame and at the end of a pause with release. The finalize state and its count link the
 * thread that waits with the one that draws.
 */
#include "core/common/report.h"
#include "core/hal/capabilities.h"
#include "core/hal/device.h"
#include "core/hal/magnifier.h"
#include "core/hal/offscreen_buffer.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/map_renderer/map/map_screen_overlay.h"
#include "core/map_renderer/map/pulse_thread.h"
#include "core/map_renderer/map/simple_grid.h"
#include "core/map_renderer/sequences/vector_pipeline.h"

#include <sstream>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Leaves the context fit for its other users, also when a drawable throws.
class Frame_scope {
public:
    Frame_scope(const HAL::Device_ptr& device, const Display_properties& display)
        : device_(*device) {
        HAL::set_rendering_hints(device);
        device_.set_cull_mode(HAL::Cull_mode::none);
        device_.set_enable_blending(true);
        device_.set_straight_alpha_blend_function();
        device_.set_viewport(display.viewport_x(), display.viewport_y(), display.width(),
                             display.height());
    }
    Frame_scope(const Frame_scope&) = delete;
    Frame_scope& operator=(const Frame_scope&) = delete;
    ~Frame_scope() { device_.unbind_objects(); }

private:
    HAL::Device& device_;
};

using Drawable_entries = std::span<const Drawable_list::Entry>;

// The topmost that hides all below it.
std::optional<std::size_t> find_hiding(Drawable_entries entries,
                                       const Spatial_reference_ptr& spatial_reference,
                                       const Display_properties& display) {
    // Counts down without an unsigned index passing below zero: three entries give 2, 1, 0, and an
    // empty list ends at once.
    for (std::size_t index = entries.size(); index-- > 0;) {
        const auto& [drawable, render_properties] = entries[index];
        // The test that `draw_drawables` makes too: one that will not be drawn must not hide
        // others.
        if (drawable->check_spatial_reference(spatial_reference) &&
            drawable->hides_view(render_properties, display))
            return index;
    }
    return std::nullopt;
}

// The same view, moved by up to half a pixel so that the map's origin lies on the corner of one.
// Pictures begin whole numbers of pixels from there, and names keep their places among them.
Display_properties_ptr on_whole_pixels(const Display_properties_ptr& display) {
    constexpr double bias = 0.01; // else the halves, which are common, would go either way
    // At other angles the rows of a picture do not run along those of the screen, so no shift
    // could align them.
    if (std::fmod(display->rotation(), 90) != 0)
        return display;
    const Geometry::Point_2D origin = display->map_to_display(Geometry::Point_2D{0, 0});
    // With the bias the turning point is .49: an origin at 10.3 goes to 10, a shift of -0.3, while
    // 10.495 and 10.5 both go to 11.
    const Geometry::Point_2D shift{std::floor(origin.x + 0.5 + bias) - origin.x,
                                   std::floor(origin.y + 0.5 + bias) - origin.y};
    if (shift.norm(0) < 1e-6)
        return display;
    // A copy, since the view belongs to a snapshot that later frames may draw again. Only the
    // display anchor moves; map anchor, scale and rotation stay.
    const auto moved = display->copy();
    moved->update_transform(display->map_anchor(), display->display_anchor() + shift,
                            display->scale(), display->rotation(), false);
    return moved;
}

void draw_drawables(const HAL::Device_ptr& device, Drawable_entries entries,
                    const Spatial_reference_ptr& spatial_reference,
                    const Display_properties_ptr& display) {
    for (const auto& [drawable, render_properties] : entries) {
        if (!drawable->check_spatial_reference(spatial_reference))
            continue;
        // Has a name so that it lasts until `draw` returns; a temporary would end before the call.
        const Drawable_locker binding(*drawable);
        drawable->draw(device, render_properties, display);
    }
}

} // namespace

void Map::draw(const HAL::Device_ptr& device) {
    draw_(device, std::nullopt);
}

bool Map::draw_within(const HAL::Device_ptr& device, const Viewport& viewport) {
    return draw_(device, viewport);
}

bool Map::draw_(const HAL::Device_ptr& device, const std::optional<Viewport>& part) {
    std::shared_ptr<const Layer_manager> snapshot; // dies without the locks
    // Declared after `snapshot` and so released before it: if this frame holds the last reference,
    // the snapshot is destroyed with the mutex free.
    const std::lock_guard frame_lock(finalize_mutex_);
    // Comes before the release, because what waits in the list belongs to the context of
    // `drawing_device_`.
    if (drawing_device_ && drawing_device_ != device)
        return false;
    // Done even while paused, when a frame may have been asked for just to empty the list.
    release_resources_();
    // The finalize is answered first, as a map that is paused already would otherwise leave its
    // caller waiting.
    if (answer_finalize_(device) || paused_)
        return false;
    if (first_draw_ && Common::get_graphics_API() == Common::Graphics_API::opengl) {
        HAL::load_GL_functions();
        HAL::verify_open_gl_support();
    }
    first_draw_ = false;

    // The three are read together so that they match. The lock then goes, and a new snapshot can
    // be handed over while this one is drawn.
    std::unique_lock lock(draw_mutex_);
    snapshot = snapshot_;
    const Spatial_reference_ptr spatial_reference = spatial_reference_;
    const Background background = background_;
    lock.unlock();
    if (!snapshot)
        return false;

    Display_properties_ptr display = snapshot->display_properties;
    if (part) {
        // The part is only moved, never scaled, so the sizes must agree. Opaque pixels need a
        // background that is drawn with alpha 255; 254 is refused.
        if (part->width != display->width() || part->height != display->height() ||
            !background.is_drawn || background.color.alpha < 255 || magnifier_->is_visible())
            return false;
        const auto moved = display->copy();
        moved->move_viewport(part->x, part->y);
        display = moved;
    }

    // A map that glides or is being zoomed must not tremble.
    const double resolution = display->units_per_pixel();
    // Stands outside the condition below so that the resolution is recorded for animated frames
    // too. While the user drags, 2.0 after 2.0 is no zoom and the view is aligned; 1.9 after 2.0
    // is one. The first frame compares with 0 and counts as zooming.
    const bool is_zooming = std::exchange(drawn_resolution_, resolution) != resolution;
    if (!display->is_animating() && !(display->is_interacting() && is_zooming))
        display = on_whole_pixels(display);

    // Needs the final view, because it sets the viewport from it.
    const Frame_scope frame(device, *display);
    pipeline_->prepare(device);
    const Drawable_entries entries = snapshot->drawables.entries();
    const auto hiding = find_hiding(entries, spatial_reference, *display);
    if (hiding) { // the hidden ones still have to take in what has arrived for them
        device->set_enable_scissor_test(true);
        // An empty rectangle lets no pixel through, so the draw calls run without effect on the
        // target. If entry 3 of 5 hides the rest, 0 to 2 are drawn here, and 3 and 4 after the
        // test is switched off.
        device->set_scissor_rect(0, 0, 0, 0);
        background_grid_->draw(device, *display);
        draw_drawables(device, entries.first(*hiding), spatial_reference, display);
    } else if (const auto color = background.color; background.is_drawn) {
        // A clear ignores the viewport and obeys only the scissor rectangle; without it, a part
        // would wipe its neighbours.
        device->set_enable_scissor_test(part.has_value());
        if (part)
            device->set_scissor_rect(part->x, part->y, part->width, part->height);
        device->clear(HAL::clear_color, color.red / 255.0f, color.green / 255.0f,
                      color.blue / 255.0f, color.alpha / 255.0f, 0, 0);
    }
    device->set_enable_scissor_test(false);
    if (!hiding)
        background_grid_->draw(device, *display);
    draw_drawables(device, entries.subspan(hiding.value_or(0)), spatial_reference, display);
    // A part was refused above if the magnifier showed then, but it may have appeared since.
    if (!part || !magnifier_->is_visible()) // it copies from the target as if that were the map's
        magnifier_->draw(device, display->width(), display->height());
    draw_overlays_(device, *display);
    return true;
}

void Map::draw_overlays_(const HAL::Device_ptr& device, const Display_properties& display) {
    // Sorts by rising z, so higher overlays are drawn later and cover lower ones. Equal values
    // keep the order of the list: z values 2, 1, 2 are drawn as second, first, third.
    std::multimap<int, std::shared_ptr<Map_screen_overlay>> by_z_value;
    for (const auto& overlay : screen_overlays_())
        by_z_value.emplace(overlay->z_value(), overlay);
    for (const auto& [z_value, overlay] : by_z_value) {
        if (!overlay_renderer_)
            overlay_renderer_ = HAL::Screen_image_renderer::create();
        overlay->draw(device, display, *overlay_renderer_, 1);
    }
}

const std::shared_ptr<HAL::Offscreen_buffer>& Map::offscreen_buffer() {
    // Takes no lock: during a frame `finalize_mutex_` is held already, and locking it again would
    // deadlock. A pause with release drops the buffer, and the next request makes a new one.
    if (!offscreen_buffer_)
        offscreen_buffer_ = HAL::Offscreen_buffer::create(offscreen_clear_color_);
    return offscreen_buffer_;
}

void Map::dispose_gpresource(std::shared_ptr<HAL::Graphics_hardware_resource> resource) {
    if (!resource)
        return;
    // This mutex is the last in the locking order, so a drawable may hand over resources in the
    // middle of a frame.
    const std::lock_guard lock(disposer_mutex_);
    release_list_.push_back(std::move(resource));
}

void Map::release_resources_() {
    std::unique_lock lock(disposer_mutex_);
    if (release_list_.empty())
        return;
    // The list is emptied before anything is released, so that the work runs without the mutex and
    // others can add to the list meanwhile.
    std::vector resources(std::move_iterator(release_list_.begin()),
                          std::move_iterator(release_list_.end()));
    release_list_.clear();
    lock.unlock();

    // One that was handed over twice would hold itself for good.
    std::ranges::sort(resources);
    resources.erase(std::unique(resources.begin(), resources.end()), resources.end());
    std::erase_if(resources, HAL::ReleaseResource{});

    lock.lock();
    // Those still in use go back, behind any that came in meanwhile, and are tried again next
    // time.
    std::ranges::move(resources, std::back_inserter(release_list_));
}

void Map::pause(const HAL::Device_ptr& device, bool release) {
    const std::lock_guard lock(finalize_mutex_);
    // Precedes the test of the device, since for one that the map has moved away from this is all
    // there is to do.
    if (release && device)
        device->left_objects().free_all();
    if (release && drawing_device_ && drawing_device_ != device)
        return;
    pause_(device, release);
    if (release)
        drawing_device_.reset();
}

void Map::move_to(const HAL::Device_ptr& device) {
    std::unique_lock lock(finalize_mutex_);
    const HAL::Device_ptr last = std::exchange(drawing_device_, device);
    if (!last || last == device)
        return;
    {
        // The context of `last` is not current here, so what the pause gives up is left for that
        // device to free.
        const HAL::Left_objects::Scope leaving(last->left_objects());
        pause_(last, true);
    }
    {
        const std::lock_guard disposer_lock(disposer_mutex_);
        // The empty function only keeps its captured reference alive until `last` frees what was
        // left to it. In `release_list_` the resource would be released by a frame of the new
        // device, in the wrong context.
        for (auto& resource : std::exchange(release_list_, {})) // somebody else holds it, too
            last->left_objects().add([resource = std::move(resource)] {});
    }
    // `un_pause` locks this mutex itself.
    lock.unlock();
    un_pause(device);
}

void Map::pause_(const HAL::Device_ptr& device, bool release) {
    paused_ = true;
    if (m_p_pulse_thread)
        m_p_pulse_thread->stop();
    if (!release)
        return;

    // Has to precede the dropping of the snapshot, in which it looks for drawables.
    release_layers_();
    background_grid_->release_graphics_hardware_resources();
    pipeline_->release_renderer_resources(device);
    offscreen_buffer_.reset();
    overlay_renderer_.reset();
    magnifier_->release_graphics_hardware_resources();
    for (const auto& overlay : screen_overlays_())
        overlay->release_graphics_hardware_resources();
    clear_drawables_and_snapshot();
    // Last, when the layers, the overlays and the snapshot have let go of what they held.
    release_resources_();

    finalize_state_ = Finalize_state::finalized;
    // The waiting thread watches the count rather than the state, which `un_pause` may set back to
    // running before that thread wakes. From 4 to 5 is seen in either case.
    ++finalize_count_;
    finalized_.notify_all();
}

// The live list of drawables is empty between a change of layers and the next pulse, so it does not
// name all that hold GPU objects.
void Map::release_layers_() {
    // A set, as the same drawable can turn up as a layer, in the live list and in the snapshot,
    // and is to be released once.
    std::set<std::shared_ptr<Drawable>> drawables;
    const auto pause_layer = [&](const Layer_ptr& top) {
        dynamic_cast<Layer_2D&>(*top).on_map_pause_();
        for_layer_and_descendants(top, [&](const Layer_ptr& layer) {
            if (auto drawable = std::dynamic_pointer_cast<Drawable>(layer))
                drawables.insert(std::move(drawable));
        });
    };
    for_all_layers_(pause_layer);

    std::unique_lock disposer_lock(disposer_mutex_);
    const auto leaving = deferred_unbinds_;
    disposer_lock.unlock();
    // A layer that waits to be unbound may have gone to another map by now, which then looks after
    // it.
    for (const auto& layer : leaving)
        if (layer->bound_map().get() == this)
            pause_layer(layer);
    {
        const std::lock_guard lock(mutex_);
        const std::lock_guard draw_lock(draw_mutex_);
        for (const Layer_manager* manager : {layer_manager_.get(), snapshot_.get()})
            if (manager)
                for (const auto& entry : manager->drawables.entries())
                    drawables.insert(entry.drawable);
    }
    // Runs after both mutexes are free, on references that the set holds.
    std::ranges::for_each(drawables, &Drawable::release_graphics_hardware_resources);
}

void Map::un_pause(const HAL::Device_ptr& device) {
    pipeline_->realloc_graphics_hardware_resources(device);
    for_all_layers_(
        [](const Layer_ptr& layer) { dynamic_cast<Layer_2D&>(*layer).on_map_unpause_(); });

    const std::lock_guard finalize_lock(finalize_mutex_);
    {
        const std::lock_guard lock(mutex_);
        // The pause may have dropped the snapshot; a view marked as changed makes the next pulse
        // leave a new one, even if nothing has moved.
        if (auto* display = display_())
            display->mark_changed();
        paused_ = false;
    }
    if (m_p_pulse_thread && m_p_pulse_thread->is_ready())
        m_p_pulse_thread->start();
    // Lets a later `finalize` wait again. A request that is still open stays open.
    if (finalize_state_ == Finalize_state::finalized)
        finalize_state_ = Finalize_state::running;
}

void Map::finalize() {
    if (!draw_request_callback_)
        return;
    std::unique_lock lock(finalize_mutex_);
    if (finalize_state_ != Finalize_state::running)
        return;
    finalize_state_ = Finalize_state::requested;
    const unsigned count = finalize_count_;
    // The host may draw from within the callback, and `draw` needs this mutex. If that has
    // answered the request already, the wait below ends at once.
    lock.unlock();
    draw_request_callback_->draw_request_callback();
    lock.lock();
    finalized_.wait(lock, [&] { return finalize_count_ != count; });
}

bool Map::check_finalize_(const HAL::Device_ptr& device) {
    const std::lock_guard lock(finalize_mutex_);
    return answer_finalize_(device);
}

bool Map::answer_finalize_(const HAL::Device_ptr& device) {
    if (finalize_state_ != Finalize_state::requested)
        return false;
    pause_(device, true);
    return true;
}

void report_gpu_resource_leaks(
    std::span<const std::shared_ptr<HAL::Graphics_hardware_resource>> resources) {
    std::ostringstream text;
    for (const auto& resource : resources)
        resource->print(text);
    // The text is passed as an argument, so a percent sign in it is not read as a format.
    if (!text.view().empty())
        Common::report("Map instance, GPU resource leaks: %s", text.str().c_str());
}

} // namespace Vorl_runtimecore::Map_renderer
