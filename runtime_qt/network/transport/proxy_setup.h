#pragma once

#include <QNetworkProxy>

#include <mutex>

namespace VorlRuntimeQt {

class UserCredentials;

// The proxy through which the runtime's requests go, from the next one on. For any thread.
class ProxySetup {
public:
    static void setupProxy(const QNetworkProxy& proxy);
    // Without credentials the earlier account stays, provided the host is the same.
    static void setupProxy(const QString& host, int port, QNetworkProxy::ProxyType type,
                           UserCredentials* credentials = nullptr);
    // "[scheme://][user:password@]host[:port][/]"; the scheme is not looked at. Credentials win
    // over the account in the address.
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
