/*
 * Copies the current column of a cursor into an owned variant, and compares such variants. The
 * column's type picks the accessor in read_column, so object ids and global ids end up as plain
 * int64 and guid values. Both comparisons first check that the two sides hold the same
 * alternative, then visit the left one and read the right one as that same type. The payload
 * overloads add the special rules for strings and geometries.
 */
#include "core/geodatabase/base/row_value.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/bound_row_value.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

template <class T>
bool payloads_equal(const T& a, const T& b) {
    return a == b;
}

// If either side lacks a geometry, the two are equal only when both lack it.
bool payloads_equal(const Geometry::Map_geometry& a, const Geometry::Map_geometry& b) {
    if (!a.get_geometry() || !b.get_geometry())
        return a.get_geometry() == b.get_geometry();
    // The left value's reference comes first; the right one's counts only if the left has none.
    const auto& reference =
        a.get_spatial_reference() ? a.get_spatial_reference() : b.get_spatial_reference();
    if (!reference)
        return a.get_geometry()->equals(*b.get_geometry());
    return a.get_geometry()->equals(*b.get_geometry(),
                                    reference->get_tolerance(Geometry::Semantics::POSITION));
}

template <class T>
bool payload_less(const T& a, const T& b) {
    return a < b;
}

// Bytes compare as signed after upper-casing, so a UTF-8 lead byte such as 0xC3 counts as -61 and
// sorts before "A", which is 65. "abc" and "ABC" are neither less than the other, yet
// payloads_equal tells them apart.
bool payload_less(const std::string& a, const std::string& b) {
    const auto key = [](char c) { return static_cast<signed char>(Common::Ascii::to_upper(c)); };
    return std::ranges::lexicographical_compare(a, b, {}, key, key);
}

bool payload_less(const Geometry::Map_geometry&, const Geometry::Map_geometry&) {
    throw Common::Not_implemented_exception("Sorting rows values by geometries not implemented",
                                            this_library);
}

Row_value read_column(const Bound_row_value& column) {
    switch (column.get_type()) {
    case Value_type::int16:
        return column.as<std::int16_t>();
    case Value_type::int32:
        return column.as<std::int32_t>();
    case Value_type::int64:
    case Value_type::object_id:
        return column.as<std::int64_t>();
    case Value_type::guid:
    case Value_type::global_id:
        return column.as<Guid>();
    case Value_type::float32:
        return column.as<float>();
    case Value_type::float64:
        return column.as<double>();
    case Value_type::date:
        return column.as<Common::Date_time>();
    case Value_type::string:
    case Value_type::xml:
        return column.as<std::string>();
    case Value_type::blob:
        return column.as<Blob>();
    case Value_type::geometry:
        return Geometry::Map_geometry(column.get_geometry(), column.get_spatial_reference());
    case Value_type::raster:
        throw Raster_not_supported_exception("", this_library);
    case Value_type::null:
        return {};
    }
    // Reached only if the type is none of the enumerators, since each case above returns or
    // throws.
    throw Common::Internal_error_exception("", this_library);
}

} // namespace

Row_value::Row_value(const Bound_row_value& column)
    : Row_value(column.is_null() ? Row_value() : read_column(column)) {}

Row_value::Row_value(const Bound_row_value& column, const Row_value& if_null)
    : Row_value(column.is_null() ? if_null : read_column(column)) {}

Value_type Row_value::get_type() const {
    using enum Value_type;
    // The order must follow the alternatives of the variant, not the numbers of Value_type: a blob
    // is alternative 9 but has the number 11. A new alternative needs its entry at the same place.
    static constexpr Value_type types[] = {null,    int16, int32,  int64, guid,    float32,
                                           float64, date,  string, blob,  geometry};
    return types[value_.index()];
}

std::int64_t Row_value::get_integer() const {
    if (const auto* value = std::get_if<std::int16_t>(&value_))
        return *value;
    if (const auto* value = std::get_if<std::int32_t>(&value_))
        return *value;
    // A null and any type that is no integer end up here and throw.
    return as<std::int64_t>();
}

std::shared_ptr<Geometry::Geometry> Row_value::get_geometry() const {
    const auto* held = std::get_if<Geometry::Map_geometry>(&value_);
    return held ? held->get_geometry() : nullptr;
}

bool Row_value::operator==(const Row_value& other) const {
    return value_.index() == other.value_.index() &&
           std::visit([&]<class T>(const T& own) { return payloads_equal(own, other.as<T>()); },
                      value_);
}

bool Row_value::operator<(const Row_value& other) const {
    // A null against a number throws too, while of two nulls neither is less.
    if (value_.index() != other.value_.index())
        throw Data_type_mismatch_exception("", this_library);
    return std::visit([&]<class T>(const T& own) { return payload_less(own, other.as<T>()); },
                      value_);
}

void Row_value::throw_unreadable_() const {
    if (is_null())
        throw Common::Null_value_exception("", this_library);
    throw Common::Sqlite_mismatch_exception("", this_library);
}

} // namespace Vorl_runtimecore::Geodatabase
