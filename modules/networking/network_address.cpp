#include "modules/networking/network_address.h"

#include <QDebug>

QHostAddress NetworkAddress::toHostAddress(const QJSValue& value) {
    if (value.isString())
        return QHostAddress(value.toString());
    if (const auto* address = qobject_cast<NetworkAddress*>(value.toQObject()))
        return address->m_address;
    if (!value.isUndefined() && !value.isNull())
        qWarning() << Q_FUNC_INFO
                   << (value.isQObject() ? "Not an NetworkAddress:" : "Not a storing or QObject:")
                   << value.toString();
    return {};
}

void NetworkAddress::setAddress(const QString& text) {
    if (text == address())
        return;
    m_address = QHostAddress(text);
    emit addressChanged();
}

void NetworkAddress::setScopeId(const QString& id) {
    if (id == scopeId())
        return;
    m_address.setScopeId(id);
    emit addressChanged();
}

void NetworkAddress::clear() {
    m_address.clear();
    emit addressChanged();
}

bool NetworkAddress::isInSubnet(NetworkAddress* subnet, int netmask) const {
    return subnet && m_address.isInSubnet(subnet->m_address, netmask);
}
