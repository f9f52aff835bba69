/*
 * Keeps the byte counts, times and percentage of a request in one JSON object.
 */
#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// A PortalProgressInfo says how far a request has come.
class PortalProgressInfo : public PortalRestValue {
public:
    // A missing count reads as 0, but a missing time reads as the epoch, so isValid() does not
    // tell whether it was set.
    PORTAL_MEMBER(LongLong, bytesReceived, setBytesReceived, KEY_BYTES_RECEIVED, 0)
    PORTAL_MEMBER(LongLong, bytesSent, setBytesSent, KEY_BYTES_SENT, 0)
    PORTAL_MEMBER(DateTime, estimatedFinishTime, setEstimatedFinishTime,
                  KEY_ESTIMATED_FINISHED_TIME)
    PORTAL_MEMBER(Int, progressPercentage, setProgressPercentage, KEY_PROGRESS_PERCENTAGE, 0)
    PORTAL_MEMBER(DateTime, startTime, setStartTime, KEY_START_TIME)
    PORTAL_MEMBER(LongLong, totalBytesToReceive, setTotalBytesToReceive, KEY_TOTAL_BYTES_TO_RECEIVE,
                  0)
    PORTAL_MEMBER(LongLong, totalBytesToSend, setTotalBytesToSend, KEY_TOTAL_BYTES_TO_SEND, 0)
};

} // namespace VorlRuntimeQt

// Lets a QVariant hold the type; the macro must stand outside the namespace.
Q_DECLARE_METATYPE(VorlRuntimeQt::PortalProgressInfo)
