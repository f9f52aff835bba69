/*
 * Reads a zip archive from its end: the end record leads to the directory, perhaps by way of the
 * zip64 records, and the directory lists the entries. Opening reads that list only; an entry's
 * local header is read when the entry is opened. Stored data is then a window on the archive's
 * file, while deflated data gets an object that inflates on demand. That object keeps one zlib
 * stream between reads, so its reads take turns under a lock. A failed step gives nothing or null.
 */
#include "core/tile_storage/zip_archive.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <new>

// The records are those of the ZIP file format specification (APPNOTE.TXT), section 4.3.

namespace Vorl_runtimecore::Tile_storage {

namespace {

// Signatures are compared as little-endian numbers, so this one lies in the file as the bytes 50
// 4b 05 06.
constexpr std::uint32_t end_record_signature = 0x06054b50;
constexpr std::uint32_t zip64_locator_signature = 0x07064b50;
constexpr std::uint32_t zip64_end_record_signature = 0x06064b50;
constexpr std::uint32_t directory_header_signature = 0x02014b50;
constexpr std::uint32_t local_header_signature = 0x04034b50;

// What a field holds whose real value stands in a zip64 record.
constexpr std::int64_t see_zip64 = 0xFFFFFFFF;
constexpr std::int64_t count_see_zip64 = 0xFFFF;

// A record of fixed size that starts with a signature.
template <std::size_t Size>
struct Zip_record {
    static constexpr std::int64_t size = Size;

    // `field` may be used only after this has succeeded, as `bytes` starts uninitialised.
    bool read(const Stored_file& file, std::int64_t offset, std::uint32_t signature) {
        return file.read(offset, bytes) && field(0, 4) == signature;
    }

    // Negative from 2^63 on, which no file holds.
    std::int64_t field(std::size_t offset, std::size_t width) const {
        return static_cast<std::int64_t>(little_endian(bytes, offset, width));
    }

