/*
 * Gives the tile tests a world whose look can be computed. quarter_color() derives a colour from a
 * tile address; with_all_tiles() paints tiles with it, and shows_tiles() uses it again to predict
 * the picture that a layer draws from those tiles. Test_view ties the two together: it sets up the
 * map and works out on its own which point a pixel shows. For layers that fetch from a service,
 * Test_tile_host collects requests until the test hands out tiles with answer().
 */
#pragma once

#include "core/map_renderer/tiles/cache_tile_layer.h"
#include "core/map_renderer/tiles/service_tile_layer.h"
#include "core/raster/codecs.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/map/offscreen_map.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

namespace Vorl_runtimecore::Map_renderer {

using Tile_address = std::array<int, 3>; // level, row, column

// The world in degrees with small tiles; level 0 has two.
inline Sample_data::Tile_cache world_in_degrees() {
    Sample_data::Tile_cache cache;
    cache.wkid = 4326;
    cache.origin_x = -180;
    cache.origin_y = 90;
    cache.extent = {-180, -90, 180, 90};
    cache.tile_width = cache.tile_height = 32;
    cache.packet_size = 8;
    // A tile of level 0 spans 32 * 5.625 = 180 degrees, and each level halves that: 90, 45 and
    // 22.5. Level 3 thus has 16 columns and 8 rows.
    cache.resolutions = {5.625, 2.8125, 1.40625, 0.703125};
    return cache;
}

// Each quarter of each tile has a colour of its own, and all are fully blue.
inline Raster::Pixel quarter_color(Tile_address tile, bool right, bool lower) {
    // Red counts the half tiles from the left and green those from the top. The factors are odd,
    // so within a level neither repeats within 256 halves. The upper left quarter of {2, 2, 4} has
    // red (8 * 37 + 202) & 255 = 242 and green (4 * 53 + 58) & 255 = 14: 0xFFF20EFF.
    const auto [level, row, column] = tile;
    return 0xFF0000FF | (((2 * column + right) * 37 + level * 101) & 255) << 16 |
           (((2 * row + lower) * 53 + level * 29) & 255) << 8;
}

inline std::shared_ptr<Raster::Bitmap> tile_bitmap(const Sample_data::Tile_cache& cache,
                                                   Tile_address tile) {
    const auto bitmap = Raster::Bitmap::create(cache.tile_width, cache.tile_height);
    for (int y = 0; y < cache.tile_height; ++y) {
        for (int x = 0; x < cache.tile_width; ++x)
            bitmap->row(y)[x] =
                quarter_color(tile, 2 * x >= cache.tile_width, 2 * y >= cache.tile_height);
    }
    return bitmap;
}

inline std::string png_of(const Raster::Bitmap& bitmap) {
    const auto bytes = Raster::encode_image(bitmap, Raster::Encoder_type::png);
    // The string is built from iterators because a PNG contains zero bytes.
    return {bytes.begin(), bytes.end()};
}

inline Sample_data::Tile_cache with_all_tiles(Sample_data::Tile_cache cache) {
    for (int level = 0; level < std::ssize(cache.resolutions); ++level) {
        const double width = cache.tile_width * cache.resolutions[level];
        const double height = cache.tile_height * cache.resolutions[level];
        // Starts at the row that holds the top of the extent and ends with the last one that
        // begins above its bottom. With an origin of 400, the 45-degree rows of level 2 run from
        // int(310 / 45) = 6 to 10. The origin must not lie inside the extent, since int() cuts
        // towards zero.
        for (int row = int((cache.origin_y - cache.extent[3]) / height);
             cache.origin_y - row * height > cache.extent[1]; ++row) {
            // The key counts levels from first_level, but the colour counts them from 0.
            for (int column = int((cache.extent[0] - cache.origin_x) / width);
                 cache.origin_x + column * width < cache.extent[2]; ++column)
                cache.tiles[{cache.first_level + level, row, column}] =
                    png_of(*tile_bitmap(cache, {level, row, column}));
        }
    }
    return cache;
}

inline Tile_grid grid_of(const Sample_data::Tile_cache& cache) {
    const auto [xmin, ymin, xmax, ymax] = cache.extent;
    return {.spatial_reference = Spatial_reference_factory::create(cache.wkid),
            .origin = {cache.origin_x, cache.origin_y},
            .full_extent = {xmin, ymin, xmax, ymax},
            .scales = cache.resolutions,
            .resolutions = cache.resolutions,
            .dpi = cache.dpi,
            .tile_width = cache.tile_width,
            .tile_height = cache.tile_height};
}

struct Test_view {
    Geometry::Point_2D center;
    double units_per_pixel;
    double rotation = 0;
    bool wraps = false;

    void apply_to(Map& map) const {
        wraps ? map.enable_wrap_around() : map.disable_wrap_around();
        map.set_maximum_units_per_pixel(100); // wrap-around leaves its limit behind
        map.set_units_per_pixel(units_per_pixel);
        map.set_orientation(rotation);
        map.set_map_anchor(center.x, center.y);
    }

