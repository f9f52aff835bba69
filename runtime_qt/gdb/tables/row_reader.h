#pragma once

#include "core/geodatabase/base/query_filter.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/map_renderer/feature_cache/source_cursor.h"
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

// Unlike a string they can grow without being filled.
class Row_bytes {
public:
    std::size_t size() const { return size_; }
    std::string_view text() const { return {bytes_.get(), size_}; }

    void reserve(std::size_t capacity);

    // So many more, for the caller to write.
    char* grow(std::size_t count) {
        if (count > capacity_ - size_)
            reserve(std::max(2 * capacity_, size_ + count));
        return bytes_.get() + std::exchange(size_, size_ + count);
    }

private:
    std::unique_ptr<char[]> bytes_;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

// What the rows of one query have in common.
struct Row_layout {
    std::vector<std::string> names; // ordered as attributes are
    std::vector<QString> shown_names;
    Core_gdb::Shape_reader shapes;
    std::weak_ptr<const Core_cache::Data_source> source; // a row keeps no file open
};

// An Unread_row is a copy of what a row has stored, in one piece. Its values, and its shape, are
// made when they are asked for, which most rows of a long walk never are.
class Unread_row {
public:
    Unread_row() = default; // of no row
    // `bytes` are the values, then the shape, which starts at `shape_start`.
    Unread_row(std::shared_ptr<const Row_layout> layout, qint64 id, std::string_view bytes,
               std::size_t shape_start)
        : layout_(std::move(layout)), id_(id), bytes_(bytes), shape_start_(shape_start) {}

    explicit operator bool() const { return layout_ != nullptr; }
    qint64 id() const { return id_; }

    // The first value whose name is that one in any letter case, if there is any.
    std::optional<QVariant> find_value(const QString& name) const;

    // In a core graphic without a geometry.
    Feature::Core attributes() const;

    // Null if there is none, or if it is damaged.
    std::shared_ptr<Core_geometry::Geometry> shape() const;

    // The same, and the row no longer has it.
    std::shared_ptr<Core_geometry::Geometry> take_shape();

    Table_row read() const;

private:
    std::shared_ptr<const Row_layout> layout_;
    qint64 id_ = -1;
    std::string bytes_;
    std::size_t shape_start_ = 0;
};

// Read_rows are rows as they were found, one behind the other. Each becomes an Unread_row only when
// it is taken, so that the features of a walk, which are dropped one by one, use the same memory
// again.
class Read_rows {
public:
    // By their places here.
    const std::vector<std::int64_t>& ids() const { return ids_; }

    Unread_row take(std::size_t place) const;

private:
    friend class Row_reader;

    std::shared_ptr<const Row_layout> layout_;
    std::vector<std::int64_t> ids_;
    std::vector<std::pair<std::size_t, std::size_t>> ends_; // of each row's values, and its shape
    Row_bytes bytes_;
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
    Read_rows scan(Core_renderer::Source_cursor cursor, std::size_t expected_rows = 0) const;

    struct Column {
        std::string name;
        QString shown_name;
        Core_gdb::Value_type type;
    };

    Data_source_ptr source_;
    std::vector<Column> columns_; // ordered as attributes are
};

} // namespace VorlRuntimeQt
