#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/network/credentials/oauth_client_info.h"

// The QML type OAuthClientInfo: how to sign in with OAuth 2.0. Holds a value of its own.
class QmlOAuthClientInfo : public QmlValue<VorlRuntimeQt::OAuthClientInfo> {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::OAuthMode oAuthMode READ oAuthMode WRITE setOAuthMode NOTIFY oAuthModeChanged)
    Q_PROPERTY(QString clientId READ clientId WRITE setClientId NOTIFY clientIdChanged)
    Q_PROPERTY(
        QString clientSecret READ clientSecret WRITE setClientSecret NOTIFY clientSecretChanged)
    Q_PROPERTY(QString redirectUri READ redirectUri WRITE setRedirectUri NOTIFY redirectUriChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;
    explicit QmlOAuthClientInfo(const QVariantMap& json, QObject* parent = nullptr);

    const VorlRuntimeQt::OAuthClientInfo& rtOAuthClientInfo() const { return m_value; }

    QmlEnums::OAuthMode oAuthMode() const {
        return enumCast<QmlEnums::OAuthMode>(m_value.oAuthMode());
    }
    void setOAuthMode(QmlEnums::OAuthMode mode);
    QString clientId() const { return m_value.clientId(); }
    void setClientId(const QString& clientId);
    QString clientSecret() const { return m_value.clientSecret(); }
    void setClientSecret(const QString& clientSecret);
    QString redirectUri() const { return m_value.redirectUri(); }
    void setRedirectUri(const QString& redirectUri);

signals:
    void oAuthModeChanged();
    void clientIdChanged();
    void clientSecretChanged();
    void redirectUriChanged();
};
