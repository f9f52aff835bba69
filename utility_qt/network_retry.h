#pragma once

#include <QElapsedTimer>
#include <QTimer>

// Has what is in view, and could not be had for want of the network, asked for again: 5, 15 and
// then every 30 seconds after the last time, and at once when the machine's network changes.
//
// Each layer has one, and whatever else shows what comes from afar. A service that refuses has
// answered, so that is no reason to ask again.
class NetworkRetry : public QObject {
    Q_OBJECT

public:
    explicit NetworkRetry(QObject* parent = nullptr);

    bool isWaiting() const { return m_isWaiting; }

    // Something was asked for, and no answer came from the service. Returns whether that is news:
    // the same trouble is reported once.
    bool miss();
    // All has been answered, or is no longer wanted.
    void settle();
    // Asks at once for what is missing.
    void askNow();

signals:
    // Time to ask again. That must lead to `miss` or to `settle`.
    void due();
    void waitingChanged();

private:
    void setWaiting(bool waiting);

    bool m_isWaiting = false;
    std::size_t m_attempts = 0;
    QElapsedTimer m_sinceAsked; // of the last attempt
    QTimer m_pause;
};
