#include "modules/networking/udp_socket.h"

#include "utility_qt/string_utility.h"

#include <QNetworkDatagram>

// While it looks a host up, Qt's socket calls itself valid and has nothing to ask yet.
bool UdpSocket::isOpen() const {
    return valid() && udp().socketDescriptor() != -1 &&
           udp().state() != QAbstractSocket::HostLookupState;
}

NetworkInterface* UdpSocket::multicastInterface() const {
    return newWrapper<NetworkInterface>(isOpen() ? udp().multicastInterface()
                                                 : QNetworkInterface());
}

void UdpSocket::setMulticastInterface(const NetworkInterface* networkInterface) {
    if (!networkInterface || !isOpen() ||
        networkInterface->interface().index() == udp().multicastInterface().index())
        return;
    udp().setMulticastInterface(networkInterface->interface());
    emit multicastInterfaceChanged();
}

void UdpSocket::sendDatagram(const QJSValue& datagram, const QString& address, int port) {
    if (datagram.isNull() || datagram.isUndefined())
        return;
    const QByteArray bytes = StringUtility::toValueData(datagram, textEncoding());
    if (!bytes.isNull())
        udp().writeDatagram(bytes, QHostAddress(address), port); // which signals its errors
}

bool UdpSocket::joinMulticastGroup(const QJSValue& groupAddress,
                                   NetworkInterface* networkInterface) {
    return changeMembership(&QUdpSocket::joinMulticastGroup, groupAddress, networkInterface);
}

bool UdpSocket::leaveMulticastGroup(const QJSValue& groupAddress,
                                    NetworkInterface* networkInterface) {
    return changeMembership(&QUdpSocket::leaveMulticastGroup, groupAddress, networkInterface);
}

bool UdpSocket::changeMembership(MembershipChange change, const QJSValue& groupAddress,
                                 const NetworkInterface* networkInterface) {
    const QHostAddress group = NetworkAddress::toHostAddress(groupAddress);
    if (group.isNull()) {
        qWarning() << Q_FUNC_INFO << "Null address:" << groupAddress.toString();
        return false;
    }
    const bool changed =
        isOpen() && (udp().*change)(group, networkInterface ? networkInterface->interface()
                                                            : QNetworkInterface());
    if (changed)
        emit multicastInterfaceChanged();
    else
        emit errorChanged();
    return changed;
}

// By datagrams when connected, too: Qt finds no lines in them, and would cut long ones short.
bool UdpSocket::receiveNext() {
    if (textMode() && receiveLine(lines().next()))
        return true;
    if ((state() != StateBound && state() != StateConnected) || !udp().hasPendingDatagrams())
        return false;
    const QNetworkDatagram datagram = udp().receiveDatagram();
    if (!datagram.isValid())
        return false;
    const QByteArray bytes = datagram.data();
    if (state() == StateBound) {
        const QVariant content =
            textEncoding() < 0 ? QVariant(bytes) : StringUtility::toString(bytes, textEncoding());
        emit datagramReceived(content, datagram.senderAddress().toString(), datagram.senderPort());
    } else if (textMode()) {
        lines().append(bytes);
        lines().endLine(); // what ends with its datagram is a line
    } else if (!bytes.isEmpty()) {
        emit dataReceived(bytes);
    }
    return true;
}
