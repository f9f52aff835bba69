/*
 * Reads and writes go straight to Qt's application proxy, with no copy kept here, so every object
 * of this class shows the same setting. A write fetches the whole proxy, changes its part and sets
 * it again, which lets the host outlast a change of type. The constructor passes a proxy of the
 * system through the same two setters.
 */
#include "framework/network/network_proxy.h"

#include "framework/base/debug.h"
#include "service_addresses.h"

#include <QNetworkProxy>

namespace {

QUrl proxyUrl(const QNetworkProxy& proxy) {
    QUrl url;
    url.setScheme("http");
    url.setHost(proxy.hostName());
    // A port of 0 becomes -1, which QUrl takes for none, so setUrl falls back on 80.
    url.setPort(proxy.port() == 0 ? -1 : proxy.port());
    if (!proxy.user().isEmpty()) {
        url.setUserName(proxy.user());
        url.setPassword(proxy.password());
    }
    return url;
}

} // namespace

NetworkProxy::NetworkProxy(QObject* parent) : VelmoraObject(parent) {
    setSystemProxy();
}

NetworkProxy::ProxyType NetworkProxy::type() const {
    const auto type = ProxyType(QNetworkProxy::applicationProxy().type());
    qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << int(type);
    return type;
}

void NetworkProxy::setType(ProxyType type) {
    QNetworkProxy proxy = QNetworkProxy::applicationProxy();
    // setApplicationProxy keeps the host of a proxy of any type but this one, which it takes for
    // none.
    proxy.setType(type == DefaultProxy ? QNetworkProxy::NoProxy : QNetworkProxy::ProxyType(type));
    QNetworkProxy::setApplicationProxy(proxy);
    emit typeChanged();
}

QUrl NetworkProxy::url() const {
    return proxyUrl(QNetworkProxy::applicationProxy());
}

void NetworkProxy::setUrl(const QUrl& url) {
    QNetworkProxy proxy = QNetworkProxy::applicationProxy();
    // As DefaultProxy, the proxy would lose the host set below. As NoProxy it keeps it for a later
    // setType.
    if (proxy.type() == QNetworkProxy::DefaultProxy)
        proxy.setType(QNetworkProxy::NoProxy);
    proxy.setHostName(url.host());
    proxy.setPort(url.port(80));
    proxy.setUser(url.userName());
    proxy.setPassword(url.password());
    QNetworkProxy::setApplicationProxy(proxy);
    emit urlChanged();
}

void NetworkProxy::setSystemProxy() {
    qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO;
    const QNetworkProxyQuery query{QUrl(ServiceAddresses::system_proxy_query_url)};
    for (const QNetworkProxy& proxy :
         QNetworkProxyFactory::systemProxyForQuery(query)) { // best first
        qCDebug(FRAMEWORK_NETWORK)
            << Q_FUNC_INFO << proxy.type() << proxy.hostName() << proxy.port();
        // The cast needs ProxyType to have the values of QNetworkProxy::ProxyType.
        const auto type = ProxyType(proxy.type());
        // A SOCKS proxy is passed over. If nothing fits, the application proxy stays as it was.
        if (!proxy.hostName().isEmpty() &&
            (type == DefaultProxy || type == HttpProxy || type == HttpCachingProxy)) {
            setType(HttpProxy);
            setUrl(proxyUrl(proxy));
            break;
        }
    }
    QNetworkProxyFactory::setUseSystemConfiguration(false);
}
