#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/core/service_error.h"

// The QML type ServiceError says why an operation failed. Its JSON can only be written.
class QmlServiceError : public QmlValue<VorlRuntimeQt::ServiceError> {
    Q_OBJECT
    Q_PROPERTY(int code READ code CONSTANT)
    Q_PROPERTY(QString message READ message CONSTANT)
    Q_PROPERTY(QString details READ details CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    int code() const { return m_value.code(); }
    QString message() const { return m_value.message(); }
    QString details() const { return m_value.details(); }
};
