#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"
#include "runtime_qt/portal/values/portal_info.h"
#include "utility_qt/network_retry.h"

#include <vector>

namespace VorlRuntimeQt {

class Http_client;

// A Portal is the connection to one portal: its address, the user's credentials and the sign-in.
// It belongs to the thread that made it. Certificate errors go to the identity manager.
//
// Passwords and tokens travel by https only, unless the portal lies on this machine.
class Portal : public Object {
    Q_OBJECT

public:
    explicit Portal(QObject* parent = nullptr);
    Portal(const QString& url, UserCredentials* credentials, QObject* parent = nullptr);
    ~Portal() override;

    bool isEmpty() const { return url_.isEmpty(); }
    QUrl url() const { return url_; }
    // Moving to another server ends the sign-in, whose token is not for that one.
    void setUrl(const QUrl& url);

    // The credentials stay the caller's. Should they be deleted, the portal goes on with what they
    // held.
    UserCredentials* credentials();
    void setCredentials(UserCredentials* credentials);

    // Ends in `signInComplete` or `signInError`; without an account it is anonymous. If only the
    // network is to blame for the latter, the portal tries again by itself, and tells of nothing
    // but another end. It stops when it is given another account or address. A sign-in of
    // the same account that is under way goes on, unless it waits for the user's authorisation:
    // they may have turned away from the question, and are asked again. One of another account is
    // given up.
    void signIn();
    // Gives up a sign-in that is under way, and starts anew with this account.
    void signIn(const QString& userName, const QString& password);
    // Signs in without being told to as soon as somebody has signed in at this address elsewhere:
    // by another portal, by a layer's question, or through the identity manager. Whoever was
    // refused while nobody was signed in calls this, and goes on after `signInComplete`. Nothing
    // tells of a failure; where the network is to blame, it tries again.
    Q_INVOKABLE void awaitSignIn();
    // All portals that share this sign-in by the cache are signed out too. The portal's own
    // credentials also lose the password, so that the next user has to give one.
    void signOut();
    // Signs out, and forgets the address.
    void clear();

    bool signedIn() const { return !own_().token.isEmpty(); }
    Q_INVOKABLE bool isSigningIn() const { return is_signing_in_; }
    // Whether a sign-in that was called for has failed for want of the network, and is yet to come.
    Q_INVOKABLE bool awaitsNetwork() const { return retry_.isWaiting() && !is_unasked_; }
    QString token() const;
    void setToken(const QString& token);
    QDateTime expires() const;
    void setExpires(const QDateTime& time);

    // These tell of the last sign-in.
    QString currentVersion() const;
    PortalInfo portalInfo() const { return info_; }
    PortalUserInfo user() const { return user_; }
    ServiceError serviceError() const { return error_; }

    // The JSON holds the token, and so is not for logs.
    QString toJson() const;
    QVariant toVariant() const;
    void fromJson(const QString& json);
    void fromVariant(const QVariant& json);

    // What follows is for the portal's requests and records.
    const std::shared_ptr<Http_client>& client() const { return client_; }
    Shared_credentials sharedCredentials() const;
    // Whose sign-in the portal has taken from the cache, if it has none of its own.
    const Shared_credentials& lender() const { return lender_; }
    // Goes on with the token that the lender has got since.
    void follow_lender();
    // As the portal has named it.
    QUrl tokenService() const;
    // The request that is renewing the token, if any.
    QPointer<QObject>& renewal() { return renewal_; }
    // What a renewal was refused for since the last sign-in. If each request tried it again, they
    // would lock the account.
    QString& refused_password() { return refused_password_; }
    // What waits for the user's authorisation, if anything does: the latest to have asked.
    QPointer<QObject>& question() { return question_; }
    bool sslRequired() const;
    // Whether a secret may travel to the URL as it is.
    bool isSecure(const QUrl& url) const;
    // Returns the address of a resource with the token in it, or nothing for a path that leads
    // elsewhere.
    QUrl urlOf(const QString& path) const;

signals:
    void signInComplete();
    void signInError(const VorlRuntimeQt::ServiceError& error);
    void signedInChanged();
    // A sign-in has come to its end, also one that nobody has called for. All else that tells of it
    // comes before.
    void signInEnded();
    // Somebody who was signed in is so no more. `token` is what the portal has known him by.
    void userLeft(const QString& token);

private:
    struct Steps;

    Job<> sign_in_();
    void sign_in_by_itself_();
    void start_sign_in_();
    void report_sign_in_(const ServiceError& error);
    Job<> authorize_(bool may_use_cache);
    Job<bool> take_cached_credential_(QString owning_system);
    void update_credentials_();
    void take_over_(const Credential_values& cached);
    // The credentials as this portal knows them: layers may use them at other servers too.
    Credential_values own_() const;
    Credential_values account_() const;
    void give_up_sign_in_();
    void forget_sign_in_();
    void end_sign_in_(bool has_user_left);
    void tell_of_leaving_(const std::vector<Shared_credentials>& sign_ins, bool has_user_left,
                          const QString& token);

    QUrl url_;
    std::shared_ptr<User_credentials_impl> credentials_;
    Shared_credentials cached_; // another's, from the time it is found until the portal accepts it
    Shared_credentials lender_; // the same from then on
    QString new_token_;         // from the time it is issued until the portal accepts it
    QString given_token_;
    QString refused_password_;
    QPointer<QObject> renewal_;
    QPointer<QObject> question_;
    PortalInfo info_;
    PortalUserInfo user_;
    ServiceError error_;
    bool is_signing_in_ = false;
    bool is_signing_out_ = false;
    Credential_values signing_in_; // whose account it is, also while the network is missing
    bool is_unasked_ = false;      // the sign-in, which nobody has called for
    NetworkRetry retry_;
    std::shared_ptr<Http_client> client_; // one for each sign-in, since it keeps cookies
    const std::unique_ptr<Steps> steps_;
    std::optional<Job_runner> sign_in_job_;
};

} // namespace VorlRuntimeQt
