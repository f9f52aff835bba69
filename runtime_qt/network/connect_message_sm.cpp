/*
 * Sends one service request and goes on until the service has answered it or it has failed. `run`
 * hands the request to `check_for_authentication`, which repeats `attempt_` as long as that throws
 * `Begin_anew`; `attempt_` picks a cached token, sends through `send_` and decides from the reply
 * code whether to stop, sign in or start again. `send_` leaves its findings in `message_`,
 * `reply_bytes_`, `error_body_` and `status_`, so these describe the last reply. Failure travels
 * as a thrown `Failed`, and `reply_bytes_` has to hold the reason before that. `finish_` then
 * copies the outcome into the message.
 */
#include "runtime_qt/network/connect_message_sm.h"

#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_pause.h"

namespace VorlRuntimeQt {
namespace {

// Gives nothing if `sign_in`, which may be null, ends meanwhile.
Job<std::optional<Http_result>> result_of(Http_client& client, Http_request request,
                                          Identity_manager_impl::Origin sign_in) {
    Job_run& run = co_await Job_detail::This_run();
    run.throw_if_cancelled();
    std::optional<Http_result> result;
    const auto on_finished = [&](Http_result received) {
        result = std::move(received);
        run.wake();
    };
    const Http_transfer transfer(client, std::move(request), on_finished);
    // Declared after `result` and `transfer`, so it is destroyed before them. That cuts the
    // connection while what the lambda refers to still exists.
    const QObject receiver;
    if (sign_in) {
        QObject::connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::signed_out,
                         &receiver, [&] {
                             // The signal is not only about this sign-in. The flag behind
                             // `sign_in` tells whether this one has ended, and for others the job
                             // sleeps on.
                             if (*sign_in)
                                 run.wake();
                         });
    }
    co_await Job_detail::Sleep(run, true);
    // Checked again after waking, since a reply may have come just as the sign-in ended. It is
    // dropped then, and the caller gets nothing.
    if (sign_in && *sign_in)
        result.reset();
    co_return result;
}

struct Checked_reply {
    QByteArray bytes;
    Reply_code code;
};

// Owns its bytes and touches no member, so that `send_` can run it on a pool thread as well as in
// place.
Checked_reply check_reply(QByteArray bytes, bool is_json) {
    if (is_json)
        JSON_helper::remove_unreadable_characters(bytes);
    // The code has to be worked out before the return statement, which moves the bytes away.
    const Reply_code code = JSON_helper::check_reply(bytes);
    return {std::move(bytes), code};
}

} // namespace

// Works on a copy of the message, whose status stays `none` until `finish_` sets it.
Connect_message_sm::Connect_message_sm(Http_client& client, const Connect_message& message,
                                       QObject* parent)
    : QObject(parent), client_(client), message_(message), given_credentials_(message.credentials) {
    message_.status = Message_status::none;
}

Connect_message_sm::~Connect_message_sm() {
    release_oauth_code_();
    sign_in_ = {};
    end_sign_in_();
}

void Connect_message_sm::wire_up() {
    const auto on_over = [this] { emit signal_state_machine_finished(this); };
    // `run` deals with `Failed` itself, so the second handler is for other errors. Both ways end
    // in `on_over`, so whoever waits for the signal hears of a failure too.
    jobs_.start(run(), on_over, [this, on_over](const ServiceError& error) {
        reply_bytes_ = error.toJson().toUtf8();
        finish_(Message_status::failed);
        on_over();
    });
}

Job<> Connect_message_sm::run() {
    // Stays at failed unless the awaited work returns normally. Anything thrown but `Failed`
    // passes by `finish_` here.
    Message_status status = Message_status::failed;
    try {
        if (message_.upload_unreadable || (message_.upload_in_parts && !message_.upload_device))
            fail_to_open_upload_();
        if (message_.upload_in_parts)
            co_await upload_in_parts_();
        else
            co_await check_for_authentication(service_request_());
        status = Message_status::completed;
    } catch (const Failed&) { // the reply says why
    }
    finish_(status);
}

// Sends a request until the service has taken it. `token_` is then what it went with.
Job<> Connect_message_sm::check_for_authentication(Http_request request) {
    for (;;) {
        try {
            co_await attempt_(request);
            co_return;
        } catch (const Begin_anew&) { // at once
        }
        // A read that is not bound to its user may begin anew under another sign-in. One that is
        // bound, or a change, must not outlive the sign-in it began with.
        if (own_sign_in_ && *own_sign_in_ && is_for_user_alone_())
            fail_for_former_user_();
    }
}

