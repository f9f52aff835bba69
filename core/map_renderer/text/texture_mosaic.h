#pragma once

#include "core/common/fixed_128.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/hal/texture.h"

#include <atomic>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

class Texture_mosaic;

// This is the picture of a marker, a text or a pattern's tile, before an atlas takes it.
struct Glyph_image {
    std::shared_ptr<Raster::Bitmap> bitmap; // null if none could be made

    // The place in the bitmap that comes to lie on the symbol's point, or on the line.
    Raster::Point anchor{};

    // After how many pixels a tile repeats, if that is no whole number.
    std::optional<Geometry::Point_2D> period{};

    int density = 1; // texels of the bitmap for each pixel of the screen

    // Tiles of equal height below each other; the anchor is that of the first.
    int tile_count = 1;

    // How far the bitmap is stretched besides, in one that was made smaller to save memory.
    Raster::Point stretch{1, 1};
};

// A glyph says where in an atlas a picture lies. It keeps that atlas from being dropped.
struct Texture_glyph {
    std::shared_ptr<Texture_mosaic> atlas;
    Geometry::Envelope_2D rectangle;           // pixels from the anchor, y upwards
    Geometry::Envelope_2D texture_coordinates; // of the rectangle
    Geometry::Point_2D nominal_size{};         // of one repeat, in pixels
    int density = 1;                           // texels for each pixel
    int tile_count = 1; // the others lie below the first, to which the rest belongs
};

// A mosaic is an atlas: pictures in one bitmap, and the texture made from that. With two halves,
// the glow around each picture lies half the height below it.
//
// The textures manager's lock guards what adds to it and `prepare`; the texture is the render
// thread's.
class Texture_mosaic : public std::enable_shared_from_this<Texture_mosaic> {
    struct Private_key {};

public:
    // One that many small pictures share. Null without memory.
    static std::shared_ptr<Texture_mosaic> create(int width, int height, bool two_halves);

    // The glyph of a new atlas that holds only this picture, and repeats it. `halo` is null, or as
    // large as the picture. Nothing without memory.
    static std::optional<Texture_glyph> create(const Glyph_image& image,
                                               const Raster::Bitmap* halo);

    Texture_mosaic(Private_key, std::shared_ptr<Raster::Bitmap> bitmap, bool packable,
                   bool two_halves)
        : bitmap_(std::move(bitmap)), packable_(packable), two_halves_(two_halves) {}

    // Nothing if there is no room. Room is never given back.
    std::optional<Texture_glyph> try_add_glyph(const Glyph_image& image,
                                               const Raster::Bitmap* halo);

    // How many were ever added.
    int picture_count() const { return picture_count_; }

    // Whoever draws from an outdated atlas should ask for its pictures anew, so that it can go.
    bool is_outdated() const { return outdated_; }
    void set_outdated() { outdated_ = true; }

    int mosaic_width() const { return bitmap_->width(); }
    int mosaic_height() const { return bitmap_->height(); }
    bool has_halos() const { return two_halves_; }

    // Null before the first `prepare`, and if the GPU cannot hold it.
    const std::shared_ptr<HAL::Texture>& texture() const { return texture_; }

    // Makes room for others. No picture of it may be in use.
    void clear();

    // Uploads what has changed.
    void prepare(const HAL::Device_ptr& device);
    void release_graphics_hardware_resources();

private:
    struct Region {
        int left, top, width, height;
    };

    std::optional<Region> allocate_(Raster::Size size);
    Texture_glyph place_(const Glyph_image& image, const Raster::Bitmap* halo, Region region,
                         int border);
    void create_texture_(const HAL::Device_ptr& device);
    std::shared_ptr<HAL::Texture> create_shared_texture_(const HAL::Device_ptr& device) const;
    std::shared_ptr<HAL::Texture> create_tile_texture_(const HAL::Device_ptr& device) const;
    bool upload_(HAL::Texture& texture, const HAL::Device_ptr& device, const Region& region) const;

    const std::shared_ptr<Raster::Bitmap> bitmap_;
    const bool packable_;
    const bool two_halves_;
    std::shared_ptr<HAL::Texture> texture_;
    bool refused_ = false; // by the GPU
    std::vector<Region> pending_updates_;
    int picture_count_ = 0;
    std::atomic<bool> outdated_ = false;

    // Pictures stand side by side on shelves.
    int cursor_x_ = 0;
    int shelf_y_ = 0;
    int next_shelf_y_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
