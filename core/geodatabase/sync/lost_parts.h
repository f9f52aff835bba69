#pragma once

// A service deletes what is part of a feature along with it. If an upload then has the feature
// again, its parts are still gone there.

#include "core/geodatabase/sync/sync_records.h"
#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Whether the answer to the latest upload deletes parts of rows that this has changed, and not in
// vain. The service may have deleted the rows themselves, and have them again from the upload. That
// only shows in what is new there since the last download. To be called before the upload is
// acknowledged.
bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& local,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals);

// Such a row lacks its parts at the service. They are held for the next upload. Without
// `since_download`, which has what is new there since the last download, only a snapshot tells of
// such rows. To be called before the upload is acknowledged.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals,
                                 const std::shared_ptr<Database>& since_download = nullptr);

// The delta lists some of these features as new although they are here: they were deleted, and are
// back. Their parts are gone unless somebody brings those back, too, and whoever has brought one
// has also had those that came here no later. So what the service lacks of these was deleted by
// itself. Nor are those gone that somebody has entered anew, with the same values but another id.
std::set<Guid> parts_left_out(const std::shared_ptr<Database>& local, const std::string& table,
                              const std::set<Guid>& features, Database& delta);

// Others have brought back these features, which were kept here with their parts. Lets go what they
// have left out, unless somebody has edited it here. An upload without an answer may have brought
// the features back itself, and then all stays.
void drop_parts_left_out(const std::shared_ptr<Database>& local, const std::set<Guid>& returned,
                         Database& delta);

} // namespace Vorl_runtimecore::Geodatabase
