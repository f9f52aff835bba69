#include "runtime_qt/portal/requests/portal.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/portal/requests/sign_in_requests.h"
#include "runtime_qt/portal/values/rest_paths.h"
#include "service_addresses.h"
#include "utility_qt/secret_utility.h"

#include <QHostAddress>
#include <QNetworkReply>

namespace VorlRuntimeQt {
namespace {

bool is_on_this_machine(const QUrl& url) {
    return url.host() == "localhost" || QHostAddress(url.host()).isLoopback();
}

// Another's sign-in serves only those who have given no account and no token, or the same account.
bool may_stand_for(const Credential_values& cached, const Credential_values& own) {
    if (own.is_oauth())
        return own.given_token.isEmpty() && cached.oauth_client_info == own.oauth_client_info;
    if (own.username.isEmpty() && own.password.isEmpty())
        return own.token.isEmpty() && own.given_token.isEmpty();
    return cached.username == own.username && cached.password == own.password;
}

bool is_same_account(const Credential_values& one, const Credential_values& other) {
    if (one.is_oauth() || other.is_oauth())
        return one.oauth_client_info == other.oauth_client_info;
    return one.username == other.username && one.password == other.password &&
           one.token == other.token;
}

// What a portal takes. Cached credentials may also hold a server's token, which that was exchanged
// for.
QString portal_token_of(const Credential_values& cached) {
    return cached.portal_token.isEmpty() ? cached.token : cached.portal_token;
}

} // namespace

struct Portal::Steps {
    std::array<PortalTask*, 5> all() {
        return {&root, &auth_info, &token, &oauth_token, &description};
    }

    Portal_check_root root;
    Portal_check_auth_info auth_info;
    Portal_generate_token token;
    Portal_generate_oauth_token oauth_token;
    Portal_description description;
};

Portal::Portal(QObject* parent)
    : Object(parent), url_(ServiceAddresses::portal_url),
      credentials_((new UserCredentials(this))->getImpl()),
      client_(std::make_shared<Http_client>()), steps_(std::make_unique<Steps>()) {
    for (PortalTask* step : steps_->all())
        step->setPortal(this);
    connect(&Sign_outs::instance(), &Sign_outs::signed_out, this,
            [this](const Shared_credentials& whose) {
                const bool is_of_user = signedIn() || awaitsNetwork();
                if (whose == lender_ || (is_of_user && whose == sharedCredentials()))
                    signOut();
            });
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_found, this,
            [this](const Shared_credentials& whose) {
                if (whose == sharedCredentials())
                    sign_in_by_itself_();
            });
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::account_replaced, this,
            [this](const Shared_credentials& whose) {
                if (signedIn() && whose == sharedCredentials())
                    end_sign_in_(true);
            });
    connect(&retry_, &NetworkRetry::due, this, &Portal::sign_in_by_itself_);
}

Portal::Portal(const QString& url, UserCredentials* credentials, QObject* parent) : Portal(parent) {
    setUrl(QUrl(url));
    setCredentials(credentials);
}

Portal::~Portal() = default;

void Portal::setUrl(const QUrl& url) {
    const bool was_signed_in = signedIn();
    const bool leaves = !SecretUtility::mayReceiveSecretOf(url, std::exchange(url_, url));
    const bool is_awaited = is_signing_in_ && !is_unasked_ && !awaitsNetwork();
    if (!leaves || (!is_signing_in_ && !awaitsNetwork() && info_.isEmpty()))
        return;
    const QPointer<Portal> alive(this);
    end_sign_in_(was_signed_in);
    if (alive && is_awaited)
        emit signInError(error_ = ServiceError(-1, "The portal was changed", {}));
}

UserCredentials* Portal::credentials() {
    if (credentials_ && !credentials_->owner())
        return new UserCredentials(credentials_, this);
    return credentials_ ? credentials_->owner() : nullptr;
}

Shared_credentials Portal::sharedCredentials() const {
    return const_cast<Portal*>(this)->credentials();
}

void Portal::setCredentials(UserCredentials* credentials) {
    if ((credentials ? credentials->getImpl() : nullptr) == credentials_)
        return;
    const bool was_signing_in = is_signing_in_ && !awaitsNetwork();
    const bool was_signed_in = signedIn();
    const std::vector<Shared_credentials> former{sharedCredentials(), lender_};
    const QString former_token = token();
    forget_sign_in_();
    credentials_ = credentials ? credentials->getImpl() : nullptr;
    const QPointer<Portal> alive(this);
    tell_of_leaving_(former, was_signed_in, former_token);
    if (!alive)
        return;
    if (was_signing_in)
        signIn();
    if (was_signed_in != signedIn())
        emit signedInChanged();
}

