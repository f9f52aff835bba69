#pragma once

#include "runtime_qt/core/job.h"

namespace VorlRuntimeQt {

// This object keeps the uploads of a service table and the imports into its cache apart.
//
// From the start of an upload to its answer, the rows on their way do not count as edited, and the
// service may know them under ids that the cache does not. An import would overwrite or double
// them, and so would a reply that was asked for before that answer came.
class Cache_turns : public QObject {
    Q_OBJECT

public:
    // A turn ends when the last copy goes, which must be on the thread of this object.
    using Turn = std::shared_ptr<void>;

    Job<Turn> take();
    Job<Turn> take_for_upload();

    // A reply that was asked for at one count is good only as long as that stays.
    int upload_count() const { return upload_count_; }

signals:
    void ended();

private:
    bool is_taken_ = false;
    int upload_count_ = 0;
};

} // namespace VorlRuntimeQt
