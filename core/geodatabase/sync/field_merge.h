#pragma once

#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/row_copier.h"

namespace Vorl_runtimecore::Geodatabase {

// A Field_merge settles conflicts: what becomes of a row that was edited here while others have
// changed it at the service.
//
// What only others have changed in it is as they have it, so that the next upload does not put it
// back. What both have changed stays as it was entered here, and the upload sends it. An upload
// without an answer may have brought values there, and whoever has put the former ones back since
// means those. What it has sent is not sent again over somebody else's values, unless people say
// so.
class Field_merge {
public:
    // `moment` is that of the last upload with an answer, as the versions of rows are dated.
    Field_merge(Table& table, Common::Date_time moment, bool has_unanswered_upload,
                Held_edits& held, Replaced_edits& replaced)
        : local_(*table.get_database()), table_(table), definition_(table.describe()),
          moment_(moment), is_unanswered_(has_unanswered_upload), held_(held), replaced_(replaced) {
    }

    // `theirs` is the row in the delta, and `former` the version from which the edits here started.
    void take_other_fields(const Cursor& theirs, std::int64_t row, std::int64_t former);

    // The row was added here, and the service has it from an upload without an answer. That had all
    // that was entered in `first`, so a field that has never had another value since is no edit.
    // The other fields are disputed if somebody else has changed them, too.
    void take_fields_of_new_row(const Cursor& theirs, std::int64_t row, std::int64_t first);

private:
    void copy_(const Cursor& theirs, std::int64_t version, const Row_copier::Names& fields);
    std::vector<std::int64_t> versions_without_answer_(std::int64_t row) const;
    Row_copier::Names fields_of_(const std::vector<std::int64_t>& versions, const Cursor& row,
                                 bool is_same) const;

    Database& local_;
    Table& table_;
    const Table_definition& definition_;
    const Common::Date_time moment_;
    const bool is_unanswered_;
    Held_edits& held_;
    Replaced_edits& replaced_;
};

} // namespace Vorl_runtimecore::Geodatabase