    // The map point under a pixel's centre, worked out without the map.
    Geometry::Point_2D point_at(int x, int y, Raster::Size size) const {
        // y grows downwards in the picture and upwards on the map. Of 150 by 100 pixels, (75, 50)
        // has its centre half a pixel right of the middle and half a pixel below it.
        const double right = x + 0.5 - size.width / 2.0, up = size.height / 2.0 - y - 0.5;
        const double sine = std::sin(rotation * std::numbers::pi / 180);
        const double cosine = std::cos(rotation * std::numbers::pi / 180);
        // At a rotation of 90 degrees, a step to the right leads south and a step up leads east.
        const double east = center.x + (right * cosine + up * sine) * units_per_pixel;
        return {wraps ? std::remainder(east, 360) : east,
                center.y + (up * cosine - right * sine) * units_per_pixel};
    }
};

// Whether every pixel shows its quarter of its tile, and black beyond the data. Where colours
// blend, it must at least be no gap. `shown_level` says which level is expected in the place of a
// tile of `level`; -1 for none.
inline testing::AssertionResult shows_tiles(
    const Raster::Bitmap& picture, const Sample_data::Tile_cache& cache, const Test_view& view,
    int level, const std::function<int(Tile_address)>& shown_level = [](Tile_address tile) {
        return tile[0];
    }) {
    const auto expected_at = [&](Geometry::Point_2D point) -> Raster::Pixel {
        // The probes for blur below may step over the antimeridian.
        if (view.wraps)
            point.x = std::remainder(point.x, 360);
        const auto quarters = [&](int of_level) {
            // Numbers the half tiles from the origin. At level 2 a half spans 22.5 degrees, so
            // (7.7, -7.7) gives (8, 4), the upper left quarter of the tile in row 2, column 4.
            const double half = cache.resolutions[of_level] / 2;
            return std::pair(int((point.x - cache.origin_x) / (half * cache.tile_width)),
                             int((cache.origin_y - point.y) / (half * cache.tile_height)));
        };
        const auto [xmin, ymin, xmax, ymax] = cache.extent;
        if (!Geometry::Envelope_2D{xmin, ymin, xmax, ymax}.contains(point))
            return 0xFF000000;
        const int shown =
            shown_level({level, quarters(level).second / 2, quarters(level).first / 2});
        if (shown < 0)
            return 0xFF000000;
        const auto [x, y] = quarters(shown);
        return quarter_color({shown, y / 2, x / 2}, x % 2, y % 2);
    };
    // A coarser tile blurs more widely, so the coarsest level in use sets the margin for the whole
    // picture.
    int coarsest = level;
    for (const auto& [tile, image] : cache.tiles) {
        if (const int shown = tile[0] == level ? shown_level(tile) : -1; shown >= 0)
            coarsest = std::min(coarsest, shown);
    }
    const double blur = 1.1 * std::max(view.units_per_pixel, cache.resolutions[coarsest]);

    int compared = 0;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const Geometry::Point_2D point = view.point_at(x, y, picture.size());
            const Raster::Pixel expected = expected_at(point), actual = picture.pixel(x, y);
            // Tiles may overlap a little at the antimeridian.
            bool is_plain = !view.wraps || std::abs(point.x) < 180 - 2 * blur;
            bool is_inside = true;
            // A pixel is plain if the four points a blur away have its colour. It is inside if all
            // four lie on data, where blending keeps the blue at 255.
            for (const double dx : {-blur, blur}) {
                for (const double dy : {-blur, blur}) {
                    const Raster::Pixel near = expected_at({point.x + dx, point.y + dy});
                    is_plain &= near == expected;
                    is_inside &= (near & 255) == 255;
                }
            }
            compared += is_plain;
            // Plain pixels must match. Near the edges of quarters only the blue counts: a mix of
            // tile colours keeps it full, while a gap lets the black through.
            if (is_plain ? Testing::pixel_difference(actual, expected) > 2
                         : is_inside && (actual & 255) < 253) {
                return testing::AssertionFailure()
                       << "pixel " << x << ", " << y << " is "
                       << (testing::Message() << std::hex << actual << " for " << expected);
            }
        }
    }
    // With most pixels near an edge the comparison would prove little: of 15000, more than 3750
    // must have been plain.
    return compared > std::ssize(picture.pixels()) / 4
               ? testing::AssertionSuccess()
               : testing::AssertionFailure() << "too blurred to tell";
}

// Keeps a Service_tile_layer's requests until `answer` is called.
class Test_tile_host : public Service_tile_layer::Tile_request_callback {
public:
    void request_tile(int level, int world_column, int row) override {
        const std::lock_guard lock(mutex_);
        // The layer passes the column before the row; a Tile_address has them the other way round.
        open_.push_back({level, row, world_column});
        requested_.push_back(open_.back());
    }

    void cancel_request(int level, int world_column, int row) override {
        const std::lock_guard lock(mutex_);
        // The tile stays in requested_, which also tells of requests that were withdrawn.
        std::erase(open_, Tile_address{level, row, world_column});
    }

    // A tile that the cache lacks has failed.
    void answer(Service_tile_layer& layer, const Sample_data::Tile_cache& cache) {
        std::unique_lock lock(mutex_);
        // The tiles are handed over without the lock, so that calls of this host, which lock the
        // same mutex, may come in meanwhile.
        const auto open = std::exchange(open_, {});
        lock.unlock();
        for (const Tile_address& tile : open) {
            const auto found = cache.tiles.find(tile);
            const std::string bytes = found == cache.tiles.end() ? "" : found->second;
            layer.set_tile(tile[0], tile[2], tile[1], bytes.data(), int(bytes.size()));
        }
    }

    std::vector<Tile_address> open() const {
        const std::lock_guard lock(mutex_);
        return open_;
    }

    std::vector<Tile_address> take_requested() {
        const std::lock_guard lock(mutex_);
        return std::exchange(requested_, {});
    }

private:
    mutable std::mutex mutex_;
    std::vector<Tile_address> open_, requested_;
};

} // namespace Vorl_runtimecore::Map_renderer
