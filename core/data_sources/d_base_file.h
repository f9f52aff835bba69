#pragma once

#include "core/data_sources/member_file.h"
#include "core/data_sources/text_decoder.h"
#include "core/geodatabase/base/row_value.h"

namespace Vorl_runtimecore::Data_sources::Shape_file {

// A D_base_file is the attribute table of a shapefile, the .dbf file. Records count from 0; those
// marked as deleted are read like any other.
class D_base_file {
public:
    // A Field_header describes one field.
    struct Field_header {
        std::string name;             // in UTF-8
        char letter;                  // of its type in the file
        Geodatabase::Value_type type; // `null` for one that is not read, such as a memo
        std::int32_t offset;
        std::int32_t length;
    };

    // Null if the file is missing, or its header is damaged.
    static std::unique_ptr<D_base_file> open(const std::string& path);

    std::int64_t number_of_records() const { return record_count_; }
    const std::vector<Field_header>& get_field_headers() const { return fields_; }

    // A blank number is 0 and a blank date null. Throws std::runtime_error beyond the file's end.
    Geodatabase::Row_value get_field_value(std::int32_t record, const Field_header& field);

private:
    explicit D_base_file(const std::string& path) : file_(path) {}
    bool read_fields_();

    Member_file file_;
    std::optional<Text_decoder> decoder_;
    std::vector<Field_header> fields_;
    std::int64_t record_count_ = 0;
    std::int64_t header_length_ = 0;
    std::int64_t record_length_ = 0;
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
