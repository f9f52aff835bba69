#include "framework/portal/portal_object.h"

#include "framework/base/debug.h"
#include "service_addresses.h"

#include <QHostAddress>
#include <QJSEngine>

#include <algorithm>

void PortalObject::setPortal(QObject* portal) {
    m_portal = portal;
    if (QJSEngine* const engine = portal ? qjsEngine(portal) : nullptr) {
        constexpr int mostKept = 20;
        const QJSValue reference = engine->toScriptValue(portal);
        const auto known = std::find_if(m_kept.begin(), m_kept.end(), [&](const QJSValue& kept) {
            return kept.strictlyEquals(reference);
        });
        if (known != m_kept.end())
            m_kept.erase(known);
        m_kept = m_kept.mid(std::max(0, m_kept.size() - mostKept + 1)) << reference;
    }
    if (portal && !isValid())
        qCWarning(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Not a portal object"
                                     << portal->metaObject()->className() << "instance" << portal;
}

bool PortalObject::isValid() const {
    // The QML engine names a component's class after its file; one built on it has it as a base.
    for (const QMetaObject* meta = m_portal ? m_portal->metaObject() : nullptr; meta;
         meta = meta->superClass())
        if (const QByteArray name = meta->className();
            name == "QmlPortal" || name.startsWith("Portal_"))
            return true;
    return false;
}

QString PortalObject::url() const {
    if (!isValid()) {
        qCWarning(FRAMEWORK_MANAGER)
            << Q_FUNC_INFO << "Using default url:" << ServiceAddresses::portal_url;
        return ServiceAddresses::portal_url;
    }
    const QVariant url = m_portal->property("url");
    return (url.isValid() ? url : m_portal->property("portalUrl")).toString();
}

QString PortalObject::restUrl() const {
    return (token().isEmpty() ? url() : secured(QUrl(url())).toString()) + "/sharing/rest";
}

QString PortalObject::token() const {
    // Another object's token is not meant for the default portal.
    return isValid() ? m_portal->property("token").toString() : QString();
}

bool PortalObject::isSignedIn() const {
    return isValid() && m_portal->property("signedIn").toBool();
}

QVariantMap PortalObject::defaultParams(const QString& format) const {
    QVariantMap parameters{{"token", token()}};
    if (!format.isEmpty())
        parameters["f"] = format;
    return parameters;
}

QUrl PortalObject::secured(const QUrl& url) {
    const QString host = url.host();
    if (url.scheme() != "http" || host == "localhost" || QHostAddress(host).isLoopback())
        return url;
    QUrl result = url;
    result.setScheme("https");
    if (url.port() == 80)
        result.setPort(-1);
    return result;
}

QString PortalObject::thumbnailUrl(const QString& itemUrl, const QString& name) {
    // No encoding keeps a server from taking ".." for the way up, nor some from taking "\" for "/".
    const QStringList parts = QString(name).replace('\\', '/').split('/');
    if (parts.contains("..") || parts.contains(".")) {
        qCWarning(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Not the name of a picture:" << name;
        return {};
    }
    return itemUrl + "/info/" + QString::fromLatin1(QUrl::toPercentEncoding(name, "@/"));
}
