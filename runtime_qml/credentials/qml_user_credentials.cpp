#include "runtime_qml/credentials/qml_user_credentials.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/written_accounts.h"

QmlUserCredentials::QmlUserCredentials(QObject* parent)
    : QmlObject(parent), m_credentials(new VorlRuntimeQt::UserCredentials(this)) {}

VorlRuntimeQt::UserCredentials* QmlUserCredentials::rtObject() const {
    if (auto* const existing = m_credentials.owner())
        return existing;
    return new VorlRuntimeQt::UserCredentials(m_credentials.share(),
                                              const_cast<QmlUserCredentials*>(this));
}

void QmlUserCredentials::setUserCredentials(const QmlUserCredentials* other) {
    if (other->m_credentials == m_credentials)
        return;
    if (auto* const former = m_credentials.owner(); isParentOf(former))
        former->deleteLater();
    m_credentials = other->m_credentials;
}

// A client info resets the token service, and a declaration has no order that one could rely on.
void QmlUserCredentials::componentComplete() {
    QmlObject::componentComplete();
    if (!m_declaredTokenService.isEmpty())
        setTokenServiceUrl(m_declaredTokenService);
}

bool QmlUserCredentials::equals(QmlUserCredentials* credentials) const {
    return credentials && credentials->m_credentials == m_credentials;
}

void QmlUserCredentials::setUserName(const QString& userName) {
    const QString former = this->userName();
    setUserAccount(userName, password());
    tellIfOther(former, this->userName(), &QmlUserCredentials::userNameChanged);
}

void QmlUserCredentials::setPassword(const QString& password) {
    const QString former = this->password();
    setUserAccount(userName(), password);
    tellIfOther(former, this->password(), &QmlUserCredentials::passwordChanged);
}

void QmlUserCredentials::setUserAccount(const QString& userName, const QString& password) {
    const QString former = token();
    VorlRuntimeQt::Identity_manager_impl::instance_impl()->set_user_account(m_credentials, userName,
                                                                            password);
    if (token() == former)
        return;
    emit tokenChanged();
    emit tokenExpiryChanged();
}

QmlEnums::AuthenticationType QmlUserCredentials::type() const {
    return QmlEnums::AuthenticationType(m_credentials->authentication_type());
}

void QmlUserCredentials::setReferer(const QString& referer) {
    if (referer == this->referer())
        return;
    setUserToken(token(), referer, {});
    emit refererChanged();
    emit tokenExpiryChanged();
}

void QmlUserCredentials::setToken(const QString& token) {
    changeTogether({"token", "tokenExpiry"}, [&] { setUserToken(token, referer(), {}); });
}

void QmlUserCredentials::setTokenExpiry(const QDateTime& expiry) {
    const QDateTime former = tokenExpiry();
    setUserToken(token(), referer(), expiry);
    tellIfOther(former, tokenExpiry(), &QmlUserCredentials::tokenExpiryChanged);
}

// The runtime takes a token only with a referer, while QML writes one property at a time. A missing
// referer gets a placeholder; a missing token must not, for any token blocks the account.
void QmlUserCredentials::setUserToken(const QString& token, const QString& referer,
                                      const QDateTime& expiry) {
    if (!token.isEmpty()) {
        m_credentials->set_user_token(token, referer.isEmpty() ? "none" : referer, expiry);
        VorlRuntimeQt::Written_accounts::instance().note_written(m_credentials);
        return;
    }
    m_credentials->update([&](VorlRuntimeQt::Credential_values& values) {
        values.token.clear();
        values.portal_token.clear();
        values.elsewhere.clear();
        values.referer = referer;
        values.token_expiry = expiry.toUTC();
    });
}

void QmlUserCredentials::setTokenServiceUrl(const QString& url) {
    if (isInitializing())
        m_declaredTokenService = url;
    if (url == tokenServiceUrl())
        return;
    m_credentials->set_token_service_url(url);
    emit tokenServiceUrlChanged();
}

QmlOAuthClientInfo* QmlUserCredentials::oAuthClientInfo() const {
    return newScriptObject<QmlOAuthClientInfo>(m_credentials->oauth_client_info());
}

void QmlUserCredentials::setOAuthClientInfo(QmlOAuthClientInfo* info) {
    m_declared.note("oAuthClientInfo", this, &QmlUserCredentials::setOAuthClientInfo, info);
    const auto former = m_credentials->oauth_client_info();
    if (info) {
        m_credentials->set_oauth_client_info(info->rtOAuthClientInfo());
    } else {
        setPropertyNullWarning("oAuthClientInfo");
        // The runtime's setter ignores an empty value.
        m_credentials->update(
            [](VorlRuntimeQt::Credential_values& values) { values.oauth_client_info.clear(); });
    }
    tellIfOther(former, m_credentials->oauth_client_info(),
                &QmlUserCredentials::oAuthClientInfoChanged);
}
