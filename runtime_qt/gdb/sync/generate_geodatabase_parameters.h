#pragma once

#include "runtime_qt/gdb/sync/layer_query.h"
#include "runtime_qt/gdb/sync/sync_geodatabase_parameters.h"
#include "runtime_qt/geometry/geometry.h"

namespace VorlRuntimeQt {

class FeatureServiceInfo;

// These parameters describe the replica that a feature service is asked to make: its layers, their
// features, and how it is to be synced. With replica options they ask instead to register a
// geodatabase that exists already, and the layers and the extent are not sent.
class GenerateGeodatabaseParameters {
public:
    GenerateGeodatabaseParameters() = default;

    // All layers of the service, over its full extent unless one is given, which then also names
    // the spatial reference. Syncing by layer is preferred.
    explicit GenerateGeodatabaseParameters(const FeatureServiceInfo& service);
    GenerateGeodatabaseParameters(const FeatureServiceInfo& service, const Geometry& extent,
                                  const QList<LayerQuery>& layerQueries = {},
                                  bool returnAttachments = false);

    // An empty `reference` stands for that of the extent.
    GenerateGeodatabaseParameters(const QList<int>& layerIds, const Geometry& extent,
                                  bool returnAttachments, SyncModel model,
                                  const SpatialReference& reference,
                                  const QList<LayerQuery>& layerQueries);

    bool isEmpty() const;
    void clear() { *this = {}; }

    // The JSON is the request, which tells the time. Layers and queries are also read from arrays.
    QVariantMap generateRequestParams() const;
    QVariantMap toVariantMap() const { return generateRequestParams(); }
    QString toJson() const { return JSON_helper::variant_map_to_JSON(toVariantMap()); }
    void fromVariantMap(const QVariantMap& json);
    void fromJson(const QString& json);

    // The same in every run of the program. The output reference and the format do not count.
    uint hashValue() const;

    QList<int> layerIds() const { return layerIds_; }
    void setLayerIds(const QList<int>& ids) { layerIds_ = ids; }
    QList<LayerQuery> layerQueries() const { return layerQueries_; }
    void setLayerQueries(const QList<LayerQuery>& queries) { layerQueries_ = queries; }
    Geometry extent() const { return extent_; }
    void setExtent(const Geometry& extent) { extent_ = extent; }
    SpatialReference outSpatialReference() const { return reference_; }
    void setOutSpatialReference(const SpatialReference& reference) { reference_ = reference; }
    bool isReturnAttachments() const { return returnAttachments_; }
    void setIsReturnAttachments(bool value) { returnAttachments_ = value; }

    // Until one is set, the service chooses.
    SyncModel syncModel() const { return model_.value_or(SyncModelGeodatabase); }
    void setSyncModel(SyncModel model) { model_ = model; }
    bool isSyncModelSet() const { return model_.has_value(); }

    // Makes it a request to register; `reference` is the JSON that names the copied replica.
    void set_replica_options(const QString& reference);
    // Ignores all but "sqlite" and "json".
    void set_data_format(const QString& format);

private:
    QVariantMap contentItems_() const;

    QList<int> layerIds_;
    QList<LayerQuery> layerQueries_;
    Geometry extent_;
    SpatialReference reference_;
    bool returnAttachments_ = false;
    std::optional<SyncModel> model_;
    QString replicaName_;
    QString replicaOptions_;
    QString dataFormat_ = "sqlite";
};

} // namespace VorlRuntimeQt
