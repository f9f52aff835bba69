#pragma once

#include <QObject>
#include <QString>
#include <QTimer>

#include <atomic>
#include <memory>

// Has a name looked up anew. Qt takes the addresses of a name for right for a minute, though it may
// lead elsewhere as soon as the machine is in another network, or a service has moved.
class HostLookup : public QObject {
    Q_OBJECT

public:
    explicit HostLookup(QObject* parent = nullptr);
    ~HostLookup() override;

    enum class Outcome { Open, Unknown, Found };
    // Becomes known as soon as the name servers have answered, however long they take.
    static std::shared_ptr<const std::atomic<Outcome>> begin(const QString& host) {
        return ask(host, nullptr);
    }

    // Ends in `done`: at once for what is an address itself, and after a second if the name servers
    // say nothing.
    void await(const QString& host);
    bool isAwaited() const { return m_isAwaited; }
    void stop();

signals:
    void done();

private:
    static std::shared_ptr<const std::atomic<Outcome>> ask(const QString& host,
                                                           HostLookup* waiting);
    void finish();

    QTimer m_patience;
    bool m_isAwaited = false;
};
