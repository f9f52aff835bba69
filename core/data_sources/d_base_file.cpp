/*
 * Reads typed values from a table of records with a fixed length. `open` takes the counts and
 * lengths from the header and sets up the decoder, and only then calls `read_fields_`, which needs
 * both to list the fields with their offsets. `get_field_value` reads one whole record, cuts the
 * field out at its offset and converts the text by the field's letter, so the Field_header passed
 * to it must come from the same table.
 */
#include "core/data_sources/d_base_file.h"

#include "core/common/string_utils.h"

#include <cfloat>
#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

using Geodatabase::Row_value;
using Geodatabase::Value_type;

constexpr std::int64_t descriptor_size = 32; // the file's header is as long
constexpr std::byte end_of_descriptors{0x0D};

// Gives a view into `bytes`, not a copy, so it must not outlive them. Without a zero it is all of
// them.
std::string_view up_to_zero(Bytes bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return text.substr(0, text.find('\0'));
}

Value_type get_value_type_from_field_type(char letter, int length, int decimals) {
    switch (letter) {
    case 'C':
        return Value_type::string;
    case 'D':
        return Value_type::date;
    case 'L':
        return Value_type::int16;
    case 'F':
        return length > 13 ? Value_type::float64 : Value_type::float32;
    case 'N':
        // With decimals, a width of 8 gives a float and one of 12 a double.
        if (decimals != 0)
            return length >= 9 && length <= 128 ? Value_type::float64 : Value_type::float32;
        // The widths are chosen so that the digits fit: 9999 is within int16 and 999,999,999
        // within int32, but ten digits can exceed int32 and need a double.
        return length <= 4   ? Value_type::int16
               : length <= 9 ? Value_type::int32
                             : Value_type::float64;
    default:
        return Value_type::null;
    }
}

// From "YYYYMMDD", in the Gregorian calendar as SQLite and Qt count it.
Row_value read_day(std::string_view text) {
    std::int32_t digits = 0;
    // A blank or partly filled date fails here and becomes null, so the conversion below sees
    // eight digits only.
    if (text.size() < 8 || !std::ranges::all_of(text.substr(0, 8), Common::Ascii::is_digit))
        return {};
    Common::String_utils::str_to_int32(text.substr(0, 8), digits);
    // 20240229 splits into 2024, 2 and 29. `ok` knows the calendar and turns down 20230229.
    const auto day = std::chrono::year(digits / 10000) / (digits / 100 % 100) / (digits % 100);
    if (!day.ok())
        return {};
    return Common::Date_time(std::chrono::sys_days(day).time_since_epoch());
}

Row_value read_number(std::string_view text, Value_type type) {
    double number = 0;
    Common::String_utils::str_to_double(text, number);
    // This has to come before the clamps: NaN passes through them, and converting it to an integer
    // is undefined.
    if (std::isnan(number)) // reads like a blank field: a table would take it for NULL
        number = 0;
    if (type == Value_type::float64)
        return number;
    if (type == Value_type::float32)
        return float(std::clamp<double>(number, -FLT_MAX, FLT_MAX));
    // Converting a double beyond the range of int32 is undefined, so it is clamped to the nearest
    // limit first.
    const auto integer = std::int32_t(std::clamp<double>(number, INT32_MIN, INT32_MAX));
    return type == Value_type::int16 ? Row_value(std::int16_t(integer)) : Row_value(integer);
}

} // namespace

std::unique_ptr<D_base_file> D_base_file::open(const std::string& path) {
    std::unique_ptr<D_base_file> table(new D_base_file(path));
    const std::optional<Bytes> header = table->file_.read(0, descriptor_size);
    if (!header)
        return nullptr;
    table->record_count_ = little_endian<std::uint32_t>(*header, 4);
    table->header_length_ = little_endian<std::uint16_t>(*header, 8);
    table->record_length_ = little_endian<std::uint16_t>(*header, 10);
    table->decoder_.emplace(read_sibling_text(path, "cpg"),
                            little_endian<std::uint8_t>(*header, 29));
    // The conditional expression would not move the pointer by itself, and a unique_ptr cannot be
    // copied.
    return table->read_fields_() ? std::move(table) : nullptr;
}

bool D_base_file::read_fields_() {
    std::int32_t offset = 1; // behind the mark of deletion
    // Descriptor 0 would be the file's header, so this starts at 1. A header of 129 bytes gives
    // 129 / 32 = 4, hence the three descriptors 1 to 3; the end mark may stop the loop sooner.
    for (std::int64_t i = 1; i < header_length_ / descriptor_size; ++i) {
        const std::optional<Bytes> descriptor = file_.read(i * descriptor_size, descriptor_size);
        if (!descriptor)
            return false;
        if (descriptor->front() == end_of_descriptors)
            break;
        const auto letter = little_endian<char>(*descriptor, 11);
        const int length = little_endian<std::uint8_t>(*descriptor, 16);
        const int decimals = little_endian<std::uint8_t>(*descriptor, 17);
        fields_.push_back({decoder_->decode(up_to_zero(descriptor->first(11))), letter,
                           get_value_type_from_field_type(letter, length, decimals), offset,
                           length});
        // Fields lie without gaps: lengths of 10 and 5 give the offsets 1 and 11 and a total of
        // 16.
        offset += length;
    }
    // Every field then lies within a record, which the `subspan` in `get_field_value` relies on.
    return offset <= record_length_;
}

Row_value D_base_file::get_field_value(std::int32_t record, const Field_header& field) {
    const std::optional<Bytes> bytes =
        file_.read(header_length_ + record * record_length_, record_length_);
    if (!bytes || record < 0 || record >= record_count_)
        throw std::runtime_error("Shape_file::D_base_file has no such record.");
    const std::string_view text = up_to_zero(bytes->subspan(field.offset, field.length));
    switch (field.letter) {
    case 'C':
        // Drops the blanks that pad the field on the right and keeps those on the left. If there
        // is nothing but blanks, `npos` + 1 wraps to 0 and the text is empty.
        return decoder_->decode(text.substr(0, text.find_last_not_of(' ') + 1));
    case 'D':
        return read_day(text);
    case 'L':
        // Only the first character counts. A blank, a "?" or an empty field gives 0, not null.
        return std::int16_t(text.substr(0, 1).find_first_of("TtYy1") == 0);
    case 'F':
    case 'N':
        return read_number(text, field.type);
    default:
        return {};
    }
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file
