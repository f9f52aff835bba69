// How a request finds or obtains a token, and asks the application for an account.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/credentials/sign_in_refusals.h"
#include "runtime_qt/network/transport/urls.h"
#include "service_addresses.h"
#include "utility_qt/file_utility.h"

#include <QRegularExpression>

#include <limits>

namespace VorlRuntimeQt {
namespace {

// Other requests may keep caching tokens that this one's service refuses.
constexpr int max_refused_tokens = 3;

Identity_manager_impl& identities() {
    return *Identity_manager_impl::instance_impl();
}

bool is_in_hosted_portal_domain(const QUrl& url) {
    const QString domain = ServiceAddresses::portal_domain;
    return !domain.isEmpty() &&
           (u'.' + url.host()).endsWith(domain.startsWith(u'.') ? domain : u'.' + domain);
}

bool is_same_site(const QUrl& a, const QUrl& b) {
    const auto unusual_port = [](const QUrl& url) {
        return url.port() == (is_https(url) ? 443 : 80) ? -1 : url.port();
    };
    return unusual_port(a) == unusual_port(b) &&
           Identity_manager_impl::cache_key_for_server_context(a.host()) ==
               Identity_manager_impl::cache_key_for_server_context(b.host());
}

// Some token services answer with nothing but the token, a single word. Empty for all else, such as
// a page.
QString token_in(const QByteArray& reply) {
    static const QRegularExpression word(R"(^[!#-;=?-Z\\^-z|~]+$)"); // no markup and no JSON
    const QString text = QString::fromUtf8(reply).trimmed().remove("\r\n");
    return word.match(text).hasMatch() ? text : QString();
}

int challenge_milliseconds() {
    const qint64 milliseconds = identities().challenge_timeout_seconds() * qint64{1000};
    return static_cast<int>(qMin<qint64>(milliseconds, std::numeric_limits<int>::max()));
}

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

// Whoever made a map chose the addresses of its pictures, and a server may take an edit or a
// deletion from such an address too. So only what can be nothing but a picture is fetched as the
// user.
bool is_plain_picture(const QUrl& url) {
    static const QRegularExpression picture(R"(/images/[^/]+$|\.(png|jpe?g|gif|bmp|svg)$)",
                                            QRegularExpression::CaseInsensitiveOption);
    return !url.hasQuery() && picture.match(url.path()).hasMatch();
}

bool is_borrowed(const Credential_values& values) {
    return !values.token.isEmpty() && values.token == values.borrowed_token;
}

void take_over_sign_in(Credential_values& values, const Credential_values& cached) {
    if (!cached.referer.isEmpty()) {
        values.token = cached.token;
        values.referer = cached.referer;
        values.token_expiry = cached.token_expiry;
        values.portal_token = cached.portal_token;
        values.portal_token_expiry = cached.portal_token_expiry;
    }
    values.authentication_type = cached.authentication_type;
    values.ssl_required = cached.ssl_required;
    if (values.is_oauth() != cached.is_oauth())
        return; // the two kinds of token service do not understand each other's requests
    values.token_service_url = cached.token_service_url;
    values.owning_system_URL = cached.owning_system_URL; // or they would find no portal's sign-in
    if (values.is_oauth()) {
        values.username = cached.username;
        values.refresh_token = cached.refresh_token;
        values.device_id = cached.device_id;
        values.sharing_url = cached.sharing_url;
    }
}

} // namespace

void Connect_message_sm::begin_attempt_() {
    tried_ = message_.credentials.values();
    sign_in_ = {};
    token_ = {};
    portal_token_.reset();
    portal_sign_in_.reset();
    is_credential_cached_ = false;
    others_ = std::make_unique<Wait>();
    const auto on_over = [this, own = server_()](const QString& server,
                                                 const Identity_manager_impl::Sign_in& outcome) {
        if (server != own)
            return;
        others_sign_in_ = outcome;
        others_->end();
    };
    connect(&identities(), &Identity_manager_impl::sign_in_over, others_.get(), on_over);
    connect(&identities(), &Identity_manager_impl::credential_cached, others_.get(),
            [this] { is_credential_cached_ = true; });
}

bool Connect_message_sm::check_for_cached_credential_() {
    if (!message_.may_sign_in && !is_plain_picture(message_.url))
        return false;
    const Identity_manager_impl::Entry entry = identities().entry(resource_());
    if (!entry.credentials || refused_tokens_.size() >= max_refused_tokens)
        return false;
    const bool borrows = message_.credentials && message_.credentials != entry.credentials;
    const Identity_manager_impl::Origin origin = identities().origin_of(entry.credentials);
    Credential_values cached = entry.credentials->values();
    if (!cached.has_valid_token()) {
        entry.credentials->discard_token(cached.token);
        identities().remove_stale_credential(resource_(), cached.token);
        return false;
    }
    if (Identity_manager_impl::names_another_user(message_.credentials.values(), cached))
        return false;
    cached.ssl_required |= entry.secure && !is_https(message_.url);
    if (borrows) {
        const auto borrow = [&](Credential_values& values) {
            take_over_sign_in(values, cached);
            values.borrowed_token = cached.token;
        };
        if (!identities().store_sign_in(message_.credentials, origin, borrow))
            return false;
    } else if (message_.credentials && cached.ssl_required) {
        message_.credentials->set_ssl_required(true); // their tiles follow suit
    }
    token_ = {cached.token, cached.referer, cached.token_expiry, cached.ssl_required, origin};
    return true;
}

void Connect_message_sm::invalid_cached_token() {
    refused_tokens_.append(token_.value);
    identities().remove_stale_credential(resource_(), token_.value);
    if (message_.credentials) {
        message_.credentials->discard_token(token_.value);
        message_.credentials->update([&](Credential_values& values) {
            if (!values.is_oauth())
                values.token_service_url.clear();
        });
    }
}

// Credentials that hold nothing but a token have no way to sign in: the token is all they offer.
bool Connect_message_sm::take_given_token_() {
    const Credential_values given = message_.credentials.values();
    if (is_borrowed(given)) {
        message_.credentials->discard_token(given.token);
        return false;
    }
    if (given.has_account() || given.is_oauth() || !given.has_valid_token() ||
        refused_tokens_.contains(given.token))
        return false;
    token_ = {given.token, given.referer, given.token_expiry, given.ssl_required || moved_to_https_,
              identities().origin_of(message_.credentials)};
    return true;
}

// Gets a token and sends the request with it. False if there is reason to begin anew: another
// request has signed in meanwhile, or the application has named another account.
Job<bool> Connect_message_sm::authentication_required(Http_request request) {
    const auto is_taken = [](Reply_code code) {
        return code == Reply_code::ok || code == Reply_code::bad_request;
    };
    if (take_given_token_()) {
        const Reply_code code = co_await send_(with_token_(request));
        if (is_taken(code))
            co_return true;
        if (code != Reply_code::invalid_token && code != Reply_code::authentication_required)
            fail_();
        refused_tokens_.append(token_.value);
    }
    refusal_ = reply_bytes_;
    own_sign_in_ = message_.credentials ? identities().origin_of(message_.credentials) : nullptr;
    if (!co_await begin_sign_in_())
        co_return false;
    if (co_await renew_server_sign_in_())
        co_return false;
    co_await info_page();
    take_portal_token_();
    if (!portal_token_ && co_await renew_portal_sign_in_())
        co_return false;
    while (co_await get_token_()) {
        const Reply_code code = co_await send_(with_token_(request));
        if (is_taken(code))
            co_return true;
        if (code != Reply_code::invalid_token)
            fail_();
        invalid_token();
    }
    co_return false;
}

// Finds the token service, and the portal that the server belongs to.
Job<> Connect_message_sm::info_page() {
    const Credential_values values = message_.credentials.values();
    token_service_ = QUrl(values.token_service_url);
    owning_system_ = values.owning_system_URL;
    if (token_service_.isEmpty() || values.is_oauth())
        co_await read_info_page_();
    if (is_https(message_.url) || probe_with_https_)
        token_service_ = with_https(token_service_);
    if (message_.credentials) {
        message_.credentials->set_authentication_type(AuthenticationType::Token);
        message_.credentials->set_owning_system_URL(owning_system_);
    }
}

Job<> Connect_message_sm::read_info_page_() {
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
        const bool unreachable =
            code == Reply_code::ssl_error || (code == Reply_code::network_error &&
                                              error.code() != QNetworkReply::InsecureRedirectError);
        if (!unreachable || probe_with_https_ || is_https(message_.url))
            fail_();
        probe_with_https_ = true;
    }
    if (reply_bytes_.isEmpty() || reply_bytes_.left(15).contains("\"error\"")) {
        token_service_ =
            on_server_of(message_.url, u'/' + path_pieces_of(message_.url).value(0) + "/tokens");
        co_return;
    }
    QVariantMap page;
    if (!JSON_helper::load_JSON_utf8(page, reply_bytes_) && page.isEmpty())
        fail_without_answer_("The server's information page is no JSON object.");
    token_service_ = QUrl(page.value("authInfo").toMap().value("tokenServicesUrl").toString());
    owning_system_ = page.value("owningSystemUrl", owning_system_).toString();
}

