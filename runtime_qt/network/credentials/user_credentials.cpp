#include "runtime_qt/network/credentials/user_credentials.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"
#include "runtime_qt/network/credentials/written_accounts.h"

namespace VorlRuntimeQt {

UserCredentials::UserCredentials(QObject* parent)
    : UserCredentials(std::make_shared<User_credentials_impl>(), parent) {}

UserCredentials::UserCredentials(std::shared_ptr<User_credentials_impl> impl, QObject* parent)
    : Object(parent), impl_(std::move(impl)) {
    qRegisterMetaType<UserCredentials*>();
    impl_->owner_ = this;
}

UserCredentials::~UserCredentials() {
    // In this order: the cache refuses credentials without an owner, so no request puts them back.
    impl_->owner_ = nullptr;
    Identity_manager_impl::instance_impl()->release(*this);
}

bool UserCredentials::operator==(const UserCredentials& other) const {
    return *impl_ == other;
}

UserCredentials* UserCredentials::clone(QObject* parent) const {
    return new UserCredentials(impl_->clone(), parent);
}

QString UserCredentials::userName() const {
    return impl_->username();
}

QString UserCredentials::password() const {
    return impl_->password();
}

void UserCredentials::setUserAccount(const QString& userName, const QString& password) {
    Identity_manager_impl::instance_impl()->set_user_account(this, userName, password);
}

AuthenticationType UserCredentials::authenticationType() const {
    return impl_->authentication_type();
}

QString UserCredentials::token() const {
    return impl_->token();
}

QString UserCredentials::referer() const {
    return impl_->referer();
}

QDateTime UserCredentials::tokenExpiry() const {
    return impl_->token_expiry();
}

void UserCredentials::setUserToken(const QString& token, const QString& referer,
                                   const QDateTime& expiry) {
    impl_->set_user_token(token, referer, expiry);
    Written_accounts::instance().note_written(this);
}

bool UserCredentials::sslRequired() const {
    return impl_->ssl_required();
}

QString UserCredentials::tokenServiceUrl() const {
    return impl_->token_service_url();
}

void UserCredentials::setTokenServiceUrl(const QString& url) {
    impl_->set_token_service_url(url);
}

OAuthClientInfo UserCredentials::oAuthClientInfo() const {
    return impl_->oauth_client_info();
}

void UserCredentials::setOAuthClientInfo(const OAuthClientInfo& info) {
    impl_->set_oauth_client_info(info);
}

QString UserCredentials::authenticatingHost() const {
    return impl_->authenticating_host();
}

} // namespace VorlRuntimeQt
