#pragma once

#include "modules/networking/network_address.h"
#include "modules/networking/wrapper_list.h"

#include <QNetworkInterface>

// One of the machine's network interfaces, as it was when this object was made.
class NetworkInterface : public QObject {
    Q_OBJECT
    // False for an interface that is gone.
    Q_PROPERTY(bool valid READ valid CONSTANT)
    // The system's short name, such as "eth0".
    Q_PROPERTY(QString name READ name CONSTANT)
    // The name for people, where the system has another.
    Q_PROPERTY(QString displayName READ displayName CONSTANT)
    // Such as "00:1B:44:11:3A:B7".
    Q_PROPERTY(QString hardwareAddress READ hardwareAddress CONSTANT)
    // Whether it leads only to this machine itself.
    Q_PROPERTY(bool isLoopback READ isLoopback CONSTANT)
    // Whether it can send to groups.
    Q_PROPERTY(bool canMulticast READ canMulticast CONSTANT)
    // The machine's own addresses on this interface.
    Q_PROPERTY(QQmlListProperty<NetworkAddress> addresses READ addresses CONSTANT)

public:
    explicit NetworkInterface(const QNetworkInterface& interface, QObject* parent = nullptr)
        : QObject(parent), m_interface(interface) {}

    const QNetworkInterface& interface() const { return m_interface; }
    bool standsFor(const QNetworkInterface& interface) const {
        return m_interface.name() == interface.name() && m_interface.flags() == interface.flags() &&
               m_interface.addressEntries() == interface.addressEntries();
    }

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
