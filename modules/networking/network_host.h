#pragma once

#include "modules/networking/network_address.h"
#include "modules/networking/wrapper_list.h"

#include <QHostInfo>

// A host name and the addresses it was looked up to. Only the latest look-up counts; one that fails
// ends with no addresses.
//
// `autoLookup`, at first true, says whether a new name is looked up at once.
class NetworkHost : public QObject {
    Q_OBJECT
    // Writing it empties `addresses` until the look-up is done. A numeric address, such as
    // "127.0.0.1", then gives way to the name that the network knows for it, such as "localhost".
    Q_PROPERTY(QString hostName READ hostName WRITE setHostName NOTIFY hostNameChanged)
    Q_PROPERTY(bool autoLookup MEMBER m_autoLookup NOTIFY autoLookupChanged)
    // Empty until the look-up is done, and where the name has none.
    Q_PROPERTY(QQmlListProperty<NetworkAddress> addresses READ addresses NOTIFY addressesChanged)

public:
    using QObject::QObject;

    QString hostName() const { return m_host.hostName(); }
    void setHostName(const QString& hostName);
    QQmlListProperty<NetworkAddress> addresses() {
        return wrapperList<NetworkAddress, &NetworkHost::hostAddresses>(this);
    }

    // Looks up this name, which becomes `hostName` with the result; for an empty text, `hostName`
    // once more.
    Q_INVOKABLE void lookup(const QString& hostName);

signals:
    void hostNameChanged();
    void addressesChanged();
    void autoLookupChanged();

private:
    QList<QHostAddress> hostAddresses() const { return m_host.addresses(); }
    void take(const QHostInfo& host);

    QHostInfo m_host;
    bool m_autoLookup = true;
    uint m_lookups = 0;
};
