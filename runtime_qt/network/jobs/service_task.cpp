#include "runtime_qt/network/jobs/service_task.h"

#include "runtime_qt/core/kartix_runtime.h"

namespace VorlRuntimeQt {
namespace {

// A request under way needs the public object to ask the application for an account. The one at
// hand may end with the task that this one takes the place of.
void keep_credentials_object(const Service_task& task) {
    QObject::connect(task.credentials(), &QObject::destroyed, &task,
                     [&task] { keep_credentials_object(task); });
}

} // namespace

Service_task::Service_task(const QString& url, UserCredentials* credentials, QObject* parent)
    : Object(parent), url_(url) {
    if (!url.isEmpty())
        KartixRuntime::initialize();
    setCredentials(credentials);
}

UserCredentials* Service_task::credentials() const {
    if (UserCredentials* const existing = credentials_->owner())
        return existing;
    return new UserCredentials(credentials_, const_cast<Service_task*>(this));
}

void Service_task::setCredentials(UserCredentials* credentials) {
    if (credentials_ && credentials_->owner()) // which `keep_credentials_object` has looked at
        disconnect(credentials_->owner(), &QObject::destroyed, this, nullptr);
    credentials_ = (credentials ? credentials : new UserCredentials(this))->getImpl();
    keep_credentials_object(*this);
}

Service_request Service_task::request(const QString& path) const {
    Service_request service(url_, credentials());
    service.ends_with_sign_in();
    return path.isEmpty() ? service : service.below(path);
}

} // namespace VorlRuntimeQt
