#pragma once

#include "runtime_qt/core/service_error.h"

// How exceptions become what an application gets to read.
namespace VorlRuntimeQt {

class Job_failure;

// For a handler: the exception being handled, as an error that is never empty.
ServiceError error_of_current_exception();
// The same with its cause, if it has one; see job_run.h.
Job_failure failure_of_current_exception();
// The exception's message alone: what was wrong, where `what` only names the kind of fault.
QString message_of_current_exception();

} // namespace VorlRuntimeQt
