#pragma once

#include "core/map_renderer/graphics/graphics_container.h"
#include "core/map_renderer/layers/drawable.h"
#include "core/map_renderer/renderers/label_visibility_control.h"
#include "core/map_renderer/sequences/graphic_buffer.h"

#include <list>
#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

// This layer draws its graphics on the GPU, from one graphic buffer.
//
// A graphic that moves, turns, fades or changes its order keeps its sequences. Any other change
// puts it into a queue, which a task works off from the next pulse on; until then it shows as it
// was. Drawing waits neither for that task nor for the application, and neither do they for a
// graphic that takes long to build.
//
// What has changed between two pulses, as by one script, is a batch. The graphics that it takes
// away show until all that it brings is built, so that there is no frame without either.
class Graphics_layer : public Layer_2D,
                       public Drawable,
                       public Graphics_container,
                       public Label_visibility_control {
protected:
    struct Private_key {};

public:
    // What a marker turns and grows about.
    enum class Marker_transformation_anchor : std::int32_t { symbol_offset = 0, position = 1 };

    // `callback` may be null.
    static std::shared_ptr<Graphics_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback,
           Graphic_buffer_update_mode mode = Graphic_buffer_update_mode::immediate);
    Graphics_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback,
                   Graphic_buffer_update_mode mode);

    // An unknown id throws Internal_error_exception.
    void remove_graphic(int id) override;

    // The first is of the graphic's own symbol only. The second is the selection symbol while that
    // draws the graphic.
    Symbol_type symbol_type(int id) const override;
    Symbol_ptr query_symbol(int id) override;

    // Angles are degrees clockwise. All values but the delta replace the graphic's.
    float get_graphic_rotation(int id) const;
    void rotate_graphic(int id, float angle);
    void scale_graphic(int id, float factor);
    void transform_graphic(int id, const Transform_info& info);
    void set_graphic_alpha(int id, std::uint8_t alpha);

    // Returns the new alpha.
    std::uint8_t set_graphic_alpha_delta(int id, int delta);

    // These change the graphic's own symbol in place, if it is a marker or a text. The offset is in
    // points, and reads as NaN for other symbols.
    Geometry::Point_2D get_graphic_symbol_offset(int id) const;
    void set_graphic_symbol_offset(int id, Geometry::Point_2D offset);
    void set_graphic_symbol_text(int id, const std::string& text);

    Marker_transformation_anchor marker_anchor_mode() const { return read_(marker_anchor_mode_); }
    void set_marker_anchor_mode(Marker_transformation_anchor mode);

    // Has the sequences of all graphics built anew.
    void regenerate_graphics();

    // These are the renderer's, if that has such settings.
    bool labels_visible() const override;
    double min_label_scale() const override;
    double max_label_scale() const override;
    void set_labels_visible(bool visible) override;
    void set_min_label_scale(double scale) override;
    void set_max_label_scale(double scale) override;

    void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                        const std::shared_ptr<HAL::Image_ARGB_32>& image) override;

    bool check_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) override {
        return verify_spatial_reference(map_spatial_reference);
    }
    bool prepare(Render_properties_ptr& render_properties,
                 const Display_properties_ptr& display) override;
    bool processing_() override;
    bool is_behind_(Clock::time_point asked) override {
        return processing_() && shown_until_.load() < asked;
    }
    void draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
              const Display_properties_ptr& display) override;
    bool init_graphics_hardware_resources_(const HAL::Device_ptr& device) override;
    void release_graphics_hardware_resources() override;
    void lock_drawable_to_map_binding_() override { lock_map_binding_(); }
    void unlock_drawable_to_map_binding_() override { unlock_map_binding_(); }
    void on_map_pause_() override;

protected:
    enum class Sequence_update_type { all = 1, scale_dependent = 2 };

    bool on_bind_to_map_() override;
    void on_unbind_from_map_() override;

    // With `mutex_` held. It does nothing while the layer is on no map.
    void create_or_replace_sequences_for_graphic_async_(const Graphic_2D_ptr& graphic,
                                                        Sequence_update_type type);

    // A subclass clears it in its constructor to have sequences built within each change.
    bool asynchronous_updates_ = true;

