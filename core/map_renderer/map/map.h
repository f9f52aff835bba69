#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/hal/frame_buffer.h"
#include "core/map_renderer/animation/timer.h"
#include "core/map_renderer/layers/layer.h"
#include "core/map_renderer/map/resource_request_manager.h"
#include "core/map_renderer/view/display_properties.h"

#include <condition_variable>
#include <functional>
#include <map>
#include <set>
#include <thread>
#include <unordered_map>

namespace Vorl_runtimecore::Geometry {
class Multi_path;
}

namespace Vorl_runtimecore::HAL {
class Magnifier;
class Offscreen_buffer;
class Screen_image_renderer;
} // namespace Vorl_runtimecore::HAL

namespace Vorl_runtimecore::Labeling {
class Label_engine;
}

namespace Vorl_runtimecore::Raster {
class Path;
}

namespace Vorl_runtimecore::Map_renderer {

class Graphics_layer;
class Label_layer;
class Layer_2D;
class Location_display;
class Map_animator;
class Map_screen_overlay;
class Simple_grid;
class Vector_pipeline;

// A 2-D map: its layers, its view, and the GPU objects that wait to be released.
//
// Each `pulse` lets the layers prepare for the current view. If anything has changed it leaves a
// snapshot and asks for a frame, which the render thread then draws from that snapshot alone.
//
// Any thread may call any operation, unless said otherwise; each takes the locks it needs, and
// callbacks run without them. The view exists once a spatial reference, a size and a place to show
// are known. What is set before that is kept for it, and reads as NaN if it has never been set.
//
// Screen points are pixels from the top left corner, y downwards. Scales are denominators, so the
// minimum scale is the larger number; a limit that is not positive is none.
class Map final : public HAL::Graphics_resource_disposer, public std::enable_shared_from_this<Map> {
    struct Private_key {};

public:
    class Layer_manager;

    class Spatial_reference_initialized_callback {
    public:
        virtual ~Spatial_reference_initialized_callback() = default;

        // Once, when the view comes to exist, on the thread that brought that about.
        virtual void spatial_reference_initialized_callback() = 0;
    };

    class Draw_request_callback {
    public:
        virtual ~Draw_request_callback() = default;

        // The host is to have `draw` called soon.
        virtual void draw_request_callback() = 0;
    };

    // Told by the pulse when the map becomes busy, and when it is at rest again.
    class Track_drawing_callback {
    public:
        virtual ~Track_drawing_callback() = default;
        virtual void drawing_started() = 0;
        virtual void drawing_finished() = 0;
    };

    enum class Wrap_around_state { off, requested, unavailable, active };

    // Paused. The callbacks may be null. `dpi` and `points_factor` become the process's settings,
    // 96 and 72 unless positive. The unnamed arguments have no effect.
    static std::shared_ptr<Map>
    create(std::shared_ptr<Spatial_reference_initialized_callback> spatial_reference_callback,
           std::shared_ptr<Draw_request_callback> draw_request_callback, float dpi,
           float points_factor, bool, bool use_pulse_thread, HAL::Frame_buffer::Color_byte_order,
           std::shared_ptr<Track_drawing_callback> tracking_callback,
           Cim_rasterizer::Color_RGBA offscreen_clear_color);

    Map(Private_key, int dpi);
    ~Map() override;

    // Null until it is set, or taken from a layer by a pulse.
    Spatial_reference_ptr spatial_reference() const;

    // False for null, and if there is one already: it is never replaced.
    bool set_spatial_reference(Spatial_reference_ptr spatial_reference);

    // In pixels. A view that exists ignores an empty size.
    void set_size(int width, int height) { set_viewport(0, 0, width, height); }
    void set_viewport(int x, int y, int width, int height);
    int width() const;
    int height() const;
    int viewport_anchor_x() const;
    int viewport_anchor_y() const;

    // The live view, null before it exists. It changes under the caller: where other threads use
    // the map, take a copy.
    Display_properties_ptr display_properties() const;
    std::shared_ptr<Display_properties> copy_display_properties() const;

    // Without `draw_background`, a frame is drawn over what the target holds. A square grid lies
    // behind the layers if `grid_size` is above 1; size and width are in pixels.
    void set_background(Cim_rasterizer::Color_RGBA color, Cim_rasterizer::Color_RGBA grid_color,
                        float grid_size, float line_width, bool draw_background);

