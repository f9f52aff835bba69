/*
 * Decides when a silent request should be sent again or given up. After `watch`, a single-shot
 * pause, then a host lookup, lead to `lookAround`, which may send a HEAD question to the same
 * server; `onAnswered` weighs the result, emits a signal or starts the next pause. What one
 * watcher learns about a server is shared with the others through a process-wide table behind a
 * mutex, keyed by host and port. `heard` and its variants begin a new silence, and `stop` ends the
 * rounds. Requests that are sent once branch off to `lookAtLine` and `onLineTried`, which never
 * ask for a repeat.
 */
#include "utility_qt/stalled_answer.h"

#include "utility_qt/connection_watch.h"
#include "utility_qt/network_watch.h"

#include <QHostAddress>
#include <QHostInfo>
#include <QNetworkReply>

#include <atomic>
#include <map>
#include <mutex>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr auto timeOfSlowServer = 10min;
constexpr int mostRepeatsInBody = 12; // the time-out is the usual end
// A poor line needs as long for a small question, also where a test makes the silence short.
constexpr std::chrono::milliseconds leastPatience = 1s;

// Zero means that no test has set it, and `longestSilence` then looks further.
std::atomic<std::chrono::milliseconds> silenceOfTest{0ms};

std::chrono::milliseconds firstLook() {
    return StalledAnswer::longestSilence() * 3 / 10;
}

// Between the repeats of a light request.
std::chrono::milliseconds pauseOfLight() {
    // With the usual 10 seconds this is about 6.7 seconds.
    return StalledAnswer::longestSilence() * 2 / 3;
}

// What silences have turned out to mean, by server. For any thread.
enum class Finding {
    none,
    beingTried, // one of the silent requests has been repeated
    isSlow,     // it was awake, and answered after all
    hasLost,    // the answer to the repeat came first, or the server was silent as a whole
};

class Findings {
public:
    struct Entry {
        Finding finding = Finding::none;
        QElapsedTimer age;
        std::chrono::milliseconds slowness{0}; // its longest silence before an answer

        bool hasExpired() const {
            const std::chrono::milliseconds life =
                finding == Finding::isSlow ? timeOfSlowServer : 1min;
            return age.hasExpired(life.count());
        }
    };

    // Expired entries go first, so an old slowness cannot live on in the maximum below. Within its
    // life an entry keeps the longest slowness even if the finding changes: 25 seconds noted with
    // `isSlow` stay when `beingTried` follows.
    void note(const QString& server, Finding finding, std::chrono::milliseconds slowness = 0ms) {
        const std::lock_guard lock(m_mutex);
        std::erase_if(m_entries, [](const auto& item) { return item.second.hasExpired(); });
        Entry& entry = m_entries[server];
        entry.finding = finding;
        entry.slowness = std::max(entry.slowness, slowness);
        entry.age.start();
    }

    // Returns a copy, since another thread may change or erase the entry once the lock is
    // released. An expired entry counts as `none` even before `note` erases it.
    Entry of(const QString& server) {
        const std::lock_guard lock(m_mutex);
        const auto found = m_entries.find(server);
        return found == m_entries.end() || found->second.hasExpired() ? Entry() : found->second;
    }

    void hear(const QString& server) {
        const std::lock_guard lock(m_mutex);
        m_servers[server].sinceHeard.start();
    }

    bool isHeardWithin(const QString& server, std::chrono::milliseconds time) {
        const std::lock_guard lock(m_mutex);
        return isWithin(m_servers[server].sinceHeard, time);
    }

    // Whether one of its requests may ask a silent server early, for all of them.
    bool takeEarlyQuestion(const QString& server) {
        const std::lock_guard lock(m_mutex);
        Server& asked = m_servers[server];
        // The check and the start of the clock share one lock, so of several watchers that look at
        // the same moment only one gets the turn.
        if (isWithin(asked.sinceHeard, firstLook()) ||
            isWithin(asked.sinceAskedEarly, StalledAnswer::longestSilence()))
            return false;
        asked.sinceAskedEarly.start();
        return true;
    }

