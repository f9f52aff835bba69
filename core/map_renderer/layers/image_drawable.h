#pragma once

#include "core/map_renderer/animation/timer.h"
#include "core/map_renderer/layers/drawable.h"
#include "core/map_renderer/layers/image_modifiers.h"

#include <limits>
#include <mutex>
#include <span>
#include <stop_token>
#include <vector>

namespace Vorl_runtimecore::Raster {
class Bitmap;
}

namespace Vorl_runtimecore::Map_renderer {

class Image_succession;

// The base of drawables that show one north-up raster, set as a whole or merged in pieces.
//
// Any thread may change the image, and none waits for the GPU to do so. A resolution is in map
// units per pixel; a bitmap is 32-bit, and its lower left corner lies at that of its extent.
class Image_drawable : public Drawable, public Image_modifiers {
public:
    class Image_container;

    // The lower image shows where the upper one isn't finished. Either may be null.
    struct Images {
        std::shared_ptr<Image_container> lower;
        std::shared_ptr<Image_container> upper;

        bool has_any() const { return lower || upper; }

        // The same in containers of the caller's own.
        Images share() const;
    };

    // Bits of `get_image_status_`.
    static constexpr int resolution_differs = 1;
    static constexpr int extent_differs = 2;

    // Shows at once. False, and no change, for a resolution that is not positive; false too if
    // memory lasts only for a part of the image. One that `shares_memory` is coarse if other layers
    // have taken it all (see take_memory).
    bool set_image(const Raster::Bitmap& bitmap, const Geometry::Envelope_2D& extent,
                   double resolution, bool shares_memory = false);

    // Returns whether there was an image. Does nothing while not bound to a map.
    bool clear_image();

    Images share_images_() const;

    // Takes the place of that one, whose last frame counts as its own.
    void follow_(const Image_drawable& former);

    // Whether others show what this one is to show, until it has a first image or nothing to draw.
    bool is_awaited_() const { return awaited_; }
    void set_awaited_(bool awaited) { awaited_ = awaited; }

    // Drops the image too.
    void release_graphics_hardware_resources() override;
    bool init_graphics_hardware_resources_(const HAL::Device_ptr& device) override;

    // Throws Internal_error_exception while bound to another map.
    void bind_drawable_to_map_(const std::shared_ptr<Map>& map) override;
    void lock_drawable_to_map_binding_() override;
    void unlock_drawable_to_map_binding_() override;

protected:
    // Prepares for pieces to be merged. At the same resolution, what lies inside `extent` stays and
    // new pieces fade in; at another, the old image shows underneath until the new one is complete.
    void initialize_image_container_(const Geometry::Envelope_2D& extent, double resolution);

    // Takes over the chunks of `bitmap` whose centres lie in one of the `dirty` boxes. `level` says
    // how incomplete they are, 0 for complete; a chunk never gives way to a less complete one.
    // Symbols are drawn `symbol_scale` times as large as they should be at that resolution.
    // False without a map, without an image of that resolution, and without memory.
    bool merge_image_(const Raster::Bitmap& bitmap, const Geometry::Envelope_2D& extent,
                      double resolution, std::span<const Geometry::Envelope_2D> dirty, int level,
                      double symbol_scale = 1);

    // Marks the chunks inside `area` as out of date; they show until they are replaced.
    void invalidate_chunks_(const Geometry::Envelope_2D& area);

    // Hands the image's textures to the map; false if there is no image or no map.
    bool release_image_container_(const std::shared_ptr<Map>& map);

    // -1 without an image, 0 if it fits, else the bits above.
    int get_image_status_(double resolution, const Geometry::Envelope_2D& extent) const;

    // Empty without an image.
    Geometry::Envelope_2D image_extent_() const;

    // Whether the image has yet to be drawn with all its chunks faded in. A map that nobody sees
    // draws no frames; chunks that have waited too long for one will show at once.
    bool is_fading_();