// One round. Without a token, `ok` ends it at once. With a cached token, `invalid_token` drops
// that token and begins anew, and another error is final. Without one, a refusal leads to signing
// in, if the message allows that.
Job<> Connect_message_sm::attempt_(Http_request request) {
    begin_attempt_();
    const bool has_token = check_for_cached_credential_();
    const Reply_code code = co_await send_(with_token_(request));
    if (has_token && code == Reply_code::invalid_token) {
        invalid_cached_token();
        if (request.is_changing() && token_.origin && *token_.origin) // not in the next one's name
            fail_for_former_user_();
        throw Begin_anew();
    }
    if (!has_token && code == Reply_code::ok)
        co_return; // nobody has to sign in
    // From here on a reply that is not `ok` belongs to a request that went without a cached token
    // and may sign in.
    if (code != Reply_code::ok && (has_token || !message_.may_sign_in))
        fail_();
    if (code == Reply_code::credentials_rejected) {
        if (!take_http_account_())
            co_await invalid_credentials();
        throw Begin_anew();
    }
    if (code == Reply_code::authentication_required)
        co_await authentication_required(request);
    else if (code != Reply_code::ok)
        fail_();
    // Reached when a cached token was accepted, or when `authentication_required` has returned.
    secured_service();
}

// The same for a request that follows another, whose token it goes with first. What came with an
// expired token has not been taken.
Job<> Connect_message_sm::send_next_(Http_request request) {
    if (!token_.value.isEmpty()) {
        const Reply_code code = co_await send_(with_token_(request));
        if (code == Reply_code::ok)
            co_return;
        // These two codes mean that the token was turned down. Other failures would not be mended
        // by signing in.
        if (code != Reply_code::invalid_token && code != Reply_code::authentication_required)
            fail_();
        invalid_cached_token();
    }
    co_await check_for_authentication(request);
}

Job<Reply_code> Connect_message_sm::send_(Http_request request) {
    // Noted before sending, to be compared with the address that the reply came from.
    const bool was_plain = !is_https(request.url);
    // Such a read is broken off when its sign-in ends. A change is not, since it may have reached
    // the server already and its answer is still wanted.
    const bool is_personal =
        message_.ends_with_sign_in && !request.token.isEmpty() && !request.is_changing();
    const Identity_manager_impl::Origin sign_in = is_personal ? token_.origin : nullptr;
    std::optional<Http_result> outcome = co_await result_of(client_, request, sign_in);
    // Started once and not again in the loop, so `pause_after_` sees the time since the first
    // reply, with all waits included.
    QElapsedTimer since_asked;
    since_asked.start();
    for (auto pause = pause_after_(outcome, since_asked); pause.count() > 0;
         pause = pause_after_(outcome, since_asked)) {
        // Whole seconds: a pause of 2500 ms is logged as 2.
        qInfo("%s is busy, and is asked again in %lld s.", qUtf8Printable(request.url.host()),
              static_cast<long long>(pause.count() / 1000));
        co_await pause_for(pause);
        // If the sign-in has ended during the pause, nothing is sent. The empty outcome ends the
        // loop, as its pause is 0, and fails the request below.
        outcome.reset();
        if (!sign_in || !*sign_in)
            outcome = co_await result_of(client_, request, sign_in);
    }
    if (!outcome)
        fail_for_former_user_();
    Http_result& result = *outcome;
    if (was_plain && is_https(result.url) &&
        SecretUtility::mayReceiveSecretOf(result.url, with_https(message_.url)))
        moved_to_https_ = true;
    message_.unanswered = result.is_unanswered();
    // A service says something to whoever asks for JSON.
    message_.lost = result.is_lost() || (message_.wants_json && result.body.isEmpty() &&
                                         result.error == QNetworkReply::NoError);
    message_.is_web_page = result.is_web_page;
    message_.certificate_refused = result.certificate_refused;
    message_.asks_for_account = result.error == QNetworkReply::AuthenticationRequiredError &&
                                IdentityManager::isUserCredentialsRequiredConnected();
    message_.outcome_unknown = result.outcome_unknown;
    clock_lead_ = result.clock_lead;
    status_ = result.status;
    // Otherwise the body of an earlier error would remain beside a later reply.
    error_body_.clear();
    message_.room = result.room;
    if (result.error == QNetworkReply::NoError) {
        // 1 << 20 is 1048576 bytes. Larger replies are checked on the pool, so that this thread is
        // not held up.
        constexpr int largest_read_in_place = 1 << 20;
        Checked_reply checked;
        // A cancellation must not hide the answer to a change.
        if (result.body.size() <= largest_read_in_place || message_.is_changing())
            checked = check_reply(std::move(result.body), message_.wants_json);
        else
            checked = co_await on_pool(check_reply, std::move(result.body), message_.wants_json);
        reply_bytes_ = std::move(checked.bytes);
        co_return checked.code;
    }
    ServiceError error = result.service_error();
    Reply_code code = Reply_code::network_error;
    if (result.error == QNetworkReply::AuthenticationRequiredError) {
        error = {account_required_code, "Authentication required.",
                 "Invalid credentials specified."};
        code = Reply_code::credentials_rejected;
    } else if (result.error == QNetworkReply::SslHandshakeFailedError) {
        code = Reply_code::ssl_error;
    }
    // Callers find the network error as JSON, in the same place as a reply of the service.
    reply_bytes_ = error.toJson().toUtf8();
    // A body that was cut short or is too long is not kept, and `error_body_` stays empty.
    if (result.complete && result.body.size() <= NetworkUtility::longestRefusal)
        error_body_ = std::move(result.body);
    co_return code;
}

