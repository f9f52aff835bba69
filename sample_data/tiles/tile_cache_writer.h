#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

// Writes tile caches and tile packages for tests. It shares no code with their readers.
//
//     Sample_data::Tile_cache cache;                     // the world in Web Mercator, three levels
//     cache.tiles[{0, 0, 0}] = png_bytes;            // level, row, column
//     Sample_data::write_files(folder.path(), cache.cache_files());
//     folder.write("world.tpk", Sample_data::zip(cache.package_files()));
namespace Sample_data {

// Contents by relative name; change them before writing to make a damaged cache.
using Files = std::map<std::string, std::string>;

struct Tile_cache {
    static constexpr double mercator_edge = 20037508.342789244;

    int wkid = 102100; // 0 writes none
    std::string wkt;
    double origin_x = -mercator_edge;
    double origin_y = mercator_edge;
    // xmin, ymin, xmax, ymax
    std::array<double, 4> extent = {-mercator_edge, -mercator_edge, mercator_edge, mercator_edge};
    std::array<double, 4> extent_in_degrees = {-180, -85, 180, 85};
    int tile_width = 256;
    int tile_height = 256;
    int dpi = 96;
    int packet_size = 128;
    int first_level = 0; // the id of the first resolution
    std::vector<double> resolutions = {mercator_edge / 128, mercator_edge / 256,
                                       mercator_edge / 512};
    std::string tile_format = "PNG";

    // Encoded images by level, row and column.
    std::map<std::array<int, 3>, std::string> tiles;

    // Of a package; left out when empty.
    std::string service_description;
    std::string thumbnail;

    // "conf.xml", "conf.cdi" and the bundles under "_alllayers".
    Files cache_files() const;

    // The same under "v101/Layers", with the item information and the two files above.
    Files package_files() const;
};

// The two files of the bundle whose first tile is given. Records are numbered down the rows of one
// column after the other, from 0; those without a tile point to a length of 0.
struct Bundle_files {
    std::string data;
    std::string index;
};
Bundle_files make_bundle(int first_row, int first_column, int packet_size,
                         const std::map<int, std::string>& records);

struct Zip_options {
    bool deflate = false;
    bool zip64 = false; // for the directory and the entries' offsets, as in an archive above 4 GB
};

// The bytes of an archive.
std::string zip(const Files& files, Zip_options options = {});

// Throws std::runtime_error when a file cannot be written.
void write_files(const std::filesystem::path& folder, const Files& files);

// `value` in `width` bytes, the lowest first.
std::string little_endian_bytes(std::uint64_t value, int width);

} // namespace Sample_data
