#pragma once

#include <QObject>
#include <QTimer>

#include <atomic>

// Tells when the machine's addresses change, as they do when it comes online, wakes up elsewhere or
// joins another network. Connections from before such a change are mostly dead, and say nothing.
class NetworkWatch : public QObject {
    Q_OBJECT

public:
    // For any thread. The signal comes from the application's main thread.
    static NetworkWatch& instance();

    // How many changes there have been.
    unsigned generation() const { return m_generation; }

    // For whoever learns of a change otherwise.
    void noteChange();

signals:
    // Once the addresses have settled.
    void changed();

private:
    NetworkWatch();
    void listen();
    void readEvents(int socket);

    std::atomic<unsigned> m_generation = 0;
    QTimer m_settling;
};
