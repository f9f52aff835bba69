/*
 * Finds the bundle that holds a tile, opens it or takes it from a small cache, and turns row and
 * column into a record number. Requests pass through bundle_with_ to bundle_, which guards the
 * open bundles, the last failure and the use counter with one mutex. The record is read after the
 * lock is released, from a shared pointer that keeps the bundle alive even if another thread
 * evicts it meanwhile.
 */
#include "core/tile_storage/tile_reader.h"

#include "core/common/exception.h"
#include "core/tile_storage/vfile.h"

#include <algorithm>
#include <cstdio>

namespace Vorl_runtimecore::Tile_storage {

// A bundle is square. Its header has a last row as well, but readers go by the columns, and so a
// writer may leave anything there.
struct Tile_reader::Bundle {
    Vfile_reader file;
    // 64 bits, because last_column comes from the file and its distance from first_column, or the
    // product in record_of, may exceed 32 bits.
    std::int64_t first_row, first_column, last_column;

    std::int64_t size() const { return last_column - first_column + 1; }

    bool contains(int row, int column) const {
        return row >= first_row && row - first_row < size() && column >= first_column &&
               column <= last_column;
    }

    // Records run down the rows of one column after the other.
    std::int64_t record_of(int row, int column) const {
        // Records count from 1. In a bundle of 128 that starts at row 256 and column 0, the tile
        // at 300, 77 is record 45 + 128 * 77 = 9901.
        return row - first_row + 1 + size() * (column - first_column);
    }
};

Tile_reader::Tile_reader(std::shared_ptr<const Stream_provider> provider, int packet_size)
    : provider_(std::move(provider)), packet_size_(packet_size) {
    if (!provider_ || packet_size_ < 1) {
        throw Common::Invalid_argument_exception("A tile reader needs files and a packet size.",
                                                 Common::Library::map_renderer);
    }
}

Tile_reader::~Tile_reader() = default;

bool Tile_reader::get_tile(Bytes& bytes, int level, int row, int column) {
    const auto bundle = bundle_with_(level, row, column);
    return bundle && bundle->file.read_record(bytes, bundle->record_of(row, column));
}

bool Tile_reader::is_left_out(int level, int row, int column) {
    const auto bundle = bundle_with_(level, row, column);
    return bundle && bundle->file.is_empty_record(bundle->record_of(row, column));
}

std::optional<std::string> Tile_reader::damaged_bundle_of(int level, int row, int column) {
    const Bundle_id id = id_of_(level, row, column);
    // An open bundle is to blame only if it covers the tile and its record is not marked empty.
    // One that does not open is damaged if its file exists. A readable tile would be reported too,
    // hence the condition that get_tile refused it.
    const bool damaged = bundle_(id)
                             ? bundle_with_(level, row, column) && !is_left_out(level, row, column)
                             : provider_->file_exists(name_of_(id));
    return damaged ? std::optional(name_of_(id)) : std::nullopt;
}

std::shared_ptr<const Tile_reader::Bundle> Tile_reader::bundle_with_(int level, int row,
                                                                     int column) {
    // Must come before id_of_: division rounds towards zero, so row -1 would land in the bundle of
    // row 0.
    if (level < 0 || row < 0 || column < 0)
        return nullptr;
    auto bundle = bundle_(id_of_(level, row, column));
    return bundle && bundle->contains(row, column) ? bundle : nullptr;
}

void Tile_reader::close_vfile() {
    const std::lock_guard lock(mutex_);
    open_bundles_.clear();
    failed_.reset();
}

std::shared_ptr<const Tile_reader::Bundle> Tile_reader::bundle_(const Bundle_id& id) {
    // A view meets up to four bundles of a level; each holds one descriptor and its index.
    constexpr std::size_t max_open_bundles = 32;

    // Held while a file is opened too, so threads that want the same bundle open it once.
    const std::lock_guard lock(mutex_);
    if (failed_ == id)
        return nullptr;
    // Any other bundle clears the failure, so only repeated requests in a row are spared the
    // attempt.
    failed_.reset();
    if (const auto open = std::ranges::find(open_bundles_, id, &Open_bundle::id);
        open != open_bundles_.end()) {
        open->last_use = ++uses_;
        return open->bundle;
    }
    auto bundle = open_vfile_(id);
    if (!bundle) {
        failed_ = id;
        return nullptr;
    }
    // Makes room first, which keeps the count at 32 or less. The bundle with the lowest use number
    // goes.
    if (open_bundles_.size() == max_open_bundles)
        open_bundles_.erase(std::ranges::min_element(open_bundles_, {}, &Open_bundle::last_use));
    open_bundles_.push_back({id, ++uses_, bundle});
    return bundle;
}

std::string Tile_reader::name_of_(const Bundle_id& id) {
    char name[48];
    // Rows and columns are hexadecimal with at least four digits, so 256 becomes 0100. Larger
    // values widen the name, to 38 characters at most.
    std::snprintf(name, sizeof name, "L%02d/R%04xC%04x.bundle", id.level, unsigned(id.row),
                  unsigned(id.column));
    return name;
}

std::shared_ptr<const Tile_reader::Bundle> Tile_reader::open_vfile_(const Bundle_id& id) const {
    auto file = Vfile_reader::open(*provider_, name_of_(id));
    Bytes header;
    // Four fields of four bytes are read below.
    if (!file || !file->read_user_header(header) || header.size() < 16)
        return nullptr;
    const auto field = [&](int i) { return std::int32_t(little_endian(header, 4 * i, 4)); };
    // A last column before the first is let through, since such a bundle simply contains no tile.
    if (field(0) < 0 || field(2) < 0)
        return nullptr;
    return std::make_shared<Bundle>(Bundle{std::move(*file), field(0), field(2), field(3)});
}

} // namespace Vorl_runtimecore::Tile_storage
