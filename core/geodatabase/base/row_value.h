#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/base/value_type.h"
#include "core/geometry/formats/map_geometry.h"

#include <map>
#include <memory>
#include <string>
#include <variant>

namespace Vorl_runtimecore::Geodatabase {

class Bound_row_value;

// A Row_value is the value of one field, or null. Copies share a geometry and nothing else.
//
// It is read as exactly the type that it holds, with `as<T>()` or a cast; nothing is widened. A
// null throws Common::Null_value_exception, another type Common::Sqlite_mismatch_exception.
class Row_value {
public:
    Row_value() = default;
    Row_value(std::int16_t value) : value_(value) {}
    Row_value(std::int32_t value) : value_(value) {}
    Row_value(std::int64_t value) : value_(value) {}
    Row_value(const Guid& value) : value_(value) {}
    Row_value(float value) : value_(value) {}
    Row_value(double value) : value_(value) {}
    Row_value(Common::Date_time value) : value_(value) {}
    Row_value(std::string value) : value_(std::move(value)) {}
    Row_value(const char* value) : value_(std::string(value)) {}
    Row_value(Blob value) : value_(std::move(value)) {}

    // A geometry with a spatial reference is projected when it is written to a table.
    Row_value(Geometry::Map_geometry value) : value_(std::move(value)) {}
    template <std::derived_from<Geometry::Geometry> Shape>
    Row_value(std::shared_ptr<Shape> value)
        : value_(Geometry::Map_geometry(std::move(value), nullptr)) {}

    // The column of a cursor's current row, read as the column's type.
    Row_value(const Bound_row_value& column);
    Row_value(const Bound_row_value& column, const Row_value& if_null);

    bool is_null() const { return value_.index() == 0; }
    void set_null() { value_ = {}; }
    Value_type get_type() const;

    template <class T>
    const T& as() const {
        if (const T* held = std::get_if<T>(&value_))
            return *held;
        throw_unreadable_();
    }

    explicit operator std::int16_t() const { return as<std::int16_t>(); }
    explicit operator std::int32_t() const { return as<std::int32_t>(); }
    explicit operator std::int64_t() const { return as<std::int64_t>(); }
    explicit operator Guid() const { return as<Guid>(); }
    explicit operator float() const { return as<float>(); }
    explicit operator double() const { return as<double>(); }
    explicit operator Common::Date_time() const { return as<Common::Date_time>(); }
    explicit operator std::string() const { return as<std::string>(); }
    explicit operator Blob() const { return as<Blob>(); }

    // An integer of any width.
    std::int64_t get_integer() const;

    // These never throw: they give null for a value that is no geometry.
    std::shared_ptr<Geometry::Geometry> get_geometry() const;
    explicit operator std::shared_ptr<Geometry::Geometry>() const { return get_geometry(); }

    // Values of different types differ. Geometries are compared within the tolerance of a spatial
    // reference, if either has one.
    bool operator==(const Row_value& other) const;

    // Strings are ordered ignoring case. Throws Data_type_mismatch_exception for different types
    // and Common::Not_implemented_exception for geometries.
    bool operator<(const Row_value& other) const;

private:
    [[noreturn]] void throw_unreadable_() const;

    std::variant<std::monostate, std::int16_t, std::int32_t, std::int64_t, Guid, float, double,
                 Common::Date_time, std::string, Blob, Geometry::Map_geometry>
        value_;
};

// The values of a row, by field name.
using Row_values = std::map<std::string, Row_value, iless>;
using Stored_values = std::map<std::string, Stored_value, iless>;

} // namespace Vorl_runtimecore::Geodatabase
