#pragma once

#include "runtime_qt/core/job.h"

namespace VorlRuntimeQt {

// This object keeps apart what takes several steps in the cache of a service table: the import of
// a reply, and all that follows from the answer to an upload. Nobody who has a turn waits for the
// network, but for an upload whose new rows could not be told from the service's.
class Cache_turns : public QObject {
    Q_OBJECT

public:
    // A turn ends when the last copy goes, which must be on the thread of this object.
    using Turn = std::shared_ptr<void>;

    Job<Turn> take();

signals:
    void ended();

private:
    bool is_taken_ = false;
};

} // namespace VorlRuntimeQt
