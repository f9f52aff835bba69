#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/network/credentials/oauth_client_info.h"

#include <QDateTime>

#include <memory>

namespace VorlRuntimeQt {

class User_credentials_impl;

enum class AuthenticationType { NoType = 0, Token = 1, HTTP = 2 };

// One user's sign-in data for secured services: an account, a token, or an OAuth client.
//
// Requests read and update them from their own threads, and keep them alive: the object may be
// deleted at any time. What stores credentials for later requests holds a Shared_credentials.
class UserCredentials : public Object {
    Q_OBJECT

public:
    explicit UserCredentials(QObject* parent = nullptr);
    // Becomes the public face of `impl`, which must have no other.
    UserCredentials(std::shared_ptr<User_credentials_impl> impl, QObject* parent);
    // Leaves the identity manager's cache.
    ~UserCredentials() override;

    QString userName() const;
    QString password() const;
    // Ignored while there is a token. Answers IdentityManager::userCredentialsRequired.
    void setUserAccount(const QString& userName, const QString& password);
    AuthenticationType authenticationType() const;

    QString token() const;
    QString referer() const;
    // Null for a token that does not expire.
    QDateTime tokenExpiry() const;
    // Ignored when the token or the referer is empty.
    void setUserToken(const QString& token, const QString& referer, const QDateTime& expiry = {});
    // Whether the token may travel by https only.
    bool sslRequired() const;

    QString tokenServiceUrl() const;
    void setTokenServiceUrl(const QString& url);

    OAuthClientInfo oAuthClientInfo() const;
    // Also makes the default portal the token service. An empty info is ignored.
    void setOAuthClientInfo(const OAuthClientInfo& info);

    // "host[:port]" of the owning portal, else of the token service.
    QString authenticatingHost() const;

    bool operator==(const UserCredentials& other) const;
    // Independent, not cached, and without what an OAuth sign-in has yielded besides the token.
    virtual UserCredentials* clone(QObject* parent = nullptr) const;

    const std::shared_ptr<User_credentials_impl>& getImpl() const { return impl_; }

private:
    const std::shared_ptr<User_credentials_impl> impl_;
};

} // namespace VorlRuntimeQt
