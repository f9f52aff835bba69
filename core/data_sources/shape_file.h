#pragma once

#include "core/data_sources/bin_index.h"
#include "core/data_sources/d_base_file.h"
#include "core/geodatabase/definitions/table_definition.h"

namespace Vorl_runtimecore::Data_sources::Shape_file {

// How a column must stand to a value. The numbers are SQLite's.
enum class Constraint : std::int16_t {
    equal = 2,
    greater = 4,
    less_or_equal = 8,
    less = 16,
    greater_or_equal = 32,
    match = 64,
};

// The columns that can be searched; the values are their positions.
enum class Index { record_number = 0, spatial = 1 };

// A Shape_file reads a shapefile as a table, record by record; one thread at a time may use it.
//
// Its columns are "FID", the number of the record from 0, "shape", and the attributes of the types
// that it knows. An attribute whose name is taken or unusable gets another. While it is closed it
// answers with nothing. Damaged records throw std::runtime_error, or the geometry engine's errors.
class Shape_file {
public:
    using Constraints = std::vector<std::pair<Geodatabase::Row_value, Constraint>>;

    // `path` is that of the .shp file. False, and closed, if a needed file is missing or unsound.
    bool open(const std::string& path);
    void close();
    bool is_open() const { return geometry_file_ != nullptr; }

    // With the deleted records; -1 when closed.
    std::int32_t get_row_count() const;
    std::shared_ptr<Geometry::Envelope> get_extent() const;

    // The text of the .prj file. Without one, coordinates are taken for WGS 84 degrees.
    std::string get_projection() const;
    Geodatabase::Table_definition describe() const;

    // The names and types of the columns, which is all that reading them needs.
    std::vector<std::pair<std::string, Geodatabase::Value_type>> get_columns() const;

    // Reading the shape of such a record throws.
    bool is_deleted(std::int32_t record) { return is_open() && geometry_file_->is_deleted(record); }

    // Null for a record without a shape.
    std::shared_ptr<Geometry::Geometry> get_geometry(std::int32_t record);

    // As a little-endian shape buffer; good until the next call.
    Bytes get_shape_buffer(std::int32_t record);

    // The value of one column; the shape as its buffer.
    Geodatabase::Row_value get_value(std::int32_t record, int column);
    std::vector<Geodatabase::Row_value> get_field_values_vector(std::int32_t record);

    // All attributes, null if of an unknown type, and the geometry as "Shape".
    Geodatabase::Row_values get_field_values(std::int32_t record);

    bool has_spatial_index() const { return bin_index_.has_value(); }
    double estimate_index_cost(Index index, bool equality) const;

    // Wider shapes may be paths that jump from one edge of the world to the other, and lie where
    // their boxes do not reach. Infinite where the world does not repeat.
    double get_widest_plain_shape();

    // Records in ascending order: those whose number keeps all bounds and is one of the values to
    // equal, or those that may overlap any of the envelopes. Values of other types limit nothing.
    std::vector<std::int32_t> search_index(Index index, const Constraints& constraints);

    // Replaces the file at `path` by a geodatabase with this one table. False when closed.
    bool export_to_database(const std::string& path);

private:
    Geodatabase::Field_definition describe_shape_() const;
    const Geometry::Envelope_2D& get_repeating_world_(); // empty where the world does not repeat
    void name_attributes_();
    std::vector<std::int32_t> search_numbers_(const Constraints& constraints) const;
    std::vector<std::int32_t> search_envelopes_(const Constraints& constraints);

    std::string path_;
    std::unique_ptr<V_file> geometry_file_;
    std::unique_ptr<D_base_file> attribute_file_;
    std::optional<Bin_index> bin_index_;
    std::vector<D_base_file::Field_header> attributes_; // those that are columns come first
    std::size_t attribute_columns_ = 0;
    std::vector<std::byte> converted_shape_;
    std::optional<Geometry::Envelope_2D> repeating_world_;
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
