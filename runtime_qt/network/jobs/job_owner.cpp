#include "runtime_qt/network/jobs/job_owner.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/jobs/server_job.h"

#include <QCryptographicHash>
#include <QUuid>

namespace VorlRuntimeQt {
namespace {

constexpr char job_owner_filename[] = "JobOwner";

// The credentials whose token a request to the service takes.
Credential_values effective_values(const Service_request& service,
                                   const Shared_credentials& credentials) {
    const QString url = service.url().toString();
    const Identity_manager_impl& identities = *Identity_manager_impl::instance_impl();
    Identity_manager_impl::Entry entry = identities.entry(url);
    if (!entry.credentials)
        entry = identities.renewable_entry(url);
    const Credential_values own = credentials.values_at(service.url());
    const Credential_values cached = entry.values();
    const bool isOwn = !entry.credentials ||
                       Identity_manager_impl::names_another_user(own, cached) ||
                       (own.has_account() && !cached.has_valid_token());
    return isOwn ? own : cached;
}

// Empty while nobody is signed in. Without a name, only the same token is known to be the same
// user's.
QString job_owner(const Service_request& service, const Shared_credentials& credentials) {
    const Credential_values values = effective_values(service, credentials);
    if (!values.username.isEmpty())
        return "user " + values.username;
    if (values.is_oauth() && values.oauth_client_info.oAuthMode() == OAuthMode::App)
        return "app " + values.oauth_client_info.clientId();
    const QString token = values.portal_token.isEmpty() ? values.token : values.portal_token;
    return token.isEmpty() ? QString() : "token " + token;
}

QString sealed_job_owner(const QString& owner, const Service_request& service,
                         const QString& salt) {
    const QString text = salt + '\n' + service.url().toString() + '\n' + owner;
    return salt + ' ' + QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex();
}

} // namespace

bool record_job_owner(const Recovery_folder& recovery, const Service_request& service,
                      const Shared_credentials& credentials) {
    const QString owner = job_owner(service, credentials);
    const QString salt = QUuid::createUuid().toString(QUuid::Id128);
    return recovery.write(job_owner_filename,
                          owner.isEmpty() ? QString() : sealed_job_owner(owner, service, salt));
}

Job<bool> is_owner_of_recorded_job(Recovery_folder recovery, Service_request service,
                                   Shared_credentials credentials) {
    if (job_owner(service, credentials).isEmpty()) {
        try {
            co_await request_json(service);
        } catch (const Job_failure& failure) {
            if (may_pass(failure))
                throw;
            // A service that does not describe itself has demanded no sign-in either.
        }
    }
    const QString owner = job_owner(service, credentials);
    const QString recorded = recovery.read(job_owner_filename);
    co_return recorded.isEmpty() || owner.isEmpty()
        ? recorded.isEmpty() && owner.isEmpty()
        : recorded == sealed_job_owner(owner, service, recorded.section(' ', 0, 0));
}

} // namespace VorlRuntimeQt
