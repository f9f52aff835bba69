/*
 * Converts the state of a replica job between the service's JSON and the fields of the class. One
 * table of rows serves both directions, with literals for the enumerations and codecs for times
 * and layer generations. After the table has been read, "success" or "error" in the reply can
 * still override the status. The numbers of an upload stand outside the table, and toVariantMap
 * adds them while that upload is the status.
 */
#include "runtime_qt/gdb/sync/geodatabase_sync_status_info.h"

namespace VorlRuntimeQt {
namespace {

// These texts are what the JSON holds, so they can differ from the enumerators, as
// "UnRegisteringReplica" does with its capital R.
const Literals<GeodatabaseStatus> geodatabase_statuses{
    GeodatabaseStatusPending,
    {{GeodatabaseStatusPending, "Pending"},
     {GeodatabaseStatusInProgress, "InProgress"},
     {GeodatabaseStatusUploadingDelta, "UploadingDelta"},
     {GeodatabaseStatusCompleted, "Completed"},
     {GeodatabaseStatusCancelled, "Cancelled"},
     {GeodatabaseStatusFailed, "Failed"},
     {GeodatabaseStatusFailedImportChanges, "FailedImportChanges"},
     {GeodatabaseStatusExportChanges, "ExportChanges"},
     {GeodatabaseStatusExportingData, "ExportingData"},
     {GeodatabaseStatusExportingSnapshot, "ExportingSnapshot"},
     {GeodatabaseStatusExportAttachments, "ExportAttachments"},
     {GeodatabaseStatusImportAttachments, "ImportAttachments"},
     {GeodatabaseStatusProvisioningReplica, "ProvisioningReplica"},
     {GeodatabaseStatusUnregisteringReplica, "UnRegisteringReplica"},
     {GeodatabaseStatusCompletedWithErrors, "CompletedWithErrors"}}};

const Literals<GeodatabaseResponseType> replica_response_types{
    GeodatabaseResponseTypeData,
    {{GeodatabaseResponseTypeData, "vorlReplicaResponseTypeData"},
     {GeodatabaseResponseTypeInfo, "vorlReplicaResponseTypeInfo"},
     {GeodatabaseResponseTypeEdits, "vorlReplicaResponseTypeEdits"},
     {GeodatabaseResponseTypeNoEdits, "vorlReplicaResponseTypeNoEdits"}}};

// Times are milliseconds since 1970 in UTC, so 1500 is a second and a half into that year. A
// missing value is read as an invalid time, and an invalid time is written as 0.
struct Job_time_codec {
    static QDateTime read(const QVariant& json) {
        return json.isValid() ? QDateTime::fromMSecsSinceEpoch(json.toLongLong()) : QDateTime();
    }
    static QVariant write(const QDateTime& time) {
        return time.isValid() ? time.toMSecsSinceEpoch() : 0;
    }
};

// The map {0: 12} stands for [{"id": "0", "serverGen": 12}]. Ids are written as strings, but toInt
// reads numbers as well. A missing id or generation becomes -1, and if an id comes twice, the
// later element counts.
struct Layer_generations_codec {
    static QMap<int, qint64> read(const QVariant& json) {
        QMap<int, qint64> generations;
        for (const QVariant& element : json.toList()) {
            const QVariantMap layer = element.toMap();
            generations[layer.value("id", -1).toInt()] = layer.value("serverGen", -1).toLongLong();
        }
        return generations;
    }
    static QVariant write(const QMap<int, qint64>& generations) {
        QVariantList json;
        for (auto layer = generations.begin(); layer != generations.end(); ++layer)
            json.append(QVariantMap{{"id", QString::number(layer.key())}, {"serverGen", *layer}});
        return json;
    }
};

} // namespace

const Record<GeodatabaseSyncStatusInfo>& GeodatabaseSyncStatusInfo::record() {
    using Self = GeodatabaseSyncStatusInfo;
    using Row = Record<Self>::Row;
    static const Record<Self> rows{
        Row("replicaName", &Self::name_),
        Row("replicaID", &Self::replicaId_),
        Row("replicaServerGen", &Self::serverGen_).omits_if([](const QVariant& generation) {
            // The default of -1 means that no generation is known and is left out, while 0 is
            // written.
            return generation.toLongLong() < 0;
        }),
        Row("layerServerGens", &Self::layerGens_, Layer_generations_codec()).omits_empty(),
        Row("submissionTime", &Self::submitted_, Job_time_codec()),
        Row("lastUpdatedTime", &Self::updated_, Job_time_codec()),
        Row("status", &Self::status_, geodatabase_statuses),
        Row("resultUrl", &Self::resultsUrl_),
        Row("updateUrl", &Self::updateUrl_),
        Row("responseType", &Self::responseType_, replica_response_types),
        Row("jobId", &Self::jobId_),
    };
    return rows;
}

QString GeodatabaseSyncStatusInfo::statusToString(GeodatabaseStatus status) {
    return geodatabase_statuses.text(status, "Pending");
}

GeodatabaseStatus GeodatabaseSyncStatusInfo::statusFromString(const QString& text) {
    return geodatabase_statuses.value(text);
}

QString GeodatabaseSyncStatusInfo::responseTypeToString(GeodatabaseResponseType type) {
    return replica_response_types.text(type);
}

GeodatabaseResponseType GeodatabaseSyncStatusInfo::responseTypeFromString(const QString& text) {
    return replica_response_types.value(text);
}

bool GeodatabaseSyncStatusInfo::isEmpty() const {
    // A blank object gets this one's status and response type, so that the comparison can't fail
    // on them. The upload's numbers are tested apart, as record() has no rows for them.
    GeodatabaseSyncStatusInfo empty;
    empty.status_ = status_;
    empty.responseType_ = responseType_;
    return *this == empty && deltaSize_ == 0 && deltaProgress_ == 0;
}

void GeodatabaseSyncStatusInfo::fromVariantMap(const QVariantMap& json) {
    record().read(*this, json);
    // Comes after the table, whose "status" it overrides: {"status": "Pending", "success": true}
    // counts as completed. With "success" there, "error" isn't looked at.
    if (json.contains("success"))
        status_ = json["success"].toBool() ? GeodatabaseStatusCompleted : GeodatabaseStatusFailed;
    else if (json["error"].isValid())
        status_ = GeodatabaseStatusFailed;
}

QVariantMap GeodatabaseSyncStatusInfo::toVariantMap() const {
    QVariantMap json = record().write(*this);
    // The numbers outlast the upload in the object, but under a later status they no longer belong
    // in the JSON.
    if (status_ == GeodatabaseStatusUploadingDelta) {
        json["deltaSize"] = deltaSize_;
        json["deltaUploadProgress"] = deltaProgress_;
    }
    return json;
}

// Failures, cancellation and completion with errors are ends too. A new final status has to be
// added here, or its job would count as still running.
bool GeodatabaseSyncStatusInfo::hasEnded() const {
    return status_ == GeodatabaseStatusCompleted || status_ == GeodatabaseStatusCancelled ||
           status_ == GeodatabaseStatusFailed || status_ == GeodatabaseStatusFailedImportChanges ||
           status_ == GeodatabaseStatusCompletedWithErrors;
}

void GeodatabaseSyncStatusInfo::setDeltaUpload(qint64 progress, qint64 size) {
    // Set together with the numbers, since toVariantMap writes them under this status alone.
    status_ = GeodatabaseStatusUploadingDelta;
    deltaProgress_ = progress;
    deltaSize_ = size;
}

} // namespace VorlRuntimeQt
