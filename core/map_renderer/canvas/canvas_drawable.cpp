#include "core/map_renderer/canvas/canvas_drawable.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/map_renderer/layers/former_images.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/symbols/glyph_rasterizer.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_2D;

constexpr int cell_pixels = Image_drawable::Image_container::chunk_size;
constexpr int least_strip_pixels = 64;
constexpr double pause_seconds = 0.15;
// When in a pass, whose length one can only guess, an animated zoom in shows the view that the pass
// is for. A picture that comes too late is stretched a bit; one that comes too early is a stamp.
constexpr double aim_of_zoom_in = 0.5;
constexpr double most_missing = 1.5; // times the width of a picture, in a view that it nearly fills

thread_local bool is_canvas_task = false;

// The pixels of a turned image never meet the screen's. Where these are large, some thin lines
// would be pale and wide, and others dark, but for an image that has more of them.
double detail_for(double rotation) {
    constexpr double enough = 1.5;
    return Glyph_rasterizer::density_for(!is_quarter_turn(rotation)) > 1 ? enough : 1;
}

Envelope_2D snapped_to_cells(const Envelope_2D& box, double resolution) {
    const double cell = cell_pixels * resolution;
    return {std::floor(box.xmin / cell) * cell, std::floor(box.ymin / cell) * cell,
            std::ceil(box.xmax / cell) * cell, std::ceil(box.ymax / cell) * cell};
}

// The cells of `grid` that show `area`, in every copy of the world.
void add_updated_cells(std::vector<Envelope_2D>& out, Envelope_2D area, const Envelope_2D& grid,
                       double resolution, double world_width) {
    constexpr int most_worlds = 256;

    area.inflate(resolution, resolution); // smoothed edges
    const bool wraps = world_width > 0;
    const double first = wraps ? std::ceil((grid.xmin - area.xmax) / world_width) : 0;
    const double last = wraps ? std::floor((grid.xmax - area.xmin) / world_width) : 0;
    if (!(last - first < most_worlds))
        return out.push_back(grid);
    for (int i = 0; i <= last - first; ++i) {
        Envelope_2D copy = area;
        copy.move(wraps ? (first + i) * world_width : 0, 0);
        Envelope_2D cells = snapped_to_cells(copy, resolution);
        if (cells.intersect(grid) &&
            std::min(cells.get_width(), cells.get_height()) > least_strip_pixels * resolution)
            out.push_back(cells);
    }
}

std::shared_ptr<Raster::Bitmap> create_pass_image(const Canvas_layer::Render_properties& pass) {
    if (pass.width < 1 || pass.height < 1)
        throw Common::Invalid_argument_exception("Invalid bitmap dimensions.",
                                                 Common::Library::map_renderer);
    if (auto bitmap = create_passing_bitmap(pass.width, pass.height))
        return bitmap;
    throw Common::Internal_error_exception("Unable to allocate bitmap pixels.",
                                           Common::Library::map_renderer);
}

} // namespace

// This counts the tasks of a drawable, and outlives it: no task is waited for while the map lives.
class Canvas_drawable::Task_count {
public:
    // Keeps a layer alive and bound, and counts as one task.
    class Ticket {
    public:
        Ticket(std::shared_ptr<Task_count> count, Canvas_layer_ptr layer)
            : count_(std::move(count)), layer_(std::move(layer)) {
            ++count_->count_;
            layer_->lock_map_binding_();
        }
        Ticket(const Ticket&) = delete;
        Ticket& operator=(const Ticket&) = delete;
        ~Ticket() {
            layer_->unlock_map_binding_();
            layer_.reset();
            --count_->count_;
            count_->count_.notify_all();
        }

        Canvas_layer& layer() const { return *layer_; }

    private:
        std::shared_ptr<Task_count> count_;
        Canvas_layer_ptr layer_;
    };

    void wait_for_none() const {
        for (int seen = count_; seen > 0; seen = count_)
            count_.wait(seen);
    }

private:
    std::atomic<int> count_ = 0;
};

