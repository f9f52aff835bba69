/*
 * Looks a glyph up by its picture's key, the halo size and whether it has a glow, and on a miss
 * has the picture made, adds the glow and packs both into an atlas. The lookup is done twice,
 * under the read lock before the picture is made and under the write lock before it is stored, so
 * slow work holds up nobody. `atlases_` owns the atlases while `glyphs_` refers to them by plain
 * pointers, so entries must go before their atlas does. The use count of an atlas therefore tells
 * how many outsiders hold it, and `prepare` relies on that to drop or retire atlases.
 */
#include "core/map_renderer/text/textures_manager.h"

#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/text/pattern_tiles.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/filters.h"

#include <unordered_set>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

constexpr int shared_atlas_side = 2048;
constexpr int largest_shared_picture = 131; // without the margins for its glow

// The glow lies below the picture, and would show through one that is translucent. So only the
// pixels along the picture's edges keep it, which are covered in part.
bool hollow_out(Raster::Bitmap& glow, const Raster::Bitmap& picture, int density) {
    constexpr int steepness = 4; // faint shadows keep some of the glow
    // Holds how much of the glow may stay at each pixel: 255 where the picture is empty, 127 at an
    // alpha of 32, and 0 from an alpha of 64 upwards.
    Raster::Bitmap bare;
    if (!bare.allocate(picture.width(), picture.height(), Raster::Bitmap::Format::alpha_8))
        return false;
    std::ranges::transform(picture.pixels(), bare.bytes().begin(), [](Raster::Pixel pixel) {
        return std::uint8_t(255 - std::min(steepness * int(pixel >> 24), 255));
    });
    // Widens the bare area by `density` pixels into the picture, so that the glow reaches under
    // its partly covered edge and leaves no gap there.
    if (!Raster::dilate(bare, density, density, Raster::Edge::wrap))
        return false;
    // The product with 0x01010101 copies the new alpha into all four channels, which gives
    // premultiplied white. A glow of 200 where 127 is left becomes 200 * 127 / 255 = 99, or 0x63
    // in each channel.
    std::ranges::transform(
        glow.pixels(), bare.bytes(), glow.pixels().begin(),
        [](Raster::Pixel pixel, unsigned left) { return (pixel >> 24) * left / 255 * 0x01010101; });
    return true;
}

std::shared_ptr<Raster::Bitmap> full_glow(const Raster::Bitmap& picture, int halo_size) {
    // Works on a clone, because the caller still needs the picture itself to store it beside the
    // glow.
    const auto image = HAL::Image_ARGB_32::create(picture.clone());
    return image->convert_to_halo(float(halo_size)) ? image->bitmap() : nullptr;
}

std::shared_ptr<Raster::Bitmap> glow_around(const Raster::Bitmap& picture, int halo_size,
                                            int density) {
    auto glow = full_glow(picture, halo_size);
    return glow && hollow_out(*glow, picture, density) ? glow : nullptr;
}

// A line's tile says how much of each pixel is covered, whatever the line's colour.
std::shared_ptr<Raster::Bitmap> glow_beside_line(const Raster::Bitmap& tile, int halo_size, int) {
    // Unlike `hollow_out` this takes away exactly what the line covers, without widening. A glow
    // of 200 under a covering of 51 keeps 200 * 204 / 255 = 160, and under a full covering
    // nothing.
    auto glow = full_glow(tile, halo_size);
    if (glow)
        std::ranges::transform(glow->pixels(), tile.pixels(), glow->pixels().begin(),
                               [](Raster::Pixel pixel, Raster::Pixel covering) {
                                   return (pixel >> 24) * (255 - (covering >> 24)) / 255 *
                                          0x01010101;
                               });
    return glow;
}

// For a line that cannot be seen, but whose selection can.
std::shared_ptr<Raster::Bitmap> glow_as_if_opaque(const Raster::Bitmap& picture, int halo_size,
                                                  int) {
    const auto opaque = picture.clone();
    if (!opaque)
        return nullptr;
    // Any trace of alpha counts as fully opaque, so the strength of the glow does not depend on
    // how faint the picture is.
    for (Raster::Pixel& pixel : opaque->pixels())
        pixel = pixel >> 24 ? 0xFFFFFFFF : 0;
    return full_glow(*opaque, halo_size);
}

std::int64_t texels_of(const Texture_mosaic& atlas) {
    // The first factor is widened before the product, so that the multiplication is done in 64
    // bits.
    return std::int64_t{atlas.mosaic_width()} * atlas.mosaic_height();
}

std::uint32_t tenths_of(float width) {
    return Geometry::convert_value<std::uint32_t>(std::round(width * 10));
}

} // namespace

