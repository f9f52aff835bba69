/*
 * Turns the parameters of a sync into JSON and back, and into the request that the service gets.
 * One table of rows for each record ties its keys to its fields, and two tables of literals give
 * the enums their texts. A request starts as the map of those rows and is then adjusted, while
 * since() makes a later request from a copy, so the earlier one stays as it was.
 */
#include "runtime_qt/gdb/sync/sync_geodatabase_parameters.h"

namespace VorlRuntimeQt {
namespace {

const Literals<SyncDirection> sync_directions{SyncDirectionBidirectional,
                                              {{SyncDirectionDownload, "download"},
                                               {SyncDirectionUpload, "upload"},
                                               {SyncDirectionBidirectional, "bidirectional"}}};

const Literals<SyncModel> sync_models{
    SyncModelGeodatabase, {{SyncModelGeodatabase, "perReplica"}, {SyncModelLayer, "perLayer"}}};

} // namespace

const Record<LayerSyncInfo>& LayerSyncInfo::record() {
    using Row = Record<LayerSyncInfo>::Row;
    static const Record<LayerSyncInfo> rows{
        Row("id", &LayerSyncInfo::layerId_),
        Row("serverGen", &LayerSyncInfo::serverGen_),
        Row("clientGen", &LayerSyncInfo::clientGen_),
        Row("syncDirection", &LayerSyncInfo::direction_, sync_directions).keeps_if_empty(),
    };
    return rows;
}

void LayerSyncInfo::clear() {
    layerId_ = -1;
    serverGen_ = clientGen_ = 0;
}

const Record<SyncGeodatabaseParameters>& SyncGeodatabaseParameters::record() {
    using Self = SyncGeodatabaseParameters;
    using Row = Record<Self>::Row;
    static const Record<Self> rows{
        Row("replicaID", &Self::replicaId_),
        Row("replicaServerGen", &Self::serverGen_),
        Row("syncDirection", &Self::direction_, sync_directions),
        Row("syncModel", &Self::model_, sync_models),
        Row("syncLayers", &Self::layers_).omits_empty(),
    };
    return rows;
}

QString SyncGeodatabaseParameters::syncDirectionToString(SyncDirection direction) {
    return sync_directions.text(direction);
}

SyncDirection SyncGeodatabaseParameters::syncDirectionFromString(const QString& text) {
    return sync_directions.value(text);
}

QString SyncGeodatabaseParameters::syncModelToString(SyncModel model) {
    return sync_models.text(model);
}

SyncModel SyncGeodatabaseParameters::syncModelFromString(const QString& text) {
    return sync_models.value(text);
}

void SyncGeodatabaseParameters::fromVariantMap(const QVariantMap& json) {
    record().read(*this, json);
    // Drops the entries that hold nothing after the reading, with id -1 and both generations 0. A
    // layer with id 0 stays, and a direction alone does not save an entry.
    layers_.erase(std::remove_if(layers_.begin(), layers_.end(),
                                 [](const LayerSyncInfo& layer) { return layer.isEmpty(); }),
                  layers_.end());
}

QVariantMap SyncGeodatabaseParameters::generateRequestParams() const {
    QVariantMap items = toVariantMap();
    // The model itself is not sent, but decides whether replicaServerGen is. With serverGen_ at
    // 42, a sync per geodatabase sends the text "42", and one per layer sends no such key.
    items.remove("syncModel");
    items.remove("replicaServerGen");
    if (model_ == SyncModelGeodatabase)
        items["replicaServerGen"] = QString::number(serverGen_);
    items["async"] = "true";
    items["editsUploadFormat"] = "sqlite";
    items["dataFormat"] = "sqlite";
    return items;
}

SyncGeodatabaseParameters
SyncGeodatabaseParameters::since(const GeodatabaseSyncStatusInfo& answer) const {
    SyncGeodatabaseParameters request = *this;
    // The larger one is taken so that a request never goes back: at 120, an answer of 150 gives
    // 150, and one of 90 leaves 120.
    request.serverGen_ = std::max(serverGen_, answer.replicaServerGen());
    for (LayerSyncInfo& layer : request.layers_)
        layer.serverGen_ =
            std::max(layer.serverGen_, answer.layerServerGens().value(layer.layerId_));
    return request;
}

} // namespace VorlRuntimeQt
