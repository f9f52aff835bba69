#pragma once

#include "core/values/variant.h"

namespace Vorl_runtimecore::Geodatabase {
class Cursor;
class Row_value;
} // namespace Vorl_runtimecore::Geodatabase

namespace Vorl_runtimecore::Map_renderer {

// The value of a field as an attribute; `Variant::Unknown` for a blob and for a geometry.
Values::Variant to_variant(const Geodatabase::Row_value& value);

// The same of a field of the cursor's current row.
Values::Variant value_of_field(const Geodatabase::Cursor& cursor, const std::string& name);

// Nothing for null and all else that is no number.
std::optional<double> number_of_field(const Geodatabase::Cursor& cursor, const std::string& name);

} // namespace Vorl_runtimecore::Map_renderer
