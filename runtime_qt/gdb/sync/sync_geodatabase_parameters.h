#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_status_info.h"

namespace VorlRuntimeQt {

using SyncDirection = QmlEnums::SyncDirection;
using enum QmlEnums::SyncDirection;

using SyncModel = QmlEnums::SyncModel;
using enum QmlEnums::SyncModel;

// A layer sync info tells how far one layer of a replica has been synced, and in which direction it
// is to be.
class LayerSyncInfo : public Json_record<LayerSyncInfo> {
public:
    static const Record<LayerSyncInfo>& record();

    // These two leave the direction aside.
    bool isEmpty() const { return layerId_ == -1 && serverGen_ == 0 && clientGen_ == 0; }
    void clear();

    int layerId() const { return layerId_; }
    void setLayerId(int id) { layerId_ = id; }
    SyncDirection syncDirection() const { return direction_; }
    void setSyncDirection(SyncDirection direction) { direction_ = direction; }

private:
    friend class Replica;
    friend class SyncGeodatabaseParameters;

    int layerId_ = -1;
    qint64 serverGen_ = 0;
    int clientGen_ = 0;
    SyncDirection direction_ = SyncDirectionBidirectional;
};

// These parameters ask for one sync of a replica. Take them from its Geodatabase, which knows the
// replica's id and generations, and then change the directions.
class SyncGeodatabaseParameters : public Json_record<SyncGeodatabaseParameters> {
public:
    static const Record<SyncGeodatabaseParameters>& record();

    // An unknown text is bidirectional, or per geodatabase.
    static QString syncDirectionToString(SyncDirection direction);
    static SyncDirection syncDirectionFromString(const QString& text);
    static QString syncModelToString(SyncModel model);
    static SyncModel syncModelFromString(const QString& text);

    // These two concern only the layers.
    bool isEmpty() const { return layers_.isEmpty(); }
    void clear() { layers_.clear(); }

    void fromVariantMap(const QVariantMap& json);
    QVariantMap generateRequestParams() const;

    QString replicaId() const { return replicaId_; }
    SyncModel syncModel() const { return model_; }
    SyncDirection syncDirection() const { return direction_; }
    void setSyncDirection(SyncDirection direction) { direction_ = direction; }
    const QList<LayerSyncInfo>& layerSyncInfos() const { return layers_; }
    void setLayerSyncInfos(const QList<LayerSyncInfo>& layers) { layers_ = layers; }

    // The same request, for what is newer than that answer.
    SyncGeodatabaseParameters since(const GeodatabaseSyncStatusInfo& answer) const;

private:
    friend class Replica;

    QString replicaId_;
    qint64 serverGen_ = -1;
    SyncModel model_ = SyncModelLayer;
    SyncDirection direction_ = SyncDirectionBidirectional;
    QList<LayerSyncInfo> layers_;
};

} // namespace VorlRuntimeQt
