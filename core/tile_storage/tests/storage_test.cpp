/*
 * Tests the way from a stored cache to its tiles and settings: zip archives, V-file indexes,
 * bundles, XML and the cache descriptions. Most tests build a sound cache or archive in memory
 * with the Sample_data writers, overwrite a few bytes or words at known places, and read the
 * result through the public classes. Expected values come from the same sample data, so a changed
 * offset in a writer also changes what the byte edits here hit.
 */
#include "core/common/exception.h"
#include "core/tile_storage/cache_description.h"
#include "core/tile_storage/tile_reader.h"
#include "core/tile_storage/vfile.h"
#include "core/tile_storage/xml_string_reader.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <random>
#include <set>
#include <thread>

namespace Vorl_runtimecore::Tile_storage {
namespace {

using Sample_data::Files;
using Sample_data::little_endian_bytes;

Bytes bytes_of(std::string_view text) {
    return {text.begin(), text.end()};
}

std::shared_ptr<const Stored_file> file_of(std::string_view content) {
    return Stored_file::in_memory(bytes_of(content));
}

// The files must include a "conf.xml", or the constructor throws.
Tile_cache_stream_provider package_of(const Files& files) {
    return Tile_cache_stream_provider(file_of(Sample_data::zip(files)));
}

std::optional<std::string> tile_of(Tile_reader& reader, int level, int row, int column) {
    // The buffer starts with old content, so a reader that appended instead of replacing would be
    // caught.
    Bytes bytes = bytes_of("left over");
    if (!reader.get_tile(bytes, level, row, column))
        return std::nullopt;
    return std::string(bytes.begin(), bytes.end());
}

// Writes `width` little-endian bytes in place, so the file keeps its length and later offsets stay
// valid.
void overwrite(std::string& file, std::size_t offset, std::int64_t value, int width = 4) {
    file.replace(offset, width, little_endian_bytes(value, width));
}

void substitute(std::string& text, std::string_view from, std::string_view to) {
    // Only the first match is replaced. If `from` does not occur, replace throws
    // std::out_of_range, so a misspelt pattern cannot pass unnoticed.
    text.replace(text.find(from), from.size(), to);
}

TEST(Tile_reader, finds_every_tile_of_folders_and_packages_from_many_threads) {
    Sample_data::Tile_cache cache;
    // 48 / 8 = 6 bundles a side gives 36 for either level, against the 32 that a reader keeps
    // open, so bundles are evicted while other threads read.
    cache.packet_size = 8; // 72 bundles: more than stay open
    std::mt19937 random(1);
    for (int i = 0; i < 1500; ++i) {
        // Positions may repeat, and then the later tile replaces the earlier. The leading number
        // makes contents distinct, so a tile taken from the wrong place is noticed.
        cache.tiles[{int(random() % 2), int(random() % 48), int(random() % 48)}] =
            std::to_string(i) + std::string(random() % 300, 'x');
    }
    const Testing::Temporary_folder folder;
    Sample_data::write_files(folder.file("cache"), cache.cache_files());
    // The four forms are a plain folder, a package with the cache in a subfolder, a zip64 package
    // with its extension in capitals, and a package with "conf.xml" at its root.
    const std::string paths[] = {
        folder.file("cache"), folder.write("plain.tpk", Sample_data::zip(cache.package_files())),
        folder.write("LARGE.TPK", Sample_data::zip(cache.package_files(), {.zip64 = true})),
        folder.write("at_root.tpk", Sample_data::zip(cache.cache_files()))};

    for (const std::string& path : paths) {
        Tile_reader reader(Tile_cache_stream_provider(path).append_path("_alllayers"), 8);
        // Declared after the reader, so the threads are joined before the reader they share is
        // destroyed.
        std::vector<std::jthread> threads;
        // Level 2 has no tiles at all, which covers bundles whose files are missing.
        for (int level = 0; level < 3; ++level) {
            threads.emplace_back([&, level] {
                for (int i = 0; i < 51 * 51; ++i) {
                    // Rows and columns run from -1 to 49, beyond the stored 0 to 47 on both sides.
                    // For example, i = 0 gives -1 and i = 2600 gives 2600 / 51 - 1 = 49.
                    const int row = i / 51 - 1, column = i % 51 - 1;
                    const auto tile = cache.tiles.find({level, row, column});
                    ASSERT_EQ(tile_of(reader, level, row, column),
                              tile == cache.tiles.end() ? std::nullopt
                                                        : std::optional(tile->second))
                        << path << ' ' << level << ' ' << row << ' ' << column;
                }
            });
        }
    }
}

TEST(Tile_reader, addresses_bundles_and_records_as_the_format_says) {
    // The bundle starts at row 256, hexadecimal 0100 in its name, and column 0. Its map of tiles
    // counts from 0, whereas record numbers count from 1.
    auto bundle = Sample_data::make_bundle(256, 0, 128, {{9900, "tile"}});
    overwrite(bundle.data, 48, 0); // the last row, by which nobody goes
    const auto cache = package_of({{"conf.xml", ""},
                                   {"L05/R0100C0000.bundle", bundle.data},
                                   {"L05/R0100C0000.bundlx", bundle.index}});
    Tile_reader reader(cache.append_path(""), 128);
    // Row 300 and column 77 give record 300 - 256 + 1 + 128 * 77 = 9901, which is entry 9900 of
    // the map.
    EXPECT_EQ(tile_of(reader, 5, 300, 77), "tile");

    const auto file = Vfile_reader::open(cache, "L05/R0100C0000.bundle");
    ASSERT_TRUE(file);
    EXPECT_EQ(file->get_record_length(9901), 4);
    // The neighbouring record is empty, so counting records from 0 would fail here.
    EXPECT_EQ(file->get_record_length(9900), 0);
    // 128 rows by 128 columns.
    EXPECT_EQ(file->get_max_record_number(), 16384);
    // A size of 0 would make the reader divide by zero when it rounds a row to its bundle.
    EXPECT_THROW(Tile_reader(cache.append_path(""), 0), Common::Invalid_argument_exception);
}

TEST(Tile_reader, reads_records_that_lie_out_of_order) {
    auto bundle =
        Sample_data::make_bundle(0, 0, 2, {{0, "a"}, {1, "bb"}, {2, "ccc"}, {3, "long enough"}});
    // After 16 header bytes come five-byte positions. The swap exchanges those of the second and
    // third record, so positions no longer ascend and a length cannot be taken from the distance
    // to the next record.
    std::swap_ranges(&bundle.index[16 + 5], &bundle.index[16 + 10], &bundle.index[16 + 10]);
    Tile_reader reader(package_of({{"conf.xml", ""},
                                   {"L00/R0000C0000.bundle", bundle.data},
                                   {"L00/R0000C0000.bundlx", bundle.index}})
                           .append_path(""),
                       2);
    EXPECT_EQ(tile_of(reader, 0, 0, 0), "a");
    // Record 2 is row 1, column 0. It held "bb" before the swap and now leads to "ccc".
    EXPECT_EQ(tile_of(reader, 0, 1, 0), "ccc");
    EXPECT_EQ(tile_of(reader, 0, 0, 1), "bb");
}

TEST(Tile_reader, takes_a_damaged_bundle_for_an_absent_tile_and_reads_on) {
    using Damage = void (*)(std::string & data, std::string & index);
    // Each entry harms the level 0 bundle or its index in one way. In the index, bytes 4, 8 and 12
    // hold the number of stored blocks, the number of records and the width of an offset.
    const std::pair<const char*, Damage> cases[] = {
        {"no index", [](auto&, auto& index) { index.clear(); }},
        {"index cut off", [](auto&, auto& index) { index.pop_back(); }},
        {"offset size 0", [](auto&, auto& index) { overwrite(index, 12, 0); }},
        {"offset size 9",
         [](auto&, auto& index) {
             overwrite(index, 12, 9);
             // 1024 offsets of nine bytes take 4096 more than those of five. Adding that room
             // before the 16-byte footer keeps the file length consistent, so only the width
             // itself can be the reason for refusal.
             index.insert(index.size() - 16, 4096, '\0');
         }},
        {"negative block count", [](auto&, auto& index) { overwrite(index, 4, -1); }},
        {"words beyond the end", [](auto&, auto& index) { overwrite(index, 5136, 0x7FFFFFFF); }},
        {"no records", [](auto&, auto& index) { overwrite(index, 8, 0); }},
        {"position beyond the end", [](auto&, auto& index) { overwrite(index, 16, -1, 5); }},
        {"record cut off", [](auto& data, auto&) { data.pop_back(); }},
        {"negative length", [](auto& data, auto&) { overwrite(data, 64, -4); }},
        {"longer than the maximum", [](auto& data, auto&) { overwrite(data, 8, 3); }},
        {"no user header", [](auto& data, auto&) { overwrite(data, 32, 0); }},
        {"huge user header", [](auto& data, auto&) { overwrite(data, 40, -0x80000000ll); }},
        {"tile outside the header", [](auto& data, auto&) { overwrite(data, 56, -1); }},
    };
    Sample_data::Tile_cache cache;
    cache.packet_size = 4;
    // Both levels have a tile at the same place, and damage is done to level 0 alone. Level 1 must
    // stay readable throughout.
    cache.tiles = {{{0, 0, 0}, "zero"}, {{1, 0, 0}, "one"}};
    for (const auto& [name, damage] : cases) {
        Files files = cache.cache_files();
        damage(files.at("_alllayers/L00/R0000C0000.bundle"),
               files.at("_alllayers/L00/R0000C0000.bundlx"));
        Tile_reader reader(package_of(files).append_path("_alllayers"), 4);
        // Where the bundle fails to open, the second request in a row is answered from the
        // remembered failure. Asking for level 1 in the next round forgets it, so the bundle is
        // tried afresh.
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(tile_of(reader, 1, 0, 0), "one") << name;
            EXPECT_EQ(tile_of(reader, 0, 0, 0), std::nullopt) << name;
            EXPECT_EQ(tile_of(reader, 0, 0, 0), std::nullopt) << name;
        }
        // With a last column of -1, for instance, the bundle's size is -1 - 0 + 1 = 0. It then
        // contains no tile, and so the tile counts as absent, not as damaged.
        if (!std::set<std::string>{"no records", "position beyond the end",
                                   "tile outside the header"}
                 .contains(name)) { // these read as tiles left out
            EXPECT_EQ(reader.damaged_bundle_of(0, 0, 0), "L00/R0000C0000.bundle") << name;
        }
        // This tile is missing from a sound bundle, while level 2 below has no bundle file.
        // Neither is damage.
        EXPECT_EQ(reader.damaged_bundle_of(1, 1, 1), std::nullopt);
        EXPECT_EQ(reader.damaged_bundle_of(2, 0, 0), std::nullopt);
    }
}

TEST(Vfile_index, counts_the_present_blocks_itself) {
    const auto u32 = [](std::uint64_t value) { return little_endian_bytes(value, 4); };
    // The header announces 2 stored blocks and 40 * 1024 records with four-byte offsets, so a
    // block takes 4096 bytes.
    std::string index = u32(3) + u32(2) + u32(40 * 1024) + u32(4) + std::string(2 * 4096, '\0');
    // Entry 7 of the first stored block, which is block 1, belongs to record 1024 + 8, as records
    // count from 1.
    overwrite(index, 16 + 4 * 7, 111);
    // The second stored block follows directly although it is block 33, because absent blocks take
    // no room.
    overwrite(index, 16 + 4096, 222);
    // Blocks 1, 33 and 35, of which two are stored; the footer claims that all 40 are present.
    index += u32(2) + u32(40) + u32(40) + u32(2) + u32(0b10) + u32(0b1010);

    const auto opened = Vfile_index::open(file_of(index));
    ASSERT_TRUE(opened);
    // Zero positions before record 1032 mean empty records and are passed over.
    EXPECT_EQ(opened->get_min_record_number(), 1024 + 8);
    EXPECT_EQ(opened->get_file_position(1024 + 8), 111);
    EXPECT_EQ(opened->get_file_position(33 * 1024 + 1), 222);
    // Record 8 lies in block 0, whose bit is clear.
    EXPECT_EQ(opened->get_index_position(8), -1);
    // Block 35 is marked present but would be the third stored block, and there are only two.
    EXPECT_EQ(opened->get_index_position(35 * 1024 + 1), -1);
    // One past the last record.
    EXPECT_EQ(opened->get_file_position(40 * 1024 + 1), -1);
}

TEST(Uncompressed_zip_reader, matches_whole_names_in_any_case) {
    Uncompressed_zip_reader reader;
    ASSERT_TRUE(reader.open(file_of(Sample_data::zip({{"", "nameless"},
                                                      {"0/oldconf.xml", "old"},
                                                      {"A\\Layers\\CONF.xml", "first"},
                                                      {"a/layers/conf.xml", "second"}}))));
    // The nameless entry is dropped. The two spellings of the other path become one name in lower
    // case with forward slashes.
    EXPECT_THAT(reader.filenames(), testing::ElementsAre("0/oldconf.xml", "a/layers/conf.xml"));
    EXPECT_EQ(reader.find_folder_containing("conf.xml"), "a/layers");
    // A name must match from a slash or the start, which also keeps "0/oldconf.xml" from answering
    // for "conf.xml" above.
    EXPECT_EQ(reader.find_folder_containing("onf.xml"), std::nullopt);

    Bytes bytes;
    EXPECT_TRUE(reader.read(bytes, "A/LAYERS\\conf.xml", 2));
    // "second" from byte 2 on, so of two equal names the later entry wins.
    EXPECT_EQ(bytes, bytes_of("cond"));
    // Bytes 2 to 7 would pass the end of a six-byte entry, and the read fails instead of being cut
    // short.
    EXPECT_FALSE(reader.read(bytes, "a/layers/conf.xml", 2, 5));

    // The opened file must outlive the reader's close, so it has to keep its own hold on the
    // archive.
    const auto file = reader.open_file("0/oldconf.xml");
    reader.close();
    EXPECT_FALSE(reader.file_exists("0/oldconf.xml"));
    EXPECT_EQ(file->read_all(), bytes_of("old"));
}

TEST(Uncompressed_zip_reader, follows_zip64_for_the_entry_count_alone) {
    std::string archive = Sample_data::zip({{"a", "1"}}, {.zip64 = true});
    // The last 22 bytes are the classic end record, with the directory offset 6 bytes before the
    // end. Writing the true offset there leaves the entry count as the sign that the zip64 record
    // has to be read.
    overwrite(archive, archive.size() - 6, archive.find("PK\1\2"));
    Uncompressed_zip_reader reader;
    ASSERT_TRUE(reader.open(file_of(archive)));
    EXPECT_EQ(reader.open_file("a")->read_all(), bytes_of("1"));
}

TEST(Uncompressed_zip_reader, loses_only_the_entry_with_a_damaged_header) {
    std::string archive = Sample_data::zip({{"a", "1"}, {"b", "2"}});
    // Byte 18 of the first local header is the compressed size of "a". It now says 7 where the
    // directory says 1, which shows only when that entry is opened.
    overwrite(archive, 18, 7);
    Uncompressed_zip_reader reader;
    ASSERT_TRUE(reader.open(file_of(archive)));
    EXPECT_EQ(reader.open_file("a"), nullptr);
    EXPECT_EQ(reader.open_file("b")->read_all(), bytes_of("2"));
}

TEST(Zip_archive, reads_a_deflated_entry_at_any_place) {
    std::mt19937 random(2);
    std::string content;
    while (content.size() < 300'000)
        content += std::to_string(random() % 1000);
    std::string bytes = Sample_data::zip({{"a", content}}, {.deflate = true});
    // The last two bytes give the length of the archive comment, so the appended "hello" becomes a
    // valid one.
    overwrite(bytes, bytes.size() - 2, 5, 2);
    const auto archive = Zip_archive::open(file_of(bytes + "hello"));
    ASSERT_TRUE(archive);
    const auto file = archive->open_entry(archive->entries().at(0));
    // A deflated stream can only be unpacked forwards. The offsets therefore jump ahead, go back
    // to 10, skip the short gap from 110 to 150, approach the end and return to the start.
    for (const std::size_t offset : {200'000ul, 10ul, 150ul, content.size() - 100, 0ul})
        EXPECT_EQ(file->read_bytes(offset, 100), bytes_of(content.substr(offset, 100))) << offset;

    auto longer = archive->entries().at(0);
    // The entry now promises one byte more than the stream yields. Reading it whole must fail, not
    // return the shorter content.
    ++longer.size;
    EXPECT_EQ(archive->open_entry(longer)->read_all(), std::nullopt);
}

TEST(Tile_cache_stream_provider, says_why_a_package_cannot_be_opened) {
    const Files files = Sample_data::Tile_cache().package_files();
    const std::string whole = Sample_data::zip(files);
    std::string commented = whole + "!";
    // Sets the comment length to 1 to match the added "!". The archive is a valid zip, but a tile
    // package may not carry a comment.
    overwrite(commented, whole.size() - 2, 1, 2);
    // The others are an empty file, one without its last byte, one whose offsets are off by one
    // because the first byte is gone, and one with compressed entries.
    for (const std::string& damaged :
         {std::string(), whole.substr(0, whole.size() - 1), whole.substr(1), commented,
          Sample_data::zip(files, {.deflate = true})})
        EXPECT_THROW(Tile_cache_stream_provider{file_of(damaged)},
                     Common::Internal_error_exception);
    // A missing file gives a null Stored_file, which the zip reader refuses like an unreadable
    // archive.
    EXPECT_THROW(Tile_cache_stream_provider("missing.tpk"), Common::Internal_error_exception);
    EXPECT_THROW(package_of({{"oldconf.xml", ""}}), Common::File_exception);
}

TEST(Tile_cache_stream_provider, has_a_thumbnail_and_a_service_description_only_in_a_package) {
    // Both extra files lie outside "a", the folder of the cache, so they are found only by a
    // search of the whole package.
    const Files files = {{"a/conf.xml", ""}, {"mapserver.json", "{}"}, {"b/thumbnail.png", "png"}};
    EXPECT_EQ(package_of(files).read_service_description(), bytes_of("{}"));
    EXPECT_EQ(package_of(files).read_thumbnail(), bytes_of("png"));

    const Testing::Temporary_folder folder;
    Sample_data::write_files(folder.path(), files);
    const Tile_cache_stream_provider cache(folder.path().string());
    // The file is there and can be opened by name, yet the service description is looked up only
    // in packages.
    EXPECT_TRUE(cache.file_exists("mapserver.json"));
    EXPECT_EQ(cache.read_service_description(), std::nullopt);
}

TEST(Xml_string_reader, names_leaves_by_their_paths) {
    std::string deep;
    // 100,000 open elements must end in an ordinary failure, without exhausting the stack.
    for (int i = 0; i < 100'000; ++i)
        deep += "<a>";
    // Attributes and text beside child elements are ignored, and leaf text keeps its spaces. Once
    // a name repeats, siblings get numbers: the two b are 0 and 1, and the c after them is 2,
    // while the z before them has none. A byte order mark outranks the declared encoding, and a
    // lone byte E9 becomes the two UTF-8 bytes of U+00E9. Input that breaks off keeps the leaves
    // already closed.
    const std::tuple<std::string, bool, Xml_properties> cases[] = {
        {"<a x='1'>text<b> 1</b><p:c>2</p:c></a>", true, {{"/a/b", " 1"}, {"/a/p:c", "2"}}},
        {"<a><z>0</z><b>1</b><b><d>2</d></b><c>3</c></a>",
         true,
         {{"/a/z", "0"}, {"/a/b/0", "1"}, {"/a/b/1/d", "2"}, {"/a/c/2", "3"}}},
        {"\xEF\xBB\xBF<?xml version='1.0' encoding='utf-16'?><!-- c --><a><e/><b>&quot;</b></a>x",
         true,
         {{"/a/e", ""}, {"/a/b", "\""}}},
        {"<a>\xE9</a>", true, {{"/a", "\xC3\xA9"}}},
        {"<a><b>1</b><c>2", false, {{"/a/b", "1"}}},
        {"", false, {}},
        {deep, false, {}},
    };
    for (const auto& [text, complete, expected] : cases) {
        // The old entry must be gone afterwards, even when parsing fails.
        Xml_properties properties = {{"old", "value"}};
        EXPECT_EQ(Xml_string_reader::parse_xml(text, properties), complete) << text.substr(0, 80);
        EXPECT_EQ(properties, expected) << text.substr(0, 80);
    }
}

TEST(Cache_description, reads_the_grid_with_one_level_or_many) {
    Sample_data::Tile_cache cache;
    cache.tile_width = 512;
    cache.first_level = 4;
    cache.tile_format = "jpeg";
    cache.extent = {1, 2, 3.5, 4};
    // A single level has no number in its XML path, whereas several have, so both shapes need a
    // test.
    for (const std::vector<double>& resolutions : {std::vector{8.0}, {8, 4, 0.5}}) {
        cache.resolutions = resolutions;
        const auto package = package_of(cache.package_files());
        const auto read = read_cache_configuration(package);
        ASSERT_TRUE(read);
        EXPECT_EQ(std::tie(read->tile_width, read->tile_height, read->dpi, read->packet_size),
                  std::tuple(512, 256, 96, 128));
        EXPECT_EQ(std::tie(read->wkid, read->origin_x, read->origin_y, read->tile_format),
                  std::tuple(102100, cache.origin_x, cache.origin_y, ".jpg"));
        ASSERT_EQ(read->levels.size(), resolutions.size());
        // Identifiers start at 4, so one level ends at 4 and three levels end at 6.
        EXPECT_EQ(read->levels.back().id, 3 + std::ssize(resolutions));
        EXPECT_EQ(read->levels.back().resolution, resolutions.back());
        EXPECT_THAT(read_cache_extent(package),
                    testing::Optional(testing::FieldsAre(1, 2, 3.5, 4)));
    }
}

TEST(Cache_description, refuses_a_configuration_that_cannot_be_drawn) {
    Sample_data::Tile_cache cache;
    cache.resolutions = {8};
    // Changes one piece of a sound configuration, so a refusal can only come from that piece.
    const auto read_with = [&](std::string_view from, std::string_view to) {
        Files files = cache.cache_files();
        substitute(files.at("conf.xml"), from, to);
        return read_cache_configuration(package_of(files));
    };
    // Among these are a tile height too large for an integer, a resolution that is not a number,
    // and a reference system given without a WKID.
    const std::pair<const char*, const char*> refused[] = {{"<PacketSize>128</PacketSize>", ""},
                                                           {"<TileCols>256", "<TileCols>0"},
                                                           {"<TileRows>256", "<TileRows>1e30"},
                                                           {"<Resolution>8", "<Resolution>-8"},
                                                           {"<Resolution>8", "<Resolution>nan"},
                                                           {"<WKID>102100</WKID>", "<WKT/>"},
                                                           {"<LevelID>0</LevelID>", ""},
                                                           {"ModeCompact", "ModeLoose"},
                                                           {"</CacheInfo>", ""}};
    for (const auto& [from, to] : refused)
        EXPECT_FALSE(read_with(from, to)) << from << " -> " << to;
    // The 2 MiB of spaces leave the XML well formed, so it is the length that is refused.
    EXPECT_FALSE(read_with("</CacheInfo>", std::string(2 << 20, ' ') + "</CacheInfo>"));
    // Text where a number belongs throws, unlike the refusals above, which return nothing.
    EXPECT_THROW(read_with("<DPI>96", "<DPI>many"), std::invalid_argument);
    // An empty WKT does no harm as long as a WKID is there too.
    EXPECT_TRUE(read_with("<WKID>", "<!-- by id --><WKT/><WKID>"));
    EXPECT_TRUE(read_with("ModeCompact", "MODECOMPACT"));
}

TEST(Cache_description, reads_the_service_description) {
    // Equal keys at other depths serve as decoys: minScale in "other", maxScale inside a layer and
    // xmin inside the spatial reference must not be picked up. Keys match in any case.
    const auto read = parse_service_description(bytes_of(R"({
        "other": {"minScale": 7},
        "CONTENTS": {"layers": [{"maxScale": 9}], "minScale": 1000, "maxScale": 500000,
            "initialExtent": {"spatialReference": {"xmin": 9}, "xmin": 1, "ymin": 2, "xmax": 3, "ymax": 4}},
        "resources": [3, [], {"name": "layers", "contents": {}},
            {"name": "legend", "contents": {"layers":[1]}, "more": {}}]})"));
    // The scales come in the wrong order, 1000 and 500000, and are exchanged so that the minimum
    // scale has the larger number.
    EXPECT_EQ(read.minimum_scale, 500000);
    EXPECT_EQ(read.maximum_scale, 1000);
    EXPECT_THAT(read.initial_extent, testing::Optional(testing::FieldsAre(1, 2, 3, 4)));
    // Resources that are no objects or have another name are skipped, and the legend's contents
    // are returned as JSON text.
    EXPECT_EQ(read.legend_json, R"({"layers":[1]})");

    // A lone maxScale is kept as it is.
    EXPECT_EQ(parse_service_description(bytes_of(R"({"contents":{"maxScale":500}})")).maximum_scale,
              500);
    EXPECT_THROW(parse_service_description(bytes_of(R"({"resources":[{"a":1},)")),
                 Common::Exception);
}

} // namespace
} // namespace Vorl_runtimecore::Tile_storage
