/*
 * Shows the state of Qt's bearer management and of the network interfaces as maps and lists that
 * QML can read. The getters ask Qt at each call and keep no copy. The constructor ties the
 * manager's signals to those of this class, turning configurations into maps on the way, and
 * networkChanged tells readers that the default configuration, the addresses and the interfaces
 * may have to be read again.
 */
#include "framework/network/network.h"

#include "utility_qt/network_watch.h"

#include <QNetworkConfigurationManager>
#include <QNetworkInterface>

QT_WARNING_PUSH
QT_WARNING_DISABLE_DEPRECATED // Qt 5 has no successor to its bearer management

namespace {

// Declared ahead because the list and the map call each other: a configuration may contain others
// as its children.
QVariantMap configurationMap(const QNetworkConfiguration& configuration);

QVariantList configurationList(const QList<QNetworkConfiguration>& configurations) {
    QVariantList list;
    for (const QNetworkConfiguration& configuration : configurations)
        list += configurationMap(configuration);
    return list;
}

QVariantMap configurationMap(const QNetworkConfiguration& configuration) {
    // The enumerations go out as plain numbers, to be compared with those that Network declares.
    return {{"bearerType", int(configuration.bearerType())},
            {"bearerTypeFamily", int(configuration.bearerTypeFamily())},
            {"bearerTypeName", configuration.bearerTypeName()},
            {"children", configurationList(configuration.children())},
            {"identifier", configuration.identifier()},
            {"isRoamingAvailable", configuration.isRoamingAvailable()},
            {"isValid", configuration.isValid()},
            {"name", configuration.name()},
            {"purpose", int(configuration.purpose())},
            {"state", int(configuration.state())},
            {"type", int(configuration.type())}};
}

QVariant addressMap(const QHostAddress& address) {
    // A missing address becomes an invalid QVariant, which QML sees as undefined, instead of a map
    // with empty fields. The broadcast of an IPv6 entry is such a case, as IPv6 has none.
    if (address.isNull())
        return {};
    return QVariantMap{{"address", address.toString()},
                       {"isLoopback", address.isLoopback()},
                       {"scopeId", address.scopeId()},
                       {"protocol", int(address.protocol())}};
}

QVariantMap interfaceMap(const QNetworkInterface& interface) {
    QVariantList entries;
    for (const QNetworkAddressEntry& entry : interface.addressEntries())
        entries += QVariantMap{{"broadcast", addressMap(entry.broadcast())},
                               {"ip", addressMap(entry.ip())},
                               {"netmask", addressMap(entry.netmask())},
                               {"prefixLength", entry.prefixLength()}};
    return {{"hardwareAddress", interface.hardwareAddress()},
            {"humanReadableName", interface.humanReadableName()},
            {"isValid", interface.isValid()},
            {"name", interface.name()},
            {"addressEntries", entries}};
}

} // namespace

Network::Network(QObject* parent)
    : VelmoraObject(parent), m_manager(new QNetworkConfigurationManager(this)) {
    using Manager = QNetworkConfigurationManager;
    // Connects a manager's signal that carries a configuration to the signal of this class that
    // carries its map. The inner lambda must copy `target`, since it runs long after this call has
    // returned.
    const auto forward = [this](auto source, auto target) {
        connect(m_manager, source, this,
                [this, target](const QNetworkConfiguration& configuration) {
                    emit(this->*target)(configurationMap(configuration));
                });
    };
    connect(m_manager, &Manager::onlineStateChanged, this, &Network::onlineStateChanged);
    forward(&Manager::configurationAdded, &Network::configurationAdded);
    forward(&Manager::configurationChanged, &Network::configurationChanged);
    forward(&Manager::configurationRemoved, &Network::configurationRemoved);
    connect(m_manager, &Manager::updateCompleted, this, &Network::updateCompleted);
    // The same signal is also forwarded above with its configuration; here the argument is
    // dropped, and it only makes the bound properties read anew.
    connect(m_manager, &Manager::configurationChanged, this, &Network::networkChanged);
    connect(&NetworkWatch::instance(), &NetworkWatch::changed, this, &Network::networkChanged);
}

NetworkProxy* Network::proxy() {
    // Made at the first read and kept, so that the pointer stays the same, as a CONSTANT property
    // promises. As a child it is deleted together with this object.
    if (!m_proxy)
        m_proxy = new NetworkProxy(this);
    return m_proxy;
}

bool Network::isOnline() const {
    return m_manager->isOnline();
}

QVariantMap Network::defaultConfiguration() const {
    return configurationMap(m_manager->defaultConfiguration());
}

QVariantList Network::addresses() const {
    QVariantList list;
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        list += addressMap(address);
    return list;
}

QVariantList Network::interfaces() const {
    QVariantList list;
    for (const QNetworkInterface& interface : QNetworkInterface::allInterfaces())
        list += interfaceMap(interface);
    return list;
}

QVariantList Network::getConfigurations(int filter) const {
    // A filter of 0 asks for no bits and so gives all configurations. An active one has the state
    // 14, which includes the bits of 6 and 2, so it is also found when asking for discovered or
    // defined ones.
    return configurationList(
        m_manager->allConfigurations(QNetworkConfiguration::StateFlags(filter)));
}

void Network::updateConfigurations() {
    m_manager->updateConfigurations();
}

QT_WARNING_POP