    void set_time_extent(const Values::Time_extent& extent);
    Values::Time_extent time_extent() const;

    const std::shared_ptr<Map_animator>& map_animator() const { return animator_; }
    const std::shared_ptr<HAL::Magnifier>& magnifier() const { return magnifier_; }

    // For the layers' graphic buffers; never null.
    const std::shared_ptr<Vector_pipeline>& vector_pipeline() const { return pipeline_; }

    // The width in points of the glow around what is selected, in all maps of the process.
    void set_selection_size(int points);
    int selection_size() const;

    // Returns its id, or all bits set for null.
    unsigned add_screen_overlay(std::shared_ptr<Map_screen_overlay> overlay);
    std::shared_ptr<Map_screen_overlay> get_screen_overlay(unsigned id) const;
    void remove_screen_overlay(unsigned id);

    // Named resources, such as the pictures of symbols, which the host fetches.

    const std::shared_ptr<Resource_request_manager>& resource_request_manager() const {
        return resources_;
    }
    void initialize_resource_request_manager(std::shared_ptr<Resource_request_callback> callback);
    void on_resource_available(const std::string& name, const Resource& resource) {
        resources_->on_resource_available(name, resource);
    }
    void on_resource_unavailable(const std::string& name) {
        resources_->on_resource_unavailable(name);
    }

    // Layers, the bottom one first. One thread at a time changes the list.

    std::vector<Layer_ptr> layers() const;

    // Returns the index of the top layer; null is not added. Throws Invalid_argument_exception for
    // a layer that is no Layer_2D, and Internal_error_exception for one that is on a map already.
    int add_layer(const Layer_ptr& layer);

    // Like `add_layer`. False for null and for an index outside 0 to the count.
    bool insert_layer(const Layer_ptr& layer, int index);

    // Throws std::out_of_range if there is no such layer.
    void remove_layer(int index);

    // False unless the indexes are equal or both name layers.
    bool move_layer(int from, int to);

    // A Drawable that lies over all other layers; null removes it. Throws like `add_layer`.
    void set_grid(const std::shared_ptr<Layer_2D>& grid);
    std::shared_ptr<Layer_2D> grid() const;

    // Each is made when it is first asked for. The GPS layer lies over the grid, and holds the
    // location display's graphics; the label layer lies over that, and the sketch layer on top.
    std::shared_ptr<Graphics_layer> GPS_layer();
    std::shared_ptr<Label_layer> label_layer();
    std::shared_ptr<Labeling::Label_engine> label_engine();
    std::shared_ptr<Graphics_layer> sketch_layer();
    std::shared_ptr<Location_display> location_display();

    // These enter groups, and know the map's own layers too.
    Layer_ptr find_layer_by_id(int id) const;
    std::unordered_map<int, Layer_ptr> find_layers_by_ids(const std::set<int>& ids) const;

    // For layers whose change alters which drawables there are: the next pulse lists them anew.
    void clear_drawables();

    // The same when one has left; no later frame draws it.
    void drop_departed_drawables();

    // The same, and nothing is drawn before the next pulse.
    void clear_drawables_and_snapshot();

    // For Layer_2D: has the pulses complete its unbind.
    void defer_unbind_(std::shared_ptr<Layer_2D> layer);

    // Limits of the view.

    // The anchor stays inside it, and the view zooms out no further than it takes to show it, until
    // another limit of zooming out is set. An empty one lifts the limits, and reads as all zeros.
    //
    // Until it is set, it is the full extent of the layer whose spatial reference the map took.
    // That one limits the view only for tiles, whose area is fixed, and gives way to any place that
    // is asked for.
    void set_maximum_extent(const Geometry::Envelope_2D& extent);
    Geometry::Envelope_2D maximum_extent() const;

    // Has limits that are only a layer's give way to a place that is about to be shown.
    void make_room_for(const Geometry::Envelope_2D& extent);

    void set_maximum_scale(double scale);
    void set_minimum_scale(double scale);
    void set_maximum_units_per_pixel(double units_per_pixel);
    void set_minimum_units_per_pixel(double units_per_pixel);
    double maximum_scale() const;
    double minimum_scale() const;
    double maximum_units_per_pixel() const;
    double minimum_units_per_pixel() const;