bool Canvas_drawable::can_join(const Group& group, const Canvas_layer& layer) {
    return !(layer.drawable_break() & Canvas_layer::break_before) &&
           !(group.back()->drawable_break() & Canvas_layer::break_after) &&
           layer.continuous_render() == group.front()->continuous_render() &&
           layer.effective_pixels_per_inch() == group.front()->effective_pixels_per_inch();
}

Canvas_drawable::Canvas_drawable(Private_key, Group layers)
    : layers_(std::move(layers)), tasks_(std::make_shared<Task_count>()), states_(layers_.size()) {
    for (const Canvas_layer_ptr& layer : layers_)
        layer->lock_map_binding_();
}

Canvas_drawable::~Canvas_drawable() {
    cancel_drawing_({});
    for (const Canvas_layer_ptr& layer : layers_)
        layer->unlock_map_binding_();
}

bool Canvas_drawable::fits_map() const {
    return std::ranges::any_of(layers_, [](const Canvas_layer_ptr& layer) {
        return layer->spatial_reference_status() >= Spatial_reference_status::any;
    });
}

bool Canvas_drawable::check_spatial_reference(const Spatial_reference_ptr& of_map) {
    bool any = false;
    for (const Canvas_layer_ptr& layer : layers_)
        any |= layer->verify_spatial_reference(of_map);
    if (!any)
        set_awaited_(false);
    return any;
}

void Canvas_drawable::release_graphics_hardware_resources() {
    cancel_drawing_({});
    Image_drawable::release_graphics_hardware_resources();
    redraw_all_ = true;
}

void Canvas_drawable::on_remove_from_map_(const std::shared_ptr<Map>& map) {
    cancel_drawing_({});
    if (!map && !is_canvas_task) // so that the dying map can unbind the layers
        tasks_->wait_for_none();
    release_image_container_(map);
}

bool Canvas_drawable::prepare(Render_properties_ptr& properties,
                              const Display_properties_ptr& display) {
    prepare_(display);
    if (!Image_succession::former_of(properties)) // new ones are a new frame to draw_
        properties = std::make_shared<Render_properties>();
    return dirty_.exchange(false) || redraw_;
}

bool Canvas_drawable::lacks_picture(const Render_properties_ptr& properties,
                                    const Display_properties& display) {
    return (display.is_animating() || is_drawing() || awaits_data_()) &&
           lacks_image_for_(display, dynamic_cast<const Image_succession*>(properties.get()));
}

void Canvas_drawable::draw(const HAL::Device_ptr& device, const Render_properties_ptr& properties,
                           const Display_properties_ptr& display) {
    draw_(device, display, 1, properties);
}

bool Canvas_drawable::processing_() {
    return is_drawing() || dirty_ || is_fading_() || awaits_data_() ||
           std::ranges::any_of(states_, &Layer_state::redraw_pending);
}

bool Canvas_drawable::awaits_data_() const {
    for (std::size_t i = 0; i < layers_.size(); ++i)
        if (states_[i].is_drawn && layers_[i]->awaits_data_())
            return true;
    return false;
}

bool Canvas_drawable::is_drawing() {
    const std::lock_guard lock(pass_mutex_);
    return (running_ && !running_->is_over()) || waiting_.pass;
}

