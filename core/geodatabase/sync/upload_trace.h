#pragma once

// Finds out whether the service has an upload for which it gives no answer.

#include "core/geodatabase/sync/held_edits.h"

namespace Vorl_runtimecore::Geodatabase {

// An Upload_trace is what a delta that the service has made since tells of the latest upload.
struct Upload_trace {
    // The delta has new rows of the upload, or values of the kind that nobody else enters by
    // chance.
    bool has_arrived = false;

    // The rows that the service lacks, if it has the upload.
    Rows_by_table missing{};

    // The rows that it still has, though they were deleted here.
    Rows_by_table undeleted{};

    // Updated rows with none of the values that were sent, nor of those before. If the service has
    // the upload, somebody has corrected them.
    Rows_by_table disputed{};
};

// Whether two people hardly enter the same value by chance. They may well choose the same status,
// or count the same trees.
bool is_distinctive(const Field_definition& field);

Upload_trace trace_upload(const std::shared_ptr<Database>& database,
                          const std::shared_ptr<Database>& delta);

} // namespace Vorl_runtimecore::Geodatabase
