/*
 * Writes replicas and deltas as geodatabase files, and brings the rows of a client's delta into
 * the RowStore. fileRow and deltaRow convert in opposite directions between the store's variants
 * and the files' typed values, and move shapes between the spatial references of service and
 * replica. writeReplica writes the rows of a replica in full, while writeDelta uses one
 * DeltaWriter per dataset and chooses rows by the generations of their birth and last change.
 * importDelta collects a verdict for each row and the generation of the import. writeDelta needs
 * both: it reports the verdicts and leaves the client's own changes out.
 */
#include "testing/feature_service/replica_files.h"

#include "core/common/json_object.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "testing/feature_service/shapes.h"

#include <QScopeGuard>

namespace Testing::Service {
namespace {

using namespace Vorl_runtimecore;
using Common::Date_time;
using Geodatabase::Database;

// Whatever is not a point becomes a polyline here, so callers check hasShapes first.
Geodatabase::Field_definition shapeField(const Dataset& dataset, int wkid) {
    return {"SHAPE",
            dataset.geometryType == "vorlGeometryPoint" ? Geometry::Geometry::GEOMETRY_POINT
                                                        : Geometry::Geometry::GEOMETRY_POLYLINE,
            Geometry::Spatial_reference::Code(wkid)};
}

// The casts fix the integer width that belongs to the column's type. Dates are milliseconds since
// 1970 in the store, and types without a case of their own are written as text.
Geodatabase::Row_value fileValue(Value_type type, const QVariant& value) {
    switch (type) {
    case Value_type::int16:
        return std::int16_t(value.toInt());
    case Value_type::int32:
        return std::int32_t(value.toInt());
    case Value_type::object_id:
        return std::int64_t(value.toLongLong());
    case Value_type::date:
        return Date_time::from_unix_milliseconds(value.toLongLong());
    case Value_type::guid:
    case Value_type::global_id:
        return Geodatabase::from_string(value.toString().toStdString());
    case Value_type::blob: {
        const QByteArray bytes = value.toByteArray();
        return Geodatabase::Blob(bytes.begin(), bytes.end());
    }
    default:
        return value.toString().toStdString();
    }
}

Geodatabase::Row_values fileRow(const Dataset& dataset, const Row& row, int wkid) {
    Geodatabase::Row_values values;
    for (const auto& [name, type] : dataset.columns) {
        // A missing value is left out altogether, because fileValue would make 0 or an empty text
        // of it.
        if (row[name].isValid())
            values[name.toStdString()] = fileValue(type, row[name]);
    }
    if (const Shape shape = shapeOf(row["geometry"], serviceWkid, wkid))
        values["SHAPE"] = shape;
    return values;
}

void addLayer(Map_renderer::Feature_cache& cache, const Dataset& layer, const Replica& replica,
              int rowLimit) {
    QVariantMap description = describeLayer(layer.layer, rowLimit);
    // Without its attachments in the replica, a layer must not announce any, or the file would
    // promise a table that writeReplica does not fill.
    if (!replica.conditions.contains(&attachmentDataset()))
        description["hasAttachments"] = false;
    const auto json = std::make_shared<Common::JSON_object>(jsonText(description).toStdString());
    // The current number of sources is the position of the new one, so layers are appended in the
    // order of the calls.
    const std::shared_ptr<Map_renderer::Feature_cache::Data_source> source =
        layer.hasShapes()
            ? cache.insert_feature_source(json, cache.get_feature_sources().size(),
                                          Geometry::Spatial_reference::create(replica.wkid))
            : cache.insert_data_source(json, cache.get_data_sources().size());
    // Tracking is switched on per layer for every table, even if the replica syncs as a whole.
    // defineReplica sets the model that applies to the replica.
    source->enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
}

void relateTables(Database& database) {
    for (const Dataset& child : datasets()) {
        const std::string parents = parentsOf(child).name.toStdString();
        const std::string children = child.name.toStdString();
        // A relationship needs both of its tables in the file, and a replica may hold just one of
        // them. Attachments are left out here although they have a parent.
        if (child.parentKey.isEmpty() || child.isAttachments ||
            !database.belongs_to_replica_(parents) || !database.belongs_to_replica_(children))
            continue;
        Geodatabase::Relationship_class_definition relationship;
        // Dropping the last letter of the parents' name takes off a plural s: tables called Trees
        // and Visits would give TreeVisits.
        relationship.set_name((parentsOf(child).name.chopped(1) + child.name).toStdString());
        relationship.set_origin_table(parents);
        relationship.set_origin_primary_key("GlobalID");
        relationship.set_destination_table(children);
        relationship.set_origin_foreign_key(child.parentKey.toStdString());
        relationship.set_composite(true);
        database.create(relationship);
    }
}

void defineReplica(Geodatabase::Sync_replica_definition& definition, const Replica& replica,
                   const QString& serviceUrl, const Geodatabase::Sync_state& state) {
    using Geodatabase::Sync_model;
    using Geodatabase::Sync_state;
    definition.set_name(replica.name.toStdString());
    definition.replica_id = Geodatabase::from_string(replica.id.toStdString());
    definition.service_name = serviceUrl.toStdString();
    definition.sync_model = replica.perLayer ? Sync_model::per_layer : Sync_model::per_replica;
    definition.returns_attachments = replica.conditions.contains(&attachmentDataset());
    // The sync state goes to one place only: to the definition if the replica syncs as a whole, or
    // to each dataset if it syncs per layer. The other place gets an empty state. Assigning
    // through the base reference replaces just that part and keeps the name, the id and the other
    // members.
    static_cast<Sync_state&>(definition) = replica.perLayer ? Sync_state() : state;
    for (const auto& [dataset, condition] : replica.conditions) {
        const Dataset& source = *dataset;
        definition.alter_sync_dataset(source.name.toStdString(), [&](auto& synced) {
            synced.layer_id = source.layer;
            synced.is_attachment = source.isAttachments;
            static_cast<Sync_state&>(synced) = replica.perLayer ? state : Sync_state();
        });
    }
}

// The row that a statement over a delta table is on.
Row deltaRow(const Sqlite_rs::Statement& found, const Dataset& dataset,
             const Geodatabase::Geometry_codec& codec, int wkid) {
    Row row;
    // Goes by the dataset's columns, so extra columns of the table are ignored. A column that the
    // table lacks leaves no key in the row, which differs from a null value.
    for (const auto& [name, type] : dataset.columns) {
        const std::optional<int> column = found.find_column(name.toStdString());
        if (!column)
            continue;
        row[name] = variantOf(found[*column]);
        if (type == Value_type::date && row[name].isValid()) {
            // The file has dates as Julian days, and 2440587.5 is the start of 1970 in UTC. So
            // 2440588.5 gives one day, or 86,400,000 milliseconds. Rounding removes the small
            // error of the floating-point difference.
            constexpr double julianDayOfEpoch = 2440587.5;
            row[name] = qRound64((row[name].toDouble() - julianDayOfEpoch) * 86'400'000);
        }
    }
    // The client's shapes are in the replica's spatial reference and return to the service's here,
    // the reverse of fileRow.
    if (const std::optional<int> column = found.find_column("SHAPE"))
        row["geometry"] = jsonOf(codec.decode(found[*column].blob()), wkid, serviceWkid);
    return row;
}

Verdict importRow(RowStore& store, const Dataset& dataset, Change change, const Row& row) {
    constexpr auto author = RowStore::Author::Client;
    const QString globalId = row[dataset.globalIdColumn()].toString();
    // This throws outside the try below, so it ends the whole import. Without a global id, no
    // verdict could say which row it is about.
    if (globalId.isEmpty())
        throw Failure(400, "A row of the delta has no global id.");
    // The object id is the one in the client's file, taken before the store has seen the row, so
    // the client can match the verdict to its own row.
    Verdict verdict{&dataset, change, row[dataset.idColumn()].toLongLong(), globalId, {}};
    try {
        if (change != Change::Delete)
            store.put(dataset, row, author);
        else if (auto held = store.find(dataset, store.equals(dataset.globalIdColumn(), globalId)))
            store.remove(dataset, *held, author);
    } catch (const Failure& failure) {
        // A refusal by the store stays with its row, and the import goes on with the next one.
        verdict.failure = failure;
    }
    return verdict;
}

// A DeltaWriter fills the tables of one dataset, and makes each when its first row comes.
class DeltaWriter {
public:
    // The dataset enters the catalog at once, even if no table follows. The id it gets is part of
    // its tables' names and links them to the entry. Delta, catalog and dataset are held by
    // reference and must outlive the writer.
    DeltaWriter(Database& delta, Geodatabase::Catalog_delta_dataset& catalog,
                const Dataset& dataset, int wkid, qint64 generation)
        : m_delta(delta), m_catalog(catalog), m_dataset(dataset), m_wkid(wkid) {
        using enum Geodatabase::DataChangesDatasets_type;
        Geodatabase::Table_definition named;
        named.set_name(dataset.name.toStdString());
        m_id = catalog.create_changes_dataset_item(named, dataset.layer, generation,
                                                   dataset.isAttachments ? attachments
                                                   : dataset.hasShapes() ? feature_class
                                                                         : table);
    }