// The low half holds the symbol type with the style from bit 16 upwards, the high half the width
// in tenths. Widths of 1.46 and 1.54 both give 15, and so the same key.
Common::Fixed_128 Textures_manager::glyph_id(Simple_line_symbol_style style, float width) {
    return {std::uint64_t(Symbol_type::simple_line) | std::uint64_t(style) << 16, tenths_of(width)};
}

// The high half stays zero here; `get_fill_glyph` puts the side of the tile there.
Common::Fixed_128 Textures_manager::glyph_id(Simple_fill_symbol_style style) {
    return {std::uint64_t(Symbol_type::simple_fill) | std::uint64_t(style) << 16};
}

std::optional<Texture_glyph> Textures_manager::get_symbol_glyph(const Common::Fixed_128& key,
                                                                bool with_halo,
                                                                const Image_maker& make_image,
                                                                Storage_hint hint) {
    // The choice of the halo maker also decides `with_halo` in the key, so a picture with a glow
    // and the same one without are stored apart.
    return get_glyph_(key, make_image, with_halo ? glow_around : nullptr, hint);
}

std::optional<Texture_glyph> Textures_manager::get_marker_glyph(const Common::Fixed_128& key,
                                                                bool with_halo,
                                                                const Image_maker& make_image,
                                                                Storage_hint hint) {
    const auto make_or_throw = [&](int halo_size) {
        Glyph_image image = make_image(halo_size);
        // Thrown from inside `get_glyph_` while no lock is held and nothing has been stored. A
        // bitmap that exists but is empty passes here, and ends as an empty result instead.
        if (!image.bitmap)
            throw Common::Internal_error_exception("Failed to rasterize glyph",
                                                   Common::Library::map_renderer);
        return image;
    };
    return get_symbol_glyph(key, with_halo, make_or_throw, hint);
}

std::optional<Texture_glyph> Textures_manager::get_line_glyph(Simple_line_symbol_style style,
                                                              float width) {
    // The width of the key, so that it does not matter who asked first.
    width = width > 0 ? float(std::max(tenths_of(width), 1u)) / 10 : 0;
    // Zero, negative and NaN widths all arrive here as 0 and share one key. A positive width never
    // does: 0.04 rounds to no tenths, but is raised to 0.1.
    if (width == 0)
        style = Simple_line_symbol_style::Null;
    return get_glyph_(
        glyph_id(style, width),
        [=](int halo_size) { return create_line_image(width, style, halo_size); },
        style == Simple_line_symbol_style::Null ? glow_as_if_opaque : glow_beside_line,
        Storage_hint::own_texture);
}

// The side of the tile follows the resolution within limits: at 1 pixel per point 7.5 + 0.5 = 8 is
// raised to 10, and at 30 the result of 225.5 is cut to 160.
std::optional<Texture_glyph> Textures_manager::get_fill_glyph(Simple_fill_symbol_style style) {
    // Hatching is about as wide on any screen, and stays on whole pixels.
    const int side =
        std::clamp(Geometry::convert_value<int>(7.5 * pixels_per_point() + 0.5), 10, 160);
    // The side is part of the key, so a change of resolution leads to a new tile instead of a
    // stretched old one.
    return get_glyph_(
        {glyph_id(style).low, std::uint64_t(side)},
        [=](int) { return create_fill_image(style, side); }, nullptr, Storage_hint::own_texture);
}

