/*
 * Turns geometries into strings or bytes and back so that tests can compare them: JSON and WKT
 * through the library's own operators, binary blobs as plain vectors. What the operators throw
 * reaches the test, since nothing is caught here.
 */
#pragma once

#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/operator_wkt.h"
#include "core/geometry/model/byte_buffer.h"

#include <string>
#include <vector>

namespace Vorl_runtimecore::Geometry {

inline constexpr Geometry_type any_type = Geometry::GEOMETRY_UNKNOWN;

// REST JSON shows a geometry as it is stored: it neither turns nor groups rings.
inline std::shared_ptr<Geometry> stored(std::string_view json) {
    return Operator_import_from_JSON::local()->execute(0, any_type, json, nullptr)->get_geometry();
}
inline std::string shown(const std::shared_ptr<Geometry>& geometry) {
    return Operator_export_to_JSON::local()->execute(0, geometry, nullptr, nullptr);
}

inline std::shared_ptr<Geometry> from_wkt(std::string_view text, int flags = 0) {
    return Operator_import_from_WKT::local()->execute(flags, any_type, text, nullptr);
}
inline std::string to_wkt(const std::shared_ptr<Geometry>& geometry, int flags = 0) {
    return Operator_export_to_WKT::local()->execute(flags, *geometry, nullptr);
}

// Blanks between the pairs of digits don't count.
inline std::vector<std::byte> from_hex(std::string_view digits) {
    std::vector<std::byte> bytes;
    // A blank moves on by one character and a pair by two, so blanks may stand between pairs but
    // not inside one: "01 FF" reads 01 at index 0, skips index 2 and reads FF at index 3.
    for (std::size_t i = 0; i < digits.size(); i += digits[i] == ' ' ? 1 : 2)
        if (digits[i] != ' ')
            bytes.push_back(std::byte(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16)));
    return bytes;
}
inline std::vector<std::byte> bytes_of(const std::shared_ptr<Byte_buffer>& buffer) {
    return {buffer->bytes().begin(), buffer->bytes().end()};
}

} // namespace Vorl_runtimecore::Geometry
