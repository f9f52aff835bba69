#pragma once

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/storage/bit_stream.h"

#include <span>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// An item names its fields by their places in the file's own list, which gives the locator's ids.
using Field_ids = std::span<const std::uint32_t>;

// Reads one place and returns its id. Throws Unsupported_file_format_exception beyond the list.
inline std::uint32_t read_field_id(Bit_stream& stream, Field_ids field_ids) {
    const std::uint32_t index = stream.read_uint32();
    if (index >= field_ids.size())
        throw_unsupported_format();
    return field_ids[index];
}

} // namespace Vorl_runtimecore::Geocoding
