#include "modules/networking/networking.h"

#include <QHostInfo>
#include <QNetworkConfigurationManager>

QT_WARNING_PUSH
QT_WARNING_DISABLE_DEPRECATED // Qt 5 has no successor to its bearer management

Networking::Networking(QObject* parent)
    : QObject(parent), m_manager(new QNetworkConfigurationManager(this)) {
    using Manager = QNetworkConfigurationManager;
    connect(m_manager, &Manager::onlineStateChanged, this, [this](bool online) {
        qDebug() << Q_FUNC_INFO << online;
        emit networkChanged();
        emit isOnlineChanged();
    });
    connect(m_manager, &Manager::configurationAdded, this, &Networking::configurationsChanged);
    connect(m_manager, &Manager::configurationRemoved, this, &Networking::configurationsChanged);
    connect(m_manager, &Manager::configurationChanged, this,
            [this](const QNetworkConfiguration& configuration) {
                qDebug() << Q_FUNC_INFO << configuration.name() << configuration.identifier();
                emit configurationsChanged();
                emit networkChanged();
            });
}

bool Networking::isOnline() const {
    return m_manager->isOnline();
}

auto Networking::allConfigurations() const {
    return m_manager->allConfigurations();
}

QQmlListProperty<NetworkConfiguration> Networking::configurations() {
    return wrapperList<NetworkConfiguration, &Networking::allConfigurations>(this);
}

// An engine's network access manager has no other, since nothing here gives it one.
NetworkConfiguration* Networking::activeConfiguration() const {
    return newWrapper<NetworkConfiguration>(m_manager->defaultConfiguration());
}

QT_WARNING_POP

QString Networking::hostName() const {
    return QHostInfo::localHostName();
}

QString Networking::domainName() const {
    return QHostInfo::localDomainName();
}

QQmlListProperty<NetworkAddress> Networking::addresses() {
    return wrapperList<NetworkAddress, &Networking::allAddresses>(this);
}

QQmlListProperty<NetworkInterface> Networking::interfaces() {
    return wrapperList<NetworkInterface, &Networking::allInterfaces>(this);
}

bool Networking::isSpecialAddress(const QJSValue& address) const {
    using Address = QHostAddress;
    const Address given = NetworkAddress::toHostAddress(address);
    constexpr Address::SpecialAddress special[] = {
        Address::Null, Address::Broadcast, Address::LocalHost, Address::LocalHostIPv6,
        Address::Any,  Address::AnyIPv6,   Address::AnyIPv4};
    return std::ranges::any_of(special, [&](auto one) { return given == one; });
}
