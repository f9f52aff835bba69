/*
 * Gives QML the single properties of credentials whose values live in a shared part,
 * `m_credentials`, that several wrappers and the runtime can hold at once. A setter changes the
 * shared part and then calls `tellChanges`, which compares its values with those last told and
 * sends a signal for each listed property that differs. Changes from elsewhere reach the same
 * method through a queued signal, so what has been told is not told twice. `setUserCredentials`
 * exchanges the shared part for that of another wrapper.
 */
#include "runtime_qml/credentials/qml_user_credentials.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/written_accounts.h"

using VorlRuntimeQt::Credential_values;
using VorlRuntimeQt::User_credentials_impl;

QmlUserCredentials::QmlUserCredentials(QObject* parent)
    : QmlUserCredentials(new VorlRuntimeQt::UserCredentials, parent) {
    // The runtime object made here goes with this wrapper, while the other constructor leaves
    // ownership as it is. `setUserCredentials` and `QmlIdentityManager::setCredential` tell the
    // cases apart by `isParentOf`.
    m_credentials.owner()->setParent(this);
}

// `m_told` starts with the present values, so that these are not told as changes. It is read from
// `m_credentials`, which must therefore be declared before it.
QmlUserCredentials::QmlUserCredentials(VorlRuntimeQt::UserCredentials* credentials, QObject* parent)
    : QmlObject(parent), m_credentials(credentials), m_told(m_credentials.values()) {
    follow();
}

QmlUserCredentials* QmlUserCredentials::partOf(const QmlObject* owner,
                                               VorlRuntimeQt::UserCredentials* credentials) {
    return keptPart(owner,
                    getWrapper<VorlRuntimeQt::UserCredentials, QmlUserCredentials>(credentials));
}

void QmlUserCredentials::follow() {
    // Queued, so handlers in QML run after the runtime's change is complete. Of several changes in
    // a row the first call tells all, and the others find no difference.
    connect(m_credentials.get(), &User_credentials_impl::values_changed, this,
            &QmlUserCredentials::tellChanges, Qt::QueuedConnection);
}

void QmlUserCredentials::tellChanges() {
    const Credential_values current = m_credentials->values();
    // Replaced before any signal is sent: a handler may write a property and so come back here,
    // and must then compare with the new values.
    const Credential_values former = std::exchange(m_told, current);
    // A handler may also destroy this object, so each signal is preceded by a test. `former` and
    // `current` are locals and outlast it.
    const QPointer<QObject> alive(this);
    const auto tell = [&](const auto& value, void (QmlUserCredentials::*changed)()) {
        if (alive && std::invoke(value, former) != std::invoke(value, current))
            emit(this->*changed)();
    };
    tell(&Credential_values::username, &QmlUserCredentials::userNameChanged);
    tell(&Credential_values::password, &QmlUserCredentials::passwordChanged);
    tell(&Credential_values::authentication_type, &QmlUserCredentials::typeChanged);
    tell(&Credential_values::referer, &QmlUserCredentials::refererChanged);
    tell(&Credential_values::token, &QmlUserCredentials::tokenChanged);
    tell(&Credential_values::token_expiry, &QmlUserCredentials::tokenExpiryChanged);
    tell(&Credential_values::token_service_url, &QmlUserCredentials::tokenServiceUrlChanged);
    tell(&Credential_values::oauth_client_info, &QmlUserCredentials::oAuthClientInfoChanged);
    tell(&Credential_values::ssl_required, &QmlUserCredentials::sslRequiredChanged);
    tell(&Credential_values::authenticating_host, &QmlUserCredentials::authenticatingHostChanged);
}

VorlRuntimeQt::UserCredentials* QmlUserCredentials::rtObject() const {
    if (auto* const existing = m_credentials.owner())
        return existing;
    // The new runtime object shares the values with this wrapper and is its child, which needs the
    // parent to be non-const.
    return new VorlRuntimeQt::UserCredentials(m_credentials.share(),
                                              const_cast<QmlUserCredentials*>(this));
}

// `other` must not be null. Only properties in which the two differ send a signal.
void QmlUserCredentials::setUserCredentials(const QmlUserCredentials* other) {
    if (other->m_credentials == m_credentials)
        return;
    // A runtime object that is not this wrapper's child belongs to somebody else and stays.
    if (auto* const former = m_credentials.owner(); isParentOf(former))
        former->deleteLater();
    // Must come before the assignment, after which `get` gives the new part and the old one would
    // go on calling `tellChanges`.
    disconnect(m_credentials.get(), nullptr, this, nullptr);
    m_credentials = other->m_credentials;
    follow();
    tellChanges();
}

