#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/core/service_error.h"

// The QML type ServiceError says why an operation failed. Its JSON can only be written.
class QmlServiceError : public QmlValue<VorlRuntimeQt::ServiceError> {
    Q_OBJECT
    // A service's own code (498 and 499 ask for a new sign-in), Qt's number for a network error, or
    // -1 for none. Of a server that is out of order the number may be 401, 403 or 499, too: then
    // `details` begins "Error transferring". 200 stands for a server that wants an HTTP login. What
    // a PortalTask refuses by itself, such as a call without a `portal`, has a number from 1 to 10.
    Q_PROPERTY(int code READ code NOTIFY objectChanged)
    // What went wrong, in the service's own words if it gave a reason.
    Q_PROPERTY(QString message READ message NOTIFY objectChanged)
    // What else the service has said. It is often empty.
    Q_PROPERTY(QString details READ details NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    int code() const { return m_value.code(); }
    QString message() const { return m_value.message(); }
    QString details() const { return m_value.details(); }
};
