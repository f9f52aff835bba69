#pragma once

#include "runtime_qt/network/credentials/user_credentials.h"

#include <QStringList>

#include <atomic>
#include <map>
#include <memory>
#include <mutex>

namespace VorlRuntimeQt {

// What credentials know of one server, and have got there.
struct Server_sign_in {
    QString token;
    QString referer; // that the token is bound to
    QDateTime token_expiry;
    bool ssl_required = false;
    QString borrowed_token; // the last one copied from the cache; it lasts only while that holds it
    QString token_service_url;

    QString owning_system_URL; // the portal that the server is federated with
    // The portal's own token, once `token` is one that it was exchanged for.
    QString portal_token;
    QDateTime portal_token_expiry;
};

// Everything that credentials hold, at one moment.
struct Credential_values : Server_sign_in {
    QString username;
    QString password;
    AuthenticationType authentication_type = AuthenticationType::NoType;

    // Which server the sign-in is for, as `site_of` names it. Empty for what the application has
    // given: that goes to every server at which it uses the credentials.
    QString site;
    QString given_token_service;
    // That the application has given in place of an account. It tells whose credentials these are,
    // also once no server takes it any more.
    QString given_token;
    // The server whose question the account answers, and the portal that has taken it for that: it
    // goes to no other. Empty for an account that the application has given unasked.
    QStringList asked_sites;
    bool is_being_asked = false;
    // At the other servers. True once it is over, as Identity_manager_impl::Origin tells.
    using Former_sign_in = std::pair<Server_sign_in, std::shared_ptr<std::atomic<bool>>>;
    std::map<QString, Former_sign_in> elsewhere;

    OAuthClientInfo oauth_client_info;
    QString oauth_code;
    QString oauth_code_in_use; // while a request exchanges it for a token
    QString refresh_token;
    QString device_id;
    QString sharing_url;

    bool is_oauth() const { return !oauth_client_info.isEmpty(); }
    bool has_account() const { return !username.isEmpty() && !password.isEmpty(); }
    bool has_valid_token() const;
    // Whether the token came with a sign-in that this account has no part in. One that the
    // application has given stands for itself, and an emptied password names nobody else.
    bool is_signed_in_as_another(const QString& user, const QString& its_password) const;
    // The token to show the owning portal; empty when there is none or it has expired.
    QString valid_portal_token() const;
    QString authenticating_host() const;

    // With the account and the sign-in for the server of `url`, which may be none. An OAuth
    // client's portal serves all servers.
    Credential_values at(const QUrl& url) const;
    // Null if they know nothing of that server.
    Server_sign_in* sign_in_at(const QUrl& url);
    // From now on the sign-in is the one at that server, which has yet to begin. The present one,
    // which ends with `origin`, is kept.
    void move_to(const QUrl& url, const std::shared_ptr<std::atomic<bool>>& origin);

    // Compares what the public class shows, except for the expiry.
    bool is_equivalent(const Credential_values& other) const;

    // Drops all that a sign-in has yielded, and with it whatever could renew it without a question.
    // The account stays; that of an OAuth client is what the service has told.
    void forget_sign_in();
};

// The state behind UserCredentials, shared with the requests that use it. Every operation is
// atomic and for any thread. The object belongs to no thread, so that any may release it last.
class User_credentials_impl : public Object_impl {
    Q_OBJECT

public:
    explicit User_credentials_impl(Credential_values values = {});

    // The public object, to be used in its own thread only; null once it has been deleted.
    UserCredentials* owner() const { return owner_; }

    Credential_values values() const;

    // Calls `change` with the values, as one step, and returns its result. It runs under the lock.
    template <class Change>
    auto update(Change change) {
        const Telling_lock lock(*this);
        return change(values_);
    }

    // Changes what they know of the server of `url`, if that is anything.
    template <class Change>
    void update_at(const QUrl& url, Change change) {
        const Telling_lock lock(*this);
        if (Server_sign_in* const sign_in = values_.sign_in_at(url))
            change(*sign_in);
    }

