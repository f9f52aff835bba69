#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/network/jobs/service_request.h"

namespace VorlRuntimeQt {

// This is the base of the public tasks that talk to one service: its URL and its credentials.
class Service_task : public Object {
public:
    QString url() const { return url_; }

    // Never null. Credentials that were given stay the caller's; the task shares their state, and
    // goes on with that under an object of its own when they have been deleted.
    UserCredentials* credentials() const;
    // For the jobs started from now on. Null gives new, empty ones.
    void setCredentials(UserCredentials* credentials);

protected:
    Service_task(const QString& url, UserCredentials* credentials, QObject* parent);

    // For the jobs started from now on.
    void setUrl(const QString& url) { url_ = url; }

    // To `path` behind the URL, with the present credentials: the argument for a job.
    Service_request request(const QString& path = {}) const;

private:
    QString url_;
    std::shared_ptr<User_credentials_impl> credentials_;
};

} // namespace VorlRuntimeQt