// Any server can claim any portal as its owner. The claim counts only for what lies at that portal,
// or a server could have the portal's token sent to itself, or plant its own in the cache.
bool Connect_message_sm::is_at_portal_(const QUrl& url) const {
    const QUrl portal(owning_system_);
    return !owning_system_.isEmpty() &&
           (is_same_site(url, portal) ||
            (is_in_hosted_portal_domain(url) && is_in_hosted_portal_domain(portal)));
}

Identity_manager_impl::Entry Connect_message_sm::portal_credential_() const {
    return ignore_cached_portal_ ? Identity_manager_impl::Entry()
                                 : if_of_portal_(identities().entry(owning_system_));
}

Identity_manager_impl::Entry
Connect_message_sm::if_of_portal_(const Identity_manager_impl::Entry& entry) const {
    if (!is_at_portal_(token_service_))
        return {};
    const QUrl owner(entry.credentials.values().owning_system_URL);
    const bool is_anothers = Identity_manager_impl::names_another_user(
        message_.credentials.values(), entry.credentials.values());
    return !is_anothers && is_same_site(owner, QUrl(owning_system_))
               ? entry
               : Identity_manager_impl::Entry();
}

// Takes the portal's token if somebody has signed in there: it can be exchanged for one of the
// server.
void Connect_message_sm::take_portal_token_() {
    const Identity_manager_impl::Entry portal = portal_credential_();
    if (!portal.credentials)
        return;
    portal_sign_in_ = identities().origin_of(portal.credentials);
    const Credential_values values = portal.credentials->values();
    if (const QString token = values.valid_portal_token(); !token.isEmpty()) {
        portal_token_ = {token, values.referer,
                         values.portal_token.isEmpty() ? values.token_expiry
                                                       : values.portal_token_expiry,
                         portal.secure || values.ssl_required};
        return;
    }
    if (!values.has_valid_token())
        portal.credentials->discard_token(values.token);
    identities().remove_stale_credential(owning_system_, values.token);
    portal_sign_in_.reset();
}

