/*
 * Answers the requests on one socket as a script says, driven by the socket's signals and a timer.
 * Received bytes gather in m_received; in the state Reading, readRequest() takes a request off
 * them, gets its reply from the script and hands it to play(). From there the state runs through
 * Delaying, Holding and Sending. After a complete reply it returns to Reading, while a reply that
 * stalls or closes ends in Done, where nothing more is answered.
 */
#include "testing/qt/http_connection.h"

#include <QTcpSocket>
#include <QTimer>

#include <stdexcept>

namespace Testing {
namespace {

// Qt puts the phrase into its error texts.
QByteArray reasonPhrase(int status) {
    static const QMap<int, QByteArray> phrases = {
        {200, "OK"},        {400, "Bad Request"}, {401, "Unauthorized"},
        {403, "Forbidden"}, {404, "Not Found"},   {500, "Internal Server Error"}};
    return phrases.value(status, "Scripted");
}

QByteArray headOf(const HttpReply& reply, qint64 bodySize, bool closes) {
    QByteArray head =
        "HTTP/1.1 " + QByteArray::number(reply.status) + ' ' + reasonPhrase(reply.status) + "\r\n";
    for (const auto& [name, value] : reply.headers)
        head += name + ": " + value + "\r\n";
    // Untold, the client might send its next request into the closing connection.
    if (closes && reply.header("Connection").isNull())
        head += "Connection: close\r\n";
    if (reply.endless || reply.claimedLength.value_or(0) < 0)
        return head + "\r\n";
    // The length of the whole body is announced even if less is sent: "abcd" with cutAfter = 2
    // says 4 and sends 2, so the client can tell that bytes are missing.
    const qint64 length = reply.claimedLength.value_or(bodySize);
    return head + "Content-Length: " + QByteArray::number(length) + "\r\n\r\n";
}

} // namespace

HttpConnection::HttpConnection(QTcpSocket* socket, int number, Script& script)
    : QObject(socket), m_socket(socket), m_number(number), m_script(script) {
    connect(socket, &QTcpSocket::readyRead, this, &HttpConnection::readRequest);
    connect(socket, &QTcpSocket::bytesWritten, this, &HttpConnection::sendMore);
}

void HttpConnection::readRequest() {
    // Read in every state, as a request may arrive while a reply is under way. It waits in
    // m_received until sendMore() calls this again.
    m_received += m_socket->readAll();
    if (m_state != State::Reading)
        return;
    std::optional<HttpRequest> request;
    try {
        request = takeRequest(m_received);
    } catch (const std::runtime_error& error) {
        qWarning("ScriptedServer refuses a request: %s", error.what());
        // Otherwise the method and headers of the request before would shape this reply, a HEAD
        // for one leaving it without a body.
        m_request = {};
        play({.status = 400, .headers = {{"Connection", "close"}}, .body = error.what()});
    }
    if (!request)
        return;
    m_request = std::move(*request);
    m_request.connection = m_number;
    play(m_script.replyTo(m_request));
}

void HttpConnection::play(HttpReply reply) {
    m_reply = std::move(reply);
    m_state = State::Delaying;
    // Even without a delay the reply goes out from the event loop, so requests that arrived
    // together don't nest their calls. The timer is dropped if the connection is destroyed first.
    QTimer::singleShot(m_reply.delayMs, Qt::PreciseTimer, this, [this] {
        m_state = State::Holding;
        sendIfReleased();
    });
}

// Called by the timer and by a release, in either order. A release during the delay does nothing
// here; the timer then finds the name released.
void HttpConnection::sendIfReleased() {
    if (m_state == State::Holding &&
        (m_reply.heldUntil.isEmpty() || m_script.isReleased(m_reply.heldUntil)))
        send();
}

void HttpConnection::send() {
    m_state = State::Done;
    if (m_reply.stall || m_socket->state() != QAbstractSocket::ConnectedState)
        return;
    if (m_reply.hangUp) {
        m_socket->disconnectFromHost();
        return;
    }

    const bool fromFile = !m_reply.bodyFile.isEmpty();
    m_bodyFile.setFileName(m_reply.bodyFile);
    if (fromFile && !m_bodyFile.open(QIODevice::ReadOnly))
        qFatal("ScriptedServer cannot read %s", qPrintable(m_reply.bodyFile));
    const qint64 whole = fromFile ? m_bodyFile.size() : m_reply.body.size();
    // For HEAD the size is 0 though the head tells the full length. A limit beyond the body is
    // lowered to it: 100 for "abcd" sends 4.
    const std::optional<int> limit = m_reply.cutAfter ? m_reply.cutAfter : m_reply.stallAfter;
    const qint64 size = m_request.method == "HEAD" ? 0
                        : limit                    ? qMin<qint64>(*limit, whole)
                                                   : whole;
    m_socket->write(headOf(m_reply, whole, closesAfterReply()) +
                    m_reply.body.left(fromFile ? 0 : int(size)));
    m_unsent = fromFile ? size : 0;
    m_state = State::Sending;
    sendMore();
}

void HttpConnection::sendMore() {
    // Less than this may be waiting in the socket when another piece is added, so large files and
    // endless bodies don't fill the memory. Each bytesWritten signal resumes the loops.
    constexpr qint64 pieceSize = 1 << 20;
    if (m_state != State::Sending)
        return;
    while (m_reply.endless && m_socket->state() == QAbstractSocket::ConnectedState) {
        if (m_socket->bytesToWrite() >= pieceSize)
            return;
        m_socket->write(m_reply.body);
    }
    while (m_unsent > 0) {
        if (m_socket->bytesToWrite() >= pieceSize)
            return;
        const QByteArray piece = m_bodyFile.read(qMin(m_unsent, pieceSize));
        // An empty piece, from a file that has shrunk or fails to read, would keep this loop going
        // for ever.
        if (m_socket->write(piece) <= 0)
            return m_socket->abort();
        m_unsent -= piece.size();
    }
    m_bodyFile.close();
    m_state = State::Done;
    if (m_reply.stallAfter)
        return;
    if (closesAfterReply() || m_reply.cutAfter) {
        m_socket->disconnectFromHost(); // after what is written has gone out
        return;
    }
    m_state = State::Reading;
    readRequest();
}

// After a false or absent length the client can't tell where the next reply would begin, so the
// connection can't be used again.
bool HttpConnection::closesAfterReply() const {
    return m_reply.claimedLength || m_reply.endless ||
           m_request.headers.value("connection").toLower() == "close" ||
           m_reply.header("Connection").toLower() == "close";
}

} // namespace Testing
