#pragma once

#include "modules/networking/network_configuration.h"
#include "modules/networking/network_interface.h"

class QNetworkConfigurationManager;

// The QML singleton that describes the machine's network. Every read asks the system anew.
class Networking : public QObject {
    Q_OBJECT
    // Whether the machine is connected to any network. Servers may be out of reach all the same.
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY isOnlineChanged)
    // This machine's name.
    Q_PROPERTY(QString hostName READ hostName NOTIFY networkChanged)
    // What follows this machine's name in its network, if anything.
    Q_PROPERTY(QString domainName READ domainName NOTIFY networkChanged)
    // This machine's own, of all interfaces.
    Q_PROPERTY(QQmlListProperty<NetworkAddress> addresses READ addresses NOTIFY networkChanged)
    // This machine's network cards, real and virtual.
    Q_PROPERTY(QQmlListProperty<NetworkInterface> interfaces READ interfaces NOTIFY networkChanged)
    // The ways onto a network that the system knows.
    Q_PROPERTY(QQmlListProperty<NetworkConfiguration> configurations READ configurations NOTIFY
                   configurationsChanged)
    // The way that requests go out by.
    Q_PROPERTY(
        NetworkConfiguration* activeConfiguration READ activeConfiguration NOTIFY networkChanged)
    // Empty: no address.
    Q_PROPERTY(QString nullAddress READ nullAddress CONSTANT)
    // "255.255.255.255": all machines of the local network.
    Q_PROPERTY(QString broadcastAddress READ broadcastAddress CONSTANT)
    // "127.0.0.1": this machine itself.
    Q_PROPERTY(QString localHostAddress READ localHostAddress CONSTANT)
    // "::1": this machine itself.
    Q_PROPERTY(QString localHostIPv6Address READ localHostIPv6Address CONSTANT)
    // The same as `anyIPv4Address`. To bind a socket to all addresses, those of IPv6 too, leave the
    // address out.
    Q_PROPERTY(QString anyAddress READ anyAddress CONSTANT)
    // "0.0.0.0": for `bind`, all addresses of this machine that are of IPv4.
    Q_PROPERTY(QString anyIPv4Address READ anyIPv4Address CONSTANT)
    // "::": for `bind`, all addresses of this machine that are of IPv6.
    Q_PROPERTY(QString anyIPv6Address READ anyIPv6Address CONSTANT)

public:
    explicit Networking(QObject* parent = nullptr);

    bool isOnline() const;
    QString hostName() const;
    QString domainName() const;
    QQmlListProperty<NetworkAddress> addresses();
    QQmlListProperty<NetworkInterface> interfaces();
    QQmlListProperty<NetworkConfiguration> configurations();
    NetworkConfiguration* activeConfiguration() const;

    QString nullAddress() const { return {}; }
    QString broadcastAddress() const { return QHostAddress(QHostAddress::Broadcast).toString(); }
    QString localHostAddress() const { return QHostAddress(QHostAddress::LocalHost).toString(); }
    QString localHostIPv6Address() const {
        return QHostAddress(QHostAddress::LocalHostIPv6).toString();
    }
    QString anyAddress() const { return QHostAddress(QHostAddress::Any).toString(); }
    QString anyIPv4Address() const { return QHostAddress(QHostAddress::AnyIPv4).toString(); }
    QString anyIPv6Address() const { return QHostAddress(QHostAddress::AnyIPv6).toString(); }

    // Whether it is null or one of the addresses that this object names.
    Q_INVOKABLE bool isSpecialAddress(const QJSValue& address) const;

signals:
    void isOnlineChanged();
    // The machine was connected or disconnected, or one of the ways onto a network has changed.
    void networkChanged();
    void configurationsChanged();

private:
    QList<QHostAddress> allAddresses() const { return QNetworkInterface::allAddresses(); }
    QList<QNetworkInterface> allInterfaces() const { return QNetworkInterface::allInterfaces(); }
    auto allConfigurations() const;

    QNetworkConfigurationManager* m_manager;
};