    void clear() {
        const std::lock_guard lock(m_mutex);
        m_entries.clear();
        m_servers.clear();
    }

private:
    struct Server {
        QElapsedTimer sinceHeard; // by any request
        QElapsedTimer sinceAskedEarly;
    };

    // A timer that was never started means that the event has not happened; its elapsed time would
    // mean nothing, so validity is tested first.
    static bool isWithin(const QElapsedTimer& timer, std::chrono::milliseconds time) {
        return timer.isValid() && !timer.hasExpired(time.count());
    }

    std::mutex m_mutex;
    std::map<QString, Entry> m_entries;
    std::map<QString, Server> m_servers;
};

Findings& findings() {
    static Findings all;
    return all;
}

// Half a second with the usual silence: how soon to look again when the outcome of another
// request's repeat is near.
std::chrono::milliseconds moment() {
    return StalledAnswer::longestSilence() / 20;
}

} // namespace

StalledAnswer::StalledAnswer(QObject* parent) : QObject(parent), m_pause(this), m_lookup(this) {
    // Each round has to start the pause again. A path that doesn't, such as the one that emits
    // `answerLost`, ends the watch.
    m_pause.setSingleShot(true);
    m_pause.setTimerType(Qt::PreciseTimer); // others may be early, and see less than the silence
    connect(&m_pause, &QTimer::timeout, this, [this] { m_lookup.await(hostOfConnection()); });
    connect(&m_lookup, &HostLookup::done, this, &StalledAnswer::lookAround);
}

std::chrono::milliseconds StalledAnswer::longestSilence() {
    if (const auto silence = silenceOfTest.load(); silence > 0ms)
        return silence;
    // An unset or unreadable variable gives 0, and so the usual silence. A value of 8000 gives 1
    // second.
    const std::chrono::milliseconds ofPlugin(
        qEnvironmentVariableIntValue("KARTIX_TEST_TIMEOUT_MS"));
    return ofPlugin > 0ms ? ofPlugin / 8 : usualSilence;
}

void StalledAnswer::setLongestSilence(std::chrono::milliseconds silence) {
    silenceOfTest = silence;
    findings().clear();
}

void StalledAnswer::watch(const QNetworkReply& reply, const Request& request) {
    const QUrl url = reply.request().url();
    // Only the root of the server is asked, without path, query or credentials. The authority of
    // this URL is also the key in the findings, so requests to different paths of one server share
    // what is learned.
    m_question.setUrl(url.resolved(QUrl("/")).adjusted(QUrl::RemoveUserInfo));
    m_question.setRawHeader("User-Agent", reply.request().rawHeader("User-Agent"));
    m_proxy = reply.manager()->proxy();
    m_networkGeneration = NetworkWatch::instance().generation();
    m_request = request;
    // A request that may not be repeated at all gets no repeats for a body that stops, either.
    m_repeatsInBody = request.repeats > 0 ? mostRepeatsInBody : 0;
    m_isInBody = m_isRepeatedInBody = false;
    restart();
}

void StalledAnswer::heard() {
    // Must run before the lines below: they clear the flags, and `silence()` still has to subtract
    // the old `timeOnLine`. After a dead line the silence says nothing about the server's speed,
    // so it isn't noted as slow.
    if ((m_isServerAwake && !m_wasLineDead && isSilent()) || m_isRepeatedInBody)
        findings().note(server(), Finding::isSlow, silence());
    findings().hear(server());
    m_request.wasConnectionIdle = m_request.wasLedElsewhere = false;
    m_request.timeOnLine = 0ms;
    m_isInBody = m_isRepeatedInBody = false;
    restart();
}

void StalledAnswer::heardBody() {
    heard();
    // Only after `heard`, which resets it.
    m_isInBody = true;
}

void StalledAnswer::heardBodyOfRepeat() {
    // With neither the pause nor the lookup under way the watch has been stopped, and a late piece
    // of body must not revive it. Unlike `heard`, this keeps `m_isRepeatedInBody`, so the repeat
    // retains its longer patience.
    if (!m_pause.isActive() && !m_lookup.isAwaited())
        return;
    findings().hear(server());
    m_isInBody = true;
    restart();
}

