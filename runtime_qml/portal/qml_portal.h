#pragma once

#include "runtime_qml/base/qml_service_error.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/portal/qml_portal_info.h"
#include "runtime_qt/portal/requests/portal.h"

// The QML type Portal is the connection to one portal, with the user's sign-in.
//
// The framework knows this class by its name, and reads `url`, `credentials.token` and `signedIn`.
class QmlPortal : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QString token READ token WRITE setToken NOTIFY tokenChanged)
    Q_PROPERTY(QDateTime expires READ expires WRITE setExpires NOTIFY expiresChanged)
    Q_PROPERTY(bool signedIn READ signedIn NOTIFY signedInChanged)
    Q_PROPERTY(QString currentVersion READ currentVersion NOTIFY currentVersionChanged)
    Q_PROPERTY(QmlPortalInfo* portalInfo READ portalInfo NOTIFY infoChanged)
    Q_PROPERTY(QmlPortalUserInfo* user READ user NOTIFY userChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)
    Q_PROPERTY(QObject* _internalObject READ rtObject CONSTANT)

public:
    using Runtime = VorlRuntimeQt::Portal;

    explicit QmlPortal(QObject* parent = nullptr)
        : QmlPortal(std::make_shared<Runtime>(), parent) {}
    // The runtime portal lives as long as any wrapper or task that uses it.
    explicit QmlPortal(std::shared_ptr<Runtime> portal, QObject* parent = nullptr);

    const std::shared_ptr<Runtime>& rtPortal() const { return m_portal; }
    QObject* rtObject() const override { return m_portal.get(); }

    Q_INVOKABLE void signIn() { m_portal->signIn(); }
    Q_INVOKABLE void signOut() { m_portal->signOut(); }

    QUrl url() const { return m_portal->url(); }
    void setUrl(const QUrl& url) {
        change(m_portal, &Runtime::url, &Runtime::setUrl, url, &QmlPortal::urlChanged);
    }
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);
    QString token() const { return m_portal->token(); }
    void setToken(const QString& token) {
        change(m_portal, &Runtime::token, &Runtime::setToken, token, &QmlPortal::tokenChanged);
    }
    QDateTime expires() const { return m_portal->expires(); }
    void setExpires(const QDateTime& time) {
        change(m_portal, &Runtime::expires, &Runtime::setExpires, time, &QmlPortal::expiresChanged);
    }
    bool signedIn() const { return m_portal->signedIn(); }
    QString currentVersion() const { return m_portal->currentVersion(); }
    QmlPortalInfo* portalInfo() const {
        return newScriptObject<QmlPortalInfo>(m_portal->portalInfo());
    }
    QmlPortalUserInfo* user() const { return newScriptObject<QmlPortalUserInfo>(m_portal->user()); }

    QString toJsonString() const override { return m_portal->toJson(); }
    void setJson(const QVariantMap& json) override;

signals:
    void currentVersionChanged();
    void credentialsChanged();
    void expiresChanged();
    void infoChanged();
    void tokenChanged();
    void urlChanged();
    void userChanged();
    // Also without an account: `signedIn` is false then, and `portalInfo` holds what the portal
    // shows to everybody.
    void signInComplete();
    void signInError(QmlServiceError* error);
    void signedInChanged();

private:
    void onSignInComplete();

    const std::shared_ptr<Runtime> m_portal;
};