// Also takes over the layer's changes.
bool Canvas_drawable::is_redraw_due_(std::size_t index, const Display_properties_ptr& display,
                                     bool is_put_off) {
    Canvas_layer& layer = *layers_[index];
    Layer_state& state = states_[index];
    if (layer.is_initialized())
        layer.request_data_(display);

    Envelope_2D update = layer.take_update_envelope_();
    const bool turns_symbols = display->rotation() != 0 || !has_north_up(layer.reference_of_map());
    if (!update.is_empty() && turns_symbols) { // they may reach farther
        const double reach =
            reach_when_turned(layer.get_fringe()).xmax * layer.fringe_scale_of_(*display);
        update.inflate(reach, reach);
    }
    const bool is_dirty = layer.take_dirty_();
    const bool is_offered = layer.is_initialized() && layer.effective_visible() &&
                            layer.spatial_reference_status() >= Spatial_reference_status::any &&
                            layer.is_drawable_();
    const bool is_drawn = is_offered && layer.is_in_scale_range(display->scale());
    if (std::exchange(state.is_offered, is_offered) != is_offered || is_dirty ||
        (layer.is_time_aware() && display->is_time_changed())) {
        cancel_drawing_ahead_();
        forget_wider_images_();
    } else if (!update.is_empty()) {
        cancel_drawing_ahead_();
        outdate_images_();
    }
    const bool toggled = std::exchange(state.is_drawn, is_drawn) != is_drawn;
    if (!is_drawn && !toggled && !state.redraw_pending)
        return false;

    if (is_dirty || toggled || (layer.is_time_aware() && display->is_time_changed()))
        redraw_all_ = true;
    if (!update.is_empty() && !redraw_all_)
        updates_.push_back(update);

    using enum Render_action_tester::Status;
    const bool changed = is_dirty || toggled || !update.is_empty();
    const auto status = layer.tester_.get_status(*display, changed, layer.is_time_aware());
    if (status == defer || is_put_off) {
        state.redraw_pending = true;
        return false;
    }
    const bool is_owed = state.redraw_pending || redraw_all_;
    const bool is_held_still = last_moved_.elapsed() >= pause_seconds;
    return status == request || (is_owed && (!display->is_interacting() || is_held_still));
}

// Whether the running pass draws nearly as much as a view of that resolution shows, or more. Its
// image may have more pixels than the screen.
bool Canvas_drawable::is_drawing_beyond_(double resolution) {
    const std::lock_guard lock(pass_mutex_);
    return running_ && !running_->is_over() &&
           running_->units_per_pixel * image_scale_(running_->detail) * most_missing > resolution;
}

// What an animation that zooms in will show after the time of so many passes. Null without one, and
// if no layer shows from so near.
Display_properties_ptr Canvas_drawable::nearer_view_after_(double passes,
                                                           const Display_properties& shown) {
    const auto map = drawable_map_();
    std::unique_lock lock(pass_mutex_);
    const double seconds = passes * pass_seconds_;
    lock.unlock();
    auto view = map ? map->map_animator()->view_in(seconds, shown) : nullptr;
    return view && view->units_per_pixel() < shown.units_per_pixel() && shows_any_(*view) ? view
                                                                                          : nullptr;
}

// How much farther fingers that zoom out will have come when a pass that begins here is done.
double Canvas_drawable::growth_during_pass_(const Display_properties& display, double seconds) {
    constexpr double memory_seconds = 0.1;
    constexpr double most = 3;

    const double last = std::exchange(shown_units_per_pixel_, display.units_per_pixel());
    if (std::isnan(last) || !display.is_interacting()) {
        zoom_out_speed_ = 0;
        return 1;
    }
    const double old_share = std::exp(-seconds / memory_seconds);
    zoom_out_speed_ = old_share * zoom_out_speed_ +
                      (1 - old_share) * std::log(display.units_per_pixel() / last) / seconds;
    const std::lock_guard lock(pass_mutex_);
    return std::clamp(std::exp(zoom_out_speed_ * pass_seconds_), 1.0, most);
}

// How much farther to draw than an animation leads. A wheel that turns on while the picture for its
// last notch is being made would else outrun each picture, and the window stay empty until it
// stops.
double Canvas_drawable::growth_beyond_(const Display_properties& destination,
                                       const Display_properties& shown) {
    constexpr double more_notches = 3; // enough for two
    constexpr double rounding = 1.01;

    if (!is_drawing_beyond_(most_missing * rounding * shown.units_per_pixel()) ||
        is_drawing_beyond_(destination.units_per_pixel()))
        return 1;
    const auto map = drawable_map_();
    const double farthest = map ? map->maximum_units_per_pixel() : 0;
    return farthest > 0 ? std::clamp(farthest / destination.units_per_pixel(), 1.0, more_notches)
                        : more_notches;
}