    // Navigation. The forms with x and y keep that screen point in its place, the others the
    // display anchor. Those that return a truth value say whether the view exists; `set_scale`
    // always says true.

    bool set_scale(double scale);
    bool set_scale(double scale, float x, float y);
    double get_scale() const;
    bool set_units_per_pixel(double units_per_pixel);
    bool set_units_per_pixel(double units_per_pixel, float x, float y);
    double units_per_pixel() const;

    // The screen point that zooms and rotations turn about; the middle at first.
    void set_display_anchor(float x, float y);
    void query_display_anchor(float& x, float& y) const;

    // The map point at the display anchor.
    void set_map_anchor(double x, double y);
    Geometry::Point_2D map_anchor() const;

    // Leaves `origin` alone before the view exists.
    void query_world_origin(Geometry::Point_2D& origin) const;

    // Degrees by which the map is turned counter-clockwise; reads between -180 and 180.
    void set_orientation(double degrees);
    void set_orientation(double degrees, float x, float y);
    double orientation() const;

    // Moves the content to the right and down.
    bool pan(float dx, float dy);

    // In by a factor above 1.
    bool zoom(double factor);
    bool zoom(double factor, float x, float y);

    // Also brings what is at the screen point to the display anchor.
    bool zoom_to(double factor, float x, float y);

    // Fits the extent into the view; one without area moves nothing.
    void set_extent(const Geometry::Envelope_2D& extent);

    // The box around the visible area, or the extent to show first. False unless it has an area.
    bool query_extent(Geometry::Envelope_2D& extent) const;

    // The view that shows `geometry` with `margin` pixels to spare across it; for a point, the
    // current view.
    void calculate_resolution_and_center(const Geometry::Geometry& geometry, float margin,
                                         double& resolution, double& center_x,
                                         double& center_y) const;

    // False, with nothing written, before the view exists.
    bool display_to_map(double& x, double& y, float screen_x, float screen_y) const;
    bool map_to_display(float& screen_x, float& screen_y, double x, double y) const;

    // The same for an empty input; false also for a result of one point.
    bool display_to_map(Geometry::Multi_path& out, const Raster::Path& path) const;
    bool map_to_display(Raster::Path& out, const Geometry::Multi_path& path) const;

    // The world repeats from east to west once a pulse has found all layers able to.
    void enable_wrap_around();
    void disable_wrap_around();
    Wrap_around_state wrap_around_state() const { return wrap_around_; }

    // The width of the world; -1 unless the spatial reference can wrap. Takes no lock.
    double wrap_around_boundary() const { return world_width_; }

    // While the world repeats, moves the extent so that its centre lies in copy 0.
    void normalize_extent(Geometry::Envelope_2D& extent) const;

    // While the world repeats, the same place in the copy that is nearest to `to`. Takes no lock.
    Geometry::Point_2D nearest_copy(Geometry::Point_2D point, Geometry::Point_2D to) const;

    // Whether the short way between two places of a world leads over the edge of the map.
    bool is_nearer_across_edge(Geometry::Point_2D from, Geometry::Point_2D to) const {
        return world_width_ > 0 && std::abs(to.x - from.x) > world_width_ / 2;
    }

    // The pulse.

    // From one thread, some sixty times a second. Returns whether it asked for a frame; while
    // paused, whether GPU objects wait to be released. Throws what a drawable's `prepare` does, and
    // Internal_error_exception if the map has a pulse thread.
    bool pulse();

    // As the last pulse left it: whether more has to come before the view shows all that it should,
    // and whether some of that is being drawn or placed here rather than awaited from a server.
    bool is_busy() const { return busy_; }
    bool is_drawing() const { return drawing_; }

    // Counts the running animations up or down.
    void set_animating(bool animating);
    bool animating() const;

    // Whether the user drags or pinches.
    void set_interacting(bool interacting);
    bool interacting() const;

    // Drawing.

    // One frame into the current target, on the render thread. Draws nothing while paused and
    // before the first snapshot. Throws what a drawable's `draw` does.
    void draw(const HAL::Device_ptr& device);

    // In pixels from a target's lower left corner.
    struct Viewport {
        int x, y, width, height;
    };

    // The same into a part of a target that others draw into as well. Either every pixel of that
    // part becomes opaque and no other changes, or nothing is drawn and the result is false: also
    // while the view has another size or the magnifier shows.
    [[nodiscard]] bool draw_within(const HAL::Device_ptr& device, const Viewport& viewport);

