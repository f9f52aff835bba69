#pragma once

#include "modules/networking/network_address.h"
#include "utility_qt/line_buffer.h"
#include "utility_qt/paced_work.h"

#include <QTcpSocket>
#include <QVariant>

// A socket for QML, as TcpSocket and UdpSocket are.
//
// In text mode it sends and receives lines, as strings in `textEncoding`, at first UTF-8; otherwise
// it receives bytes, as an ArrayBuffer, and sends those or strings.
class AbstractSocket : public QObject {
    Q_OBJECT
    // Whether the system has opened the socket.
    Q_PROPERTY(bool valid READ valid NOTIFY stateChanged)
    // `StateConnected` once data can be sent with `sendData`, `StateBound` after `bind`.
    Q_PROPERTY(SocketState state READ state NOTIFY stateChanged)
    // This machine's address in the connection. Its `isNull` is true while there is none.
    Q_PROPERTY(NetworkAddress* localAddress READ localAddress NOTIFY stateChanged)
    // This machine's port in the connection; 0 while there is none.
    Q_PROPERTY(int localPort READ localPort NOTIFY stateChanged)
    // The host as `connectToHost` was given it.
    Q_PROPERTY(QString remoteName READ remoteName NOTIFY remoteChanged)
    // The address of the connected host. Its `isNull` is true while there is none.
    Q_PROPERTY(NetworkAddress* remoteAddress READ remoteAddress NOTIFY remoteChanged)
    // The port of the connected host; 0 while there is none.
    Q_PROPERTY(int remotePort READ remotePort NOTIFY remotePortChanged)
    // What failed last; `ErrorUnknown` also when nothing did.
    Q_PROPERTY(SocketError error READ error NOTIFY errorChanged)
    // What failed last, in words; "Unknown error" also when nothing did.
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)
    // Can be changed while the socket is open; `connectToHost` sets it anew.
    Q_PROPERTY(bool textMode READ textMode WRITE setTextMode NOTIFY textModeChanged)
    Q_PROPERTY(TextEncoding textEncoding MEMBER m_textEncoding NOTIFY textEncodingChanged)

public:
    // The enumerations have the numbers of Qt's own.

    enum SocketState {
        StateUnconnected,
        StateHostLookup,
        StateConnecting,
        StateConnected,
        StateBound,
        StateListening,
        StateClosing
    };
    Q_ENUM(SocketState)
    enum OpenMode {
        OpenModeReadOnly = 1,
        OpenModeWriteOnly = 2,
        OpenModeReadWrite = 3,
        OpenModeText = 16
    };
    Q_ENUM(OpenMode)
    enum BindMode {
        BindModeDefaultForPlatform = 0,
        BindModeShareAddress = 1,
        BindModeDontShareAddress = 2,
        BindModeReuseAddressHint = 4
    };
    Q_ENUM(BindMode)
    enum Protocol { ProtocolUnknown = -1, ProtocolIPv4, ProtocolIPv6, ProtocolAny };
    Q_ENUM(Protocol)
    enum TextEncoding {
        TextEncodingUnknown = -1,
        TextEncodingUtf8,
        TextEncodingLatin1,
        TextEncodingLocal8Bit
    };
    Q_ENUM(TextEncoding)
    enum SocketError {
        ErrorUnknown = -1,
        ErrorConnectionRefused,
        ErrorRemoteHostClosed,
        ErrorHostNotFound,
        ErrorSocketAccess,
        ErrorSocketResource,
        ErrorSocketTimeout,
        ErrorDatagramTooLarge,
        ErrorNetwork,
        ErrorAddressInUse,
        ErrorSocketAddressNotAvailable,
        ErrorUnsupportedSocketOperation,
        ErrorUnfinishedSocketOperation,
        ErrorProxyAuthenticationRequired,
        ErrorSslHandshakeFailed,
        ErrorProxyConnectionRefused,
        ErrorProxyConnectionClosed,
        ErrorProxyConnectionTimeout,
        ErrorProxyNotFound,
        ErrorProxyProtocol,
        ErrorOperation,
        ErrorSslInternal,
        ErrorSslInvalidUserData,
        ErrorTemporary
    };
    Q_ENUM(SocketError)

    ~AbstractSocket() override;

    bool valid() const { return m_socket->isValid(); }
    SocketState state() const { return SocketState(m_socket->state()); }
    NetworkAddress* localAddress() const;
    int localPort() const { return m_socket->localPort(); }
    QString remoteName() const { return m_socket->peerName(); }
    NetworkAddress* remoteAddress() const;
    int remotePort() const { return m_socket->peerPort(); }
    SocketError error() const { return SocketError(m_socket->error()); }
    QString errorString() const { return m_socket->errorString(); }
    bool textMode() const { return m_textMode; }
    void setTextMode(bool enabled);

    // `mode` is a sum of OpenMode: for reading and writing text, unless it is given.
    Q_INVOKABLE void connectToHost(const QString& hostName, int port,
                                   int mode = OpenModeReadWrite | OpenModeText,
                                   Protocol protocol = ProtocolAny);
    // Closes the connection once all is sent.
    Q_INVOKABLE void disconnectFromHost() { m_socket->disconnectFromHost(); }
    // Closes the socket, after it has sent what is left.
    Q_INVOKABLE void close();
    // Without an address, to all of the machine's; without a port, to a free one.
    Q_INVOKABLE bool bind(const QJSValue& address = QJSValue(), int port = 0,
                          int mode = BindModeDefaultForPlatform);
    // In text mode a line feed is added.
    Q_INVOKABLE void sendData(const QJSValue& data);

signals:
    void stateChanged();
    void errorChanged();
    // `remoteName` or `remoteAddress` may have changed.
    void remoteChanged();
    void remotePortChanged();
    void textModeChanged();
    void textEncodingChanged();
    // A line keeps its line feed, which only the last may lack. One of more than a megabyte comes
    // in pieces. The last come before `stateChanged` tells that the connection has ended.
    void dataReceived(const QVariant& data);

protected:
    AbstractSocket(std::unique_ptr<QAbstractSocket> socket, QObject* parent);

    QAbstractSocket& socket() const { return *m_socket; }
    TextEncoding textEncoding() const { return m_textEncoding; }
    LineBuffer& lines() { return m_lines; }
    // Hands over one line, datagram or block of bytes, and is false if there is none.
    virtual bool receiveNext();
    bool receiveLine(const QByteArray& line);

private:
    static constexpr int longestLine = 1 << 20;

    void onStateChanged(QAbstractSocket::SocketState state);
    bool receiveOrEnd();

    std::unique_ptr<QAbstractSocket> m_socket;
    bool m_textMode = false;
    TextEncoding m_textEncoding = TextEncodingUtf8;
    LineBuffer m_lines{longestLine};
    // The connection has ended, and `stateChanged` tells so once all is handed over: apps then take
    // what they have got for the whole.
    bool m_endsAfterData = false;
    PacedWork m_reception{[this] { return receiveOrEnd(); }};
};

// A stream of bytes to and from a host.
class TcpSocket : public AbstractSocket {
    Q_OBJECT

public:
    explicit TcpSocket(QObject* parent = nullptr)
        : AbstractSocket(std::make_unique<QTcpSocket>(), parent) {}
};