// How large to draw symbols in a picture for the end of an animation that zooms out. Where passes
// end before that, they are drawn anew on the way, each time as large as they should show soon.
// This pass may take far less time than the last, as fewer layers show from afar, and symbols that
// are too large for a moment catch the eye more than small ones.
double Canvas_drawable::symbol_scale_on_the_way_(const Display_properties& shown,
                                                 const Display_properties& destination) {
    constexpr double slow_seconds = 0.25; // as long as most zooms
    constexpr double likely_share = 0.25; // of the last pass's time
    constexpr double step = 1.25;         // what one hardly sees

    const auto map = drawable_map_();
    std::unique_lock lock(pass_mutex_);
    const double seconds = pass_seconds_;
    lock.unlock();
    if (seconds > slow_seconds)
        return 1;
    const auto soon = map ? map->map_animator()->view_in(likely_share * seconds, shown) : nullptr;
    const double scale = (soon ? *soon : shown).units_per_pixel() / destination.units_per_pixel();
    return std::min(std::pow(step, std::round(std::log(scale) / std::log(step))), 1.0);
}

// How large to draw symbols in a picture that will be stretched while the next one is made. They
// have their right size in the middle of that time.
double Canvas_drawable::symbol_scale_until_next_(const Display_properties& shown,
                                                 const Display_properties& nearer) {
    const Display_properties_ptr middle = nearer_view_after_(1.5, shown);
    return middle ? middle->units_per_pixel() / nearer.units_per_pixel() : 1;
}

// The same view if no layer shows from so far.
Display_properties_ptr Canvas_drawable::zoomed_out_(const Display_properties_ptr& display,
                                                    double growth) const {
    if (!(growth > 1))
        return display;
    const auto farther = display->copy();
    farther->set_units_per_pixel(display->units_per_pixel() * growth);
    return shows_any_(*farther) ? farther : display;
}

bool Canvas_drawable::shows_any_(const Display_properties& display) const {
    return std::ranges::any_of(layers_, [&](const Canvas_layer_ptr& layer) {
        return layer->effective_visible() && layer->is_in_scale_range(display.scale());
    });
}

// So far since all was drawn that one sees upright symbols lean.
bool Canvas_drawable::has_turned_(double rotation) const {
    constexpr double least_degrees = 1; // a compass is never quiet

    return std::abs(std::remainder(rotation - drawn_rotation_, 360)) >= least_degrees &&
           std::ranges::any_of(
               layers_, [](const Canvas_layer_ptr& layer) { return layer->has_upright_symbols(); });
}

