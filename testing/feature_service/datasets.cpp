/*
 * Holds the data model of a feature service for tests and describes it in JSON. `datasets` is the
 * base: `describeService` lists its entries as layers and tables, and `describeLayer` joins the
 * columns of one entry with the particulars that the columns do not tell. A layer number is an
 * index into both `datasets` and the particulars, so the two must keep the same order. Bad layer
 * numbers and bad JSON end in a `Failure` with 400.
 */
#include "testing/feature_service/datasets.h"

#include "testing/qt/json_literal.h"

#include <QJsonDocument>
#include <QUuid>

namespace Testing::Service {
namespace {

constexpr char serviceCapabilities[] = "Query,Create,Update,Delete,Editing,Uploads,Sync";

// A fixed square of 12000 units a side in `serviceWkid`; it is not worked out from any features.
QVariantMap townExtent() {
    return {{"xmin", 1470000},
            {"ymin", 7080000},
            {"xmax", 1482000},
            {"ymax", 7092000},
            {"spatialReference", QVariantMap{{"wkid", serviceWkid}}}};
}

// What sets each layer apart. "fields" has only what its columns do not tell.
QVariantMap particularsOf(int layer) {
    // Indexed by layer number, 0 to 3, without a check, so `layerDataset` has to refuse others
    // first. Both ends of a relationship give the same id and name: 0 ties Observations to Visits,
    // 1 ties Visits to Findings. The keys under "fields" must be column names, or `describeLayer`
    // passes them over.
    static const QByteArray particulars[] = {
        R"({'displayField': 'Note', 'typeIdField': 'Kind', 'hasAttachments': true,
        'relationships': [{'id': 0, 'name': 'ObservationVisits', 'relatedTableId': 2,
            'keyField': 'GlobalID', 'role': 'vorlRelRoleOrigin', 'composite': true,
            'cardinality': 'vorlRelCardinalityOneToMany'}],
        'drawingInfo': {'renderer': {'type': 'simple', 'symbol':
            {'type': 'vorlSMS', 'style': 'vorlSMSCircle', 'size': 12, 'color': [255, 0, 0, 255]}}},
        'fields': {
            'Status': {'domain': {'type': 'codedValue', 'name': 'Statuses', 'codedValues': [
                {'code': 'open', 'name': 'Open'}, {'code': 'done', 'name': 'Done'}]}},
            'Count': {'domain': {'type': 'range', 'name': 'Counts', 'range': [1, 100]}}},
        'types': [
            {'id': 1, 'name': 'Tree', 'templates': [{'name': 'Tree',
                'prototype': {'attributes': {'Kind': 1, 'Status': 'open', 'Count': 1}}}]},
            {'id': 2, 'name': 'Bird', 'templates': [{'name': 'Bird',
                'prototype': {'attributes': {'Kind': 2, 'Status': 'open', 'Count': 1}}}],
             'domains': {'Count': {'type': 'range', 'name': 'Flock', 'range': [1, 10000]}}},
            {'id': 3, 'name': 'Damage', 'templates': [{'name': 'Damage',
                'prototype': {'attributes': {'Kind': 3, 'Status': 'open', 'Count': 1}}}]}]})"_json,
        R"({'displayField': 'Name', 'hasAttachments': false,
        'drawingInfo': {'renderer': {'type': 'simple', 'symbol':
            {'type': 'vorlSLS', 'style': 'vorlSLSSolid', 'width': 3, 'color': [0, 0, 255, 255]}}}
        })"_json,
        R"({'displayField': 'Note', 'hasAttachments': false,
        'relationships': [{'id': 0, 'name': 'ObservationVisits', 'relatedTableId': 0,
            'keyField': 'ObservationID', 'role': 'vorlRelRoleDestination', 'composite': true,
            'cardinality': 'vorlRelCardinalityOneToMany'},
            {'id': 1, 'name': 'VisitFindings', 'relatedTableId': 3, 'keyField': 'GlobalID',
            'role': 'vorlRelRoleOrigin', 'composite': true,
            'cardinality': 'vorlRelCardinalityOneToMany'}]})"_json,
        R"({'displayField': 'Note', 'hasAttachments': false,
        'relationships': [{'id': 1, 'name': 'VisitFindings', 'relatedTableId': 2,
            'keyField': 'VisitID', 'role': 'vorlRelRoleDestination', 'composite': true,
            'cardinality': 'vorlRelCardinalityOneToMany'}]})"_json};
    return parseJson(particulars[layer]).toMap();
}

QVariantMap describeColumn(const Column& column) {
    using enum Value_type;
    // A blob has no entry here. The only column of that type belongs to the attachments, which
    // `layerDataset` does not give out.
    static const QMap<Value_type, QString> literals{
        {object_id, "OID"}, {global_id, "GlobalID"}, {guid, "GUID"},    {int16, "SmallInteger"},
        {int32, "Integer"}, {date, "Date"},          {string, "String"}};
    // Only the ids of the row itself are closed to edits. A guid such as ObservationID stays open,
    // as it links a row to another.
    const bool editable = column.type != object_id && column.type != global_id;
    QVariantMap field{{"name", column.name},
                      {"alias", column.name},
                      {"type", "vorlFieldType" + literals[column.type]},
                      {"editable", editable},
                      {"nullable", editable}};
    if (column.type == string)
        field["length"] = 1000;
    return field;
}

} // namespace

