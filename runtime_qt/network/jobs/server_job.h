#pragma once

#include "runtime_qt/core/job_run.h"
#include "runtime_qt/network/jobs/service_request.h"

#include <QNetworkReply>

// What the tasks have in common that submit a job to a server, and then ask for its status.
namespace VorlRuntimeQt {

// How often the request for a job's status is repeated while no answer comes, a polling interval
// apart. A job may run for hours, and must outlast a gap in the network.
inline constexpr int job_status_retries = 60;

inline bool is_sign_in_refused(const Job_failure& failure) {
    const int code = failure.error().code();
    return failure.cause() == Job_failure::Cause::other &&
           (code == 401 || code == 498 || code == 499 ||
            code == QNetworkReply::AuthenticationRequiredError);
}

// Whether the job is still of use once the network is back, or the user has signed in again.
inline bool may_pass(const Job_failure& failure) {
    return failure.cause() == Job_failure::Cause::no_answer ||
           failure.cause() == Job_failure::Cause::outcome_unknown || is_sign_in_refused(failure);
}

// Whether the job lies on another server than its service, and wants a sign-in. The user's stays
// with the service, so it will never be of use.
bool is_out_of_reach(const Job_failure& failure, const QString& job_url, const QString& service);

// Whether something that changes the server's state was sent, and then nothing came.
inline bool has_met_silence(const Job_failure& failure) {
    const int code = failure.error().code();
    return failure.cause() == Job_failure::Cause::outcome_unknown &&
           (code == QNetworkReply::OperationCanceledError || code == QNetworkReply::TimeoutError);
}

// The answer to a request that starts a job which changes nothing on the server. While no answer
// comes, the job is started anew: nobody uses what the first one makes.
inline Job<QVariantMap> start_job(Service_request submission) {
    return request_json(submission.asks_only());
}

// `download_file` from an address that the job's service has named. The token may have ended while
// the job ran, and is renewed then.
Job<> download_result(Service_request service, QString url, QString path);

} // namespace VorlRuntimeQt