void Canvas_drawable::prepare_(const Display_properties_ptr& shown) {
    if (shown->is_changed()) {
        last_moved_.restart();
        steps_ahead_ = 0;
        rest_seconds_ = 0;
    }
    // Not on the way to another view, where the window would be empty whenever a service has sent
    // features for that.
    if (!shown->is_animating() && !shown->is_interacting() && !is_drawing())
        drop_outdated_images_();
    const double seconds = std::max(last_prepared_.elapsed(), 1e-3);
    last_prepared_.restart();
    const auto map = drawable_map_();
    const Display_properties_ptr destination =
        map ? map->map_animator()->wider_destination_of(*shown) : nullptr;
    const double growth = growth_during_pass_(*shown, seconds);
    const Display_properties_ptr nearer = nearer_view_after_(aim_of_zoom_in, *shown);
    const Display_properties_ptr display =
        destination ? zoomed_out_(destination, growth_beyond_(*destination, *shown))
        : nearer    ? nearer
                    : zoomed_out_(shown, growth);

    const double last = last_units_per_pixel_;
    // What is made for the end of a zoom out is shown enlarged at first, and is wanted soon.
    const double detail = destination ? 1 : detail_for(display->rotation());
    double resolution = display->units_per_pixel() / image_scale_(detail);
    if (is_same_resolution(last, resolution))
        resolution = last;
    last_units_per_pixel_ = resolution;
    const double symbol_scale = destination ? symbol_scale_on_the_way_(*shown, *destination) *
                                                  destination->units_per_pixel() /
                                                  display->units_per_pixel()
                                : nearer ? symbol_scale_until_next_(*shown, *nearer)
                                         : 1;
    const double last_symbol_scale = std::exchange(last_symbol_scale_, symbol_scale);
    const bool rescaled =
        !std::isnan(last) && (last != resolution || last_symbol_scale != symbol_scale);
    if (rescaled)
        has_zoomed_.fill(true);
    const bool turned = has_turned_(display->rotation());
    // Layers do not report what changes while they are out of their scale range.
    if (rescaled || turned)
        redraw_all_ = true;

    // While the map zooms or turns, each pass is out of date before it ends. So it is let finish:
    // its picture is still better than the one before. One on the way to a farther destination
    // shows too little of that. A picture that a zoom in has yet to reach is no reason for another.
    const bool is_put_off =
        ((rescaled || turned || destination) && is_drawing() &&
         (!destination || is_drawing_beyond_(display->units_per_pixel()))) ||
        (nearer &&
         is_ahead_of_(shown->visible_bounds(), shown->units_per_pixel() / image_scale_(detail)));
    bool is_due = false;
    for (std::size_t i = 0; i < layers_.size(); ++i)
        is_due |= is_redraw_due_(i, display, is_put_off);
    const bool shows_nothing = std::ranges::none_of(states_, &Layer_state::is_drawn);
    if (!is_due && !shows_nothing) {
        draw_ahead_(shown, seconds);
        return;
    }
    rest_seconds_ = 0;
    for (Layer_state& state : states_)
        state.redraw_pending = false;
    if (shows_nothing) {
        cancel_drawing_({});
        clear_image();
        return;
    }

    const Envelope_2D grid = snapped_to_cells(display->visible_bounds(), resolution);
    if (redraw_all_)
        drawn_rotation_ = display->rotation();
    const double world_width = world_width_of_(*display);
    std::vector<Envelope_2D> areas = areas_to_draw_(grid, resolution, world_width);
    if (areas.empty())
        return;
    initialize_image_container_(grid, resolution);
    std::vector<bool> is_drawn;
    for (const Layer_state& state : states_)
        is_drawn.push_back(state.is_drawn);
    Draw_request request = create_request_(*display, resolution, is_drawn, false);
    request.pass->symbol_scale = symbol_scale;
    request.pass->detail = detail;
    request.pass->envelopes = std::move(areas);
    request.pass->world_width = world_width;
    request.pass->set_image_extent_(grid);
    add_request_(std::move(request));
}

