#pragma once

#include "runtime_qml/base/qml_service_error.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/portal/qml_portal_info.h"
#include "runtime_qt/portal/requests/portal.h"

// The QML type Portal is the connection to one portal, with the user's sign-in. Set its address and
// perhaps the credentials, and call `signIn`. The operations on a portal, such as
// PortalSearchItems, are given this object.
//
// The framework knows QmlPortal by its name, and reads `url`, `credentials.token` and `signedIn`.
class QmlPortal : public QmlObject {
    Q_OBJECT
    // The portal's address, without the "/sharing" of its services. Changing to another server ends
    // the sign-in.
    QML_PROPERTY(QUrl, url, setUrl, *m_portal)
    // Who is to sign in: an account, a token or an OAuth client. They are empty at first, and the
    // portal then shows only what is public.
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    // What the portal's requests show after the sign-in. To sign in with one that was issued
    // elsewhere, write it before `signIn`, without an account in `credentials`.
    QML_PROPERTY(QString, token, setToken, *m_portal)
    // When the token ends; an invalid date for one that doesn't. Write it after `token`, if that
    // was issued elsewhere.
    QML_PROPERTY(QDateTime, expires, setExpires, *m_portal)
    // Whether the `credentials` have a token.
    Q_PROPERTY(bool signedIn READ signedIn NOTIFY signedInChanged)
    // The version of the portal's software. Known after the sign-in.
    Q_PROPERTY(QString currentVersion READ currentVersion NOTIFY currentVersionChanged)
    // What the portal says of itself. Empty before the sign-in.
    Q_PROPERTY(QmlPortalInfo* portalInfo READ portalInfo NOTIFY infoChanged)
    // The user who has signed in. Empty without an account.
    Q_PROPERTY(QmlPortalUserInfo* user READ user NOTIFY userChanged)
    // `json` holds the token, and so is not for logs. Files, settings and requests that are given
    // the portal itself get the rest.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    // For the module itself, not for apps.
    Q_PROPERTY(QObject* _internalObject READ rtObject CONSTANT)

public:
    using Runtime = VorlRuntimeQt::Portal;

    explicit QmlPortal(QObject* parent = nullptr)
        : QmlPortal(std::make_shared<Runtime>(), parent) {}
    // The runtime portal lives as long as any wrapper or task that uses it.
    explicit QmlPortal(std::shared_ptr<Runtime> portal, QObject* parent = nullptr);

    const std::shared_ptr<Runtime>& rtPortal() const { return m_portal; }
    QObject* rtObject() const override { return m_portal.get(); }

    // Ends in `signInComplete` or `signInError`. If that is only for want of the network, the
    // portal goes on trying by itself, and `signInComplete` follows once the network is back; or
    // another `signInError`, if the portal then refuses the account. `signOut`, another account and
    // another portal's `url` end that. While a sign-in is under way another call does nothing,
    // but for a user who has turned away from the sign-in page: that is asked for again. With other
    // `credentials` it replaces the sign-in under way, of which nothing more is heard.
    Q_INVOKABLE void signIn() { m_portal->signIn(); }
    // Forgets the token, also that in the cache of the IdentityManager. Portals that share the
    // sign-in are signed out too. The portal's own `credentials` lose the password, but those that
    // an app has made and given to it keep the account. Tasks forget what they have found with this
    // sign-in, and those that are still looking fail. So do downloads and syncs, whose edits stay
    // pending.
    Q_INVOKABLE void signOut() { m_portal->signOut(); }

    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);
    bool signedIn() const { return m_portal->signedIn(); }
    QString currentVersion() const { return m_portal->currentVersion(); }
    QmlPortalInfo* portalInfo() const {
        return newScriptObject<QmlPortalInfo>(m_portal->portalInfo());
    }
    QmlPortalUserInfo* user() const { return newScriptObject<QmlPortalUserInfo>(m_portal->user()); }

    QString toJsonString() const override { return m_portal->toJson(); }
    void setJson(const QVariantMap& json) override;
    QVariantMap toJSON() const override;

signals:
    void currentVersionChanged();
    void credentialsChanged();
    // The `portalInfo` has changed.
    void infoChanged();
    void userChanged();
    // Also without an account: `signedIn` is false then, and `portalInfo` holds what the portal
    // shows to everybody.
    void signInComplete();
    // The sign-in has failed, and `error` says why.
    void signInError(QmlServiceError* error);
    void signedInChanged();

private:
    void onSignInComplete();
    void emitSignInPropertiesChanged();

    const std::shared_ptr<Runtime> m_portal;
};
