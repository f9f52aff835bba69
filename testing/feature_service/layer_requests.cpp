/*
 * Turns the parameters of a layer's requests into SQL conditions and rows for the RowStore, and
 * the rows it gives back into JSON maps. Both kinds of query pass through conditionOf, which
 * builds the filter, and FeatureForm, which shapes what is sent. Edits of features and of
 * attachments run one by one through resultOf, where a Failure becomes an error entry and the next
 * edit still runs. A Failure thrown outside resultOf ends the whole request instead. Attachments
 * are tied to their feature by its global id, which the constructor of Attachments looks up once
 * for the methods after it.
 */
#include "testing/feature_service/layer_requests.h"

#include "testing/feature_service/shapes.h"

namespace Testing::Service {
namespace {

constexpr auto byClient = RowStore::Author::Client;

// Spaces go before the split, also those within an item, and empty parts are skipped: "1, 2,,3"
// gives 1, 2 and 3. An empty or blank parameter gives an empty list.
QStringList listParameter(const HttpRequest& request, const QString& name) {
    return request.parameter(name).remove(' ').split(',', Qt::SkipEmptyParts);
}

qint64 parseId(const QString& text) {
    bool isNumber = false;
    // toLongLong gives 0 for text that is no number, so only the flag tells that from a real "0".
    // Empty text fails too.
    const qint64 id = text.toLongLong(&isNumber);
    if (!isNumber)
        throw Failure(400, "This is no id: " + text);
    return id;
}

Row rowWithId(RowStore& store, const Dataset& dataset, qint64 id) {
    if (const std::optional<Row> row = store.find(dataset, "rowid = " + QString::number(id)))
        return *row;
    // Inside resultOf this fails one edit; elsewhere, as in the constructor of Attachments, it
    // fails the request.
    throw Failure(404, QString("There is no row %1.").arg(id));
}

QString conditionOf(const HttpRequest& request) {
    QStringList parts;
    if (const QString where = request.parameter("where"); !where.trimmed().isEmpty())
        parts.append(where);
    if (const QStringList ids = listParameter(request, "objectIds"); !ids.isEmpty())
        parts.append("rowid in (" + ids.join(',') + ')');
    if (const QString shape = request.parameter("geometry"); !shape.isEmpty())
        parts.append(RowStore::meets(parseJson(shape), wkidParameter(request, "inSR")));
    // Each part gets its own parentheses, since "and" binds tighter than "or": the where text "a =
    // 1 or b = 2" with the objectIds 3,4 gives "(a = 1 or b = 2) and (rowid in (3,4))". Without
    // parts, "1" holds for every row.
    return parts.isEmpty() ? "1" : '(' + parts.join(") and (") + ')';
}

// A FeatureForm writes rows with the fields and in the spatial reference that a request asks for.
class FeatureForm {
public:
    // Picks the fields once, for however many rows follow. Names match in any case, "*" takes
    // every field, and names that the layer does not have are ignored. Without outFields, only the
    // display field is written. The layer is held by reference, so it must outlive the form.
    FeatureForm(const Dataset& layer, const HttpRequest& request)
        : m_layer(layer), m_wkid(wkidParameter(request, "outSR")),
          m_withShapes(layer.hasShapes() && request.parameter("returnGeometry") != "false") {
        const QVariantMap description = describeLayer(layer.layer, 0);
        QStringList wanted = listParameter(request, "outFields");
        if (wanted.isEmpty())
            wanted.append(description["displayField"].toString());
        // Going through the description keeps the fields in the layer's order, whatever order
        // outFields has.
        for (const QVariant& field : description["fields"].toList()) {
            if (wanted.contains("*") || wanted.contains(nameOf(field), Qt::CaseInsensitive))
                m_fields.append(field);
        }
    }

    QVariantMap head() const {
        QVariantMap head{{"objectIdFieldName", m_layer.idColumn()},
                         {"globalIdFieldName", m_layer.globalIdColumn()},
                         {"fields", m_fields}};
        // This depends on the layer alone, so the type and the reference are told even if
        // returnGeometry is "false".
        if (m_layer.hasShapes())
            head.insert({{"geometryType", m_layer.geometryType},
                         {"spatialReference", QVariantMap{{"wkid", m_wkid}}}});
        return head;
    }

    QVariantList features(const QList<Row>& rows) const {
        QVariantList features;
        for (const Row& row : rows) {
            QVariantMap attributes;
            for (const QVariant& field : m_fields)
                attributes[nameOf(field)] = row[nameOf(field)];
            QVariantMap feature{{"attributes", attributes}};
            // The store's shapes are in the service's spatial reference and are converted here. A
            // row without a geometry gives a feature without that key.
            if (m_withShapes && row.contains("geometry"))
                feature["geometry"] =
                    jsonOf(shapeOf(row["geometry"], serviceWkid, m_wkid), m_wkid, m_wkid);
            features.append(feature);
        }
        return features;
    }

private:
    static QString nameOf(const QVariant& field) { return field.toMap()["name"].toString(); }

