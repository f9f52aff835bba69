#pragma once

#include "utility_qt/host_lookup.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QUrl>

#include <chrono>

// Has what is in view, and could not be had for want of the network, asked for again: 5, 15 and
// then every 30 seconds after the last time, each at its own moment, and at once when the machine's
// network changes or the server is back, as ServerReach has it. While a server wants to be left
// alone, all who miss something of it take turns, as ServerPause has it. One that goes on refusing
// is asked ever more rarely.
//
// Each layer has one, and whatever else shows what comes from afar. What is worth asking for again,
// NetworkUtility::passesByItself decides.
class NetworkRetry : public QObject {
    Q_OBJECT

public:
    explicit NetworkRetry(QObject* parent = nullptr);

    bool isWaiting() const { return m_isMissing || m_isSilent; }
    // Of what was asked for, nothing has come for long.
    bool isSilent() const { return m_isSilent; }

    // Something has been asked for, or one of several answers has come. Ten seconds without another
    // call count as waiting too, but whoever sends the request sees to it that it ends.
    void expect();
    // Something was asked for at that address, and no answer came from the service. Returns whether
    // that is news: the same trouble is reported once.
    bool miss(const QUrl& address);
    // What is missing is not asked for again before the machine's network changes or `askNow`: each
    // time would bother somebody.
    void holdBack();
    // All has been answered, or is no longer wanted.
    void settle();
    // Asks at once for what is missing.
    void askNow();

signals:
    // Time to ask again. That must lead to `miss` or to `settle`.
    void due();
    void waitingChanged();

private:
    std::chrono::milliseconds usualPause(std::size_t attempts) const;
    void askAnew();
    void followOthers();
    void setState(bool isMissing, bool isSilent);

    const std::chrono::milliseconds m_turn;
    bool m_isMissing = false;
    bool m_isSilent = false;
    bool m_isHeldBack = false;
    QUrl m_address;
    std::size_t m_attempts = 0;
    QElapsedTimer m_sinceAsked;    // of the last attempt
    QElapsedTimer m_sinceFollowed; // since an attempt was made because the server was back
    QTimer m_pause;
    HostLookup m_lookup; // of the server, before it is asked again
    QTimer m_silence;
};
