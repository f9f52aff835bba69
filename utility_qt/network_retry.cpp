#include "utility_qt/network_retry.h"

#include "utility_qt/network_watch.h"

#include <algorithm>
#include <array>
#include <chrono>

namespace {

using namespace std::chrono_literals;

constexpr std::array pauses{5000ms, 15000ms, 30000ms};
// An attempt that ended in a time-out has been a pause itself.
constexpr auto leastPause = 1000ms;

} // namespace

NetworkRetry::NetworkRetry(QObject* parent) : QObject(parent), m_pause(this) {
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &NetworkRetry::askNow);
    connect(&NetworkWatch::instance(), &NetworkWatch::changed, this, [this] {
        m_attempts = 0;
        askNow();
    });
}

bool NetworkRetry::miss() {
    if (!m_pause.isActive()) {
        // Tests of a plugin set the pauses in the environment.
        const std::chrono::milliseconds ofTest(
            qEnvironmentVariableIntValue("KARTIX_TEST_RETRY_MS"));
        const auto pause = pauses[std::min(m_attempts++, pauses.size() - 1)];
        const std::chrono::milliseconds passed(m_sinceAsked.isValid() ? m_sinceAsked.elapsed() : 0);
        m_pause.start(ofTest > 0ms ? ofTest : std::max(pause - passed, leastPause));
    }
    const bool isNews = !m_isWaiting;
    setWaiting(true);
    return isNews;
}

void NetworkRetry::settle() {
    m_pause.stop();
    m_attempts = 0;
    m_sinceAsked.invalidate();
    setWaiting(false);
}

void NetworkRetry::askNow() {
    if (!m_isWaiting)
        return;
    m_pause.stop();
    m_sinceAsked.start();
    emit due();
}

void NetworkRetry::setWaiting(bool waiting) {
    if (std::exchange(m_isWaiting, waiting) != waiting)
        emit waitingChanged();
}
