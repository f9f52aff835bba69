#include "runtime_qt/network/jobs/server_job.h"

#include "utility_qt/secret_utility.h"

namespace VorlRuntimeQt {

bool is_out_of_reach(const Job_failure& failure, const QString& job_url, const QString& service) {
    return is_sign_in_refused(failure) &&
           !SecretUtility::mayReceiveSecretOf(QUrl(job_url), QUrl(service));
}

Job<> download_result(Service_request service, QString url, QString path) {
    bool is_refused = false;
    try {
        co_await download_file(service.at(url), path);
    } catch (const Job_failure& failure) {
        if (!is_sign_in_refused(failure))
            throw;
        is_refused = true;
    }
    if (!is_refused)
        co_return;
    co_await request_json(service); // which gets another token
    co_await download_file(service.at(url), path);
}

} // namespace VorlRuntimeQt
