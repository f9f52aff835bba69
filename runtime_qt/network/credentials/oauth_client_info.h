#pragma once

#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

enum class OAuthMode {
    NoType = 0,
    User = 1, // a person signs in on a web page, which yields an authorisation code
    App = 2,  // the client id and secret alone
};

// An OAuthClientInfo says how to sign in with OAuth 2.0. Its JSON holds the client secret, and so
// is not for logs.
class OAuthClientInfo : public Json_record<OAuthClientInfo> {
public:
    OAuthClientInfo() = default;
    OAuthClientInfo(const QString& clientId, OAuthMode mode);
    OAuthClientInfo(const QString& clientId, const QString& clientSecret, OAuthMode mode);
    OAuthClientInfo(const QString& clientId, const QString& clientSecret,
                    const QString& redirectUri, OAuthMode mode);

    bool isEmpty() const;

    OAuthMode oAuthMode() const { return mode_; }
    void setOAuthMode(OAuthMode mode) { mode_ = mode; }
    QString clientId() const { return client_id_; }
    void setClientId(const QString& clientId) { client_id_ = clientId; }
    QString clientSecret() const { return client_secret_; }
    void setClientSecret(const QString& clientSecret) { client_secret_ = clientSecret; }
    QString redirectUri() const { return redirect_uri_; }
    // Empty stands for the default, the out-of-band redirect.
    void setRedirectUri(const QString& redirectUri);

    // A missing member gives an empty text, also for the redirect URI.
    static const Record<OAuthClientInfo>& record();

private:
    static QString default_redirect_uri_() { return QStringLiteral("urn:ietf:wg:oauth:2.0:oob"); }

    QString client_id_;
    QString client_secret_;
    QString redirect_uri_ = default_redirect_uri_();
    OAuthMode mode_ = OAuthMode::NoType;
};

} // namespace VorlRuntimeQt
