#pragma once

#include "core/geodatabase/base/database_command.h"

namespace Vorl_runtimecore::Geodatabase {

// A Bound_row_value is a view of one column of whatever row its cursor is on, so a loop can look it
// up once. It must not outlive the cursor; a Row_value made from it is a copy.
//
// It is read with `as<T>()` or a cast, which convert as SQLite does and throw
// Common::Null_value_exception for NULL.
class Bound_row_value {
public:
    Bound_row_value(Database_command* command, int column) : command_(command), column_(column) {}

    bool is_null() const { return command_->is_null(column_); }
    Value_type get_type() const { return command_->get_column_type(column_); }
    Value_type get_type_for(Value_type field) const {
        return command_->get_type_for(column_, field);
    }

    template <class T>
    T as() const {
        return this->operator T();
    }

    explicit operator std::int16_t() const { return command_->get_as_int16(column_); }
    explicit operator std::int32_t() const { return command_->get_as_int32(column_); }
    explicit operator std::int64_t() const { return command_->get_as_int64(column_); }
    explicit operator Guid() const { return command_->get_as_guid(column_); }
    explicit operator float() const { return command_->get_as_float32(column_); }
    explicit operator double() const { return command_->get_as_float64(column_); }
    explicit operator Common::Date_time() const { return command_->get_as_time(column_); }
    explicit operator std::string() const { return command_->get_as_text(column_); }
    explicit operator Blob() const { return command_->get_as_bytes(column_); }

    // Takes NULL too, unlike the others.
    Stored_value get_stored() const { return command_->get_stored(column_); }

    // As it is stored, until the cursor moves.
    Sqlite_rs::Value get_value() const { return command_->get_value(column_); }

    // Null for NULL.
    Database_command::Geometry_ptr get_geometry() const {
        return command_->get_as_geometry(column_);
    }
    explicit operator Database_command::Geometry_ptr() const { return get_geometry(); }

    // That of the geometries.
    Database_command::Reference_ptr get_spatial_reference() const {
        return command_->get_output_spatial_reference();
    }

private:
    Database_command* command_;
    int column_;
};

} // namespace Vorl_runtimecore::Geodatabase
