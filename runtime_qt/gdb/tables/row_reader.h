#pragma once

#include "core/geodatabase/base/query_filter.h"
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

    // Those that exist, in no particular order and under their present ids.
    std::vector<Table_row> read(std::span<const std::int64_t> ids) const;

    // What the filter selects, with the attributes that it has.
    std::vector<Table_row> read(const Core_gdb::Query_filter& filter) const;

private:
    struct Column {
        std::string name;
        Core_gdb::Value_type type;
    };

    Data_source_ptr source_;
    std::vector<Column> columns_; // ordered as attributes are
};

} // namespace VorlRuntimeQt
