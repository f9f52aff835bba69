#pragma once

#include "runtime_qt/network/jobs/service_request.h"

namespace VorlRuntimeQt {

// A tile cache download fetches what one export job has left on the server. That gathers in a
// folder named after the job, where a later attempt goes on, and replaces what is at the target
// only once it is whole.
class Tile_cache_download {
public:
    // `target` is the file of a package, or the folder that a cache's own folder is put into.
    Tile_cache_download(const QString& target, const QString& service_url, const QString& job_id);

    // Gives the absolute path of the package or the cache. This object outlives the job.
    Job<QString> fetch(Service_request service, QString listing_url);

    // Removes what has gathered.
    void discard() const;

private:
    Job<QString> fetch_package_(Service_request service, QString url);

    QString target_;
    // Beside the file and inside the folder: a rename must not leave the file system.
    QString package_staging_;
    QString cache_staging_;
};

} // namespace VorlRuntimeQt
