#pragma once

#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// A Row_copier writes the row that a cursor is on into a table, through one prepared statement.
//
// It copies the fields that both have, by name. Nothing that guards a user's edit applies: it keeps
// no editor tracking, and knows no read-only fields or owners. An update leaves the other fields.
class Row_copier {
public:
    // `update_version` writes one version of a row, whatever its dates, by its own id.
    enum class Mode { insert, update, update_version };

    // SQLite journals each page once for each statement, so one statement for many rows is much
    // faster. Its failure comes late, though, and does not tell which row was at fault.
    enum class Pace { row_by_row, in_batches };

    using Names = std::set<std::string, iless>;

    // The table and the cursor must outlive it. Without `names` it copies all fields.
    Row_copier(Table& target, const Cursor& source, Mode mode, Pace pace,
               const std::optional<Names>& names = {});

    // The row or version to update, or the object id that the inserted row gets.
    void copy_row(std::int64_t object_id);

    // Writes the last batch, and grows the table's extent by the geometries that were copied.
    void finish();

private:
    struct Column {
        Bound_row_value value;
        Value_type type;
        bool may_be_null;
    };

    void write_batch_();
    void copy_field_value_(const Column& column, int index);

    Table& target_;
    std::vector<Column> columns_; // the object id's parameter follows theirs
    std::unique_ptr<Database_command> command_;
    int batch_size_ = 1;
    int waiting_rows_ = 0;
    Geometry::Envelope extent_;
};

} // namespace Vorl_runtimecore::Geodatabase
