#include "runtime_qml/portal/qml_portal.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/script_references.h"
#include "utility_qt/engine_session.h"

QmlPortal::QmlPortal(std::shared_ptr<Runtime> portal, QObject* parent)
    : QmlObject(parent), m_portal(std::move(portal)) {
    QQmlEngine::setObjectOwnership(m_portal.get(), QQmlEngine::CppOwnership);
    connect(m_portal.get(), &Runtime::signInComplete, this, &QmlPortal::onSignInComplete);
    connect(m_portal.get(), &Runtime::signedInChanged, this, [this] {
        emit signedInChanged();
        if (!signedIn()) // or bindings go on showing who it was
            emitSignInPropertiesChanged();
    });
    connect(m_portal.get(), &Runtime::userLeft, this, [this](const QString& token) {
        if (QQmlEngine* const engine = qmlEngine(this))
            EngineSession::end(*engine, token);
    });
    connect(m_portal.get(), &Runtime::signInError, this,
            [this](const VorlRuntimeQt::ServiceError& error) {
                qCDebug(QML_PORTAL)
                    << Q_FUNC_INFO << error.code() << error.message() << error.details();
                auto* const wrapper = newScriptObject<QmlServiceError>(error);
                ScriptReferences::announce(wrapper, this);
                const QPointer<QObject> alive(this);
                emit signInError(wrapper);
                if (alive) // it may have failed late
                    emitSignInPropertiesChanged();
            });
}

void QmlPortal::onSignInComplete() {
    qCDebug(QML_PORTAL) << Q_FUNC_INFO;
    emit signInComplete();
    emitSignInPropertiesChanged();
}

void QmlPortal::emitSignInPropertiesChanged() {
    emit currentVersionChanged();
    emit expiresChanged();
    emit infoChanged();
    emit tokenChanged();
    emit userChanged();
}

QmlUserCredentials* QmlPortal::credentials() const {
    return createNewWrapper<VorlRuntimeQt::UserCredentials, QmlUserCredentials>(
        m_portal->credentials());
}

void QmlPortal::setCredentials(QmlUserCredentials* credentials) {
    const auto former = m_portal->credentials();
    m_portal->setCredentials(credentials ? credentials->rtObject() : nullptr);
    tellIfOther(former, m_portal->credentials(), &QmlPortal::credentialsChanged);
}

QVariantMap QmlPortal::toJSON() const {
    QVariantMap json = QmlObject::toJSON();
    json.remove("token");
    return json;
}

void QmlPortal::setJson(const QVariantMap& json) {
    m_portal->fromVariant(json);
    emitPropertiesChanged();
}
