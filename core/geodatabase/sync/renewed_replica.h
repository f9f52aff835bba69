#pragma once

#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {

// Whether `copy` can take the place of a replica that has edits to upload: it comes from the same
// service, has the same layers, and at least the same area. It may have other fields, but none of
// the same name and another type.
bool can_renew_replica(Database& replica, Database& copy);

// Whether the service has been set back since the replica was synced: the copy is of an earlier
// state. At a new address it also counts if the replica has anything that the copy lacks.
bool is_set_back(Database& replica, Database& copy);

// Whether they have the same tables, relationships and domains, so that nothing but rows and the
// service's description is to be taken over.
bool has_same_schema(Database& replica, Database& copy);

// For the log: how the copy's tables differ from the replica's. Empty if they are the same.
std::string changes_of_schema(Database& replica, Database& copy);

// Whether a field that the copy lacks has values which were entered here, and which no new field of
// the copy has. The service may never have taken them.
bool leaves_values_behind(Database& replica, Database& copy);

// Makes a replica the one that `copy` is, which the service has made anew: with its rows, but for
// the edits that are still to be uploaded. All that is here keeps its object id. The caller may
// have a transaction open, in which this goes on.
//
// Edits are merged field by field. What only one side has changed since the service's last answer
// counts. A field that both have changed keeps what was entered here, and the row is held as
// disputed. So is one of which nobody can tell whether others have changed it: the service
// `may_have_upload`, that is the latest one, without having answered it. What that has gone over,
// as the deltas tell that the service had made `before_upload`, becomes an edit for the next
// upload. The replica keeps its own fields: edits of those that the copy lacks stay pending.
void renew_replica(const std::shared_ptr<Database>& replica, const std::shared_ptr<Database>& copy,
                   bool may_have_upload,
                   const std::vector<std::shared_ptr<Database>>& before_upload = {});

} // namespace Vorl_runtimecore::Geodatabase
