#pragma once

#include "utility_qt/host_lookup.h"

#include <QElapsedTimer>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkRequest>
#include <QTimer>

#include <chrono>
#include <memory>

class QNetworkReply;

// Watches over one request, and tells when it is worth sending once more. All who wait for answers
// go by this rule.
//
// An answer has stalled when nothing of it has come for 10 seconds. The connection may be dead
// then, or the server may need its time, which another request would only prolong. So the request
// goes on, and the server gets a small question beside it, on a new connection. If nothing at all
// comes from a server, one of the requests asks that after 3 seconds already, for all of them:
//
// - If that stays open too, the line is dead or the server hangs. As soon as it is answered, what
//   was silent then is worth repeating, since it is probably lost.
// - If it is answered at once, the server works on the request, or only the request's connection is
//   dead. If the system knows of a dead one, the request is repeated at once. Else one request to
//   that server is repeated after 30 seconds, or after 10 if it is cheap, then again each 30. One
//   that is not cheap may be what the server works on, and is repeated again only if it goes on.
//   What was lost like it follows once its outcome is known. A connection that had been idle for
//   long is the likelier reason, and isn't waited for. A server that has lately been slow gets
//   twice the time that it then took, if that is more, but only 30 seconds for what is cheap.
//   What is light has no such time, and is repeated after 10 seconds, then each 7.
// - If part of the body has come, the server has done its work, and the request is repeated as soon
//   as the question is answered. A repeat that stops in the middle, too, gets 20 seconds. A server
//   whose answers have gone on after such a silence gets 30. One of which nothing comes is repeated
//   as above, for the line may still let only short answers through.
// - If a redirect has led it to another server, that may be the one with a hotel's login page. So
//   the first server is asked anew every 10 seconds, as the next network may be a good one.
//
// What was sent with the request counts as silence only after the time that a thin line needs for
// it: a proxy or an antivirus program may take all of it at once, and pass it on from there.
//
// A request that changes something is never repeated. It is given up when the server has answered
// nobody for 40 seconds, or when it does so again but has left this request without an answer for
// 30 more. A proxy may have confirmed such a request and lost it. If the sender may repeat it all
// the same, the server is asked each 5 seconds, however long a slow line may need, and 20 more are
// enough. If its name leads elsewhere by now, the former address is asked: some services change
// theirs all the time, but one that has moved may leave something there that never answers.
class StalledAnswer : public QObject {
    Q_OBJECT

public:
    explicit StalledAnswer(QObject* parent = nullptr);

    static constexpr std::chrono::seconds usualSilence{10};
    static std::chrono::milliseconds longestSilence();
    // Where the rest of a body can be asked for, the old request is given up after this time.
    static std::chrono::milliseconds longestLull() { return 2 * longestSilence(); }
    // For tests; no server counts as slow then. Those that reach a plugin through QML alone set
    // KARTIX_TEST_TIMEOUT_MS in the environment: the silence is an eighth of it.
    static void setLongestSilence(std::chrono::milliseconds silence);

    static constexpr std::chrono::seconds longestIdleness{30};

    // After so long without a sign of life, a request has failed; a light one is little work.
    static constexpr std::chrono::seconds failureAfter{120};
    static constexpr std::chrono::seconds lightFailureAfter{30};
    // `failureAfter`, but where tests shorten the silence, it is as much shorter.
    static std::chrono::milliseconds patience() {
        return failureAfter / usualSilence * longestSilence();
    }

    // How long so many bytes may be on their way, on a line that is thin but of use.
    static constexpr std::chrono::milliseconds timeOnLine(qint64 bytes) {
        constexpr qint64 bytesPerMillisecond = 8;
        return std::chrono::milliseconds(bytes / bytesPerMillisecond);
    }

    struct Request {
        bool wasConnectionIdle = false; // for `longestIdleness` or more, so that it may have died
        bool isCheap = false;           // for the server, as a tile is
        bool isLight = false;           // cheap, and given up after `lightFailureAfter`
        bool keepsRepeats = false;      // another repeat cuts off none of those before it
        int repeats = 3;                // at most
        bool wasLedElsewhere = false;   // by a redirect, and can be sent anew from the start
        bool isSentOnce = false;        // since it changes something
        bool mayBeRepeated = false;     // by its sender, though it is sent once
        std::chrono::milliseconds timeOnLine{0}; // that of what was sent
    };
    // The reply has just been made.
    void watch(const QNetworkReply& reply, const Request& request);
    // Something of the answer has come.
    void heard();
    void heardBody();
    // The repeat is the one to watch.
    void heardBodyOfRepeat();
    // Whether nothing has come for so long that the answer has stalled.
    bool isSilent() const { return silence() >= longestSilence(); }
    // The answer to a repeat has come first, so the request before it was lost.
    void noteLoss() const;
    // The time until now doesn't count.
    void restart();
    void stop();
    // From now on, the questions go to this address of the server, or of the proxy.
    void askAt(const QHostAddress& address);

signals:
    // The machine's network has changed since the request was sent: its connection is dead.
    void connectionLost();
    // Time to send it once more, beside the old one. The first answer counts. If nothing has come
    // from where a redirect had led, it goes to the first server again.
    void repeatWanted();
    // The answer to a request that is sent once will not come.
    void answerLost();
    // The addresses that the server, or the proxy, has now.
    void serverLocated(const QList<QHostAddress>& addresses);

private:
    QString server() const { return m_question.url().authority(); }
    QString hostOfConnection() const;
    // Less than 0 while what was sent may still be on its way.
    std::chrono::milliseconds silence() const {
        return std::chrono::milliseconds(m_sinceHeard.elapsed()) - m_request.timeOnLine;
    }
    std::chrono::milliseconds untilStalled() const;
    int& repeatsLeft() { return m_isInBody ? m_repeatsInBody : m_request.repeats; }
    bool isOutcomeNear() const;
    bool isOverdue() const;
    void lookAtAddresses();
    void lookAround();
    void ask(std::chrono::milliseconds patience);
    void onAnswered();
    void lookAtLine();
    void onLineTried(bool isAlive);
    void dropQuestion();

    QNetworkRequest m_question;
    QNetworkProxy m_proxy;
    std::unique_ptr<QNetworkAccessManager> m_asker;
    QNetworkReply* m_answer = nullptr; // to the question; the asker's
    QElapsedTimer m_sinceHeard;
    QElapsedTimer m_sinceAwake;    // after the line was dead
    QElapsedTimer m_sinceRepeated; // while `m_isRepeated`
    QTimer m_pause;
    HostLookup m_lookup; // before it looks around
    unsigned m_networkGeneration = 0;
    Request m_request;
    int m_repeatsInBody = 0;         // that are left for answers which stop there
    bool m_isInBody = false;         // the answer to what was sent last
    bool m_isRepeatedInBody = false; // since the first request was heard of
    // During this silence:
    bool m_wasLineDead = false;
    bool m_isServerAwake = false;
    bool m_isLost = false; // what was sent last
    bool m_isRepeated = false;
};
