#include "runtime_qml/credentials/qml_oauth_client_info.h"

using VorlRuntimeQt::OAuthClientInfo;

QmlOAuthClientInfo::QmlOAuthClientInfo(const QVariantMap& json, QObject* parent)
    : QmlValue(parent) {
    m_value.fromVariantMap(json);
}

void QmlOAuthClientInfo::setOAuthMode(QmlEnums::OAuthMode mode) {
    change(m_value, &OAuthClientInfo::oAuthMode, &OAuthClientInfo::setOAuthMode, mode,
           &QmlOAuthClientInfo::oAuthModeChanged);
}

void QmlOAuthClientInfo::setClientId(const QString& clientId) {
    change(m_value, &OAuthClientInfo::clientId, &OAuthClientInfo::setClientId, clientId,
           &QmlOAuthClientInfo::clientIdChanged);
}

void QmlOAuthClientInfo::setClientSecret(const QString& clientSecret) {
    change(m_value, &OAuthClientInfo::clientSecret, &OAuthClientInfo::setClientSecret, clientSecret,
           &QmlOAuthClientInfo::clientSecretChanged);
}

void QmlOAuthClientInfo::setRedirectUri(const QString& redirectUri) {
    change(m_value, &OAuthClientInfo::redirectUri, &OAuthClientInfo::setRedirectUri, redirectUri,
           &QmlOAuthClientInfo::redirectUriChanged);
}
