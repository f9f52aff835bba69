#pragma once

#include <QString>

namespace VorlRuntimeQt {

enum class OAuthMode {
    NoType = 0,
    User = 1, // a person signs in on a web page, which yields an authorisation code
    App = 2,  // the client id and secret alone
};

// How to sign in with OAuth 2.0.
class OAuthClientInfo {
public:
    OAuthClientInfo() = default;
    OAuthClientInfo(const QString& clientId, OAuthMode mode);
    OAuthClientInfo(const QString& clientId, const QString& clientSecret, OAuthMode mode);
    OAuthClientInfo(const QString& clientId, const QString& clientSecret,
                    const QString& redirectUri, OAuthMode mode);

    bool operator==(const OAuthClientInfo&) const = default;
    bool isEmpty() const;
    void clear() { *this = OAuthClientInfo(); }

    OAuthMode oAuthMode() const { return mode_; }
    void setOAuthMode(OAuthMode mode) { mode_ = mode; }
    QString clientId() const { return client_id_; }
    void setClientId(const QString& clientId) { client_id_ = clientId; }
    QString clientSecret() const { return client_secret_; }
    void setClientSecret(const QString& clientSecret) { client_secret_ = clientSecret; }
    QString redirectUri() const { return redirect_uri_; }
    // Empty stands for the default, the out-of-band redirect.
    void setRedirectUri(const QString& redirectUri);

    // Holds the client secret: not for logs.
    QString toJson() const;
    // A missing member gives an empty text, also for the redirect URI.
    void fromJson(const QString& json);

private:
    static QString default_redirect_uri_() { return QStringLiteral("urn:ietf:wg:oauth:2.0:oob"); }

    QString client_id_;
    QString client_secret_;
    QString redirect_uri_ = default_redirect_uri_();
    OAuthMode mode_ = OAuthMode::NoType;
};

} // namespace VorlRuntimeQt
