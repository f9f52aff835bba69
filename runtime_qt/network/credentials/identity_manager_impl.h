#pragma once

#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/credentials/identity_manager.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QStringList>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace VorlRuntimeQt {

// The state behind IdentityManager, and its side towards the requests. For any thread.
class Identity_manager_impl : public Object_impl {
    Q_OBJECT

public:
    struct Entry {
        Shared_credentials credentials;
        // Stored for an https URL. Keys know no scheme, but such a token must not go out by http.
        bool secure = false;
        bool is_stale = false; // its token is no longer taken; see `renewable_entry`
        QUrl url;              // that it was stored for

        // The credentials as that server knows them, which may be in use at others too.
        Credential_values values() const { return credentials.values_at(url); }
    };

    static Identity_manager_impl* instance_impl();
    static IdentityManager* instance() { return &instance_impl()->public_; }

    // The part of a resource's URL that names its server: "https://host:port/instance".
    static QString server_context_for_resource(const QString& resource);
    static QString cache_key_for_server_context(const QString& context);

    bool auto_cache_credentials() const { return auto_cache_; }
    void set_auto_cache_credentials(bool cache) { auto_cache_ = cache; }
    int challenge_timeout_seconds() const { return challenge_timeout_seconds_; }
    void set_challenge_timeout_seconds(int seconds);

    // Also false for credentials whose public object is gone.
    bool set_credential(const Shared_credentials& credentials, const QString& url);
    UserCredentials* credential(const QString& url) const { return entry(url).credentials.owner(); }
    // With null credentials when there is none.
    Entry entry(const QString& url) const;
    bool remove_credential(const QString& url);
    bool remove_credential(const Shared_credentials& credentials);
    // Also ends the session of whoever has answered a question, be it by half.
    void remove_all_credentials();
    // These are being deleted, and leave the cache. But what somebody has answered stays in it for
    // its server's other services, with a public object of the cache's own.
    void release(const UserCredentials& credentials);

    // Drops the entry of `url` if its token is `token` or none: one that another request has
    // renewed meanwhile stays.
    void remove_stale_credential(const QString& url, const QString& token);
    // The entry that has been dropped so, if its credentials can get themselves another token. It
    // lasts as long as it would have done, and no other function gives it.
    Entry renewable_entry(const QString& url) const;

    // One person's sign-in. Other credentials get tokens from it: they borrow its token through the
    // cache, or exchange it for a server's. True once it is over.
    using Origin = std::shared_ptr<std::atomic<bool>>;
    // The sign-in that the token of these credentials comes from: their own, unless noted.
    Origin origin_of(const Shared_credentials& credentials);
    // Has `change` put into `holder` what the sign-in `origin` has yielded for the server of `url`.
    // If that is over, returns false and changes nothing.
    bool store_sign_in(const Shared_credentials& holder, const Origin& origin, const QUrl& url,
                       const std::function<void(Credential_values&)>& change);
    // These, which may be null, are about to sign in at the server of `url`. What they know of
    // another one is not for this.
    void begin_at(const QUrl& url, const Shared_credentials& credentials);
    // Ends the sign-in that these credentials belong to. Whoever has a token from it loses that,
    // and all leave the cache. The credentials that have signed in by themselves keep their token.
    void end_origin(const Shared_credentials& credentials);
    // The application gives these an account. If their token came with the sign-in of another one,
    // that ends first, or the next user would go on as the last.
    void set_user_account(const Shared_credentials& credentials, const QString& username,
                          const QString& password);
    // These hold what somebody has answered to a question: an account, or an OAuth sign-in.
    void note_answer(const Shared_credentials& credentials);
    // The server takes no such account. If it is an answer, and nobody has replaced it meanwhile,
    // forgets it and returns true: the next request asks again.
    bool forget_refused_answer(const Shared_credentials& credentials,
                               const Credential_values& refused);
    // The server of `url` has taken their account by HTTP, and so has no token that the cache could
    // hold. If the account is an answer, it is kept for the server's other services.
    void keep_http_account(const Shared_credentials& credentials, const QUrl& url);
    // The server asks these credentials for an account by HTTP, and has not taken `refused`, which
    // may be none. Gives them the one that is kept for it, or that the application has cached.
    // False if there is no other, or if they have their own.
    bool take_http_account(const Shared_credentials& credentials, const QUrl& url,
                           const Credential_values& refused);
    // Anybody in the same network can answer in the place of a server that is asked by http, and
    // ask for the password in clear, or name a token service of his own. So a user's password that
    // has been taken hidden, by Digest or by a token service with https, is withheld from any other
    // demand until the application has answered that.
    void note_hidden_password(const QUrl& url, const QString& username,
                              const QUrl& token_service = {});
    // Notes a demand, which names a token service or wants the password in clear. Returns whether
    // that is to be withheld. The user name may be empty, if there is no account yet.
    bool withhold_password(const QUrl& url, const QString& username,
                           const QUrl& token_service = {});
    bool is_password_withheld(const QUrl& url, const QString& username) const;
    // The application has answered the last demand with this user's account.
    void allow_password(const QUrl& url, const QString& username);
    // Somebody has left. Forgets such accounts and what is half entered, and emits `signed_out`.
    void end_session();
    // What a request or an operation fails with that was under way for somebody who has left.
    static ServiceError error_of_ended_request();