// Whoever has no account goes on with the sign-in that he has borrowed. Once its token is not taken
// any more, the credentials that it belongs to get themselves another, and the request begins anew
// with that. False if they can't: then it is time to ask for an account.
Job<bool> Connect_message_sm::renew_sign_in_(Renewing whose, Identity_manager_impl::Entry entry,
                                             QString url) {
    const Credential_values own = message_.credentials.values();
    if (!entry.credentials || own.has_account() || own.is_oauth() ||
        std::ranges::count(renewed_, entry.credentials) > 0)
        co_return false;
    renewed_.push_back(entry.credentials);

    const Identity_manager_impl::Origin origin = identities().origin_of(entry.credentials);
    const Shared_credentials borrower = std::exchange(message_.credentials, entry.credentials);
    const Identity_manager_impl::Origin own_sign_in = std::exchange(own_sign_in_, origin);
    renewing_ = whose;
    bool is_renewed = false;
    try {
        if (whose == Renewing::server) {
            co_await info_page();
            take_portal_token_();
        }
        is_renewed = co_await get_token_();
    } catch (const Failed&) { // the reply says why
    }
    renewing_ = Renewing::nothing;
    message_.credentials = borrower;
    own_sign_in_ = own_sign_in;
    portal_token_.reset();
    portal_sign_in_.reset();

    if (is_renewed) {
        const QUrl resource(url);
        identities().set_credential(entry.credentials,
                                    (entry.secure ? with_https(resource) : resource).toString());
        co_return true;
    }
    if (*origin || message_.lost)
        fail_();
    if (identities().renewable_entry(url).credentials == entry.credentials)
        identities().remove_credential(url); // too many wrong passwords lock an account
    co_return false;
}

