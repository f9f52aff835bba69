#pragma once

#include <QObject>
#include <QStringList>

namespace Testing {

// The QML type LogSpy keeps what any thread logs while it lives, and passes it on. There may be
// only one at a time.
class LogSpy : public QObject {
    Q_OBJECT
    Q_PROPERTY(QStringList messages READ messages)
    // The messages that are warnings or worse.
    Q_PROPERTY(QStringList warnings READ warnings)

public:
    LogSpy();
    ~LogSpy() override;

    QStringList messages() const;
    QStringList warnings() const;
};

} // namespace Testing
