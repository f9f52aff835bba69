#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_progress_info.h"

// The QML type PortalProgressInfo says how far a request has come.
class QmlPortalProgressInfo : public QmlPortalRecord<VorlRuntimeQt::PortalProgressInfo> {
    Q_OBJECT
    Q_PROPERTY(
        qint64 bytesReceived READ bytesReceived WRITE setBytesReceived NOTIFY bytesReceivedChanged)
    Q_PROPERTY(qint64 bytesSent READ bytesSent WRITE setBytesSent NOTIFY bytesSentChanged)
    Q_PROPERTY(QDateTime estimatedFinishTime READ estimatedFinishTime WRITE setEstimatedFinishTime
                   NOTIFY estimatedFinishTimeChanged)
    Q_PROPERTY(int progressPercentage READ progressPercentage WRITE setProgressPercentage NOTIFY
                   progressPercentageChanged)
    Q_PROPERTY(QDateTime startTime READ startTime WRITE setStartTime NOTIFY startTimeChanged)
    Q_PROPERTY(qint64 totalBytesToReceive READ totalBytesToReceive WRITE setTotalBytesToReceive
                   NOTIFY totalBytesToReceiveChanged)
    Q_PROPERTY(qint64 totalBytesToSend READ totalBytesToSend WRITE setTotalBytesToSend NOTIFY
                   totalBytesToSendChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    qint64 bytesReceived() const { return rt().bytesReceived(); }
    void setBytesReceived(qint64 value) {
        change(rt(), &Runtime::bytesReceived, &Runtime::setBytesReceived, value,
               &QmlPortalProgressInfo::bytesReceivedChanged);
    }
    qint64 bytesSent() const { return rt().bytesSent(); }
    void setBytesSent(qint64 value) {
        change(rt(), &Runtime::bytesSent, &Runtime::setBytesSent, value,
               &QmlPortalProgressInfo::bytesSentChanged);
    }
    QDateTime estimatedFinishTime() const { return rt().estimatedFinishTime(); }
    void setEstimatedFinishTime(const QDateTime& value) {
        change(rt(), &Runtime::estimatedFinishTime, &Runtime::setEstimatedFinishTime, value,
               &QmlPortalProgressInfo::estimatedFinishTimeChanged);
    }
    int progressPercentage() const { return rt().progressPercentage(); }
    void setProgressPercentage(int value) {
        change(rt(), &Runtime::progressPercentage, &Runtime::setProgressPercentage, value,
               &QmlPortalProgressInfo::progressPercentageChanged);
    }
    QDateTime startTime() const { return rt().startTime(); }
    void setStartTime(const QDateTime& value) {
        change(rt(), &Runtime::startTime, &Runtime::setStartTime, value,
               &QmlPortalProgressInfo::startTimeChanged);
    }
    qint64 totalBytesToReceive() const { return rt().totalBytesToReceive(); }
    void setTotalBytesToReceive(qint64 value) {
        change(rt(), &Runtime::totalBytesToReceive, &Runtime::setTotalBytesToReceive, value,
               &QmlPortalProgressInfo::totalBytesToReceiveChanged);
    }
    qint64 totalBytesToSend() const { return rt().totalBytesToSend(); }
    void setTotalBytesToSend(qint64 value) {
        change(rt(), &Runtime::totalBytesToSend, &Runtime::setTotalBytesToSend, value,
               &QmlPortalProgressInfo::totalBytesToSendChanged);
    }

signals:
    void bytesReceivedChanged();
    void bytesSentChanged();
    void estimatedFinishTimeChanged();
    void progressPercentageChanged();
    void startTimeChanged();
    void totalBytesToReceiveChanged();
    void totalBytesToSendChanged();
};