// Of two wider views than the one at rest, for when the map zooms out. Whatever is drawn for what
// shows cancels it. The wider one can show very much, and so is drawn only where the other was
// quick. A map that follows somebody rests after each step and may never need such a picture, so
// these take only a small share of the time for as long as it doesn't zoom.
void Canvas_drawable::draw_ahead_(const Display_properties_ptr& display, double idle_seconds) {
    constexpr double rest_before = 0.5; // seconds
    constexpr double longest_step = 0.2;
    constexpr double most_seconds = 5;
    constexpr double least_pause = 20; // times as long as the last one took
    constexpr double quick_seconds = 0.5;
    constexpr double usual_pixels_per_inch = 96;
    struct Step {
        double least_growth; // of a view that needs this picture
        double usual_growth; // for which symbols have their right size
        double growth;
    };
    constexpr Step steps[] = {{1.2, 2, 4}, {5, 8, 20}};
    static_assert(std::size(steps) == std::tuple_size<decltype(has_zoomed_)>());

    std::unique_lock lock(pass_mutex_);
    const bool is_drawing_ahead = ahead_ && !ahead_->is_over();
    const double since_last = since_begin_ahead_.elapsed();
    const double last_seconds = seconds_ahead_;
    lock.unlock();
    if (is_drawing_ahead && since_last > most_seconds)
        cancel_drawing_ahead_();
    if (is_drawing() || is_fading_() || display->is_interacting() || display->is_animating())
        rest_seconds_ = 0;
    else // a thread that was held up has not seen a rest
        rest_seconds_ += std::min(idle_seconds, longest_step);
    const double resolution = display->units_per_pixel();
    if (rest_seconds_ < rest_before || steps_ahead_ == std::size(steps) ||
        !layers_.front()->continuous_render())
        return;
    const bool has_zoomed = has_zoomed_[steps_ahead_];
    if ((is_drawing_ahead && (steps_ahead_ > 0 || !has_zoomed)) ||
        (since_last < least_pause * last_seconds && !has_zoomed))
        return;
    has_zoomed_[steps_ahead_] = false;
    const auto [least_growth, usual_growth, growth] = steps[steps_ahead_++];

    const auto map = drawable_map_();
    const double farthest = map ? map->maximum_units_per_pixel() : 0;
    if ((farthest > 0 && farthest < least_growth * resolution) ||
        (steps_ahead_ > 1 && last_seconds > quick_seconds))
        return;
    const auto nearer = display->copy();
    nearer->set_units_per_pixel(usual_growth * resolution);
    // Most of what a new one would show: all of it is there only until the map moves.
    const auto shown = display->copy();
    shown->set_units_per_pixel(0.75 * growth * resolution);
    if (has_wider_image_(shown->visible_bounds(), usual_growth * resolution))
        return;
    const auto farther = display->copy();
    farther->set_units_per_pixel(growth * resolution);

    std::vector<bool> is_drawn;
    for (std::size_t i = 0; i < layers_.size(); ++i)
        is_drawn.push_back(states_[i].is_offered && layers_[i]->is_in_scale_range(nearer->scale()));
    if (std::ranges::find(is_drawn, true) == is_drawn.end())
        return;
    const double detail = std::min(1.0, usual_pixels_per_inch / pixels_per_inch());
    const double image_resolution = farther->units_per_pixel() / image_scale_(detail);
    const Draw_request request = create_request_(*farther, image_resolution, is_drawn, true);
    Pass& pass = *request.pass;
    pass.symbol_scale = usual_growth / growth;
    pass.detail = detail;
    pass.envelopes = {snapped_to_cells(farther->visible_bounds(), image_resolution)};
    pass.world_width = world_width_of_(*display);
    pass.set_image_extent_(pass.envelopes.front());
    pass.begin();
    cancel_drawing_ahead_();
    lock.lock();
    ahead_ = request.pass;
    since_begin_ahead_.restart();
    lock.unlock();
    start_layers_(request);
}

void Canvas_drawable::cancel_drawing_ahead_() {
    const std::lock_guard lock(pass_mutex_);
    if (ahead_ && !ahead_->is_over()) {
        ahead_->cancel();
        seconds_ahead_ = since_begin_ahead_.elapsed();
    }
    ahead_.reset();
}

// The pixels of an image along one of the screen's.
double Canvas_drawable::image_scale_(double detail) const {
    return layers_.empty() ? detail : detail * layers_.front()->render_scale_factor();
}

double Canvas_drawable::world_width_of_(const Display_properties& display) const {
    for (std::size_t i = 0; i < layers_.size(); ++i)
        if (states_[i].is_drawn && !layers_[i]->supports_wrap_around())
            return 0;
    return display.is_wrap_around() ? display.world_width() : 0;
}

