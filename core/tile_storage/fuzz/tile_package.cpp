// A tile package is opened and read as the map does it; then every entry of the archive is read,
// deflated ones too, as the Qt Location provider does.

#include "core/common/exception.h"
#include "core/tile_storage/cache_description.h"
#include "core/tile_storage/tile_reader.h"

#include <cstdlib>
#include <stdexcept>

namespace {

using namespace Vorl_runtimecore::Tile_storage;

// Follows the path of a map that opens the package. Most results are dropped, as running the
// readers is the point; exceptions pass on to the caller.
void read_as_cache(const std::shared_ptr<const Stored_file>& file) {
    const Tile_cache_stream_provider cache(file);
    if (const auto json = cache.read_service_description())
        parse_service_description(*json);
    cache.read_thumbnail();
    read_cache_extent(cache);
    const auto configuration = read_cache_configuration(cache);
    if (!configuration)
        return;
    Tile_reader reader(cache.append_path("_alllayers"), configuration->packet_size);
    Bytes tile;
    // The largest int is among the positions to provoke overflow in the arithmetic on rows and
    // columns.
    for (const int row : {0, 1, 3, 127, 2147483647}) {
        for (const int column : {0, 1, 3, 127, 2147483647}) {
            // A tile that is reported as found must have content and cannot be longer than the
            // package. Aborting makes the fuzzer record the input.
            if (reader.get_tile(tile, configuration->levels.back().id, row, column) &&
                (tile.empty() || std::ssize(tile) > file->length()))
                std::abort();
        }
    }
}

void read_as_archive(const std::shared_ptr<const Stored_file>& file) {
    const auto archive = Zip_archive::open(file);
    if (!archive)
        return;
    for (const auto& entry : archive->entries()) {
        const auto opened = archive->open_entry(entry);
        const auto all = opened ? opened->read_all() : std::nullopt;
        if (!all)
            continue;
        // Reading from the middle must agree with reading the whole. An entry of 5 bytes is read
        // again from offset 2, for 3 bytes.
        const std::int64_t half = opened->length() / 2;
        if (opened->read_bytes(half, opened->length() - half) !=
            Bytes(all->begin() + half, all->end()))
            std::abort();
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto file = Stored_file::in_memory({data, data + size});
    read_as_archive(file);
    // These two types are the expected answer to malformed input. The archive is read outside the
    // block, so an exception there ends the run as a failure.
    try {
        read_as_cache(file);
    } catch (const Vorl_runtimecore::Common::Exception&) {
    } catch (const std::invalid_argument&) {
    }
    return 0;
}