std::optional<Texture_glyph> Textures_manager::get_glyph_(const Common::Fixed_128& picture,
                                                          const Image_maker& make_image,
                                                          Halo_maker make_halo, Storage_hint hint) {
    // `halo_size_` may change at any moment. It is read once, so that the key, the margin and the
    // glow agree on one value.
    const Key key{picture, halo_size_, make_halo != nullptr};
    {
        const Common::Read_locker reading(lock_);
        if (auto glyph = find_(key))
            return glyph;
    }

    Glyph_image image = make_image(key.halo_size);
    const bool has_picture = image.bitmap && !image.bitmap->is_empty();
    // With a halo of 5 the limit is 131 + 10 = 141 pixels, and a picture of 142 gets its own
    // texture. From a halo of 191 on, a quarter of the atlas side, 512, is the limit.
    if (has_picture &&
        std::max(image.bitmap->width(), image.bitmap->height()) >
            std::min(largest_shared_picture + 2 * key.halo_size, shared_atlas_side / 4))
        hint = Storage_hint::own_texture;
    // Must run before the glow is made, which is derived from the reduced bitmap, and with no lock
    // held, as it takes the read lock itself.
    if (has_picture && hint == Storage_hint::own_texture)
        fit_into_room_(image, make_halo != nullptr);
    // The halo in pixels of the bitmap. A size of 5 at density 2, in a picture shrunk to a
    // quarter, is 5 * 2 / 4 = 2.5, rounded up to 3.
    const int halo_size = int(std::ceil(key.halo_size * image.density / image.stretch.x));
    const auto halo =
        has_picture && make_halo ? make_halo(*image.bitmap, halo_size, image.density) : nullptr;
    // A glow that was asked for but could not be made fails the whole glyph. Nothing is stored, so
    // the next call tries again.
    if (!has_picture || (make_halo && !halo)) {
        Common::report("Textures_manager::creation of symbol glyph FAILED");
        return std::nullopt;
    }
    if (Cim_rasterizer::Drawing_limit::is_unwanted()) // others need all of the picture
        return Texture_mosaic::create(image, halo.get());

    const Common::Write_locker writing(lock_);
    // Two threads can miss the same key above and both make the picture. The later one throws its
    // own away, which keeps one entry for a key.
    if (auto glyph = find_(key)) // another thread has been quicker
        return glyph;
    const auto glyph = store_glyph_(image, halo.get(), hint);
    if (!glyph) {
        Common::report("Textures_manager: creation of symbol glyph FAILED");
        return std::nullopt;
    }
    Entry entry{*glyph, glyph->atlas.get()};
    // Without this the map itself would hold the atlas, and its use count could never fall to 1
    // again.
    entry.glyph.atlas.reset();
    glyphs_.emplace(key, entry);
    return glyph;
}

// Tiles below each other stay whole, as each has its own rows. They are not large.
void Textures_manager::fit_into_room_(Glyph_image& image, bool with_halo) const {
    constexpr std::int64_t most_texels = 1 << 25; // 128 MB, and as much again on the GPU
    constexpr std::int64_t least_share = 64 * 64;

    std::int64_t room = most_texels;
    {
        const Common::Read_locker reading(lock_);
        // Pictures being made by other threads are not counted yet, so the limit is approximate.
        // The room may even be negative, which `least_share` makes up for.
        room -= own_texels_;
    }
    const auto [width, height] = image.bitmap->size();
    const double texels = double(width) * height * (with_halo ? 2 : 1);
    // One picture may take an eighth of the room. With all of it free that is 4,194,304 texels, so
    // 4096 x 4096 without a glow gets a share of sqrt(0.25) = 0.5 and becomes 2048 x 2048. With no
    // room left it becomes 64 x 64.
    const double share = std::sqrt(double(std::max(room / 8, least_share)) / texels);
    if (share >= 1 || image.tile_count > 1)
        return;
    const Raster::Size size{std::max(int(width * share), 1), std::max(int(height * share), 1)};
    const auto smaller = HAL::Image_ARGB_32::create(image.bitmap);
    if (!smaller->scale(size.width, size.height))
        return;
    // Taken from the whole-numbered sizes, not from `share`: a width of 101 cut to 50 has a ratio
    // of 2.02. The stretch grows by that ratio as the bitmap shrinks, so the drawn size stays the
    // same.
    const Raster::Point ratio{double(width) / size.width, double(height) / size.height};
    image.bitmap = smaller->bitmap();
    image.anchor = {image.anchor.x / ratio.x, image.anchor.y / ratio.y};
    image.stretch = {image.stretch.x * ratio.x, image.stretch.y * ratio.y};
}

std::optional<Texture_glyph> Textures_manager::find_(const Key& key) const {
    const auto found = glyphs_.find(key);
    if (found == glyphs_.end())
        return std::nullopt;
    Texture_glyph glyph = found->second.glyph;
    // Gives the caller a share in the atlas, which the stored glyph lacks. The plain pointer is
    // valid as long as the lock is held, since entries are erased before their atlas.
    glyph.atlas = found->second.atlas->shared_from_this();
    return glyph;
}

// Only the newest shared atlas is filled, so that the older ones can fall out of use.
std::optional<Texture_glyph> Textures_manager::store_glyph_(const Glyph_image& image,
                                                            const Raster::Bitmap* halo,
                                                            Storage_hint hint) {
    std::optional<Texture_glyph> glyph;
    // The hint doubles as the index of the slot, so `shared` and `letters` must stay 0 and 1. A
    // null `open` stands for a texture of its own.
    Texture_mosaic** const open =
        hint == Storage_hint::own_texture ? nullptr : &open_atlases_[std::size_t(hint)];
    // When the open atlas has no place left, control falls through to a fresh one, which then
    // takes over the slot.
    if (open && *open && (glyph = (*open)->try_add_glyph(image, halo)))
        return glyph;
    if (!open)
        glyph = Texture_mosaic::create(image, halo);
    else if (const auto atlas = empty_atlas_())
        glyph = atlas->try_add_glyph(image, halo);
    if (!glyph)
        return std::nullopt;
    atlases_.push_back({glyph->atlas, hint});
    // A plain pointer is enough, because `drop_unused_atlases_` passes over open atlases. The one
    // replaced here can be retired or dropped from now on.
    if (open)
        *open = glyph->atlas.get();
    else
        own_texels_ += texels_of(*glyph->atlas);
    return glyph;
}

