#pragma once

#include "core/common/read_write_lock.h"
#include "core/map_renderer/text/texture_mosaic.h"
#include "core/map_renderer/view/symbol_styles.h"

#include <array>
#include <atomic>
#include <functional>
#include <map>

namespace Vorl_runtimecore::Map_renderer {

// The textures manager keeps the atlases of one map. It finds a glyph by its key, has the picture
// made if there is none, and drops the atlases that no glyph or sequence holds any more.
//
// Any threads may ask for glyphs at once. Pictures are made with no lock held.
//
// Large pictures share a limit of memory: the less room is left, the less detail a new one has.
class Textures_manager {
public:
    // The first is for markers, of which each sequence draws one; letters share other atlases. A
    // tile needs its own texture, to repeat.
    enum class Storage_hint { shared = 0, letters = 1, own_texture = 2 };

    // The picture is to have a margin for a glow of that many pixels.
    using Image_maker = std::function<Glyph_image(int halo_size)>;

    // `halo_size` must outlive the manager. Glyphs asked for after it has changed are made anew.
    explicit Textures_manager(const std::atomic<int>& halo_size) : halo_size_(halo_size) {}

    // Nothing, and a line on standard error, if the picture cannot be made or stored.
    std::optional<Texture_glyph> get_symbol_glyph(const Common::Fixed_128& key, bool with_halo,
                                                  const Image_maker& make_image, Storage_hint hint);

    // The same, but throws Internal_error_exception if the picture cannot be made.
    std::optional<Texture_glyph> get_marker_glyph(const Common::Fixed_128& key, bool with_halo,
                                                  const Image_maker& make_image, Storage_hint hint);

    // `width` is in pixels, and counts in tenths; without one the style is null.
    std::optional<Texture_glyph> get_line_glyph(Simple_line_symbol_style style, float width);
    std::optional<Texture_glyph> get_fill_glyph(Simple_fill_symbol_style style);

    static Common::Fixed_128 glyph_id(Simple_line_symbol_style style, float width);
    static Common::Fixed_128 glyph_id(Simple_fill_symbol_style style);

    // The picture is made anew when next asked for. Whoever has the glyph can still draw it.
    void release_symbol_glyph(const Common::Fixed_128& key);

    std::size_t atlas_count() const;

    // A full atlas becomes outdated when few of its markers are left, as with units that change
    // their colours all day. This counts them: after a change, see `Texture_mosaic::is_outdated`.
    int outdated_atlas_count() const { return outdated_atlas_count_; }

    // On the render thread. The first drops unused atlases and uploads what has changed.
    bool prepare(const HAL::Device_ptr& device);
    void release_graphics_hardware_resources();

private:
    struct Key {
        auto operator<=>(const Key&) const = default;

        Common::Fixed_128 picture;
        int halo_size;
        bool with_halo;
    };

    // The glyph's own pointer is null here, so that only its users count as the atlas's holders.
    struct Entry {
        Texture_glyph glyph;
        Texture_mosaic* atlas;
    };

    struct Atlas {
        std::shared_ptr<Texture_mosaic> mosaic;
        Storage_hint content;
    };

    using Halo_maker = std::shared_ptr<Raster::Bitmap> (*)(const Raster::Bitmap&, int halo_size,
                                                           int density);

    std::optional<Texture_glyph> get_glyph_(const Common::Fixed_128& picture,
                                            const Image_maker& make_image, Halo_maker make_halo,
                                            Storage_hint hint);

    void fit_into_room_(Glyph_image& image, bool with_halo) const;

    // With the lock held.
    std::optional<Texture_glyph> find_(const Key& key) const;
    std::optional<Texture_glyph> store_glyph_(const Glyph_image& image, const Raster::Bitmap* halo,
                                              Storage_hint hint);
    std::shared_ptr<Texture_mosaic> empty_atlas_();
    bool is_open_(const Texture_mosaic* atlas) const;
    void mark_outdated_atlases_();
    void drop_unused_atlases_();

    const std::atomic<int>& halo_size_;

    mutable Common::Read_write_lock lock_;
    std::map<Key, Entry> glyphs_;
    std::vector<Atlas> atlases_;
    std::int64_t own_texels_ = 0;                   // of the pictures with a texture of their own
    std::array<Texture_mosaic*, 2> open_atlases_{}; // those being filled, with markers and letters
    std::atomic<int> outdated_atlas_count_ = 0;

    // One out of use, to be filled again: memory that one thread frees and another takes anew adds
    // up in the heaps of the threads.
    std::shared_ptr<Texture_mosaic> spare_atlas_;
};

} // namespace Vorl_runtimecore::Map_renderer
