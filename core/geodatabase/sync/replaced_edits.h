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

    // A row of the delta replaces this one, or else is passed over for its pending edits.
    void note(const Cursor& incoming, std::int64_t object_id, bool is_pending);

    void report() const;

private:
    using Fields_by_row = std::map<std::int64_t, std::string>;

    Table& table_;
    std::set<std::int64_t> edited_here_;
    Fields_by_row replaced_, to_be_replaced_;
};

// Remembers the times of the tables' last acknowledged uploads. Downloads are dated at one of them,
// and by that are known from edits.
void note_upload_times(Database& database, const std::vector<std::string>& tables);

} // namespace Vorl_runtimecore::Geodatabase
