#pragma once

#include "runtime_qt/core/recovery_folder.h"
#include "runtime_qt/network/jobs/service_request.h"

// A job has made what its user may see. So a recovery folder says whose job it records, and only he
// takes that up.
namespace VorlRuntimeQt {

// To be written before the rest of the record, and after the request that has started the job and
// may have signed in for it. It holds neither the name nor a token.
bool record_job_owner(const Recovery_folder& recovery, const Service_request& service,
                      const Shared_credentials& credentials);

// A record that names nobody is that of a job without an account. While nobody is signed in, the
// service is asked for its description, so that it can demand that first.
Job<bool> is_owner_of_recorded_job(Recovery_folder recovery, Service_request service,
                                   Shared_credentials credentials);

} // namespace VorlRuntimeQt