    std::array<std::uint8_t, Size> bytes;
};

using End_record = Zip_record<22>;

// The record ends the file, but for a comment whose length it gives.
std::optional<std::int64_t> find_end_record(const Stored_file& file) {
    // The comment has at most 65,535 bytes, so the last 65,557 are enough: in a file of 100,000
    // the search starts at 34,443.
    const std::int64_t start = std::max<std::int64_t>(0, file.length() - End_record::size - 0xFFFF);
    const auto tail = file.read_bytes(start, file.length() - start);
    if (!tail)
        return std::nullopt;
    // Negative for a file under 22 bytes, which skips the loop.
    const std::int64_t last = std::ssize(*tail) - End_record::size;
    for (std::int64_t at = last; at >= 0; --at) {
        // The comment must fill the rest of the file exactly. This passes over a chance signature
        // within a comment unless the length after it fits as well.
        if (little_endian(*tail, at, 4) == end_record_signature &&
            little_endian(*tail, at + 20, 2) == std::uint64_t(last - at))
            return start + at;
    }
    return std::nullopt;
}

struct Directory_place {
    std::int64_t offset;
    std::int64_t count;
};

std::optional<Directory_place> locate_directory(const Stored_file& file, std::int64_t end_offset) {
    End_record end;
    if (!end.read(file, end_offset, end_record_signature))
        return std::nullopt;
    const Directory_place place{end.field(16, 4), end.field(10, 2)};
    if (place.offset != see_zip64 && place.count != count_see_zip64)
        return place;

    // The locator has 20 bytes and stands directly before the end record; its field at 8 says
    // where the zip64 end record is.
    Zip_record<20> locator;
    if (!locator.read(file, end_offset - locator.size, zip64_locator_signature)) {
        // An archive may really have 65,535 entries.
        return place.offset == see_zip64 ? std::nullopt : std::optional(place);
    }
    Zip_record<56> end64;
    if (!end64.read(file, locator.field(8, 8), zip64_end_record_signature))
        return std::nullopt;
    return Directory_place{end64.field(48, 8), end64.field(32, 8)};
}

// The zip64 field holds those of the three numbers that did not fit, in this order.
bool take_zip64_values(std::span<const std::uint8_t> extra, Zip_archive::Entry& entry) {
    std::span<const std::uint8_t> values;
    while (extra.size() >= 4 && values.empty()) {
        // Each extra field is a 2-byte id, a 2-byte size and its data. The size is cut to what is
        // left, so a false one cannot lead outside. Id 1 is zip64.
        const std::size_t size = std::min(little_endian(extra, 2, 2), extra.size() - 4);
        if (little_endian(extra, 0, 2) == 1)
            values = extra.subspan(4, size);
        extra = extra.subspan(4 + size);
    }
    // The order matters, since values that fit are left out. If size and header offset are
    // 0xFFFFFFFF but the compressed size is 1000, the first 8 bytes are the size and the next 8
    // the offset. A marked number without a value is damage.
    for (std::int64_t* value : {&entry.size, &entry.compressed_size, &entry.local_header_offset}) {
        if (*value != see_zip64)
            continue;
        if (values.size() < 8)
            return false;
        *value = static_cast<std::int64_t>(little_endian(values, 0, 8));
        values = values.subspan(8);
    }
    return true;
}

// Reads the entry at `offset` and moves that to the next.
std::optional<Zip_archive::Entry> read_directory_entry(const Stored_file& file,
                                                       std::int64_t& offset) {
    Zip_record<46> header;
    if (!header.read(file, offset, directory_header_signature))
        return std::nullopt;
    const std::int64_t name_length = header.field(28, 2);
    // Name and extra fields are adjacent, so one read takes both.
    const auto rest = file.read_bytes(offset + header.size, name_length + header.field(30, 2));
    if (!rest)
        return std::nullopt;
    Zip_archive::Entry entry{.name = {rest->begin(), rest->begin() + name_length},
                             .method = int(header.field(10, 2)),
                             .encrypted = (header.field(8, 2) & 1) != 0,
                             .size = header.field(24, 4),
                             .compressed_size = header.field(20, 4),
                             .local_header_offset = header.field(42, 4)};
    if (!take_zip64_values(std::span(*rest).subspan(name_length), entry))
        return std::nullopt;
    // The entry's comment is skipped unread. Name 10, extra 20 and comment 5 put the next header
    // 46 + 35 = 81 bytes on. A failure leaves `offset` as it was.
    offset += header.size + std::ssize(*rest) + header.field(32, 2);
    return entry;
}

// Gives random access to a stream that can only be inflated forwards. `position_` counts the bytes
// put out and `consumed_` the compressed bytes fetched; both must match the state of `stream_`, so
// they change only under the lock.
class Inflated_file final : public Stored_file {
public:
    // No deflate stream shrinks its data more than this, so a larger claim is damage.
    static constexpr std::int64_t max_ratio = 1032;

    Inflated_file(std::shared_ptr<const Stored_file> compressed, std::int64_t length)
        : Stored_file(length), compressed_(std::move(compressed)) {
        // Negative window bits select raw deflate data, which is what a zip entry holds, without a
        // zlib header or checksum.
        if (inflateInit2(&stream_, -MAX_WBITS) != Z_OK)
            throw std::bad_alloc();
    }
    ~Inflated_file() override { inflateEnd(&stream_); }

private:
    bool read_(std::int64_t offset, Buffer first, Buffer second) const override {
        const std::lock_guard lock(mutex_);
        // After a read of 100 bytes at 8000 the position is 8100, so reading at 8000 again starts
        // over from 0, while 9000 only skips 900.
        if (offset < position_)
            rewind_();
        if (skip_to_(offset) && inflate_(first) && inflate_(second))
            return true;
        // A failure may leave the stream ended or broken midway; starting over keeps it from
        // spoiling the next read.
        rewind_();
        return false;
    }

    void rewind_() const {
        inflateReset(&stream_);
        // Input still in the buffer belongs to the old place. Dropping it makes the next
        // `inflate_` fetch from the start.
        stream_.avail_in = 0;
        position_ = consumed_ = 0;
    }

    bool skip_to_(std::int64_t offset) const {
        // Skipped data must be inflated all the same, as later data may refer back to it. It goes
        // to this scratch buffer in pieces: 20,000 bytes take 16,384 and 3,616.
        std::array<std::uint8_t, 16384> skipped;
        while (position_ < offset) {
            const auto count = std::min<std::size_t>(skipped.size(), offset - position_);
            if (!inflate_({skipped.data(), count}))
                return false;
        }
        return true;
    }

