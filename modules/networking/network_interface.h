#pragma once

#include "modules/networking/network_address.h"
#include "modules/networking/wrapper_list.h"

#include <QNetworkInterface>

// One of the machine's network interfaces, as it was when this object was made.
class NetworkInterface : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool valid READ valid CONSTANT)
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QString displayName READ displayName CONSTANT)
    Q_PROPERTY(QString hardwareAddress READ hardwareAddress CONSTANT)
    Q_PROPERTY(bool isLoopback READ isLoopback CONSTANT)
    Q_PROPERTY(bool canMulticast READ canMulticast CONSTANT)
    Q_PROPERTY(QQmlListProperty<NetworkAddress> addresses READ addresses CONSTANT)

public:
    explicit NetworkInterface(const QNetworkInterface& interface, QObject* parent = nullptr)
        : QObject(parent), m_interface(interface) {}

    const QNetworkInterface& interface() const { return m_interface; }
    bool valid() const { return m_interface.isValid(); }
    QString name() const { return m_interface.name(); }
    QString displayName() const { return m_interface.humanReadableName(); }
    QString hardwareAddress() const { return m_interface.hardwareAddress(); }
    bool isLoopback() const { return m_interface.flags() & QNetworkInterface::IsLoopBack; }
    bool canMulticast() const { return m_interface.flags() & QNetworkInterface::CanMulticast; }
    QQmlListProperty<NetworkAddress> addresses() {
        return wrapperList<NetworkAddress, &NetworkInterface::hostAddresses>(this);
    }

private:
    QList<QHostAddress> hostAddresses() const {
        QList<QHostAddress> addresses;
        for (const QNetworkAddressEntry& entry : m_interface.addressEntries())
            addresses += entry.ip();
        return addresses;
    }

    QNetworkInterface m_interface;
};
