#include "runtime_qt/services/feature_service/feature_service_info.h"

#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

const Record<SyncCapabilities>& SyncCapabilities::record() {
    using Row = Record<SyncCapabilities>::Row;
    static const Record<SyncCapabilities> rows{
        Row("supportsAsync", &SyncCapabilities::async_).keeps(),
        Row("supportsRegisteringExistingData", &SyncCapabilities::registering_).keeps(),
        Row("supportsSyncDirectionControl", &SyncCapabilities::directionControl_).keeps(),
        Row("supportsPerReplicaSync", &SyncCapabilities::perGeodatabase_).keeps(),
        Row("supportsPerLayerSync", &SyncCapabilities::perLayer_).keeps(),
    };
    return rows;
}

void SyncCapabilities::fromVariantMap(const QVariantMap& json) {
    Json_record::fromVariantMap(json);
    read_ = true;
}

const Record<EditorTrackingInfo>& EditorTrackingInfo::record() {
    using Row = Record<EditorTrackingInfo>::Row;
    static const Record<EditorTrackingInfo> rows{
        Row("enableEditorTracking", &EditorTrackingInfo::tracking_).keeps(),
        Row("enableOwnershipAccessControl", &EditorTrackingInfo::accessControl_).keeps(),
        Row("allowOthersToUpdate", &EditorTrackingInfo::othersUpdate_).keeps(),
        Row("allowOthersToDelete", &EditorTrackingInfo::othersDelete_).keeps(),
    };
    return rows;
}

void EditorTrackingInfo::fromVariantMap(const QVariantMap& json) {
    Json_record::fromVariantMap(json);
    read_ = true;
}

const Record<FeatureServiceInfo>& FeatureServiceInfo::record() {
    using Info = FeatureServiceInfo;
    using Row = Record<Info>::Row;
    static const Record<Info> rows{
        Row("currentVersion", &Info::version_),
        Row("serviceDescription", &Info::serviceDescription_),
        Row("description", &Info::description_),
        Row("copyrightText", &Info::copyrightText_),
        Row("units", &Info::units_),
        Row("maxRecordCount", &Info::maximumRecordCount_),
        Row("capabilities", &Info::capabilities_),
        Row("supportedQueryFormats", &Info::queryFormats_).keeps(),
        Row("spatialReference", &Info::spatialReference_).keeps_if_empty(),
        Row("fullExtent", &Info::fullExtent_, Service_json::Envelope_codec()).keeps_if_empty(),
        Row("initialExtent", &Info::initialExtent_, Service_json::Envelope_codec())
            .keeps_if_empty(),
        Row("hasVersionedData", &Info::versionedData_).keeps(),
        Row("hasStaticData", &Info::staticData_).keeps(),
        Row("supportsDisconnectedEditing", &Info::disconnectedEditing_).keeps(),
        Row("allowGeometryUpdates", &Info::geometryUpdates_).keeps(),
        Row("syncEnabled", &Info::syncEnabled_).keeps(),
        Row("enableZDefaults", &Info::defaultZEnabled_).keeps(),
        Row("zDefault", &Info::defaultZ_).missing_is(qQNaN()),
        Row("syncCapabilities", &Info::syncCapabilities_).keeps_if_empty(),
        Row("editorTrackingInfo", &Info::editorTracking_).keeps_if_empty(),
        Row("tables", &Info::tables_),
    };
    return rows;
}

void FeatureServiceInfo::fromJson(const QString& json, const QString& url) {
    fromVariantMap(Service_json::parse(json), url);
}

void FeatureServiceInfo::fromVariantMap(const QVariantMap& json, const QString& url) {
    if (!url.isEmpty())
        url_ = url;
    record().read(*this, json);
    layers_.retire();
    for (const QVariant& element : json["layers"].toList()) {
        auto* const layer = new FeatureLayerInfo;
        layers_.add(layer);
        layer->fromVariantMap(element.toMap());
        layer->setUrl(url_of_sub_layer(url_, layer->featureLayerId()));
    }
}

Envelope FeatureServiceInfo::initialExtent() const {
    return Service_json::initial_extent_in(spatialReference_, initialExtent_, fullExtent_);
}

QList<FeatureLayerInfo*> FeatureServiceInfo::layers(const QString& name) const {
    QList<FeatureLayerInfo*> named;
    for (FeatureLayerInfo* const layer : layers()) {
        if (layer->name() == name)
            named.append(layer);
    }
    return named;
}

FeatureLayerInfo* FeatureServiceInfo::layer(int id) const {
    for (FeatureLayerInfo* const layer : layers()) {
        if (layer->featureLayerId() == id)
            return layer;
    }
    return nullptr;
}

} // namespace VorlRuntimeQt
