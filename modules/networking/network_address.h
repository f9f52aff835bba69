#pragma once

#include <QHostAddress>
#include <QJSValue>
#include <QObject>

// An IP address. A text that is none makes it null.
class NetworkAddress : public QObject {
    Q_OBJECT
    // Such as "192.0.2.1" or "2001:db8::1"; a name is not looked up.
    Q_PROPERTY(QString address READ address WRITE setAddress NOTIFY addressChanged)
    // Whether the address is one of IPv4 or of IPv6.
    Q_PROPERTY(Protocol protocol READ protocol NOTIFY addressChanged)
    // Whether there is no address.
    Q_PROPERTY(bool isNull READ isNull NOTIFY addressChanged)
    // Whether it stands for this machine itself.
    Q_PROPERTY(bool isLoopback READ isLoopback NOTIFY addressChanged)
    // Whether it stands for a group of machines.
    Q_PROPERTY(bool isMulticast READ isMulticast NOTIFY addressChanged)
    // Of an IPv6 address that counts only on one link: the interface, such as "eth0".
    Q_PROPERTY(QString scopeId READ scopeId WRITE setScopeId NOTIFY addressChanged)

public:
    enum Protocol { ProtocolUnknown = -1, ProtocolIPv4, ProtocolIPv6, ProtocolAny };
    Q_ENUM(Protocol)

    explicit NetworkAddress(QObject* parent = nullptr) : QObject(parent) {}
    explicit NetworkAddress(const QHostAddress& address, QObject* parent = nullptr)
        : QObject(parent), m_address(address) {}

    // A script's text or NetworkAddress; null for anything else. Names are not looked up.
    static QHostAddress toHostAddress(const QJSValue& value);

    bool standsFor(const QHostAddress& address) const { return m_address == address; }

    QString address() const { return m_address.toString(); }
    void setAddress(const QString& address);
    Protocol protocol() const { return Protocol(m_address.protocol()); }
    bool isNull() const { return m_address.isNull(); }
    bool isLoopback() const { return m_address.isLoopback(); }
    bool isMulticast() const { return m_address.isMulticast(); }
    QString scopeId() const { return m_address.scopeId(); }
    void setScopeId(const QString& scopeId);

    // Makes the address null.
    Q_INVOKABLE void clear();
    // `netmask` is the length of the prefix.
    Q_INVOKABLE bool isInSubnet(NetworkAddress* subnet, int netmask) const;

signals:
    void addressChanged();

private:
    QHostAddress m_address;
};