private:
    struct Pending_update {
        Graphic_2D_ptr graphic;
        Sequence_update_type type;
        std::uint64_t number; // ascending in the queue
    };
    using Removed_sequences = std::vector<std::shared_ptr<Multi_sequence>>;

    // What drawing needs. It has a mutex of its own, which is taken last and only for a moment.
    struct Frame_state {
        std::shared_ptr<Graphic_buffer> buffer; // while on a map
        double symbol_reach = 0;                // points
        std::thread::id draw_thread;
        std::weak_ptr<HAL::Device> device;
    };

    void on_graphic_changed_(const Graphic_2D_ptr& graphic, Change change) override;
    void on_graphic_leaving_(Graphic_2D& graphic, const Graphic_2D_ptr& successor) override;
    void on_all_looks_changed_() override;
    void on_time_filtered_() override { set_dirty(); }
    void move_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target) override;
    Look look_of_(const Graphic_2D_ptr& graphic) const override;
    std::vector<std::int64_t> hit_test_(const Hit_test_request_details& request,
                                        const Display_properties_ptr& display) override;

    // A queued test for one result is answered by the GPU, with the next frame.
    Hit_test_requests& queue_for_(const Hit_test_request_details& request) override;
    void abandon_hit_tests_() override;

    // Without `mutex_`.
    Frame_state frame_state_() const;
    std::shared_ptr<Label_visibility_control> renderer_label_control_() const;
    bool shows_in_(const Display_properties& display) const;
    void follow_label_visibility_(double scale);
    void follow_resolution_(const Display_properties& display);
    void replace_placeholder_sequences_();
    void leave_outdated_atlases_(const Graphic_buffer& buffer);
    void start_sequence_task_();
    void sequence_update_task_();
    std::vector<std::int64_t> cpu_hit_test_(const Hit_test_request_details& request,
                                            const Display_properties_ptr& display);
    std::vector<std::int64_t> gpu_hit_test_(const HAL::Device_ptr& device,
                                            const Display_properties_ptr& display,
                                            const Hit_test_request_details& request);

    // With it.
    void bind_symbol_resources_(const Graphic_2D& graphic, const Symbol_ptr& symbol);
    Geometry::Point_2D transformation_anchor_(const Symbol_ptr& symbol) const;
    void take_pick_number_(Graphic_2D& graphic);
    void make_sequence_factories_();
    void create_or_update_sequences_for_graphic_(const Graphic_2D_ptr& graphic,
                                                 Sequence_update_type type,
                                                 std::unique_lock<Fair_mutex>* lock = nullptr);
    void build_next_graphic_(std::unique_lock<Fair_mutex>& lock);
    void abandon_build_();
    void note_reach_(double reach);
    bool is_exchanging_() const;
    void note_pending_updates_();
    void clear_pending_sequence_update_(int id);
    void close_batch_();
    void reopen_batch_();
    void show_batch_();
    void take_away_without_successors_();
    bool is_batch_built_() const;

    const Graphic_buffer_update_mode buffer_update_mode_;

    // Guarded by `mutex_`.
    std::shared_ptr<Graphic_buffer> graphic_buffer_;
    std::shared_ptr<Sequence_factory> sequence_factory_;
    std::shared_ptr<Sequence_factory> refresh_sequence_factory_;
    Marker_transformation_anchor marker_anchor_mode_ = Marker_transformation_anchor::position;
    std::list<Pending_update> update_queue_;
    std::unordered_map<int, std::list<Pending_update>::iterator> pending_updates_;
    std::uint64_t last_update_ = 0;
    std::optional<Pending_update> in_work_; // the task's, unless nobody needs it any more
    Removed_sequences removed_;             // since the batch was closed

    // The batch that is being built, up to the number of its last update.
    std::optional<std::uint64_t> batch_end_;
    Removed_sequences removed_in_batch_;
    Clock::time_point batch_start_;
    Clock::time_point batch_closed_;
    std::vector<int> ids_by_pick_number_{-1};
    std::vector<std::uint32_t> free_pick_numbers_;
    bool is_paused_ = false;

    // Written by the pulse alone, under `mutex_`.
    double sequence_resolution_ = 1; // map units per pixel
    double world_width_ = -1;        // while the world wraps
    Spatial_reference_ptr sequence_reference_;
    bool labels_shown_ = true;

    // The pulse's.
    bool resolution_changed_ = false;
    bool is_shown_ = false;
    int known_outdated_atlases_ = 0;

    std::atomic<bool> navigating_ = false;
    std::atomic<bool> has_zoom_followers_ = false; // or had some
    std::atomic<bool> has_pending_updates_ = false;
    std::atomic<Clock::time_point> built_until_; // all changes up to then
    std::atomic<Clock::time_point> shown_until_;
    std::atomic<bool> has_removed_ = false; // since the batch was closed
    std::atomic<bool> is_task_running_ = false;
    std::atomic<bool> is_build_unwanted_ = false; // so that the task gives it up
    Hit_test_requests gpu_hit_test_requests_;

    mutable std::mutex frame_mutex_;
    Frame_state frame_;
    std::shared_ptr<Label_visibility_control> renderer_labels_;
    std::unordered_set<Common::Fixed_128> arrived_images_;
};

} // namespace Vorl_runtimecore::Map_renderer
