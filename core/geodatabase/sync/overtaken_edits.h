#pragma once

// An upload whose answer was lost is named again, as it takes effect once. If it had not arrived,
// that is only then, and its rows are whole: they go over what others have changed since it was
// made. Nothing but an answer tells that it cannot take effect later, so no other upload can take
// its place before. Afterwards the others get back what is theirs. The same goes for a sync that
// takes nothing over from others before it uploads.

#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

// The service has made the `earlier` deltas before the latest upload was named, the oldest first,
// and `answer` after that, or none if there was nothing to tell. What others had there and the
// upload has gone over becomes an edit here, for the next upload: fields that nobody has changed
// here, or whose former values somebody has put back since, and files, beside which those from here
// stay. Nobody has entered it here, so whatever others do there until the next upload goes over it
// again. Returns whether there is any.
//
// To be called before the upload is acknowledged. After that, or a second time, it changes nothing.
bool restore_overtaken_edits(const std::shared_ptr<Database>& local,
                             const std::vector<std::shared_ptr<Database>>& earlier,
                             const std::shared_ptr<Database>& answer);

} // namespace Vorl_runtimecore::Geodatabase