    QString token() const { return get_(&Values::token); }
    QString username() const { return get_(&Values::username); }
    QString password() const { return get_(&Values::password); }
    QString referer() const { return get_(&Values::referer); }
    QString token_service_url() const { return get_(&Values::token_service_url); }
    QString owning_system_URL() const { return get_(&Values::owning_system_URL); }
    QString oauth_code() const { return get_(&Values::oauth_code); }
    QString refresh_token() const { return get_(&Values::refresh_token); }
    QString device_id() const { return get_(&Values::device_id); }
    QString sharing_url() const { return get_(&Values::sharing_url); }
    AuthenticationType authentication_type() const { return get_(&Values::authentication_type); }
    bool ssl_required() const { return get_(&Values::ssl_required); }
    QDateTime token_expiry() const { return get_(&Values::token_expiry); }
    OAuthClientInfo oauth_client_info() const { return get_(&Values::oauth_client_info); }

    void set_referer(const QString& value) { set_(&Values::referer, value); }
    void set_owning_system_URL(const QString& value) { set_(&Values::owning_system_URL, value); }
    void set_oauth_code(const QString& value) { set_(&Values::oauth_code, value); }
    void set_refresh_token(const QString& value) { set_(&Values::refresh_token, value); }
    void set_device_id(const QString& value) { set_(&Values::device_id, value); }
    void set_sharing_url(const QString& value) { set_(&Values::sharing_url, value); }
    void set_authentication_type(AuthenticationType value) {
        set_(&Values::authentication_type, value);
    }
    void set_ssl_required(bool value) { set_(&Values::ssl_required, value); }
    void set_token_expiry(const QDateTime& value) { set_(&Values::token_expiry, value); }
    void set_token(const QString& token);
    // Emits `credentials_changed`.
    void set_username(const QString& username);

    // As the public class describes them.
    // Identity_manager_impl::set_user_account also ends the sign-in of another account.
    void set_user_account(const QString& username, const QString& password);
    void set_token_service_url(const QString& url);
    // A token that came from a server is shown only there.
    void set_user_token(const QString& token, const QString& referer, const QDateTime& expiry,
                        const QUrl& server = {});
    void set_oauth_client_info(const OAuthClientInfo& info);
    QString authenticating_host() const { return values().authenticating_host(); }
    std::shared_ptr<User_credentials_impl> clone() const;
    bool operator==(const UserCredentials& other) const;

    // Clears the token, unless another request has replaced `refused` meanwhile.
    void discard_token(const QString& refused);

signals:
    // Any of the values may be another now. Only for queued connections: whoever has changed them
    // may hold a lock of its own.
    void values_changed();
    // The account has been set.
    void credentials_changed();
    // The exchange of `oauth_code_in_use` has ended, one way or the other.
    void oauth_code_spent();

private:
    friend UserCredentials;
    using Values = Credential_values;

    // Emits `values_changed` once it has let go.
    class Telling_lock {
    public:
        explicit Telling_lock(User_credentials_impl& owner) : owner_(owner), lock_(owner.mutex_) {}
        ~Telling_lock() {
            lock_.unlock();
            emit owner_.values_changed();
        }

    private:
        User_credentials_impl& owner_;
        std::unique_lock<std::mutex> lock_;
    };

    template <class T, class Part>
    T get_(T Part::*field) const {
        const std::lock_guard lock(mutex_);
        return values_.*field;
    }

    template <class T, class Part>
    void set_(T Part::*field, const T& value) {
        const Telling_lock lock(*this);
        values_.*field = value;
    }

    mutable std::mutex mutex_;
    Values values_;
    std::atomic<UserCredentials*> owner_ = nullptr;
};

// A share in the state of a UserCredentials, or null. It stays usable, in any thread, after that
// object is deleted. Take it in the object's own thread, before work is handed to another.
class Shared_credentials {
public:
    Shared_credentials() = default;
    Shared_credentials(const UserCredentials* credentials)
        : impl_(credentials ? credentials->getImpl() : nullptr) {}

    explicit operator bool() const { return impl_ != nullptr; }
    User_credentials_impl* get() const { return impl_.get(); }
    User_credentials_impl* operator->() const { return impl_.get(); }
    const std::shared_ptr<User_credentials_impl>& share() const { return impl_; }
    bool operator==(const Shared_credentials&) const = default;

    // These also answer for null: with no object, and with empty values.
    UserCredentials* owner() const { return impl_ ? impl_->owner() : nullptr; }
    Credential_values values() const { return impl_ ? impl_->values() : Credential_values(); }
    Credential_values values_at(const QUrl& server) const { return values().at(server); }

private:
    std::shared_ptr<User_credentials_impl> impl_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Shared_credentials)
