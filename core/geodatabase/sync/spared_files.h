#pragma once

#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/replaced_edits.h"

namespace Vorl_runtimecore::Geodatabase {

// Nobody's file goes because two people have replaced the same one, or one of them has deleted what
// the other has replaced. What was replaced here becomes a new attachment beside theirs, and theirs
// outlasts a deletion by somebody who has not seen it.
//
// To be called before the `sent` rows are taken over. `moment` is that of the last upload with an
// answer, and `pending` has the attachments that were edited since: it loses those that are as the
// service has them, and gets the new ones.
void spare_files(Table& attachments, Table& sent, double moment, Ids_by_guid& pending,
                 Held_edits& held, Replaced_edits& replaced);

} // namespace Vorl_runtimecore::Geodatabase