// Also cancels the passes that these make useless.
std::vector<Envelope_2D> Canvas_drawable::areas_to_draw_(const Envelope_2D& grid, double resolution,
                                                         double world_width) {
    const std::vector<Envelope_2D> updates = std::exchange(updates_, {});
    const bool has_image = !(get_image_status_(resolution, grid) & resolution_differs);
    const bool rewrapped = std::exchange(last_world_width_, world_width) != world_width;
    const bool has_failed = has_failed_.exchange(false);
    if (redraw_all_.exchange(false) || has_failed || rewrapped || !has_image ||
        !layers_.front()->continuous_render()) {
        cancel_drawing_({});
        return {grid};
    }

    const Envelope_2D shown = image_extent_();
    std::vector<Envelope_2D> areas = chop_envelope_(grid, shown, resolution);
    for (const Envelope_2D& update : updates)
        add_updated_cells(areas, update, grid, resolution, world_width);
    if (areas.empty() && updates.empty())
        return {};

    // What the image holds beyond the grid is dropped, and so is drawn anew when it shows again.
    cancel_drawing_(grid);
    if (areas.empty())
        initialize_image_container_(grid, resolution);
    if (total_area(areas) > 0.75 * total_area({&grid, 1}))
        return {grid};
    for (const Envelope_2D& area : areas)
        invalidate_chunks_(area);
    return areas;
}

std::vector<Envelope_2D> Canvas_drawable::chop_envelope_(const Envelope_2D& extent,
                                                         const Envelope_2D& shown,
                                                         double units_per_pixel) {
    const double least = least_strip_pixels * units_per_pixel;
    if (!extent.is_intersecting(shown.get_inflated(-least, -least)))
        return {extent};
    std::vector<Envelope_2D> strips = boxes_around(shown, extent);
    std::erase_if(strips, [least](const Envelope_2D& strip) {
        return strip.get_width() <= least || strip.get_height() <= least;
    });
    return strips;
}

Canvas_drawable::Draw_request Canvas_drawable::create_request_(const Display_properties& display,
                                                               double resolution,
                                                               const std::vector<bool>& is_drawn,
                                                               bool is_for_later) const {
    Draw_request request{std::make_shared<Pass>(), {}};
    Pass& pass = *request.pass;
    if (const auto map = drawable_map_())
        pass.spatial_reference = map->spatial_reference();
    pass.rotation = display.rotation();
    pass.units_per_pixel = resolution;
    pass.scale = display.scale() * layers_.front()->render_scale_factor();
    pass.time_extent = display.time_extent();
    pass.merge_into_image = layers_.front()->continuous_render();
    pass.is_for_later = is_for_later;

    std::vector<float> opacities;
    for (const Canvas_layer_ptr& layer : layers_)
        opacities.push_back(layer->effective_opacity());
    pass.sandwich = std::make_shared<Pass::Image_sandwich>(
        opacities,
        !is_for_later && std::ranges::any_of(layers_, &Canvas_layer::progressive_update));
    for (std::size_t i = 0; i < layers_.size(); ++i) {
        if (is_drawn[i])
            request.layers.push_back(i);
        else
            pass.sandwich->set_image_slice(nullptr, i, false);
    }
    return request;
}

void Canvas_drawable::cancel_drawing_(const Envelope_2D& unless_within) {
    cancel_drawing_ahead_();
    {
        const std::lock_guard lock(pass_mutex_);
        if (running_ && !running_->intersects(unless_within))
            running_->cancel();
        if (waiting_.pass && !waiting_.pass->intersects(unless_within))
            waiting_ = {};
        if (!waiting_.pass)
            return;
    }
    start_next_pass_();
}

void Canvas_drawable::add_request_(Draw_request request) {
    {
        const std::lock_guard lock(pass_mutex_);
        if (waiting_.pass && waiting_.pass->merge_(*request.pass))
            waiting_.layers = std::move(request.layers);
        else
            waiting_ = std::move(request);
    }
    start_next_pass_();
}

void Canvas_drawable::start_next_pass_() {
    std::unique_lock lock(pass_mutex_);
    if (running_ && !running_->is_over())
        return;
    const Draw_request request = std::exchange(waiting_, {});
    const Pass_ptr former = std::exchange(running_, request.pass);
    if (former && former->state() == Pass::State::finished)
        pass_seconds_ = since_begin_.elapsed();
    if (!request.pass)
        return;
    since_begin_.restart();
    Envelope_2D drawn;
    for (const Envelope_2D& area : request.pass->envelopes)
        drawn.merge(area);
    request.pass->set_image_extent_(drawn);
    request.pass->begin();
    lock.unlock();
    start_layers_(request);
}

