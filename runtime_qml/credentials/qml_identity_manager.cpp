/*
 * Brings the questions of the shared IdentityManager to QML, and its credential cache to scripts.
 * Whether a request waits for an answer depends on who listens, so the manager's signals are
 * connected only while there is somebody to answer: `connectNotify` connects the two sign-in
 * questions when QML does, and `disconnectNotify` queues a recount that drops those no longer
 * heard. Certificate errors are connected while `ignoreSslErrors` is on. The cache and the other
 * settings live in IdentityManager.
 */
#include "runtime_qml/credentials/qml_identity_manager.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qt/network/credentials/identity_manager.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/secret_utility.h"

using VorlRuntimeQt::IdentityManager;

QmlIdentityManager::QmlIdentityManager(QObject* parent) : QmlObject(parent) {}

// The slot has to finish before the manager's signal returns. Within one thread a direct call does
// that, while a blocking one would deadlock; between threads it takes the blocking one. The
// threads are compared only when this is turned on.
void QmlIdentityManager::setIgnoreSslErrors(bool ignore) {
    if (ignore == m_ignoreSslErrors)
        return;
    m_ignoreSslErrors = ignore;
    // A certificate that a listener leaves refused counts as refused by the user, and layers stop
    // asking. So nobody listens who has no answer.
    const IdentityManager* manager = IdentityManager::instance();
    if (!ignore) {
        disconnect(m_certificateQuestion);
    } else {
        // The handshake goes on as soon as the signal returns.
        m_certificateQuestion = connect(
            manager, &IdentityManager::sslErrors, this, &QmlIdentityManager::onSslErrors,
            manager->thread() == thread() ? Qt::AutoConnection : Qt::BlockingQueuedConnection);
    }
    emit ignoreSslErrorsChanged();
}

bool QmlIdentityManager::autoCacheCredentials() const {
    return IdentityManager::autoCacheCredentials();
}

void QmlIdentityManager::setAutoCacheCredentials(bool cache) {
    // Compared with IdentityManager's own value, as no copy is kept here. Writing the same value
    // again sends no signal.
    if (cache == autoCacheCredentials())
        return;
    IdentityManager::setAutoCacheCredentials(cache);
    emit autoCacheCredentialsChanged();
}

int QmlIdentityManager::challengeTimeoutSeconds() const {
    return IdentityManager::challengeTimeoutSeconds();
}

void QmlIdentityManager::setChallengeTimeoutSeconds(int seconds) {
    if (seconds == challengeTimeoutSeconds())
        return;
    IdentityManager::setChallengeTimeoutSeconds(seconds);
    emit challengeTimeoutSecondsChanged();
}

QmlUserCredentials* QmlIdentityManager::credential(const QUrl& url) const {
    return QmlUserCredentials::partOf(this, IdentityManager::credential(url.toString()));
}

bool QmlIdentityManager::setCredential(QmlUserCredentials* credential, const QUrl& url) {
    // The null test has to come first, as `rtObject` is called on the credentials. Ownership is
    // taken below only after the cache has accepted them, and only if they have no parent, hold
    // their runtime object as a child and belong to the script engine.
    if (!credential || !IdentityManager::setCredential(credential->rtObject(), url.toString()))
        return false;
    // Or the sign-in would end whenever the script's collector happens to run.
    if (!credential->parent() && credential->isParentOf(credential->rtObject()) &&
        QQmlEngine::objectOwnership(credential) == QQmlEngine::JavaScriptOwnership)
        credential->setParent(this);
    return true;
}

bool QmlIdentityManager::removeCredential(const QVariant& urlOrCredential) {
    const QVariant value = JsonUtility::unwrapped(urlOrCredential);
    if (const auto* credential = qobject_cast<QmlUserCredentials*>(value.value<QObject*>())) {
        bool removed = false;
        // The same credentials may have been put in for several servers, so this repeats until the
        // cache finds nothing more to remove.
        while (credential->rtObject() && IdentityManager::removeCredential(credential->rtObject()))
            removed = true;
        return removed;
    }
    // Everything else is read as a URL. What gives none, such as null, ends as an empty one and
    // returns false without asking the cache.
    const QUrl url = value.toUrl();
    return !url.isEmpty() && IdentityManager::removeCredential(url.toString());
}

void QmlIdentityManager::removeAllCredentials() {
    IdentityManager::removeAllCredentials();
}

void QmlIdentityManager::setOAuthCodeForUrl(const QUrl& authorizationUrl,
                                            const QString& authorizationCode) {
    IdentityManager::setOAuthCodeForUrl(authorizationUrl.toString(), authorizationCode);
}

void QmlIdentityManager::connectNotify(const QMetaMethod& signal) {
    if (signal == QMetaMethod::fromSignal(&QmlIdentityManager::userCredentialsRequired)) {
        // A second handler must not connect again, or each question would be sent twice. Once
        // `dropUnheardQuestions` has disconnected, the handle tests false and the next handler
        // connects anew.
        if (!m_credentialsQuestion)
            m_credentialsQuestion =
                connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                        this, &QmlIdentityManager::onUserCredentialsRequired);
    } else if (signal == QMetaMethod::fromSignal(&QmlIdentityManager::oAuthCodeRequired)) {
        if (!m_codeQuestion)
            m_codeQuestion =
                connect(IdentityManager::instance(), &IdentityManager::oAuthCodeRequired, this,
                        &QmlIdentityManager::onOAuthCodeRequired);
    }
}

void QmlIdentityManager::disconnectNotify(const QMetaMethod&) {
    // The handler that is on its way out still counts as connected.
    QMetaObject::invokeMethod(this, &QmlIdentityManager::dropUnheardQuestions,
                              Qt::QueuedConnection);
}

// Runs later from the event loop, when a new handler may have come, so it looks again at who
// listens. The signatures are plain text: whoever changes a signal's parameters must change them
// here too, as the compiler will not notice.
void QmlIdentityManager::dropUnheardQuestions() {
    // By counting: Qt's own test stays true once QML has listened.
    if (!isSignalConnected(SIGNAL(userCredentialsRequired(QUrl, QmlUserCredentials*))))
        disconnect(m_credentialsQuestion);
    if (!isSignalConnected(SIGNAL(oAuthCodeRequired(QUrl))))
        disconnect(m_codeQuestion);
}

void QmlIdentityManager::onUserCredentialsRequired(const QString& url,
                                                   VorlRuntimeQt::UserCredentials* credentials) {
    qCDebug(QML_CORE) << Q_FUNC_INFO << SecretUtility::masked(url);
    emit userCredentialsRequired(
        QUrl(url),
        getWrapper<VorlRuntimeQt::UserCredentials, QmlUserCredentials>(credentials, this));
}

void QmlIdentityManager::onOAuthCodeRequired(const QString& authorizationUrl) {
    qCDebug(QML_CORE) << Q_FUNC_INFO << SecretUtility::masked(authorizationUrl);
    emit oAuthCodeRequired(QUrl(authorizationUrl));
}

void QmlIdentityManager::onSslErrors(QNetworkReply* reply, const QList<QSslError>& errors) {
    qCDebug(QML_CORE) << Q_FUNC_INFO << "Ignoring SSL errors of"
                      << SecretUtility::masked(reply->url()) << errors;
    // Without a list this accepts whatever errors the reply has. It works only while `sslErrors`
    // is being handled, hence the kind of connection in `setIgnoreSslErrors`.
    reply->ignoreSslErrors();
}
