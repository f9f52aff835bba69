#pragma once

#include <QByteArray>
#include <QString>

#include <exception>

namespace VorlRuntimeQt {

// Misuse of the public interface: a call in a state that forbids it, an argument that cannot be
// used. A failed service request is never thrown; it travels as a ServiceError.
class Exception : public std::exception {
public:
    Exception() = default;
    explicit Exception(const QString& message) : message_(message.toUtf8()) {}

    // UTF-8; never null.
    const char* what() const noexcept override { return message_.constData(); }

private:
    QByteArray message_;
};

} // namespace VorlRuntimeQt