    const Dataset& m_layer;
    int m_wkid;
    bool m_withShapes;
    QVariantList m_fields;
};

// Runs one edit, which returns its row. `id` is for the result of one that fails.
QVariantMap resultOf(RowStore& store, const Dataset& dataset, qint64 id,
                     const std::function<Row()>& edit) {
    QVariantMap result;
    // The Failure is caught within the change, so store.change returns normally and the caller has
    // a result to append. Exceptions of other types pass through.
    store.change([&] {
        try {
            const Row row = edit();
            // The ids come from the row that the edit gave back, not from `id`, because an add has
            // only -1 to pass there.
            result = {{"objectId", row[dataset.idColumn()]},
                      {"globalId", row[dataset.globalIdColumn()]},
                      {"success", true}};
        } catch (const Failure& failure) {
            result = {
                {"objectId", id},
                {"success", false},
                {"error", QVariantMap{{"code", failure.code}, {"description", failure.what()}}}};
        }
    });
    return result;
}

QList<Row> featuresParameter(const HttpRequest& request, const QString& name) {
    QList<Row> rows;
    // No text means no edits, and must return before parseJson is given an empty string.
    if (request.parameter(name).isEmpty())
        return rows;
    for (const QVariant& element : parseJson(request.parameter(name)).toList()) {
        const QVariantMap feature = element.toMap();
        rows.append(feature["attributes"].toMap());
        // The geometry joins the attributes in one row, under the key that the store's rows use as
        // well. A feature without one gets no such key, so an absent geometry differs from one
        // sent as null.
        if (feature.contains("geometry"))
            rows.last()["geometry"] = feature["geometry"];
    }
    return rows;
}

} // namespace

int wkidParameter(const HttpRequest& request, const QString& name) {
    const QString text = request.parameter(name);
    return text.isEmpty() ? serviceWkid : int(parseId(text));
}

QVariantMap query(RowStore& store, const Dataset& layer, const HttpRequest& request, int rowLimit) {
    // Without this refusal, such a request would get plain rows as if they were its answer.
    if (!request.parameter("outStatistics").isEmpty() ||
        request.parameter("returnDistinctValues") == "true")
        throw Failure(400, "The layer has no statistics and no distinct values.");
    const QString condition = conditionOf(request);
    // Counts and ids are taken without rowLimit, so they tell of all matching rows, also those
    // that a query for features would cut off.
    if (request.parameter("returnCountOnly") == "true")
        return {{"count", store.ids(layer, condition).size()}};
    if (request.parameter("returnIdsOnly") == "true") {
        const QList<qint64> ids = store.ids(layer, condition);
        return {{"objectIdFieldName", layer.idColumn()},
                {"objectIds", QVariantList(ids.begin(), ids.end())}};
    }

    const QString order = request.parameter("orderByFields");
    // Asks for one row more than may be sent, to see whether any are left out. With a rowLimit of
    // 1000, 1001 rows mean that 1000 are sent and the limit is reported as exceeded; exactly 1000
    // rows mean that nothing is missing.
    const QList<Row> rows =
        store.rows(layer, {condition, order.isEmpty() ? "rowid" : order, rowLimit + 1});
    const FeatureForm form(layer, request);
    QVariantMap reply = form.head();
    reply["features"] = form.features(rows.mid(0, rowLimit));
    if (rows.size() > rowLimit)
        reply["exceededTransferLimit"] = true;
    return reply;
}

QVariantMap queryRelated(RowStore& store, const Dataset& layer, const HttpRequest& request) {
    // Gives an empty map if the layer has no relationship of the requested id. The ids are
    // compared as text, since the parameter is text.
    const auto relationshipOf = [&](int layerId) {
        for (const QVariant& each : describeLayer(layerId, 0).value("relationships").toList()) {
            if (each.toMap()["id"].toString() == request.parameter("relationshipId"))
                return each.toMap();
        }
        return QVariantMap();
    };
    const QVariantMap here = relationshipOf(layer.layer);
    if (here.isEmpty())
        throw Failure(400, "There is no such relationship.");
    const Dataset& other = layerDataset(here["relatedTableId"].toInt());
    // The related layer lists the relationship under the same id, but with a key field of its own.
    // Rows belong together where the two key fields hold equal values.
    const QString otherKey = relationshipOf(other.layer)["keyField"].toString();
    const QString expression = request.parameter("definitionExpression");

    // The form is made for the related layer, so outFields and returnGeometry choose among its
    // fields and shapes. The where, objectIds and geometry of the request still select rows of the
    // first layer.
    const FeatureForm form(other, request);
    QVariantList groups;
    for (const Row& row : store.rows(layer, {conditionOf(request), "rowid"})) {
        QString condition = RowStore::equals(otherKey, row[here["keyField"].toString()].toString());
        if (!expression.isEmpty())
            condition += " and (" + expression + ')';
        const QVariantList related = form.features(store.rows(other, {condition, "rowid"}));
        // A row with nothing related gets no group, so the reply can have fewer groups than rows
        // were selected.
        if (!related.isEmpty())
            groups.append(
                QVariantMap{{"objectId", row[layer.idColumn()]}, {"relatedRecords", related}});
    }
    QVariantMap reply = form.head();
    reply["relatedRecordGroups"] = groups;
    return reply;
}

QVariantMap applyEdits(RowStore& store, const Dataset& layer, const HttpRequest& request,
                       bool keepsGlobalIds, const Row& stamps) {
    // The parameters are all read before the first edit, so an id in "deletes" that is no number
    // throws while the store is still unchanged.
    const QList<Row> adds = featuresParameter(request, "adds");
    const QList<Row> updates = featuresParameter(request, "updates");
    QList<qint64> deletes;
    for (const QString& id : listParameter(request, "deletes"))
        deletes.append(parseId(id));

    QVariantList added;
    for (Row row : adds) {
        // Unless the client's global ids are kept, the store gets the row without one.
        if (!keepsGlobalIds)
            row.remove(layer.globalIdColumn());
        // Inserting a map replaces equal keys, so the stamps win over what the client sent for
        // those columns. Only adds are stamped here.
        row.insert(stamps);
        added.append(resultOf(store, layer, -1, [&] { return store.put(layer, row, byClient); }));
    }
    QVariantList updated;
    for (Row row : updates) {
        // A feature without an id is looked up as -1, and its result carries that number.
        const qint64 id = row.value(layer.idColumn(), -1).toLongLong();
        updated.append(resultOf(store, layer, id, [&] {
            // The lookup refuses an update of a row that is not there. The global id of the stored
            // row then replaces the client's, so an edit cannot give the row another identity.
            row[layer.globalIdColumn()] = rowWithId(store, layer, id)[layer.globalIdColumn()];
            return store.put(layer, row, byClient);
        }));
    }
    QVariantList deleted;
    for (const qint64 id : deletes) {
        deleted.append(resultOf(store, layer, id, [&] {
            // The row is read before it is removed, because resultOf takes both ids from it.
            const Row row = rowWithId(store, layer, id);
            store.remove(layer, row, byClient);
            return row;
        }));
    }
    return {{"addResults", added}, {"updateResults", updated}, {"deleteResults", deleted}};
}

Attachments::Attachments(RowStore& store, const Dataset& layer, qint64 featureId) : m_store(store) {
    // Compares addresses, not contents: a copy of the observations dataset would be refused.
    if (&layer != &observations())
        throw Failure(400, "The layer has no attachments.");
    m_parent = rowWithId(store, layer, featureId)[layer.globalIdColumn()].toString();
}

Row Attachments::get(const QString& id) const {
    const Row row = rowWithId(m_store, attachmentDataset(), parseId(id));
    // The id alone would find an attachment of any feature, so its parent is compared as well.
    // update and remove rely on this check through get.
    if (row["REL_GLOBALID"] != m_parent)
        throw Failure(404, "The attachment is another feature's.");
    return row;
}

QVariantMap Attachments::infos() const {
    QVariantList infos;
    // The size has a column of its own, so the list can be made without loading the contents.
    m_store.visit(attachmentDataset(),
                  {.condition = RowStore::equals("REL_GLOBALID", m_parent), .withBlobs = false},
                  [&](const Row& row) {
                      infos.append(QVariantMap{{"id", row["ATTACHMENTID"]},
                                               {"globalId", row["GLOBALID"]},
                                               {"contentType", row["CONTENT_TYPE"]},
                                               {"size", row["DATA_SIZE"]},
                                               {"name", row["ATT_NAME"]}});
                  });
    return {{"attachmentInfos", infos}};
}

// The row has no global id yet. add stores it like that, while update first fills in the id of the
// attachment to be replaced.
Row Attachments::sentBy(const HttpRequest& request) const {
    if (!request.files.contains("attachment"))
        throw Failure(400, "The request has no attachment.");
    const UploadedFile file = request.files["attachment"];
    return {{"REL_GLOBALID", m_parent},
            {"ATT_NAME", file.fileName},
            {"CONTENT_TYPE", file.contentType},
            {"DATA", file.content}};
}

QVariantMap Attachments::add(const HttpRequest& request) const {
    const Row row = sentBy(request);
    return {{"addAttachmentResult", resultOf(m_store, attachmentDataset(), -1, [&] {
                 return m_store.put(attachmentDataset(), row, byClient);
             })}};
}

QVariantMap Attachments::update(const HttpRequest& request) const {
    Row row = sentBy(request);
    const QString id = request.parameter("attachmentId");
    // parseId runs before resultOf is entered, so an id that is no number fails the request, while
    // one that is not found only gives a failed result.
    return {{"updateAttachmentResult", resultOf(m_store, attachmentDataset(), parseId(id), [&] {
                 row["GLOBALID"] = get(id)["GLOBALID"];
                 return m_store.put(attachmentDataset(), row, byClient);
             })}};
}

QVariantMap Attachments::remove(const HttpRequest& request) const {
    QVariantList results;
    for (const QString& id : listParameter(request, "attachmentIds")) {
        results.append(resultOf(m_store, attachmentDataset(), parseId(id), [&] {
            const Row row = get(id);
            m_store.remove(attachmentDataset(), row, byClient);
            return row;
        }));
    }
    return {{"deleteAttachmentResults", results}};
}

} // namespace Testing::Service