Job<bool> Connect_message_sm::renew_server_sign_in_() {
    const Identity_manager_impl::Entry server = identities().renewable_entry(resource_());
    if (server.secure && !is_https(message_.url)) // anybody on the way could name a token service
        co_return false;
    co_return co_await renew_sign_in_(Renewing::server, server, resource_());
}

Job<bool> Connect_message_sm::renew_portal_sign_in_() {
    const Identity_manager_impl::Entry portal =
        if_of_portal_(identities().renewable_entry(owning_system_));
    if (portal.secure)
        token_service_ = with_https(token_service_);
    const bool is_renewed = co_await renew_sign_in_(Renewing::portal, portal, owning_system_);
    ignore_cached_portal_ &= !is_renewed;
    co_return is_renewed;
}

// The portal has withdrawn its token before its time.
void Connect_message_sm::forget_portal_token_() {
    if (const Shared_credentials portal = portal_credential_().credentials) {
        identities().remove_stale_credential(owning_system_, portal->token());
        portal->discard_token(portal_token_->value);
    }
    portal_token_.reset();
    portal_sign_in_.reset();
    ignore_cached_portal_ = true;
}

// Signs in. `token_` is then what the service wants. False as above.
Job<bool> Connect_message_sm::get_token_() {
    for (;;) {
        QUrl issuer;
        if (!portal_token_ && message_.credentials.values().is_oauth()) {
            issuer = co_await sign_in_with_oauth_();
        } else {
            const Credential_values shown = message_.credentials.values();
            const Http_request request = token_request_();
            Reply_code code = Reply_code::authentication_required;
            if (portal_token_ || message_.credentials.values().has_account())
                code = co_await send_(request);
            else // there is nothing to sign in with
                reply_bytes_ = refusal_;
            if (code == Reply_code::authentication_required ||
                code == Reply_code::credentials_rejected) {
                co_await invalid_credentials();
                co_return false;
            }
            if (code == Reply_code::invalid_token && portal_sign_in_) {
                forget_portal_token_();
                if (co_await renew_portal_sign_in_())
                    co_return false;
                continue;
            }
            if (!portal_token_ && shown.has_account() && refuses_account_()) {
                if (renewing_ == Renewing::nothing)
                    sign_in_ = {reply_bytes_, shown.username, shown.password};
                identities().forget_refused_answer(message_.credentials, shown);
                fail_for_want_of_sign_in_();
            }
            if (code != Reply_code::ok)
                fail_();
            co_await token_server();
            issuer = token_service_;
        }
        store_token_();
        const bool is_portals_own = message_.credentials && !portal_token_ &&
                                    is_at_portal_(issuer) && is_at_portal_(token_service_);
        if (!is_portals_own)
            co_return true;

        if (identities().auto_cache_credentials()) {
            const QUrl portal(owning_system_);
            identities().set_credential(
                message_.credentials, (is_https(issuer) ? with_https(portal) : portal).toString());
        }
        if (renewing_ == Renewing::portal)
            co_return true;
        portal_token_ = token_;
        portal_token_->https_only |= is_https(issuer);
    }
}

