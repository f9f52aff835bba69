/*
 * Turns the settings for a replica into the items of a service request, and reads such items back.
 * contentItems_ builds the part that says what is wanted. generateRequestParams adds the output
 * reference, the transport, the format and the time, while hashValue takes that part alone. Once
 * replicaOptions_ has text, both follow the shorter path of a registration.
 */
#include "runtime_qt/gdb/sync/generate_geodatabase_parameters.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/services/feature_service/feature_service_info.h"
#include "runtime_qt/tasks/request_values.h"

#include <QDateTime>

namespace VorlRuntimeQt {
namespace {

// A positive WKID goes out as a bare number, such as 4326, and any other reference in the form
// that Request_values gives it.
QVariant replica_reference_item(const SpatialReference& reference) {
    return reference.wkid() > 0 ? QVariant(reference.wkid())
                                : Request_values::Reference::write(reference);
}

// Takes an object keyed by layer id, as in {"3": {...}}, or an array of queries. At most one of
// the two loops finds anything, as QVariant gives an empty map for a list and an empty list for a
// map.
QList<LayerQuery> read_layer_queries(const QVariant& json) {
    QList<LayerQuery> queries;
    const auto add = [&](const QVariant& element, int layer_id) {
        // An element that is empty or no object adds no query, so {"3": {}} leaves layer 3 without
        // one.
        if (element.toMap().isEmpty())
            return;
        queries.append(LayerQuery::createReturnAll(layer_id));
        queries.last().fromVariantMap(element.toMap());
    };
    const QVariantMap by_layer = json.toMap();
    for (auto entry = by_layer.begin(); entry != by_layer.end(); ++entry)
        add(*entry, entry.key().toInt());
    // An array has no keys to tell the layer, so its queries start out with the id -1.
    for (const QVariant& element : json.toList())
        add(element, -1);
    return queries;
}

} // namespace

GenerateGeodatabaseParameters::GenerateGeodatabaseParameters(const FeatureServiceInfo& service)
    : extent_(service.fullExtent()) {
    for (const FeatureLayerInfo* layer : service.layers()) {
        if (layer)
            layerIds_.append(layer->featureLayerId());
    }
    // A service that supports neither leaves model_ unset, and then no "syncModel" is sent.
    if (service.syncCapabilities().supportsPerLayerSync())
        model_ = SyncModelLayer;
    else if (service.syncCapabilities().supportsPerGeodatabaseSync())
        model_ = SyncModelGeodatabase;
}

GenerateGeodatabaseParameters::GenerateGeodatabaseParameters(const FeatureServiceInfo& service,
                                                             const Geometry& extent,
                                                             const QList<LayerQuery>& layerQueries,
                                                             bool returnAttachments)
    : GenerateGeodatabaseParameters(service) {
    // Replaces the full extent that the other constructor took from the service, even if this one
    // is empty.
    extent_ = extent;
    reference_ = extent.spatialReference();
    layerQueries_ = layerQueries;
    returnAttachments_ = returnAttachments;
}

GenerateGeodatabaseParameters::GenerateGeodatabaseParameters(
    const QList<int>& layerIds, const Geometry& extent, bool returnAttachments, SyncModel model,
    const SpatialReference& reference, const QList<LayerQuery>& layerQueries)
    : layerIds_(layerIds), layerQueries_(layerQueries), extent_(extent),
      reference_(reference.isEmpty() ? extent.spatialReference() : reference),
      returnAttachments_(returnAttachments), model_(model) {}

bool GenerateGeodatabaseParameters::isEmpty() const {
    return layerIds_.isEmpty() && layerQueries_.isEmpty() && extent_.isEmpty() &&
           reference_.isEmpty() && !returnAttachments_ && !model_ && replicaName_.isEmpty() &&
           replicaOptions_.isEmpty() && dataFormat_ == "sqlite";
}

QVariantMap GenerateGeodatabaseParameters::contentItems_() const {
    QVariantMap items;
    if (!replicaName_.isEmpty())
        items["replicaName"] = replicaName_;
    // A registration ends here with its name and options, so its hash rests on these two as well.
    if (!replicaOptions_.isEmpty()) {
        items["replicaOptions"] = replicaOptions_;
        return items;
    }
    if (!layerIds_.isEmpty())
        items["layers"] = Request_values::Ids::write({layerIds_.begin(), layerIds_.end()});
    QVariantMap queries;
    // The key is the layer id, so of several queries for one layer the last is sent: from layers
    // 2, 5, 2 come the second query under "5" and the third under "2".
    for (const LayerQuery& query : layerQueries_)
        queries[QString::number(query.layerId())] = query.toVariantMap();
    if (!queries.isEmpty())
        items["layerQueries"] = queries;
    if (!extent_.isEmpty()) {
        // Parsed back from its text so that the shape is nested JSON, not a string; fromVariantMap
        // looks for a map here.
        items["geometry"] = Service_json::parse(Request_values::Shape::write(extent_).toString());
        items["geometryType"] = Request_values::Shape::type_of(extent_);
    }
    // Stands outside the test above: an extent without a shape can still name its reference.
    if (!extent_.spatialReference().isEmpty())
        items["inSR"] = replica_reference_item(extent_.spatialReference());
    items["returnAttachments"] = Service_json::flag(returnAttachments_);
    if (model_)
        items["syncModel"] = SyncGeodatabaseParameters::syncModelToString(*model_);
    return items;
}

QVariantMap GenerateGeodatabaseParameters::generateRequestParams() const {
    QVariantMap items = contentItems_();
    // Registering makes no new data, so it has no output reference and isn't asynchronous.
    const bool makesData = replicaOptions_.isEmpty();
    if (makesData && !reference_.isEmpty())
        items["replicaSR"] = replica_reference_item(reference_);
    items["async"] = Service_json::flag(makesData);
    items["transportType"] = "vorlTransportTypeUrl";
    items["dataFormat"] = dataFormat_;
    if (dataFormat_ == "sqlite")
        items["clientTime"] = QString::number(QDateTime::currentMSecsSinceEpoch());
    return items;
}

// Leaves out what generateRequestParams adds, since "clientTime" would change the hash from one
// millisecond to the next.
uint GenerateGeodatabaseParameters::hashValue() const {
    return qHash(JSON_helper::variant_map_to_JSON(contentItems_()));
}

// A name, options, layers, queries or a sync model that the JSON lacks are reset here. The extent
// and the output reference keep their values unless it has others, and the format isn't read.
void GenerateGeodatabaseParameters::fromVariantMap(const QVariantMap& json) {
    replicaName_ = json["replicaName"].toString();
    const QVariant options = json["replicaOptions"];
    // Options may come as an object or as its text. They are kept as text, which is how
    // contentItems_ sends them.
    replicaOptions_ =
        options.toMap().isEmpty() ? options.toString() : JSON_helper::variant_to_JSON(options);
    layerIds_.clear();
    for (const qint64 id : Request_values::Ids::read(json["layers"]))
        layerIds_.append(int(id));
    layerQueries_ = read_layer_queries(json["layerQueries"]);
    if (!json["geometry"].toMap().isEmpty())
        extent_ = Request_values::Shape::read(json["geometry"]);
    if (json.contains("replicaSR"))
        reference_ = Request_values::Reference::read(json["replicaSR"]);
    returnAttachments_ = json["returnAttachments"].toBool();
    model_.reset();
    if (json.contains("syncModel"))
        model_ = SyncGeodatabaseParameters::syncModelFromString(json["syncModel"].toString());
}

void GenerateGeodatabaseParameters::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GenerateGeodatabaseParameters::set_replica_options(const QString& reference) {
    // The text goes in as it is, so it has to be valid JSON: {"a":1} gives
    // {"registerExistingData":{"a":1}}.
    replicaOptions_ = "{\"registerExistingData\":" + reference + '}';
}

void GenerateGeodatabaseParameters::set_data_format(const QString& format) {
    if (format == "sqlite" || format == "json")
        dataFormat_ = format;
}

} // namespace VorlRuntimeQt