    bool inflate_(Buffer out) const {
        while (!out.empty()) {
            if (stream_.avail_in == 0 && !refill_())
                return false;
            // zlib counts in `uInt`, so a larger buffer is filled in several rounds.
            const auto wanted = uInt(std::min<std::size_t>(out.size(), 1u << 30));
            stream_.next_out = out.data();
            stream_.avail_out = wanted;
            const int result = inflate(&stream_, Z_NO_FLUSH);
            position_ += wanted - stream_.avail_out;
            out = out.subspan(wanted - stream_.avail_out);
            // The stream's end is a success only if it filled the buffer. When input has run out
            // and nothing more can be put out, zlib returns Z_BUF_ERROR, so a cut-off stream ends
            // the loop too.
            if (result != Z_OK)
                return result == Z_STREAM_END && out.empty();
        }
        return true;
    }

    // Overwrites `input_`, so it may be called only when `avail_in` is 0.
    bool refill_() const {
        const auto count = std::min<std::size_t>(input_.size(), compressed_->length() - consumed_);
        if (!compressed_->read(consumed_, {input_.data(), count}))
            return false;
        consumed_ += std::int64_t(count);
        stream_.next_in = input_.data();
        stream_.avail_in = uInt(count);
        return true;
    }

    std::shared_ptr<const Stored_file> compressed_;
    mutable std::mutex mutex_;
    // Zeroed because `inflateInit2` reads the allocator fields, where null selects zlib's own.
    mutable z_stream stream_{};
    mutable std::array<std::uint8_t, 32768> input_;
    mutable std::int64_t consumed_ = 0;
    mutable std::int64_t position_ = 0;
};

} // namespace

std::optional<Zip_archive> Zip_archive::open(std::shared_ptr<const Stored_file> file) {
    const auto end_offset = file ? find_end_record(*file) : std::nullopt;
    auto place = end_offset ? locate_directory(*file, *end_offset) : std::nullopt;
    if (!place || place->count < 0)
        return std::nullopt;

    Zip_archive archive;
    // The count is only a claim, so no memory is reserved for it; a false one ends at the first
    // header that cannot be read.
    for (std::int64_t i = 0; i < place->count; ++i) {
        auto entry = read_directory_entry(*file, place->offset);
        if (!entry)
            return std::nullopt;
        archive.entries_.push_back(std::move(*entry));
    }
    archive.has_comment_ = *end_offset + End_record::size != file->length();
    archive.file_ = std::move(file);
    return archive;
}

std::shared_ptr<const Stored_file> Zip_archive::open_entry(const Entry& entry) const {
    Zip_record<30> header;
    if (entry.encrypted || !header.read(*file_, entry.local_header_offset, local_header_signature))
        return nullptr;
    // The directory has the sizes: a writer that cannot seek leaves those of this header at 0.
    const std::int64_t start =
        entry.local_header_offset + header.size + header.field(26, 2) + header.field(28, 2);
    // The lengths of name and extra fields come from the local header, as its extra fields may
    // differ from the directory's. A header at 1000 with lengths 12 and 8 puts the data at 1000 +
    // 30 + 20 = 1050.
    auto data = Stored_file::window(file_, start, entry.compressed_size);
    if (!data)
        return nullptr;
    if (entry.method == method_stored) {
        // The local sizes are compared only with each other, since both may be 0.
        const bool sizes_agree =
            entry.size == entry.compressed_size && header.field(18, 4) == header.field(22, 4);
        return sizes_agree ? data : nullptr;
    }
    // The division avoids an overflow and rounds down: 10 compressed bytes may claim up to 11,351,
    // and 11,352 is refused.
    if (entry.method != method_deflated || entry.size < 0 ||
        entry.size / Inflated_file::max_ratio > entry.compressed_size)
        return nullptr;
    return std::make_shared<Inflated_file>(std::move(data), entry.size);
}

} // namespace Vorl_runtimecore::Tile_storage
