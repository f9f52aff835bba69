#pragma once

#include <QNetworkProxy>

#include <mutex>

namespace VorlRuntimeQt {

class UserCredentials;

// The proxy through which the runtime's requests go. A network manager takes it when it is
// initialised, so set it before layers are. For any thread.
class ProxySetup {
public:
    static void setupProxy(const QNetworkProxy& proxy);
    // Without credentials the earlier account stays, provided the host is the same.
    static void setupProxy(const QString& host, int port, QNetworkProxy::ProxyType type,
                           UserCredentials* credentials = nullptr);
    // "[scheme://]host[:port][/]"; the scheme is not looked at.
    static void setupProxy(const QString& address, QNetworkProxy::ProxyType type,
                           UserCredentials* credentials = nullptr);
};

// The state behind ProxySetup.
class Proxy_setup_impl {
public:
    static Proxy_setup_impl& instance();

    void setup_proxy(const QNetworkProxy& proxy);
    void setup_proxy(const QString& host, int port, QNetworkProxy::ProxyType type,
                     UserCredentials* credentials);
    void setup_proxy(const QString& address, QNetworkProxy::ProxyType type,
                     UserCredentials* credentials);

    // Without a host name until one is set up.
    QNetworkProxy proxy() const;
    QString host() const { return proxy().hostName(); }
    quint16 port() const { return proxy().port(); }
    QNetworkProxy::ProxyType type() const { return proxy().type(); }
    QString username() const { return proxy().user(); }
    QString password() const { return proxy().password(); }

private:
    mutable std::mutex mutex_;
    QNetworkProxy proxy_;
};

} // namespace VorlRuntimeQt
