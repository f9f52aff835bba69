// The states in which a request signs in with OAuth 2.0 (RFC 6749).

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

void Connect_message_sm::sign_in_with_oauth_() {
    if (!FileUtility::isUrl(oauth_endpoint_())) {
        return fail_(
            {-1, "No portal for OAuth sign-in",
             "No default portal is configured, and the credentials name no token service."});
    }
    if (message_.credentials->oauth_client_info().oAuthMode() == OAuthMode::User)
        check_oauth_code();
    else
        generate_oauth_token();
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

void Connect_message_sm::check_oauth_code() {
    // A code works once. Of the requests that share credentials one exchanges it, and the others
    // come back here when it has.
    QObject& wait = start_waiting_();
    connect(
        message_.credentials.get(), &User_credentials_impl::oauth_code_spent, &wait,
        [this] { check_oauth_code(); }, Qt::QueuedConnection);

    const Credential_values now = message_.credentials->update([&](Credential_values& values) {
        if (values.refresh_token.isEmpty() && !values.oauth_code.isEmpty())
            oauth_code_ = values.oauth_code_in_use = std::exchange(values.oauth_code, {});
        return values;
    });
    if (!now.refresh_token.isEmpty() || !oauth_code_.isEmpty())
        return generate_oauth_token();
    if (!now.oauth_code_in_use.isEmpty())
        return;
    if (!IdentityManager::isOAuthCodeRequiredConnected())
        return fail_(
            {401, "You are not authorized to access this information", "Invalid credentials"});

    Identity_manager_impl* const identities = Identity_manager_impl::instance_impl();
    connect(
        identities, &Identity_manager_impl::oauth_code_complete, &wait,
        [this](const QString& url, const QString& code) { on_auth_code_complete(url, code); },
        Qt::QueuedConnection);
    identities->ask_for_oauth_code(authorization_url_());
}

void Connect_message_sm::on_auth_code_complete(const QString& authorization_url,
                                               const QString& code) {
    if (QUrl(authorization_url).toString().compare(authorization_url_(), Qt::CaseInsensitive) != 0)
        return;
    if (code.isEmpty())
        return fail_(
            {-1, "Invalid OAuth code", "An invalid OAuth authorization code was supplied."});
    message_.credentials->update([&](Credential_values& values) {
        if (values.oauth_code_in_use.isEmpty() && values.refresh_token.isEmpty())
            values.oauth_code = code;
    });
    check_oauth_code();
}

void Connect_message_sm::generate_oauth_token() {
    stop_waiting_();
    const Credential_values values = message_.credentials->values();
    const OAuthClientInfo& client = values.oauth_client_info;
    QUrl url = oauth_endpoint_();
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
    AddUrlQueryItem(url, "f", "json");

    Http_request request(url, message_.credentials);
    request.method = Http_request::Method::post_query;
    request.redirects = Http_request::Redirects::home_only;
    request.is_light = true;
    send_request_(request, &Connect_message_sm::on_oauth_reply_);
}

void Connect_message_sm::on_oauth_reply_(Reply_code code) {
    if (code == Reply_code::invalid_token)
        return invalid_oauth_token_();
    if (code != Reply_code::ok)
        return fail_();
    const QUrl issuer = oauth_endpoint_();
    if (!store_oauth_reply_()) {
        // A reply that is no error may hold other tokens, and so is not passed on.
        ServiceError error;
        error.fromJson(QString::fromUtf8(reply_bytes_));
        if (error.isEmpty())
            error = {499, "Token required", "The token service's reply holds no token."};
        return fail_(error);
    }
    release_oauth_code_();
    use_new_token_(issuer);
}

bool Connect_message_sm::store_oauth_reply_() {
    QVariantMap reply;
    JSON_helper::load_JSON_utf8(reply, reply_bytes_);
    const QString device_id = reply.value("device").toMap().value("deviceId").toString();
    if (reply.contains("deviceToken"))
        reply = reply.value("deviceToken").toMap();

    token_ = {};
    token_.value = reply.value("access_token").toString();
    if (token_.value.isEmpty())
        return false;
    token_.referer = message_.credentials->oauth_client_info().clientId();
    if (const int seconds = reply.value("expires_in").toInt(); seconds > 0)
        token_.expiry = QDateTime::currentDateTimeUtc().addSecs(seconds);
    token_.https_only = reply.value("ssl").toBool();

    // Later grants carry the client secret: they go to the server's owner only if this one did.
    const bool issued_by_owner = is_at_portal_(oauth_endpoint_());
    message_.credentials->update([&](Credential_values& values) {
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
    if (std::exchange(oauth_code_, {}).isEmpty())
        return;
    message_.credentials->update(
        [](Credential_values& values) { values.oauth_code_in_use.clear(); });
    emit message_.credentials->oauth_code_spent();
}

void Connect_message_sm::invalid_oauth_token_() {
    ServiceError error;
    error.fromJson(QString::fromUtf8(reply_bytes_));
    if (!error.message().contains("refresh_token expired", Qt::CaseInsensitive) ||
        std::exchange(refresh_token_dropped_, true))
        return fail_();
    message_.credentials->set_refresh_token({});
    release_oauth_code_();
    portal_token_.reset();
    portal_sign_in_.reset();
    sign_in_with_oauth_();
}

} // namespace VorlRuntimeQt