Http_request Connect_message_sm::token_request_() {
    if (!FileUtility::isUrl(token_service_))
        fail_({499, "Token required", "The server names no token service."});
    if (portal_token_ && portal_token_->https_only)
        token_service_ = with_https(token_service_);

    const Credential_values values = message_.credentials.values();
    if (message_.credentials && !values.is_oauth())
        message_.credentials->set_token_service_url(token_service_.toString());

    const QString referer = ServiceAddresses::runtime_referer;
    const bool shows_account = !portal_token_ || is_in_hosted_portal_domain(QUrl(owning_system_));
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
    token_.https_only = reply.value("ssl").toBool();
    if (token_.value.isEmpty())
        fail_without_answer_("The token service's reply holds no token.");
    if (portal_token_ && !is_at_portal_(message_.url) && co_await is_token_of_user_())
        fail_({499, "Token required", "The portal has no token for this server."});
}

// A portal that ignores which server asks hands out a token of the user's own, with which that
// server could act as the user. The portal itself takes such a token, and no server's.
Job<bool> Connect_message_sm::is_token_of_user_() {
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
    if (code == Reply_code::network_error || code == Reply_code::ssl_error)
        fail_();
    QVariantMap reply;
    if (!JSON_helper::load_JSON_utf8(reply, reply_bytes_))
        fail_without_answer_("The portal's answer is no JSON object.");
    co_return reply.contains("username");
}

void Connect_message_sm::store_sign_in_(const Identity_manager_impl::Origin& origin,
                                        const std::function<void(Credential_values&)>& change) {
    if (!identities().store_sign_in(message_.credentials, origin, change))
        fail_(Identity_manager_impl::signed_out_error());
}

// Keeps the token in the credentials, unless the user it is for has signed out meanwhile.
void Connect_message_sm::store_token_() {
    if ((portal_sign_in_ && *portal_sign_in_) || (own_sign_in_ && *own_sign_in_))
        fail_(Identity_manager_impl::signed_out_error());
    token_.https_only |= moved_to_https_;
    if (!message_.credentials)
        return;
    store_sign_in_(
        portal_sign_in_ ? portal_sign_in_ : own_sign_in_, [&](Credential_values& values) {
            values.token = token_.value;
            values.referer = token_.referer;
            values.token_expiry = token_.expiry;
            values.ssl_required = token_.https_only;
            values.authentication_type = AuthenticationType::Token;
            // These credentials may be the portal's cached ones, and its next server needs that
            // token.
            values.portal_token = portal_token_ ? portal_token_->value : QString();
            values.portal_token_expiry = portal_token_ ? portal_token_->expiry : QDateTime();
        });
    token_.origin = identities().origin_of(message_.credentials);
}

void Connect_message_sm::secured_service() {
    if (identities().auto_cache_credentials() && message_.credentials &&
        !is_borrowed(message_.credentials.values())) {
        const QUrl resource(resource_());
        identities().set_credential(
            message_.credentials, (token_.https_only ? with_https(resource) : resource).toString());
    }
    end_sign_in_();
}

// The service has refused a new token. Fails, unless another may do better.
void Connect_message_sm::invalid_token() {
    if (message_.credentials) {
        message_.credentials->discard_token(token_.value);
        if (message_.credentials->values().is_oauth())
            return invalid_oauth_token_();
        message_.credentials->set_token_service_url({});
    }
    fail_();
}

// What the token service has answered to an account.
bool Connect_message_sm::refuses_account_() const {
    return refuses_account(status_, status_ < 400 ? reply_bytes_ : error_body_);
}

