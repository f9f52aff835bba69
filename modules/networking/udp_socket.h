#pragma once

#include "modules/networking/abstract_socket.h"
#include "modules/networking/network_interface.h"

#include <QUdpSocket>

// A socket for datagrams. Bound, it receives datagrams; connected to a host, it works like a
// stream, where a line also ends with its datagram.
class UdpSocket : public AbstractSocket {
    Q_OBJECT
    // The one that datagrams to a group go out by. Can be written once the socket is bound or
    // connected.
    Q_PROPERTY(NetworkInterface* multicastInterface READ multicastInterface WRITE
                   setMulticastInterface NOTIFY multicastInterfaceChanged)

public:
    explicit UdpSocket(QObject* parent = nullptr)
        : AbstractSocket(std::make_unique<QUdpSocket>(), parent) {}

    NetworkInterface* multicastInterface() const;
    void setMulticastInterface(const NetworkInterface* networkInterface);

    // `address` is not looked up.
    Q_INVOKABLE void sendDatagram(const QJSValue& datagram, const QString& address, int port);
    // Without an interface, on the system's default one. For a group of IPv4, bind to
    // `Networking.anyIPv4Address`: a socket that is bound to all addresses cannot join it.
    Q_INVOKABLE bool joinMulticastGroup(const QJSValue& groupAddress,
                                        NetworkInterface* networkInterface = nullptr);
    // With the same interface as for joining. False where that fails.
    Q_INVOKABLE bool leaveMulticastGroup(const QJSValue& groupAddress,
                                         NetworkInterface* networkInterface = nullptr);

signals:
    // A string; or bytes, with TextEncodingUnknown.
    void datagramReceived(const QVariant& datagram, const QString& address, int port);
    void multicastInterfaceChanged();

protected:
    bool receiveNext() override;

private:
    using MembershipChange = bool (QUdpSocket::*)(const QHostAddress&, const QNetworkInterface&);

    QUdpSocket& udp() const { return static_cast<QUdpSocket&>(socket()); }
    bool isOpen() const;
    bool changeMembership(MembershipChange change, const QJSValue& groupAddress,
                          const NetworkInterface* networkInterface);
};
