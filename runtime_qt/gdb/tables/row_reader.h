#pragma once

#include "core/geodatabase/base/query_filter.h"
#include "core/values/variant.h"
#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/symbols/graphics/feature.h"

#include <span>

namespace VorlRuntimeQt {

// A Table_row is what a feature is made of. The id is -1 for a row of distinct values.
struct Table_row {
    qint64 id = -1;
    Feature::Core values;
};

// Read_rows are rows as they were read. Each becomes a Table_row only when it is taken, so that the
// features of a walk, which are dropped one by one, use the same memory again.
class Read_rows {
public:
    // By their places here.
    const std::vector<std::int64_t>& ids() const { return ids_; }

    // Once for each place.
    Table_row take(std::size_t place);

private:
    friend class Row_reader;

    std::vector<std::string> names_; // ordered as attributes are
    std::vector<std::int64_t> ids_;
    std::vector<std::shared_ptr<Core_geometry::Geometry>> shapes_;
    std::vector<Core_renderer::Variant> values_; // row after row
};

// A Row_reader reads the shapes and some attributes of a table's rows. It is a value that any
// thread may use, and throws what the geodatabase does.
class Row_reader {
public:
    Row_reader() = default;

    // For the fields that the layer's description lists by name or by alias.
    Row_reader(Data_source_ptr source, const QList<Field>& described);

    // For those of its fields that are named exactly so; for all of them if there is none.
    Row_reader restricted_to(const QList<Field>& fields) const;

    const Data_source_ptr& source() const { return source_; }

    // The rows that exist, in no particular order and under their present ids.
    Read_rows scan(std::span<const std::int64_t> ids) const;
    std::vector<Table_row> read(std::span<const std::int64_t> ids) const;

    // What the filter selects, with the attributes that it has.
    std::vector<Table_row> read(const Core_gdb::Query_filter& filter) const;

private:
    Read_rows scan(const Core_gdb::Query_filter& filter, std::size_t expected_rows = 0) const;

    struct Column {
        std::string name;
        Core_gdb::Value_type type;
    };

    Data_source_ptr source_;
    std::vector<Column> columns_; // ordered as attributes are
};

} // namespace VorlRuntimeQt