// Returns when there is another account to begin anew with, or fails.
Job<> Connect_message_sm::invalid_credentials() {
    if (renewing_ != Renewing::nothing)
        fail_();
    if (!co_await begin_sign_in_())
        co_return;
    const Credential_values refused = message_.credentials.values();
    sign_in_ = {reply_bytes_, refused.username, refused.password};
    if (!message_.credentials.owner() || !IdentityManager::isUserCredentialsRequiredConnected()) {
        identities().forget_refused_answer(message_.credentials, refused);
        fail_for_want_of_sign_in_();
    }
    Wait wait;
    const auto on_changed = [&] {
        const Credential_values now = message_.credentials->values();
        if (!now.is_equivalent(tried_) && now.username.isEmpty() == now.password.isEmpty())
            wait.end();
    };
    connect(message_.credentials.get(), &User_credentials_impl::credentials_changed, &wait,
            on_changed, Qt::QueuedConnection);

    // The application may have answered another request's question while this one was under way.
    const Credential_values now = message_.credentials->values();
    if (now.has_account() && (now.username != tried_.username || now.password != tried_.password))
        co_return;
    if (!begin_question_()) {
        co_await join_question_();
        co_return;
    }
    // Credentials take no account while they hold a token.
    if (now.has_account() || !now.has_valid_token() || refused_tokens_.contains(now.token))
        message_.credentials->discard_token(now.token);
    tried_ = message_.credentials->values();
    tried_.username = now.username;
    tried_.password = now.password;
    identities().ask_for_credentials(resource_(), message_.credentials);
    try {
        co_await wait_for_application_(wait);
    } catch (const Failed&) { // the next request is not to try the same again
        identities().forget_refused_answer(message_.credentials, refused);
        throw;
    }
    if (message_.credentials.values().has_account())
        identities().note_answer(message_.credentials);
}

QString Connect_message_sm::server_() const {
    return Identity_manager_impl::cache_key_for_server_context(
        Identity_manager_impl::server_context_for_resource(resource_()));
}

// Several layers of one server need a token at once. If each signed in by itself, the application
// would be asked for each of them, and a wrong password would be tried so often that it locks the
// account. So this returns false once another request has signed in, and waits while one does.
Job<bool> Connect_message_sm::begin_sign_in_() {
    if (!is_signing_in_ && !others_->is_over)
        is_signing_in_ = identities().begin_sign_in(server_(), *this);
    if (is_signing_in_)
        co_return true;
    if (!others_->is_over)
        co_await signal_of(others_.get(), &QTimer::timeout);
    if (is_asking_)
        co_return false; // with what the application has answered
    if (others_sign_in_.is_being_asked && has_account_of_(others_sign_in_))
        co_await join_question_();
    else
        learn_from_others_();
    co_return false;
}

bool Connect_message_sm::has_account_of_(const Identity_manager_impl::Sign_in& other) const {
    const Credential_values own = message_.credentials.values();
    return own.username == other.username && own.password == other.password;
}

// Fails with what has refused the same account.
void Connect_message_sm::learn_from_others_() {
    const Identity_manager_impl::Sign_in& outcome = others_sign_in_;
    // After a question without an answer, nobody has been asked for this request yet.
    if (outcome.is_unanswered || outcome.refusal.isEmpty() || !has_account_of_(outcome))
        return;
    reply_bytes_ = outcome.refusal;
    identities().forget_refused_answer(message_.credentials, message_.credentials.values());
    fail_for_want_of_sign_in_();
}

// From here on others may sign in at the server. Returns whether this request is the one to ask.
bool Connect_message_sm::begin_question_() {
    is_signing_in_ = false;
    is_asking_ = identities().begin_question(server_(), *this, std::exchange(sign_in_, {}));
    return is_asking_;
}

