// How a Label_layer follows the view and runs its engine.

#include "core/map_renderer/labels/label_layer.h"

#include "core/common/background_task.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/animation/paces.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/map_renderer/grids/grid_layer.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The flag is set from now until the work has ended.
void run_flagged(std::atomic<bool>& flag, Common::Task_priority priority,
                 std::function<void()> work) {
    // The destructor lowers the flag even if the work throws. Otherwise it would stay up, and no
    // further task of its kind would start.
    struct Lowering {
        ~Lowering() { flag = false; }
        std::atomic<bool>& flag;
    };
    // The flag goes up before the task is handed over, not when it starts. A caller that looks at
    // it in between does not start a second one.
    flag = true;
    try {
        Common::run_in_background(
            "Label_layer",
            [&flag, work = std::move(work)] {
                const Lowering at_the_end{flag};
                work();
            },
            priority);
    } catch (...) {
        // No task will run that could lower the flag.
        flag = false;
        throw;
    }
}

} // namespace

std::shared_ptr<Label_layer> Map::label_layer() {
    return std::static_pointer_cast<Label_layer>(
        own_graphics_layer_(label_layer_, [] { return Label_layer::create(nullptr); }));
}

std::shared_ptr<Labeling::Label_engine> Map::label_engine() {
    return label_layer()->label_engine();
}

void Map::pulse_label_layer_() {
    std::unique_lock lock(mutex_);
    const auto layer = std::static_pointer_cast<Label_layer>(label_layer_);
    // The lock covers only the copying of the pointer, so pulse() runs without the map's mutex. A
    // map that has no label layer yet does not get one here.
    lock.unlock();
    if (layer)
        layer->pulse();
}

std::shared_ptr<Label_layer>
Label_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback) {
    return std::make_shared<Label_layer>(Private_key{}, std::move(callback));
}

Label_layer::Label_layer(Private_key key,
                         std::shared_ptr<Spatial_reference_status_callback> callback)
    : Graphics_layer(key, std::move(callback), Graphic_buffer_update_mode::immediate),
      placing_engine_(Labeling::create_label_engine_2d(*this)) {
    set_min_label_scale(0);            // each label has limits of its own
    markers_count_from_north_ = false; // the engine turns them along what they name
    fade_frames_ = Paces::label_fade_frames;
    placing_engine_->set_animation_fade_frames(Paces::label_fade_frames);
}

std::shared_ptr<Label_layer> Label_layer::shared_self_() {
    return std::static_pointer_cast<Label_layer>(shared_from_this());
}

void Label_layer::on_map_pause_() {
    // The engine's update is called off before the base class pauses.
    placing_engine_->cancel_update_labels();
    Graphics_layer::on_map_pause_();
}

void Label_layer::on_unbind_from_map_() {
    placing_engine_->cancel_update_labels();
    Graphics_layer::on_unbind_from_map_();
}

void Label_layer::pulse() {
    const Clock::time_point now = Clock::now();
    // While nothing is animated the clock is set forward, so the first step of a new animation
    // does not count the idle time before it.
    if (!has_animations_)
        last_step_ = now;
    const double time = std::chrono::duration<double, std::milli>(now - last_step_).count();
    // Returning here leaves last_step_ alone, so the time adds up. With pulses 8 ms apart, the
    // first is passed over and the second makes a step of 16 ms; a step that runs long is made up
    // for in the next.
    if (time < 15 || is_stepping_)
        return;
    last_step_ = now;
    run_flagged(is_stepping_, Common::Task_priority::normal,
                [self = shared_self_(), time] { self->step_animation_(time); });
}

bool Label_layer::prepare(Render_properties_ptr& render_properties,
                          const Display_properties_ptr& display) {
    const View view{display->visible_bounds(), display->rotation(), display->is_wrap_around()};
    // The time is taken only at the first change since the last hand-over. A view that moves
    // without pause therefore still comes due.
    if (view != view_ && !std::exchange(view_changed_, true))
        view_changed_at_ = Clock::now();
    const bool is_zooming = std::abs(display->scale() - scale_.exchange(display->scale())) > 0.001;

    if (is_zooming) {
        follow_scale_(display->scale());
        // If the engine works on the destination of the zoom, its update goes on. If not, it is
        // placing labels for a scale that is already past, and is called off.
        if (!hand_over_destination_(*display))
            placing_engine_->cancel_update_labels();
        // This has to come after hand_over_destination_(), which may clear the flag. It makes sure
        // that the actual view is handed over once the zoom has ended.
        view_changed_ = true;
    } else {
        destination_ = 0;
        const bool is_due = view_changed_ && is_hand_over_due_(*display);
        if (!display->is_interacting() && (is_due || !display->is_animating()))
            leave_room_for_grid_(*display);
        // This is called on both sides of the hand-over. A start of movement is told here, before
        // the new extent. A rest is held back while view_changed_ is set, and goes out from the
        // second call, after hand_over_() has cleared it.
        tell_whether_moving_(*display);
        if (is_due) {
            hand_over_(display);
            view_ = view;
        }
        tell_whether_moving_(*display);
        tell_layer_order_();
        // The task comes last, so that it finds all that has been scheduled above.
        start_labeling_task_();
    }

    // In this order, as each of them sets off the next before it ends.
    was_busy_ = view_changed_ || is_labeling_ || placing_engine_->has_pending_events() ||
                has_animations_ || is_stepping_;
    return Graphics_layer::prepare(render_properties, display);
}

