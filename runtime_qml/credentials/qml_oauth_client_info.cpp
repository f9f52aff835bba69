#include "runtime_qml/credentials/qml_oauth_client_info.h"

using VorlRuntimeQt::OAuthClientInfo;

QmlOAuthClientInfo::QmlOAuthClientInfo(const QVariantMap& json, QObject* parent)
    : QmlObject(parent) {
    m_info.fromVariantMap(json);
}

void QmlOAuthClientInfo::setOAuthMode(QmlEnums::OAuthMode mode) {
    change(m_info, &OAuthClientInfo::oAuthMode, &OAuthClientInfo::setOAuthMode, mode,
           &QmlOAuthClientInfo::oAuthModeChanged);
}

void QmlOAuthClientInfo::setClientId(const QString& clientId) {
    change(m_info, &OAuthClientInfo::clientId, &OAuthClientInfo::setClientId, clientId,
           &QmlOAuthClientInfo::clientIdChanged);
}

void QmlOAuthClientInfo::setClientSecret(const QString& clientSecret) {
    change(m_info, &OAuthClientInfo::clientSecret, &OAuthClientInfo::setClientSecret, clientSecret,
           &QmlOAuthClientInfo::clientSecretChanged);
}

void QmlOAuthClientInfo::setRedirectUri(const QString& redirectUri) {
    change(m_info, &OAuthClientInfo::redirectUri, &OAuthClientInfo::setRedirectUri, redirectUri,
           &QmlOAuthClientInfo::redirectUriChanged);
}

void QmlOAuthClientInfo::setJson(const QVariantMap& json) {
    m_info.fromVariantMap(json);
    emit oAuthModeChanged();
    emit clientIdChanged();
    emit clientSecretChanged();
    emit redirectUriChanged();
}