// Another request is asking for the account that this one lacks too.
Job<> Connect_message_sm::join_question_() {
    Wait wait;
    others_sign_in_ = {};
    const auto on_over = [&](const QString& server, const Identity_manager_impl::Sign_in& outcome) {
        const bool goes_on = outcome.is_being_asked ||
                             (!outcome.refusal.isEmpty() && identities().is_being_asked(server));
        if (server != server_() || goes_on)
            return;
        others_sign_in_ = outcome;
        wait.end();
    };
    connect(&identities(), &Identity_manager_impl::sign_in_over, &wait, on_over);
    if (!identities().is_being_asked(server_()))
        co_return;
    QElapsedTimer waited;
    waited.start();
    co_await wait_for_sign_in_(wait);
    // Whoever has come late to a question that nobody answers has a right to one of his own.
    if (others_sign_in_.is_unanswered && waited.elapsed() >= challenge_milliseconds() / 2) {
        reply_bytes_ = others_sign_in_.refusal;
        fail_for_want_of_sign_in_();
    }
    learn_from_others_();
}

// Whoever has answered for one service has answered for all of its server.
bool Connect_message_sm::take_http_account_() {
    constexpr int unauthorized = 401;
    return status_ == unauthorized && message_.credentials &&
           identities().take_http_account(message_.credentials, message_.url, tried_);
}

void Connect_message_sm::keep_http_account_() {
    if ((is_signing_in_ || is_asking_) && identities().auto_cache_credentials() &&
        message_.credentials.values().authentication_type == AuthenticationType::HTTP)
        identities().keep_http_account(message_.credentials, message_.url);
}

void Connect_message_sm::end_sign_in_() {
    if (is_signing_in_ || is_asking_)
        identities().end_sign_in(server_(), *this, std::exchange(sign_in_, {}));
    is_signing_in_ = is_asking_ = false;
}

// Returns when the application has answered, or when there is reason to begin anew without that.
Job<> Connect_message_sm::wait_for_application_(Wait& wait) {
    wait.start(challenge_milliseconds());
    co_await wait_for_sign_in_(wait);
    if (wait.is_over)
        co_return;
    const ServiceError error(-1, "Timeout occured",
                             "A timeout occured while waiting for user input.");
    reply_bytes_ = sign_in_.refusal = error.toJson().toUtf8();
    sign_in_.is_unanswered = true;
    fail_for_want_of_sign_in_();
}

// With what `reply_bytes_` holds. A layer begins anew once somebody has signed in.
void Connect_message_sm::fail_for_want_of_sign_in_() const {
    identities().note_lack(message_.credentials, resource_(), refused_tokens_);
    fail_();
}

// Also ends when somebody signs in elsewhere, if that serves this request, and when the user
// leaves: the next one is neither to wait for what this one was asked, nor to be asked for him. But
// a layer stays for the next one, and so begins anew.
Job<> Connect_message_sm::wait_for_sign_in_(Wait& wait) {
    bool has_left = false;
    const auto on_cached = [&] {
        if (may_borrow_sign_in_())
            wait.end();
    };
    connect(&identities(), &Identity_manager_impl::credential_cached, &wait, on_cached);
    // Later, for another thread's signal may be on its way to this attempt.
    const auto look_back = [this, on_cached] {
        if (is_credential_cached_)
            on_cached();
    };
    QMetaObject::invokeMethod(&wait, look_back, Qt::QueuedConnection);
    connect(&identities(), &Identity_manager_impl::signed_out, &wait, [&] {
        has_left = true;
        wait.end();
    });
    co_await signal_of(&wait, &QTimer::timeout);
    if (!has_left)
        co_return;
    if (message_.ends_with_sign_in || message_.is_changing())
        fail_(Identity_manager_impl::signed_out_error());
    throw Begin_anew();
}

bool Connect_message_sm::may_borrow_sign_in_() const {
    const Credential_values own = message_.credentials.values();
    const Credential_values cached = identities().entry(resource_()).credentials.values();
    const bool is_usable = cached.has_valid_token() && !refused_tokens_.contains(cached.token) &&
                           refused_tokens_.size() < max_refused_tokens &&
                           !Identity_manager_impl::names_another_user(own, cached);
    // An account gets itself a token once the request begins anew.
    const bool is_account = cached.token.isEmpty() && cached.has_account() && !own.has_account();
    return is_usable || is_account ||
           !portal_credential_().credentials.values().valid_portal_token().isEmpty();
}

} // namespace VorlRuntimeQt