void Portal::signIn(const QString& userName, const QString& password) {
    auto* const account = new UserCredentials(this);
    account->setUserAccount(userName, password);
    setCredentials(account);
    signIn();
}

void Portal::signIn() {
    is_unasked_ = false;
    retry_.settle(); // whoever calls hears how this one ends
    if (is_signing_in_ && !is_same_account(signing_in_, account_()))
        give_up_sign_in_();
    if (!is_signing_in_ || question_)
        start_sign_in_();
}

void Portal::awaitSignIn() {
    if (isEmpty() || signedIn())
        return;
    Identity_manager_impl* const identities = Identity_manager_impl::instance_impl();
    const Shared_credentials own = sharedCredentials();
    identities->note_lack(own, url_.toString(), {});
    identities->look_for_sign_in(own);
}

// With the account that was to sign in when the network failed, or else with what others have got.
void Portal::sign_in_by_itself_() {
    if (is_signing_in_)
        return;
    if (!is_same_account(signing_in_, account_()))
        retry_.settle(); // what somebody may still be typing is not sent
    is_unasked_ = !awaitsNetwork();
    if (is_unasked_ && signedIn())
        return;
    start_sign_in_();
}

void Portal::start_sign_in_() {
    is_signing_in_ = true;
    signing_in_ = account_();
    refused_password_.clear();
    const auto end = [this](const ServiceError& error) {
        const QPointer<Portal> alive(this);
        report_sign_in_(error);
        if (alive && !alive->isSigningIn())
            emit alive->signInEnded();
    };
    sign_in_job_.emplace(this);
    sign_in_job_->start(
        sign_in_(), [end] { end({}); }, end);
}

void Portal::report_sign_in_(const ServiceError& error) {
    is_signing_in_ = false;
    cached_ = {};
    new_token_.clear();
    const bool is_lost =
        !error.isEmpty() && Portal_error::passes_by_itself(error) && !refuses_password(error);
    if (is_lost && error.code() == QNetworkReply::SslHandshakeFailedError &&
        Identity_manager_impl::instance_impl()->is_asked_about_ssl_errors())
        retry_.holdBack();
    const bool is_known = is_lost && !retry_.miss(url_);
    if (!is_lost) {
        signing_in_ = {};
        retry_.settle();
    }
    if (is_unasked_ && !error.isEmpty())
        return is_lost ? void() : awaitSignIn();
    error_ = error;
    const QPointer<Portal> alive(this);
    const bool has_token = signedIn(); // also where only the last step has failed
    if (error.isEmpty())
        emit signInComplete();
    else if (!is_known)
        emit signInError(error);
    if (alive && has_token)
        emit signedInChanged();
}

Job<> Portal::sign_in_() {
    co_await steps_->root.check_root();
    co_await steps_->auth_info.check_auth_info();
    const QString own_portal = Rest_paths::own_portal();
    Credential_values authorized;
    // A cached token may have been withdrawn, and so may the one that its credentials get then.
    for (const bool may_use_cache : {true, true, false}) {
        authorized = sharedCredentials().values();
        co_await authorize_(may_use_cache);
        try {
            co_await steps_->description.fetch(own_portal);
            break;
        } catch (const Job_failure& failure) {
            if (!cached_ || failure.error().code() != invalid_token_code)
                throw;
            const QString refused = token();
            const QString held = cached_.values_at(url_).token;
            Identity_manager_impl::instance_impl()->remove_stale_credential(
                own_().owning_system_URL, held);
            cached_->discard_token(refused);
            cached_->discard_token(held);
            cached_ = {};
        }
    }
    // A token must not end up beside another user's name.
    if ((cached_ || !new_token_.isEmpty()) && !authorized.is_oauth() &&
        authorized.username != sharedCredentials().values().username)
        throw Job_failure("The account was changed");
    update_credentials_();
    signing_in_ = account_();
    info_ = steps_->description.responseValues().to<PortalInfo>();
    info_.setPortal(this);
    user_.clear();

    // An application that signs in by itself is no user.
    const Credential_values values = sharedCredentials().values();
    if (token().isEmpty() || values.oauth_client_info.oAuthMode() == OAuthMode::App)
        co_return;
    const QString own_user = Rest_paths::community(PortalConstants::PATH_SELF);
    co_await steps_->description.fetch(own_user);
    user_ = steps_->description.responseValues().to<PortalUserInfo>();
    user_.setPortal(this);
}

