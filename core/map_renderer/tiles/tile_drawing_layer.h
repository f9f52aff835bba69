#pragma once

#include "core/map_renderer/layers/image_modifiers.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/layers/render_action_tester.h"
#include "core/map_renderer/tiles/tile.h"
#include "core/map_renderer/tiles/tile_render_properties.h"

#include <functional>
#include <map>

namespace Vorl_runtimecore::Map_renderer {

// What all layers of tiles share: deciding which tiles a view needs and when to ask for them,
// drawing those that have a texture, and letting them go. Where tiles come from is the subclass's
// business: a `Tile_layer` fetches them itself, and so do all layers of apps.
//
// Until a view is complete, the tiles left over from earlier views show underneath. The public
// operations that are not the map's are for any thread.
class Tile_drawing_layer : public Layer_2D, public Drawable, public Image_modifiers {
public:
    // Null until the layer is initialized.
    std::shared_ptr<const Tiling_scheme> tiling_scheme() const;

    int lod_count() const;

    // Map units per pixel; NaN for a level that does not exist.
    double lod_resolution(int level) const;

    // The level of detail for a view; -1 without levels.
    virtual int lod_compute(const Display_properties& display) const;

    // The render pixels per inch, up to the screen's, if the layer has them; else the tiles' own.
    float tile_display_dpi() const;

    std::optional<Geometry::Envelope_2D> full_extent() const override;

    // Has the next pulse drop all tiles and ask for them anew.
    void clear_tiles() { clear_requested_ = true; }

    // While the map is animated, or dragged, tiles are asked for only once in so many seconds; with
    // 0, as at first, not until it rests.
    void set_request_intervals(double while_animating, double while_interacting) {
        tester_.set_intervals(while_animating, while_interacting);
    }

    // Whether new tiles fade in, as they do at first.
    void set_fade_in(bool fade_in) { fade_in_ = fade_in; }

    bool render_properties_required() const override { return effective_visible(); }
    bool check_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) override {
        return verify_spatial_reference(map_spatial_reference);
    }
    bool prepare(Render_properties_ptr& render_properties,
                 const Display_properties_ptr& display) override;

    // While tiles fade in, and while the view is incomplete and more can be expected.
    bool processing_() override;

    bool lacks_picture(const Render_properties_ptr&, const Display_properties& display) override;
    bool has_arrivals() const override { return source_changed_; }

    void draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
              const Display_properties_ptr& display) override;
    bool hides_view(const Render_properties_ptr& render_properties,
                    const Display_properties& display) override;
    void release_graphics_hardware_resources() override;
    bool init_graphics_hardware_resources_(const HAL::Device_ptr& device) override;
    void lock_drawable_to_map_binding_() override { lock_map_binding_(); }
    void unlock_drawable_to_map_binding_() override { unlock_map_binding_(); }
    void on_map_pause_() override { drop_everything_(); }

protected:
    using Tile_table = std::map<Tile_key, Tile_ptr>;
    using Tile_frames = std::vector<Tile_frame_ptr>; // the most urgent first

    using Layer_2D::Layer_2D;

    void set_tiling_scheme_(std::shared_ptr<const Tiling_scheme> scheme);
    void on_unbind_from_map_() override { drop_everything_(); }

    // The subclass's part. All but the last are called without `tiles_mutex_`.

    // Once a pulse while the layer shows; returns whether a frame is needed.
    virtual bool prepare_source_() = 0;

    // Withdraws the requests that none of the frames has a use for. For the first `due_count` the
    // time has come to ask for what is missing; returns whether that has been done for all.
    virtual bool update_requests_(const Tile_frames& frames, std::size_t due_count) = 0;
    static bool is_wanted(const Tile_frames& frames, const Tile& tile);

    // On the render thread: moves tiles that have arrived to `ready_tiles_`.
    virtual void receive_textures_(const HAL::Device_ptr& device) = 0;

    // Withdraws all requests and forgets what has arrived. `map` takes GPU objects; it may be null.
    virtual void drop_requests_(const std::shared_ptr<Map>& map) = 0;

    // The same on the render thread, which releases GPU objects itself.
    virtual void release_requests_() = 0;

    virtual bool expects_tiles_() const = 0;

    // Guards the tables of the subclass too, and the sub keys of all tiles. The pulse needs it, so
    // it is held only to look at tables and change them.
    mutable std::mutex tiles_mutex_;
    Tile_table ready_tiles_;

private:
    struct Tile_quad {
        std::shared_ptr<HAL::Texture> texture;
        Geometry::Envelope_2D extent;
        float opacity;
        Coverage coverage;
        int level;
        Geometry::Envelope_2D part = extent; // that shows
    };

    // What was drawn last.
    struct Shown_view {
        double resolution;
        double rotation;
        double filled;  // shares of the view: that with tiles
        double missing; // and that without, though there is data
    };

    void on_modified_() override { set_dirty(); }
    bool shows_in_(const Display_properties& display) const;
    bool view_rests_(const Display_properties& display, bool changed);
    Tile_frames frames_to_fill_(const Tile_frame_ptr& frame, const Display_properties& display);
    void clear_tiles_();
    void drop_ready_tiles_(Map* map);
    void drop_everything_();
    void forget_shown_();

    // With `tiles_mutex_` held. What is dropped may only be released after that.
    void drop_tiles_(const std::function<bool(const Tile&)>& is_of_no_use,
                     std::vector<Tile_ptr>& dropped);
    void drop_unseen_tiles_(const Tile_render_properties& frame,
                            const std::vector<Tile_key>& needed, std::vector<Tile_ptr>& dropped);

    bool is_emptier_(const Tile_render_properties& frame, const Display_properties& display) const;
    std::vector<Geometry::Envelope_2D> gaps_in_(const Tile_render_properties& frame,
                                                std::vector<Geometry::Envelope_2D> places,
                                                float opacity = 0) const;
    void end_fades_over_nothing_(const Tile_render_properties& frame,
                                 const Display_properties& display);

    std::vector<Tile_quad> get_render_list_(const Tile_render_properties& frame,
                                            const Display_properties& display);
    static std::vector<Tile_quad> cut_where_covered_(std::vector<Tile_quad> quads);
    bool is_covered_(const Tile_render_properties& frame,
                     const std::vector<Tile_key>& needed) const;
    float opacity_of_(const Tile& tile) const { return fade_in_ ? tile.fader.opacity() : 1; }
    // Null unless it is ready and has faded in.
    const Tile* settled_tile_(const Tile_key& key) const;

    mutable std::mutex scheme_mutex_;
    std::shared_ptr<const Tiling_scheme> scheme_;

    // Keeps a clear on another thread apart from the pulse; taken before `tiles_mutex_`.
    std::mutex requests_mutex_;
    Render_action_tester tester_;

    // Under `tiles_mutex_`.
    Tile_frames awaited_frames_; // may be ahead of the one being drawn
    std::optional<Shown_view> shown_;

    // The pulse's.
    Tile_frame_ptr view_frame_;   // of the last view
    Tile_frame_ptr coarse_frame_; // that is to fill a view before its own tiles have come
    bool source_changed_ = false;

    std::atomic<bool> fade_in_ = true;
    std::atomic<bool> clear_requested_ = false;
    std::atomic<bool> tiles_cleared_ = false;
    std::atomic<bool> request_deferred_ = false;
    std::atomic<bool> showing_ = false; // in the last pulse
    std::atomic<bool> fading_ = false;  // these two in the last frame
    std::atomic<bool> fully_covered_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