void Canvas_drawable::start_layers_(const Draw_request& request) {
    using enum Common::Task_priority;
    try {
        for (const std::size_t index : request.layers) {
            auto ticket = std::make_shared<Task_count::Ticket>(tasks_, layers_[index]);
            Common::run_in_background(
                "Canvas_drawable::draw_layer_",
                [self = weak_from_this(), ticket, pass = request.pass, index] {
                    draw_layer_(self, ticket->layer(), pass, index);
                },
                request.pass->is_for_later ? low : normal);
        }
    } catch (...) { // there may be no task left to end the pass
        Common::report_current_exception("Exception thrown");
        note_failure_(*request.pass);
        request.pass->cancel();
        start_next_pass_();
    }
}

void Canvas_drawable::note_failure_(const Pass& pass) {
    if (pass.is_for_later)
        return;
    has_failed_ = true;
    set_awaited_(false);
}

void Canvas_drawable::draw_layer_(const std::weak_ptr<Canvas_drawable>& drawable,
                                  Canvas_layer& layer, const Pass_ptr& pass, std::size_t index) {
    const auto publish = [&](int blocking_slices) {
        if (const auto self = drawable.lock())
            self->publish_(*pass, blocking_slices);
    };
    is_canvas_task = true;
    try {
        if (!pass->canceled()) {
            const bool is_progressive =
                pass->sandwich->shows_progress() && layer.progressive_update();
            auto image = is_progressive ? create_pass_image(*pass) : create_passing_bitmap();
            const auto prepare = [&] {
                const auto below = pass->sandwich->take_image_below(index);
                *image = std::move(below ? *below : *create_pass_image(*pass));
            };
            const auto show_progress = [&] {
                const bool is_skipped = pass->sandwich->skips_next_snapshot(index);
                const int blocking = pass->sandwich->set_image_slice(image, index, true);
                if (!is_skipped)
                    publish(blocking);
            };
            using Call = std::function<void()>;
            const bool drew = Canvas_renderer::draw_pass(*image, layer, pass,
                                                         is_progressive ? show_progress : Call(),
                                                         is_progressive ? Call() : prepare);
            if (!pass->canceled()) {
                const int blocking = pass->sandwich->set_image_slice(
                    drew ? std::move(image) : nullptr, index, false);
                if (blocking == 0 || (drew && is_progressive))
                    publish(blocking);
                if (blocking == 0)
                    pass->finish();
            }
        }
    } catch (...) {
        Common::report_current_exception("Exception thrown");
        if (const auto self = drawable.lock())
            self->note_failure_(*pass);
        pass->cancel();
    }
    if (const auto self = drawable.lock())
        self->start_next_pass_();
    note_end_of_heavy_work();
    is_canvas_task = false;
}

void Canvas_drawable::publish_(const Pass& pass, int blocking_slices) {
    auto image = pass.sandwich->get_flattened_image();
    if (!image)
        image = create_pass_image(pass); // what was there before has to go

    // A canceled pass must not overtake the one that replaces it.
    const std::lock_guard lock(publish_mutex_);
    if (pass.is_over())
        return;
    if (pass.lacks_data) {
        set_awaited_(false);
        if (pass.is_for_later || (!pass.merge_into_image && !image_extent_().is_empty()))
            return;
    }
    if (pass.is_for_later) {
        keep_wider_image_(*image, pass.extent, pass.units_per_pixel,
                          pass.symbol_scale * pass.detail, pass.stop_token());
        const std::lock_guard pass_lock(pass_mutex_);
        seconds_ahead_ = since_begin_ahead_.elapsed();
    } else if (pass.merge_into_image)
        merge_image_(*image, pass.extent, pass.units_per_pixel, pass.envelopes,
                     blocking_slices + pass.lacks_data, pass.symbol_scale * pass.detail);
    else
        set_image(*image, pass.extent, pass.units_per_pixel);
}

} // namespace Vorl_runtimecore::Map_renderer
