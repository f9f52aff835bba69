#pragma once

#include "utility_qt/network_retry.h"

#include <QByteArray>

#include <chrono>

class QNetworkReply;

// A download that is cut, or whose server falls silent in the middle (see StalledAnswer), goes on
// with a new request for the rest, where the server sends parts of its files and says which version
// of the file they belong to. Whoever downloads files goes by these two classes. He sends the
// requests and keeps the bytes himself:
//
//     if (part.awaitsRest()) // for each reply, when its body begins or it has ended without one
//         switch (part.judge(*reply, url, path)) { ... }
//     if (part.size() == 0)
//         part.begin(*reply);
//     part.add(bytes.size()); // for all that he keeps
//     restTimer.hear(part.canAskForRest());
//     ...
//     if (part.isBrokenOff(status, isComplete) && restTimer.wait(url)) // when the reply has ended
//         return; // `restWanted` will follow
//
// What they keep for the next try isn't shared: the file of a server job gathers beside its target
// and outlives the app, while others hold an open QSaveFile, which leaves nothing behind.

// What has come of a file.
class DownloadedPart {
public:
    DownloadedPart() = default;
    // From an earlier download, which the next request is to go on with.
    DownloadedPart(qint64 size, const QByteArray& version) : m_size(size), m_version(version) {}

    qint64 size() const { return m_size; }
    // The validator by which the server knows the file, to be sent as "If-Range". May be empty.
    const QByteArray& version() const { return m_version; }
    qint64 wholeSize() const { return m_wholeSize; } // -1 if it is unknown
    bool canAskForRest() const { return m_sendsParts && m_size > 0 && !m_version.isEmpty(); }

    // The next request asks for what follows after `size`.
    void askForRest();
    // That request has not been answered.
    bool awaitsRest() const { return m_awaitsRest; }

    enum class Reply {
        Rest,      // goes on where the part ends
        NoAnswer,  // a gateway's excuse, or the page to sign in to a public network
        Whole,     // of a file that has changed, or a refusal; the part is forgotten
        OtherPart, // the same, but the whole has to be asked for
        Wrong,     // yet another part, after the whole has been asked for
    };
    // To be asked before the body is read. `target` is the file's name here, or empty.
    Reply judge(QNetworkReply& reply, const QUrl& asked, const QString& target);

    // The reply brings the file from its beginning.
    void begin(const QNetworkReply& reply);
    void add(qint64 bytes) { m_size += bytes; }
    void forget();

    // Whether the rest is worth asking for after a reply that has ended so. `isComplete` tells
    // whether all came that the reply had announced.
    bool isBrokenOff(int status, bool isComplete) const;

private:
    qint64 m_size = 0;
    QByteArray m_version;
    qint64 m_wholeSize = -1;
    bool m_sendsParts = false; // as far as is known
    bool m_hasRefusedParts = false;
    bool m_awaitsRest = false;
    bool m_isUnanswered = false;
    bool m_hasStartedOver = false;
};

// When to ask for the rest: after a lull in the middle of the body, or a while after the last
// request for it has failed, as NetworkRetry has it.
class RestTimer : public QObject {
    Q_OBJECT

public:
    explicit RestTimer(QObject* parent = nullptr);

    // Nobody waits for the rest for longer than for a server that is silent: two minutes, unless
    // this says otherwise. 0 is for ever.
    void setLimit(std::chrono::milliseconds limit) { m_limit = limit; }

    // Bytes have come, or a download begins or is taken up again.
    void hear(bool canAskForRest);
    // The request has ended, and so a lull means nothing.
    void endLull() { m_lull.stop(); }
    // A request has ended without the rest. Returns false if it is time to give up.
    bool wait(const QUrl& address);
    void stop();

signals:
    void restWanted();

private:
    std::chrono::milliseconds m_limit;
    QElapsedTimer m_sinceHeard;
    QTimer m_lull;
    NetworkRetry m_retry;
};
