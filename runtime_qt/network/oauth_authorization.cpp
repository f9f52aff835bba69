// How a request signs in with OAuth 2.0 (RFC 6749).

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/credentials/sign_in_refusals.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

// Gives the endpoint that the token came from.
Job<QUrl> Connect_message_sm::sign_in_with_oauth_() {
    // The code below counts on fail_ not returning: without a usable endpoint no request may be
    // built from the credentials.
    if (!FileUtility::isUrl(oauth_endpoint_()))
        fail_({-1, "No portal for OAuth sign-in",
               "No default portal is configured, and the credentials name no token service."});
    for (;;) {
        // With a user, a code or a refresh token must be there first. An App signs in with its
        // client credentials and skips this.
        if (message_.credentials->oauth_client_info().oAuthMode() == OAuthMode::User)
            co_await check_oauth_code();
        // Remembered before the wait, since a request that shares the credentials may replace the
        // token meanwhile. drop_refresh_token_ compares against it.
        const QString shown = message_.credentials->refresh_token();
        const Reply_code code = co_await send_(generate_oauth_token());
        const QByteArray& answer = error_body_.isEmpty() ? reply_bytes_ : error_body_;
        // Looked at before the reply code, so a refusal also counts when it comes in a reply whose
        // code is ok. The loop can't go on for ever, as drop_refresh_token_ fails when it is
        // called again.
        if (!shown.isEmpty() && refuses_refresh_token(answer))
            drop_refresh_token_(shown);
        else if (code == Reply_code::ok)
            break;
        else
            fail_();
    }
    // Read before the reply is stored: store_oauth_reply_ may replace the token service's address
    // with the one at the owning system.
    const QUrl issuer = oauth_endpoint_();
    if (!store_oauth_reply_()) {
        // A reply that is no error may hold other tokens, and so is not passed on.
        ServiceError error;
        error.fromJson(QString::fromUtf8(reply_bytes_));
        if (error.isEmpty())
            fail_without_answer_("The token service's reply holds no token.");
        fail_(error);
    }
    // Comes after the storing, so that the requests which wait for the code find the new refresh
    // token, if the reply had one, when they look again.
    release_oauth_code_();
    co_return issuer;
}

QUrl Connect_message_sm::oauth_endpoint_() const {
    return with_https(QUrl(message_.credentials->token_service_url()));
}

QString Connect_message_sm::authorization_url_() const {
    QUrl url = oauth_endpoint_().adjusted(QUrl::StripTrailingSlash);
    const QString last_segment = url.fileName().replace("token", "authorize");
    url = with_path_appended(url.adjusted(QUrl::RemoveFilename), last_segment);
    const OAuthClientInfo client = message_.credentials->oauth_client_info();
    AddUrlQueryItem(url, "client_id", client.clientId());
    AddUrlQueryItem(url, "response_type", "code");
    AddUrlQueryItem(url, "redirect_uri", client.redirectUri());
    return url.toString();
}

// Returns when there is something to get a token for: a refresh token, or a code for this request
// alone. A code works once. Of the requests that share credentials one exchanges it, and the others
// look again when it has.
Job<> Connect_message_sm::check_oauth_code() {
    for (;;) {
        // Connected before the credentials are read, so that a code spent between the two isn't
        // missed. Each round has a new Wait, and the connection ends with it.
        Wait wait;
        connect(
            message_.credentials.get(), &User_credentials_impl::oauth_code_spent, &wait,
            [&] { wait.end(); }, Qt::QueuedConnection);
        // Takes the code and marks it as in use within one update, so two requests can't both get
        // it. If there is a refresh token, the code is left alone.
        const Credential_values now = message_.credentials->update([&](Credential_values& values) {
            if (values.refresh_token.isEmpty() && !values.oauth_code.isEmpty())
                oauth_code_ = values.oauth_code_in_use = std::exchange(values.oauth_code, {});
            return values;
        });
        if (!oauth_code_.isEmpty())
            identities_().note_answer(message_.credentials);
        if (!now.refresh_token.isEmpty() || !oauth_code_.isEmpty())
            co_return;
        // While something is being renewed, neither the application is asked nor another request
        // waited for.
        if (renewing_ != Renewing::nothing)
            fail_();
        // If no code is in use, there is nothing to wait for but the application's answer.
        // Otherwise oauth_code_spent ends the wait, and the next round looks at the credentials
        // again.
        if (now.oauth_code_in_use.isEmpty())
            co_await ask_for_oauth_code_(wait);
        else
            co_await wait_for_application_(wait);
        if (may_borrow_sign_in_())
            throw Begin_anew();
    }
}

// The credentials hold the code that the application answers with.
Job<> Connect_message_sm::ask_for_oauth_code_(Wait& wait) {
    if (!IdentityManager::isOAuthCodeRequiredConnected())
        fail_({401, "You are not authorized to access this information", "Invalid credentials"});
    const Credential_values now = message_.credentials->values();
    sign_in_ = {refusal_, now.username, now.password};
    // If no question can be begun, this request joins the one under way and then starts over,
    // instead of asking a second time.
    if (!begin_question_()) {
        co_await join_question_();
        throw Begin_anew();
    }
    bool is_invalid = false;
    const auto on_auth_code_complete = [&](const QString& authorization_url, const QString& code) {
        // The round trip through QUrl gives the address the same form as ours before they are
        // compared. Answers to questions about other addresses are passed over, and the wait goes
        // on.
        const QString url = QUrl(authorization_url).toString();
        if (url.compare(authorization_url_(), Qt::CaseInsensitive) != 0)
            return;
        is_invalid = code.isEmpty();
        // The code is kept only if it is still needed: meanwhile another request may have taken a
        // code or got a refresh token. check_oauth_code picks it up in its next round.
        message_.credentials->update([&](Credential_values& values) {
            if (values.oauth_code_in_use.isEmpty() && values.refresh_token.isEmpty())
                values.oauth_code = code;
        });
        wait.end();
    };
    // The lambda refers to locals of this coroutine. The receiver is declared after them and so
    // dies first, also on an exception, which ends the connection and drops queued calls.
    const QObject receiver;
    connect(&identities_(), &Identity_manager_impl::oauth_code_complete, &receiver,
            on_auth_code_complete, Qt::QueuedConnection);
    identities_().ask_for_oauth_code(authorization_url_());
    co_await wait_for_application_(wait);
    if (is_invalid)
        fail_({-1, "Invalid OAuth code", "An invalid OAuth authorization code was supplied."});
}

