#pragma once

#include "runtime_qml/credentials/qml_oauth_client_info.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"

// The account or token with which a service or portal is used. The QML type UserCredentials: reads
// and writes one runtime credentials object. It shares that object's state, and so stays usable
// when the object has been deleted.
class QmlUserCredentials : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString userName READ userName WRITE setUserName NOTIFY userNameChanged)
    Q_PROPERTY(QString password READ password WRITE setPassword NOTIFY passwordChanged)
    Q_PROPERTY(QmlEnums::AuthenticationType type READ type CONSTANT)
    Q_PROPERTY(QString referer READ referer WRITE setReferer NOTIFY refererChanged)
    Q_PROPERTY(QString token READ token WRITE setToken NOTIFY tokenChanged)
    Q_PROPERTY(
        QDateTime tokenExpiry READ tokenExpiry WRITE setTokenExpiry NOTIFY tokenExpiryChanged)
    Q_PROPERTY(QString tokenServiceUrl READ tokenServiceUrl WRITE setTokenServiceUrl NOTIFY
                   tokenServiceUrlChanged)
    Q_PROPERTY(QmlOAuthClientInfo* oAuthClientInfo READ oAuthClientInfo WRITE setOAuthClientInfo
                   NOTIFY oAuthClientInfoChanged)
    Q_PROPERTY(bool sslRequired READ sslRequired CONSTANT)
    Q_PROPERTY(QString authenticatingHost READ authenticatingHost CONSTANT)

public:
    // With empty credentials of its own.
    explicit QmlUserCredentials(QObject* parent = nullptr);
    // `credentials` is not null, and stays its owner's.
    QmlUserCredentials(VorlRuntimeQt::UserCredentials* credentials, QObject* parent)
        : QmlObject(parent), m_credentials(credentials) {}

    // Null once the runtime object has been deleted.
    VorlRuntimeQt::UserCredentials* rtObject() const override { return m_credentials.owner(); }

    // From now on stands for the runtime credentials of `other`, and drops those it made itself.
    void setUserCredentials(const QmlUserCredentials* other);

    void componentComplete() override;

    // Whether both stand for the very same runtime credentials.
    Q_INVOKABLE bool equals(QmlUserCredentials* credentials) const;

    // The account cannot be changed while there is a token.
    QString userName() const { return m_credentials->username(); }
    void setUserName(const QString& userName);
    QString password() const { return m_credentials->password(); }
    void setPassword(const QString& password);
    QmlEnums::AuthenticationType type() const;

    // Writing the referer or the token drops the expiry.
    QString referer() const { return m_credentials->referer(); }
    void setReferer(const QString& referer);
    QString token() const { return m_credentials->token(); }
    void setToken(const QString& token);
    QDateTime tokenExpiry() const { return m_credentials->token_expiry(); }
    void setTokenExpiry(const QDateTime& expiry);
    QString tokenServiceUrl() const { return m_credentials->token_service_url(); }
    void setTokenServiceUrl(const QString& url);

    // A copy, both ways.
    QmlOAuthClientInfo* oAuthClientInfo() const;
    void setOAuthClientInfo(QmlOAuthClientInfo* info);

    bool sslRequired() const { return m_credentials->ssl_required(); }
    QString authenticatingHost() const { return m_credentials->authenticating_host(); }

signals:
    void userNameChanged();
    void passwordChanged();
    void refererChanged();
    void tokenChanged();
    void tokenExpiryChanged();
    void tokenServiceUrlChanged();
    void oAuthClientInfoChanged();

private:
    void setUserToken(const QString& token, const QString& referer, const QDateTime& expiry);

    VorlRuntimeQt::Shared_credentials m_credentials;
    QString m_declaredTokenService;
};
