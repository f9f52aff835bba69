#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"

#include <QDateTime>

namespace VorlRuntimeQt {

using GeodatabaseStatus = QmlEnums::GeodatabaseStatus;
using enum QmlEnums::GeodatabaseStatus;

using GeodatabaseResponseType = QmlEnums::GeodatabaseResponseType;
using enum QmlEnums::GeodatabaseResponseType;

// A sync status info is the state of one job on a replica, as the service reports it, or the
// progress of the upload that comes before a sync.
class GeodatabaseSyncStatusInfo : public Json_record<GeodatabaseSyncStatusInfo> {
public:
    static const Record<GeodatabaseSyncStatusInfo>& record();

    // What is unknown counts as pending, or as data.
    static QString statusToString(GeodatabaseStatus status);
    static GeodatabaseStatus statusFromString(const QString& text);
    static QString responseTypeToString(GeodatabaseResponseType type);
    static GeodatabaseResponseType responseTypeFromString(const QString& text);

    // The status and the response type do not count.
    bool isEmpty() const;

    // A reply with "error" has failed, and one with "success" has ended as that says.
    void fromVariantMap(const QVariantMap& json);
    QVariantMap toVariantMap() const;

    GeodatabaseStatus status() const { return status_; }
    void setStatus(GeodatabaseStatus status) { status_ = status; }
    bool hasEnded() const;

    QString jobId() const { return jobId_; }
    void setJobId(const QString& id) { jobId_ = id; }

    // Where the job's status is asked for.
    QString updateUrl() const { return updateUrl_; }
    void setUpdateUrl(const QString& url) { updateUrl_ = url; }

    QString resultsUrl() const { return resultsUrl_; }
    GeodatabaseResponseType responseType() const { return responseType_; }
    void setResponseType(GeodatabaseResponseType type) { responseType_ = type; }

    QString geodatabaseName() const { return name_; }
    QString replicaId() const { return replicaId_; }
    qint64 replicaServerGen() const { return serverGen_; }
    QMap<int, qint64> layerServerGens() const { return layerGens_; }
    QDateTime submissionTime() const { return submitted_; }
    QDateTime lastUpdatedTime() const { return updated_; }

    // In bytes.
    qint64 deltaSize() const { return deltaSize_; }
    qint64 deltaUploadProgress() const { return deltaProgress_; }
    void setDeltaUpload(qint64 progress, qint64 size);

private:
    QString name_;
    QString replicaId_;
    QDateTime submitted_;
    QDateTime updated_;
    GeodatabaseStatus status_ = GeodatabaseStatusPending;
    QString resultsUrl_;
    QString updateUrl_;
    GeodatabaseResponseType responseType_ = GeodatabaseResponseTypeData;
    qint64 serverGen_ = -1;
    QMap<int, qint64> layerGens_;
    QString jobId_;
    qint64 deltaSize_ = 0;
    qint64 deltaProgress_ = 0;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::GeodatabaseSyncStatusInfo)
