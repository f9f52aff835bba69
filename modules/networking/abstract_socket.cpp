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
    connect(source, &QAbstractSocket::stateChanged, this, &AbstractSocket::onStateChanged);
    connect(source, &QAbstractSocket::errorOccurred, this, &AbstractSocket::errorChanged);
    connect(source, &QAbstractSocket::readyRead, this, [this] { m_reception.start(); });
    m_socket->setReadBufferSize(longestLine); // a peer that sends more has to wait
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

void AbstractSocket::onStateChanged(QAbstractSocket::SocketState state) {
    const bool isOver = state == QAbstractSocket::UnconnectedState;
    if (isOver && m_socket->bytesAvailable() > 0)
        m_lines.append(m_socket->readAll()); // Qt drops it when the socket connects anew
    if (isOver && m_textMode)
        m_lines.endLine();
    m_endsAfterData = isOver && !m_lines.isEmpty();
    if (m_endsAfterData)
        m_reception.start();
    else
        emit stateChanged();
}

bool AbstractSocket::receiveOrEnd() {
    const bool hasReceived = receiveNext();
    if (!hasReceived && std::exchange(m_endsAfterData, false))
        emit stateChanged();
    return hasReceived;
}

void AbstractSocket::close() {
    if (state() != StateUnconnected)
        m_lines.clear();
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

bool AbstractSocket::receiveNext() {
    if (m_textMode)
        return receiveLine(m_lines.next(*m_socket));
    QByteArray bytes = m_lines.takeAll();
    if (m_socket->bytesAvailable() > 0)
        bytes += m_socket->readAll();
    if (!bytes.isEmpty())
        emit dataReceived(bytes);
    return !bytes.isEmpty();
}

bool AbstractSocket::receiveLine(const QByteArray& line) {
    if (!line.isEmpty())
        emit dataReceived(StringUtility::toString(line, m_textEncoding));
    return !line.isEmpty();
}
