#include "runtime_qt/network/credentials/identity_manager_impl.h"

#include "runtime_qt/network/credentials/written_accounts.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/secret_utility.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QMetaMethod>
#include <QRegularExpression>
#include <QThread>

#include <condition_variable>

namespace VorlRuntimeQt {
namespace {

// An account or a token that the application has given stays.
void forget_foreign_token(User_credentials_impl& credentials, const QString& foreign) {
    credentials.update([&](Credential_values& values) {
        if (!values.token.isEmpty() && values.token != foreign)
            return;
        values.forget_sign_in();
    });
}

// Without a question to the application.
bool can_get_token(const Identity_manager_impl::Entry& entry) {
    const Credential_values values = entry.values();
    const bool is_app = values.oauth_client_info.oAuthMode() == OAuthMode::App;
    return entry.credentials.owner() &&
           (values.is_oauth() ? is_app || !values.refresh_token.isEmpty() : values.has_account());
}

// Stands among the known tokens for one that these credentials have yet to get.
QString mark_of(const Credential_values& values) {
    const QStringList parts{values.username, values.password, values.refresh_token,
                            values.oauth_client_info.clientId()};
    return QCryptographicHash::hash(parts.join(u'\n').toUtf8(), QCryptographicHash::Sha256).toHex();
}

// The path's parts, with "." and ".." resolved.
QStringList resolved(const QStringList& path) {
    QStringList parts;
    for (const QString& part : path) {
        if (part == "..") {
            if (!parts.isEmpty())
                parts.removeLast();
        } else if (part != ".") {
            parts.append(part);
        }
    }
    return parts;
}

QString taker_of(const QUrl& token_service) {
    return token_service.isEmpty() ? QString() : server_of(token_service);
}

// Of a server, its services and the files of its jobs lie below one folder. Of a portal, everything
// is below "sharing", which has the portal's folder before it, if any.
QString context_of(const QUrl& url, const QStringList& parts) {
    QString context = url.scheme() + "://" + url.host();
    if (url.port() >= 0)
        context += u':' + QString::number(url.port());
    const auto is_sharing = [&](int index) {
        return parts.value(index).compare("sharing", Qt::CaseInsensitive) == 0;
    };
    const bool is_deep_portals =
        (u'/' + parts.join(u'/')).contains("/sharing/rest/", Qt::CaseInsensitive);
    const bool is_servers =
        !is_deep_portals && (parts.contains("services", Qt::CaseInsensitive) ||
                             parts.contains("directories", Qt::CaseInsensitive));
    if (parts.size() == 1 || (!is_sharing(0) && (is_sharing(1) || is_servers)))
        context += u'/' + parts.first();
    return context;
}

} // namespace

Identity_manager_impl::Identity_manager_impl() {
    qRegisterMetaType<Sign_in>();
    if (const QCoreApplication* application = QCoreApplication::instance()) {
        moveToThread(application->thread());
        public_.moveToThread(application->thread());
    }
}

Identity_manager_impl* Identity_manager_impl::instance_impl() {
    // Never destroyed: credentials and request threads may outlive the statics.
    static auto* const manager = new Identity_manager_impl;
    return manager;
}

QString Identity_manager_impl::server_context_for_resource(const QString& resource) {
    static const QRegularExpression parameter(";[^/]*");
    const QUrl url(resource);
    QStringList path = url.path(QUrl::FullyEncoded).split(u'/', Qt::SkipEmptyParts);
    if (path.size() == 1)
        return resource;
    for (QString& part : path)
        part = QUrl::fromPercentEncoding(part.toUtf8());
    // Some servers also take "%2F" and a backslash for a slash, and leave out what follows a
    // semicolon. An address that leads them elsewhere shares no sign-in with any other.
    const QStringList other_path =
        path.join(u'/').replace(u'\\', u'/').remove(parameter).split(u'/', Qt::SkipEmptyParts);
    const QString context = context_of(url, resolved(path));
    return context_of(url, resolved(other_path)) == context ? context : resource;
}

QString Identity_manager_impl::cache_key_for_server_context(const QString& context) {
    QString key = context.toLower();
    for (const char* prefix : {"https://", "http://", "www."}) {
        if (const QLatin1String text(prefix); key.startsWith(text))
            key.remove(0, text.size());
    }
    while (key.endsWith(u'/')) // as in an address that the application gives for a whole server
        key.chop(1);
    return key;
}

QString Identity_manager_impl::key_(const QString& url) {
    return cache_key_for_server_context(server_context_for_resource(url));
}

void Identity_manager_impl::set_challenge_timeout_seconds(int seconds) {
    if (seconds >= 0)
        challenge_timeout_seconds_ = seconds;
}

bool Identity_manager_impl::set_credential(const Shared_credentials& credentials,
                                           const QString& url) {
    const QString key = key_(url);
    std::unique_lock lock(mutex_);
    if (url.isEmpty() || !credentials.owner())
        return false;
    cache_[key] = {credentials, url.startsWith("https:", Qt::CaseInsensitive), false, url};
    lock.unlock();
    emit credential_cached();
    end_lacks_();
    return true;
}

Identity_manager_impl::Entry Identity_manager_impl::entry(const QString& url) const {
    const std::lock_guard lock(mutex_);
    if (url.isEmpty() || cache_.empty())
        return {};
    const auto found = cache_.find(key_(url));
    return found == cache_.end() || found->second.is_stale ? Entry() : found->second;
}

Identity_manager_impl::Entry Identity_manager_impl::renewable_entry(const QString& url) const {
    const std::lock_guard lock(mutex_);
    const auto found = cache_.find(key_(url));
    return found != cache_.end() && found->second.is_stale && can_get_token(found->second)
               ? found->second
               : Entry();
}

bool Identity_manager_impl::remove_credential(const QString& url) {
    const QString key = key_(url);
    const std::lock_guard lock(mutex_);
    const bool was_kept = http_accounts_.erase(key) > 0;
    const auto entry = cache_.extract(key);
    return was_kept || (entry && !entry.mapped().is_stale);
}

bool Identity_manager_impl::remove_credential(const Shared_credentials& credentials) {
    const std::lock_guard lock(mutex_);
    std::erase_if(cache_, [&](const auto& entry) {
        return entry.second.is_stale && entry.second.credentials == credentials;
    });
    const Credential_values own = credentials.values();
    const auto is_own = [&](const auto& kept) {
        return kept.second.username == own.username && kept.second.password == own.password;
    };
    const bool was_kept = std::erase_if(http_accounts_, is_own) > 0;
    const auto found = std::ranges::find_if(
        cache_, [&](const auto& entry) { return entry.second.credentials == credentials; });
    if (found == cache_.end())
        return was_kept;
    cache_.erase(found);
    return true;
}

void Identity_manager_impl::release(const UserCredentials& credentials) {
    std::vector<std::unique_ptr<UserCredentials>> unused; // outlives the lock, as each comes here
    const std::lock_guard lock(mutex_);
    const auto is_cached = [&](const Shared_credentials& some) {
        return std::ranges::any_of(
            cache_, [&](const auto& entry) { return entry.second.credentials == some; });
    };
    if (std::ranges::count(answered_, Shared_credentials(&credentials)) == 0) {
        std::erase_if(cache_, [&](const auto& entry) {
            return entry.second.credentials == Shared_credentials(&credentials);
        });
    } else if (is_cached(&credentials)) {
        adopted_.push_back(std::make_unique<UserCredentials>(credentials.getImpl(), nullptr));
    }
    const auto rest = std::ranges::partition(
        adopted_, [&](const auto& adopted) { return is_cached(adopted.get()); });
    std::ranges::move(rest, std::back_inserter(unused));
    adopted_.erase(rest.begin(), rest.end());
}

void Identity_manager_impl::remove_all_credentials() {
    std::unique_lock lock(mutex_);
    cache_.clear();
    for (const auto& [holder, tie] : ties_) { // or they could renew what they have from the cache
        if (!tie.is_source && tie.credentials.values().is_oauth())
            forget_foreign_token(*tie.credentials.get(), tie.token);
    }
    const bool has_answers = !answered_.empty() || !http_accounts_.empty() ||
                             std::ranges::any_of(unanswered_, &Question::is_half_answered);
    lock.unlock();
    if (has_answers) // otherwise nobody leaves, and open questions stay
        end_session();
}

void Identity_manager_impl::remove_stale_credential(const QString& url, const QString& token) {
    const QString key = key_(url);
    const std::lock_guard lock(mutex_);
    const auto found = cache_.find(key);
    if (found == cache_.end())
        return;
    const QString held = found->second.values().token;
    if (!held.isEmpty() && held != token)
        return;
    if (can_get_token(found->second))
        found->second.is_stale = true;
    else
        cache_.erase(found);
}

Identity_manager_impl::Tie& Identity_manager_impl::tie_(const Shared_credentials& credentials) {
    if (const auto found = ties_.find(credentials.get()); found != ties_.end())
        return found->second;
    // Deleted credentials may still serve a layer for as long as their token lasts.
    std::erase_if(ties_, [](const auto& item) {
        const Tie& tie = item.second;
        return !tie.credentials.owner() &&
               (tie.is_source ? tie.origin.use_count() == 2 // with `own`
                              : !tie.credentials->values().has_valid_token());
    });
    const Origin own = std::make_shared<std::atomic<bool>>(false);
    return ties_.emplace(credentials.get(), Tie{credentials, own, true, {}, own}).first->second;
}

Identity_manager_impl::Origin
Identity_manager_impl::origin_of(const Shared_credentials& credentials) {
    const std::lock_guard lock(mutex_);
    return tie_(credentials).origin;
}

bool Identity_manager_impl::store_sign_in(const Shared_credentials& holder, const Origin& origin,
                                          const QUrl& url,
                                          const std::function<void(Credential_values&)>& change) {
    const std::lock_guard lock(mutex_);
    if (*origin)
        return false;
    const Origin present = tie_(holder).origin;
    holder->update([&](Credential_values& values) {
        values.move_to(url, present);
        change(values);
        values.site = site_of(url);
    });
    if (Tie& tie = tie_(holder); !tie.is_source || tie.origin != origin)
        tie = {holder, origin, false, holder->token(), tie.own};
    return true;
}

void Identity_manager_impl::begin_at(const QUrl& url, const Shared_credentials& credentials) {
    if (!credentials)
        return;
    const std::lock_guard lock(mutex_);
    const Origin origin = tie_(credentials).origin;
    credentials->update([&](Credential_values& values) { values.move_to(url, origin); });
}

void Identity_manager_impl::end_origin(const Shared_credentials& credentials) {
    std::vector<Shared_credentials> holders;
    std::unique_lock lock(mutex_);
    const Tie ended = tie_(credentials);
    *ended.origin = *ended.own = true;
    ++ended_origin_count_;
    std::erase_if(ties_, [&](const auto& item) {
        const Tie& tie = item.second;
        if (!*tie.origin)
            return false;
        std::erase_if(
            cache_, [&](const auto& entry) { return entry.second.credentials == tie.credentials; });
        if (!tie.is_source)
            forget_foreign_token(*tie.credentials.get(), tie.token);
        holders.push_back(tie.credentials);
        return true;
    });
    lock.unlock();
    for (const Shared_credentials& holder : holders)
        emit sign_in_ended(holder);
}

void Identity_manager_impl::set_user_account(const Shared_credentials& credentials,
                                             const QString& username, const QString& password) {
    if (credentials.values().is_signed_in_as_another(username, password)) {
        emit account_replaced(credentials);
        std::unique_lock lock(mutex_);
        const bool has_signed_in = tie_(credentials).is_source;
        if (!has_signed_in) // the sign-in that they have borrowed goes on without them
            ties_.erase(credentials.get());
        lock.unlock();
        if (has_signed_in)
            end_origin(credentials);
        credentials->update([](Credential_values& values) { values.forget_sign_in(); });
    }
    credentials->set_user_account(username, password);
    Written_accounts::instance().note_written(credentials);
}

void Identity_manager_impl::note_answer(const Shared_credentials& credentials) {
    const std::lock_guard lock(mutex_);
    note_answer_(credentials);
}

bool Identity_manager_impl::Question::is_half_answered() const {
    const Credential_values now = credentials.values();
    return !now.has_account() && (now.username != username || now.password != password);
}

void Identity_manager_impl::note_question_(const Shared_credentials& credentials) {
    const auto is_theirs = [&](const Question& each) { return each.credentials == credentials; };
    std::erase_if(unanswered_, [](const Question& each) { return !each.credentials.owner(); });
    if (std::ranges::count(answered_, credentials) > 0 ||
        std::ranges::any_of(unanswered_, is_theirs))
        return;
    const Credential_values now = credentials.values();
    unanswered_.push_back({credentials, now.username, now.password});
}

void Identity_manager_impl::note_answer_(const Shared_credentials& credentials) {
    std::erase_if(unanswered_,
                  [&](const Question& each) { return each.credentials == credentials; });
    std::erase_if(answered_, [&](const Shared_credentials& each) {
        return each == credentials || !each.owner();
    });
    answered_.push_back(credentials);
}

bool Identity_manager_impl::forget_refused_answer(const Shared_credentials& credentials,
                                                  const Credential_values& refused) {
    const std::lock_guard lock(mutex_);
    const auto answer = std::ranges::find(answered_, credentials);
    if (answer == answered_.end())
        return false;
    const bool is_forgotten = credentials->update([&](Credential_values& values) {
        if (values.username != refused.username || values.password != refused.password)
            return false;
        values.username = values.password = QString();
        return true;
    });
    if (is_forgotten)
        answered_.erase(answer);
    return is_forgotten;
}

void Identity_manager_impl::keep_http_account(const Shared_credentials& credentials,
                                              const QUrl& url) {
    const QString server = key_(url.toString());
    const std::lock_guard lock(mutex_);
    const Credential_values taken = credentials.values_at(url);
    if (taken.has_account() && std::ranges::count(answered_, credentials) > 0)
        http_accounts_[server] = {taken.username, taken.password, url};
}

std::optional<Identity_manager_impl::Http_account>
Identity_manager_impl::http_account_(const QUrl& url) const {
    const QString server = key_(url.toString());
    if (const auto kept = http_accounts_.find(server); kept != http_accounts_.end())
        return kept->second;
    const auto cached = cache_.find(server);
    if (cached == cache_.end())
        return std::nullopt;
    const Credential_values values = cached->second.values();
    // An account that has got a token may be that of a portal elsewhere.
    if (!values.has_account() || values.authentication_type == AuthenticationType::Token)
        return std::nullopt;
    return Http_account{values.username, values.password, cached->second.url};
}

bool Identity_manager_impl::take_http_account(const Shared_credentials& credentials,
                                              const QUrl& url, const Credential_values& refused) {
    const auto is_refused = [&](const auto& account) {
        return account.username == refused.username && account.password == refused.password;
    };
    const std::lock_guard lock(mutex_);
    std::erase_if(http_accounts_, [&, server = key_(url.toString())](const auto& kept) {
        return kept.first == server && is_refused(kept.second);
    });
    const std::optional<Http_account> account = http_account_(url);
    if (!account || is_refused(*account) || !credentials.owner() ||
        !SecretUtility::mayReceiveSecretOf(url, account->url))
        return false;
    const bool is_answer = std::ranges::count(answered_, credentials) > 0;
    const bool is_taken = credentials->update([&](Credential_values& values) {
        const Credential_values own = values.at(url);
        if (!is_refused(own) || (own.has_account() && !is_answer) || own.is_oauth())
            return false;
        values.username = account->username;
        values.password = account->password;
        values.asked_sites = QStringList(site_of(url));
        return true;
    });
    if (is_taken)
        note_answer_(credentials);
    return is_taken;
}

void Identity_manager_impl::note_hidden_password(const QUrl& url, const QString& username,
                                                 const QUrl& token_service) {
    const std::lock_guard lock(mutex_);
    hidden_passwords_[{server_of(url), username}] = taker_of(token_service);
    demands_.erase(server_of(url));
}

bool Identity_manager_impl::withhold_password(const QUrl& url, const QString& username,
                                              const QUrl& token_service) {
    const std::lock_guard lock(mutex_);
    demands_[server_of(url)] = taker_of(token_service);
    return is_password_withheld_(url, username);
}

bool Identity_manager_impl::is_password_withheld(const QUrl& url, const QString& username) const {
    const std::lock_guard lock(mutex_);
    return is_password_withheld_(url, username);
}

bool Identity_manager_impl::is_password_withheld_(const QUrl& url, const QString& username) const {
    const auto demand = demands_.find(server_of(url));
    const auto hidden = hidden_passwords_.find({server_of(url), username});
    return demand != demands_.end() && hidden != hidden_passwords_.end() &&
           (demand->second.isEmpty() || demand->second != hidden->second);
}

void Identity_manager_impl::allow_password(const QUrl& url, const QString& username) {
    const std::lock_guard lock(mutex_);
    if (demands_.erase(server_of(url)) > 0)
        hidden_passwords_.erase({server_of(url), username});
}

void Identity_manager_impl::end_session() {
    std::unique_lock lock(mutex_);
    const std::vector<Question> unanswered = std::exchange(unanswered_, {});
    const std::vector<Shared_credentials> answered = std::exchange(answered_, {});
    http_accounts_.clear();
    for (Lack& lack : lacks_)
        lack.known_tokens.clear();
    lock.unlock();
    const auto forget = [](Credential_values& values) {
        values.forget_sign_in();
        values.username = values.password = QString();
    };
    for (const Question& each : unanswered) {
        if (!each.is_half_answered())
            continue;
        each.credentials->update([&](Credential_values& values) {
            values.username = each.username;
            values.password = each.password;
        });
    }
    for (const Shared_credentials& credentials : answered) {
        credentials->update(forget);
        end_origin(credentials);
        credentials->update(forget); // a request may have stored a token until then
    }
    emit signed_out();
}

ServiceError Identity_manager_impl::error_of_ended_request() {
    return {499, "Token required", EngineSession::userLeftText};
}

bool Identity_manager_impl::names_another_user(const Credential_values& own,
                                               const Credential_values& cached) {
    if (!own.token.isEmpty() && own.token == cached.token)
        return false;
    if (own.has_account() && !own.is_oauth())
        return own.username != cached.username || own.password != cached.password;
    return !own.given_token.isEmpty() && own.given_token != cached.given_token &&
           own.given_token != cached.token && own.given_token != cached.portal_token;
}

void Identity_manager_impl::note_lack(const Shared_credentials& credentials,
                                      const QString& resource, const QStringList& refused) {
    const QString server = key_(resource);
    const std::lock_guard lock(mutex_);
    std::erase_if(lacks_, [](const Lack& lack) { return !lack.credentials.owner(); });
    if (!credentials.owner())
        return;
    auto lack = std::ranges::find_if(lacks_, [&](const Lack& each) {
        return each.credentials == credentials && each.server == server;
    });
    if (lack == lacks_.end())
        lack = lacks_.insert(lack, {credentials, QUrl(resource), server, {}});
    lack->known_tokens += refused;
}

void Identity_manager_impl::look_for_sign_in(const Shared_credentials& credentials) {
    std::unique_lock lock(mutex_);
    for (Lack& lack : lacks_)
        lack.is_awaited |= lack.credentials == credentials;
    lock.unlock();
    end_lacks_();
}

bool Identity_manager_impl::end_lack_(Lack& lack) const {
    const Credential_values own = lack.credentials.values_at(lack.url);
    for (const QString& server : {lack.server, key_(own.owning_system_URL)}) {
        const auto found = cache_.find(server);
        if (found == cache_.end() || found->second.is_stale)
            continue;
        const Credential_values cached = found->second.values();
        QString token = cached.valid_portal_token();
        if (token.isEmpty() && can_get_token(found->second))
            token = mark_of(cached);
        if (token.isEmpty() || lack.known_tokens.contains(token) || names_another_user(own, cached))
            continue;
        lack.known_tokens.append(token);
        lack.is_awaited = false;
        return true;
    }
    return false;
}

void Identity_manager_impl::end_lacks_() {
    const std::lock_guard lock(mutex_);
    for (Lack& lack : lacks_) {
        if (!lack.is_awaited || !end_lack_(lack))
            continue;
        const auto tell = [this, credentials = lack.credentials] {
            emit sign_in_found(credentials);
        };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    }
}

bool Identity_manager_impl::begin_sign_in(const QString& server, const QObject& request) {
    const std::lock_guard lock(mutex_);
    const QObject*& holder = sign_ins_[server].signing_in;
    if (!holder)
        holder = &request;
    return holder == &request;
}

bool Identity_manager_impl::begin_question(const QString& server, const QObject& request,
                                           Sign_in refused) {
    std::unique_lock lock(mutex_);
    Requests& own = sign_ins_[server];
    if (own.signing_in == &request)
        own.signing_in = nullptr;
    if (!own.asking)
        own.asking = &request;
    const bool asks = own.asking == &request;
    lock.unlock();
    refused.is_being_asked = true;
    emit sign_in_over(server, refused);
    return asks;
}

bool Identity_manager_impl::is_being_asked(const QString& server) const {
    const std::lock_guard lock(mutex_);
    const auto found = sign_ins_.find(server);
    return found != sign_ins_.end() && found->second.asking;
}

void Identity_manager_impl::end_sign_in(const QString& server, const QObject& request,
                                        const Sign_in& outcome) {
    std::unique_lock lock(mutex_);
    const auto found = sign_ins_.find(server);
    if (found == sign_ins_.end())
        return;
    Requests& own = found->second;
    if (own.signing_in != &request && own.asking != &request)
        return;
    for (const QObject** holder : {&own.signing_in, &own.asking}) {
        if (*holder == &request)
            *holder = nullptr;
    }
    if (!own.signing_in && !own.asking)
        sign_ins_.erase(found);
    lock.unlock();
    emit sign_in_over(server, outcome);
}

void Identity_manager_impl::set_oauth_code_for_url(const QString& authorization_url,
                                                   const QString& code) {
    emit oauth_code_complete(authorization_url, code);
}

void Identity_manager_impl::ask_for_credentials(const QString& url,
                                                const Shared_credentials& credentials) {
    std::unique_lock lock(mutex_);
    note_question_(credentials);
    lock.unlock();
    const auto ask = [this, url, credentials] {
        if (UserCredentials* owner = credentials.owner())
            emit public_.userCredentialsRequired(url, owner);
    };
    QMetaObject::invokeMethod(&public_, ask, Qt::QueuedConnection);
}

void Identity_manager_impl::ask_for_oauth_code(const QString& authorization_url) {
    const auto ask = [this, authorization_url] {
        emit public_.oAuthCodeRequired(authorization_url);
    };
    QMetaObject::invokeMethod(&public_, ask, Qt::QueuedConnection);
}

bool Identity_manager_impl::is_asked_about_ssl_errors() const {
    return public_.isSignalConnected(QMetaMethod::fromSignal(&IdentityManager::sslErrors));
}

void Identity_manager_impl::ask_about_ssl_errors(QNetworkReply* reply,
                                                 const QList<QSslError>& errors) {
    if (!is_asked_about_ssl_errors())
        return;
    if (QThread::currentThread() == public_.thread()) {
        emit public_.sslErrors(reply, errors);
        return;
    }

    enum class Stage { posted, being_answered, over };
    struct Question {
        std::mutex mutex;
        std::condition_variable answered;
        Stage stage = Stage::posted;
    };
    const auto question = std::make_shared<Question>();
    const auto ask = [this, question, reply, errors] {
        std::unique_lock lock(question->mutex);
        if (question->stage == Stage::over)
            return; // the reply may be gone
        question->stage = Stage::being_answered;
        lock.unlock();
        emit public_.sslErrors(reply, errors);
        lock.lock();
        question->stage = Stage::over;
        question->answered.notify_one();
    };
    QMetaObject::invokeMethod(&public_, ask, Qt::QueuedConnection);

    const QDeadlineTimer patience(std::chrono::seconds(10));
    std::unique_lock lock(question->mutex);
    while (question->stage != Stage::over) {
        question->answered.wait_for(lock, std::chrono::milliseconds(20));
        if (question->stage == Stage::posted &&
            (patience.hasExpired() || QThread::currentThread()->isInterruptionRequested()))
            question->stage = Stage::over;
    }
}

} // namespace VorlRuntimeQt
