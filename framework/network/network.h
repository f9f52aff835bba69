#pragma once

#include "framework/network/network_proxy.h"

#include <QVariantMap>

class QNetworkConfigurationManager;

// The machine's network as plain maps and lists, looked up anew at each read.
class Network : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(NetworkProxy* proxy READ proxy CONSTANT)
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY onlineStateChanged)
    Q_PROPERTY(QVariantMap defaultConfiguration READ defaultConfiguration)
    Q_PROPERTY(QVariantList addresses READ addresses)
    Q_PROPERTY(QVariantList interfaces READ interfaces)

public:
    // The numbers of QNetworkConfiguration and QAbstractSocket.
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

    // Made on first use, which ends the following of the system's proxy settings.
    NetworkProxy* proxy();
    bool isOnline() const;
    QVariantMap defaultConfiguration() const;
    QVariantList addresses() const;
    QVariantList interfaces() const;

    // Those whose state has all the bits of `filter`.
    Q_INVOKABLE QVariantList getConfigurations(int filter = 0) const;
    // Ends with updateCompleted.
    Q_INVOKABLE void updateConfigurations();

signals:
    void onlineStateChanged(bool online);
    void configurationAdded(const QVariantMap& configuration);
    void configurationChanged(const QVariantMap& configuration);
    void configurationRemoved(const QVariantMap& configuration);
    void updateCompleted();

private:
    QNetworkConfigurationManager* m_manager;
    NetworkProxy* m_proxy = nullptr;
};
