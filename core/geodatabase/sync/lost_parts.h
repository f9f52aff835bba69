#pragma once

// A service deletes what is part of a feature along with it. If an upload then has the feature
// again, its parts are still gone there.

#include "core/geodatabase/sync/sync_records.h"
#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

// Whether the delta deletes parts of rows that the latest upload has changed, and not in vain. The
// service may have deleted the rows themselves, and have them again from that upload. Only its next
// delta tells: that lists them as new. To be called before the upload is acknowledged.
bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& local,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals);

// A deleted feature that the latest upload has changed is at the service again, but without what
// was part of it. Of a snapshot that shows it so, those parts are held for the next upload. To be
// called before the upload is acknowledged.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals);

} // namespace Vorl_runtimecore::Geodatabase
