#pragma once

#include "core/labeling/model/label_layer_interface.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/labels/label_state.h"

#include <chrono>

namespace Vorl_runtimecore::Map_renderer {

// This layer shows the labels of all layers of a map, each as one text graphic that fades in and
// out. It owns the label engine, hands it the view, and runs it on a task of low priority.
//
// No frame waits for the engine, and nothing waits for the layer's tasks: each holds the layer.
class Label_layer final : public Graphics_layer, public Labeling::Label_layer_interface {
public:
    // `callback` may be null.
    static std::shared_ptr<Label_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback);
    Label_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback);

    const Label_engine_ptr& label_engine() const { return placing_engine_; }

    // For the map's pulse: starts the next step of the animations.
    void pulse();

    // While the map moves the engine gets the view five times a second. While it zooms, each label
    // goes at the scale at which it would meet another, and the engine gets no view but that to
    // which an animation zooms out.
    bool prepare(Render_properties_ptr& render_properties,
                 const Display_properties_ptr& display) override;
    bool processing_() override { return was_busy_ || Graphics_layer::processing_(); }
    bool is_behind_(Clock::time_point asked) override {
        return was_busy_ || Graphics_layer::is_behind_(asked);
    }
    void on_map_pause_() override;

    // These fade. A graphic counts as visible from the start of its way in to that of its way out.
    // Unknown ids are ignored.
    int add_graphic(const Graphic_ptr& graphic) override;
    void remove_graphic(int id) override;
    bool is_graphic_visible(int id) const override;
    void set_graphic_visibility(int id, bool visible) override;

    int add_graphic_label(const std::string& text, const Labeling::Label_class& label_class,
                          const Labeling::Render_position& position) override;
    void remove_graphic_label(int id) override { remove_graphic(id); }
    void set_graphic_label_position(int id, Geometry::Point_2D anchor) override;
    void set_graphic_label_offset(int id, Geometry::Point_2D offset) override;
    void set_graphic_label_text(int id, const std::string& text) override;
    void set_graphic_label_angle(int id, double degrees) override;
    void
    set_graphic_label_graphemes(int id,
                                const std::vector<Labeling::Grapheme_position>& graphemes) override;
    void set_graphic_label_visibility(int id, bool visible) override {
        set_graphic_visibility(id, visible);
    }
    void set_graphic_label_opacity(int id, double opacity) override;
    void set_graphic_label_minscale(int id, double scale) override;
    void set_graphic_label_maxscale(int id, double scale) override;

    std::uint8_t animation_fade_frames() const override { return fade_frames_; }
    std::uint8_t animation_move_frames() const override { return move_frames_; }
    std::uint8_t animation_rotate_frames() const override { return rotate_frames_; }
    void set_animation_fade_frames(std::uint8_t frames) override { fade_frames_ = frames; }
    void set_animation_move_frames(std::uint8_t frames) override { move_frames_ = frames; }
    void set_animation_rotate_frames(std::uint8_t frames) override { rotate_frames_ = frames; }

private:
    using Clock = std::chrono::steady_clock;

    struct View {
        bool operator==(const View&) const = default;

        Geometry::Envelope_2D bounds;
        double rotation = 0;
        bool wraps = false;
    };

    void on_unbind_from_map_() override;
    std::shared_ptr<Label_layer> shared_self_();

    // The pulse's.
    bool is_hand_over_due_(const Display_properties& display) const;
    bool hand_over_destination_(const Display_properties& display);
    void hand_over_(const Display_properties_ptr& display);
    void leave_room_for_grid_(const Display_properties& display);
    void tell_whether_moving_(const Display_properties& display);
    void tell_layer_order_();
    void follow_scale_(double scale);
    void start_labeling_task_();

    int add_label_(const Graphic_ptr& graphic, const Label_state& state);
    void step_animation_(double time);

    // Calls `change` with the label's graphic and state, if there is one, under `mutex_`.
    template <class Edit>
    void change_label_(int id, const Edit& change);

    // With `mutex_` held.
    void settle_label_(int id, Label_state& state);
    void track_nearest_scale_thresholds_(double threshold);
    bool step_label_(int id, double time, Ids& gone);

    const Label_engine_ptr placing_engine_;
    std::atomic<std::uint8_t> fade_frames_ = 0;
    std::atomic<std::uint8_t> move_frames_ = 0;
    std::atomic<std::uint8_t> rotate_frames_ = 0;
    std::atomic<bool> is_labeling_ = false;
    std::atomic<bool> is_stepping_ = false;

    // Guarded by `mutex_`.
    std::unordered_map<int, Label_state> states_;
    std::unordered_set<int> animating_;
    std::atomic<bool> has_animations_ = false; // read without it

    // No label has a scale limit between these two, which lie around the present scale. They are
    // written under `mutex_`.
    std::atomic<double> lower_threshold_ = 0;
    std::atomic<double> upper_threshold_ = Geometry::positive_infinity;

    // Written by the pulse alone.
    std::atomic<double> scale_ = 0;
    std::atomic<double> orientation_ = 0;
    View view_; // the one that the engine has
    bool view_changed_ = true;
    double destination_ = 0; // the map units per pixel to which it zooms out, once handed over
    bool is_moving_ = false; // as the engine knows it
    View grid_view_;         // for which it knows what the grid's labels cover
    std::uint64_t grid_state_ = 0;
    std::vector<int> source_order_; // as the engine knows it
    bool was_busy_ = false;
    Clock::time_point view_changed_at_ = Clock::now();
    Clock::time_point last_step_ = Clock::now();
};

} // namespace Vorl_runtimecore::Map_renderer
