#pragma once

#include "geoservices/online/pending_request.h"
#include "utility_qt/stalled_answer.h"

namespace GeoServices {

// A PendingRequest that is sent once more, on a new connection, when StalledAnswer doubts it, and
// anew when the machine's network changes. The first answer counts.
class RepeatedRequest : public QObject {
public:
    // `ask` sends it, by `connections`. The other two are called as those of a PendingRequest.
    RepeatedRequest(Connections& connections, std::function<QNetworkReply*()> ask,
                    std::function<void(const QByteArray&)> succeeded,
                    std::function<void(const QString&)> failed, bool mayBeMissing = false);

    void start();
    void stop();

    const QUrl& address() const { return m_address; }
    bool wasLost() const { return m_wasLost; }

private:
    using Request = std::unique_ptr<PendingRequest>;

    QNetworkReply* send(Request& request);
    void watch(const QNetworkReply& reply);
    void askBeside();
    bool isOver(Request& request);

    Connections& m_connections;
    const std::function<QNetworkReply*()> m_ask;
    const std::function<void(const QByteArray&)> m_succeeded;
    const std::function<void(const QString&)> m_failed;
    const bool m_mayBeMissing;
    QUrl m_address;
    Request m_first;
    Request m_beside;
    StalledAnswer m_stalled;
    QMetaObject::Connection m_others; // to those that the first one may wait for
    bool m_hasBegun = false;          // the answer to the first one
    bool m_wasLost = false;
};

} // namespace GeoServices
