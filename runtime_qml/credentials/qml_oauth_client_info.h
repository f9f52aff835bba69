#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/network/credentials/oauth_client_info.h"

// The QML type OAuthClientInfo says how to sign in with OAuth 2.0. Its `json` holds the secret, and
// so is not for logs.
class QmlOAuthClientInfo : public QmlValue<VorlRuntimeQt::OAuthClientInfo> {
    Q_OBJECT
    // `Enums.OAuthModeUser` asks the user to sign in on a web page. `Enums.OAuthModeApp` signs in
    // the app itself, by `clientId` and `clientSecret` alone.
    QML_PROPERTY(QmlEnums::OAuthMode, oAuthMode, setOAuthMode, m_value)
    // The id under which the app is registered with the portal.
    QML_PROPERTY(QString, clientId, setClientId, m_value)
    // The app's own password, which is only needed for `Enums.OAuthModeApp`.
    QML_PROPERTY(QString, clientSecret, setClientSecret, m_value)
    // Where the sign-in page leads at the end, as registered with the portal. The default
    // "urn:ietf:wg:oauth:2.0:oob", which an empty text brings back, has the page show the code.
    QML_PROPERTY(QString, redirectUri, setRedirectUri, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;
    explicit QmlOAuthClientInfo(const QVariantMap& json, QObject* parent = nullptr);

    const VorlRuntimeQt::OAuthClientInfo& rtOAuthClientInfo() const { return m_value; }
};
