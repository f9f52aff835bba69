#pragma once

#include "framework/base/velmora_object.h"

#include <QUrl>

// The proxy of the whole process. Making this object takes over the system's HTTP proxy once; from
// then on the system's settings are no longer followed.
class NetworkProxy : public VelmoraObject {
    Q_OBJECT
    // `NoProxy` for direct connections; `DefaultProxy` means the same when it is written. The
    // others use the one at `url`.
    Q_PROPERTY(ProxyType type READ type WRITE setType NOTIFY typeChanged)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)

public:
    enum ProxyType {
        DefaultProxy,
        Socks5Proxy,
        NoProxy,
        HttpProxy,
        HttpCachingProxy,
        FtpCachingProxy
    };
    Q_ENUM(ProxyType)

    explicit NetworkProxy(QObject* parent = nullptr);

    ProxyType type() const;
    void setType(ProxyType type);
    // Host, port (80 when none is written), user name and password.
    QUrl url() const;
    void setUrl(const QUrl& url);

    void setSystemProxy();

signals:
    void typeChanged();
    void urlChanged();
};
