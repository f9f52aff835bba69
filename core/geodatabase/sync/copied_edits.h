#pragma once

// A file may be copied while it has edits to upload: onto another device, or back from a backup.
// Then each copy has them pending, and one that sends them late would put old values over newer
// ones.

#include "core/geodatabase/tables/table.h"

#include <functional>

namespace Vorl_runtimecore::Geodatabase {

// The present rows that were added here after the latest upload, in the order of their object ids.
// If the service has one, another copy of this file has sent it, with all that was pending when the
// copy was made. Attachments are left out, and so is what the service has had before or has
// refused.
std::vector<Guid> rows_without_upload(Database& database, const Table_definition& table);

// Whether the delta shows that another copy has sent pending edits of this one.
bool shows_edits_of_copy(Database& database, Database& delta);

// Applies a delta that does, by `apply`, as if an upload without an answer had carried all that is
// pending: nobody can tell when the copy was made. So new rows are as the service has them, but for
// what has been changed here, and no value goes over somebody else's unless people say so.
void apply_after_copy(Database& database, const std::function<void()>& apply);

} // namespace Vorl_runtimecore::Geodatabase
