#pragma once

#include <QString>

#include <mutex>
#include <utility>

namespace VorlRuntimeQt {

// The last error of a static facade that throws nothing. Any thread may use it.
class Error_message {
public:
    void set_message(const QString& message) {
        const std::lock_guard lock(mutex_);
        message_ = message;
    }

    // With `clear` the text is forgotten in the same step.
    QString message(bool clear = false) {
        const std::lock_guard lock(mutex_);
        return clear ? std::exchange(message_, QString()) : message_;
    }

    void clear_message() { set_message(QString()); }

private:
    std::mutex mutex_;
    QString message_;
};

} // namespace VorlRuntimeQt
