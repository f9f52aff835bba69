#pragma once

#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Deltas carry whole rows, so the one who syncs last also replaces what others have changed in
// other fields. Replaced_edits tells the log which values a download replaces in rows that were
// last edited here, and which ones the next upload will replace at the service. Neither is an
// error.
class Replaced_edits {
public:
    explicit Replaced_edits(Table& table);

    // Whether the row was last edited here.
    bool may_concern(std::int64_t object_id) const { return edited_here_.contains(object_id); }

    // A row of the delta replaces this one.
    void note(const Cursor& incoming, std::int64_t object_id);

    // It is passed over for edits that began from this version, which it has yet to replace.
    void note_pending(const Cursor& incoming, std::int64_t object_id, std::int64_t version);

    void report() const;

private:
    using Fields_by_row = std::map<std::int64_t, std::string>;

    void note_(const Cursor& incoming, std::int64_t object_id, Fields_by_row& fields,
               const Cursor* former);

    Table& table_;
    std::set<std::int64_t> edited_here_;
    Fields_by_row replaced_, to_be_replaced_;
};

// Remembers the times of the tables' last acknowledged uploads. Downloads are dated at one of them,
// and by that are known from edits.
void note_upload_times(Database& database, const std::vector<std::string>& tables);

} // namespace Vorl_runtimecore::Geodatabase
