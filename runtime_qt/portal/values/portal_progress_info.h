#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// A PortalProgressInfo says how far a request has come.
class PortalProgressInfo : public PortalRestValue {
public:
    qint64 bytesReceived() const { return item(PortalConstants::KEY_BYTES_RECEIVED).toLongLong(0); }
    void setBytesReceived(qint64 value) {
        item(PortalConstants::KEY_BYTES_RECEIVED).fromLongLong(value);
    }
    qint64 bytesSent() const { return item(PortalConstants::KEY_BYTES_SENT).toLongLong(0); }
    void setBytesSent(qint64 value) { item(PortalConstants::KEY_BYTES_SENT).fromLongLong(value); }
    QDateTime estimatedFinishTime() const {
        return item(PortalConstants::KEY_ESTIMATED_FINISHED_TIME).toDateTime();
    }
    void setEstimatedFinishTime(const QDateTime& value) {
        item(PortalConstants::KEY_ESTIMATED_FINISHED_TIME).fromDateTime(value);
    }
    int progressPercentage() const {
        return item(PortalConstants::KEY_PROGRESS_PERCENTAGE).toInt(0);
    }
    void setProgressPercentage(int value) {
        item(PortalConstants::KEY_PROGRESS_PERCENTAGE).fromInt(value);
    }
    QDateTime startTime() const { return item(PortalConstants::KEY_START_TIME).toDateTime(); }
    void setStartTime(const QDateTime& value) {
        item(PortalConstants::KEY_START_TIME).fromDateTime(value);
    }
    qint64 totalBytesToReceive() const {
        return item(PortalConstants::KEY_TOTAL_BYTES_TO_RECEIVE).toLongLong(0);
    }
    void setTotalBytesToReceive(qint64 value) {
        item(PortalConstants::KEY_TOTAL_BYTES_TO_RECEIVE).fromLongLong(value);
    }
    qint64 totalBytesToSend() const {
        return item(PortalConstants::KEY_TOTAL_BYTES_TO_SEND).toLongLong(0);
    }
    void setTotalBytesToSend(qint64 value) {
        item(PortalConstants::KEY_TOTAL_BYTES_TO_SEND).fromLongLong(value);
    }
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::PortalProgressInfo)
