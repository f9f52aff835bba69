#pragma once

#include "testing/qt/http_reply.h"
#include "testing/qt/http_request.h"

#include <QFile>

class QTcpSocket;

namespace Testing {

// A ScriptedServer's side of one connection: reads requests and plays replies, one at a time.
// It is a child of its socket and lives in the server's thread.
class HttpConnection : public QObject {
    Q_OBJECT

public:
    class Script {
    public:
        virtual HttpReply replyTo(const HttpRequest& request) = 0;
        virtual bool isReleased(const QString& name) const = 0;

    protected:
        ~Script() = default;
    };

    HttpConnection(QTcpSocket* socket, int number, Script& script);

    // Sends the reply that is held, if its name has been released.
    void sendIfReleased();

private:
    enum class State { Reading, Delaying, Holding, Sending, Done };

    void readRequest();
    void play(HttpReply reply);
    void send();
    void sendMore();
    bool closesAfterReply() const;

    QTcpSocket* m_socket;
    int m_number;
    Script& m_script;
    State m_state = State::Reading;
    QByteArray m_received;
    HttpRequest m_request;
    HttpReply m_reply;
    QFile m_bodyFile;
    qint64 m_unsent = 0; // of that file
};

} // namespace Testing
