#include "runtime_qml/credentials/qml_oauth_client_info.h"

#include "utility_qt/json_utility.h"

QmlOAuthClientInfo::QmlOAuthClientInfo(const QVariantMap& json, QObject* parent)
    : QmlObject(parent) {
    m_info.fromJson(JsonUtility::toString(json));
}

void QmlOAuthClientInfo::setOAuthMode(QmlEnums::OAuthMode mode) {
    if (mode == oAuthMode())
        return;
    m_info.setOAuthMode(VorlRuntimeQt::OAuthMode(mode));
    emit oAuthModeChanged();
}

void QmlOAuthClientInfo::setClientId(const QString& clientId) {
    if (clientId == m_info.clientId())
        return;
    m_info.setClientId(clientId);
    emit clientIdChanged();
}

void QmlOAuthClientInfo::setClientSecret(const QString& clientSecret) {
    if (clientSecret == m_info.clientSecret())
        return;
    m_info.setClientSecret(clientSecret);
    emit clientSecretChanged();
}

void QmlOAuthClientInfo::setRedirectUri(const QString& redirectUri) {
    if (redirectUri == m_info.redirectUri())
        return;
    m_info.setRedirectUri(redirectUri);
    emit redirectUriChanged();
}

void QmlOAuthClientInfo::setJson(const QVariantMap& json) {
    m_info.fromJson(JsonUtility::toString(json));
    emit oAuthModeChanged();
    emit clientIdChanged();
    emit clientSecretChanged();
    emit redirectUriChanged();
}
