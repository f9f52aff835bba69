#pragma once

#include <QHostAddress>
#include <QObject>
#include <QTimer>

#include <sys/types.h>

#include <chrono>
#include <set>

class QNetworkProxy;
class QUrl;

// Tells that the connection of a request is dead: for 20 seconds the other side's system has
// confirmed nothing, however often it was asked, or for 10 if the machine has lost the address from
// which it was made. That of a server which works long on a request, or is slow to read it,
// confirms at once, and so the server gets its time.
//
// Qt doesn't show the connection of a reply. This finds it among those of the process, as one that
// wasn't there before the request.
class ConnectionWatch : public QObject {
    Q_OBJECT

public:
    // Where connections for the URL lead: to the proxy, if there is one.
    static int portFor(const QUrl& url, const QNetworkProxy& proxy);
    // Whether something that was sent on one of the process's connections to that port has had no
    // confirmation for that time.
    static bool isAnyDead(int port, std::chrono::milliseconds silence);

    // A name may have several addresses, one of which answers nothing. Qt tries the next one after
    // 30 seconds, when many a request has been given up. This has it do so at once for all
    // connections to those addresses that have begun more than a second ago and don't stand yet.
    //
    // The last one of each protocol is waited for. Returns whether there is such a connection: a
    // manager tries both protocols only for its first one, and keeps to what has answered then. So
    // another manager may reach the server.
    static bool leaveSilentAddresses(const QList<QHostAddress>& addresses);

    // Make it just before the request, which goes to a server or a proxy with this port.
    ConnectionWatch(int port, QObject* parent);

    // To be called when the request begins to leave: its connection stands, and later ones are
    // others'.
    void findConnection();
    // Whether the request has ever had a connection, also where that cannot be seen.
    bool hasStood();
    // Where its connection leads, if that is none of these addresses. Else null.
    QHostAddress placeBeside(const QList<QHostAddress>& addresses) const;

signals:
    void died();
    // The other side's system has confirmed more of what was sent. On a slow line that goes on long
    // after Qt has handed over the last byte.
    void moved();

private:
    struct Connection {
        int descriptor;
        ino_t inode; // tells it from a later one with the same descriptor
        auto operator<=>(const Connection&) const = default;
    };

    static std::set<Connection> connectionsTo(int port);
    void look();

    const int m_port;
    const std::set<Connection> m_earlier;
    std::set<Connection> m_found; // others' may be among them that were opened at the same time
    bool m_hasStood = false;
    int m_unconfirmed = 0; // bytes
    QTimer m_pulse;
};
