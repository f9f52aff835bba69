#include "utility_qt/network_retry.h"

#include "utility_qt/network_watch.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/server_reach.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>

namespace {

using namespace std::chrono_literals;

constexpr std::array pauses{5000ms, 15000ms, 30000ms};
// An attempt that ended in a time-out has been a pause itself.
constexpr auto leastPause = 1000ms;
constexpr auto longSilence = 10000ms;

// Tests of a plugin set the pauses in the environment.
std::chrono::milliseconds pauseOfTest() {
    return std::chrono::milliseconds(qEnvironmentVariableIntValue("KARTIX_TEST_RETRY_MS"));
}

// What has begun to wait together asks in turn later on, so that one of them soon finds the server
// back.
std::chrono::milliseconds nextTurn() {
    static std::atomic<unsigned> next = 0;
    return pauses.back() / 6 * (next++ % 6);
}

} // namespace

NetworkRetry::NetworkRetry(QObject* parent)
    : QObject(parent), m_turn(nextTurn()), m_pause(this), m_lookup(this), m_silence(this) {
    m_pause.setSingleShot(true);
    m_silence.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &NetworkRetry::askAnew);
    connect(&m_lookup, &HostLookup::done, this, [this] {
        if (const auto wait = ServerPause::takeTrial(m_address, this); wait > 0ms)
            m_pause.start(wait);
        else
            askNow();
    });
    connect(&m_silence, &QTimer::timeout, this, [this] { setState(m_isMissing, true); });
    connect(&NetworkWatch::instance(), &NetworkWatch::changed, this, [this] {
        m_attempts = 0;
        if (isWaiting())
            askAnew();
    });
    // The rest of what is missing follows the one request that has found the server fit. For all
    // others this is no reason to ask more often than usual: it may be fit for another service, but
    // not for theirs.
    const auto follow = [this](const QString& server) {
        if (!m_pause.isActive() || server != m_address.authority())
            return;
        const auto pause =
            ServerPause::hasPassedTrial(m_address, this)
                ? leastPause
                : std::max(usualPause(m_attempts - 1), ServerPause::afterRefusals(m_address));
        m_pause.start(std::min(pause, m_pause.remainingTimeAsDuration()));
    };
    connect(&ServerPause::Ends::instance(), &ServerPause::Ends::ended, this, follow,
            Qt::QueuedConnection);
    connect(
        &ServerReach::Returns::instance(), &ServerReach::Returns::returned, this,
        [this](const QString& server) {
            if (m_pause.isActive() && server == m_address.authority())
                followOthers();
        },
        Qt::QueuedConnection);
}

std::chrono::milliseconds NetworkRetry::usualPause(std::size_t attempts) const {
    if (const std::chrono::milliseconds ofTest = pauseOfTest(); ofTest > 0ms)
        return ofTest;
    const std::size_t last = pauses.size() - 1;
    const auto pause = attempts == last ? pauses[last] - m_turn : pauses[std::min(attempts, last)];
    const std::chrono::milliseconds passed(m_sinceAsked.isValid() ? m_sinceAsked.elapsed() : 0);
    return std::max(pause - passed, leastPause);
}

void NetworkRetry::expect() {
    m_silence.start(pauseOfTest() > 0ms ? pauseOfTest() : longSilence);
    setState(m_isMissing, false);
}

bool NetworkRetry::miss(const QUrl& address) {
    m_silence.stop();
    m_address = address;
    const std::chrono::milliseconds askedFor =
        std::max(ServerPause::untilTrial(address, this), ServerPause::afterRefusals(address));
    if (!m_pause.isActive() && !m_lookup.isAwaited() && !m_isHeldBack) {
        const auto usual = usualPause(m_attempts++);
        m_pause.start(ServerPause::hasPassedTrial(address, this) ? leastPause
                                                                 : std::max(usual, askedFor));
    } else if (m_pause.isActive() && m_pause.remainingTimeAsDuration() < askedFor) {
        m_pause.start(askedFor);
    }
    ServerReach::await(address);
    if (m_pause.isActive() && ServerReach::isBackSince(m_sinceAsked, address))
        followOthers();
    const bool isNews = !m_isMissing;
    setState(true, false);
    return isNews;
}

void NetworkRetry::holdBack() {
    m_isHeldBack = true;
    m_pause.stop();
    m_lookup.stop();
}

void NetworkRetry::settle() {
    m_isHeldBack = false;
    m_pause.stop();
    m_lookup.stop();
    m_silence.stop();
    m_attempts = 0;
    m_sinceAsked.invalidate();
    setState(false, false);
}

// It may be back for others only, so this is no reason to ask again and again.
void NetworkRetry::followOthers() {
    constexpr auto least = pauses[1];
    const std::chrono::milliseconds passed(m_sinceFollowed.isValid() ? m_sinceFollowed.elapsed()
                                                                     : least.count());
    const auto pause = std::max({least - passed, 0ms, ServerPause::untilTrial(m_address, this),
                                 ServerPause::afterRefusals(m_address)});
    if (pause >= m_pause.remainingTimeAsDuration())
        return;
    m_pause.start(pause);
    m_sinceFollowed.start();
}

// What has been missing may be so because the name leads elsewhere by now.
void NetworkRetry::askAnew() {
    m_pause.stop();
    m_lookup.await(m_address.host());
}

void NetworkRetry::askNow() {
    if (!isWaiting())
        return;
    m_isHeldBack = false;
    m_pause.stop();
    m_lookup.stop();
    m_sinceAsked.start();
    emit due();
}

void NetworkRetry::setState(bool isMissing, bool isSilent) {
    const bool wasWaiting = isWaiting();
    m_isMissing = isMissing;
    m_isSilent = isSilent;
    if (isWaiting() != wasWaiting)
        emit waitingChanged();
}
