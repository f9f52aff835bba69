#pragma once

#include "core/map_renderer/canvas/render_properties.h"
#include "core/map_renderer/layers/image_drawable.h"

namespace Vorl_runtimecore::Map_renderer {

// A canvas drawable shows a group of neighbouring canvas layers as one image.
//
// With each pulse it works out which cells of a grid of 256 pixels need drawing, and makes a pass
// of them. A pass draws its layers at the same time, on task threads. Passes run one after the
// other, so that older pixels never cover newer ones; those that wait are merged. The GPU stretches
// what there is while the map zooms. A pass that begins in a zoom out is for the view to which that
// leads, or else the old picture would shrink in an empty window. One in an animated zoom in is for
// about the view that shows when it ends, so that symbols are never stretched for long. One begins,
// too, when fingers or the mouse pause on the map: upright symbols would else lean for as long as
// they rest there.
//
// Until a pass for a zoom out ends, an older picture fills the margin. Two are drawn ahead for that
// while the map rests, of views 4 and 20 times as wide, each with at most as many pixels as the
// screen; but not where an older one shows symbols of about the same size.
class Canvas_drawable final : public Image_drawable,
                              public std::enable_shared_from_this<Canvas_drawable> {
    struct Private_key {};

public:
    using Group = std::vector<Canvas_layer_ptr>;

    // Whether `layer` can be drawn into one image with the group below it, which is not empty.
    static bool can_join(const Group& group, const Canvas_layer& layer);

    // The layers, from the bottom up, stay bound to their map for as long as the drawable lives.
    static std::shared_ptr<Canvas_drawable> create(Group layers) {
        return std::make_shared<Canvas_drawable>(Private_key{}, std::move(layers));
    }
    Canvas_drawable(Private_key, Group layers);
    ~Canvas_drawable() override;

    const Group& layers() const { return layers_; }

    // Whether any of the layers can be drawn, as far as is known without asking them.
    bool fits_map() const;

    // True if any of the layers can be drawn.
    bool check_spatial_reference(const Spatial_reference_ptr& of_map) override;

    bool prepare(Render_properties_ptr&, const Display_properties_ptr& display) override;
    bool processing_() override;

    // Whether a pass is running or waiting.
    bool is_drawing();

    bool lacks_picture(const Render_properties_ptr& properties,
                       const Display_properties& display) override;
    void draw(const HAL::Device_ptr& device, const Render_properties_ptr& properties,
              const Display_properties_ptr& display) override;
    void release_graphics_hardware_resources() override;

    // The strips of `extent` that lie outside of what is `shown`, if over 64 pixels wide.
    static std::vector<Geometry::Envelope_2D> chop_envelope_(const Geometry::Envelope_2D& extent,
                                                             const Geometry::Envelope_2D& shown,
                                                             double units_per_pixel);

private:
    using Pass = Canvas_layer::Render_properties;
    using Pass_ptr = Canvas_layer::Pass_ptr;
    class Task_count;

    struct Layer_state {
        bool is_offered = false; // whatever the scale
        bool is_drawn = false;
        bool redraw_pending = false;
    };

    // A pass, and the indexes of the layers that it has to draw.
    struct Draw_request {
        Pass_ptr pass;
        std::vector<std::size_t> layers;
    };

    // On the pulse.
    void prepare_(const Display_properties_ptr& display);
    bool is_redraw_due_(std::size_t index, const Display_properties_ptr& display, bool is_put_off);
    bool awaits_data_() const;
    void draw_ahead_(const Display_properties_ptr& display, double idle_seconds);
    bool is_drawing_beyond_(double resolution);
    Display_properties_ptr nearer_view_after_(double passes, const Display_properties& shown);
    double growth_during_pass_(const Display_properties& display, double seconds);
    double symbol_scale_on_the_way_(const Display_properties& shown,
                                    const Display_properties& destination);
    double symbol_scale_until_next_(const Display_properties& shown,
                                    const Display_properties& nearer);
    double growth_beyond_(const Display_properties& destination, const Display_properties& shown);
    Display_properties_ptr zoomed_out_(const Display_properties_ptr& display, double growth) const;
    bool shows_any_(const Display_properties& display) const;
    bool has_turned_(double rotation) const;
    std::vector<Geometry::Envelope_2D> areas_to_draw_(const Geometry::Envelope_2D& grid,
                                                      double resolution, double world_width);
    double world_width_of_(const Display_properties& display) const;
    double image_scale_(double detail) const;
    Draw_request create_request_(const Display_properties& display, double resolution,
                                 const std::vector<bool>& is_drawn, bool is_for_later) const;

    // On any thread.
    void cancel_drawing_(const Geometry::Envelope_2D& unless_within);
    void add_request_(Draw_request request);
    void start_next_pass_();
    void start_layers_(const Draw_request& request);
    void note_failure_(const Pass& pass);
    void cancel_drawing_ahead_();

    // On task threads.
    static void draw_layer_(const std::weak_ptr<Canvas_drawable>& drawable, Canvas_layer& layer,
                            const Pass_ptr& pass, std::size_t index);
    void publish_(const Pass& pass, int blocking_slices);

    double most_enlarged_() const override { return 4; } // symbols would be giants
    void set_drawable_dirty_() override { dirty_ = true; }
    void on_remove_from_map_(const std::shared_ptr<Map>& map) override;

    const Group layers_;
    const std::shared_ptr<Task_count> tasks_;
    std::atomic<bool> dirty_ = false;

    // What is owed until the next pass is made.
    std::atomic<bool> redraw_all_ = true;
    std::atomic<bool> has_failed_ = false; // and left a hole, which the next pass has to fill
    std::vector<Geometry::Envelope_2D> updates_;

    std::vector<Layer_state> states_;
    double last_units_per_pixel_ = Geometry::quiet_nan;
    double last_symbol_scale_ = 1;
    double shown_units_per_pixel_ = Geometry::quiet_nan;
    double zoom_out_speed_ = 0; // in powers of e for each second
    Timer last_prepared_;
    Timer last_moved_;                           // the view
    double rest_seconds_ = 0;                    // since the view moved or anything was due
    std::size_t steps_ahead_ = 0;                // taken for this view
    std::array<bool, 2> has_zoomed_{true, true}; // since each of these was taken last
    double drawn_rotation_ = 0;
    double last_world_width_ = 0;

    std::mutex pass_mutex_;
    Pass_ptr running_;
    Draw_request waiting_;
    Pass_ptr ahead_; // runs beside the others, until one of them begins
    Timer since_begin_;
    Timer since_begin_ahead_;
    double pass_seconds_ = 0;  // of the last that was finished
    double seconds_ahead_ = 0; // of the last ahead, also if it was canceled

    std::mutex publish_mutex_; // only tasks take it
};

} // namespace Vorl_runtimecore::Map_renderer
