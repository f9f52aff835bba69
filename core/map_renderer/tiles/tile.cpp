#include "core/map_renderer/tiles/tile.h"

namespace Vorl_runtimecore::Map_renderer {

Tile::Coverage Tile::coverage_of(const Raster::Bitmap& bitmap) {
    if (bitmap.pixels().empty())
        return Coverage::partial;
    Raster::Pixel in_any = 0, in_all = 0xFFFFFFFF;
    for (int y = 0; y < bitmap.height(); ++y) {
        for (const Raster::Pixel pixel : bitmap.row(y)) {
            in_any |= pixel;
            in_all &= pixel;
        }
        if (in_any >> 24 != 0 && in_all >> 24 != 255)
            return Coverage::partial;
    }
    return in_any >> 24 == 0 ? Coverage::none : Coverage::full;
}

Tile_ptr Tile::create(const Geometry::Envelope_2D& envelope, const Tile_key& key) {
    auto tile = std::make_shared<Tile>();
    tile->fader.reset(Fader::Type::fade_in, 0, 0.25);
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
    if (!texture->is_valid())
        texture.reset();
    status = texture ? Status::texture_ready : Status::failed;
    bitmap.reset();
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
