#pragma once

#include "core/tile_storage/stream_provider.h"

// What the small files beside the tiles say about a cache. Lengths are in the cache's map units.
namespace Vorl_runtimecore::Tile_storage {

struct Cache_extent {
    double xmin = 0, ymin = 0, xmax = 0, ymax = 0;
};

// Real descriptions have some kilobytes, and an app waits while they are read.
inline constexpr std::int64_t longest_description = 1 << 20;

// "conf.xml": the grid of the tiles and how they are stored.
struct Cache_configuration {
    struct Level {
        int id = 0; // the number in the name of its folder
        double scale = 0;
        double resolution = 0;
    };

    int tile_width = 0; // pixels
    int tile_height = 0;
    int dpi = 0;
    int packet_size = 0;
    std::string tile_format; // ".jpg" or ".png"; tiles are decoded by their content all the same

    // The spatial reference: by its id if that is known, else by its well-known text.
    std::optional<int> wkid;
    std::string wkt;

    double origin_x = 0; // the top left corner of the grid
    double origin_y = 0;
    std::vector<Level> levels; // at least one, in the order of the file
};

// "mapserver.json" of a package.
struct Service_description {
    std::optional<Cache_extent> initial_extent; // as written: the corners may be exchanged
    double minimum_scale = 0;                   // the larger denominator; 0 is no limit
    double maximum_scale = 0;
    std::optional<std::string> legend_json;
};

// These give nothing for a file that is missing or malformed, or describes no usable cache of
// compact bundles. Both throw std::invalid_argument for other text in the place of a number.
std::optional<Cache_configuration> read_cache_configuration(const Stream_provider& cache);
std::optional<Cache_extent> read_cache_extent(const Stream_provider& cache); // "conf.cdi"

// Throws the exceptions of Common::JSON_parser for malformed text.
Service_description parse_service_description(std::span<const std::uint8_t> bytes);

} // namespace Vorl_runtimecore::Tile_storage