    // Whoever gives an account or a token acts with its rights, not with those of whoever signed in
    // before. With another password or token he is somebody else until a server says otherwise.
    static bool names_another_user(const Credential_values& own, const Credential_values& cached);

    // A request for `resource` has failed, as nobody was signed in with rights to it, or only with
    // the `refused` tokens.
    void note_lack(const Shared_credentials& credentials, const QString& resource,
                   const QStringList& refused);
    // Has `sign_in_found` emitted once there is a sign-in that these credentials lacked and may
    // borrow. Each token counts once. Does nothing if they lacked none.
    void look_for_sign_in(const Shared_credentials& credentials);
    // How many have ended so far. Cookies from before the last of them are another person's.
    unsigned ended_origin_count() const { return ended_origin_count_; }

    // One request at a time signs in at a server. Returns whether that is `request`. The others
    // wait for `sign_in_over`, and then try what it has cached.
    bool begin_sign_in(const QString& server, const QObject& request);
    // What it came to, for the others.
    struct Sign_in {
        QByteArray refusal; // empty for none
        QString username;   // that was refused
        QString password;
        bool is_being_asked = false; // the application, for another account
        bool is_unanswered = false;  // it was asked in vain
    };
    // The request has been refused, and can only ask the application. Others may sign in meanwhile,
    // since an answer may take long or never come. One request at a time asks; returns whether that
    // is `request`, which goes on doing so until `end_sign_in`.
    bool begin_question(const QString& server, const QObject& request, Sign_in refused);
    bool is_being_asked(const QString& server) const;
    // Does nothing for a request that has begun neither.
    void end_sign_in(const QString& server, const QObject& request, const Sign_in& outcome);

    void set_oauth_code_for_url(const QString& authorization_url, const QString& code);

    // These have the public object emit its signal, later and in its own thread.
    void ask_for_credentials(const QString& url, const Shared_credentials& credentials);
    void ask_for_oauth_code(const QString& authorization_url);

    // Has it emit `sslErrors` and waits for the receivers. Gives up, leaving the errors in force,
    // if the application's thread does not come to it: that may be waiting for this one.
    void ask_about_ssl_errors(QNetworkReply* reply, const QList<QSslError>& errors);
    // Whether the application listens to such questions.
    bool is_asked_about_ssl_errors() const;

signals:
    // `server` is a cache key.
    void sign_in_over(const QString& server,
                      const VorlRuntimeQt::Identity_manager_impl::Sign_in& outcome);
    // Whoever waits for an account may find a sign-in there.
    void credential_cached();
    // Later, and in the public object's thread. It is time to ask again for what failed.
    void sign_in_found(const VorlRuntimeQt::Shared_credentials& credentials);
    // The sign-in of these credentials, or the one that they have borrowed, is over; or there will
    // be none, as the user has left before he was signed in. Whatever was got with them is not for
    // the next user.
    void sign_in_ended(const VorlRuntimeQt::Shared_credentials& credentials);
    // These are about to get another account than the one they are signed in with.
    void account_replaced(const VorlRuntimeQt::Shared_credentials& credentials);
    // A user has left, after all that.
    void signed_out();
    void oauth_code_complete(const QString& authorization_url, const QString& authorization_code);

private:
    Identity_manager_impl();

    struct Tie {
        Shared_credentials credentials;
        Origin origin;
        bool is_source = false;
        QString token; // that came from it
        Origin own;    // of what they have got by themselves, at this or another server
    };

    struct Http_account {
        QString username;
        QString password;
        QUrl url; // at whose origin it has been taken
    };

    struct Question {
        Shared_credentials credentials;
        QString username; // that the application had given before, and may be none
        QString password;

        bool is_half_answered() const;
    };

    struct Lack {
        Shared_credentials credentials;
        QUrl url;
        QString server; // its cache key
        QStringList known_tokens;
        bool is_awaited = false;
    };

    static QString key_(const QString& url);
    std::optional<Http_account> http_account_(const QUrl& url) const;
    void note_question_(const Shared_credentials& credentials);
    void note_answer_(const Shared_credentials& credentials);
    bool is_password_withheld_(const QUrl& url, const QString& username) const;
    Tie& tie_(const Shared_credentials& credentials);
    bool end_lack_(Lack& lack) const;
    void end_lacks_();

    IdentityManager public_;
    mutable std::mutex mutex_;
    std::map<QString, Entry> cache_;
    std::map<const User_credentials_impl*, Tie> ties_;
    struct Requests {
        const QObject* signing_in = nullptr;
        const QObject* asking = nullptr;
    };
    std::map<QString, Requests> sign_ins_; // by server
    std::vector<Shared_credentials> answered_;
    std::vector<std::unique_ptr<UserCredentials>> adopted_;
    std::map<QString, Http_account> http_accounts_; // by server
    // By server and user name: the token service that has taken it, or none for Digest.
    std::map<std::pair<QString, QString>, QString> hidden_passwords_;
    std::map<QString, QString> demands_; // by server: likewise, or none for a password in clear
    std::vector<Lack> lacks_;
    std::atomic<unsigned> ended_origin_count_ = 0;
    std::atomic<bool> auto_cache_ = true;
    std::atomic<int> challenge_timeout_seconds_ = 60;
    std::vector<Question> unanswered_; // also those that are over
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Identity_manager_impl::Sign_in)
