#pragma once

#include "modules/networking/network_configuration.h"
#include "modules/networking/network_interface.h"

class QNetworkConfigurationManager;

// The QML singleton that describes the machine's network. Every read asks the system anew.
class Networking : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY isOnlineChanged)
    Q_PROPERTY(QString hostName READ hostName NOTIFY networkChanged)
    Q_PROPERTY(QString domainName READ domainName NOTIFY networkChanged)
    Q_PROPERTY(QQmlListProperty<NetworkAddress> addresses READ addresses NOTIFY networkChanged)
    Q_PROPERTY(QQmlListProperty<NetworkInterface> interfaces READ interfaces NOTIFY networkChanged)
    Q_PROPERTY(QQmlListProperty<NetworkConfiguration> configurations READ configurations NOTIFY
                   configurationsChanged)
    // The one that requests go out by.
    Q_PROPERTY(
        NetworkConfiguration* activeConfiguration READ activeConfiguration NOTIFY networkChanged)
    Q_PROPERTY(QString nullAddress READ nullAddress CONSTANT)
    Q_PROPERTY(QString broadcastAddress READ broadcastAddress CONSTANT)
    Q_PROPERTY(QString localHostAddress READ localHostAddress CONSTANT)
    Q_PROPERTY(QString localHostIPv6Address READ localHostIPv6Address CONSTANT)
    Q_PROPERTY(QString anyAddress READ anyAddress CONSTANT)
    Q_PROPERTY(QString anyIPv4Address READ anyIPv4Address CONSTANT)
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

    // Whether it is one of those seven.
    Q_INVOKABLE bool isSpecialAddress(const QJSValue& address) const;

signals:
    void isOnlineChanged();
    void networkChanged();
    void configurationsChanged();

private:
    QList<QHostAddress> allAddresses() const { return QNetworkInterface::allAddresses(); }
    QList<QNetworkInterface> allInterfaces() const { return QNetworkInterface::allInterfaces(); }
    auto allConfigurations() const;

    QNetworkConfigurationManager* m_manager;
};