bool Label_layer::is_hand_over_due_(const Display_properties& display) const {
    using namespace std::chrono_literals;
    const Clock::duration waited = Clock::now() - view_changed_at_;
    // In motion the engine gets a new view about every 200 ms. At rest it gets it at once if no
    // labeling runs, or else after 150 ms, even though the running one has not ended.
    if (display.is_animating() || display.is_interacting())
        return waited > 200ms;
    return !is_labeling_ || waited > 150ms;
}

// On the way there, labels only lie farther apart. So none has to go that is back at the end. Those
// for a view that the map has just reached are being placed already.
bool Label_layer::hand_over_destination_(const Display_properties& display) {
    const auto map = bound_map();
    const auto end = map ? map->map_animator()->destination_of(display) : nullptr;
    // Only a zoom out goes on from here. From 5 to 20 units per pixel the end is handed over; from
    // 5 to 2 it is not. The answer then tells whether the present resolution is the one handed
    // over before, so that its labels are not called off on arrival.
    if (!end || end->units_per_pixel() <= display.units_per_pixel())
        return is_same_resolution(display.units_per_pixel(), destination_);
    // Each destination is handed over once, in the first frame that knows it. Later frames only
    // see to it that the task runs.
    if (std::exchange(destination_, end->units_per_pixel()) != end->units_per_pixel()) {
        placing_engine_->schedule_set_view_moving(is_moving_ = false); // it comes to rest there
        hand_over_(end);
    }
    start_labeling_task_();
    return true;
}

void Label_layer::hand_over_(const Display_properties_ptr& display) {
    view_changed_ = false;
    orientation_ = display->rotation();
    const auto extent = std::make_shared<Label_extent_2D>(display);
    // The engine decides whether it needs the new extent. If not, the view counts as handed over
    // all the same.
    if (placing_engine_->does_need_to_reload(extent))
        placing_engine_->schedule_reload_extent(extent);
}

// The numbers at the edges of the view move over the map, and a name would jump about in a drag.
void Label_layer::leave_room_for_grid_(const Display_properties& display) {
    const auto map = bound_map();
    const auto grid = map ? std::dynamic_pointer_cast<Grid_layer>(map->grid()) : nullptr;
    const std::uint64_t state = grid ? grid->labels_state() : 0;
    const View view{display.visible_bounds(), display.rotation(), display.is_wrap_around()};
    // Without numbers at the edges the state is 0, and the view does not matter. With them, any
    // move of the view calls for new areas.
    if (state == grid_state_ && (state == 0 || view == grid_view_))
        return;
    grid_state_ = state;
    grid_view_ = view;
    // An empty list gives back the room when the grid has gone.
    placing_engine_->schedule_set_taken_areas(grid ? grid->label_areas(display)
                                                   : std::vector<Labeling::Rect>());
}

// That the view moves is told before its next place, and that it rests after its last one.
void Label_layer::tell_whether_moving_(const Display_properties& display) {
    const bool is_moving = display.is_interacting() || display.is_animating();
    if (is_moving != is_moving_ && (is_moving || !view_changed_))
        placing_engine_->schedule_set_view_moving(is_moving_ = is_moving);
}

void Label_layer::tell_layer_order_() {
    std::vector<int> order;
    if (const auto map = bound_map())
        for (const Layer_ptr& top : map->layers())
            for_layer_and_descendants(top, [&](const Layer_ptr& layer) {
                // Asking for the id is also what makes a layer join the engine, so new layers come
                // in with the next prepare(). Those that answer -1 take no part in the order.
                if (auto* const labelable = dynamic_cast<Labelable*>(layer.get()))
                    if (const int id = labelable->join_label_engine_(placing_engine_); id != -1)
                        order.push_back(id);
            });
    if (order != source_order_)
        placing_engine_->schedule_set_data_source_order(source_order_ = order);
}

void Label_layer::start_labeling_task_() {
    // One labeling task runs at a time. What is scheduled too late for it still counts as pending,
    // and a later prepare() starts the next task.
    if (!is_labeling_ && placing_engine_->has_pending_events())
        run_flagged(is_labeling_, Common::Task_priority::low, [self = shared_self_()] {
            self->placing_engine_->update_labels();
            note_end_of_heavy_work();
        });
}

} // namespace Vorl_runtimecore::Map_renderer
