#pragma once

#include "core/data_sources/member_file.h"

#include <array>

namespace Vorl_runtimecore::Data_sources::Shape_file {

// A V_file is a file of numbered records of varying length together with the file that says where
// each begins: a .shp with its .shx, or a .sbn with its .sbx. A variant has records of one length,
// which are big-endian and need no second file.
//
// Records count from 0. A number out of range and a damaged record throw std::runtime_error.
class V_file {
public:
    static constexpr std::int64_t header_size = 100;

    // Null unless both files are there and have sound headers.
    static std::unique_ptr<V_file> open(const std::string& path, std::string_view index_extension);

    std::int32_t number_of_records() const { return record_count_; }
    std::int64_t size() const { return records_.size(); }
    Bytes get_header() const { return header_; }
    bool is_big_endian() const { return fixed_length_ > 0; }

    bool is_deleted(std::int32_t record) { return locate_(record).length <= 0; }

    // The content, good until the next call. A deleted record throws.
    Bytes get_record(std::int32_t record);

private:
    struct Place {
        std::int64_t offset;
        std::int64_t length;
    };

    explicit V_file(const std::string& path) : records_(path) {}
    Place locate_(std::int32_t record);

    Member_file records_;
    std::optional<Member_file> index_;
    std::array<std::byte, header_size> header_{};
    std::int64_t fixed_length_ = 0;
    std::int32_t record_count_ = 0;
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
