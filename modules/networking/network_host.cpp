#include "modules/networking/network_host.h"

void NetworkHost::setHostName(const QString& name) {
    if (name == hostName())
        return;
    ++m_lookups;
    QHostInfo unresolved;
    unresolved.setHostName(name);
    take(unresolved);
    if (m_autoLookup)
        lookup({});
}

void NetworkHost::lookup(const QString& name) {
    const QString wanted = name.isEmpty() ? hostName() : name;
    if (wanted.isEmpty())
        return;
    QHostInfo::lookupHost(wanted, this, [this, number = ++m_lookups](const QHostInfo& host) {
        if (number == m_lookups)
            take(host);
    });
}

void NetworkHost::take(const QHostInfo& host) {
    if (std::exchange(m_host, host).hostName() != host.hostName())
        emit hostNameChanged();
    emit addressesChanged();
}
