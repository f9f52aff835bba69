/*
 * Chooses the QNetworkAccessManager that sends a request, from a list with one entry per account.
 * prepare() works out the request's account, looks for an entry in use that matches it and the
 * present network, and otherwise has add_() make one. The signal handlers that add_() connects
 * answer HTTP challenges from the entry's account, note when servers were last reached, and retire
 * the entry when it must get no new requests. Retiring only sets a flag: the entry goes when
 * add_() next runs and it has no reply left.
 */
#include "runtime_qt/network/transport/access_managers.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/transport/proxy_setup.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/secure_cookies.h"
#include "utility_qt/server_doubt.h"

#include <QAuthenticator>
#include <QNetworkReply>

#include <private/qauthenticator_p.h>

namespace VorlRuntimeQt {
namespace {

// So many accounts keep their open connections while they have no request.
constexpr std::size_t idle_accounts_kept = 4;

// Holds the credentials that may answer the request's HTTP challenge.
constexpr auto credentials_attribute = QNetworkRequest::User;

// Whether it wants the password in clear.
bool is_basic(QAuthenticator& challenge) {
    // Qt's public class doesn't tell the scheme, so this reads Qt's private part, for which Qt
    // promises no compatibility.
    return QAuthenticatorPrivate::getPrivate(challenge)->method == QAuthenticatorPrivate::Basic;
}

} // namespace

QNetworkAccessManager& Access_managers::prepare(QNetworkRequest& request,
                                                const Shared_credentials& credentials) {
    // The values stand in the order of Account's fields. Without credentials, name and password
    // stay empty, so such requests share a manager if the rest agrees.
    Account account{{},
                    {},
                    request.url().userInfo(),
                    Proxy_setup_impl::instance().proxy(),
                    Identity_manager_impl::instance_impl()->ended_origin_count()};
    if (credentials) {
        // The answer to a challenge finds the credentials again through this attribute of the
        // reply's request.
        request.setAttribute(credentials_attribute, QVariant::fromValue(credentials));
        const Credential_values values = credentials.values_at(request.url());
        account.username = values.username;
        account.password = values.password;
    }
    // This comes before the search, which passes over retired entries. With `|=` an entry that was
    // retired once stays so.
    for (Entry& entry : entries_)
        entry.is_retired |= ServerDoubt::concerns(entry.manager, request.url());
    const auto found = std::ranges::find_if(entries_, [&](const Entry& entry) {
        return !entry.is_retired && entry.account == account &&
               entry.network_generation == NetworkWatch::instance().generation();
    });
    return found != entries_.end() ? found->manager : add_(account).manager;
}

Access_managers::Entry& Access_managers::add_(const Account& account) {
    // The old entries go before the new one is made: having no reply yet, it could be dropped
    // itself from a crowded list.
    drop_unused_();
    // The handlers below keep a reference to the entry. A std::list never moves its elements, so
    // that holds for as long as the manager exists.
    Entry& entry = entries_.emplace_back();
    entry.account = account;
    entry.manager.setCookieJar(new SecureCookies);
    entry.network_generation = NetworkWatch::instance().generation();
    ServerDoubt::concerns(entry.manager, {}); // its connections count from here on

    // Qt answers the proxy's challenge with the account that the proxy object holds.
    if (!account.proxy.hostName().isEmpty())
        entry.manager.setProxy(account.proxy);

    const auto answer_challenge = [&entry](QNetworkReply* reply, QAuthenticator* authenticator) {
        const Account& account = entry.account;
        // A second challenge means that the account was refused; unanswered, it fails the request.
        constexpr char answered[] = "challengeAnswered";
        const auto credentials =
            reply->request().attribute(credentials_attribute).value<Shared_credentials>();
        if (!credentials || reply->property(answered).toBool())
            return;
        const bool is_hidden = is_https(reply->url()) || !is_basic(*authenticator);
        Identity_manager_impl& identities = *Identity_manager_impl::instance_impl();
        if (!is_hidden && identities.withhold_password(reply->url(), account.username))
            return;
        if (account.username.isEmpty())
            return;
        // The password was hidden by the scheme alone, such as Digest, and not by https.
        if (is_hidden && !is_https(reply->url())) {
            identities.note_hidden_password(reply->url(), account.username);
            entry.is_retired = true; // Qt would answer the next challenge by itself
        }
        reply->setProperty(answered, true);
        credentials->update([](Credential_values& values) {
            values.authentication_type = AuthenticationType::HTTP;
        });
        authenticator->setUser(account.username);
        authenticator->setPassword(account.password);
    };
    QObject::connect(&entry.manager, &QNetworkAccessManager::authenticationRequired,
                     answer_challenge);
    QObject::connect(&entry.manager, &QNetworkAccessManager::sslErrors,
                     [&entry](QNetworkReply* reply, const QList<QSslError>& errors) {
                         entry.is_retired = true;
                         Identity_manager_impl::instance_impl()->ask_about_ssl_errors(reply,
                                                                                      errors);
                     });
    QObject::connect(
        &entry.manager, &QNetworkAccessManager::finished, [&entry](const QNetworkReply* reply) {
            // Without a status no server has answered, and a failed connection must not count as a
            // use of it.
            if (reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid())
                entry.reached_servers[server_of(reply->url())] = QDateTime::currentDateTimeUtc();
        });
    return entry;
}

std::chrono::seconds Access_managers::idleness(const QNetworkAccessManager& manager,
                                               const QUrl& url) const {
    // A manager or server that isn't known here yields 0, as if it had just been used.
    const auto entry =
        std::ranges::find(entries_, &manager, [](const Entry& e) { return &e.manager; });
    if (entry == entries_.end())
        return {};
    const auto reached = entry->reached_servers.find(server_of(url));
    return std::chrono::seconds(reached == entry->reached_servers.end()
                                    ? 0
                                    : reached->second.secsTo(QDateTime::currentDateTimeUtc()));
}

void Access_managers::retire(const QNetworkAccessManager& manager) {
    // That of a request which is sent once is another one's child.
    for (Entry& entry : entries_)
        entry.is_retired |= &entry.manager == &manager || &entry.manager == manager.parent();
}

// With four entries only outdated ones go. With five, each entry without a reply goes, whatever
// its age.
void Access_managers::drop_unused_() {
    const bool is_crowded = entries_.size() > idle_accounts_kept;
    const unsigned generation = NetworkWatch::instance().generation();
    entries_.remove_if([&](const Entry& entry) {
        const bool is_outdated = entry.is_retired || entry.network_generation != generation;
        // Replies are children of their manager and would be destroyed with it. The search also
        // goes down into managers that are children of this one.
        return (is_outdated || is_crowded) && !entry.manager.findChild<QNetworkReply*>();
    });
}

} // namespace VorlRuntimeQt
