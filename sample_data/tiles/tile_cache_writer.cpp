/*
 * Builds compact tile caches and zip packages as byte strings in memory; only write_files touches
 * the disk. Tile_cache::cache_files sorts the tiles into bundles, lets make_bundle lay out each
 * one and adds two XML files, and package_files puts that result under other names with the item
 * information. zip turns such a map into one archive. Offsets are read from the length of the
 * string built so far, so the order of the appends is part of each format.
 */
#include "sample_data/tiles/tile_cache_writer.h"

#include <zlib.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <fstream>
#include <stdexcept>

namespace Sample_data {

namespace {

std::string u16(std::uint64_t value) {
    return little_endian_bytes(value, 2);
}
std::string u32(std::uint64_t value) {
    return little_endian_bytes(value, 4);
}
std::string u64(std::uint64_t value) {
    return little_endian_bytes(value, 8);
}

// The content goes in unescaped, because it is often markup from another call. Text with '<' or
// '&' must come in escaped already.
std::string tag(const std::string& name, const std::string& content) {
    return '<' + name + '>' + content + "</" + name + '>';
}

// Integers come here too, as doubles, and print without a point: 256 gives "256". Fixed notation
// keeps exponents out, and the buffer holds even the largest double with its 309 digits.
std::string tag(const std::string& name, double number) {
    char text[400];
    const auto end = std::to_chars(text, std::end(text), number, std::chars_format::fixed).ptr;
    return tag(name, std::string(text, end));
}

std::string document(const std::string& root) {
    return "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n" + root + '\n';
}

std::string spatial_reference(const Tile_cache& cache) {
    return tag("SpatialReference", (cache.wkt.empty() ? "" : tag("WKT", cache.wkt)) +
                                       (cache.wkid == 0 ? "" : tag("WKID", cache.wkid)));
}

std::string configuration(const Tile_cache& cache) {
    constexpr double inches_per_metre = 39.37;
    std::string levels;
    int id = cache.first_level;
    for (const double resolution : cache.resolutions) {
        // Metres per pixel times pixels per inch times inches per metre make the scale: 156543.03
        // at 96 DPI gives about 591.66 million.
        levels += tag("LODInfo", tag("LevelID", id++) +
                                     tag("Scale", resolution * cache.dpi * inches_per_metre) +
                                     tag("Resolution", resolution));
    }
    const std::string grid =
        spatial_reference(cache) +
        tag("TileOrigin", tag("X", cache.origin_x) + tag("Y", cache.origin_y)) +
        tag("TileCols", cache.tile_width) + tag("TileRows", cache.tile_height) +
        tag("DPI", cache.dpi) + tag("LODInfos", levels);
    const std::string storage = tag("StorageFormat", "vorlMapCacheStorageModeCompact") +
                                tag("PacketSize", cache.packet_size);
    return document(
        tag("CacheInfo", tag("TileCacheInfo", grid) +
                             tag("TileImageInfo", tag("CacheTileFormat", cache.tile_format)) +
                             tag("CacheStorageInfo", storage)));
}

std::string deflated(const std::string& data) {
    uLongf size = compressBound(data.size());
    std::string out(size, '\0');
    if (compress(reinterpret_cast<Bytef*>(out.data()), &size,
                 reinterpret_cast<const Bytef*>(data.data()), data.size()) != Z_OK)
        throw std::runtime_error("cannot deflate");
    // A zip entry holds the bare deflate stream. The header takes 2 bytes and the checksum 4,
    // hence the 6.
    return out.substr(2, size - 6); // without zlib's header and checksum
}

} // namespace

// Higher bytes are dropped, so the value must fit: 0x1234 gives 34 12 in two bytes, but just 34 in
// one.
std::string little_endian_bytes(std::uint64_t value, int width) {
    std::string bytes;
    for (int i = 0; i < width; ++i, value >>= 8)
        bytes += char(value & 0xFF);
    return bytes;
}

Bundle_files make_bundle(int first_row, int first_column, int packet_size,
                         const std::map<int, std::string>& records) {
    // Offsets count from the start of the data file, but the header is put before the body only at
    // the end. So each offset adds this size, which must match that header: four numbers of 4
    // bytes and three of 8 make 40.
    constexpr int header_size = 40;
    std::string body = u32(16) + u32(first_row) + u32(first_row + packet_size - 1) +
                       u32(first_column) + u32(first_column + packet_size - 1);
    // The zero appended next is a record of length 0 that all missing tiles share. After 20 bytes
    // of body it stands at 60.
    const std::size_t empty_record = header_size + body.size();
    body += u32(0);

    const int count = packet_size * packet_size;
    // The index is filled up to whole blocks of 1024 entries: a packet size of 128 has 16384 tiles
    // in 16 blocks, and one of 5 has 25 tiles but still 1024 entries.
    const int blocks = (count + 1023) / 1024;
    std::string index = u32(3) + u32(blocks) + u32(count) + u32(5);
    std::size_t longest = 0;
    for (int number = 0; number < blocks * 1024; ++number) {
        const auto record = records.find(number);
        if (record == records.end()) {
            index += little_endian_bytes(empty_record, 5);
            continue;
        }
        // This must come before the record is appended, as the offset points at the record's
        // length.
        index += little_endian_bytes(header_size + body.size(), 5);
        body += u32(record->second.size()) + record->second;
        longest = std::max(longest, record->second.size());
    }
    index += u32(0) + u32(blocks) + u32(blocks) + u32(0);
    return {u32(3) + u32(count) + u32(longest) + u32(5) + u64(0) + u64(header_size + body.size()) +
                u64(header_size) + body,
            index};
}

Files Tile_cache::cache_files() const {
    Files files;
    files["conf.xml"] = configuration(*this);
    files["conf.cdi"] = document(
        tag("EnvelopeN", tag("XMin", extent[0]) + tag("YMin", extent[1]) + tag("XMax", extent[2]) +
                             tag("YMax", extent[3]) + spatial_reference(*this)));

    std::map<std::array<int, 3>, std::map<int, std::string>> bundles;
    for (const auto& [place, image] : tiles) {
        const auto [level, row, column] = place;
        // With a packet size of 128, row 130 and column 5 give down 2 and across 5. The tile goes
        // to the bundle that starts at row 128 and column 0, as record 2 + 5 * 128 = 642.
        const int down = row % packet_size, across = column % packet_size;
        bundles[{level, row - down, column - across}][down + across * packet_size] = image;
    }
    for (const auto& [place, records] : bundles) {
        const auto [level, row, column] = place;
        char name[64];
        // Row and column are hexadecimal: level 3, row 128, column 0 gives L03/R0080C0000. The
        // last letter of the ending is added below.
        std::snprintf(name, sizeof name, "_alllayers/L%02d/R%04xC%04x.bundl", level, row, column);
        Bundle_files bundle = make_bundle(row, column, packet_size, records);
        files[std::string(name) + 'e'] = std::move(bundle.data);
        files[std::string(name) + 'x'] = std::move(bundle.index);
    }
    return files;
}

Files Tile_cache::package_files() const {
    Files files;
    for (auto& [name, content] : cache_files())
        files["v101/Layers/" + name] = std::move(content);
    const auto [west, south, east, north] = extent_in_degrees;
    files["vorlinfo/iteminfo.xml"] = document(
        tag("VORL_ItemInformation", tag("extent", tag("xmin", west) + tag("ymin", south) +
                                                      tag("xmax", east) + tag("ymax", north))));
    if (!service_description.empty())
        files["servicedescriptions/mapserver/mapserver.json"] = service_description;
    if (!thumbnail.empty())
        files["vorlinfo/thumbnail/thumbnail.png"] = thumbnail;
    return files;
}

std::string zip(const Files& files, Zip_options options) {
    std::string archive, directory;
    for (const auto& [name, content] : files) {
        const std::string data = options.deflate ? deflated(content) : content;
        const auto crc = crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size());
        constexpr int first_of_january_1980 = 0x21;
        // The local header and the directory have these fields in the same order, so one string
        // serves both. The checksum is that of the content before compression.
        const std::string shared = u16(45) + u16(0) + u16(options.deflate ? 8 : 0) + u16(0) +
                                   u16(first_of_january_1980) + u32(crc) + u32(data.size()) +
                                   u32(content.size()) + u16(name.size());
        // Until the entry is appended, the archive's size is the offset of its local header. With
        // zip64 the directory's own offset field is filled with ones, which sends a reader to this
        // extra field.
        const std::string extra = options.zip64 ? u16(1) + u16(8) + u64(archive.size()) : "";
        directory += u32(0x02014b50) + u16(45) + shared + u16(extra.size()) + u16(0) + u16(0) +
                     u16(0) + u32(0) + u32(options.zip64 ? 0xFFFFFFFF : archive.size()) + name +
                     extra;
        archive += u32(0x04034b50) + shared + u16(0) + name + data;
    }
    const std::size_t start = archive.size();
    archive += directory;
    if (options.zip64) {
        const std::size_t record = archive.size();
        // The 44 counts the bytes after the size field: 2 + 2 + 4 + 4 + 4 * 8. The locator that
        // follows leads a reader from the end of the archive back to this record.
        archive += u32(0x06064b50) + u64(44) + u16(45) + u16(45) + u32(0) + u32(0) +
                   u64(files.size()) + u64(files.size()) + u64(directory.size()) + u64(start);
        archive += u32(0x07064b50) + u32(0) + u64(record) + u32(1);
    }
    const std::size_t count = options.zip64 ? 0xFFFF : files.size();
    return archive + u32(0x06054b50) + u32(0) + u16(count) + u16(count) + u32(directory.size()) +
           u32(options.zip64 ? 0xFFFFFFFF : start) + u16(0);
}

void write_files(const std::filesystem::path& folder, const Files& files) {
    for (const auto& [name, content] : files) {
        std::filesystem::create_directories((folder / name).parent_path());
        std::ofstream file(folder / name, std::ios::binary);
        // Flushing before the test also catches errors of buffered bytes, such as a full disk,
        // which the destructor would swallow.
        if (!file.write(content.data(), std::ssize(content)).flush())
            throw std::runtime_error("cannot write " + name);
    }
}

} // namespace Sample_data
