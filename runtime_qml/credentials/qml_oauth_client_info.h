#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/network/credentials/oauth_client_info.h"

// The QML type OAuthClientInfo: how to sign in with OAuth 2.0. Holds a value of its own.
class QmlOAuthClientInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::OAuthMode oAuthMode READ oAuthMode WRITE setOAuthMode NOTIFY oAuthModeChanged)
    Q_PROPERTY(QString clientId READ clientId WRITE setClientId NOTIFY clientIdChanged)
    Q_PROPERTY(
        QString clientSecret READ clientSecret WRITE setClientSecret NOTIFY clientSecretChanged)
    Q_PROPERTY(QString redirectUri READ redirectUri WRITE setRedirectUri NOTIFY redirectUriChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    explicit QmlOAuthClientInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlOAuthClientInfo(const VorlRuntimeQt::OAuthClientInfo& info,
                                QObject* parent = nullptr)
        : QmlObject(parent), m_info(info) {}
    explicit QmlOAuthClientInfo(const QVariantMap& json, QObject* parent = nullptr);

    const VorlRuntimeQt::OAuthClientInfo& rtOAuthClientInfo() const { return m_info; }

    QmlEnums::OAuthMode oAuthMode() const { return QmlEnums::OAuthMode(m_info.oAuthMode()); }
    void setOAuthMode(QmlEnums::OAuthMode mode);
    QString clientId() const { return m_info.clientId(); }
    void setClientId(const QString& clientId);
    QString clientSecret() const { return m_info.clientSecret(); }
    void setClientSecret(const QString& clientSecret);
    QString redirectUri() const { return m_info.redirectUri(); }
    void setRedirectUri(const QString& redirectUri);

    QString toJsonString() const override { return m_info.toJson(); }
    void setJson(const QVariantMap& json) override;

signals:
    void oAuthModeChanged();
    void clientIdChanged();
    void clientSecretChanged();
    void redirectUriChanged();

private:
    VorlRuntimeQt::OAuthClientInfo m_info;
};
