/*
 * Finds and reads numbered records, either through an index file of offsets or, where the header
 * gives one fixed length, by multiplication. Opening checks the headers and works out the number
 * of records; a failure there gives null, while a bad record throws later, when it is asked for.
 * Each access locates its record anew and checks the index entry against the record's own header
 * before reading the content.
 */
#include "core/data_sources/v_file.h"

#include <stdexcept>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

constexpr std::size_t fixed_length_offset = 8;
constexpr std::size_t file_length_offset = 24;
constexpr std::int64_t pair_size = 8; // of an index entry, and of a record's header

// Offsets and lengths count 16-bit words.
std::int64_t words_as_bytes(Bytes bytes, std::size_t offset) {
    // Read as unsigned and widened before doubling, so even the largest value cannot overflow. An
    // offset of 50 words is byte 100.
    return 2 * std::int64_t(big_endian<std::uint32_t>(bytes, offset));
}

[[noreturn]] void throw_bad_record(const std::string& problem) {
    throw std::runtime_error("Shape_file::V_file " + problem);
}

} // namespace

std::unique_ptr<V_file> V_file::open(const std::string& path, std::string_view index_extension) {
    std::unique_ptr<V_file> file(new V_file(path));
    std::optional<Bytes> header = file->records_.read(0, header_size);
    const std::int32_t file_code = header ? big_endian<std::int32_t>(*header, 0) : 0;
    if (file_code < 9991 || file_code > 9994)
        return nullptr;
    std::ranges::copy(*header, file->header_.begin());

    Member_file* counted = &file->records_;
    if (big_endian<std::int32_t>(*header, fixed_length_offset) > 0) {
        file->fixed_length_ = words_as_bytes(*header, fixed_length_offset);
    } else {
        counted = &file->index_.emplace(find_sibling(path, index_extension).value_or(""));
        // From here on `header` is that of the index, whose length gives the count. The record
        // file's own header has been copied already.
        header = counted->read(0, header_size);
        if (!header)
            return nullptr;
    }
    // An index of 124 bytes holds (124 - 100) / 8 = 3 records. The file may be longer than its
    // header says but not shorter, and the count must fit the 32-bit record numbers.
    const std::int64_t length = words_as_bytes(*header, file_length_offset);
    const std::int64_t count =
        (length - header_size) / (file->index_ ? pair_size : file->fixed_length_);
    if (length < header_size || length > counted->size() || !std::in_range<std::int32_t>(count))
        return nullptr;
    file->record_count_ = std::int32_t(count);
    return file;
}

V_file::Place V_file::locate_(std::int32_t record) {
    if (record < 0 || record >= record_count_)
        throw_bad_record("invalid record number in get binary geometry.");
    if (!index_)
        return {header_size + record * fixed_length_, fixed_length_};

    const std::optional<Bytes> entry = index_->read(header_size + record * pair_size, pair_size);
    const std::int64_t offset = entry ? words_as_bytes(*entry, 0) : -1;
    if (offset < 0 || offset > records_.size())
        throw_bad_record("invalid file position in get binary geometry.");
    const std::optional<Bytes> head = records_.read(offset, pair_size);
    if (!head)
        throw_bad_record("invalid record header.");
    // The file numbers its records from 1. A mismatch means that the index points to the wrong
    // place.
    if (big_endian<std::int32_t>(*head, 0) != record + 1)
        throw_bad_record("record numbers do not match.");
    // A length beyond 32 bits becomes 0, so such a record counts as deleted.
    const std::int64_t length = words_as_bytes(*head, 4);
    return {offset + pair_size, std::in_range<std::int32_t>(length) ? length : 0};
}

Bytes V_file::get_record(std::int32_t record) {
    const Place place = locate_(record);
    if (place.length <= 0)
        throw std::runtime_error("Record deleted");
    const std::optional<Bytes> content = records_.read(place.offset, place.length);
    if (!content)
        throw_bad_record("record is cut short.");
    return *content;
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file
