// How a request asks the application for an account. The requests of one server take turns at that,
// and at signing in.

#include "runtime_qt/network/connect_message_sm.h"

#include "runtime_qt/network/credentials/written_accounts.h"
#include "runtime_qt/network/transport/urls.h"

#include <QElapsedTimer>
#include <QScopeGuard>

#include <limits>

namespace VorlRuntimeQt {
namespace {

int challenge_milliseconds() {
    const qint64 milliseconds =
        Identity_manager_impl::instance_impl()->challenge_timeout_seconds() * qint64{1000};
    return static_cast<int>(qMin<qint64>(milliseconds, std::numeric_limits<int>::max()));
}

// The same account, which may be none.
bool concerns(const Identity_manager_impl::Sign_in& sign_in, const Credential_values& own) {
    return sign_in.username == own.username && sign_in.password == own.password;
}

} // namespace

// From here on the request notes what others at its server come to: that may serve it too.
void Connect_message_sm::begin_attempt_() {
    tried_ = own_();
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
    connect(&identities_(), &Identity_manager_impl::sign_in_over, others_.get(), on_over);
    connect(&identities_(), &Identity_manager_impl::credential_cached, others_.get(),
            [this] { is_credential_cached_ = true; });
}

// Several layers of one server need a token at once. If each signed in by itself, the application
// would be asked for each of them, and a wrong password would be tried so often that it locks the
// account. So while another request signs in, this one waits, and then begins anew.
Job<> Connect_message_sm::begin_sign_in_() {
    if (!is_signing_in_ && !others_->is_over)
        is_signing_in_ = identities_().begin_sign_in(server_(), *this);
    if (is_signing_in_)
        co_return;
    if (!others_->is_over)
        co_await signal_of(others_.get(), &QTimer::timeout);
    if (is_asking_)
        throw Begin_anew(); // with what the application has answered
    if (others_sign_in_.is_being_asked && concerns(others_sign_in_, own_()))
        co_await join_question_();
    else
        learn_from_others_();
    throw Begin_anew();
}

// Returns when there is another account to begin anew with, or fails.
Job<> Connect_message_sm::invalid_credentials() {
    if (renewing_ != Renewing::nothing)
        fail_();
    co_await begin_sign_in_();
    leave_credentials_of_others_();
    identities_().begin_at(message_.url, message_.credentials);
    const Credential_values refused = own_();
    // The same account may be given again, for it has not been refused.
    const bool is_withheld = identities_().is_password_withheld(message_.url, refused.username);
    sign_in_ = {reply_bytes_, refused.username, refused.password};
    if (!message_.credentials.owner() || !IdentityManager::isUserCredentialsRequiredConnected()) {
        identities_().forget_refused_answer(message_.credentials, refused);
        fail_for_want_of_sign_in_();
    }
    Wait wait;
    const auto on_changed = [&] {
        const Credential_values now = own_();
        if ((is_withheld || !now.is_equivalent(tried_)) &&
            now.username.isEmpty() == now.password.isEmpty())
            wait.end();
    };
    connect(message_.credentials.get(), &User_credentials_impl::credentials_changed, &wait,
            on_changed, Qt::QueuedConnection);

    // The application may have answered another request's question while this one was under way.
    const Credential_values now = own_();
    if (now.has_account() && (now.username != tried_.username || now.password != tried_.password))
        co_return;
    if (!begin_question_()) {
        co_await join_question_();
        co_return;
    }
    // Credentials take no account while they hold a token.
    if (now.has_account() || !now.has_valid_token() || refused_tokens_.contains(now.token))
        message_.credentials->discard_token(now.token);
    tried_ = own_();
    tried_.username = now.username;
    tried_.password = now.password;
    message_.credentials->update([&](Credential_values& values) {
        values.asked_sites = QStringList(site_of(message_.url));
        values.is_being_asked = true;
    });
    const auto end_question = qScopeGuard([asked = message_.credentials] {
        asked->update([](Credential_values& values) {
            values.is_being_asked = false;
            if (!values.has_account())
                values.asked_sites.clear();
        });
    });
    identities_().ask_for_credentials(resource_(), message_.credentials);
    try {
        co_await wait_for_application_(wait);
    } catch (const Failed&) { // the next request is not to try the same again
        identities_().forget_refused_answer(message_.credentials, refused);
        throw;
    }
    if (const Credential_values answer = own_(); answer.has_account()) {
        identities_().note_answer(message_.credentials);
        identities_().allow_password(message_.url, answer.username);
    }
}

// An application may use the same credentials at several servers, and answer the question of only
// one. The others' questions then come with credentials of their own, from which these borrow.
void Connect_message_sm::leave_credentials_of_others_() {
    const QStringList asked = message_.credentials.values().asked_sites;
    if (asked.isEmpty() || asked.contains(site_of(message_.url)) ||
        !identities_().auto_cache_credentials())
        return;
    asked_credentials_.reset(new UserCredentials, [](auto* own) { own->deleteLater(); });
    asked_credentials_->moveToThread(IdentityManager::instance()->thread());
    message_.credentials = asked_credentials_.get();
}

// From here on others may sign in at the server. Returns whether this request is the one to ask.
bool Connect_message_sm::begin_question_() {
    is_signing_in_ = false;
    is_asking_ = identities_().begin_question(server_(), *this, std::exchange(sign_in_, {}));
    return is_asking_;
}

// Another request is asking for the account that this one lacks too.
Job<> Connect_message_sm::join_question_() {
    Wait wait;
    others_sign_in_ = {};
    const auto on_over = [&](const QString& server, const Identity_manager_impl::Sign_in& outcome) {
        const bool goes_on = outcome.is_being_asked ||
                             (!outcome.refusal.isEmpty() && identities_().is_being_asked(server));
        if (server != server_() || goes_on)
            return;
        others_sign_in_ = outcome;
        wait.end();
    };
    connect(&identities_(), &Identity_manager_impl::sign_in_over, &wait, on_over);
    if (!identities_().is_being_asked(server_()))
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

// Also ends when somebody signs in elsewhere, if that serves this request, and when the user
// leaves: the next one is neither to wait for what this one was asked, nor to be asked for him.
// Whoever has more to send for this one learns that there will be no sign-in.
Job<> Connect_message_sm::wait_for_sign_in_(Wait& wait) {
    bool has_left = false;
    const auto on_cached = [&] {
        if (may_borrow_sign_in_())
            wait.end();
    };
    connect(&identities_(), &Identity_manager_impl::credential_cached, &wait, on_cached);
    // Later, for another thread's signal may be on its way to this attempt.
    const auto look_back = [this, on_cached] {
        if (is_credential_cached_)
            on_cached();
    };
    QMetaObject::invokeMethod(&wait, look_back, Qt::QueuedConnection);
    connect(&identities_(), &Identity_manager_impl::signed_out, &wait, [&] {
        has_left = true;
        if (is_for_user_alone_() && given_credentials_)
            emit identities_().sign_in_ended(given_credentials_);
        wait.end();
    });
    co_await signal_of(&wait, &QTimer::timeout);
    if (has_left)
        end_for_former_user_();
}

// The user has left who was to be signed in. What was asked for him alone fails. But a layer stays
// for the next one, and so begins anew.
void Connect_message_sm::end_for_former_user_() {
    if (is_for_user_alone_())
        fail_for_former_user_();
    throw Begin_anew();
}

// Fails with what has refused the same account.
void Connect_message_sm::learn_from_others_() {
    const Identity_manager_impl::Sign_in& outcome = others_sign_in_;
    // After a question without an answer, nobody has been asked for this request yet.
    const Credential_values own = own_();
    if (outcome.is_unanswered || outcome.refusal.isEmpty() || !concerns(outcome, own))
        return;
    reply_bytes_ = outcome.refusal;
    identities_().forget_refused_answer(message_.credentials, own);
    fail_for_want_of_sign_in_();
}

// With what `reply_bytes_` holds. A layer begins anew once somebody has signed in.
void Connect_message_sm::fail_for_want_of_sign_in_() const {
    identities_().note_lack(message_.credentials, resource_(), refused_tokens_);
    Written_accounts::instance().note_refused(message_.credentials, tried_);
    fail_();
}

void Connect_message_sm::end_sign_in_() {
    if (is_signing_in_ || is_asking_)
        identities_().end_sign_in(server_(), *this, std::exchange(sign_in_, {}));
    is_signing_in_ = is_asking_ = false;
}

// Whoever has answered for one service has answered for all of its server.
bool Connect_message_sm::take_http_account_() {
    constexpr int unauthorized = 401;
    return status_ == unauthorized && message_.credentials &&
           identities_().take_http_account(message_.credentials, message_.url, tried_);
}

void Connect_message_sm::keep_http_account_() {
    if ((is_signing_in_ || is_asking_) && identities_().auto_cache_credentials() &&
        message_.credentials.values().authentication_type == AuthenticationType::HTTP)
        identities_().keep_http_account(message_.credentials, message_.url);
}

QString Connect_message_sm::server_() const {
    return Identity_manager_impl::cache_key_for_server_context(
        Identity_manager_impl::server_context_for_resource(resource_()));
}

} // namespace VorlRuntimeQt