const std::array<Dataset, 5>& datasets() {
    using enum Value_type;
    static const Column id{"OBJECTID", object_id};
    static const Column globalId{"GlobalID", global_id};
    // The first four stand at the index that is their layer number. The attachments come last,
    // where `layerDataset` cuts them off, and share the number 0 with Observations, so a number
    // alone does not tell the two apart. ObservationID and VisitID are also key fields in the
    // particulars.
    static const std::array<Dataset, 5> all{
        Dataset{"Observations",
                0,
                "vorlGeometryPoint",
                {id,
                 globalId,
                 {"Kind", int16},
                 {"Status", string},
                 {"Count", int32},
                 {"Seen", date},
                 {"Note", string}}},
        Dataset{"Trails", 1, "vorlGeometryPolyline", {id, globalId, {"Name", string}}},
        Dataset{"Visits",
                2,
                {},
                {id, globalId, {"ObservationID", guid}, {"Note", string}},
                "ObservationID"},
        Dataset{
            "Findings", 3, {}, {id, globalId, {"VisitID", guid}, {"Note", string}}, "VisitID", 2},
        Dataset{"Observations__ATTACH",
                0,
                {},
                {{"ATTACHMENTID", object_id},
                 {"GLOBALID", global_id},
                 {"REL_GLOBALID", guid},
                 {"CONTENT_TYPE", string},
                 {"ATT_NAME", string},
                 {"DATA_SIZE", int32},
                 {"DATA", blob}},
                "REL_GLOBALID",
                0,
                true}};
    return all;
}

const Dataset& layerDataset(int layer) {
    // The last entry holds attachments and is no layer: of five, 0 to 3 pass, and 4 fails like -1.
    // The cast keeps the comparison signed.
    if (layer < 0 || layer >= int(datasets().size()) - 1)
        throw Failure(400, QString("There is no layer %1.").arg(layer));
    return datasets()[layer];
}

QVariantMap describeService(int rowLimit) {
    QVariantList layers;
    QVariantList tables;
    for (const Dataset& dataset : datasets()) {
        // The choice yields one of the two lists itself, not a copy, so the entry is added to it.
        // Datasets without shapes are tables.
        if (!dataset.isAttachments)
            (dataset.hasShapes() ? layers : tables)
                .append(QVariantMap{{"id", dataset.layer}, {"name", dataset.name}});
    }
    return {{"currentVersion", 10.3},
            {"serviceDescription", "Field work"},
            {"capabilities", serviceCapabilities},
            {"maxRecordCount", rowLimit},
            {"supportedQueryFormats", "JSON"},
            {"spatialReference", QVariantMap{{"wkid", serviceWkid}}},
            {"fullExtent", townExtent()},
            {"initialExtent", townExtent()},
            {"allowGeometryUpdates", true},
            {"supportsDisconnectedEditing", true},
            {"syncEnabled", true},
            {"syncCapabilities", QVariantMap{{"supportsAsync", true},
                                             {"supportsRegisteringExistingData", true},
                                             {"supportsSyncDirectionControl", true},
                                             {"supportsPerReplicaSync", true},
                                             {"supportsPerLayerSync", true}}},
            {"layers", layers},
            {"tables", tables}};
}

QVariantMap describeLayer(int layer, int rowLimit) {
    // This throws for a bad number, so it must come before `particularsOf` reads its array.
    const Dataset& dataset = layerDataset(layer);
    QVariantMap description = particularsOf(layer);
    QVariantList fields;
    for (const Column& column : dataset.columns) {
        QVariantMap field = describeColumn(column);
        // Particulars win over what the column gives, as `insert` replaces equal keys. Status gets
        // its domain this way; a column without an entry adds an empty map and stays as it was.
        field.insert(description.value("fields").toMap().value(column.name).toMap());
        fields.append(field);
    }
    // This replaces the "fields" map of the particulars by the finished list, so the loop above
    // has to read the map before.
    description.insert({{"currentVersion", 10.3},
                        {"id", layer},
                        {"name", dataset.name},
                        {"type", dataset.hasShapes() ? "Feature Layer" : "Table"},
                        {"capabilities", serviceCapabilities},
                        {"maxRecordCount", rowLimit},
                        {"objectIdField", dataset.idColumn()},
                        {"globalIdField", dataset.globalIdColumn()},
                        {"fields", fields}});
    if (dataset.hasShapes())
        description.insert({{"geometryType", dataset.geometryType},
                            {"extent", townExtent()},
                            {"minScale", 0},
                            {"maxScale", 0},
                            {"defaultVisibility", true},
                            {"allowGeometryUpdates", true}});
    return description;
}

QVariant parseJson(const QString& text) {
    // Broken or empty text gives a null document. The error quotes at most 100 characters, so a
    // long text does not flood it.
    const QJsonDocument document = QJsonDocument::fromJson(text.toUtf8());
    if (document.isNull())
        throw Failure(400, "This is no JSON: " + text.left(100));
    return document.toVariant();
}

QByteArray jsonText(const QVariant& value) {
    // The value must be a map or a list, as a `QJsonDocument` holds an object or an array.
    return QJsonDocument::fromVariant(value).toJson(QJsonDocument::Compact);
}

QString newGlobalId() {
    // Qt writes the digits in lower case and puts braces around them, so the result has 38
    // characters, braces included.
    return QUuid::createUuid().toString().toUpper();
}

} // namespace Testing::Service
