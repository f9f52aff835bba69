#pragma once

#include "core/geodatabase/sync/upload_delta.h"
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/tasks/query/query.h"

namespace VorlRuntimeQt {

// Row_questions ask the service for the rows that are changed here, and learn from the answers
// whether others have left them alone. A few rows come in a moment, and a delta may take hours.
class Row_questions {
public:
    // Nothing if they cannot tell, or if there are many rows.
    static std::optional<Row_questions> for_changed_rows(std::shared_ptr<Core_cache> cache);

    // For layers of the service, by their ids.
    const std::map<int, Query>& queries() const { return queries_; }

    // Whether the service has them as they were before, or as an upload without an answer has
    // brought them there, and no new ones. It has not been asked for what was changed here since.
    bool are_left_alone(const std::map<int, QByteArray>& answers) const;

private:
    Row_questions(std::shared_ptr<Core_cache> cache, Core_gdb::Known_values known);

    std::shared_ptr<Core_cache> cache_;
    Core_gdb::Known_values known_;
    std::map<int, Query> queries_;
};

} // namespace VorlRuntimeQt
