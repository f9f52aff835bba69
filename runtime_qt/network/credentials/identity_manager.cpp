#include "runtime_qt/network/credentials/identity_manager.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"

#include <QMetaMethod>

namespace VorlRuntimeQt {

IdentityManager* IdentityManager::instance() {
    return Identity_manager_impl::instance();
}

bool IdentityManager::isUserCredentialsRequiredConnected() {
    return instance()->isSignalConnected(
        QMetaMethod::fromSignal(&IdentityManager::userCredentialsRequired));
}

bool IdentityManager::isOAuthCodeRequiredConnected() {
    return instance()->isSignalConnected(
        QMetaMethod::fromSignal(&IdentityManager::oAuthCodeRequired));
}

bool IdentityManager::autoCacheCredentials() {
    return Identity_manager_impl::instance_impl()->auto_cache_credentials();
}

void IdentityManager::setAutoCacheCredentials(bool cache) {
    Identity_manager_impl::instance_impl()->set_auto_cache_credentials(cache);
}

bool IdentityManager::setCredential(UserCredentials* credentials, const QString& url) {
    return Identity_manager_impl::instance_impl()->set_credential(credentials, url);
}

UserCredentials* IdentityManager::credential(const QString& url) {
    return Identity_manager_impl::instance_impl()->credential(url);
}

bool IdentityManager::removeCredential(const QString& url) {
    return Identity_manager_impl::instance_impl()->remove_credential(url);
}

bool IdentityManager::removeCredential(UserCredentials* credentials) {
    return Identity_manager_impl::instance_impl()->remove_credential(credentials);
}

void IdentityManager::removeAllCredentials() {
    Identity_manager_impl::instance_impl()->remove_all_credentials();
}

void IdentityManager::setOAuthCodeForUrl(const QString& authorizationUrl,
                                         const QString& authorizationCode) {
    Identity_manager_impl::instance_impl()->set_oauth_code_for_url(authorizationUrl,
                                                                   authorizationCode);
}

int IdentityManager::challengeTimeoutSeconds() {
    return Identity_manager_impl::instance_impl()->challenge_timeout_seconds();
}

void IdentityManager::setChallengeTimeoutSeconds(int seconds) {
    Identity_manager_impl::instance_impl()->set_challenge_timeout_seconds(seconds);
}

} // namespace VorlRuntimeQt