    RowStore::Visitor adding(Change change) {
        // The visitor keeps a pointer to the writer, so it must not be used after the writer is
        // gone.
        return [this, change](const Row& row) {
            // The entry in m_tables appears with the first row of its kind. A kind of change
            // without rows thus gets no table, and hasRows can go by the map alone.
            auto& table = m_tables[change];
            if (!table)
                table = create(change);
            // A deletion carries the global id and nothing else, which is also why the visits that
            // lead here can do without blobs.
            const QString& key = m_dataset.globalIdColumn();
            table->insert(
                fileRow(m_dataset, change == Change::Delete ? Row{{key, row[key]}} : row, m_wkid),
                true);
        };
    }

    // The table is there even if the dataset has no rows.
    void writeSnapshot(RowStore& store, const QString& condition) {
        // This entry makes hasRows true even for an empty snapshot, so writeDelta reports a file
        // worth sending.
        m_tables[Change::All] = create(Change::All);
        store.visit(m_dataset, {condition}, adding(Change::All));
    }

    bool hasRows() const { return !m_tables.empty(); }

private:
    std::shared_ptr<Geodatabase::Table> create(Change change) {
        // The suffixes stand in the order of Change, whose values count from 1. A dataset with the
        // id 3 gets T_3_inserts for its new rows and T_3_deletes for the deleted ones.
        static constexpr const char* suffixes[] = {"_inserts", "_updates", "_deletes", "_data"};
        Geodatabase::Table_definition definition;
        definition.set_name("T_" + std::to_string(m_id) + suffixes[int(change) - 1]);
        // A table of deletions has only the first two columns, so each dataset must have at least
        // two and list its global id among them.
        const std::span columns(m_dataset.columns);
        for (const auto& [name, type] : change == Change::Delete ? columns.first(2) : columns)
            definition.add_field({name.toStdString(), type});
        if (change != Change::Delete && m_dataset.hasShapes())
            definition.add_field(shapeField(m_dataset, m_wkid));
        auto table = m_delta.create(definition);
        // The number of the change goes into the catalog as it is, so Change and the catalog's own
        // type must agree in their values.
        m_catalog.create_delta_table_item(m_id, definition.get_name(),
                                          Geodatabase::DataChangesDelta_type(change));
        return table;
    }

