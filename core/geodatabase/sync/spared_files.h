#pragma once

#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/replaced_edits.h"

namespace Vorl_runtimecore::Geodatabase {

// Nobody's photo or other file goes because two people have replaced the same one, or one of them
// has deleted what the other has replaced. What was replaced here becomes a new attachment beside
// theirs, and theirs outlasts a deletion by somebody who has not seen it.
//
// To be called before the `sent` rows are taken over. `moment` is that of the last upload with an
// answer, and `pending` has the attachments that were edited since: it loses those that are as the
// service has them, and gets the new ones. The `newer` ones stay as they are.
void spare_files(Table& attachments, Table& sent, double moment, Ids_by_guid& pending,
                 const std::set<Guid>& newer, Held_edits& held, Replaced_edits& replaced);

// Remembers the files that were replaced here by others which the service has yet to accept. To be
// called before that is acknowledged.
void note_replaced_files(Database& database);

// The service has these attachments anew, along with a feature that had been deleted. If somebody
// brings one back as it was before it was replaced here, the file from here is an edit again.
// Returns those, which are `pending` from now on.
std::set<Guid> keep_newer_files(Table& attachments, Table& sent, double moment,
                                Ids_by_guid& pending);

} // namespace Vorl_runtimecore::Geodatabase
