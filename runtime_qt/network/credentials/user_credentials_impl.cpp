#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include "service_addresses.h"

#include <QUrl>

namespace VorlRuntimeQt {
namespace {

bool is_usable_token(const QString& token, const QDateTime& expiry) {
    return !token.isEmpty() &&
           (expiry.isNull() || (expiry.isValid() && expiry >= QDateTime::currentDateTimeUtc()));
}

QString default_oauth_endpoint() {
    QString portal = ServiceAddresses::portal_url;
    if (portal.endsWith(u'/'))
        portal.chop(1);
    return portal.isEmpty() ? portal : portal + "/sharing/oauth2/token";
}

} // namespace

bool Credential_values::has_valid_token() const {
    return is_usable_token(token, token_expiry);
}

QString Credential_values::valid_portal_token() const {
    if (portal_token.isEmpty())
        return has_valid_token() ? token : QString();
    return is_usable_token(portal_token, portal_token_expiry) ? portal_token : QString();
}

bool Credential_values::is_equivalent(const Credential_values& other) const {
    return token == other.token && username == other.username && password == other.password &&
           token_service_url == other.token_service_url && referer == other.referer &&
           ssl_required == other.ssl_required && authentication_type == other.authentication_type &&
           oauth_client_info == other.oauth_client_info;
}

void Credential_values::forget_sign_in() {
    token = portal_token = borrowed_token = QString();
    token_expiry = portal_token_expiry = QDateTime();
    oauth_code = refresh_token = device_id = sharing_url = QString();
    if (is_oauth())
        username = QString();
}

User_credentials_impl::User_credentials_impl(Credential_values values)
    : values_(std::move(values)) {
    moveToThread(nullptr);
}

Credential_values User_credentials_impl::values() const {
    const std::lock_guard lock(mutex_);
    return values_;
}

void User_credentials_impl::set_token(const QString& token) {
    update([&](Values& values) {
        values.token = token;
        values.portal_token.clear();
    });
}

void User_credentials_impl::discard_token(const QString& refused) {
    update([&](Values& values) {
        if (values.token == refused) {
            values.token.clear();
            values.token_expiry = {};
        }
        if (values.portal_token == refused)
            values.portal_token.clear();
    });
}

void User_credentials_impl::set_username(const QString& username) {
    set_(&Values::username, username);
    emit credentials_changed();
}

void User_credentials_impl::set_user_account(const QString& username, const QString& password) {
    const bool stored = update([&](Values& values) {
        if (!values.token.isEmpty())
            return false;
        values.username = username;
        values.password = password;
        return true;
    });
    if (stored)
        emit credentials_changed();
}

void User_credentials_impl::set_user_token(const QString& token, const QString& referer,
                                           const QDateTime& expiry) {
    if (token.isEmpty() || referer.isEmpty())
        return;
    update([&](Values& values) {
        if (values.token != token)
            values.portal_token.clear();
        values.token = token;
        values.referer = referer;
        values.token_expiry = expiry.toUTC();
    });
}

void User_credentials_impl::set_oauth_client_info(const OAuthClientInfo& info) {
    if (info.isEmpty())
        return;
    update([&](Values& values) {
        values.oauth_client_info = info;
        values.oauth_code.clear();
        values.token_service_url = default_oauth_endpoint();
    });
}

QString User_credentials_impl::authenticating_host() const {
    const Values now = values();
    const QUrl url(now.owning_system_URL.isEmpty() ? now.token_service_url : now.owning_system_URL);
    return url.port() < 0 ? url.host() : url.host() + u':' + QString::number(url.port());
}

std::shared_ptr<User_credentials_impl> User_credentials_impl::clone() const {
    Values copy = values();
    copy.oauth_code = copy.oauth_code_in_use = copy.refresh_token = QString();
    copy.device_id = copy.sharing_url = QString();
    return std::make_shared<User_credentials_impl>(std::move(copy));
}

bool User_credentials_impl::operator==(const UserCredentials& other) const {
    return values().is_equivalent(other.getImpl()->values());
}

} // namespace VorlRuntimeQt
