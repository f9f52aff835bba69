#pragma once

#include "runtime_qt/network/credentials/user_credentials.h"

#include <QNetworkReply>
#include <QSslError>

namespace VorlRuntimeQt {

// The process's cache of the credentials that have opened secured services, one entry a server, and
// the questions through which the application takes part in signing in.
//
// Any thread may call the operations; the signals are emitted in the application's thread.
class IdentityManager : public Object {
    Q_OBJECT

public:
    static IdentityManager* instance();

    // Whether requests cache the credentials that worked. On at first.
    static bool autoCacheCredentials();
    static void setAutoCacheCredentials(bool cache);

    // Credentials leave the cache when they are deleted, unless they hold what somebody has
    // answered to a question. False for null or an empty URL.
    static bool setCredential(UserCredentials* credentials, const QString& url);
    static UserCredentials* credential(const QString& url);
    static bool removeCredential(const QString& url);
    // Removes the first entry that holds them.
    static bool removeCredential(UserCredentials* credentials);
    // Also has all credentials forget what somebody has answered to a question.
    static void removeAllCredentials();

    // Answers `oAuthCodeRequired`; an empty code refuses.
    static void setOAuthCodeForUrl(const QString& authorizationUrl,
                                   const QString& authorizationCode);

    // How long a request waits for an answer; 60 at first. A negative value is ignored.
    static int challengeTimeoutSeconds();
    static void setChallengeTimeoutSeconds(int seconds);

    // A request asks only when somebody listens, and otherwise fails at once.
    static bool isUserCredentialsRequiredConnected();
    static bool isOAuthCodeRequiredConnected();

signals:
    // The reply's thread waits meanwhile, so a receiver may call `ignoreSslErrors` on it.
    void sslErrors(QNetworkReply* reply, const QList<QSslError>& errors);
    // Answered by setting another account on `credentials`.
    void userCredentialsRequired(const QString& url, VorlRuntimeQt::UserCredentials* credentials);
    void oAuthCodeRequired(const QString& authorizationUrl);

private:
    friend class Identity_manager_impl;
    IdentityManager() = default;
};

} // namespace VorlRuntimeQt
