#pragma once

#include <QObject>
#include <QString>
#include <QTimer>

// Has a name looked up anew. Qt takes the addresses of a name for right for a minute, though it may
// lead elsewhere as soon as the machine is in another network, or a service has moved.
class HostLookup : public QObject {
    Q_OBJECT

public:
    explicit HostLookup(QObject* parent = nullptr);
    ~HostLookup() override;

    // Takes as long as the name servers do, so it is for a thread that may wait. Returns whether
    // the name is known.
    static bool lookUp(const QString& host);
    // For whoever needn't hear of it.
    static void begin(const QString& host) { ask(host, nullptr); }

    // Ends in `done`: at once for what is an address itself, and after a second if the name servers
    // say nothing.
    void await(const QString& host);
    bool isAwaited() const { return m_isAwaited; }
    void stop();

signals:
    void done();

private:
    static void ask(const QString& host, HostLookup* waiting);
    void finish();

    QTimer m_patience;
    bool m_isAwaited = false;
};
