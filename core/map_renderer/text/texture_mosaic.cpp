/*
 * Packs pictures into a bitmap and keeps a GPU texture in step with it. `try_add_glyph` finds room
 * on a shelf of a shared atlas, while the static `create` that takes a picture makes an atlas for
 * it alone, to be repeated; both end in `place_`, which copies the pixels, queues their region and
 * returns the glyph. Nothing reaches the GPU until `prepare` sends the queued regions or builds
 * the texture from the bitmap. The bitmap stays in memory throughout, so a released texture can be
 * built again.
 */
#include "core/map_renderer/text/texture_mosaic.h"

#include "core/common/report.h"
#include "core/hal/capabilities.h"
#include "core/hal/image_argb_32.h"
#include "core/hal/quad.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Each picture of a shared atlas has this many empty pixels of its own on every side. Its quad
// takes in half of them, so that its edges are interpolated too.
constexpr int mosaic_gap = 4;

} // namespace

std::shared_ptr<Texture_mosaic> Texture_mosaic::create(int width, int height, bool two_halves) {
    auto bitmap = Raster::Bitmap::create(width, height);
    if (!bitmap)
        return nullptr;
    return std::make_shared<Texture_mosaic>(Private_key{}, std::move(bitmap), true, two_halves);
}

std::optional<Texture_glyph> Texture_mosaic::create(const Glyph_image& image,
                                                    const Raster::Bitmap* halo) {
    const auto [width, height] = image.bitmap->size();
    auto bitmap = Raster::Bitmap::create(width, halo ? 2 * height : height);
    if (!bitmap)
        return std::nullopt;
    // `place_` calls `shared_from_this`, so a shared pointer must own the atlas first.
    const auto atlas =
        std::make_shared<Texture_mosaic>(Private_key{}, std::move(bitmap), false, halo != nullptr);
    // Without a border the quad is exactly the tile, and repeats meet without a gap.
    return atlas->place_(image, halo, {0, 0, width, height}, 0);
}

std::optional<Texture_glyph> Texture_mosaic::try_add_glyph(const Glyph_image& image,
                                                           const Raster::Bitmap* halo) {
    // A picture without a halo may go into an atlas with two halves, but not the other way round.
    if (!packable_ || (halo && !two_halves_))
        return std::nullopt;
    const auto region = allocate_(image.bitmap->size());
    if (!region)
        return std::nullopt;
    return place_(image, halo, *region, mosaic_gap / 2);
}

// Fills the current shelf from left to right and opens a new one below when the width runs out.
std::optional<Texture_mosaic::Region> Texture_mosaic::allocate_(Raster::Size size) {
    const auto fits_from = [&](int x) { return x + size.width + mosaic_gap <= mosaic_width(); };
    const bool on_new_shelf = next_shelf_y_ == 0 || !fits_from(cursor_x_);
    const Region region{on_new_shelf ? mosaic_gap : cursor_x_,
                        on_new_shelf ? next_shelf_y_ : shelf_y_, size.width, size.height};
    // With two halves, shelves use the upper one only; the same places in the lower half belong to
    // the halos.
    const int limit = two_halves_ ? mosaic_height() / 2 : mosaic_height();
    // Checked before any member changes, so after a refusal a smaller picture can still find room.
    if (!fits_from(region.left) || region.top + size.height + mosaic_gap > limit)
        return std::nullopt;
    // Two gaps, one for each neighbour. A picture of 20 x 10 at left 4 and top 18 moves the cursor
    // to 32 and the next shelf to 36 or below, as the tallest picture of the shelf decides.
    cursor_x_ = region.left + size.width + 2 * mosaic_gap;
    shelf_y_ = region.top;
    next_shelf_y_ = std::max(next_shelf_y_, shelf_y_ + size.height + 2 * mosaic_gap);
    return region;
}

Texture_glyph Texture_mosaic::place_(const Glyph_image& image, const Raster::Bitmap* halo,
                                     Region region, int border) {
    bitmap_->copy_from(*image.bitmap, region.left, region.top);
    if (halo)
        bitmap_->copy_from(*halo, region.left, region.top + mosaic_height() / 2);
    // Only the upper region is queued; `upload_` derives the halo's from it.
    pending_updates_.push_back(region);
    ++picture_count_;

    // Covers the first tile only: a region 64 high with 4 tiles gives a box 16 high, before the
    // border is added.
    const Raster::Rect box =
        Raster::Rect{0, 0, double(region.width), double(region.height) / image.tile_count}.outset(
            border);
    const Raster::Rect in_atlas = box.moved(region.left, region.top);
    const Raster::Rect from_anchor = box.moved(-image.anchor.x, -image.anchor.y);
    const Geometry::Point_2D scale{image.stretch.x / image.density,
                                   image.stretch.y / image.density};
    const double width = mosaic_width();
    const double height = mosaic_height();
    // Both rectangles turn y upwards. A picture of 20 x 10 with border 2, anchor (10, 5), density
    // 2 and no stretch spans -6 to 6 by -3.5 to 3.5 pixels around its anchor.
    return {
        shared_from_this(),
        {from_anchor.left * scale.x, -from_anchor.bottom * scale.y, from_anchor.right * scale.x,
         -from_anchor.top * scale.y},
        {in_atlas.left / width, 1 - in_atlas.bottom / height, in_atlas.right / width,
         1 - in_atlas.top / height},
        image.period.value_or(Geometry::Point_2D{box.width() * scale.x, box.height() * scale.y}),
        image.density,
        image.tile_count};
}