void StalledAnswer::noteLoss() const {
    findings().note(server(), Finding::hasLost);
}

void StalledAnswer::restart() {
    dropQuestion();
    m_lookup.stop();
    m_wasLineDead = m_isServerAwake = m_isLost = m_isRepeated = false;
    m_sinceHeard.start();
    m_pause.start(firstLook());
}

void StalledAnswer::stop() {
    dropQuestion();
    m_lookup.stop();
    m_pause.stop();
}

void StalledAnswer::askAt(const QHostAddress& address) {
    // The connection goes to the proxy if there is one, so its address is replaced and the
    // question's URL stays. Otherwise the name has to be saved in the Host header and for the
    // certificate check before the address takes its place in the URL. From then on `server()`
    // yields the address, and findings are kept under that.
    if (!m_proxy.hostName().isEmpty())
        return m_proxy.setHostName(address.toString());
    QUrl url = m_question.url();
    m_question.setRawHeader("Host", url.authority(QUrl::FullyEncoded).toLatin1());
    m_question.setPeerVerifyName(url.host());
    url.setHost(address.toString());
    m_question.setUrl(url);
}

std::chrono::milliseconds StalledAnswer::untilStalled() const {
    // Zero or less means stalled. If a body stops for 12 seconds, 18 are left with a slow server
    // (30 - 12) and 8 after a repeat in the body (20 - 12). A light request ignores the slowness.
    const bool isSlow = m_isInBody && findings().of(server()).finding == Finding::isSlow;
    const bool isRepeated = m_isInBody && m_isRepeatedInBody;
    if (m_request.isLight)
        return (isRepeated ? pauseOfLight() : longestSilence()) - silence();
    return (isSlow ? 3 : isRepeated ? 2 : 1) * longestSilence() - silence();
}

// Whether another request has just been repeated, and one that has been silent for so long is lost
// if that was: it takes only a moment to know. A shorter silence may be that of a server that
// computes.
bool StalledAnswer::isOutcomeNear() const {
    // If a repeat was noted 4 seconds ago, a cheap request waits for its outcome, but a costly one
    // only once it has been silent for 20 seconds itself.
    const Findings::Entry found = findings().of(server());
    return found.finding == Finding::beingTried && !m_isInBody && !m_request.isLight &&
           !found.age.hasExpired(longestSilence().count()) &&
           (m_request.isCheap || silence() >= 2 * longestSilence());
}

// Whether it is time to repeat the request though the server is awake. If that has been tried in
// vain, something before the server may be answering the questions in its place, or the line lets
// only short answers through.
bool StalledAnswer::isOverdue() const {
    if (m_isInBody)
        return true;
    // The next round comes at least 6.7 seconds after a repeat, so these 5 seconds are over by
    // then.
    if (m_request.isLight)
        return !m_isRepeated || m_sinceRepeated.hasExpired((longestSilence() / 2).count());
    const bool isLate = silence() >= 3 * longestSilence();
    const Findings::Entry found = findings().of(server());
    // 25 seconds, though repeats are meant to be 30 apart: the rounds come about every 10 seconds,
    // so the third one passes with some margin.
    const std::chrono::milliseconds timeOfRepeat = 5 * longestSilence() / 2;
    if (found.finding == Finding::beingTried && m_request.isCheap &&
        found.age.hasExpired(timeOfRepeat.count()))
        return true;
    // If 25 seconds of slowness were noted, a costly request leaves the server at work until 50; a
    // cheap one only until 30.
    const bool isAtWork = found.finding == Finding::isSlow &&
                          (m_request.isCheap ? !isLate : silence() < 2 * found.slowness);
    if (m_isRepeated) {
        const bool isLost = m_request.isCheap && found.finding == Finding::hasLost;
        const bool mayGoOn =
            m_request.isCheap ? found.finding != Finding::beingTried : m_request.keepsRepeats;
        const std::chrono::milliseconds time =
            isLost ? 3 * longestSilence() / 2 : timeOfRepeat + m_request.timeOnLine;
        return mayGoOn && !isAtWork && m_sinceRepeated.hasExpired(time.count());
    }
    // For a costly request the larger limit counts: with a noted slowness of 12 seconds, 24 have
    // passed here, but it still waits for 30.
    if (found.finding == Finding::isSlow && !isAtWork)
        return isLate;
    if (found.finding == Finding::beingTried || found.finding == Finding::isSlow)
        return isLate && m_request.wasConnectionIdle;
    // The loss was noted during this very silence, so it probably struck this request too. An
    // older loss proves nothing about it.
    const bool isLostToo =
        found.finding == Finding::hasLost && found.age.elapsed() < m_sinceHeard.elapsed();
    return isLate || m_request.isCheap || m_request.wasConnectionIdle || isLostToo;
}

