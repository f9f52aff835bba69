#include "runtime_qt/network/jobs/server_job.h"

namespace VorlRuntimeQt {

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
