/*
 * Creates tiles with a fader of their own and later trades a tile's bitmap for a texture.
 */
#include "core/map_renderer/tiles/tile.h"

#include "core/map_renderer/animation/paces.h"

namespace Vorl_runtimecore::Map_renderer {

Tile_ptr Tile::create(const Geometry::Envelope_2D& envelope, const Tile_key& key) {
    auto tile = std::make_shared<Tile>();
    tile->fader.reset(Fader::Type::fade_in, 0, Paces::tile_fade_seconds);
    tile->envelope = envelope;
    tile->key = key;
    return tile;
}

bool Tile::convert_bitmap_to_texture(const HAL::Device_ptr& device) {
    if (!bitmap || status != Status::bitmap_ready)
        return false;
    texture = HAL::Texture::create(
        device, bitmap,
        {.flip_vertically = false, .width = bitmap->width(), .height = bitmap->height()});
    // An invalid texture is dropped at once, so the status can be read from the pointer alone, and
    // a tile that failed holds neither texture nor bitmap.
    if (!texture->is_valid())
        texture.reset();
    status = texture ? Status::texture_ready : Status::failed;
    bitmap.reset();
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
