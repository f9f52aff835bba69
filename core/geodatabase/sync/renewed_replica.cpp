#include "core/geodatabase/sync/renewed_replica.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/download_delta.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"
#include "core/geometry/relations/relation_operators.h"

#include <boost/uuid/uuid_hash.hpp>

#include <unordered_map>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// A service can move to https, and people write addresses in several ways.
bool is_same_service(std::string_view one, std::string_view other) {
    const auto address = [](std::string_view url) {
        if (const auto scheme = url.find("://"); scheme != url.npos)
            url.remove_prefix(scheme + 3);
        while (url.ends_with('/'))
            url.remove_suffix(1);
        return url;
    };
    return Common::Ascii::equals_ignoring_case(address(one), address(other));
}

bool covers(const Query_geometry& area, const Query_geometry& former) {
    const auto present = area.get_geometry();
    if (!present || area == former)
        return true;
    const auto before = former.get_geometry(area.get_spatial_ref());
    return before && Geometry::Operator_contains::local()->execute(*present, *before,
                                                                   area.get_spatial_ref(), nullptr);
}

bool is_same_selection(const Sync_dataset_definition& one, const Sync_dataset_definition& other) {
    return one.layer_id == other.layer_id && one.where_clause == other.where_clause &&
           one.include_related == other.include_related && one.use_geometry == other.use_geometry &&
           one.query_option == other.query_option;
}

bool has_same_reference(Database& replica, Database& copy, const std::string& table) {
    const auto reference_in = [&](Database& database) {
        const Table_definition definition = database.describe<Table>(table);
        const Field_definition* const shape = definition.find_field(Value_type::geometry);
        return shape ? shape->get_spatial_reference() : nullptr;
    };
    const auto one = reference_in(replica), other = reference_in(copy);
    return one && other ? one->equal_horizontal(*other) : !one && !other;
}

// Has the copy serve as a delta that replaces all rows, until the caller's transaction is undone.
void make_snapshot(const std::shared_ptr<Database>& copy) {
    const Sync_replica_definition replica = copy->get_sync_replica_definition_();
    Catalog_delta_dataset catalog;
    catalog.create_delta_dataset_tables(copy);
    catalog.create_data_changes_item(replica.replica_id, replica.server_gen);
    for (const Sync_dataset_definition& dataset : replica.sync_datasets) {
        if (dataset.layer_id < 0 || !copy->exists_(Item_type::table, dataset.get_name()))
            continue;
        const Table_definition table = copy->describe<Table>(dataset.get_name());
        const std::int64_t id = catalog.create_changes_dataset_item(
            table, dataset.layer_id, dataset.server_gen, catalog.get_table_type(table, copy));
        catalog.create_delta_table_item(id, table.get_name(), DataChangesDelta_type::data);
    }
}

// Merges what others have changed into the edited rows of a table.
class Merge {
public:
    Merge(const std::shared_ptr<Database>& database, const std::string& name)
        : database_(*database), table_(database->open<Table>(name)),
          definition_(table_->describe()), acknowledged_(database->get_last_upload_time_(
                                               name, Difference_from::last_acknowledged_upload)),
          moment_(acknowledged_.to_julian_date()) {
        for (const Field_definition& field : definition_.get_fields()) {
            const std::string& field_name = field.get_name();
            if (field.get_type() != Value_type::object_id &&
                field.get_type() != Value_type::global_id &&
                field.get_type() != Value_type::raster && !is_change_tracking_field(field_name) &&
                !is_editor_field(definition_, field_name))
                fields_.push_back(field_name);
        }
        const std::string global_id = definition_.get_field_name(Value_type::global_id);
        if (global_id.empty())
            throw Field_not_found_exception(name + " has no global id", this_library);
        for (Sqlite_rs::Statement row =
                 sql_of(*database).query("select " + quote_name(global_id) + ", " +
                                             oid_column(definition_) + " from " + quote_name(name) +
                                             " group by 2 having min(gdb_from_date) > ? and"
                                             " max(gdb_to_date) < " +
                                             infinite_date,
                                         moment_);
             row.step();) {
            if (!row[0].is_null())
                deleted_.emplace(from_string(row[0].text()), row[1].integer());
        }
        for (Sqlite_rs::Statement row = sql_of(*database).query(
                 "select " + quote_name(global_id) + ", " + oid_column(definition_) + " from " +
                     quote_name(name) +
                     " where gdb_from_date > ? and gdb_to_date = " + infinite_date,
                 moment_);
             row.step();) {
            if (!row[0].is_null())
                edited_.emplace(from_string(row[0].text()), row[1].integer());
        }
    }

    void take_from(Table& copy) {
        if (edited_.empty() && deleted_.empty())
            return;
        for (Cursor theirs = copy.query(); theirs.next();) {
            const Guid id = theirs.get_global_id();
            if (const auto row = edited_.find(id); row != edited_.end())
                merge_row_(row->second, theirs);
            if (const auto row = deleted_.find(id); row != deleted_.end()) {
                backdate_insert(database_, definition_, row->second, moment_of_download_());
                deleted_.erase(row); // and so is a deletion to be sent
            }
        }
    }

