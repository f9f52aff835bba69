/*
 * Sends the requests that check a portal, obtain tokens for it and renew them. For a token, the
 * exchange comes first and a separate update_credential_properties then writes the result into the
 * shared credentials, so a result that is no longer wanted can be dropped. Renewal starts in
 * renew, which lets one request per portal run at a time, and goes through renew_ to either an
 * OAuth grant or a user name and password. A portal whose own credentials cannot get a token
 * relies on its lender instead.
 */
#include "runtime_qt/portal/requests/sign_in_requests.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/sign_in_refusals.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/portal/requests/portal.h"
#include "runtime_qt/portal/values/rest_paths.h"

namespace VorlRuntimeQt {
namespace {

using namespace PortalConstants;

const QString oauth_token_path = QString(PATH_SHARING) + PATH_OAUTH2 + PATH_TOKEN;

// Goes by the wording of the message, in any letter case; renew uses it to drop a refresh token
// rather than send it again.
bool says_refresh_token_expired(const ServiceError& error) {
    return error.message().contains("refresh_token expired", Qt::CaseInsensitive);
}

// Whether the portal's token has come by https, and so goes out by nothing else. Only a portal on
// this machine gives one by http.
bool is_https_only(const Portal& portal) {
    QUrl plain = portal.url();
    plain.setScheme("http");
    return !portal.isSecure(plain);
}

void cache_if_wanted(const Shared_credentials& credentials, const Portal& portal) {
    if (IdentityManager::autoCacheCredentials())
        Identity_manager_impl::instance_impl()->set_credential(
            credentials, credentials.values_at(portal.url()).owning_system_URL);
}

// Whoever can get a new token shows no old one, which might be refused and end the sign-in.
bool can_get_token(const Portal& portal) {
    const Credential_values values = portal.sharedCredentials().values();
    return values.has_account() || values.is_oauth();
}

} // namespace

bool refuses_password(const ServiceError& error) {
    return error.is_of_network() ? error.code() == QNetworkReply::ContentAccessDenied ||
                                       error.code() == QNetworkReply::AuthenticationRequiredError
                                 : refuses_account(0, error.toJson().toUtf8());
}

Sign_outs& Sign_outs::instance() {
    static Sign_outs* const relay = new Sign_outs; // never deleted: portals may live to the end
    return *relay;
}

Job<> Portal_check_root::check_root() {
    prepare(PortalRequestMethodPost, Rest_paths::rest(), PortalRestValue());
    markHarmless();
    return exchange(can_get_token(livePortal()) ? Token::none : Token::portal);
}

Job<> Portal_check_auth_info::check_auth_info() {
    prepare(PortalRequestMethodPost, Rest_paths::rest(PATH_INFO), PortalRestValue());
    markHarmless();
    return exchange(can_get_token(livePortal()) ? Token::none : Token::portal);
}

QUrl Portal_check_auth_info::token_services_url() const {
    const QUrl url = auth_info_()[KEY_TOKEN_SERVICES_URL].toUrl();
    // A password is posted to a token service, so an address from an answer that did not come
    // securely counts only if it names the host that was asked. Otherwise an empty URL is
    // returned.
    return wasAnsweredSecurely() || url.host() == requestUrl().host() ? url : QUrl();
}

Job<> Portal_generate_token::generate_token(QUrl token_service, Shared_credentials credentials,
                                            QUrl referer) {
    const Credential_values account = credentials.values();
    prepare(PortalRequestMethodPost, {},
            QVariantMap{{KEY_USERNAME, account.username},
                        {KEY_PASSWORD, account.password},
                        {KEY_REFERER, referer}});
    markHarmless();
    setRequestUrl(token_service);
    co_await exchange(Token::none);
    if (token().isEmpty())
        throw Job_failure("The portal sent no token.");
    // An expiry time, if one came, is moved by clockLead: 12:00:00 with a lead of 30 seconds is
    // stored as 12:00:30. An invalid time stays as it is.
    if (const QDateTime time = expires(); time.isValid())
        set_expires(time.addSecs(clockLead().count()));
}

void Portal_generate_token::update_credential_properties(
    const Shared_credentials& credentials) const {
    const QUrl portal_url = livePortal().url();
    Identity_manager_impl::instance_impl()->begin_at(portal_url, credentials);
    credentials->set_user_token(token(), requestUrl().toString(), expires(), portal_url);
    credentials->set_authentication_type(AuthenticationType::Token);
    credentials->set_ssl_required(ssl() || is_https_only(livePortal()));
    cache_if_wanted(credentials, livePortal());
}

// The result is also the key by which check_oauth_code recognises its answer, so the question and
// the comparison must use the same text. https is used even for a portal given by http.
QString Portal_check_oauth_code::authorization_url(const OAuthClientInfo& client) const {
    QUrl url = with_path_appended(with_https(livePortal().url()), "/sharing/oauth2/authorize");
    AddUrlQueryItem(url, KEY_CLIENT_ID, client.clientId());
    AddUrlQueryItem(url, KEY_RESPONSE_TYPE, KEY_CODE);
    AddUrlQueryItem(url, KEY_REDIRECT_URI, client.redirectUri());
    return url.toString();
}

Job<> Portal_check_oauth_code::check_oauth_code(Shared_credentials credentials) {
    if (!credentials->oauth_code().isEmpty())
        co_return;
    if (!IdentityManager::isOAuthCodeRequiredConnected())
        throw Job_failure(Portal_error::invalid_oauth_code());

    Identity_manager_impl* const identities = Identity_manager_impl::instance_impl();
    const QString asked = authorization_url(credentials->oauth_client_info());
    QString answer;
    // The timer is timeout, wake-up and mark of the current question in one. It is declared after
    // asked and answer, so it is destroyed first, and the connections bound to it end before the
    // variables that their lambdas refer to.
    QTimer wait;
    wait.setSingleShot(true);
    livePortal().question() = &wait;
    connect(identities, &Identity_manager_impl::oauth_code_complete, &wait,
            [&](const QString& url, const QString& code) {
                if (url.compare(asked, Qt::CaseInsensitive) != 0)
                    return;
                if (answer.isEmpty())
                    answer = code;
                // Zero milliseconds still go through the event loop. An answer that arrives while
                // ask_for_oauth_code is running thus does not fire the timer before signal_of
                // listens.
                wait.start(0);
            });
    // Only a sign-in waits for as long as the user likes. All requests wait for the renewal of a
    // token, also the next user's.
    if (!livePortal().isSigningIn()) {
        wait.start(std::chrono::seconds(identities->challenge_timeout_seconds()));
        connect(portal(), &Portal::userLeft, &wait, [&] {
            answer.clear();
            wait.start(0);
        });
    }
    identities->ask_for_oauth_code(asked);
    co_await signal_of(&wait, &QTimer::timeout);
    // A code is good for one exchange, so it goes to the latest to have asked.
    if (answer.isEmpty() || livePortal().question() != &wait)
        throw Job_failure(Portal_error::invalid_oauth_code());
    credentials->set_oauth_code(answer);
}

Job<> Portal_generate_oauth_token::generate_oauth_token(Shared_credentials credentials) {
    const bool is_user = credentials->oauth_client_info().oAuthMode() == OAuthMode::User;
    if (!credentials->refresh_token().isEmpty()) {
        try {
            co_await request_grant_(credentials);
            co_return;
        } catch (const Job_failure&) {
            // Only a refusal of the refresh token itself leads on to a code or client credentials;
            // after another failure, such as a lost connection, the token is kept for a later try.
            if (!refuses_refresh_token(responseContent()))
                throw;
            credentials->set_refresh_token({});
        }
    }
    if (is_user) {
        Portal_check_oauth_code check;
        check.setPortal(portal());
        co_await check.check_oauth_code(credentials);
    }
    co_await request_grant_(credentials);
}

// Picks the grant by what is held: a refresh token goes first, then the code of a user sign-in,
// then the client's own credentials. The copy in held keeps the form consistent while the shared
// credentials are changed on the way.
Job<> Portal_generate_oauth_token::request_grant_(Shared_credentials credentials) {
    const Credential_values held = credentials.values();
    const OAuthClientInfo& client = held.oauth_client_info;
    QVariantMap form{{KEY_CLIENT_ID, client.clientId()}};
    if (!client.clientSecret().isEmpty())
        form[KEY_CLIENT_SECRET] = client.clientSecret();
    if (!held.refresh_token.isEmpty()) {
        form[KEY_GRANT_TYPE] = KEY_REFRESH_TOKEN;
        form[KEY_REFRESH_TOKEN] = held.refresh_token;
    } else if (client.oAuthMode() == OAuthMode::User) {
        form[KEY_GRANT_TYPE] = VAL_AUTHORIZATION_CODE;
        form[KEY_CODE] = held.oauth_code;
        form[KEY_REDIRECT_URI] = client.redirectUri();
        credentials->set_oauth_code({}); // it is good for one exchange
    } else if (client.oAuthMode() == OAuthMode::App) {
        form[KEY_GRANT_TYPE] = VAL_CLIENT_CREDENTIALS;
    } else {
        throw Job_failure(Portal_error::invalid_oauth_mode());
    }

    prepare(PortalRequestMethodPost, oauth_token_path, form);
    // The stored address, written by update_credential_properties, already ends in the token path,
    // so the request path is emptied to keep it from being appended again.
    if (!held.refresh_token.isEmpty() && !held.token_service_url.isEmpty()) {
        setRequestUrl(QUrl(held.token_service_url));
        setRequestPath({});
    }
    setRequestUrl(with_https(requestUrl()));
    co_await exchange(Token::none);
    if (access_token().isEmpty())
        throw Job_failure("The portal sent no token.");
}

void Portal_generate_oauth_token::update_credential_properties(
    const Shared_credentials& credentials) const {
    const QUrl portal_url = livePortal().url();
    // The lifetime counts from now: 1800 seconds received at 10:00 UTC give 10:30 UTC.
    credentials->set_user_token(access_token(), credentials->oauth_client_info().clientId(),
                                QDateTime::currentDateTimeUtc().addSecs(expires_in()), portal_url);
    credentials->update([&](Credential_values& values) {
        values.given_token.clear();
        // A reply may leave out the user name or the refresh token; the held ones then stay, as
        // losing the refresh token would cost the user a new sign-in.
        if (!username().isEmpty())
            values.username = username();
        if (!refresh_token().isEmpty())
            values.refresh_token = refresh_token();
        values.token_service_url = with_path_appended(portal_url, oauth_token_path).toString();
        values.sharing_url = with_path_appended(portal_url, PATH_SHARING).toString();
        values.device_id = device_id();
        values.authentication_type = AuthenticationType::Token;
        values.ssl_required = ssl() || is_https_only(livePortal());
    });
    cache_if_wanted(credentials, livePortal());
}

Job<bool> Portal_generate_oauth_token::renew(QString refused_token, ServiceError refusal) {
    // A refresh token may be good for one use, and the user is to be asked only once.
    while (QObject* const running = livePortal().renewal())
        co_await signal_of(running, &QObject::destroyed);
    // Another renewal may have replaced the token during the wait; this request then needs none of
    // its own.
    if (livePortal().token() != refused_token)
        co_return livePortal().signedIn();
    // No co_await stands between the loop and this line, so of several woken waiters only the
    // first gets through. The others wait for this object's destruction, so it must not be kept
    // long after the renewal.
    livePortal().renewal() = this;

    const Shared_credentials credentials = livePortal().sharedCredentials();
    if (!livePortal().signedIn() || livePortal().isSigningIn())
        co_return false;
    if (!can_get_token(livePortal()))
        co_return co_await renew_lender_(refused_token);
    if (says_refresh_token_expired(refusal)) {
        credentials->set_refresh_token({});
        co_return false;
    }
    const QString password = credentials->password();
    // A password is not sent again while refused_password still equals it. OAuth credentials
    // without a password pass this check.
    if (!password.isEmpty() && password == livePortal().refused_password())
        co_return false;
    // A user who has signed out meanwhile stays so.
    const std::function<bool()> is_wanted = [this, credentials] {
        return livePortal().signedIn() && livePortal().sharedCredentials() == credentials;
    };
    try {
        co_await renew_(credentials, &Portal_generate_oauth_token::generate_oauth_token, is_wanted);
    } catch (const Job_failure& failure) {
        if (refuses_password(failure.error()))
            livePortal().refused_password() = password;
        co_return false; // the caller reports the refusal, which says more
    }
    co_return livePortal().token() != refused_token;
}

// get_grant decides whether the user may be asked: renew passes generate_oauth_token, which can
// fetch a code, and renew_silently passes request_grant_, which cannot. is_wanted is called after
// the exchange, so credentials that were given up meanwhile do not receive the new token.
Job<> Portal_generate_oauth_token::renew_(Shared_credentials credentials, Get_grant get_grant,
                                          std::function<bool()> is_wanted) {
    if (credentials.values().is_oauth()) {
        co_await (this->*get_grant)(credentials);
        if (is_wanted())
            update_credential_properties(credentials);
        co_return;
    }
    Portal_generate_token request;
    request.setPortal(portal());
    const QUrl token_service = livePortal().tokenService();
    co_await request.generate_token(token_service, credentials, livePortal().url());
    if (is_wanted())
        request.update_credential_properties(credentials);
}

Job<> Portal_generate_oauth_token::renew_silently(Shared_credentials credentials) {
    Identity_manager_impl* const identities = Identity_manager_impl::instance_impl();
    // Taken before the request, so that an end of the sign-in during the exchange shows
    // afterwards; the new token is then dropped and the caller gets a failure.
    const Identity_manager_impl::Origin has_ended = identities->origin_of(credentials);
    const std::function<bool()> is_wanted = [has_ended] { return !*has_ended; };
    co_await renew_(credentials, &Portal_generate_oauth_token::request_grant_, is_wanted);
    if (!is_wanted())
        throw Job_failure(Identity_manager_impl::error_of_ended_request());
}

// Whoever has lent the sign-in may have renewed it already.
Job<bool> Portal_generate_oauth_token::renew_lender_(QString refused_token) {
    const Shared_credentials lender = livePortal().lender();
    if (!lender)
        co_return false;
    const QString held = lender.values_at(livePortal().url()).valid_portal_token();
    // The lender's credentials are renewed only if they hold no valid token or still the refused
    // one. If A was refused and they hold B, B is taken over without a request.
    if (held.isEmpty() || held == refused_token) {
        try {
            co_await renew_silently(lender);
        } catch (const Job_failure&) {
            co_return false; // as above
        }
    }
    // The wait may have outlasted the sign-in or its tie to this lender.
    if (!livePortal().signedIn() || livePortal().lender() != lender)
        co_return false;
    livePortal().follow_lender();
    co_return livePortal().token() != refused_token;
}

// An answer with a KEY_DEVICE_TOKEN member is read inside that member, any other at its top level.
PortalRestValue Portal_generate_oauth_token::granted_(const QString& key) const {
    return responseValues().contains(KEY_DEVICE_TOKEN) ? response(KEY_DEVICE_TOKEN)[key]
                                                       : response(key);
}

Job<> Portal_description::fetch(QString path) {
    prepare(PortalRequestMethodGet, path, PortalRestValue());
    return exchange();
}

} // namespace VorlRuntimeQt