Job<> Portal::authorize_(bool may_use_cache) {
    const Shared_credentials credentials = sharedCredentials();
    if (!credentials || !steps_->auth_info.has_auth_info())
        co_return;
    // Any server can claim any owner, and would get the token that is cached for it.
    const QUrl claimed = steps_->auth_info.owning_system_url().adjusted(QUrl::RemoveQuery);
    const bool is_own = SecretUtility::mayReceiveSecretOf(with_https(claimed), with_https(url_));
    const QString owning_system = (is_own ? claimed : url_).toString();
    Identity_manager_impl::instance_impl()->begin_at(url_, credentials);
    credentials->set_owning_system_URL(owning_system);
    const bool is_borrowed = may_use_cache && co_await take_cached_credential_(owning_system);
    if (is_borrowed)
        co_return;
    if (is_unasked_)
        throw Job_failure(Portal_error::empty_credentials());

    const Credential_values values = account_();
    if (values.is_oauth()) {
        co_await steps_->oauth_token.generate_oauth_token(credentials);
        new_token_ = steps_->oauth_token.access_token();
    } else if (values.has_account()) {
        const QUrl token_service = steps_->auth_info.token_services_url();
        credentials->update_at(url_, [&](Server_sign_in& sign_in) {
            sign_in.token_service_url = token_service.toString();
        });
        co_await steps_->token.generate_token(token_service, credentials, url_);
        new_token_ = steps_->token.token();
    } else if (!values.username.isEmpty() && values.token.isEmpty()) {
        throw Job_failure(Portal_error::empty_credentials());
    }
}

// Cached credentials whose token has ended, or that only hold an account, first get themselves
// another, if this portal has no account for that.
Job<bool> Portal::take_cached_credential_(QString owning_system) {
    Identity_manager_impl& identities = *Identity_manager_impl::instance_impl();
    Identity_manager_impl::Entry entry = identities.entry(owning_system);
    const Credential_values cached = entry.values();
    const Credential_values own = account_();
    if (cached.valid_portal_token().isEmpty()) {
        identities.remove_stale_credential(owning_system, cached.token);
        entry = identities.renewable_entry(owning_system);
        if (!entry.credentials || own.has_account() || own.is_oauth())
            co_return false;
    }
    if (!may_stand_for(entry.values(), own))
        co_return false;
    if (entry.values().valid_portal_token().isEmpty()) {
        std::optional<Job_failure> refusal;
        try {
            co_await steps_->oauth_token.renew_silently(entry.credentials);
        } catch (const Job_failure& failure) {
            refusal = failure;
        }
        if (refusal && Portal_error::passes_by_itself(refusal->error()))
            throw *refusal;
        if (refusal) {
            identities.remove_credential(owning_system); // too many wrong passwords lock an account
            co_return false;
        }
        entry.credentials->update_at(QUrl(owning_system), [&](Server_sign_in& sign_in) {
            if (sign_in.owning_system_URL.isEmpty())
                sign_in.owning_system_URL = owning_system;
        });
        identities.set_credential(entry.credentials, owning_system);
    }
    cached_ = entry.credentials;
    co_return true;
}

void Portal::update_credentials_() {
    const Shared_credentials credentials = sharedCredentials();
    if (cached_) {
        lender_ = std::exchange(cached_, {});
        follow_lender();
    } else if (!std::exchange(new_token_, {}).isEmpty()) {
        lender_ = {};
        if (credentials.values().is_oauth())
            steps_->oauth_token.update_credential_properties(credentials);
        else
            steps_->token.update_credential_properties(credentials);
    } else if (credentials && !signedIn()) {
        credentials->set_user_token(given_token_, url_.toString(), steps_->token.expires());
    }
}

void Portal::take_over_(const Credential_values& cached) {
    const Shared_credentials credentials = sharedCredentials();
    Identity_manager_impl::instance_impl()->begin_at(url_, credentials);
    credentials->set_user_token(
        portal_token_of(cached), cached.referer,
        cached.portal_token.isEmpty() ? cached.token_expiry : cached.portal_token_expiry, url_);
    credentials->update([&](Credential_values& values) {
        values.token_service_url = cached.token_service_url;
        values.authentication_type = cached.authentication_type;
        values.ssl_required = cached.ssl_required;
        if (!values.is_oauth())
            return;
        values.refresh_token = cached.refresh_token;
        values.username = cached.username;
        values.device_id = cached.device_id;
        values.sharing_url = cached.sharing_url;
    });
}

void Portal::follow_lender() {
    take_over_(lender_.values_at(url_));
}

Credential_values Portal::own_() const {
    return credentials_ ? credentials_->values().at(url_) : Credential_values();
}

Credential_values Portal::account_() const {
    Credential_values values = own_();
    if (values.token.isEmpty())
        values.token = given_token_;
    return values;
}

void Portal::give_up_sign_in_() {
    sign_in_job_.reset();
    is_signing_in_ = false;
    signing_in_ = {};
    cached_ = {};
    new_token_.clear();
    client_ = std::make_shared<Http_client>();
}

