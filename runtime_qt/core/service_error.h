#pragma once

#include <QMetaType>
#include <QVariantMap>

namespace VorlRuntimeQt {

// Why a service operation failed: the value that every error signal of the runtime carries.
class ServiceError {
public:
    ServiceError() = default;
    ServiceError(int code, const QString& message, const QString& details)
        : code_(code), message_(message), details_(details) {}
    // `code` is one of QNetworkReply's, and no service has sent this error.
    static ServiceError of_network(int code, const QString& message, const QString& details) {
        ServiceError error(code, message, details);
        error.is_of_network_ = true;
        return error;
    }

    // An HTTP status, a service's token code (498, 499) or a QNetworkReply error; -1 for none.
    int code() const { return code_; }
    QString message() const { return message_; }
    QString details() const { return details_; }
    // False for an error that was read from JSON.
    bool is_of_network() const { return is_of_network_; }

    bool isEmpty() const { return code_ == -1 && message_.isEmpty() && details_.isEmpty(); }
    void clear() { *this = ServiceError(); }

    // Takes the "error" member of a service's reply; empty when the text has none. Several details
    // are joined by blanks. Very long texts are cut.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& reply);
    // {"error":{"code":...,"details":...,"message":...}}
    QString toJson() const;

private:
    int code_ = -1;
    QString message_;
    QString details_;
    bool is_of_network_ = false;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::ServiceError)
