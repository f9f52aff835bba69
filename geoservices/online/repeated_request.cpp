/*
 * Keeps up to two attempts at one request going and passes on a single outcome. start() sends the
 * first and has m_stalled watch it; when that wants a repeat, askBeside() sends another on a new
 * connection. Both end in isOver(), which holds back a lost attempt while the other still runs.
 */
#include "geoservices/online/repeated_request.h"

#include "utility_qt/network_watch.h"

namespace GeoServices {

RepeatedRequest::RepeatedRequest(Connections& connections, std::function<QNetworkReply*()> ask,
                                 std::function<void(const QByteArray&)> succeeded,
                                 std::function<void(const QString&)> failed, bool mayBeMissing)
    : m_connections(connections), m_ask(std::move(ask)), m_succeeded(std::move(succeeded)),
      m_failed(std::move(failed)), m_mayBeMissing(mayBeMissing) {
    // Only a request still under way is sent anew; one that is over stays over.
    connect(&NetworkWatch::instance(), &NetworkWatch::changed, this, [this] {
        if (m_first || m_beside) // the old connection is dead
            start();
    });
    connect(&m_stalled, &StalledAnswer::repeatWanted, this, &RepeatedRequest::askBeside);
}

void RepeatedRequest::start() {
    stop();
    // Sent before it is watched, since watch() reads the idleness from m_first.
    watch(*send(m_first));
}

void RepeatedRequest::stop() {
    // The manager lives on for other requests, so this connection does not end with the reply and
    // has to be cut here.
    disconnect(m_others);
    m_stalled.stop();
    m_first.reset();
    m_beside.reset();
}

// Until it begins to be answered, the request may wait for its turn behind others.
void RepeatedRequest::watch(const QNetworkReply& reply) {
    m_hasBegun = false;
    const std::chrono::milliseconds patience(reply.request().transferTimeout());
    m_stalled.watch(
        reply, {.wasConnectionIdle = m_first->idlenessBefore() >= StalledAnswer::longestIdleness,
                .isCheap = true,
                .isLight = patience <= StalledAnswer::lightFailureAfter,
                .repeats = 4});
    connect(&reply, &QNetworkReply::metaDataChanged, &m_stalled, [this] {
        m_hasBegun = true;
        m_stalled.heard();
    });
    connect(&reply, &QNetworkReply::readyRead, &m_stalled, &StalledAnswer::heardBody);
    // One that is given up is no sign of life: it may be on a dead connection, like this one.
    m_others =
        connect(reply.manager(), &QNetworkAccessManager::finished, &m_stalled,
                [this](const QNetworkReply* other) {
                    if (!m_hasBegun && other->error() != QNetworkReply::OperationCanceledError)
                        m_stalled.restart();
                });
}

void RepeatedRequest::askBeside() {
    // Leaves the manager of the latest attempt, so that m_ask gets a new one. If that was left
    // already, the current one is kept.
    m_connections.leave((m_beside ? m_beside : m_first)->manager());
    connect(send(m_beside), &QNetworkReply::readyRead, &m_stalled,
            &StalledAnswer::heardBodyOfRepeat);
}

QNetworkReply* RepeatedRequest::send(Request& request) {
    QNetworkReply* const reply = m_ask();
    m_address = reply->url();
    // An earlier attempt in the same slot is destroyed by this assignment, and so aborted without
    // a call. The callbacks refer to the slot, a member, so that isOver() can tell which attempt
    // ended.
    request = std::make_unique<PendingRequest>(
        reply,
        [this, &request](const QByteArray& bytes) {
            if (isOver(request))
                m_succeeded(bytes);
        },
        [this, &request](const QString& text) {
            if (isOver(request))
                m_failed(text);
        },
        m_mayBeMissing);
    return reply;
}

// Whether this is the outcome, and no other request may still bring an answer.
bool RepeatedRequest::isOver(Request& request) {
    // Read before the reset destroys the attempt. The reset in turn precedes the check, so that
    // this asks about the other one only. If the first times out while the second runs, nothing is
    // reported; if the second is then lost too, its failure is passed on.
    m_wasLost = request->wasLost();
    if (!m_wasLost && &request == &m_beside)
        m_stalled.noteLoss();
    request.reset();
    if (m_wasLost && (m_first || m_beside))
        return false;
    // Aborts the slower attempt, so that it cannot bring a second outcome.
    stop();
    return true;
}

} // namespace GeoServices
