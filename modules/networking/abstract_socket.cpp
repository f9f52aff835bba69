#include "modules/networking/abstract_socket.h"

#include "modules/networking/wrapper_list.h"
#include "utility_qt/string_utility.h"

AbstractSocket::AbstractSocket(std::unique_ptr<QAbstractSocket> socket, QObject* parent)
    : QObject(parent), m_socket(std::move(socket)) {
    const QAbstractSocket* source = m_socket.get();
    connect(source, &QAbstractSocket::hostFound, this, &AbstractSocket::remoteChanged);
    for (const auto event : {&QAbstractSocket::connected, &QAbstractSocket::disconnected}) {
        connect(source, event, this, &AbstractSocket::remoteChanged);
        connect(source, event, this, &AbstractSocket::remotePortChanged);
    }
    connect(source, &QAbstractSocket::stateChanged, this, [this](auto state) {
        if (state == QAbstractSocket::UnconnectedState && m_textMode &&
            m_socket->bytesAvailable() > 0)
            receiveLine(m_socket->readAll()); // which the peer did not end
        emit stateChanged();
    });
    connect(source, &QAbstractSocket::errorOccurred, this, &AbstractSocket::errorChanged);
    connect(source, &QAbstractSocket::readyRead, this, &AbstractSocket::onReadyRead);
}

AbstractSocket::~AbstractSocket() {
    m_socket->disconnect(this);
}

NetworkAddress* AbstractSocket::localAddress() const {
    return newWrapper<NetworkAddress>(m_socket->localAddress());
}

NetworkAddress* AbstractSocket::remoteAddress() const {
    return newWrapper<NetworkAddress>(m_socket->peerAddress());
}

void AbstractSocket::setTextMode(bool enabled) {
    if (std::exchange(m_textMode, enabled) != enabled)
        emit textModeChanged();
}

void AbstractSocket::connectToHost(const QString& hostName, int port, int mode, Protocol protocol) {
    setTextMode(mode & OpenModeText);
    m_socket->connectToHost(hostName, port, QIODevice::OpenMode(mode & ~OpenModeText),
                            QAbstractSocket::NetworkLayerProtocol(protocol));
    emit remoteChanged(); // the name is known at once
}

void AbstractSocket::close() {
    const bool wasValid = valid();
    const SocketState former = state();
    m_socket->close();
    if (valid() != wasValid && state() == former)
        emit stateChanged(); // a socket whose connection has failed stays valid until this
}

bool AbstractSocket::bind(const QJSValue& address, int port, int mode) {
    const QHostAddress local = address.isUndefined() || address.isNull()
                                   ? QHostAddress::Any
                                   : NetworkAddress::toHostAddress(address);
    if (local.isNull()) {
        qDebug() << Q_FUNC_INFO << "Invalid address:" << address.toString();
        return false;
    }
    qDebug() << Q_FUNC_INFO << local.toString() << port;
    return m_socket->bind(local, port, QAbstractSocket::BindMode(mode)); // which signals its errors
}

void AbstractSocket::sendData(const QJSValue& data) {
    if (m_textMode && !data.isString()) {
        qDebug() << Q_FUNC_INFO << "Unsupported data type:" << data.toVariant();
        return;
    }
    const QByteArray bytes =
        StringUtility::toValueData(data, m_textEncoding) + (m_textMode ? "\n" : "");
    if (!bytes.isEmpty())
        m_socket->write(bytes);
}

void AbstractSocket::onReadyRead() {
    constexpr qint64 longestLine = 1 << 20;
    while (m_textMode && (m_socket->canReadLine() || m_socket->bytesAvailable() >= longestLine))
        receiveLine(m_socket->readLine(longestLine));
    if (!m_textMode && m_socket->bytesAvailable() > 0)
        emit dataReceived(m_socket->readAll());
}

void AbstractSocket::receiveLine(QByteArray line) {
    emit dataReceived(StringUtility::toString(line.replace("\r\n", "\n"), m_textEncoding));
}