    // For the drawables of the frame.
    const std::shared_ptr<HAL::Offscreen_buffer>& offscreen_buffer();

    // The resource is released before a frame, once nobody else holds it.
    void dispose_gpresource(std::shared_ptr<HAL::Graphics_hardware_resource> resource) override;

    // Waits for a frame that is being drawn. With `release`, all GPU objects are given up on the
    // calling thread, whose context should be current.
    void pause(const HAL::Device_ptr& device, bool release);
    void un_pause(const HAL::Device_ptr& device);

    // From now on only `device`, whose context is current, may draw the map. The GPU objects of the
    // last one are left to it until it pauses the map with release, which does nothing else then.
    void move_to(const HAL::Device_ptr& device);

    // Has the render thread pause the map with release, and waits for that; so never call it there.
    // Does nothing without a draw request callback.
    void finalize();

    // Answers a waiting `finalize` as `draw` would, and says whether there was one.
    bool check_finalize_(const HAL::Device_ptr& device);

private:
    class Pulse_thread;

    enum class Finalize_state { running, requested, finalized };

    // What the application has asked for.
    struct Requested_view {
        int width = 0;
        int height = 0;
        int viewport_x = 0;
        int viewport_y = 0;
        double orientation = 0;
        double scale = Geometry::quiet_nan;
        double maximum_scale = Geometry::quiet_nan;
        double minimum_scale = Geometry::quiet_nan;
        double units_per_pixel = Geometry::quiet_nan;
        double maximum_units_per_pixel = Geometry::quiet_nan;
        double minimum_units_per_pixel = Geometry::quiet_nan;
        Geometry::Point_2D display_anchor{Geometry::quiet_nan, Geometry::quiet_nan};
        Geometry::Point_2D map_anchor{Geometry::quiet_nan, Geometry::quiet_nan};
        Geometry::Envelope_2D initial_extent;
        Geometry::Envelope_2D maximum_extent;
        std::optional<Geometry::Envelope_2D> room; // limits the view while the above is a layer's
        Values::Time_extent time_extent;
    };

    struct Background {
        Cim_rasterizer::Color_RGBA color{0, 0, 47, 255};
        bool is_drawn = true;
    };

    // What a pulse takes with it from under the mutex.
    struct Pulse_state {
        std::shared_ptr<Layer_manager> snapshot;
        unsigned snapshot_generation = 0;
        Spatial_reference_ptr spatial_reference;
        std::vector<std::shared_ptr<Layer_2D>> own_layers;
        bool redraw = false;
    };

    using Layer_visitor = std::function<void(const Layer_ptr&)>;
    using Overlays = std::vector<std::shared_ptr<Map_screen_overlay>>;

    static void destroy_(Map* map);

    // Makes the view if it can, and says whether there is one. Releases `lock`, of `mutex_`.
    bool initialize_layer_manager_(std::unique_lock<std::mutex>& lock);

    // With `mutex_` held.
    Display_properties* display_() const;
    void set_spatial_reference_(Spatial_reference_ptr spatial_reference);
    bool convert_initial_extent_();
    std::shared_ptr<Display_properties> create_display_properties_();
    void apply_requested_limits_(Display_properties& display) const;
    void make_room_for_(Geometry::Envelope_2D extent);
    void adopt_view_of_(const Layer& layer);
    void recheck_wrap_around_();
    void settle_wrap_around_();
    std::vector<std::shared_ptr<Layer_2D>> own_layers_() const;
    std::shared_ptr<Layer_manager> take_snapshot_();
    std::shared_ptr<Layer_manager> prune_snapshot_();
    bool draw_(const HAL::Device_ptr& device, const std::optional<Viewport>& part);

    // Without it.
    void request_redraw_();
    void bind_layer_(const Layer_ptr& layer);
    std::shared_ptr<Graphics_layer>
    own_graphics_layer_(std::shared_ptr<Layer_2D>& place,
                        const std::function<std::shared_ptr<Graphics_layer>()>& make);
    void pulse_location_display_();
    void pulse_label_layer_();
    void for_all_layers_(const Layer_visitor& visit) const;
    void complete_deferred_unbinds_();
    Overlays screen_overlays_() const;
    bool on_pulse_();
    bool find_spatial_reference_();
    Pulse_state begin_pulse_();
    bool prepare_frame_(const Pulse_state& state);
    std::optional<std::chrono::steady_clock::time_point> asked_(const Display_properties& display);
    void track_drawing_(bool busy);
    bool keeps_last_frame_(const Display_properties& display, bool lacks_picture);
    bool hand_over_(const Pulse_state& state);
    void ask_for_frame_(unsigned generation);
    void release_resources_();