Http_request Connect_message_sm::generate_oauth_token() const {
    const Credential_values values = message_.credentials->values();
    const OAuthClientInfo& client = values.oauth_client_info;
    QUrl url = oauth_endpoint_();
    // A refresh token comes before all else, in App mode too. The code is sent only when there is
    // none, together with the same redirect_uri as in authorization_url_.
    if (!values.refresh_token.isEmpty()) {
        AddUrlQueryItem(url, "grant_type", "refresh_token");
        AddUrlQueryItem(url, "refresh_token", values.refresh_token);
    } else if (client.oAuthMode() == OAuthMode::App) {
        AddUrlQueryItem(url, "grant_type", "client_credentials");
    } else {
        AddUrlQueryItem(url, "grant_type", "authorization_code");
        AddUrlQueryItem(url, "code", oauth_code_.isEmpty() ? values.oauth_code : oauth_code_);
        AddUrlQueryItem(url, "redirect_uri", client.redirectUri());
    }
    AddUrlQueryItem(url, "client_id", client.clientId());
    if (!client.clientSecret().isEmpty())
        AddUrlQueryItem(url, "client_secret", client.clientSecret());
    // store_oauth_reply_ and the reading of errors both expect JSON.
    AddUrlQueryItem(url, "f", "json");

    Http_request request(url, message_.credentials);
    request.method = Http_request::Method::post_query;
    request.redirects = Http_request::Redirects::home_only;
    request.is_light = true;
    return request;
}

// Returns false if the reply has no access token. The credentials are then untouched, but token_
// has already been emptied.
bool Connect_message_sm::store_oauth_reply_() {
    QVariantMap reply;
    JSON_helper::load_JSON_utf8(reply, reply_bytes_);
    // Read from the outer map, since the next step replaces that map with the inner one under
    // "deviceToken", which holds the tokens.
    const QString device_id = reply.value("device").toMap().value("deviceId").toString();
    if (reply.contains("deviceToken"))
        reply = reply.value("deviceToken").toMap();

    // Emptied first, so that no expiry of the former token remains when the reply names none.
    token_ = {};
    token_.value = reply.value("access_token").toString();
    if (token_.value.isEmpty())
        return false;
    token_.referer = message_.credentials->oauth_client_info().clientId();
    // With 1800 the token expires half an hour from now. A missing, unreadable, zero or negative
    // number leaves the expiry unset.
    if (const int seconds = reply.value("expires_in").toInt(); seconds > 0)
        token_.expiry = QDateTime::currentDateTimeUtc().addSecs(seconds);
    token_.https_only = true; // as it has come

    // Later grants carry the client secret: they go to the server's owner only if this one did.
    const bool issued_by_owner = is_at_portal_(oauth_endpoint_());
    store_sign_in_(own_sign_in_, message_.url, [&](Credential_values& values) {
        values.given_token.clear();
        // The reply to a refresh names neither of these again.
        values.refresh_token = reply.value("refresh_token", values.refresh_token).toString();
        values.username = reply.value("username", values.username).toString();
        if (!device_id.isEmpty())
            values.device_id = device_id;
        if (issued_by_owner) {
            values.sharing_url = with_path_appended(QUrl(owning_system_), "/sharing").toString();
            values.token_service_url = values.sharing_url + "/oauth2/token";
        }
    });
    return true;
}

void Connect_message_sm::release_oauth_code_() {
    // Only the request that took the code goes on, so one that used a refresh token can't free
    // another's code. The signal follows the update, so whoever it wakes finds no code in use.
    if (std::exchange(oauth_code_, {}).isEmpty())
        return;
    message_.credentials->update(
        [](Credential_values& values) { values.oauth_code_in_use.clear(); });
    emit message_.credentials->oauth_code_spent();
}

// The service has refused a new token. Fails, unless all that is wrong is the refresh token.
void Connect_message_sm::invalid_oauth_token_() {
    ServiceError error;
    error.fromJson(QString::fromUtf8(reply_bytes_));
    if (!error.message().contains("refresh_token expired", Qt::CaseInsensitive))
        fail_();
    drop_refresh_token_(message_.credentials->refresh_token());
}

// The sign-in begins anew without it, or with the one that another request has got meanwhile.
// Fails the second time.
void Connect_message_sm::drop_refresh_token_(const QString& refused) {
    if (std::exchange(refresh_token_dropped_, true))
        fail_();
    message_.credentials->update([&](Credential_values& values) {
        // Another request may have stored a newer token since this one was refused, and that one
        // must stay.
        if (values.refresh_token == refused)
            values.refresh_token.clear();
    });
    release_oauth_code_();
    portal_token_.reset();
    portal_sign_in_.reset();
}

} // namespace VorlRuntimeQt