// A client info resets the token service, and a declaration has no order that one could rely on.
void QmlUserCredentials::componentComplete() {
    QmlObject::componentComplete();
    if (!m_declaredTokenService.isEmpty())
        setTokenServiceUrl(m_declaredTokenService);
}

// True for wrappers that hold the same shared part, as after `setUserCredentials`; false for null.
bool QmlUserCredentials::equals(QmlUserCredentials* credentials) const {
    return credentials && credentials->m_credentials == m_credentials;
}

// Each write sends the whole pair. On empty credentials, writing the name "u" and then the
// password "p" sends ("u", "") and then ("u", "p").
void QmlUserCredentials::setUserName(const QString& userName) {
    setUserAccount(userName, password());
}

void QmlUserCredentials::setPassword(const QString& password) {
    setUserAccount(userName(), password);
}

void QmlUserCredentials::setUserAccount(const QString& userName, const QString& password) {
    VorlRuntimeQt::Identity_manager_impl::instance_impl()->set_user_account(m_credentials, userName,
                                                                            password);
    // Tells at once, so a script has its signals before the write returns; the queued call then
    // finds nothing new.
    tellChanges();
}

QmlEnums::AuthenticationType QmlUserCredentials::type() const {
    return enumCast<QmlEnums::AuthenticationType>(m_credentials->authentication_type());
}

void QmlUserCredentials::setReferer(const QString& referer) {
    // Writing a referer drops the expiry, as the empty date shows. The test keeps the expiry when
    // the same referer is written again.
    if (referer != this->referer())
        setUserToken(token(), referer, {});
}

// Drops the expiry as well, so a script that sets both has to write `tokenExpiry` after the token.
void QmlUserCredentials::setToken(const QString& token) {
    setUserToken(token, referer(), {});
}

void QmlUserCredentials::setTokenExpiry(const QDateTime& expiry) {
    setUserToken(token(), referer(), expiry);
}

// The runtime takes a token only with a referer, while QML writes one property at a time. A missing
// referer gets a placeholder; a missing token must not, for any token blocks the account.
void QmlUserCredentials::setUserToken(const QString& token, const QString& referer,
                                      const QDateTime& expiry) {
    if (!token.isEmpty()) {
        // A token "t" written alone goes in with "none"; a referer "r" written later sends "t"
        // again with "r".
        m_credentials->set_user_token(token, referer.isEmpty() ? "none" : referer, expiry);
        VorlRuntimeQt::Written_accounts::instance().note_written(m_credentials);
    } else {
        // Who has borrowed it from the cache would go on with it.
        if (!m_credentials->values().given_token.isEmpty())
            VorlRuntimeQt::Identity_manager_impl::instance_impl()->end_origin(m_credentials);
        // Comes after the test of `given_token`, which it clears. Referer and expiry are still
        // taken over, so both can be written while there is no token.
        m_credentials->update([&](Credential_values& values) {
            values.token.clear();
            values.given_token.clear();
            values.portal_token.clear();
            values.elsewhere.clear();
            values.referer = referer;
            values.token_expiry = expiry.toUTC();
        });
    }
    tellChanges();
}

void QmlUserCredentials::setTokenServiceUrl(const QString& url) {
    // Noted as well as written, since a client info that is set later in the declaration would
    // reset it. `componentComplete` then writes it once more.
    if (isInitializing())
        m_declaredTokenService = url;
    if (url != tokenServiceUrl())
        m_credentials->set_token_service_url(url);
    tellChanges();
}

QmlOAuthClientInfo* QmlUserCredentials::oAuthClientInfo() const {
    return writablePart(this, "oAuthClientInfo",
                        newScriptObject<QmlOAuthClientInfo>(m_credentials->oauth_client_info()));
}

void QmlUserCredentials::setOAuthClientInfo(QmlOAuthClientInfo* info) {
    m_declared.note("oAuthClientInfo", this, &QmlUserCredentials::setOAuthClientInfo, info);
    if (info) {
        m_credentials->set_oauth_client_info(info->rtOAuthClientInfo());
    } else {
        setPropertyNullWarning("oAuthClientInfo");
        // The runtime's setter ignores an empty value.
        m_credentials->update([](Credential_values& values) { values.oauth_client_info.clear(); });
    }
    // Also tells of the token service URL if the new info has reset it.
    tellChanges();
}