    // With `finalize_mutex_` held.
    void pause_(const HAL::Device_ptr& device, bool release);
    void release_layers_();
    bool answer_finalize_(const HAL::Device_ptr& device);
    void draw_overlays_(const HAL::Device_ptr& device, const Display_properties& display);

    // Fixed by `create`.
    const int dpi_;
    const std::thread::id creating_thread_ = std::this_thread::get_id();
    std::shared_ptr<Spatial_reference_initialized_callback> spatial_reference_callback_;
    std::shared_ptr<Draw_request_callback> draw_request_callback_;
    std::shared_ptr<Track_drawing_callback> tracking_callback_;
    Cim_rasterizer::Color_RGBA offscreen_clear_color_;
    std::shared_ptr<Map_animator> animator_;
    std::shared_ptr<HAL::Magnifier> magnifier_;
    const std::shared_ptr<Resource_request_manager> resources_ = Resource_request_manager::create();
    const std::shared_ptr<Vector_pipeline> pipeline_;
    const std::unique_ptr<Simple_grid> background_grid_;
    std::unique_ptr<Pulse_thread> m_p_pulse_thread;

    std::atomic<bool> paused_ = true;
    std::atomic<bool> busy_ = false;
    std::atomic<bool> drawing_ = false;
    std::atomic<Wrap_around_state> wrap_around_ = Wrap_around_state::off;
    std::atomic<double> world_width_ = -1;
    std::once_flag location_display_made_;

    // The pulse's.
    bool drawing_tracked_ = false;
    bool working_ = false;
    std::chrono::steady_clock::time_point work_began_; // on the present view
    Timer drawn_;                                      // since the last work was done
    std::optional<Timer> lacking_;                     // since the last frame began to stay
    bool names_wait_ = false;                          // for the features, which are late
    unsigned asked_generation_ = 0; // of the snapshot for which a frame was last asked

    // The mutexes are taken in the order in which they stand here.

    std::mutex finalize_mutex_; // held for a whole frame
    std::condition_variable finalized_;
    Finalize_state finalize_state_ = Finalize_state::running;
    unsigned finalize_count_ = 0;
    bool first_draw_ = true;
    HAL::Device_ptr drawing_device_; // null for any
    double drawn_resolution_ = 0;    // of the last frame
    std::shared_ptr<HAL::Offscreen_buffer> offscreen_buffer_;
    std::shared_ptr<HAL::Screen_image_renderer> overlay_renderer_;

    mutable std::mutex mutex_;
    Requested_view requested_;
    std::shared_ptr<Layer_manager> layer_manager_;
    std::shared_ptr<Layer_2D> grid_layer_;
    std::shared_ptr<Layer_2D> GPS_layer_;
    std::shared_ptr<Layer_2D> label_layer_;
    std::shared_ptr<Layer_2D> sketch_layer_;
    std::shared_ptr<Location_display> location_display_;
    bool redraw_requested_ = false;

    mutable std::mutex draw_mutex_;
    std::shared_ptr<Layer_manager> snapshot_;
    Background background_;
    std::map<unsigned, std::shared_ptr<Map_screen_overlay>> overlays_;

    // Written under both `mutex_` and `draw_mutex_`, read under either.
    Spatial_reference_ptr spatial_reference_;
    unsigned snapshot_generation_ = 0; // a snapshot of an earlier one must not be drawn

    mutable std::mutex disposer_mutex_;
    std::vector<std::shared_ptr<HAL::Graphics_hardware_resource>> release_list_;
    std::vector<std::shared_ptr<Layer_2D>> deferred_unbinds_;
};

// Lists the resources on standard error, if there are any.
void report_gpu_resource_leaks(
    std::span<const std::shared_ptr<HAL::Graphics_hardware_resource>> resources);

} // namespace Vorl_runtimecore::Map_renderer
