#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"

#include <QNetworkReply>
#include <QSslError>

// The QML type IdentityManager: the runtime's cache of credentials, and its questions to the app.
class QmlIdentityManager : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(bool ignoreSslErrors READ ignoreSslErrors WRITE setIgnoreSslErrors NOTIFY
                   ignoreSslErrorsChanged)
    Q_PROPERTY(bool autoCacheCredentials READ autoCacheCredentials WRITE setAutoCacheCredentials
                   NOTIFY autoCacheCredentialsChanged)
    Q_PROPERTY(int challengeTimeoutSeconds READ challengeTimeoutSeconds WRITE
                   setChallengeTimeoutSeconds NOTIFY challengeTimeoutSecondsChanged)

public:
    explicit QmlIdentityManager(QObject* parent = nullptr);

    bool ignoreSslErrors() const { return m_ignoreSslErrors; }
    void setIgnoreSslErrors(bool ignore);
    bool autoCacheCredentials() const;
    void setAutoCacheCredentials(bool cache);
    int challengeTimeoutSeconds() const;
    void setChallengeTimeoutSeconds(int seconds);

    // The cache has one entry a server, which goes when its credentials are destroyed. It keeps
    // them from the script's collector.
    Q_INVOKABLE QmlUserCredentials* credential(const QUrl& url) const;
    Q_INVOKABLE bool setCredential(QmlUserCredentials* credential, const QUrl& url);
    // By a server's URL or by UserCredentials. Two overloads would not do: to the engine, a string
    // fits both equally well.
    Q_INVOKABLE bool removeCredential(const QVariant& urlOrCredential);
    Q_INVOKABLE void removeAllCredentials();

    // Answers `oAuthCodeRequired`; an empty code refuses.
    Q_INVOKABLE void setOAuthCodeForUrl(const QUrl& authorizationUrl,
                                        const QString& authorizationCode);

signals:
    // Answered by writing `userName` and `password` of `credentials`, each once and complete: they
    // are tried as soon as both are there. A server asks once for all that wait for it. They go to
    // the server of `url`, which a map made by others may have named: look at its host, and that it
    // is https, first.
    void userCredentialsRequired(const QUrl& url, QmlUserCredentials* credentials);
    void oAuthCodeRequired(const QUrl& authorizationUrl);
    void ignoreSslErrorsChanged();
    void autoCacheCredentialsChanged();
    void challengeTimeoutSecondsChanged();

protected:
    // A request waits for an answer only if somebody listens, so listen only once QML does.
    void connectNotify(const QMetaMethod& signal) override;
    void disconnectNotify(const QMetaMethod& signal) override;

private:
    void dropUnheardQuestions();
    void onUserCredentialsRequired(const QString& url, VorlRuntimeQt::UserCredentials* credentials);
    void onOAuthCodeRequired(const QString& authorizationUrl);
    void onSslErrors(QNetworkReply* reply, const QList<QSslError>& errors);

    bool m_ignoreSslErrors = false;
    QMetaObject::Connection m_credentialsQuestion;
    QMetaObject::Connection m_codeQuestion;
};
