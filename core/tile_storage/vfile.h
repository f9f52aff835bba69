#pragma once

#include "core/tile_storage/bit_set.h"
#include "core/tile_storage/stream_provider.h"

// A V-file is a pair of files: numbered records, each a 32-bit length and that many bytes, and an
// index of their positions, whose name ends in 'x' in place of the data file's last character. All
// integers are little-endian. Once open, both readers may be used by any number of threads.
namespace Vorl_runtimecore::Tile_storage {

// The index: a header of 16 bytes, blocks of 1024 positions, and a footer that says which blocks
// are present. Records are numbered from 1.
class Vfile_index {
public:
    // Nothing for a null or damaged file.
    static std::optional<Vfile_index> open(std::shared_ptr<const Stored_file> file);

    // Where the record's entry lies in the index file; -1 when it has none.
    std::int64_t get_index_position(std::int64_t record) const;

    // Where the record lies in the data file: 0 when it has no data, -1 for a number out of range.
    std::int64_t get_file_position(std::int64_t record) const;

    bool is_valid_record_number(std::int64_t record) const {
        return record >= 1 && record <= max_record_number_;
    }
    bool is_live_record(std::int64_t record) const { return get_file_position(record) > 0; }
    bool is_record_deleted(std::int64_t record) const { return !is_live_record(record); }

    // The first record with data, or -1.
    int get_min_record_number() const;
    int get_max_record_number() const { return max_record_number_; }

private:
    Vfile_index() = default;

    std::shared_ptr<const Stored_file> file_;
    Bit_set blocks_; // those present
    int max_record_number_ = 0;
    int offset_size_ = 0;
};

// The data file with its index.
class Vfile_reader {
public:
    // Nothing when either file is missing or has a damaged header.
    static std::optional<Vfile_reader> open(const Stream_provider& provider, std::string_view name);

    // False for a record that is missing, empty, longer than the header allows, or cut off. Reusing
    // `bytes` saves an allocation.
    bool read_record(Bytes& bytes, std::int64_t record) const;

    // Whether the index lists no data for the record, or the file says that it has none. False for
    // one that is cut off.
    bool is_empty_record(std::int64_t record) const;

    // 0 for a record without data.
    std::int64_t get_record_length(std::int64_t record) const;

    // The record in which the file's user describes its content, if there is one.
    std::int64_t get_user_header_length() const { return length_at_(user_header_position_); }
    bool read_user_header(Bytes& bytes) const;

    int get_record_count() const { return record_count_; }
    int get_min_record_number() const { return index_.get_min_record_number(); }
    int get_max_record_number() const { return index_.get_max_record_number(); }

private:
    Vfile_reader(std::shared_ptr<const Stored_file> file, Vfile_index index);

    std::int64_t length_at_(std::int64_t position) const;
    std::int64_t guess_length_(std::int64_t record, std::int64_t position) const;

    std::shared_ptr<const Stored_file> file_;
    Vfile_index index_;
    int record_count_ = 0;
    int max_record_length_ = 0;
    std::int64_t user_header_position_ = 0;
};

} // namespace Vorl_runtimecore::Tile_storage