std::shared_ptr<Texture_mosaic> Textures_manager::empty_atlas_() {
    // The spare is taken out of its member, so that it cannot be handed out a second time.
    auto atlas = std::exchange(spare_atlas_, nullptr);
    if (!atlas)
        return Texture_mosaic::create(shared_atlas_side, shared_atlas_side, true);
    atlas->clear();
    return atlas;
}

void Textures_manager::release_symbol_glyph(const Common::Fixed_128& key) {
    const Common::Write_locker writing(lock_);
    // Keys are ordered by picture, then halo size, then glow, so this is the lowest possible key
    // of the picture. The loop then erases its entries for all halo sizes; the atlases stay.
    auto entry = glyphs_.lower_bound({key, std::numeric_limits<int>::min(), false});
    while (entry != glyphs_.end() && entry->first.picture == key)
        entry = glyphs_.erase(entry);
}

std::size_t Textures_manager::atlas_count() const {
    const Common::Read_locker reading(lock_);
    return atlases_.size();
}

bool Textures_manager::is_open_(const Texture_mosaic* atlas) const {
    return std::ranges::count(open_atlases_, atlas) > 0;
}

// Each sequence of a marker holds its atlas. One of letters draws many pictures, so of those it
// is not known how many are in use.
void Textures_manager::mark_outdated_atlases_() {
    for (const auto& [atlas, content] : atlases_) {
        // One is taken off for `atlases_` itself. Of 100 pictures 49 holders are too few, while 50
        // keep the atlas in use.
        const long holders = atlas.use_count() - 1;
        if (content != Storage_hint::shared || atlas->is_outdated() || is_open_(atlas.get()) ||
            2 * holders >= atlas->picture_count())
            continue;
        atlas->set_outdated();
        // Later requests miss and put the picture into the open atlas, while the present holders
        // go on drawing from the old one.
        std::erase_if(glyphs_,
                      [&](const auto& entry) { return entry.second.atlas == atlas.get(); });
        // Raised after the flag is set, so a thread that sees the new count also finds the atlas
        // outdated.
        ++outdated_atlas_count_;
    }
}

// Under the write lock an atlas that only the manager holds can gain no holder.
void Textures_manager::drop_unused_atlases_() {
    std::unordered_set<const Texture_mosaic*> unused;
    for (const auto& [atlas, content] : atlases_)
        if (atlas.use_count() == 1 && !is_open_(atlas.get()))
            unused.insert(atlas.get());
    if (unused.empty())
        return;
    // The entries go first, as their plain pointers would dangle once the atlases are erased
    // below.
    std::erase_if(glyphs_, [&](const auto& entry) { return unused.contains(entry.second.atlas); });
    for (const Atlas& atlas : atlases_) {
        if (!unused.contains(atlas.mosaic.get()))
            continue;
        // A texture of its own gives its texels back to the room for new pictures. Of several
        // unused shared atlases the last becomes the spare, and the others are freed.
        if (atlas.content == Storage_hint::own_texture)
            own_texels_ -= texels_of(*atlas.mosaic);
        else
            spare_atlas_ = atlas.mosaic;
    }
    std::erase_if(atlases_,
                  [&](const Atlas& atlas) { return unused.contains(atlas.mosaic.get()); });
}

bool Textures_manager::prepare(const HAL::Device_ptr& device) {
    const Common::Write_locker writing(lock_);
    // Dropping comes first, so that atlases nobody holds are removed outright and not also marked
    // and counted as outdated.
    drop_unused_atlases_();
    mark_outdated_atlases_();
    for (const Atlas& atlas : atlases_)
        atlas.mosaic->prepare(device);
    return true;
}

void Textures_manager::release_graphics_hardware_resources() {
    const Common::Write_locker writing(lock_);
    // The spare is not in `atlases_`, so the loop below would not reach its resources.
    spare_atlas_.reset();
    for (const Atlas& atlas : atlases_)
        atlas.mosaic->release_graphics_hardware_resources();
}

} // namespace Vorl_runtimecore::Map_renderer
