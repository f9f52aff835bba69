#include "runtime_qt/network/transport/proxy_setup.h"

#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QUrl>

namespace VorlRuntimeQt {

void ProxySetup::setupProxy(const QNetworkProxy& proxy) {
    Proxy_setup_impl::instance().setup_proxy(proxy);
}

void ProxySetup::setupProxy(const QString& host, int port, QNetworkProxy::ProxyType type,
                            UserCredentials* credentials) {
    Proxy_setup_impl::instance().setup_proxy(host, port, type, credentials);
}

void ProxySetup::setupProxy(const QString& address, QNetworkProxy::ProxyType type,
                            UserCredentials* credentials) {
    Proxy_setup_impl::instance().setup_proxy(address, type, credentials);
}

Proxy_setup_impl& Proxy_setup_impl::instance() {
    static Proxy_setup_impl setup;
    return setup;
}

void Proxy_setup_impl::setup_proxy(const QNetworkProxy& proxy) {
    const std::lock_guard lock(mutex_);
    proxy_ = proxy;
}

void Proxy_setup_impl::setup_proxy(const QString& host, int port, QNetworkProxy::ProxyType type,
                                   UserCredentials* credentials) {
    const Credential_values account = Shared_credentials(credentials).values();
    const std::lock_guard lock(mutex_);
    if (credentials || host.compare(proxy_.hostName(), Qt::CaseInsensitive) != 0) {
        proxy_.setUser(account.username);
        proxy_.setPassword(account.password);
    }
    proxy_.setHostName(host);
    proxy_.setPort(static_cast<quint16>(port));
    proxy_.setType(type);
}

void Proxy_setup_impl::setup_proxy(const QString& address, QNetworkProxy::ProxyType type,
                                   UserCredentials* credentials) {
    const QUrl url(address.contains("://") ? address : "//" + address);
    UserCredentials named;
    named.setUserAccount(url.userName(QUrl::FullyDecoded), url.password(QUrl::FullyDecoded));
    const bool names_account = !credentials && !named.userName().isEmpty();
    setup_proxy(url.host(), url.port(0), type, names_account ? &named : credentials);
}

QNetworkProxy Proxy_setup_impl::proxy() const {
    const std::lock_guard lock(mutex_);
    return proxy_;
}

} // namespace VorlRuntimeQt
