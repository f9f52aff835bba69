#pragma once

#include <QElapsedTimer>
#include <QObject>

class QNetworkReply;
class QUrl;

// Keeps in mind which servers could not be reached, and tells as soon as one can be. All who miss
// something of it for the same reason ask then, however long their own pause still is. For any
// thread.
//
// A server is back when it has answered anybody. Where names are not resolved, those that somebody
// waits for are looked up again and again, and all servers are back with the first that is found.
namespace ServerReach {

// Whoever was asked at `address`, the reply has ended so. `isFromStranger` tells whether a web page
// of somebody else has come in the place of an answer.
void learnFrom(const QNetworkReply& reply, const QUrl& address, bool isFromStranger);
// Whether nobody has reached any server for two seconds, though some have tried.
bool isOffline();
// Somebody misses something of that server. That counts for two minutes.
void await(const QUrl& address);
// Whether the server has come back since `moment`.
bool isBackSince(const QElapsedTimer& moment, const QUrl& address);

class Returns : public QObject {
    Q_OBJECT

public:
    // The signal comes from whichever thread has heard of it, so connect it queued.
    static Returns& instance();

signals:
    // This is its name and port.
    void returned(const QString& server);
};

} // namespace ServerReach
