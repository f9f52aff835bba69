/*
 * Does pieces until none is left or five milliseconds are over, and then lets a timer without
 * delay resume once the event loop has had its turn.
 */
#include "utility_qt/paced_work.h"

#include <QElapsedTimer>

PacedWork::PacedWork(std::function<bool()> next) : m_next(std::move(next)) {
    m_pause.setSingleShot(true);
    QObject::connect(&m_pause, &QTimer::timeout, &m_pause, [this] { run(); });
}

void PacedWork::start() {
    if (!m_pause.isActive())
        run();
}

void PacedWork::run() {
    constexpr int turn = 5; // milliseconds, a third of a frame
    QElapsedTimer time;
    time.start();
    while (m_next()) {
        if (time.hasExpired(turn)) {
            m_pause.start();
            return;
        }
    }
}
