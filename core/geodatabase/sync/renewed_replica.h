#pragma once

#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {

// Whether `copy` can take the place of a replica that has edits to upload: it comes from the same
// service, has the same layers, and at least the same area.
bool can_renew_replica(Database& replica, Database& copy);

// Makes a replica the one that `copy` is, which the service has made anew: with its rows, but for
// the edits that are still to be uploaded. The service may know nothing of the former replica any
// more, and may have had an upload of it without an answer.
//
// Of a row that was edited on both sides, each keeps the fields that the other has not changed. If
// both have changed the same one, the edit is held as disputed.
void renew_replica(const std::shared_ptr<Database>& replica, const std::shared_ptr<Database>& copy);

} // namespace Vorl_runtimecore::Geodatabase