    Database& m_delta;
    Geodatabase::Catalog_delta_dataset& m_catalog;
    const Dataset& m_dataset;
    int m_wkid;
    std::int64_t m_id;
    std::map<Change, std::shared_ptr<Geodatabase::Table>> m_tables;
};

void writeChanges(DeltaWriter& writer, RowStore& store, const Dataset& dataset,
                  const QString& inReplica, qint64 since, qint64 ownGeneration) {
    // Takes what changed after the client's generation, except in the import of this same sync,
    // which the client already has. With `since` at 5 and its own generation at 8, changes of 6, 7
    // and 9 are sent, those of 5 and 8 are not.
    const QString changed =
        QString("_changed > %1 and _changed <> %2").arg(since).arg(ownGeneration);
    QString wanted = changed;
    // A row that enters the replica's filter brings its older children along.
    if (!dataset.parentKey.isEmpty() && inReplica != "1")
        wanted = '(' + changed + " or " + dataset.parentKey + " in (select GlobalID from " +
                 parentsOf(dataset).name + " where " + changed + "))";
    // The generation of birth splits the rows. With `since` at 5, a row born at 6 is an insert,
    // even if it was changed again at 7; one born at 3 and changed at 7 is an update. Older
    // children that come along with their parent are updates too. The filter has its own
    // parentheses because it may contain an "or".
    wanted += " and (" + inReplica + ") and _born ";
    store.visit(dataset, {wanted + "> " + QString::number(since)}, writer.adding(Change::Insert));
    store.visit(dataset, {wanted + "<= " + QString::number(since)}, writer.adding(Change::Update));
    // The filter is not applied to deleted rows, so the client may be told of a row that it never
    // had.
    store.visitDeleted(dataset, changed, writer.adding(Change::Delete));
    // A row that changed and no longer meets the filter has left the replica, so the client gets
    // it as a deletion. "is not true" also takes rows for which the filter gives null; a plain
    // "not" would pass over them.
    store.visit(dataset,
                {.condition = changed + " and (" + inReplica + ") is not true", .withBlobs = false},
                writer.adding(Change::Delete));
}

void writeVerdicts(Sqlite_rs::Connection& sql, const Import& import) {
    // The inserts below name this column, so it must be added first, and only once per file.
    sql.execute("alter table GDB_DataChangesEditResults add ObjectType int32");
    // A row without a failure is written with success 1, code 0 and an empty description.
    for (const auto& [dataset, change, clientId, globalId, failure] : import.verdicts)
        sql.cached("insert into GDB_DataChangesEditResults (ObjectId, ObjectGuid, Success, Code,"
                   " Description, ChangeType, SyncedLayerId, ObjectType) values (?,?,?,?,?,?,?,?)")
            .bind_all(clientId, globalId.toStdString(), int(!failure), failure ? failure->code : 0,
                      std::string(failure ? failure->what() : ""), int(change), dataset->layer,
                      int(dataset->isAttachments))
            .run();
}

} // namespace

bool Import::hasRefusals() const {
    return std::ranges::any_of(verdicts, [](const Verdict& each) { return bool(each.failure); });
}

void writeReplica(const std::string& path, RowStore& store, const Replica& replica,
                  const ReplicaOptions& options) {
    const auto cache = Map_renderer::Feature_cache::create(path, false);
    // SQLite does not allow this setting to change within a transaction, so it comes before the
    // one below. It saves waiting for the disk at each write.
    cache->get_database()->execute_sql_("pragma synchronous = off");
    // Attachments are not added as a layer. Their table is opened further down all the same, so it
    // has to come with the layer that announces them.
    for (const auto& [dataset, condition] : replica.conditions) {
        if (!dataset->isAttachments)
            addLayer(*cache, *dataset, replica, options.rowLimit);
    }
    const auto database = cache->get_database();
    // Runs after all layers are added, since both tables of a relationship must be in the file.
    relateTables(*database.database());

    // The rows are dated at a first upload, so that none of them counts as the client's edit.
    const qint64 uploaded = options.clientTime - 1000;
    const auto transaction = database->start_transaction();
    // Has to be set before the first insert and stay until the last. The sync state below gets the
    // same value, so rows and state agree: a clientTime of 50,000 gives 49,000 in both.
    database->get_connection_().set_last_upload_time(Date_time::from_unix_milliseconds(uploaded));
    for (const auto& [dataset, condition] : replica.conditions) {
        const Dataset& source = *dataset;
        const auto table = database->open<Geodatabase::Table>(source.name.toStdString());
        // Rows go in by rowid, so this ends as the id of the last one, from which the id generator
        // is set. It stays 0 for a dataset without rows.
        std::int64_t lastId = 0;
        store.visit(source, {condition, "rowid"}, [&](const Row& row) {
            lastId = table->insert(fileRow(source, row, replica.wkid), true);
        });
        database->update_oid_generator(source.name.toStdString(), lastId);
    }
    database->get_connection_().clear_last_upload_time();
    database->change_replica_([&](auto& definition) {
        defineReplica(definition, replica, options.serviceUrl,
                      {.server_gen = store.generation(),
                       .client_upload_gen = uploaded,
                       .client_acknowledge_upload_gen = uploaded});
    });
    database->execute_sql_(
        "insert into GDB_ServiceItems (ItemType, ItemId, ItemInfo) values (0, -1, '" +
        jsonText(describeService(options.rowLimit)).toStdString() + "')");
    transaction->commit();

    // Each round adds 1 << 20 bytes, so the padding is rounded up to whole blocks: 1,500,000 takes
    // two rounds and adds 2,097,152 bytes. With 0, not even the table is made.
    for (qint64 added = 0; added < options.padding; added += 1 << 20)
        database->execute_sql_("create table if not exists Padding (bytes);"
                               "insert into Padding values (zeroblob(1 << 20))");
}

Import importDelta(const std::string& path, RowStore& store, const Replica& replica) {
    Sqlite_rs::Connection delta(path, Sqlite_rs::Connection::Access::read_only);
    // The ids are compared without regard to case. The check comes before the store is touched, so
    // a delta made for another replica changes nothing.
    if (!delta
             .query("select 1 from GDB_DataChanges where ReplicaGUID = ? collate nocase",
                    replica.id.toStdString())
             .step())
        throw Failure(400, "The delta is of another replica.");

    // The whole delta goes in as one change of the store and so has one generation. writeChanges
    // needs that single number to leave these rows out of the reply.
    Import import;
    import.generation = store.change([&] {
        // In this order, rows come before what belongs to them.
        for (const auto& [dataset, condition] : replica.conditions) {
            // The shapes are decoded in the replica's spatial reference, which must be the one
            // that deltaRow then converts from.
            Geodatabase::Geometry_codec codec;
    if (dataset->hasShapes())
        codec.set_spatial_ref(shapeField(*dataset, replica.wkid).get_spatial_ref());
    // A layer and its attachments can share a layer id, so the type is compared as well to tell
    // them apart. Sorting by the second column puts inserts before updates and updates before
    // deletions.
    auto tables =
        delta.query("select item.Name, part.ChangeType from GDB_DataChangesDatasets dataset"
                    " join GDB_DataChangesDeltas part on part.ChangedDatasetID = dataset.ID"
                    " join GDB_Items item on item.rowid = part.RecordsetClassID"
                    " where dataset.LayerID = ? and (dataset.Type = 7) = ? order by 2",
                    dataset->layer, int(dataset->isAttachments));
    while (tables.step()) {
        const auto change = Change(tables[1].integer());
        for (auto found = delta.prepare("select * from " + std::string(tables[0].text()));
             found.step();)
            import.verdicts.push_back(
                importRow(store, *dataset, change, deltaRow(found, *dataset, codec, replica.wkid)));
    }
}
} // namespace Testing::Service
);
return import;
}

bool writeDelta(const std::string& path, RowStore& store, const Replica& replica,
                const std::map<int, LayerProgress>& layers, const Import& import, bool isSnapshot) {
    const auto delta = Database::create_database(path, Geodatabase::Create_option::fail_existing);
    // Declared before the transaction and therefore run after its end, also when something throws,
    // so the database is not closed under an open transaction.
    const auto closing = qScopeGuard([&] { Database::close(delta); });
    delta->execute_sql_("pragma synchronous = off");
    const auto transaction = delta->start_transaction();
    Geodatabase::Catalog_delta_dataset catalog;
    catalog.create_delta_dataset_tables(delta);
    // The entry for the whole delta takes the generation of the first layer, so `layers` must not
    // be empty; each dataset gets its own generation below.
    catalog.create_data_changes_item(Geodatabase::from_string(replica.id.toStdString()),
                                     layers.begin()->second.generationAfterSync(store));
    bool hasRows = false;
    for (const auto& [dataset, condition] : replica.conditions) {
        // Layers that take no part in this sync get no entry in the catalog.
        if (!layers.contains(dataset->layer))
            continue;
        const LayerProgress& layer = layers.at(dataset->layer);
        DeltaWriter writer(*delta, catalog, *dataset, replica.wkid,
                           layer.generationAfterSync(store));
        // A layer that only uploads still has its catalog entry from the writer, but no tables.
        if (layer.downloads && isSnapshot)
            writer.writeSnapshot(store, condition);
        else if (layer.downloads)
            writeChanges(writer, store, *dataset, condition, layer.generation, import.generation);
        hasRows |= writer.hasRows();
    }
    // Goes in before the commit, so that rows and verdicts reach the file together.
    writeVerdicts(Geodatabase::sql_of(*delta), import);
    transaction->commit();
    // The file exists either way; the result says whether it is worth sending. Refusals count even
    // without rows, because the client learns their reasons only from this file.
    return hasRows || import.hasRefusals();
}

} // namespace Testing::Service