void StalledAnswer::lookAtLine() {
    if (m_request.mayBeRepeated)
        return ask(longestSilence() / 2);
    // `silence()` can be negative: if 4 seconds are granted for sending and 3 have passed, it is
    // -1, and the pause lasts 11 seconds.
    if (!isSilent())
        m_pause.start(longestSilence() - silence());
    else
        ask(longestSilence());
}

void StalledAnswer::onLineTried(bool isAlive) {
    // In silences: once the server is awake again, 20 seconds if the sender may repeat the
    // request, otherwise 30.
    const int patience = m_request.mayBeRepeated ? 2 : 3;
    const bool isLost =
        isAlive ? m_isServerAwake && m_sinceAwake.hasExpired((patience * longestSilence()).count())
                : silence() >= 4 * longestSilence();
    if (isLost)
        return emit answerLost();
    if (isAlive && m_wasLineDead && !m_isServerAwake)
        m_sinceAwake.start();
    // Here the flag means awake after a dead line, unlike in `onAnswered`. While each question is
    // answered it stays false, so a server that merely takes long doesn't lead to `answerLost`.
    m_isServerAwake = isAlive && m_wasLineDead;
    m_wasLineDead |= !isAlive;
    m_pause.start(longestSilence() / (!isAlive ? 5 : m_request.mayBeRepeated ? 2 : 1));
}

QString StalledAnswer::hostOfConnection() const {
    return m_proxy.hostName().isEmpty() ? m_question.url().host() : m_proxy.hostName();
}

// Looks whether the request is still on its way to an address that answers nothing.
void StalledAnswer::lookAtAddresses() {
    const QString host = hostOfConnection();
    if (!QHostAddress(host).isNull())
        return;
    // The result may come after `lookAround` has gone on, so a loss found here can take effect
    // only when a later question is answered. With `this` as context, the callback is dropped if
    // the watcher is destroyed first.
    QHostInfo::lookupHost(host, this, [this](const QHostInfo& found) {
        const bool isAnySilent = ConnectionWatch::leaveSilentAddresses(found.addresses());
        m_isLost |= isAnySilent && !m_isRepeated && repeatsLeft() > 0;
        emit serverLocated(found.addresses());
    });
}

void StalledAnswer::lookAround() {
    if (!m_isInBody)
        lookAtAddresses();
    if (m_request.isSentOnce)
        return lookAtLine();
    const std::chrono::milliseconds untilStalled = this->untilStalled();
    const bool isEarly = untilStalled > 0ms;
    const bool isWaiting = m_isServerAwake && isOutcomeNear();
    // Started before any signal is emitted, so that a slot which calls `stop` or `restart` has the
    // last word. After 3 seconds of silence, for example, it is set to the 7 that are left.
    m_pause.start(isEarly ? untilStalled : isWaiting ? moment() : longestSilence());
    if (!m_isRepeated && repeatsLeft() > 0)
        m_isLost |= ConnectionWatch::isAnyDead(ConnectionWatch::portFor(m_question.url(), m_proxy),
                                               firstLook());
    // The order matters: a changed network makes questions pointless, and `takeEarlyQuestion`
    // comes last because calling it uses up the server's turn. A request already known to be lost
    // asks early without taking that turn.
    if (m_networkGeneration != NetworkWatch::instance().generation())
        emit connectionLost();
    else if (m_request.wasLedElsewhere && !isEarly)
        emit repeatWanted();
    else if (m_request.wasLedElsewhere || m_asker || isWaiting || repeatsLeft() <= 0)
        return;
    else if (!isEarly)
        ask(longestSilence());
    else if (m_isLost || findings().takeEarlyQuestion(server()))
        ask(longestSilence() / 2);
}

