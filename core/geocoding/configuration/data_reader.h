#pragma once

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/input_stream.h"
#include "core/geocoding/base/wide_text.h"

namespace Vorl_runtimecore::Geocoding {

// A Data_reader reads the numbers and texts of a ".locb" file. Past the end of the stream, it
// throws Unsupported_file_format_exception.
class Data_reader {
public:
    explicit Data_reader(Input_stream& stream) : stream_(stream) {}

    void seek(std::uint64_t offset) { stream_.set_position(static_cast<std::int64_t>(offset)); }

    std::uint8_t read_u8() { return stream_.read_number<std::uint8_t>(); }
    std::uint16_t read_u16() { return stream_.read_number<std::uint16_t>(); }
    std::uint32_t read_u32() { return stream_.read_number<std::uint32_t>(); }
    std::uint64_t read_u64() { return stream_.read_number<std::uint64_t>(); }
    double read_f32() { return stream_.read_number<float>(); }
    bool read_flag() { return read_u8() != 0; }

    std::string read_string() {
        std::string text(read_u16(), '\0');
        stream_.read_exactly(text.data(), std::ssize(text));
        return text;
    }
    std::wstring read_wstring() { return to_wide(read_string()); }

    // Reads a count, and then calls `read_item` that often.
    template <class Read_item>
    void read_each(Read_item read_item) {
        for (int count = read_u16(); count > 0; --count)
            read_item();
    }

    // Reads a count, and then that many items.
    template <class Read_item>
    auto read_list(Read_item read_item) {
        std::vector<decltype(read_item())> items;
        read_each([&] { items.push_back(read_item()); });
        return items;
    }

private:
    Input_stream& stream_;
};

[[noreturn]] inline void throw_damaged_configuration() {
    throw_unsupported_format("The locator's configuration is damaged");
}

// The item of a list that the file names by a number from 1 to `count`.
template <class List>
auto& numbered_item(List& list, std::size_t number, std::size_t count = SIZE_MAX) {
    if (number == 0 || number > list.size() || number > count)
        throw_damaged_configuration();
    return list[number - 1];
}

} // namespace Vorl_runtimecore::Geocoding