void Portal::forget_sign_in_() {
    give_up_sign_in_();
    lender_ = {};
    retry_.settle();
    renewal_.clear();
    given_token_.clear();
    info_.clear();
    user_.clear();
    for (PortalTask* step : steps_->all())
        step->clear();
}

// Layers of the next user must not go on with tokens of the one before, nor anything show what that
// one has seen. A receiver may delete the portal.
void Portal::tell_of_leaving_(const std::vector<Shared_credentials>& sign_ins, bool has_user_left,
                              const QString& token) {
    const QPointer<Portal> alive(this);
    Identity_manager_impl* const identities = Identity_manager_impl::instance_impl();
    for (const Shared_credentials& credentials : sign_ins) {
        if (credentials)
            identities->end_origin(credentials);
    }
    if (!has_user_left)
        return;
    identities->end_session();
    if (alive)
        emit userLeft(token);
}

// The signal comes in any case, and its handler may sign out as well.
void Portal::signOut() {
    if (is_signing_out_ && !signedIn())
        return;
    const QPointer<Portal> alive(this);
    is_signing_out_ = true;
    // What an application has made is its own to keep or to change.
    if (credentials_ && credentials()->parent() == this)
        credentials_->update([](Credential_values& values) { values.password.clear(); });
    end_sign_in_(true); // also for who has only answered a question
    if (alive)
        is_signing_out_ = false;
}

void Portal::end_sign_in_(bool has_user_left) {
    const Shared_credentials lender = lender_;
    const QString former_token = token();
    forget_sign_in_();
    if (credentials_) {
        credentials_->update([](Credential_values& values) {
            values.forget_sign_in();
            values.referer = QString();
        });
        Identity_manager_impl::instance_impl()->remove_credential(
            credentials_->owning_system_URL());
        const QPointer<Portal> alive(this);
        const Shared_credentials own = sharedCredentials();
        tell_of_leaving_({own, lender}, has_user_left, former_token);
        for (const Shared_credentials& ended : {own, lender}) {
            if (ended)
                emit Sign_outs::instance().signed_out(ended);
        }
        if (!alive)
            return;
    }
    emit signedInChanged();
}

void Portal::clear() {
    url_.clear();
    signOut();
}

QString Portal::token() const {
    for (const QString& token :
         {portal_token_of(cached_.values_at(url_)), new_token_, portal_token_of(own_())}) {
        if (!token.isEmpty())
            return token;
    }
    return given_token_;
}

void Portal::setToken(const QString& token) {
    given_token_ = token;
    steps_->token.set_token(token);
}

QDateTime Portal::expires() const {
    return signedIn() ? own_().token_expiry : steps_->token.expires();
}

void Portal::setExpires(const QDateTime& time) {
    steps_->token.set_expires(time);
    if (signedIn())
        credentials_->update_at(
            url_, [&](Server_sign_in& sign_in) { sign_in.token_expiry = time.toUTC(); });
}

QString Portal::currentVersion() const {
    return steps_->root.current_version();
}

QString Portal::toJson() const {
    return JSON_helper::variant_to_JSON(toVariant());
}

QVariant Portal::toVariant() const {
    return QVariantMap{{"version", steps_->root.toVariant()},
                       {"token_services_url", steps_->auth_info.toVariant()},
                       {"token", steps_->token.toVariant()}};
}

void Portal::fromJson(const QString& json) {
    if (QVariantMap members; JSON_helper::load_JSON(members, json))
        fromVariant(members);
}

void Portal::fromVariant(const QVariant& json) {
    if (json.userType() != QMetaType::QVariantMap)
        return;
    const QVariantMap members = json.toMap();
    steps_->root.fromVariant(members["version"]);
    steps_->auth_info.fromVariant(members["token_services_url"]);
    steps_->token.fromVariant(members["token"]);
    given_token_ = steps_->token.token();
}

QUrl Portal::tokenService() const {
    return steps_->auth_info.token_services_url();
}

bool Portal::sslRequired() const {
    return cached_.values_at(url_).ssl_required || own_().ssl_required || steps_->token.ssl() ||
           steps_->oauth_token.ssl();
}

bool Portal::isSecure(const QUrl& url) const {
    return is_https(url) ||
           (is_on_this_machine(url) && is_on_this_machine(url_) && !is_https(url_));
}

QUrl Portal::urlOf(const QString& path) const {
    if (Rest_paths::leads_elsewhere(path))
        return {};
    QUrl url = with_path_appended(url_, path);
    if (token().isEmpty())
        return url;
    AddUrlQueryItem(url, PortalConstants::KEY_TOKEN, token());
    return isSecure(url) && !sslRequired() ? url : with_https(url);
}

} // namespace VorlRuntimeQt