    // What was added here and deleted with its owner returns with that, if the service has not had
    // it.
    void note_new_parts() const {
        const std::set<std::int64_t> parts =
            deleted_.empty() ? std::set<std::int64_t>()
                             : Held_edits(database_).rows_deleted_with_owners(definition_);
        Table::Ids rows;
        for (const auto& [id, row] : deleted_) {
            if (parts.contains(row))
                rows.push_back(row);
        }
        Held_edits(database_).note_new_parts(definition_, rows);
    }

private:
    // The row's versions since the last answer, from the one that this left.
    std::string versions_of_(std::int64_t id) const {
        std::string ids;
        for (Sqlite_rs::Statement version = sql_of(database_).query(
                 "select gdb_archive_oid from " + quote_name(definition_.get_name()) + " where " +
                     oid_column(definition_) + " = ? and gdb_to_date > ?",
                 id, moment_);
             version.step();)
            ids += (ids.empty() ? "" : ",") + std::to_string(version[0].integer());
        return ids;
    }

    void merge_row_(std::int64_t id, const Cursor& theirs) {
        std::map<std::string, std::vector<Row_value>> values;
        for (Cursor version = table_->query_(
                 {"", "gdb_archive_oid in (" + versions_of_(id) + ')', "gdb_from_date"},
                 quote_name(definition_.get_name()), true);
             version.next();) {
            for (const std::string& field : fields_)
                values[field].emplace_back(version[field], Row_value());
        }
        const std::vector<Field_definition> offered = theirs.describe();
        Row_copier::Names taken;
        bool has_edits = false, is_disputed = false;
        for (const auto& [field, own] : values) {
            if (!field_exists(offered, field))
                continue;
            const Row_value their_value(theirs[field], {});
            if (their_value == own.back())
                continue;
            if (std::ranges::count(own, own.back()) == std::ssize(own)) {
                taken.insert(field); // nobody has edited it here
                continue;
            }
            // Their value can be one that the row has had here: from before the edit, or from an
            // upload without an answer. Any other is somebody else's.
            has_edits = true;
            is_disputed |= std::ranges::find(own, their_value) == own.end();
        }
        if (!has_edits)
            return forget_edits_(id);
        if (!taken.empty()) {
            Row_copier copier(*table_, theirs, Row_copier::Mode::update_version,
                              Row_copier::Pace::row_by_row, taken);
            copier.copy_row(*find_version(database_, definition_, id, latest_moment));
            copier.finish();
        }
        if (is_disputed)
            Held_edits(database_).hold_disputed_row(definition_, id);
    }

    // The service has all of them. The row is about to be replaced by the service's.
    void forget_edits_(std::int64_t id) {
        backdate_insert(database_, definition_, id, moment_of_download_());
        revert_versions(database_, definition_, moment_of_download_(), id);
    }

    double moment_of_download_() const { return time_of_download(acknowledged_).to_julian_date(); }

    Database& database_;
    const std::shared_ptr<Table> table_;
    const Table_definition definition_;
    const Common::Date_time acknowledged_; // the last upload with an answer
    const double moment_;
    std::vector<std::string> fields_;
    std::unordered_map<Guid, std::int64_t> edited_;
    std::unordered_map<Guid, std::int64_t> deleted_; // that were added since then, too
};

// An upload without an answer is settled by the copy, which shows what of it has arrived.
void forget_unanswered_uploads(Sync_replica_definition& replica) {
    const auto forget = [](Sync_state& state) {
        state.client_upload_gen = state.client_acknowledge_upload_gen;
    };
    forget(replica);
    for (Sync_dataset_definition& dataset : replica.sync_datasets)
        forget(dataset);
}

} // namespace

bool can_renew_replica(Database& replica, Database& copy) {
    const Sync_replica_definition former = replica.get_sync_replica_definition_(),
                                  present = copy.get_sync_replica_definition_();
    return is_same_service(former.service_name, present.service_name) &&
           former.sync_model == present.sync_model &&
           former.sync_datasets.size() == present.sync_datasets.size() &&
           covers(present.query_geometry, former.query_geometry) &&
           std::ranges::all_of(former.sync_datasets, [&](const Sync_dataset_definition& dataset) {
               const std::string& name = dataset.get_name();
               const auto other = present.find_sync_dataset(name);
               return other && is_same_selection(dataset, *other) &&
                      (!replica.exists_(Item_type::table, name) ||
                       (copy.exists_(Item_type::table, name) &&
                        has_same_reference(replica, copy, name)));
           });
}

void renew_replica(const std::shared_ptr<Database>& replica,
                   const std::shared_ptr<Database>& copy) {
    const auto marking = copy->start_transaction();
    make_snapshot(copy);
    const Sync_replica_definition present = copy->get_sync_replica_definition_();
    const auto transaction = replica->start_transaction();
    std::vector<std::unique_ptr<Merge>> merges;
    for (const Table_definition& table : tracked_tables(*replica)) {
        merges.push_back(std::make_unique<Merge>(replica, table.get_name()));
        merges.back()->take_from(*copy->open<Table>(table.get_name()));
    }
    replica->change_replica_([&](Sync_replica_definition& definition) {
        definition.replica_id = present.replica_id;
        definition.creation_date = present.creation_date;
        definition.query_geometry = present.query_geometry;
    });
    std::vector<Sync_error> errors;
    apply_delta(replica, copy, errors);
    const Feature_has_pending_edits_exception passed_over("", this_library);
    for (const Sync_error& error : errors) {
        if (error.error_code != passed_over.code())
            throw Common::Illegal_state_exception(error.table_name + ": " + error.description,
                                                  this_library);
    }
    replica->change_replica_(forget_unanswered_uploads);
    for (const auto& merge : merges)
        merge->note_new_parts();
    transaction->commit();
    marking->abort();
}

} // namespace Vorl_runtimecore::Geodatabase
