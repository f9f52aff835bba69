/*
 * Holds the account, tokens and OAuth state of one set of credentials behind a mutex, with a
 * separate record for each server they have signed in at. Credential_values is plain data that
 * takes no lock; User_credentials_impl guards one, hands out copies, and announces a change after
 * unlocking. The inherited Server_sign_in part is the present sign-in, and `elsewhere` keeps those
 * left behind by move_to(). A reader therefore asks at() for the view of one server.
 */
#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include "runtime_qt/network/transport/urls.h"
#include "service_addresses.h"

namespace VorlRuntimeQt {
namespace {

// A null expiry means that none is known, and the token counts as usable. One that is set but
// invalid makes it unusable.
bool is_usable_token(const QString& token, const QDateTime& expiry) {
    return !token.isEmpty() &&
           (expiry.isNull() || (expiry.isValid() && expiry >= QDateTime::currentDateTimeUtc()));
}

QString default_oauth_endpoint() {
    QString portal = ServiceAddresses::portal_url;
    // "host/portal/" and "host/portal" both yield "host/portal/sharing/oauth2/token". An empty
    // portal stays empty instead of becoming a bare path.
    if (portal.endsWith(u'/'))
        portal.chop(1);
    return portal.isEmpty() ? portal : portal + "/sharing/oauth2/token";
}

} // namespace

bool Credential_values::has_valid_token() const {
    return is_usable_token(token, token_expiry);
}

bool Credential_values::is_signed_in_as_another(const QString& user,
                                                const QString& its_password) const {
    // With a token got at a site for "ann", asking for "bob" gives true, and "ann" with an empty
    // password gives false.
    return !token.isEmpty() && !site.isEmpty() && !is_oauth() &&
           (user != username || (!its_password.isEmpty() && its_password != password));
}

QString Credential_values::valid_portal_token() const {
    if (portal_token.isEmpty())
        return has_valid_token() ? token : QString();
    // An expired portal token does not fall back to `token`, which is then the one exchanged for
    // it and not the portal's own.
    return is_usable_token(portal_token, portal_token_expiry) ? portal_token : QString();
}

QString Credential_values::authenticating_host() const {
    const QUrl url(owning_system_URL.isEmpty() ? token_service_url : owning_system_URL);
    // QUrl reports -1 when the address names no port, so "host" stays "host", while an explicit
    // 6443 gives "host:6443".
    return url.port() < 0 ? url.host() : url.host() + u':' + QString::number(url.port());
}

Credential_values Credential_values::at(const QUrl& url) const {
    Credential_values there = *this;
    // Only the copy loses the account, so a server that did not ask for it never sees it through
    // this view.
    if (!asked_sites.isEmpty() && !asked_sites.contains(site_of(url)))
        there.username = there.password = QString();
    // sign_in_at() returns the object itself when its present sign-in serves `url`. Otherwise it
    // returns null or a record inside `elsewhere`.
    if (there.sign_in_at(url) == &there)
        return there;
    Server_sign_in none;
    none.token_service_url = given_token_service;
    const auto known = elsewhere.find(site_of(url));
    // The shared flag turns true when that sign-in is over. Its record is then ignored, and the
    // view starts blank with the token service the application gave.
    const bool is_known = known != elsewhere.end() && !*known->second.second;
    // Assigning through the base replaces the per-server fields only; account and OAuth state
    // remain.
    static_cast<Server_sign_in&>(there) = is_known ? known->second.first : none;
    there.site = site_of(url);
    return there;
}

Server_sign_in* Credential_values::sign_in_at(const QUrl& url) {
    const QString there = site_of(url);
    if (site.isEmpty() || site == there || is_oauth())
        return this;
    const auto known = elsewhere.find(there);
    return known == elsewhere.end() ? nullptr : &known->second.first;
}

void Credential_values::move_to(const QUrl& url, const std::shared_ptr<std::atomic<bool>>& origin) {
    // A token without a site came from the application and serves every server, so it is not set
    // aside.
    const bool is_given = site.isEmpty() && !token.isEmpty();
    if (is_oauth() || is_given || site == site_of(url))
        return;
    if (!site.isEmpty()) {
        // Has to be read before the present record is blanked and the one for `url` erased. Only
        // the two addresses are taken from it, since the new sign-in must get its own token.
        const Credential_values there = at(url);
        elsewhere[site] = {*this, origin};
        static_cast<Server_sign_in&>(*this) = {};
        token_service_url = there.token_service_url;
        owning_system_URL = there.owning_system_URL;
    }
    site = site_of(url);
    // The server is now described by the present record, so an older one must not linger beside
    // it.
    elsewhere.erase(site);
}

bool Credential_values::is_equivalent(const Credential_values& other) const {
    return token == other.token && username == other.username && password == other.password &&
           token_service_url == other.token_service_url && referer == other.referer &&
           ssl_required == other.ssl_required && authentication_type == other.authentication_type &&
           oauth_client_info == other.oauth_client_info;
}

void Credential_values::forget_sign_in() {
    token = portal_token = borrowed_token = given_token = QString();
    token_expiry = portal_token_expiry = QDateTime();
    oauth_code = refresh_token = device_id = sharing_url = QString();
    elsewhere.clear();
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
    // The mutex is not recursive: a change passed to update() must work on `values` and never call
    // a getter of this object.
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
        // Only the token goes. The record stays, so sign_in_at() still finds the server's
        // addresses.
        for (auto& [site, known] : values.elsewhere) {
            if (known.first.token == refused)
                known.first.token.clear();
        }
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
        // An answer to a question keeps `asked_sites` and so stays with the servers that asked. An
        // account given unasked clears it and may go to any.
        if (!values.is_being_asked) {
            values.asked_sites.clear();
            // Sign-ins at other servers belong to the former account, so they go when either part
            // of it differs.
            if (values.username != username || values.password != password)
                values.elsewhere.clear();
        }
        values.username = username;
        values.password = password;
        values.given_token.clear();
        return true;
    });
    // Runs after update() has unlocked, because username() and password() lock again. Setting the
    // same account while a token is held passes without a warning.
    if (stored)
        emit credentials_changed();
    else if (username != this->username() || password != this->password())
        qWarning("The credentials hold a token, and so keep their account. Empty the token first.");
}