    // Sets `redraw_` while chunks fade in. With an Image_succession, shows what that says. With the
    // same other properties as the last time, shows the same again, whatever has arrived since.
    void draw_(const HAL::Device_ptr& device, Display_properties_ptr display, float opacity,
               const Render_properties_ptr& properties = nullptr);

    // Three images that show more than the view are kept, to fill the window while one for a wider
    // view is being made: those from before the last zooms in, and what this adds unless it is
    // `canceled` by then.
    void keep_wider_image_(const Raster::Bitmap& bitmap, const Geometry::Envelope_2D& extent,
                           double resolution, double symbol_scale, const std::stop_token& canceled);

    // Drops them, since something that they show has changed.
    void forget_wider_images_();

    // The same in two steps, between which they still fill the window.
    void outdate_images_();
    void drop_outdated_images_();

    // Whether one of them shows that view, with symbols of about the right size at that resolution,
    // and is up to date.
    bool has_wider_image_(const Geometry::Envelope_2D& view, double symbol_resolution) const;

    // Whether the image is for a nearer view, and a former one still surrounds it in this.
    bool is_ahead_of_(const Geometry::Envelope_2D& view, double resolution) const;

    // Whether a frame of the view would be emptier than the last one: the images are too small for
    // it, or would be too much enlarged. In a pan, new ground may take a while. With a
    // `succession`, the images are those that it shows.
    bool lacks_image_for_(const Display_properties& display,
                          const Image_succession* succession) const;

    // How many times as large as it was drawn an image may show. Beyond that it is not drawn.
    virtual double most_enlarged_() const { return std::numeric_limits<double>::infinity(); }

    // Null while not bound.
    std::shared_ptr<Map> drawable_map_() const;

    // The picture has changed. Both hooks run with no lock held.
    virtual void set_drawable_dirty_() = 0;

    // The last binding has gone, on any thread; `map` is null if the map has gone too.
    virtual void on_remove_from_map_(const std::shared_ptr<Map>& /*map*/) {}

private:
    struct Image_in_frame;
    struct Frame;

    void note_fade_(bool fading);
    void on_modified_() override { set_drawable_dirty_(); }
    bool release_containers_(Map* map);
    bool is_too_coarse_(const Image_container& image, double resolution) const;
    double filled_share_(const Display_properties& display,
                         const Image_succession* succession) const;
    float former_opacity_(const Display_properties& display) const;
    // Returns those that are not kept.
    std::vector<std::shared_ptr<Image_container>>
    keep_former_image_(std::shared_ptr<Image_container> former);
    std::shared_ptr<Image_container> wider_image_for_(const Geometry::Envelope_2D& view,
                                                      double resolution, double covered) const;
    std::vector<std::shared_ptr<Image_container>>
    add_wider_image_(std::shared_ptr<Image_container> image, double shown_resolution);
    void insert_wider_image_(std::shared_ptr<Image_container> image,
                             std::vector<std::shared_ptr<Image_container>>& dropped);
    void drop_widest_image_(std::vector<std::shared_ptr<Image_container>>& dropped);
    Image_in_frame own_image_in_frame_(const Display_properties& display,
                                       const Geometry::Envelope_2D& view, float& former_share);
    std::shared_ptr<const Frame> choose_images_(const Display_properties& display,
                                                const Render_properties_ptr& properties);

    mutable std::mutex image_mutex_; // never held while drawing
    std::weak_ptr<Map> image_map_;
    int image_binding_count_ = 0;
    std::shared_ptr<Image_container> current_;
    std::shared_ptr<Image_container> previous_;
    std::vector<std::shared_ptr<Image_container>> wider_; // the coarsest first
    std::atomic<bool> awaited_ = false;
    bool fading_ = false; // from the start of the frame that begins a fade to the end of its last
    Timer last_fade_step_;
    std::shared_ptr<const Frame> frame_; // the last one
};

} // namespace Vorl_runtimecore::Map_renderer
