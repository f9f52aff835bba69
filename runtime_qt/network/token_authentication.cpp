// How a request gets a token of its own, and goes out with that.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/credentials/sign_in_refusals.h"
#include "runtime_qt/network/transport/urls.h"
#include "service_addresses.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"

#include <QRegularExpression>

namespace VorlRuntimeQt {
namespace {

QUrl on_server_of(const QUrl& url, const QString& encoded_path) {
    QUrl result = url.adjusted(QUrl::RemoveQuery | QUrl::RemoveFragment);
    result.setPath(encoded_path, QUrl::TolerantMode);
    return result;
}

QStringList path_pieces_of(const QUrl& url) {
    return url.path(QUrl::FullyEncoded).split(u'/', Qt::SkipEmptyParts);
}

QUrl info_page_of(const QUrl& service) {
    QStringList pieces = path_pieces_of(service);
    if (const int rest = pieces.indexOf("rest"); rest >= 0)
        pieces = pieces.mid(0, rest + 1) << "info";
    return on_server_of(service, u'/' + pieces.join(u'/'));
}

constexpr char no_information[] = "The server's information page is no JSON object.";

// Some token services answer with nothing but the token, a single word. Empty for all else, such as
// a page.
QString token_in(const QByteArray& reply) {
    static const QRegularExpression word(R"(^[!#-;=?-Z\\^-z|~]+$)"); // no markup and no JSON
    const QString text = QString::fromUtf8(reply).trimmed().remove("\r\n");
    return word.match(text).hasMatch() ? text : QString();
}

bool is_standard_token_service(const QUrl& url) {
    static const QRegularExpression path(
        R"(^(/(?!sharing/)[\w-][\w.-]*)*/sharing/(rest/)?generateToken$)",
        QRegularExpression::CaseInsensitiveOption);
    return !url.hasQuery() && path.match(url.path(QUrl::FullyEncoded)).hasMatch();
}

bool is_borrowed(const Credential_values& values) {
    return !values.token.isEmpty() && values.token == values.borrowed_token;
}

} // namespace

// Gets a token and sends the request with it.
Job<> Connect_message_sm::authentication_required(Http_request request) {
    const auto is_taken = [](Reply_code code) {
        return code == Reply_code::ok || code == Reply_code::bad_request;
    };
    if (take_given_token_()) {
        const Reply_code code = co_await send_(with_token_(request));
        if (is_taken(code))
            co_return;
        if (code != Reply_code::invalid_token && code != Reply_code::authentication_required)
            fail_();
        refused_tokens_.append(token_.value);
    }
    refusal_ = reply_bytes_;
    own_sign_in_ = message_.credentials ? identities_().origin_of(message_.credentials) : nullptr;
    co_await begin_sign_in_();
    co_await renew_server_sign_in_();
    co_await info_page();
    take_portal_token_();
    if (!portal_token_)
        co_await renew_portal_sign_in_();
    for (;;) {
        co_await get_token_();
        const Reply_code code = co_await send_(with_token_(request));
        if (is_taken(code))
            co_return;
        if (code != Reply_code::invalid_token)
            fail_();
        invalid_token();
    }
}

// Credentials that hold nothing but a token have no way to sign in: the token is all they offer. An
// OAuth client has another, which is left for when nobody takes the token that it was given.
bool Connect_message_sm::take_given_token_() {
    const Credential_values given = own_();
    if (is_borrowed(given)) {
        message_.credentials->discard_token(given.token);
        return false;
    }
    const bool is_own_sign_in = given.is_oauth() && given.token != given.given_token;
    if (given.has_account() || is_own_sign_in || !given.has_valid_token() ||
        refused_tokens_.contains(given.token))
        return false;
    token_ = {given.token, given.referer, given.token_expiry, given.ssl_required || moved_to_https_,
              identities_().origin_of(message_.credentials)};
    return true;
}

// Finds the token service, and the portal that the server belongs to.
Job<> Connect_message_sm::info_page() {
    identities_().begin_at(message_.url, message_.credentials);
    const Credential_values values = own_();
    token_service_ = QUrl(values.token_service_url);
    owning_system_ = values.owning_system_URL;
    is_token_service_guessed_ = false;
    info_failure_.clear();
    if (token_service_.isEmpty() || values.is_oauth())
        co_await read_info_page_();
    if (is_https(message_.url) || probe_with_https_)
        token_service_ = with_https(token_service_);
    if (message_.credentials) {
        message_.credentials->set_authentication_type(AuthenticationType::Token);
        message_.credentials->update_at(message_.url, [&](Server_sign_in& sign_in) {
            sign_in.owning_system_URL = owning_system_;
        });
    }
}

Job<> Connect_message_sm::read_info_page_() {
    QByteArray failure; // by http
    bool is_lost = false, is_unanswered = false;
    for (;;) {
        // The answer says where the password goes. So it never comes by less than the request did,
        // nor from a site that the server redirects to.
        const QUrl page = info_page_of(message_.url);
        Http_request request(probe_with_https_ ? with_https(page) : page, message_.credentials);
        AddUrlQueryItem(request.url, "f", "json");
        request.obey_post_switch();
        request.redirects = Http_request::Redirects::home_only;
        request.is_light = true;
        const Reply_code code = co_await send_(request);
        if (code == Reply_code::ok)
            break;
        ServiceError error;
        error.fromJson(QString::fromUtf8(reply_bytes_));
        if (code == Reply_code::bad_request && error.isEmpty())
            fail_without_answer_(no_information);
        const bool unreachable =
            code == Reply_code::ssl_error || (code == Reply_code::network_error &&
                                              error.code() != QNetworkReply::InsecureRedirectError);
        if (!failure.isEmpty()) { // the service itself is reached by http
            reply_bytes_ = failure;
            message_.lost = is_lost;
            message_.unanswered = is_unanswered;
            message_.certificate_refused = false;
        }
        if (!unreachable || probe_with_https_ || is_https(message_.url))
            fail_();
        failure = reply_bytes_;
        is_lost = message_.lost;
        is_unanswered = message_.unanswered;
        probe_with_https_ = true;
    }
    if (reply_bytes_.isEmpty() || reply_bytes_.left(15).contains("\"error\"")) {
        token_service_ =
            on_server_of(message_.url, u'/' + path_pieces_of(message_.url).value(0) + "/tokens");
        is_token_service_guessed_ = true;
        if (message_.lost && reply_bytes_.isEmpty())
            info_failure_ =
                ServiceError(-1, "The server's information page is empty.", {}).toJson().toUtf8();
        else if (message_.lost)
            info_failure_ = reply_bytes_;
        co_return;
    }
    QVariantMap page;
    if (!JSON_helper::load_JSON_utf8(page, reply_bytes_))
        fail_without_answer_(no_information);
    token_service_ = QUrl(page.value("authInfo").toMap().value("tokenServicesUrl").toString());
    owning_system_ = page.value("owningSystemUrl", owning_system_).toString();
}

// Signs in. `token_` is then what the service wants.
Job<> Connect_message_sm::get_token_() {
    for (;;) {
        QUrl issuer;
        if (!portal_token_ && message_.credentials.values().is_oauth()) {
            issuer = co_await sign_in_with_oauth_();
        } else {
            if (!co_await sign_in_at_token_service_())
                continue; // without the portal's token
            issuer = token_service_;
        }
        const bool is_portals_own = message_.credentials && !portal_token_ &&
                                    is_at_portal_(issuer) && is_at_portal_(token_service_);
        store_token_(is_portals_own ? QUrl(owning_system_) : message_.url);
        if (!is_portals_own)
            co_return;

        if (identities_().auto_cache_credentials()) {
            const QUrl portal(owning_system_);
            identities_().set_credential(
                message_.credentials, (is_https(issuer) ? with_https(portal) : portal).toString());
        }
        if (renewing_ == Renewing::portal)
            co_return;
        portal_token_ = token_; // and now the server's
        portal_token_->https_only |= is_https(issuer);
    }
}

// For an account, or for the portal's token. False if nobody takes that any more, or here.
Job<bool> Connect_message_sm::sign_in_at_token_service_() {
    const Credential_values shown = own_();
    co_await confirm_token_service_();
    const Http_request request = token_request_();
    Reply_code code = Reply_code::authentication_required;
    // Whoever answers by http also names the token service.
    const bool is_open = !is_https(message_.url) && shows_account_();
    const QString username = shown.has_account() ? shown.username : QString();
    const bool is_withheld =
        is_open && identities_().withhold_password(message_.url, username, token_service_);
    if (is_withheld) {
        forget_token_service_();
        fail_for_want_of_info_page_();
    }
    if (!is_withheld && (portal_token_ || shown.has_account()))
        code = co_await send_(request);
    else // there is nothing to sign in with
        reply_bytes_ = refusal_;
    // A server can lie beside a portal that it doesn't belong to. Then it wants the account itself.
    const bool is_token_withdrawn = code == Reply_code::invalid_token && portal_sign_in_;
    if (portal_token_ && code != Reply_code::ok && !message_.lost && !is_token_withdrawn &&
        is_at_portal_(message_.url) && shown.has_account() && !shown.is_oauth()) {
        owning_system_.clear();
        portal_token_.reset();
        portal_sign_in_.reset();
        co_return false;
    }
    if (code == Reply_code::authentication_required || code == Reply_code::credentials_rejected) {
        co_await invalid_credentials();
        throw Begin_anew();
    }
    if (is_token_withdrawn) {
        forget_portal_token_();
        co_await renew_portal_sign_in_();
        co_return false;
    }
    const QByteArray& answer = status_ < 400 ? reply_bytes_ : error_body_;
    if (!portal_token_ && shown.has_account() && refuses_account(status_, answer)) {
        if (renewing_ == Renewing::nothing)
            sign_in_ = {reply_bytes_, shown.username, shown.password};
        identities_().forget_refused_answer(message_.credentials, shown);
        fail_for_want_of_sign_in_();
    }
    if (code != Reply_code::ok) {
        fail_for_want_of_info_page_();
        fail_();
    }
    co_await token_server();
    // The next user may have given his account meanwhile, and is not to get the token of this one.
    if (const Credential_values now = own_();
        now.username != shown.username || now.password != shown.password)
        throw Begin_anew();
    if (is_open && shown.has_account() && is_https(token_service_))
        identities_().note_hidden_password(message_.url, username, token_service_);
    co_return true;
}

// Anybody on the way can answer in the place of a server that is asked by http. So it has to name
// by https which other host gets the password.
Job<> Connect_message_sm::confirm_token_service_() {
    const Credential_values values = own_();
    const bool is_at_home = renewing_ == Renewing::portal ||
                            token_service_.host() == message_.url.host() ||
                            token_service_ == QUrl(values.given_token_service);
    if (is_https(message_.url) || is_at_home || !values.has_account() || !shows_account_())
        co_return;
    probe_with_https_ = true;
    bool is_confirmed = false;
    try {
        co_await read_info_page_();
        is_confirmed = true;
    } catch (const Failed&) {
    }
    probe_with_https_ = is_confirmed;
    if (!is_confirmed) {
        message_.unanswered = message_.lost = false;
        fail_(
            {499, "Token required",
             "The server has an http address, and so its token service can't be at another host."});
    }
    token_service_ = with_https(token_service_);
}

// Does nothing if there was one. Otherwise the guess was wrong, and the page may come next time.
void Connect_message_sm::fail_for_want_of_info_page_() {
    if (info_failure_.isEmpty())
        return;
    reply_bytes_ = info_failure_;
    message_.unanswered = message_.lost = true;
    fail_();
}

Http_request Connect_message_sm::token_request_() {
    if (!FileUtility::isUrl(token_service_))
        fail_({499, "Token required", "The server names no token service."});
    if (is_at_portal_(token_service_))
        check_portals_token_service_();
    if (portal_token_ && portal_token_->https_only)
        token_service_ = with_https(token_service_);

    const Credential_values values = own_();
    if (message_.credentials && !values.is_oauth() && !is_token_service_guessed_) {
        message_.credentials->update_at(place_(), [&](Server_sign_in& sign_in) {
            sign_in.token_service_url = token_service_.toString();
        });
    }

    const QString referer = ServiceAddresses::runtime_referer;
    const bool shows_account = shows_account_();
    QUrl url = token_service_;
    if (shows_account && values.has_account()) {
        AddUrlQueryItem(url, "username", values.username);
        AddUrlQueryItem(url, "password", values.password);
    }
    AddUrlQueryItem(url, "clientid", "ref." + referer);
    AddUrlQueryItem(url, "_servicesUrl", "1");
    AddUrlQueryItem(url, "request", "gettoken");
    if (token_service_.toString().endsWith("generateToken")) {
        if (portal_token_) {
            AddUrlQueryItem(url, "token", portal_token_->value);
            AddUrlQueryItem(url, "serverUrl",
                            Identity_manager_impl::server_context_for_resource(resource_()));
        }
        AddUrlQueryItem(url, "referer", referer);
    }
    AddUrlQueryItem(url, "f", "json");

    Http_request request(url, shows_account ? message_.credentials : Shared_credentials());
    request.referer = portal_token_ ? portal_token_->referer : values.referer;
    request.method = Http_request::Method::post_query;
    request.redirects = Http_request::Redirects::home_only;
    request.is_light = true;
    return request;
}

// Whoever made a map chose its servers, and any of them can name an address at the user's portal.
// Sent there with the user's token, a request would do what the address says, such as delete an
// item. So only what is a token service for certain gets that, or what the portal itself has named.
void Connect_message_sm::check_portals_token_service_() {
    if (is_standard_token_service(token_service_))
        return;
    bool is_secure = false;
    for (const Identity_manager_impl::Entry& portal :
         {identities_().entry(owning_system_), identities_().renewable_entry(owning_system_)}) {
        const Credential_values known = portal.values();
        is_secure |= portal.secure || known.ssl_required;
        if (!known.token_service_url.isEmpty() && !known.owning_system_URL.isEmpty() &&
            with_https(QUrl(known.token_service_url)) == with_https(token_service_)) {
            owning_system_ = known.owning_system_URL;
            return;
        }
    }
    // The portal's own host may name what it likes, unless anybody on the way could speak for it.
    if (!SecretUtility::mayReceiveSecretOf(with_https(message_.url), with_https(token_service_)) ||
        (is_secure && !is_https(message_.url)))
        fail_({499, "Token required", "The server names no token service of its portal."});
}

// Reads the reply to that.
Job<> Connect_message_sm::token_server() {
    QVariantMap reply;
    JSON_helper::load_JSON_utf8(reply, reply_bytes_);
    if (reply.contains("error"))
        fail_();

    token_ = {};
    token_.referer = ServiceAddresses::runtime_referer;
    token_.value = reply.isEmpty() ? token_in(reply_bytes_) : reply.value("token").toString();
    if (const qint64 expires = reply.value("expires").toLongLong(); expires > 0)
        token_.expiry =
            QDateTime::fromMSecsSinceEpoch(expires, Qt::UTC).addSecs(clock_lead_.count());
    // A portal that allows http doesn't know how its own token has come.
    token_.https_only = reply.value("ssl").toBool() || (portal_token_ && portal_token_->https_only);
    if (token_.value.isEmpty())
        fail_without_answer_("The token service's reply holds no token.");
    if (portal_token_ && !is_at_portal_(message_.url) && co_await may_be_token_of_user_())
        fail_({499, "Token required", "The portal has no token for this server."});
}

// A portal that ignores which server asks hands out a token of the user's own, with which that
// server could act as the user. The portal itself takes such a token, and no server's. So only its
// refusal shows that it is none: a portal that is busy says nothing of that.
Job<bool> Connect_message_sm::may_be_token_of_user_() {
    if (token_.value == portal_token_->value)
        co_return true;
    // The server chose both addresses, but only the token service's has been seen to work.
    const QString path = token_service_.path(QUrl::FullyEncoded);
    const int sharing = path.indexOf("/sharing/", 0, Qt::CaseInsensitive);
    const QUrl portal =
        sharing < 0 ? QUrl(owning_system_) : on_server_of(token_service_, path.left(sharing));
    Http_request request(with_path_appended(portal, "/sharing/rest/community/self"), nullptr);
    AddUrlQueryItem(request.url, "f", "json");
    request.add_token(token_.value, token_.https_only);
    request.referer = token_.referer;
    request.redirects = Http_request::Redirects::home_only;
    request.is_light = true;
    const Reply_code code = co_await send_(request);
    if (code == Reply_code::invalid_token || code == Reply_code::authentication_required)
        co_return false;
    if (code == Reply_code::network_error || code == Reply_code::ssl_error)
        fail_();
    QVariantMap reply;
    if (!JSON_helper::load_JSON_utf8(reply, reply_bytes_))
        fail_without_answer_("The portal's answer is no JSON object.");
    if (reply.contains("error"))
        fail_();
    co_return true;
}

// Keeps the token in the credentials, unless the user it is for has signed out meanwhile.
void Connect_message_sm::store_token_(const QUrl& server) {
    if ((portal_sign_in_ && *portal_sign_in_) || (own_sign_in_ && *own_sign_in_))
        end_for_former_user_();
    // What a server gives by https never goes to it by http, whichever address comes next.
    const bool gives_by_https =
        is_https(token_service_) && SecretUtility::mayReceiveSecretOf(token_service_, message_.url);
    token_.https_only |=
        is_https(message_.url) || moved_to_https_ || probe_with_https_ || gives_by_https;
    if (!message_.credentials)
        return;
    store_sign_in_(
        portal_sign_in_ ? portal_sign_in_ : own_sign_in_, server, [&](Credential_values& values) {
            values.token = token_.value;
            values.referer = token_.referer;
            values.token_expiry = token_.expiry;
            values.ssl_required = token_.https_only;
            values.authentication_type = AuthenticationType::Token;
            if (!values.asked_sites.isEmpty() && !values.asked_sites.contains(site_of(server)))
                values.asked_sites.append(site_of(server));
            if (!values.is_oauth()) {
                values.token_service_url = token_service_.toString();
                values.owning_system_URL = owning_system_;
            }
            // These credentials may be the portal's cached ones, and its next server needs that
            // token.
            values.portal_token = portal_token_ ? portal_token_->value : QString();
            values.portal_token_expiry = portal_token_ ? portal_token_->expiry : QDateTime();
        });
    token_.origin = identities_().origin_of(message_.credentials);
}

void Connect_message_sm::store_sign_in_(const Identity_manager_impl::Origin& origin,
                                        const QUrl& server,
                                        const std::function<void(Credential_values&)>& change) {
    if (!identities_().store_sign_in(message_.credentials, origin, server, change))
        end_for_former_user_();
}

// The next sign-in asks the server's information page anew.
void Connect_message_sm::forget_token_service_() {
    if (message_.credentials.values().is_oauth())
        return;
    message_.credentials->update_at(
        place_(), [](Server_sign_in& sign_in) { sign_in.token_service_url.clear(); });
}

// The service has refused a new token. Fails, unless another may do better.
void Connect_message_sm::invalid_token() {
    if (message_.credentials) {
        message_.credentials->discard_token(token_.value);
        if (message_.credentials->values().is_oauth())
            return invalid_oauth_token_();
        forget_token_service_();
    }
    fail_();
}

void Connect_message_sm::secured_service() {
    if (identities_().auto_cache_credentials() && message_.credentials && !is_borrowed(own_())) {
        const QUrl resource(resource_());
        identities_().set_credential(
            message_.credentials, (token_.https_only ? with_https(resource) : resource).toString());
    }
    end_sign_in_();
}

} // namespace VorlRuntimeQt
