/*
 * Puts a message handler into Qt while a LogSpy lives, and keeps the messages in one static
 * record, because such a handler is a plain function that knows no object.
 */
#include "testing/qml_runner/log_spy.h"

#include <mutex>

namespace Testing {

namespace {

struct {
    std::mutex mutex;
    QtMessageHandler formerHandler = nullptr;
    QStringList messages;
    QStringList warnings;
} spied;

void keepMessage(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    std::unique_lock lock(spied.mutex);
    spied.messages << message;
    if (type != QtDebugMsg && type != QtInfoMsg)
        spied.warnings << message;
    // Copied under the lock and called without it, since the former handler may itself log and
    // would then wait for this mutex forever.
    const QtMessageHandler passOn = spied.formerHandler;
    lock.unlock();
    passOn(type, context, message);
}

} // namespace

LogSpy::LogSpy() {
    const std::lock_guard lock(spied.mutex);
    spied.messages.clear();
    spied.warnings.clear();
    // The lock is still held, so a message from another thread waits until formerHandler is set.
    spied.formerHandler = qInstallMessageHandler(keepMessage);
}

LogSpy::~LogSpy() {
    qInstallMessageHandler(spied.formerHandler);
}

QStringList LogSpy::messages() const {
    const std::lock_guard lock(spied.mutex);
    return spied.messages;
}

QStringList LogSpy::warnings() const {
    const std::lock_guard lock(spied.mutex);
    return spied.warnings;
}

} // namespace Testing