// The texture keeps its old pixels; later uploads overwrite them together with the margin around
// each new picture. A `next_shelf_y_` of 0 marks the atlas as empty.
void Texture_mosaic::clear() {
    std::ranges::fill(bitmap_->pixels(), 0);
    pending_updates_.clear();
    picture_count_ = cursor_x_ = shelf_y_ = next_shelf_y_ = 0;
    outdated_ = false;
}

void Texture_mosaic::prepare(const HAL::Device_ptr& device) {
    const auto upload = [&](const Region& region) { return upload_(*texture_, device, region); };
    // The first failed upload ends the loop, and a new texture is made from the whole bitmap, so
    // the queue can be dropped either way. After a refusal nothing is tried until the resources
    // are released.
    if (!refused_ && !(texture_ && std::ranges::all_of(pending_updates_, upload)))
        create_texture_(device);
    pending_updates_.clear();
}

// With the empty pixels about the region, as those of a new texture are undefined, and with what
// lies there in the lower half.
bool Texture_mosaic::upload_(HAL::Texture& texture, const HAL::Device_ptr& device,
                             const Region& region) const {
    const int left = region.left - mosaic_gap;
    const int top = std::max(region.top - mosaic_gap, 0); // the first shelf has no gap above it
    // A region of 20 x 10 at left 4 and top 18 gives a piece of 28 x 18 that starts at column 0
    // and row 14.
    const auto piece = Raster::Bitmap::create(region.width + 2 * mosaic_gap,
                                              region.top + region.height + mosaic_gap - top);
    const auto send = [&](int from_top) {
        if (piece)
            piece->copy_from(*bitmap_, -left, -from_top);
        // The texture counts rows from the bottom: in an atlas 256 high, that piece goes to 256 -
        // 14 - 18 = 224.
        return texture.load_sub_texture(device, piece, left,
                                        mosaic_height() - from_top - piece->height());
    };
    return piece && send(top) && (!two_halves_ || send(top + mosaic_height() / 2));
}

void Texture_mosaic::create_texture_(const HAL::Device_ptr& device) {
    texture_ = packable_ ? create_shared_texture_(device) : create_tile_texture_(device);
    refused_ = !texture_->is_valid();
    if (refused_) {
        texture_.reset();
        Common::report("Texture_mosaic: the GPU cannot hold a texture of %d x %d pixels",
                       mosaic_width(), mosaic_height());
    }
}

// Most of it is empty for long, so only its shelves are sent.
std::shared_ptr<HAL::Texture>
Texture_mosaic::create_shared_texture_(const HAL::Device_ptr& device) const {
    const auto texture =
        HAL::Texture::create(device, {.wrap_mode = HAL::Texture_wrap_mode::clamp_to_edge,
                                      .width = mosaic_width(),
                                      .height = mosaic_height()});
    // `upload_` adds a gap on all sides again, so this covers the full width from row 0. With the
    // next shelf at 36 it sends 32 rows, down to one gap below the tallest picture.
    const Region shelves{mosaic_gap, mosaic_gap, mosaic_width() - 2 * mosaic_gap,
                         next_shelf_y_ - 3 * mosaic_gap};
    // Without a shelf the region's height would be negative.
    if (texture->is_valid() && next_shelf_y_ > 0)
        upload_(*texture, device, shelves);
    return texture;
}

std::shared_ptr<HAL::Texture>
Texture_mosaic::create_tile_texture_(const HAL::Device_ptr& device) const {
    std::shared_ptr<Raster::Bitmap> source = bitmap_;
    const Raster::Size powers_of_two{int(HAL::power_of_two_for(mosaic_width())),
                                     int(HAL::power_of_two_for(mosaic_height()))};
    if (powers_of_two != bitmap_->size() && !HAL::non_power_of_two_textures_are_supported(device)) {
        // Works on a clone, since the size of `bitmap_` is what the glyphs' coordinates were
        // computed from. Those are fractions of the atlas, so they also hold for the stretched
        // copy.
        const auto stretched = HAL::Image_ARGB_32::create(bitmap_->clone());
        if (stretched->scale(powers_of_two.width, powers_of_two.height))
            source = stretched->bitmap();
    }
    return HAL::Texture::create(device, source,
                                {.wrap_mode = HAL::Texture_wrap_mode::repeat,
                                 .width = source->width(),
                                 .height = source->height()});
}

void Texture_mosaic::release_graphics_hardware_resources() {
    texture_.reset();
    // Lets the next `prepare` try again, perhaps with another device.
    refused_ = false;
}

} // namespace Vorl_runtimecore::Map_renderer
