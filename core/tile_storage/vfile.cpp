/*
 * Finds numbered records in two steps: the index turns a number into a position in the data file,
 * and the reader takes the length and the data from there. The index stores only the blocks that
 * are present, one after another, so a block's place follows from how many present ones precede
 * it. Opening checks the headers and cuts the set of blocks down to those stored. Later calls only
 * read, and take a position below 1 to mean that there is no data.
 */
#include "core/tile_storage/vfile.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>

namespace Vorl_runtimecore::Tile_storage {

namespace {

constexpr std::int64_t index_header_size = 16;
constexpr std::int64_t index_footer_size = 16;
constexpr std::int64_t records_per_block = 1024;
constexpr std::int64_t record_header_size = 4;

std::int32_t int32_at(std::span<const std::uint8_t> bytes, std::size_t offset) {
    return static_cast<std::int32_t>(little_endian(bytes, offset, 4));
}

// The blocks that the footer at `offset` calls present, as far as `stored` of them exist. They are
// counted from its bits: the count beside them is trusted only where there are none.
std::optional<Bit_set> read_present_blocks(const Stored_file& file, std::int64_t offset,
                                           std::int64_t stored) {
    std::array<std::uint8_t, index_footer_size> footer;
    if (!file.read(offset, footer))
        return std::nullopt;
    const std::int64_t word_count = std::max(int32_at(footer, 0), 0);
    const std::int64_t bit_count = int32_at(footer, 4);
    const std::int64_t words_offset = offset + index_footer_size;
    // The words must fit in the file before any are read, so a damaged count cannot ask for a huge
    // buffer.
    if (!file.holds(words_offset, 4 * word_count))
        return std::nullopt;

    // 2^31 / 1024 = 2,097,152 blocks cover every record number that an int can hold.
    constexpr std::int64_t max_blocks = (std::int64_t{1} << 31) / records_per_block;
    const std::int64_t described = std::min(word_count > 0 ? 32 * word_count : stored, max_blocks);
    const int size = int(std::clamp<std::int64_t>(bit_count, 0, described));
    // Without words there are just two cases: a count at 8 that equals the bit count means that
    // all blocks are present, and any other is passed on as 0.
    if (word_count == 0)
        return Bit_set({}, size, int32_at(footer, 8) == bit_count ? size : 0);

    // Only the words that `size` needs are read: 33 bits take (33 + 31) / 32 * 4 = 8 bytes. The
    // length is a multiple of 4, so the loop below never reads past the end.
    const auto bytes = file.read_bytes(words_offset, (size + 31) / 32 * 4);
    if (!bytes)
        return std::nullopt;
    std::vector<std::uint32_t> words;
    for (std::size_t at = 0; at < bytes->size(); at += 4)
        words.push_back(std::uint32_t(little_endian(*bytes, at, 4)));
    Bit_set blocks(words, size, 0);
    // Steps over one set bit for each stored block and cuts the set at the next. With 2 stored and
    // bits 0, 3 and 5 set it stops at 5, leaving 0 and 3. Otherwise block 5 would get slot 2,
    // which lies where the footer begins.
    int first_not_stored = blocks.get_next_set(-1);
    for (std::int64_t slot = 0; slot < stored && first_not_stored >= 0; ++slot)
        first_not_stored = blocks.get_next_set(first_not_stored);
    if (first_not_stored >= 0)
        blocks.set_size(first_not_stored);
    return blocks;
}

} // namespace

std::optional<Vfile_index> Vfile_index::open(std::shared_ptr<const Stored_file> file) {
    // That of a usual bundle has 80 KB. In memory it costs no system call a tile and no descriptor.
    constexpr std::int64_t max_length_in_memory = 512 << 10;
    if (file && file->length() <= max_length_in_memory) {
        auto bytes = file->read_all();
        // A failed read leaves null, which the test below turns into nothing.
        file = bytes ? Stored_file::in_memory(std::move(*bytes)) : nullptr;
    }
    std::array<std::uint8_t, index_header_size> header;
    if (!file || !file->read(0, header))
        return std::nullopt;

    Vfile_index index;
    const std::int64_t block_count = int32_at(header, 4);
    index.max_record_number_ = int32_at(header, 8);
    index.offset_size_ = int32_at(header, 12);
    // `get_file_position` reads an entry into 8 bytes, so a greater offset size would overrun
    // them.
    if (block_count < 0 || index.offset_size_ < 1 || index.offset_size_ > 8)
        return std::nullopt;
    // The footer follows the stored blocks: with 2 blocks and 5-byte offsets it starts at 16 + 2 *
    // 1024 * 5 = 10,256.
    auto blocks = read_present_blocks(
        *file, index_header_size + block_count * records_per_block * index.offset_size_,
        block_count);
    if (!blocks)
        return std::nullopt;
    index.blocks_ = std::move(*blocks);
    index.file_ = std::move(file);
    return index;
}

// Blocks that are absent take no room, so the slot is the count of present blocks up to this one,
// less 1. With 5-byte offsets and blocks 0 and 2 present, record 2500 is in block 2, slot 1, at
// place 2499 - 2048 = 451, which gives 16 + (1024 + 451) * 5 = 7391.
std::int64_t Vfile_index::get_index_position(std::int64_t record) const {
    if (record < 1 || record > INT_MAX)
        return -1;
    const int block = int((record - 1) / records_per_block);
    if (!blocks_.is_set(block))
        return -1;
    const std::int64_t slot = blocks_.count(block) - 1;
    return index_header_size +
           (slot * records_per_block + (record - 1) % records_per_block) * offset_size_;
}

std::int64_t Vfile_index::get_file_position(std::int64_t record) const {
    if (!is_valid_record_number(record))
        return -1;
    // Entries may be narrower than 8 bytes. The zeros behind them let all widths be read as one
    // 8-byte number.
    std::array<std::uint8_t, 8> entry{};
    // An absent block gives the position -1, and this counts on the read failing there.
    if (!file_->read(get_index_position(record), std::span(entry).first(offset_size_)))
        return 0;
    // An 8-byte entry from 2^63 on turns negative and is taken as no data.
    return std::max<std::int64_t>(static_cast<std::int64_t>(little_endian(entry, 0, 8)), 0);
}

int Vfile_index::get_min_record_number() const {
    // Visits present blocks only. A live record is never above `max_record_number_`, so the cast
    // to int loses nothing.
    for (int block = blocks_.get_next_set(-1); block >= 0; block = blocks_.get_next_set(block)) {
        for (std::int64_t i = 1; i <= records_per_block; ++i) {
            if (const std::int64_t record = block * records_per_block + i; is_live_record(record))
                return int(record);
        }
    }
    return -1;
}

Vfile_reader::Vfile_reader(std::shared_ptr<const Stored_file> file, Vfile_index index)
    : file_(std::move(file)), index_(std::move(index)) {}

std::optional<Vfile_reader> Vfile_reader::open(const Stream_provider& provider,
                                               std::string_view name) {
    // An empty name is refused here because `index_name.back()` below needs a last character.
    auto file = name.empty() ? nullptr : provider.open_file(name);
    std::array<std::uint8_t, 40> header;
    if (!file || !file->read(0, header))
        return std::nullopt;
    std::string index_name(name);
    index_name.back() = 'x';
    auto index = Vfile_index::open(provider.open_file(index_name));
    if (!index)
        return std::nullopt;

    Vfile_reader reader(std::move(file), std::move(*index));
    reader.record_count_ = int32_at(header, 4);
    reader.max_record_length_ = int32_at(header, 8);
    reader.user_header_position_ = static_cast<std::int64_t>(little_endian(header, 32, 8));
    return reader;
}

// Records mostly lie in the order of their numbers, so the next one's position tells the length and
// one system call fetches it along with the data. 0 without a plausible guess.
std::int64_t Vfile_reader::guess_length_(std::int64_t record, std::int64_t position) const {
    constexpr std::int64_t max_guess = 256 << 10;
    const std::int64_t next = index_.get_file_position(record + 1);
    // A next record without data gives 0 or -1 and so fails the first test. The second ensures
    // that header and guess end within the file, so a wrong guess alone cannot make the read fail.
    if (next <= position || next > file_->length())
        return 0;
    // Positions 1000 and 1504 give 1504 - 1000 - 4 = 500 bytes.
    const std::int64_t guess = next - position - record_header_size;
    return guess > 0 && guess <= std::min<std::int64_t>(max_record_length_, max_guess) ? guess : 0;
}

bool Vfile_reader::read_record(Bytes& bytes, std::int64_t record) const {
    const std::int64_t position = index_.get_file_position(record);
    if (position < 1)
        return false;
    const std::int64_t guess = guess_length_(record, position);
    // Only grows here, so that a reused buffer keeps its size until the true length is known.
    // After a failure its content is unspecified.
    if (std::ssize(bytes) < guess)
        bytes.resize(guess);
    std::array<std::uint8_t, record_header_size> header;
    if (!file_->read(position, header, std::span(bytes).first(guess)))
        return false;

    const std::int64_t length = int32_at(header, 0);
    const std::int64_t start = position + record_header_size;
    // Tested before the resize, so a damaged length cannot claim more memory than the file has
    // data.
    if (length < 1 || length > max_record_length_ || !file_->holds(start, length))
        return false;
    bytes.resize(length);
    // The resize kept what was guessed. For a length of 700 and a guess of 500, the last 200 bytes
    // come from `start + 500`; a guess that was too long has just been cut.
    return length <= guess || file_->read(start + guess, std::span(bytes).subspan(guess));
}

std::int64_t Vfile_reader::length_at_(std::int64_t position) const {
    std::array<std::uint8_t, record_header_size> header;
    if (position < 1 || !file_->read(position, header))
        return 0;
    // Widened first, as the lowest 32-bit number has no positive counterpart in 32 bits.
    return std::abs(std::int64_t{int32_at(header, 0)});
}

bool Vfile_reader::is_empty_record(std::int64_t record) const {
    const std::int64_t position = index_.get_file_position(record);
    // `length_at_` also gives 0 when its read fails, so `holds` tells a header that is cut off
    // from a stored length of 0.
    return position < 1 ||
           (file_->holds(position, record_header_size) && length_at_(position) == 0);
}

std::int64_t Vfile_reader::get_record_length(std::int64_t record) const {
    return length_at_(index_.get_file_position(record));
}

bool Vfile_reader::read_user_header(Bytes& bytes) const {
    const std::int64_t length = get_user_header_length();
    if (length < 1)
        return false;
    auto read = file_->read_bytes(user_header_position_ + record_header_size, length);
    if (read)
        bytes = std::move(*read);
    return read.has_value();
}

} // namespace Vorl_runtimecore::Tile_storage
