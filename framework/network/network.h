#pragma once

#include "framework/network/network_proxy.h"

#include <QVariantMap>

class QNetworkConfigurationManager;

// The machine's network as plain maps and lists, looked up anew at each read.
class Network : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(NetworkProxy* proxy READ proxy CONSTANT)
    // Whether the machine is connected to any network. Servers may be out of reach all the same.
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY onlineStateChanged)
    // The way onto a network that requests go by, as an object like those of `getConfigurations`.
    Q_PROPERTY(QVariantMap defaultConfiguration READ defaultConfiguration NOTIFY networkChanged)
    // The machine's own: objects with "address", "protocol", "isLoopback" and "scopeId".
    Q_PROPERTY(QVariantList addresses READ addresses NOTIFY networkChanged)
    // Objects with "name", "humanReadableName", "hardwareAddress", "isValid" and "addressEntries".
    // Each of these has an "ip", a "netmask", a "broadcast" and a "prefixLength".
    Q_PROPERTY(QVariantList interfaces READ interfaces NOTIFY networkChanged)

public:
    // The enumerations have the numbers of QNetworkConfiguration and QAbstractSocket.

    enum ConfigurationType {
        ConfigurationTypeInternetAccessPoint,
        ConfigurationTypeServiceNetwork,
        ConfigurationTypeUserChoice,
        ConfigurationTypeInvalid
    };
    Q_ENUM(ConfigurationType)
    enum ConfigurationPurpose {
        ConfigurationPurposeUnknown,
        ConfigurationPurposePublic,
        ConfigurationPurposePrivate,
        ConfigurationPurposeServiceSpecific
    };
    Q_ENUM(ConfigurationPurpose)
    enum ConfigurationState {
        ConfigurationStateUndefined = 1,
        ConfigurationStateDefined = 2,
        ConfigurationStateDiscovered = 6,
        ConfigurationStateActive = 14
    };
    Q_ENUM(ConfigurationState)
    enum BearerType {
        BearerUnknown,
        BearerEthernet,
        BearerWLAN,
        Bearer2G,
        BearerCDMA2000,
        BearerWCDMA,
        BearerHSPA,
        BearerBluetooth,
        BearerWiMAX,
        BearerEVDO,
        BearerLTE,
        Bearer3G,
        Bearer4G
    };
    Q_ENUM(BearerType)
    enum NetworkLayerProtocol { ProtocolUnknown = -1, ProtocolIPv4, ProtocolIPv6, ProtocolAny };
    Q_ENUM(NetworkLayerProtocol)

    explicit Network(QObject* parent = nullptr);

    // The proxy of the whole process. The first read takes over the system's HTTP proxy; later
    // changes of the system's settings are not followed.
    NetworkProxy* proxy();
    bool isOnline() const;
    QVariantMap defaultConfiguration() const;
    QVariantList addresses() const;
    QVariantList interfaces() const;

    // The ways onto a network whose state has all bits of `filter`: objects with "name",
    // "identifier", "type", "state", "purpose", "bearerType", "bearerTypeName" and others.
    Q_INVOKABLE QVariantList getConfigurations(int filter = 0) const;
    // Has the system look for networks. `updateCompleted` follows.
    Q_INVOKABLE void updateConfigurations();

signals:
    // The machine has other addresses, or one of the ways onto a network has changed.
    void networkChanged();
    // The machine was connected to a network, or has lost it.
    void onlineStateChanged(bool online);
    // There is a new way onto a network.
    void configurationAdded(const QVariantMap& configuration);
    // A way onto a network has another state or name.
    void configurationChanged(const QVariantMap& configuration);
    // A way onto a network is gone.
    void configurationRemoved(const QVariantMap& configuration);
    // What `updateConfigurations` began is done.
    void updateCompleted();

private:
    QNetworkConfigurationManager* m_manager;
    NetworkProxy* m_proxy = nullptr;
};
