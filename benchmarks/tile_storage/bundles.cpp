// A thousand random tiles from a folder of bundles with 10 GB of data, in sparse files. The peer is
// the least that anybody could do: it has the files open and knows where each tile lies.

#include "core/tile_storage/tile_reader.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <random>

namespace {

using namespace Vorl_runtimecore::Tile_storage;
using Sample_data::little_endian_bytes;

constexpr int side = 128;
constexpr int bundle_count = 24;
constexpr int shortest_tile = 6'000;
constexpr int longest_tile = 46'000;

// The position is that of the tile's data, after its four bytes of length.
struct Wanted_tile {
    int row, column;
    int descriptor;
    std::int64_t position, length;
};

// Writes the index and data files of 24 bundles, then fills in the chosen records only. A bundle
// has 16384 records of about 26,000 bytes on average, some 426 MB, which makes about 10 GB in all.
struct Sparse_cache {
    Sparse_cache() {
        std::vector<std::vector<std::int64_t>> positions;
        for (int bundle = 0; bundle < bundle_count; ++bundle)
            positions.push_back(write_bundle(bundle));
        // Only the tiles that will be read take room on the disk.
        for (int i = 0; i < 1000; ++i) {
            const int bundle = random() % bundle_count, record = random() % (side * side);
            const std::int64_t position = positions[bundle][record];
            // The next position closes the record, and for the last record it is the end of the
            // file. The 4 bytes are the length field, which is not part of the tile.
            const std::int64_t length = positions[bundle][record + 1] - position - 4;
            const std::string bytes = little_endian_bytes(length, 4) + std::string(length, 't');
            if (::pwrite(descriptors[bundle], bytes.data(), bytes.size(), position) < 0)
                throw std::runtime_error("cannot write a tile");
            // Records run down a column first: record 300 of bundle 2 is row 300 % 128 = 44 and
            // column 2 * 128 + 2 = 258.
            wanted.push_back({record % side, bundle * side + record / side, descriptors[bundle],
                              position + 4, length});
        }
    }

    // This body runs before the members are destroyed, so the files are closed before their folder
    // goes.
    ~Sparse_cache() {
        for (const int descriptor : descriptors)
            ::close(descriptor);
    }

    // Returns the positions of the records, and the end of the last.
    std::vector<std::int64_t> write_bundle(int bundle) {
        auto files = Sample_data::make_bundle(0, bundle * side, side, {});
        files.data.replace(8, 4, little_endian_bytes(longest_tile, 4));
        std::vector<std::int64_t> positions = {std::ssize(files.data)};
        for (int record = 0; record < side * side; ++record) {
            // Entries of 5 bytes start at byte 16, so record 3 is at byte 31.
            files.index.replace(16 + 5 * record, 5, little_endian_bytes(positions.back(), 5));
            // Lengths run from 6000 to 45999, always below longest_tile.
            positions.push_back(positions.back() + 4 + shortest_tile +
                                random() % (longest_tile - shortest_tile));
        }
        char name[32];
        // Bundle 3 starts at column 384, hex 180, and is named L12/R0000C0180.bundl before the
        // last letter is added.
        std::snprintf(name, sizeof name, "L12/R0000C%04x.bundl", bundle * side);
        folder.write(name + std::string("x"), files.index);
        const std::string path = folder.write(name + std::string("e"), files.data);
        // Extends the file without writing to it, which leaves holes where the file system
        // supports them.
        std::filesystem::resize_file(path, positions.back());
        // Open for writing as well, since the constructor still has to put tiles in; with_pread
        // later reads through the same descriptor.
        descriptors.push_back(::open(path.c_str(), O_RDWR));
        return positions;
    }

    std::mt19937 random{1};
    Testing::Temporary_folder folder;
    std::vector<int> descriptors;
    std::vector<Wanted_tile> wanted;
};

// Built on the first call, which both cases make before their timing loops, and shared by them so
// that they read the same tiles in the same order.
const Sparse_cache& sparse_cache() {
    static const Sparse_cache cache;
    return cache;
}

void with_tile_reader(benchmark::State& state) {
    const Sparse_cache& cache = sparse_cache();
    // The reader is made once, so whatever it keeps between tiles serves all later passes.
    Tile_reader reader(std::make_shared<Tile_cache_stream_provider>(cache.folder.path().string()),
                       side);
    Bytes bytes;
    for (auto _ : state) {
        for (const Wanted_tile& tile : cache.wanted) {
            if (!reader.get_tile(bytes, 12, tile.row, tile.column) ||
                std::ssize(bytes) != tile.length)
                return state.SkipWithError("a tile was not read");
        }
    }
}

void with_pread(benchmark::State& state) {
    const Sparse_cache& cache = sparse_cache();
    // One buffer of the largest size fits every tile and spares an allocation per read.
    Bytes bytes(longest_tile);
    for (auto _ : state) {
        for (const Wanted_tile& tile : cache.wanted) {
            // A read that comes up short counts as a failure, just like an error.
            if (::pread(tile.descriptor, bytes.data(), tile.length, tile.position) != tile.length)
                return state.SkipWithError("a tile was not read");
        }
    }
}

BENCHMARK(with_tile_reader)->Name("random_tiles/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(with_pread)->Name("random_tiles/pread")->Unit(benchmark::kMillisecond);

} // namespace
