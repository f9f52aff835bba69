#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_progress_info.h"

// The QML type PortalProgressInfo says how far a request has come.
class QmlPortalProgressInfo : public QmlPortalRecord<VorlRuntimeQt::PortalProgressInfo> {
    Q_OBJECT
    // So far, of `totalBytesToReceive`.
    QML_PROPERTY(qint64, bytesReceived, setBytesReceived, rt())
    // So far, of `totalBytesToSend`.
    QML_PROPERTY(qint64, bytesSent, setBytesSent, rt())
    // A guess by the pace until now. In 1970 before there is one.
    QML_PROPERTY(QDateTime, estimatedFinishTime, setEstimatedFinishTime, rt())
    // From 0 to 100. Sending is the first half, so a mere download begins at 50; that of an item's
    // data begins at 1.
    QML_PROPERTY(int, progressPercentage, setProgressPercentage, rt())
    // When the request was sent.
    QML_PROPERTY(QDateTime, startTime, setStartTime, rt())
    // 0 if the portal doesn't say.
    QML_PROPERTY(qint64, totalBytesToReceive, setTotalBytesToReceive, rt())
    // 0 without a file to upload.
    QML_PROPERTY(qint64, totalBytesToSend, setTotalBytesToSend, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};
