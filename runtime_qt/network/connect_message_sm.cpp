#include "runtime_qt/network/connect_message_sm.h"

#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/secret_utility.h"

namespace VorlRuntimeQt {

Connect_message_sm::Connect_message_sm(Http_client& client, const Connect_message& message,
                                       QObject* parent)
    : QObject(parent), client_(client), message_(message) {
    message_.status = Message_status::none;
}

Connect_message_sm::~Connect_message_sm() {
    release_oauth_code_();
    sign_in_ = {};
    end_sign_in_();
}

void Connect_message_sm::wire_up() {
    QMetaObject::invokeMethod(this, &Connect_message_sm::check_for_authentication,
                              Qt::QueuedConnection);
}

void Connect_message_sm::check_for_authentication() {
    if (message_.upload_unreadable || (message_.upload_in_parts && !message_.upload_device))
        return fail_to_open_upload_();
    tried_ = message_.credentials.values();
    sign_in_ = {};
    token_ = {};
    portal_token_.reset();
    portal_sign_in_.reset();
    if (check_for_cached_credential_())
        send_request_(service_request_(), &Connect_message_sm::on_cached_token_reply_);
    else
        send_request_(service_request_(), &Connect_message_sm::on_first_reply_);
}

void Connect_message_sm::on_first_reply_(Reply_code code) {
    switch (code) {
    case Reply_code::ok:
        return open_layer();
    case Reply_code::authentication_required:
        if (!message_.may_sign_in)
            return fail_();
        if (!try_given_token_())
            authentication_required();
        return;
    case Reply_code::credentials_rejected:
        return invalid_credentials();
    default:
        return fail_();
    }
}

void Connect_message_sm::open_layer() {
    if (is_committing_)
        on_commit_reply_(Reply_code::ok);
    else if (message_.upload_in_parts)
        multipart_upload_part(Reply_code::ok);
    else
        finish_(Message_status::completed);
}

// The message's own request; for an upload in parts, the one that it has come to.
Http_request Connect_message_sm::service_request_() const {
    if (!upload_item_id_.isEmpty())
        return is_committing_ ? commit_request_() : part_request_();
    QUrl url = message_.url;
    if (message_.upload_in_parts) {
        url = with_path_appended(url, "/uploads/register");
        AddUrlQueryItem(url, "itemName", message_.file_name);
    }
    Http_request request = authorized_request_(url);
    if (message_.request_type == Connect_message::Request_type::get) {
        if (message_.wants_json)
            request.obey_post_switch();
        // Without parameters it asks for a description.
        request.is_light = message_.is_light || (message_.wants_json && !message_.url.hasQuery());
        if (message_.query_as_form)
            request.method = Http_request::Method::post_query;
        request.changes = message_.changes;
        return request;
    }
    request.method = Http_request::Method::post;
    if (message_.upload_in_parts)
        request.body = form_of_query(url);
    else if (message_.file_name.isEmpty())
        request.body = message_.body;
    else
        set_multipart_body_(request, message_.body, message_.file_name, message_.form_fields);
    return request;
}

Http_request Connect_message_sm::authorized_request_(const QUrl& url) const {
    Http_request request(url, message_.credentials);
    request.content_type = message_.content_type;
    request.timeout = message_.timeout;
    if (message_.wants_json || !token_.value.isEmpty())
        AddUrlQueryItem(request.url, QStringLiteral("f"), QStringLiteral("json"));
    request.add_token(token_.value, token_.https_only);
    if (!token_.referer.isEmpty())
        request.referer = token_.referer;
    return request;
}

void Connect_message_sm::send_request_(Http_request request, On_reply on_reply) {
    const bool was_plain = !is_https(request.url);
    const auto on_finished = [this, on_reply, was_plain](const Http_result& result) {
        transfer_.reset();
        if (was_plain && is_https(result.url) &&
            SecretUtility::mayReceiveSecretOf(result.url, with_https(message_.url)))
            moved_to_https_ = true;
        message_.unanswered = result.is_unanswered();
        // A service says something to whoever asks for JSON.
        message_.lost = result.is_lost() || (message_.wants_json && result.body.isEmpty() &&
                                             result.error == QNetworkReply::NoError);
        message_.is_web_page = result.is_web_page;
        message_.certificate_refused = result.certificate_refused;
        message_.outcome_unknown = result.outcome_unknown;
        if (result.error == QNetworkReply::NoError) {
            reply_bytes_ = result.body;
            if (message_.wants_json)
                JSON_helper::remove_unreadable_characters(reply_bytes_);
            return (this->*on_reply)(JSON_helper::check_reply(reply_bytes_));
        }
        ServiceError error = result.service_error();
        Reply_code code = Reply_code::network_error;
        if (result.error == QNetworkReply::AuthenticationRequiredError) {
            error = {200, "Authentication required.", "Invalid credentials specified."};
            code = Reply_code::credentials_rejected;
        } else if (result.error == QNetworkReply::SslHandshakeFailedError) {
            code = Reply_code::ssl_error;
        }
        reply_bytes_ = error.toJson().toUtf8();
        (this->*on_reply)(code);
    };
    transfer_ = std::make_unique<Http_transfer>(client_, std::move(request), on_finished);
}

void Connect_message_sm::finish_(Message_status status) {
    stop_waiting_();
    release_oauth_code_();
    if (status == Message_status::completed)
        note_http_account_();
    end_sign_in_();
    message_.status = status;
    message_.response = reply_bytes_;
    emit signal_state_machine_finished(this);
}

void Connect_message_sm::fail_() {
    finish_(Message_status::failed);
}

void Connect_message_sm::fail_(const ServiceError& error) {
    reply_bytes_ = error.toJson().toUtf8();
    fail_();
}

// The request's URL as the identity manager and the application get to see it.
QString Connect_message_sm::resource_() const {
    return message_.url.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo);
}

} // namespace VorlRuntimeQt
