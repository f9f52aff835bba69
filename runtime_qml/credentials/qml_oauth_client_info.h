#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/network/credentials/oauth_client_info.h"

// The QML type OAuthClientInfo: how to sign in with OAuth 2.0. Holds a value of its own.
class QmlOAuthClientInfo : public QmlValue<VorlRuntimeQt::OAuthClientInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::OAuthMode, oAuthMode, setOAuthMode, m_value)
    QML_PROPERTY(QString, clientId, setClientId, m_value)
    QML_PROPERTY(QString, clientSecret, setClientSecret, m_value)
    QML_PROPERTY(QString, redirectUri, setRedirectUri, m_value)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;
    explicit QmlOAuthClientInfo(const QVariantMap& json, QObject* parent = nullptr);

    const VorlRuntimeQt::OAuthClientInfo& rtOAuthClientInfo() const { return m_value; }
};
