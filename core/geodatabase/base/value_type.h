#pragma once

#include <boost/uuid/uuid.hpp>

#include <cstdint>
#include <memory>
#include <vector>

struct sqlite3_value;

namespace Vorl_runtimecore::Geodatabase {

// The type of a field or of a value. The values of object id, global id and XML fields are of the
// types int64, guid and string; there are no raster values.
enum class Value_type : std::int32_t {
    null = 0,
    int16 = 1,
    int32 = 2,
    int64 = 3,
    guid = 4,
    float32 = 5,
    float64 = 6,
    date = 7,
    string = 8,
    object_id = 9,
    global_id = 10,
    blob = 11,
    geometry = 12,
    raster = 13,
    xml = 14,
};

// The width of a date field that holds days without a time.
inline constexpr std::int32_t day_field_width = 10;

// How the blobs of a geometry column are encoded.
enum class Geometry_storage : std::int16_t {
    shape_buffer = 0, // virtual tables
    zq_shape = 1,     // geodatabases: the compressed shape
    geopackage = 2,
};

// What a GeoPackage's geometry column admits.
struct Shape_form {
    bool single_part = false; // and no multi forms
    bool curves = false;
};

// Which catalog a database has. It also decides how dates are stored: as Julian days in a
// geodatabase, as text in a GeoPackage.
enum class Database_type : std::int32_t { none = 0, geodatabase = 1, geopackage = 2 };

using Guid = boost::uuids::uuid;
using Blob = std::vector<std::uint8_t>;

// What a column holds, whether or not that suits the column's type. Another column of the same kind
// takes it as it is, in any database.
using Stored_value = std::shared_ptr<sqlite3_value>;

} // namespace Vorl_runtimecore::Geodatabase