void User_credentials_impl::set_token_service_url(const QString& url) {
    update([&](Values& values) {
        // The second copy survives when `token_service_url` is later replaced, and lets at() and
        // set_user_token() return to it.
        values.token_service_url = values.given_token_service = url;
        for (auto& [site, known] : values.elsewhere)
            known.first.token_service_url = url;
    });
}

void User_credentials_impl::set_user_token(const QString& token, const QString& referer,
                                           const QDateTime& expiry, const QUrl& server) {
    if (token.isEmpty() || referer.isEmpty())
        return;
    update([&](Values& values) {
        // The same token again only renews referer and expiry; its site and portal token stay.
        if (values.token != token) {
            values.portal_token.clear();
            if (server.isEmpty() && !values.is_oauth()) { // what was found out is for one server
                values.token_service_url = values.given_token_service;
                values.owning_system_URL.clear();
                values.elsewhere.clear();
            }
            values.site = site_of(server);
            if (server.isEmpty())
                values.given_token = token;
        }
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
        // A code issued to the former client is of no use to the new one.
        values.oauth_code.clear();
        values.token_service_url = default_oauth_endpoint();
    });
}

std::shared_ptr<User_credentials_impl> User_credentials_impl::clone() const {
    Values copy = values();
    // The clone keeps account and token but not the codes and refresh token, so two objects never
    // spend the same one.
    copy.oauth_code = copy.oauth_code_in_use = copy.refresh_token = QString();
    copy.device_id = copy.sharing_url = QString();
    copy.elsewhere.clear();
    return std::make_shared<User_credentials_impl>(std::move(copy));
}

bool User_credentials_impl::operator==(const UserCredentials& other) const {
    // Each side is copied under its own lock in turn. The two are never held together, so
    // comparing in both directions at once cannot deadlock.
    return values().is_equivalent(other.getImpl()->values());
}

} // namespace VorlRuntimeQt