void StalledAnswer::ask(std::chrono::milliseconds patience) {
    // A new manager has no open connection to reuse, so the question cannot get stuck on a dead
    // one. No question may be open at this point, since the assignment would delete its manager at
    // once.
    m_asker = std::make_unique<QNetworkAccessManager>();
    m_asker->setProxy(m_proxy);
    m_question.setTransferTimeout(static_cast<int>(std::max(patience, leastPatience).count()));
    m_answer = m_asker->head(m_question);
    connect(m_answer, &QNetworkReply::finished, this, &StalledAnswer::onAnswered);
}

void StalledAnswer::onAnswered() {
    // Any HTTP status will do, even an error such as 404, for it shows that something answers.
    const bool isAnswered =
        m_answer->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid() ||
        m_answer->error() == QNetworkReply::SslHandshakeFailedError; // its certificate has come
    const std::chrono::milliseconds patience(m_question.transferTimeout());
    dropQuestion();
    // Also alive if any watched request heard from the server while this question was open.
    const bool isAlive = isAnswered || findings().isHeardWithin(server(), patience);
    if (m_request.isSentOnce)
        return onLineTried(isAlive);
    if (!isAlive) {
        // Marked as lost, the request is repeated as soon as a question is answered, without
        // asking `isOverdue`.
        m_wasLineDead = m_isLost = true;
        findings().note(server(), Finding::hasLost);
        m_pause.start(longestSilence() / 5); // and it is asked again
        return;
    }
    // An early question was answered and nothing is known to be lost, so the request gets the rest
    // of its time. After 4 seconds of silence that is 6 more.
    if (const auto left = untilStalled(); left > 0ms && !m_isLost)
        return m_pause.start(left);
    m_isServerAwake = true;
    const Finding found = findings().of(server()).finding;
    m_pause.start(isOutcomeNear()     ? moment()
                  : m_request.isLight ? pauseOfLight()
                                      : longestSilence());
    if (!m_isLost && !isOverdue())
        return;
    // Has to precede the change of `m_isInBody`, which chooses the counter.
    --repeatsLeft();
    if (m_isInBody) { // the repeat is a new request, which may need the server's time
        m_isInBody = false;
        m_isRepeatedInBody = true;
        restart();
        // Set after `restart`, which clears it. A costly repeat thus waits as one already
        // repeated, while a cheap one is judged by `isOverdue` as if it were the first.
        m_isRepeated = !m_request.isCheap;
        m_sinceRepeated.start();
        emit repeatWanted();
        return;
    }
    const bool isTrial = // others wait for only one
        !m_isRepeated || !(m_request.keepsRepeats || m_request.isLight);
    // The mark is cleared in any case, as it belonged to what was sent before. Only a repeat with
    // an open outcome is noted as a trial: if the loss is already known, there is nothing for
    // others to wait for.
    if (!std::exchange(m_isLost, false) && isTrial && found != Finding::hasLost &&
        (found != Finding::isSlow || !m_request.wasConnectionIdle))
        findings().note(server(), Finding::beingTried);
    m_isRepeated = true;
    m_sinceRepeated.start();
    emit repeatWanted();
}

// Later, for the answer may be telling of itself.
void StalledAnswer::dropQuestion() {
    if (!m_asker)
        return;
    // Disconnected first, so that ending the reply cannot call `onAnswered` for a question that
    // was dropped.
    m_answer->disconnect(this);
    m_answer = nullptr;
    m_asker.release()->deleteLater();
}