// How long to wait before the same is sent again, since the server has put it off. 0 if that is
// the caller's to decide.
std::chrono::milliseconds
Connect_message_sm::pause_after_(const std::optional<Http_result>& outcome,
                                 const QElapsedTimer& since_asked) const {
    // An upload in parts changes no data yet.
    const bool is_put_off = outcome && outcome->status > 0 &&
                            NetworkUtility::passesByItself(outcome->status) &&
                            (!outcome->outcome_unknown || message_.upload_in_parts);
    // A read whose caller does not want to wait gets its refusal at once; a change waits even
    // without being told to.
    if (!is_put_off || !(message_.waits_if_put_off || message_.is_changing()))
        return std::chrono::milliseconds(0);
    return ServerPause::worthWaiting(outcome->url,
                                     std::chrono::milliseconds(since_asked.elapsed()));
}

Http_request Connect_message_sm::request_to_(const QUrl& url) const {
    Http_request request(url, message_.credentials);
    request.content_type = message_.content_type;
    request.timeout = message_.timeout;
    return request;
}

// The message's own request.
Http_request Connect_message_sm::service_request_() const {
    Http_request request = request_to_(message_.url);
    if (message_.request_type == Connect_message::Request_type::get) {
        if (message_.wants_json)
            request.obey_post_switch();
        // Without parameters it asks for a description.
        request.is_light = message_.is_light || (message_.wants_json && !message_.url.hasQuery());
        request.may_be_missing = message_.may_be_missing;
        request.is_to_be_drawn = message_.wants_json || message_.may_be_missing;
        if (message_.query_as_form)
            request.method = Http_request::Method::post_query;
        request.changes = message_.changes;
        return request;
    }
    request.method = Http_request::Method::post;
    request.may_be_repeated = message_.may_be_repeated;
    request.asks_only = message_.asks_only;
    request.is_light = message_.is_light;
    if (message_.file_name.isEmpty())
        request.body = message_.body;
    else
        set_multipart_body_(request, message_.body, message_.file_name, message_.form_fields);
    return request;
}

// Takes a copy, so the caller's request stays without a token and can go out again with another
// one.
Http_request Connect_message_sm::with_token_(Http_request request) const {
    if (message_.wants_json || !token_.value.isEmpty())
        AddUrlQueryItem(request.url, QStringLiteral("f"), QStringLiteral("json"));
    request.add_token(token_.value, token_.https_only);
    // The token's own referer goes first; that of the credentials fills in when it has none.
    request.referer = token_.referer.isEmpty() ? own_().referer : token_.referer;
    return request;
}

// The HTTP account is kept only after success, and before the sign-in is ended. The response is
// filled in either way, and holds the error's JSON after a failure.
void Connect_message_sm::finish_(Message_status status) {
    release_oauth_code_();
    if (status == Message_status::completed)
        keep_http_account_();
    end_sign_in_();
    message_.status = status;
    message_.response = reply_bytes_;
}

// `reply_bytes_` must already tell the reason; the overload below sets it first.
void Connect_message_sm::fail_() const {
    throw Failed();
}

void Connect_message_sm::fail_(const ServiceError& error) {
    reply_bytes_ = error.toJson().toUtf8();
    fail_();
}

void Connect_message_sm::fail_for_former_user_() {
    fail_(Identity_manager_impl::error_of_ended_request());
}

// What has come is from somebody else than the service, such as the page to sign in to a public
// network. So it is worth asking again, as after any failure of the network.
void Connect_message_sm::fail_without_answer_(const char* reason) {
    // Both flags are set by hand, since a reply did arrive and `send_` may have cleared them.
    message_.unanswered = message_.lost = true;
    const QString text = message_.is_web_page ? NetworkUtility::webPageText : reason;
    fail_({QNetworkReply::UnknownContentError, text, text});
}

// The request's URL as the identity manager and the application get to see it.
QString Connect_message_sm::resource_() const {
    // Cached sign-ins are looked up by this, so requests that differ only in their query share
    // one: `/a/MapServer?f=json` becomes `/a/MapServer`. It also keeps parameters and user names
    // out.
    return message_.url.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo);
}

} // namespace VorlRuntimeQt
