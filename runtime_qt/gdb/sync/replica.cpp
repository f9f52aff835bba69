/*
 * Connects the public geodatabase classes with the core's sync code for one replica. It reports
 * the replica's state, writes local edits into a delta for upload, examines the deltas that come
 * from the service and stores them. An upload is known by its generation: create_client_delta()
 * returns it, and acknowledge_upload() and find_upload() change nothing once a later one has taken
 * its place. The methods share the geodatabase's feature cache, take deltas by path, and in
 * several cases tell the feature sources when rows have changed. The Geodatabase methods at the
 * end make a short-lived Replica for a call.
 */
#include "runtime_qt/gdb/sync/replica.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/lost_parts.h"
#include "core/geodatabase/sync/overtaken_edits.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/sync_failures.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/unseen_work.h"
#include "core/geodatabase/sync/upload_delta.h"
#include "core/geodatabase/sync/upload_trace.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

#include <QDebug>
#include <QFileInfo>

namespace VorlRuntimeQt {
namespace {

// Without a cache this gives a default info, so the methods that only report this info need no
// check of their own.
Core_gdb::Sync_replica_info replica_info_of(const std::shared_ptr<Core_cache>& cache) {
    return cache ? cache->read_database()->get_sync_replica_info() : Core_gdb::Sync_replica_info();
}

SyncDirection public_direction(Core_gdb::Sync_direction direction) {
    return direction == Core_gdb::Sync_direction::upload     ? SyncDirectionUpload
           : direction == Core_gdb::Sync_direction::download ? SyncDirectionDownload
                                                             : SyncDirectionBidirectional;
}

// The core names the table of an error, and the layer id is looked up from it among the replica's
// datasets. An error whose table is not among them is still listed, but no layer id is set for it
// here.
Replica::Edit_errors edit_errors_of(const std::vector<Core_gdb::Sync_error>& records,
                                    const Core_gdb::Sync_replica_info& replica) {
    Replica::Edit_errors errors;
    for (const Core_gdb::Sync_error& record : records) {
        errors.append(GeodatabaseEditError(record));
        const auto dataset = std::ranges::find_if(replica.datasets, [&](const auto& candidate) {
            return Core_gdb::same_name(candidate.name, record.table_name);
        });
        if (dataset != replica.datasets.end())
            errors.last().setLayerId(int(dataset->layer_id));
    }
    return errors;
}

// Goes through two separate lists, feature sources first. The visitors take both kinds as
// Data_source.
void for_each_layer(const Core_cache& cache, const auto& visit) {
    for (const auto& source : cache.get_feature_sources())
        visit(*source);
    for (const auto& source : cache.get_data_sources())
        visit(*source);
}

// A missing domain and a null one both give an empty map, so they compare as equal.
QVariantMap domain_in(const QVariantMap& field) {
    return field["domain"].toMap();
}

// The layer's stored description, with the domains and types of the service's present one.
QVariantMap with_domains_of(const QVariantMap& present, QVariantMap stored) {
    QMap<QString, QVariantMap> fields;
    for (const QVariant& field : present["fields"].toList())
        fields.insert(field.toMap()["name"].toString(), field.toMap());
    QVariantList merged = stored["fields"].toList();
    for (QVariant& each : merged) {
        QVariantMap field = each.toMap();
        const auto known = fields.constFind(field["name"].toString());
        // A field that the service no longer lists keeps its stored domain. Equal domains are left
        // untouched too, so that a null in place of a missing key does not make the result differ
        // from the stored description.
        if (known == fields.constEnd() || domain_in(*known) == domain_in(field))
            continue;
        // If the service has dropped the domain, this stores an empty value over the old one.
        field["domain"] = known->value("domain");
        each = field;
    }
    stored["fields"] = merged;
    // A description without fields does not touch the stored types. Comparing as lists makes
    // missing types equal to an empty list.
    if (!fields.isEmpty() && present["types"].toList() != stored["types"].toList())
        stored["types"] = present["types"];
    return stored;
}

// Whether the request lets the layer sync, and not in the excluded direction alone. Without a list
// of layers it means them all.
bool includes_layer(const SyncGeodatabaseParameters& request, std::int64_t layer_id,
                    SyncDirection excluded) {
    // Say the request lists layer 2 as upload and layer 5 as bidirectional, and upload is
    // excluded. Then layer 2 gives false at its entry, layer 5 gives true, and layer 7 gives false
    // because it is not listed. A layer listed twice is out if either entry has the excluded
    // direction.
    bool is_listed = request.layerSyncInfos().isEmpty();
    for (const LayerSyncInfo& layer : request.layerSyncInfos()) {
        if (layer.layerId() != layer_id)
            continue;
        if (layer.syncDirection() == excluded)
            return false;
        is_listed = true;
    }
    return is_listed;
}

// False, and nothing changes, if that upload is no longer the latest.
bool acknowledge(Core_gdb::Database& database, const SyncGeodatabaseParameters& request,
                 qint64 generation, const Replica::Refusals& refusals,
                 const Core_gdb::Rows_by_table& missing) {
    // A table with upload generation 7 and acknowledged generation 5 is due; with 7 and 7 it has
    // been dealt with already.
    const auto is_due = [](const Core_gdb::Sync_state& state) {
        return can_upload(state) && state.client_upload_gen > state.client_acknowledge_upload_gen;
    };
    const auto transaction = database.start_transaction();
    const auto replica = database.get_sync_replica_definition_();
    // Tested within the transaction that also writes the acknowledgement, so both go by the same
    // state of the replica.
    if (latest_upload_gen(replica) != generation)
        return false;
    // In a replica that syncs per layer, write_client_delta() left out the layers that the request
    // does not let upload. They are left out here by the same test, as their edits were not in the
    // delta and must not count as sent.
    std::vector<std::string> tables;
    for (const Core_gdb::Sync_dataset_definition& dataset : replica.sync_datasets) {
        if (dataset.layer_id >= 0 && is_due(*sync_state_of(replica, dataset.get_name())) &&
            (!replica.is_per_layer() ||
             includes_layer(request, dataset.layer_id, SyncDirectionDownload)))
            tables.push_back(dataset.get_name());
    }
    // With no table due there is nothing to write, but the result is still true, because the
    // upload is the latest one.
    if (!tables.empty())
        Core_gdb::acknowledge_upload(database, tables, refusals, missing);
    transaction->commit();
    return true;
}

// A missing or corrupt file becomes a Job_failure with a text that can be shown to the user. Any
// other error passes on unchanged.
std::shared_ptr<Core_gdb::Database> open_delta(const QString& path) {
    try {
        return Core_gdb::Database::open_database(path.toStdString());
    } catch (const Vorl_runtimecore::Common::Exception& error) {
        if (!Core_gdb::is_one_of<Core_gdb::Item_not_found_exception,
                                 Vorl_runtimecore::Common::Sqlite_corrupt_exception>(error))
            throw;
        throw Job_failure("The file that the service sent is incomplete or damaged. The next sync "
                          "fetches it again.");
    }
}

// Keeps the order of the paths. One file that cannot be opened fails the whole list.
std::vector<std::shared_ptr<Core_gdb::Database>> open_deltas(const QStringList& paths) {
    std::vector<std::shared_ptr<Core_gdb::Database>> deltas;
    for (const QString& path : paths)
        deltas.push_back(open_delta(path));
    return deltas;
}

// Compares a delta with the replica's present definition. would_replace_rows_of() only asks
// whether the result holds anything, while return_features_in() goes on to apply it.
Core_gdb::Unseen_work unseen_work_in(const std::shared_ptr<Core_gdb::Database>& delta,
                                     const std::shared_ptr<Core_gdb::Database>& database) {
    Core_gdb::Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    Core_gdb::Unseen_work work(database);
    work.read(*delta, catalog, database->get_sync_replica_definition_());
    return work;
}

// Returns the generation of the upload; 0, and no file, if there is nothing to send.
//
// The core goes by the directions that the layers have stored. So these are the request's while the
// delta is made, within a transaction that nobody else sees.
qint64 write_client_delta(Core_gdb::Database& database, const SyncGeodatabaseParameters& request,
                          const QString& path) {
    // Returning early or throwing leaves this uncommitted, and with it the changed directions.
    const auto transaction = database.start_transaction();
    std::map<std::string, Core_gdb::Sync_direction> stored;
    database.change_replica_([&](Core_gdb::Sync_replica_definition& replica) {
        for (Core_gdb::Sync_dataset_definition& dataset : replica.sync_datasets) {
            stored[dataset.get_name()] = dataset.sync_direction;
            // A direction is only narrowed here: a layer that the request lets upload keeps the
            // one it has stored. For example, if just layer 2 is listed, as bidirectional, layer 5
            // becomes download and its edits stay out of the delta. A replica with one generation
            // for the whole file ignores the list.
            if (replica.is_per_layer() &&
                !includes_layer(request, dataset.layer_id, SyncDirectionDownload))
                dataset.sync_direction = Core_gdb::Sync_direction::download;
        }
    });
    Core_gdb::divide_upload(database);
    try {
        // The path must be free, or fail_existing makes this fail; create_client_delta() removes
        // an older file first. The new database is closed at once, so the file is no longer open
        // here when its generation is announced.
        Core_gdb::Database::close(database.create_delta_database(
            path.toStdString(), Core_gdb::Create_option::fail_existing, false));
    } catch (const Core_gdb::Database_does_not_have_changes_exception&) {
        return 0; // the edits are in tables that only download
    }
    // Puts back the directions alone instead of an earlier copy of the definition, because the
    // generation read next has to be the one that belongs to the new delta. Each dataset must
    // still have the name it had above, or at() throws.
    database.change_replica_([&](Core_gdb::Sync_replica_definition& replica) {
        for (Core_gdb::Sync_dataset_definition& dataset : replica.sync_datasets)
            dataset.sync_direction = stored.at(dataset.get_name());
    });
    const qint64 generation = latest_upload_gen(database.get_sync_replica_definition_());
    transaction->commit();
    return generation;
}

// Rows beyond this number are counted but not listed, which bounds the length of the text.
constexpr int most_listed_ids = 50;

// The object ids in a delta are those of its sender.
QString list_rows(Core_gdb::Database& local, const std::string& name, Core_gdb::Database& delta,
                  const std::string& delta_table) {
    const auto table = local.describe<Core_gdb::Table>(name);
    QStringList ids;
    const auto sent = delta.open<Core_gdb::Table>(delta_table);
    // Only an attachment table is asked for file names, and only if the delta's copy has the
    // column; otherwise the query below would name a column that does not exist.
    const bool has_names = table.is_attachment_table_() && sent->describe().find_field("ATT_NAME");
    Core_gdb::Cursor rows = sent->query(
        {Core_gdb::quote_name(sent->describe().get_field_name(Core_gdb::Value_type::global_id)) +
             (has_names ? ", ATT_NAME" : ""),
         ""});
    int count = 0;
    for (; rows.next(); ++count) {
        // The loop runs on to the end without collecting, so that the count covers all rows.
        if (count >= most_listed_ids)
            continue;
        const Core_gdb::Guid id = rows.get_global_id();
        // Global ids are the same on both sides, so they lead to the local row. Its object id is
        // shown if the row is here, and the global id if it is not.
        const std::optional<std::int64_t> row = find_row(local, table, id);
        ids.append(row ? QString::number(*row) : Geodatabase_table_util::guid_to_text(id));
        // The name in the delta comes first. Without that column the local row is asked, and a row
        // that is not here either gets no name.
        const std::string file = has_names ? rows["ATT_NAME"].as<std::string>()
                                 : row     ? attachment_name(local, table, *row)
                                           : "";
        if (!file.empty())
            ids.last() += QString(" \"%1\"").arg(QString::fromStdString(file));
    }
    // Two rows with the ids 4 and 9 give "2 (4 9)". With 53 rows the text starts with 53, lists 50
    // ids and ends in the ellipsis, since the count exceeds the list.
    return QString("%1 (%2%3)").arg(count).arg(ids.join(' '), count > ids.size() ? " …" : "");
}

} // namespace

// Takes a text such as changed_fields_in() returns, which is empty if no field differs; nothing is
// logged then.
void log_changed_fields(const QString& path, const QString& changes) {
    if (!changes.isEmpty())
        qWarning().noquote() << "The service has other fields than" << path + ':' << changes + '.'
                             << "The file keeps its own until all edits are sent and it is "
                                "generated again to the same path.";
}

Replica::Replica(const Geodatabase& geodatabase) : cache_(geodatabase.featureCache()) {
    const QFileInfo file(geodatabase.path());
    // canonicalFilePath() resolves links, so one file has one path however it was opened. It
    // returns an empty string for a file that does not exist, hence the fallback.
    path_ = file.exists() ? file.canonicalFilePath() : geodatabase.path();
}

// Tests the replica id alone. Geodatabase::isSyncEnabled() asks for more, as a file can have an id
// and nothing to sync.
bool Replica::is_sync_enabled() const {
    return !replica_info_of(cache_).replica_id.is_nil();
}

// The first test also guards the second: without a cache the default id counts as nil, and cache_
// is not used.
bool Replica::has_local_edits() const {
    return is_sync_enabled() && !cache_->read_database()->get_changed_tables().empty();
}

QString Replica::service_url() const {
    return QString::fromStdString(replica_info_of(cache_).service_name);
}

SyncGeodatabaseParameters Replica::sync_geodatabase_parameters() const {
    SyncGeodatabaseParameters parameters;
    if (!cache_)
        return parameters;
    const Core_gdb::Sync_replica_info info = replica_info_of(cache_);
    parameters.replicaId_ = Geodatabase_table_util::guid_to_text(info.replica_id);
    parameters.serverGen_ = info.server_gen;
    parameters.direction_ = public_direction(info.sync_direction);
    parameters.model_ =
        info.sync_model == Core_gdb::Sync_model::per_layer ? SyncModelLayer : SyncModelGeodatabase;
    for (const Core_gdb::Sync_dataset_info& dataset : info.datasets) {
        // A layer 4 with an attachment table has two datasets with the id 4, so the count is 2 and
        // only the layer's own dataset gets an entry. An attachment dataset that is alone with its
        // id counts 1 and is listed.
        if (dataset.is_attachment && // shares the generation of its layer
            std::ranges::count(info.datasets, dataset.layer_id,
                               &Core_gdb::Sync_dataset_info::layer_id) > 1)
            continue;
        LayerSyncInfo layer;
        layer.layerId_ = int(dataset.layer_id);
        layer.serverGen_ = dataset.server_gen;
        layer.direction_ = public_direction(dataset.sync_direction);
        parameters.layers_.append(layer);
    }
    return parameters;
}

// Overwrites the replica id and the generations, which the file knows best, and keeps the
// directions and the choice of layers from the request. A requested layer that the replica does
// not have keeps the generation it came with.
SyncGeodatabaseParameters Replica::with_present_state(SyncGeodatabaseParameters request) const {
    const SyncGeodatabaseParameters state = sync_geodatabase_parameters();
    request.replicaId_ = state.replicaId_;
    request.serverGen_ = state.serverGen_;
    for (LayerSyncInfo& layer : request.layers_) {
        const auto own = std::ranges::find(state.layers_, layer.layerId_, &LayerSyncInfo::layerId_);
        if (own != state.layers_.end())
            layer.serverGen_ = own->serverGen_;
    }
    return request;
}

GenerateGeodatabaseParameters Replica::register_parameters() const {
    const SyncGeodatabaseParameters state = sync_geodatabase_parameters();
    QVariantMap reference{{"refReplicaId", Json_codec<QString>::write(state.replicaId_)}};
    // The model decides whether one generation is sent for the file or one for each layer. Without
    // a cache the generation is 0, and a per-layer replica without layers sends its id alone.
    if (!cache_ || state.model_ == SyncModelGeodatabase)
        reference["refReplicaServerGen"] = cache_ ? state.serverGen_ : 0;
    else if (!state.layers_.isEmpty())
        reference["refLayerServerGens"] = Json_codec<QList<LayerSyncInfo>>::write(state.layers_);
    GenerateGeodatabaseParameters parameters;
    parameters.set_replica_options(JSON_helper::variant_map_to_JSON(reference));
    return parameters;
}

// Writes the edits to the path and returns the generation of that upload, or 0 if there is nothing
// to send. The value of unanswered is the generation of an earlier upload whose answer is still
// open, or 0.
qint64 Replica::create_client_delta(const SyncGeodatabaseParameters& request, qint64 unanswered,
                                    const QString& path,
                                    const std::function<void(qint64)>& announce) const {
    // Done before the test for edits, so the deletions are kept even if this then returns early.
    if (unanswered > 0)
        keep_deletions_since(unanswered);
    if (!has_local_edits())
        return 0;
    qint64 generation = 0;
    bool has_changed = false;
    cache_->get_shared_database().lock()->make_long_change([&](Core_gdb::Database& database) {
        QFile::remove(path); // an edit may have stopped this before, with the file complete
        // Undone edits are ended only if no upload is unanswered. This is a plain assignment, so
        // that a repeated run starts afresh; the one below adds to it and still makes its call
        // whatever the value is.
        has_changed = unanswered == 0 && Core_gdb::end_undone_edits(database);
        Core_gdb::Held_edits(database).forget_discarded_rows();
        has_changed |= Core_gdb::Held_edits(database).drop_deleted_rows();
        generation = write_client_delta(database, request, path);
        // The caller hears the generation while the change is still under way, before this method
        // returns it. It is called with 0 too, when the edits lie only in tables that do not
        // upload.
        announce(generation);
    });
    // The sources are told after the long change has ended, and only if the clean-up before the
    // delta altered something. Writing the delta alone does not count.
    if (has_changed) {
        for (const auto& source : cache_->get_feature_sources())
            source->send_data_changed();
    }
    return generation;
}

// Commits a transaction of its own, so the kept deletions last even if making the next delta
// fails.
void Replica::keep_deletions_since(qint64 generation) const {
    const auto database = cache_->get_database();
    const auto transaction = database->start_transaction();
    Core_gdb::keep_deletions_since_upload(*database.database(), generation);
    transaction->commit();
}

bool Replica::may_replace_others_edits() const {
    const auto access = cache_->get_database();
    return !Core_gdb::rows_to_replace(*access.database()).empty() ||
           Core_gdb::Held_edits(*access.database()).has_rows_given_up();
}

std::optional<Row_questions> Replica::questions_for_changed_rows() const {
    return Row_questions::for_changed_rows(cache_);
}

bool Replica::upload_replaces_rows(bool with_files) const {
    return !Core_gdb::rows_replaced_by_upload(*cache_->get_database().database(), with_files)
                .empty();
}

// The delta is opened first, so a damaged file throws even if the upload replaces nothing.
bool Replica::would_replace_rows_of(const QString& delta_path) const {
    const auto delta = open_delta(delta_path);
    const auto access = cache_->get_database();
    const std::set<Core_gdb::Guid> replaced = Core_gdb::rows_replaced_by_upload(*access.database());
    // If the upload replaces no rows, the delta's contents do not matter. Otherwise one replaced
    // row in the delta is enough, and so is any unseen work in it.
    return !replaced.empty() && (Core_gdb::has_any_of(delta, replaced) ||
                                 unseen_work_in(delta, access.database()).any());
}

bool Replica::return_features_in(const QString& delta_path, bool may_have_arrived) const {
    const auto delta = open_delta(delta_path);
    const auto access = cache_->get_database();
    Core_gdb::Unseen_work work = unseen_work_in(delta, access.database());
    if (!work.any())
        return false;
    // An upload that cannot have arrived needs no answer any more. It is forgotten first, so that
    // return_rows() gets a definition without it.
    if (!may_have_arrived)
        access->change_replica_(Core_gdb::forget_unanswered_uploads);
    access->change_replica_(
        [&](Core_gdb::Sync_replica_definition& replica) { work.return_rows(replica); });
    for (const auto& source : cache_->get_feature_sources())
        source->send_data_changed();
    return true;
}

void Replica::forget_uploads_after(qint64 generation) const {
    cache_->get_database()->change_replica_(
        [generation](auto& replica) { Core_gdb::forget_uploads_after(replica, generation); });
}

QString Replica::contents_of(const QString& delta_path) const {
    // The order follows the delta types from inserts to data, as the type less one is the index.
    static constexpr const char* verbs[] = {"added", "changed", "deleted", "replaced"};
    const auto delta = open_delta(delta_path);
    const auto local = cache_->read_database();
    Core_gdb::Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    QStringList tables;
    for (const auto& [listed, table, type] : catalog.get_delta_tables()) {
        // Other types have no verb, and their index would fall outside the array. A table Roads
        // with two changed rows gives "Roads: changed 2 (4 9)".
        if (type >= Core_gdb::DataChangesDelta_type::inserts &&
            type <= Core_gdb::DataChangesDelta_type::data)
            tables.append(QString("%1: %2 %3")
                              .arg(QString::fromStdString(table), verbs[int(type) - 1],
                                   list_rows(*local.database(), table, *delta, listed)));
    }
    return tables.isEmpty() ? "nothing" : tables.join("; ");
}

QString Replica::changed_fields_in(const QString& delta_path) const {
    const auto delta = open_delta(delta_path);
    const auto local = cache_->read_database();
    Core_gdb::Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    QStringList tables;
    for (const auto& [listed, name, type] : catalog.get_delta_tables()) {
        // Only tables that exist on both sides can be compared, and only those delta types that
        // carry present rows.
        if (!lists_present_rows(type) || !local->exists_(Core_gdb::Item_type::table, name))
            continue;
        const auto table = local->describe<Core_gdb::Table>(name);
        const auto fields = delta->describe<Core_gdb::Table>(listed).get_fields();
        if (!table.is_attachment_table_())
            tables.append(QString::fromStdString(Core_gdb::changes_of_fields(table, fields)));
    }
    // A table without differences gives an empty text, and one that the delta lists under two
    // types gives the same text twice. Both have to go before the texts are joined.
    tables.removeAll("");
    tables.removeDuplicates();
    return tables.join("; ");
}

QList<int> Replica::layers_with_domains(const SyncGeodatabaseParameters& request) const {
    QList<int> layers;
    for_each_layer(*cache_, [&](const Core_cache::Data_source& source) {
        const int id = source.get_service_id();
        // A source without a service id cannot be asked for at the service, and a layer that only
        // uploads in this request takes nothing from it.
        if (id < 0 || !includes_layer(request, id, SyncDirectionUpload))
            return;
        const QVariantMap layer = Geodatabase_table_util::describe_as_layer(source);
        const QVariantList fields = layer["fields"].toList();
        // Types or a single field with a domain are enough. The ids found here are what
        // renew_domains() expects.
        if (!layer["types"].toList().isEmpty() ||
            std::ranges::any_of(
                fields, [](const auto& field) { return !domain_in(field.toMap()).isEmpty(); }))
            layers.append(id);
    });
    return layers;
}

void Replica::renew_domains(int layer_id, const QVariantMap& description) const {
    for_each_layer(*cache_, [&](const Core_cache::Data_source& source) {
        if (source.get_service_id() != layer_id)
            return;
        const QVariantMap stored = Geodatabase_table_util::describe_as_layer(source);
        // The merge starts from the stored description, so the two are equal exactly when the
        // service has nothing new, and the description is not written again.
        const QVariantMap present = with_domains_of(description, stored);
        if (present == stored)
            return;
        cache_->renew_description(source.get_table_name(),
                                  JSON_helper::variant_to_JSON(present).toStdString());
        qInfo().noquote() << "The fields of" << source.get_name().c_str() << "in" << path_
                          << "take the values that the service has for them now.";
    });
}

qint64 Replica::upload_generation() const {
    return latest_upload_gen(cache_->read_database()->get_sync_replica_definition_());
}

bool Replica::has_unanswered_upload() const {
    return Core_gdb::has_unanswered_upload(cache_->read_database()->get_sync_replica_definition_());
}

bool Replica::may_have_returned_features(const QString& delta_path,
                                         const Refusals& refusals) const {
    return Core_gdb::deletes_parts_of_changed_rows(cache_->get_database().database(),
                                                   open_delta(delta_path), refusals);
}

void Replica::hold_returned_parts(const QString& delta_path, const QString& since_download,
                                  const Refusals& refusals) const {
    // Without a later download the core gets a null delta in its place.
    Core_gdb::hold_parts_of_returned_rows(
        cache_->get_database().database(), open_delta(delta_path), refusals,
        since_download.isEmpty() ? nullptr : open_delta(since_download));
}

bool Replica::restore_overtaken_edits(const QStringList& earlier, const QString& delta_path) const {
    const auto deltas = open_deltas(earlier);
    // An empty path means that there is no answer to go by, and the edits are restored from the
    // earlier deltas alone.
    const auto answer = delta_path.isEmpty() ? nullptr : open_delta(delta_path);
    if (!Core_gdb::restore_overtaken_edits(cache_->get_database().database(), deltas, answer))
        return false;
    for (const auto& source : cache_->get_feature_sources())
        source->send_data_changed();
    return true;
}

bool Replica::has_corrections_of(const Refusals& refusals) const {
    return Core_gdb::has_edits_since_upload(*cache_->read_database().database(), refusals);
}

bool Replica::acknowledge_upload(const SyncGeodatabaseParameters& request, const Refusals& refusals,
                                 qint64 generation) const {
    // Passes no missing rows. Those are known only from a trace, as in find_upload().
    return acknowledge(*cache_->get_database().database(), request, generation, refusals, {});
}

// Finds out from a delta of the service whether the upload of that generation has arrived, for the
// case that no answer tells. If it has, it is acknowledged; if not and it is given up, the
// disputed rows are held; otherwise the rows stay as they are. The result is whether it has
// arrived.
bool Replica::find_upload(const SyncGeodatabaseParameters& request, qint64 generation,
                          const QStringList& earlier, const QString& delta_path,
                          bool is_given_up) const {
    const auto delta = open_delta(delta_path);
    const auto access = cache_->get_database();
    const std::shared_ptr<Core_gdb::Database>& database = access.database();
    // One transaction spans the trace and all that follows from it, so an exception on the way
    // leaves no half of it behind.
    const auto transaction = database->start_transaction();
    if (latest_upload_gen(database->get_sync_replica_definition_()) != generation)
        return false; // edits were undone here
    const Core_gdb::Upload_trace trace = Core_gdb::trace_upload(database, delta);
    if (trace.has_arrived) {
        Core_gdb::restore_overtaken_edits(database, open_deltas(earlier), delta);
        for (const auto& [name, rows] : trace.undeleted)
            Core_gdb::keep_deletions(*database, name, rows);
        // No refusals are passed, as none were received. The rows that the trace misses go along
        // instead.
        acknowledge(*database, request, generation, {}, trace.missing);
    } else if (is_given_up) {
        Core_gdb::Held_edits held(*database);
        for (const auto& [name, rows] : trace.disputed) {
            const auto table = database->describe<Core_gdb::Table>(name);
            for (const std::int64_t row : rows) {
                // An attachment is not held like other rows but made into a new file, so that both
                // versions can exist side by side.
                if (table.is_attachment_table_())
                    held.make_new_file(table, row); // theirs stays, and comes with the next delta
                else
                    held.hold_disputed_row(table, row);
            }
        }
    }
    transaction->commit();
    return trace.has_arrived;
}

void Replica::trim() const {
    cache_->get_shared_database().lock()->make_long_change([](Core_gdb::Database& database) {
        for (const auto& dataset : database.get_sync_replica_definition_().sync_datasets) {
            const auto table = database.describe<Core_gdb::Table>(dataset.get_name());
            trim_table_history(database.shared_from_this(), table);
            trim_former_rows(database, table);
        }
    });
    // Comes last, when the history and the former rows of every dataset have been trimmed and
    // their space can count as free.
    compact_if_mostly_free(*cache_->get_database().database());
}

Replica::Refusals Replica::read_refusals(const QString& delta_path) const {
    const auto delta = open_delta(delta_path);
    return cache_->read_database()->get_data_changes_edit_results(delta, true);
}

// Joins the edits that the file holds back with the refusals of the last answer, without naming a
// row twice.
Replica::Edit_errors Replica::edits_left(const Refusals& refusals) const {
    const auto database = cache_->read_database();
    Refusals all = Core_gdb::Held_edits(*database.database()).list();
    for (const Core_gdb::Sync_error& refusal : refusals) {
        // The list grows in this loop, so a second refusal of the same row is dropped as well. A
        // nil id matches nothing, and such a refusal is always kept.
        const bool is_held = std::ranges::any_of(all, [&](const Core_gdb::Sync_error& held) {
            return held.global_id == refusal.global_id && !held.global_id.is_nil();
        });
        // A refusal is dropped only if its row is known to be gone. Without an id or a local table
        // this cannot be looked up, and the row counts as present.
        const bool is_here =
            refusal.global_id.is_nil() ||
            !database->exists_(Core_gdb::Item_type::table, refusal.table_name) ||
            find_row(*database.database(), database->describe<Core_gdb::Table>(refusal.table_name),
                     refusal.global_id);
        if (!is_held && is_here)
            all.push_back(refusal);
    }
    // Needs the complete list, so it comes after the loop.
    Core_gdb::explain_dependents(*database.database(), all);
    return edit_errors_of(all, database->get_sync_replica_info());
}

void Replica::note_told() const {
    Core_gdb::Held_edits(*cache_->get_database().database()).note_told();
}

bool Replica::has_free_edits(const Refusals& refusals, qint64 generation) const {
    const auto access = cache_->get_database();
    Core_gdb::Database& database = *access.database();
    Core_gdb::Held_edits held(database);
    // With a generation of 0 there is no upload to compare with, and only the held edits decide.
    return held.has_free_rows() || held.has_postponed_edits(generation) ||
           (generation > 0 && has_unexplained_edits(database, generation, refusals));
}

void Replica::sync_server_delta(const QString& delta_path, Sync_result& result) const {
    auto records = cache_->sync_replica_database(delta_path.toStdString());
    // Made only for its error code. Rows with this code were passed over because they have pending
    // edits here, so they are not reported as rows that could not be stored.
    const Core_gdb::Feature_has_pending_edits_exception passed_over("", Core_gdb::this_library);
    std::erase_if(records,
                  [&](const auto& record) { return record.error_code == passed_over.code(); });
    result.unstoredRows = edit_errors_of(records, replica_info_of(cache_));
}

// A generation that the status lacks reads as 0 or -1, and would have everything sent again.
void Replica::set_sync_geodatabase_parameters(const GeodatabaseSyncStatusInfo& status,
                                              const SyncGeodatabaseParameters& request) const {
    // With 12 stored, a reported 15 is taken, while 0 or -1 leaves the 12.
    const auto take = [](std::int64_t& stored, qint64 reported) {
        stored = reported > 0 ? reported : stored;
    };
    const auto database = cache_->get_database();
    const auto transaction = database->start_transaction();
    Core_gdb::Sync_replica_info info = database->get_sync_replica_info();
    // A status without an id keeps the stored one. One that reads as nil throws below, before
    // anything is written.
    if (!status.replicaId().isEmpty())
        info.replica_id = Geodatabase_table_util::string_to_guid(status.replicaId().toStdString());
    if (info.replica_id.is_nil())
        throw Job_failure("The service's id for the replica is not valid.");
    if (info.sync_model == Core_gdb::Sync_model::per_layer) {
        for (Core_gdb::Sync_dataset_info& dataset : info.datasets) {
            // A layer that only uploads in this request has received nothing, so its generation
            // must stay, or the next download would skip changes. Attachment datasets take the
            // generation of the layer whose id they share.
            if (includes_layer(request, dataset.layer_id, SyncDirectionUpload))
                take(dataset.server_gen, status.layerServerGens().value(int(dataset.layer_id)));
        }
    } else {
        take(info.server_gen, status.replicaServerGen());
    }
    database->update_sync_replica_info(info);
    transaction->commit();
}

// Every geodatabase has the id of a replica, also one that was never a service's and tracks no
// edits.
static bool has_anything_to_sync(const Replica& replica) {
    return !replica.service_url().isEmpty() ||
           !replica.sync_geodatabase_parameters().layerSyncInfos().isEmpty();
}

// A failure while reading is logged, and the answer stays false.
bool Geodatabase::isSyncEnabled() const {
    bool isEnabled = false;
    logging_failure("Cannot read the replica " + path_, [&] {
        const Replica replica(*this);
        isEnabled = replica.is_sync_enabled() && has_anything_to_sync(replica);
    });
    return isEnabled;
}

bool Geodatabase::hasLocalEdits() const {
    bool hasEdits = false;
    logging_failure("Cannot read the edits of " + path_,
                    [&] { hasEdits = Replica(*this).has_local_edits(); });
    return hasEdits;
}

SyncModel Geodatabase::syncModel() const {
    // A geodatabase that is not valid is not read at all and gets the default model.
    return isValid() ? syncGeodatabaseParameters().syncModel() : SyncModelGeodatabase;
}

// Unlike isSyncEnabled() and hasLocalEdits(), this and the two methods below do not catch a
// failure; it reaches the caller.
QString Geodatabase::serviceUrl() const {
    return Replica(*this).service_url();
}

SyncGeodatabaseParameters Geodatabase::syncGeodatabaseParameters() const {
    return Replica(*this).sync_geodatabase_parameters();
}

GenerateGeodatabaseParameters Geodatabase::registerParameters() const {
    return Replica(*this).register_parameters();
}

} // namespace VorlRuntimeQt
