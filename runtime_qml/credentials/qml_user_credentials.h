#pragma once

#include "runtime_qml/credentials/qml_oauth_client_info.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"

// The QML type UserCredentials is the account or token with which a service or portal is used. Each
// server that is given the same account sees it, and gives a token of its own for it: so give it
// only to those that may know the password.
//
// QmlUserCredentials reads and writes one runtime credentials object. It shares that object's
// state, and so stays usable when the object has been deleted. Requests and other wrappers change
// that, too.
class QmlUserCredentials : public QmlObject {
    Q_OBJECT
    // With `password`, the account. Another one ends the sign-in of the one before. While there is
    // a `token` that the app has written, neither can be changed, and the log says so.
    Q_PROPERTY(QString userName READ userName WRITE setUserName NOTIFY userNameChanged)
    // Another password ends the sign-in, too. Emptied after that, it stays.
    Q_PROPERTY(QString password READ password WRITE setPassword NOTIFY passwordChanged)
    // How the server has asked for these credentials: by a token, or with each request by HTTP.
    // `Enums.AuthenticationTypeNoType` until it has.
    Q_PROPERTY(QmlEnums::AuthenticationType type READ type NOTIFY typeChanged)
    // Sent along with `token`, which may be tied to it. Writing either drops `tokenExpiry`.
    Q_PROPERTY(QString referer READ referer WRITE setReferer NOTIFY refererChanged)
    // What requests show instead of the account. A sign-in fills it in; write one that was issued
    // elsewhere.
    Q_PROPERTY(QString token READ token WRITE setToken NOTIFY tokenChanged)
    // An invalid date for a token that doesn't expire.
    Q_PROPERTY(
        QDateTime tokenExpiry READ tokenExpiry WRITE setTokenExpiry NOTIFY tokenExpiryChanged)
    // Where the account is exchanged for a token. Services and portals name it by themselves.
    // Writing `oAuthClientInfo` sets it to the default portal's.
    Q_PROPERTY(QString tokenServiceUrl READ tokenServiceUrl WRITE setTokenServiceUrl NOTIFY
                   tokenServiceUrlChanged)
    // Copied when it is read and when it is written.
    Q_PROPERTY(QmlOAuthClientInfo* oAuthClientInfo READ oAuthClientInfo WRITE setOAuthClientInfo
                   NOTIFY oAuthClientInfoChanged)
    // Whether the token may travel by https only.
    Q_PROPERTY(bool sslRequired READ sslRequired NOTIFY sslRequiredChanged)
    // The host, and the port if the address has one, of the portal or token service that knows the
    // account. Empty until one is known.
    Q_PROPERTY(QString authenticatingHost READ authenticatingHost NOTIFY authenticatingHostChanged)

public:
    // With empty credentials of its own.
    explicit QmlUserCredentials(QObject* parent = nullptr);
    // `credentials` is not null, and stays its owner's.
    QmlUserCredentials(VorlRuntimeQt::UserCredentials* credentials, QObject* parent);

    // What `owner` gives as its `credentials`.
    static QmlUserCredentials* partOf(const QmlObject* owner,
                                      VorlRuntimeQt::UserCredentials* credentials);

    // What the runtime takes for credentials that a property was given: null for none.
    static VorlRuntimeQt::UserCredentials* rtObjectOf(const QmlUserCredentials* credentials) {
        return credentials ? credentials->rtObject() : nullptr;
    }

    // Never null: a new child, once the runtime object has been deleted.
    VorlRuntimeQt::UserCredentials* rtObject() const override;

    // From now on stands for the runtime credentials of `other`, and drops those it made itself.
    void setUserCredentials(const QmlUserCredentials* other);

    void componentComplete() override;

    // Whether both stand for the very same runtime credentials.
    Q_INVOKABLE bool equals(QmlUserCredentials* credentials) const;

    QString userName() const { return m_credentials->username(); }
    void setUserName(const QString& userName);
    QString password() const { return m_credentials->password(); }
    void setPassword(const QString& password);
    QmlEnums::AuthenticationType type() const;

    QString referer() const { return m_credentials->referer(); }
    void setReferer(const QString& referer);
    QString token() const { return m_credentials->token(); }
    void setToken(const QString& token);
    QDateTime tokenExpiry() const { return m_credentials->token_expiry(); }
    void setTokenExpiry(const QDateTime& expiry);
    QString tokenServiceUrl() const { return m_credentials->token_service_url(); }
    void setTokenServiceUrl(const QString& url);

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
    void typeChanged();
    void sslRequiredChanged();
    void authenticatingHostChanged();

private:
    void follow();
    // Emits the signals of the properties that read differently than when it was last called.
    void tellChanges();
    void setUserAccount(const QString& userName, const QString& password);
    void setUserToken(const QString& token, const QString& referer, const QDateTime& expiry);

    VorlRuntimeQt::Shared_credentials m_credentials;
    VorlRuntimeQt::Credential_values m_told;
    QString m_declaredTokenService;
};

// Whether the `credentials` of a task were given. A binding such as `signedIn ? account : null` may
// give null several times, which must not stop what a task does without an account.
class GivenCredentials {
public:
    // Notes what the property is given. False if there were none, and are none now.
    bool accept(const QmlUserCredentials* credentials) {
        return std::exchange(m_areThere, credentials != nullptr) || credentials;
    }

private:
    bool m_areThere = false;
};
