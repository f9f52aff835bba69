#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_progress_info.h"

// The QML type PortalProgressInfo says how far a request has come.
class QmlPortalProgressInfo : public QmlPortalRecord<VorlRuntimeQt::PortalProgressInfo> {
    Q_OBJECT
    QML_PROPERTY(qint64, bytesReceived, setBytesReceived, rt())
    QML_PROPERTY(qint64, bytesSent, setBytesSent, rt())
    QML_PROPERTY(QDateTime, estimatedFinishTime, setEstimatedFinishTime, rt())
    QML_PROPERTY(int, progressPercentage, setProgressPercentage, rt())
    QML_PROPERTY(QDateTime, startTime, setStartTime, rt())
    QML_PROPERTY(qint64, totalBytesToReceive, setTotalBytesToReceive, rt())
    QML_PROPERTY(qint64, totalBytesToSend, setTotalBytesToSend, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};
