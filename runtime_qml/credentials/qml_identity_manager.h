#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"

#include <QNetworkReply>
#include <QSslError>

// The QML type IdentityManager is the cache of credentials that have opened services, and asks the
// app for those that are missing. Get it from `KartixRuntime.identityManager`.
class QmlIdentityManager : public QmlObject {
    Q_OBJECT
    // Whether to accept servers whose certificate is not valid. Off at first. While it is on,
    // anybody can pose as the server, so keep it to tests.
    Q_PROPERTY(bool ignoreSslErrors READ ignoreSslErrors WRITE setIgnoreSslErrors NOTIFY
                   ignoreSslErrorsChanged)
    // Whether credentials that have opened a service are kept in the cache, for the next requests
    // to its server. On at first.
    Q_PROPERTY(bool autoCacheCredentials READ autoCacheCredentials WRITE setAutoCacheCredentials
                   NOTIFY autoCacheCredentialsChanged)
    // How long the requests of layers and tasks wait for the answer to `userCredentialsRequired` or
    // `oAuthCodeRequired`. 60 at first; negative numbers are ignored. The sign-in of a Portal waits
    // without end.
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

    // What the cache holds for the server of `url`; null for none. It has one entry a server, which
    // goes when its credentials are destroyed, unless they hold the answer to a question. A host
    // may have several servers, told apart by the first folder of their addresses: so name one of
    // the server's services, not the host alone.
    Q_INVOKABLE QmlUserCredentials* credential(const QUrl& url) const;
    // Puts credentials into the cache, for all requests to the server of `url`. They stay until
    // they are removed, or destroyed with the page that declares them. False for null or an empty
    // URL.
    Q_INVOKABLE bool setCredential(QmlUserCredentials* credential, const QUrl& url);
    // By the URL of any of the server's services, or by UserCredentials. False if there was nothing
    // to remove.
    Q_INVOKABLE bool removeCredential(const QVariant& urlOrCredential);
    // Forgets the accounts with which people have answered `userCredentialsRequired` or
    // `oAuthCodeRequired`, and signs out all that is open with them. Also empties the cache, so
    // that what is opened from now on asks, even where a Portal is signed in. Whom the app itself
    // has signed in stays so, with all that is open: by a Portal until its `signOut`, and by
    // UserCredentials that it has made until their `userName` is emptied, or the `token` that it
    // has written. What is shown stays until it is refreshed. The guide says what to call before
    // the next user takes the device.
    Q_INVOKABLE void removeAllCredentials();

    // Answers `oAuthCodeRequired`; an empty code refuses.
    Q_INVOKABLE void setOAuthCodeForUrl(const QUrl& authorizationUrl,
                                        const QString& authorizationCode);

signals:
    // Answered by writing `userName` and `password` of `credentials`, each once and complete: they
    // are tried as soon as both are there. A server asks once for all that wait for it. They go to
    // the server of `url`, which a map made by others may have named: look at its host, and that it
    // is https, first. A question that is left unanswered ends after `challengeTimeoutSeconds`, or
    // when somebody signs in whose rights serve as well. When the user signs out, tasks fail, and
    // layers ask again.
    void userCredentialsRequired(const QUrl& url, QmlUserCredentials* credentials);
    // Show the web page at `authorizationUrl`, where the user signs in and gets a code, and answer
    // with `setOAuthCodeForUrl`. Without a handler the request fails at once.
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
    QMetaObject::Connection m_certificateQuestion;
};
