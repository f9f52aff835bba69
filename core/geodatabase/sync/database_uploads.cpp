// The members of Database that stamp an upload and take the service's answer to it.

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/deleted_parts.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/named_rows.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/spared_files.h"
#include "core/geodatabase/sync/table_relationships.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/tables/attachment_manager.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

void require_model(const Sync_replica_definition& replica, Sync_model model) {
    if (replica.sync_model != model)
        throw Replica_model_error_exception("", this_library);
}

// Less than half a millisecond, so that no upload falls into it.
constexpr double shortest_version = 4e-9;

double julian_day_of(std::int64_t generation) {
    return Common::Date_time::from_unix_milliseconds(generation).to_julian_date();
}

// These write the base tables, as every version of a row has its id.
std::vector<Command> create_foreign_key_updaters(Database& database, const std::string& table,
                                                 const std::string& key) {
    std::vector<Command> updaters;
    const auto add = [&](const std::string& target, const std::string& column) {
        updaters.push_back(database.create_command("update " + quote_name(target) + " set " +
                                                   quote_name(column) + " = ? where " +
                                                   quote_name(column) + " = ?"));
    };
    for_each_class_of(database, table, [&](const Relationship_class_definition& link) {
        if (same_name(link.get_origin_table(), table) &&
            same_name(link.get_origin_primary_key(), key))
            add(link.requires_table_() ? link.get_name() : link.get_destination_table(),
                link.get_origin_foreign_key());
        if (link.requires_table_() && same_name(link.get_destination_table(), table) &&
            same_name(link.get_destination_primary_key(), key))
            add(link.get_name(), link.get_destination_foreign_key());
    });
    return updaters;
}

// A row that has one of the new ids already is the service's copy of an insert that went unanswered
// before, or one that the service has deleted. It makes way, unless it has edits of its own.
void free_new_ids(Database& database, Table& table, const Database::Id_changes& changes) {
    const std::string versions = " from " + quote_name(table.describe().get_name()) + " where " +
                                 oid_column(table.describe()) + " = ?1";
    for (const auto& [old_id, new_id] : changes) {
        if (old_id != new_id)
            sql_of(database)
                .cached("delete" + versions + " and not exists (select 1" + versions + " and (" +
                        edited_filter(2) + "))")
                .bind_all(new_id, table.get_query_moment(Difference_from::last_acknowledged_upload)
                                      .to_julian_date())
                .run();
    }
}

void rewrite_object_ids(Database& database, const Table_definition& table,
                        const Database::Id_changes& changes) {
    std::vector<Command> updaters = create_foreign_key_updaters(
        database, table.get_name(), table.get_field_name(Value_type::object_id));
    updaters.push_back(database.create_command("update " + quote_name(table.get_name()) + " set " +
                                               oid_column(table) + " = ? where " +
                                               oid_column(table) + " = ?"));
    for (const auto& [old_id, new_id] : changes) {
        for (Command& updater : updaters) {
            updater.bind_all(new_id, old_id);
            updater.execute();
        }
    }
    initialize_oid_for_base_table(database.shared_from_this(), table.get_name(), oid_column(table));
}

// Moves all that has happened to a row since the last acknowledged upload to a moment after every
// upload so far. To the next one it is then the same kind of change as it was to this. A deleted
// row keeps its last version too, as only that tells what it was a part of. `state` is that from
// before the answer.
//
// Nothing is left of a new row that is deleted, unless it has gone with its owner, and may return.
void requeue(Database& database, const Sync_state& state, std::int64_t generation,
             const Table_definition& table, std::int64_t id) {
    const std::string name = quote_name(table.get_name()),
                      row = " where " + oid_column(table) + " = ?1";
    Sqlite_rs::Connection& sql = sql_of(database);

    double since = julian_day_of(state.client_acknowledge_upload_gen);
    if (state.client_acknowledge_upload_gen >= generation) {
        // A later answer has overtaken this one: go back to just before the row's last change.
        Sqlite_rs::Statement last = sql.query(
            "select max(iif(gdb_to_date <= ?2, gdb_to_date, gdb_from_date)) - 1e-8 from " + name +
                row + " and gdb_from_date <= ?2",
            id, julian_day_of(generation));
        if (last.step() && !last[0].is_null())
            since = last[0].real();
    }
    const double moment = julian_day_of(requeue_moment(state, generation));
    // Without a length it would clash with the version before it.
    sql.cached("update " + name + " set gdb_from_date = ?3, gdb_to_date = ?4" + row +
               " and gdb_from_date > ?2 and gdb_to_date <= ?3 and gdb_to_date = (select"
               " max(gdb_to_date) from " +
               name + row + ") and (?5 or exists (select 1 from " + name + row +
               " and gdb_from_date <= ?2 and gdb_to_date > ?2))")
        .bind_all(id, since, moment, moment + shortest_version,
                  Held_edits(database).is_new_part(table, id))
        .run();
    for (const std::string& change :
         {"delete from " + name + row + " and gdb_from_date > ?2 and gdb_to_date <= ?3",
          "update " + name + " set gdb_from_date = ?3" + row +
              " and gdb_from_date > ?2 and gdb_from_date < ?3",
          "update " + name + " set gdb_to_date = ?3" + row +
              " and gdb_to_date > ?2 and gdb_to_date < ?3"})
        sql.cached(change).bind_all(id, since, moment).run();
}

// What the upload that is acknowledged now has left out.
void requeue_held_edits(Database& database, const Sync_replica_definition& before,
                        const Sync_replica_definition& after) {
    Held_edits held(database);
    for (const Sync_dataset_definition& dataset : before.sync_datasets) {
        const Sync_state& state = *sync_state_of(before, dataset.get_name());
        const std::int64_t generation =
            sync_state_of(after, dataset.get_name())->client_acknowledge_upload_gen;
        if (state.client_acknowledge_upload_gen == generation)
            continue;
        for (const std::int64_t row : held.left_out_of(generation, dataset.get_name()))
            requeue(database, state, generation, database.describe<Table>(dataset.get_name()), row);
    }
}

// An Acknowledgement records the outcome of one upload, for any number of tables, in the caller's
// transaction.
class Acknowledgement {
public:
    Acknowledgement(Database& database, std::int64_t generation)
        : database_(database), generation_(generation),
          before_(database.get_sync_replica_definition_()), replica_(before_) {}

    // Unless the attachments have an outcome of their own, theirs follows from this one.
    void add(Table& table, const Database::Id_changes& id_changes, const Table::Ids& failed_ids,
             bool has_outcome_of_attachments = false) {
        const Table_definition& definition = table.describe();
        const bool sent_deletes = has_sent_deletes_(table);
        free_new_ids(database_, table, id_changes);
        rewrite_object_ids(database_, definition, id_changes);
        const auto raise = [&](Sync_state& state) {
            state.client_acknowledge_upload_gen =
                std::max(state.client_acknowledge_upload_gen, generation_);
            // The service's own deletions are dated by its answer. One that is later than the
            // upload would count as an edit, and be sent.
            state.client_upload_gen =
                std::max(state.client_upload_gen, state.client_acknowledge_upload_gen);
        };
        if (replica_.is_per_layer())
            replica_.alter_sync_dataset(definition.get_name(), raise);
        else
            raise(replica_);
        for (const std::int64_t id : failed_ids)
            requeue(database_, *sync_state_of(before_, definition.get_name()), generation_,
                    definition, id);

        const auto& attachments = table.get_attachment_manager_();
        if (sent_deletes && attachments && !has_outcome_of_attachments &&
            before_.find_sync_dataset(attachments->get_attachment_table_name()))
            add_attachments_(definition, *attachments, failed_ids);
    }

    void store() { database_.update_replica_definition_(replica_); }

private:
    // Rows that were deleted while the upload was on its way have yet to be sent.
    bool has_sent_deletes_(const Table& table) const {
        return sql_of(database_)
            .query(
                "select 1 from " + quote_name(table.describe().get_name()) + " A where " +
                    change_condition(table.describe(), Difference_type::deleted) +
                    " and A.gdb_to_date <= ?2",
                table.get_query_moment(Difference_from::last_acknowledged_upload).to_julian_date(),
                julian_day_of(generation_))
            .step();
    }

    // The service deletes the attachments of the features that it deletes. In the per-layer model
    // it has heard of no other edit of the attachment table, so those must stay pending.
    void add_attachments_(const Table_definition& parents, const Attachment_manager& manager,
                          const Table::Ids& failed_parents) {
        const std::shared_ptr<Table> table =
            database_.open<Table>(manager.get_attachment_table_name());
        const Table_definition& definition = table->describe();
        Sqlite_rs::Statement edited = sql_of(database_).query(
            "select A." + oid_column(definition) + ", P." + oid_column(parents) +
                ", max(ifnull(P.gdb_to_date, 0)) <= ?2 and A.gdb_to_date < " + infinite_date +
                " from " + quote_name(definition.get_name()) + " A left join " +
                quote_name(parents.get_name()) + " P on P." +
                quote_name(manager.get_primary_key()) + " = A." +
                quote_name(manager.get_foreign_key()) + " where " + edited_condition(definition) +
                " group by 1",
            table->get_query_moment(Difference_from::last_acknowledged_upload).to_julian_date(),
            julian_day_of(generation_));
        const std::set<std::int64_t> failed(failed_parents.begin(), failed_parents.end());
        Table::Ids unsent;
        while (edited.step()) {
            const bool went_with_parent = edited[2].integer();
            if (failed.contains(edited[1].integer()) ||
                (replica_.is_per_layer() && !went_with_parent))
                unsent.push_back(edited[0].integer());
        }
        add(*table, {}, unsent);
    }

    Database& database_;
    const std::int64_t generation_;
    const Sync_replica_definition before_;
    Sync_replica_definition replica_;
};

// Refused_rows are those of one upload that stay pending.
class Refused_rows {
public:
    explicit Refused_rows(Database& database) : database_(database) {}

    void add(const std::string& name, const Table::Ids& ids) {
        const Table_definition table = database_.describe<Table>(name);
        std::set<std::int64_t>& known = rows_[table.get_name()];
        Table::Ids new_rows;
        for (const std::int64_t id : ids) {
            if (known.insert(id).second && !was_uploaded_(table, id))
                new_rows.push_back(id);
        }
        if (!new_rows.empty())
            add_dependents_of_(table, new_rows);
    }

    std::map<std::string, Table::Ids> by_table() const {
        std::map<std::string, Table::Ids> ids;
        for (const auto& [table, rows] : rows_)
            ids[table] = Table::Ids(rows.begin(), rows.end());
        return ids;
    }

private:
    double acknowledged_(const Table_definition& table) const {
        return database_
            .get_last_upload_time_(table.get_name(), Difference_from::last_acknowledged_upload)
            .to_julian_date();
    }

    bool was_uploaded_(const Table_definition& table, std::int64_t id) const {
        return sql_of(database_)
            .cached("select 1 from " + quote_name(table.get_name()) + " where " +
                    oid_column(table) + " = ? and gdb_from_date <= ?")
            .bind_all(id, acknowledged_(table))
            .step();
    }

    // The service may drop what it has no parent for, without calling it refused.
    void add_dependents_of_(const Table_definition& origin, const Table::Ids& ids) {
        const auto parents = database_.get_connection_().checkout_selection();
        parents->bind_rows(ids);
        for (const auto& relationship : classes_of_parts(database_, origin.get_name())) {
            const Table_definition dependents =
                database_.describe<Table>(relationship.get_destination_table());
            if (!dependents.get_change_tracked())
                continue;
            Table::Ids edited;
            for (Sqlite_rs::Statement row = sql_of(database_).query(
                     "select distinct " + oid_column(dependents) + " from " +
                         quote_name(dependents.get_name()) + " where (" + edited_filter(1) +
                         ") and " + quote_name(relationship.get_origin_foreign_key()) +
                         " in (select " + quote_name(relationship.get_origin_primary_key()) +
                         " from " + quote_name(origin.get_name()) + " where " + oid_column(origin) +
                         " in " + parents->get_name() + ')',
                     acknowledged_(dependents));
                 row.step();)
                edited.push_back(row[0].integer());
            add(dependents.get_name(), edited);
        }
    }

    Database& database_;
    Rows_by_table rows_;
};

} // namespace

std::int64_t Database::start_upload() {
    std::int64_t generation = 0;
    change_replica_([&](Sync_replica_definition& replica) {
        require_model(replica, Sync_model::per_replica);
        generation = next_upload_gen(replica.client_upload_gen, get_maximum_write_time(this));
        replica.client_upload_gen = generation;
    });
    return generation;
}

std::int64_t Database::start_upload(const std::string& table) {
    std::int64_t generation = 0;
    change_replica_([&](Sync_replica_definition& replica) {
        require_model(replica, Sync_model::per_layer);
        replica.alter_sync_dataset(table, [&](Sync_state& state) {
            generation =
                next_upload_gen(state.client_upload_gen, get_maximum_write_time(this, table));
            state.client_upload_gen = generation;
        });
        const std::shared_ptr<Table> opened = open<Table>(table);
        const std::string attachments = opened->get_attachment_table_name();
        if (replica.find_sync_dataset(attachments) && opened->get_deleted_rows_count() > 0)
            replica.alter_sync_dataset(attachments, [&](Sync_state& state) {
                state.client_upload_gen = std::max(state.client_upload_gen, generation);
            });
    });
    return generation;
}

// All that an upload has left out stays pending.
void Database::acknowledge_upload() {
    change_replica_([&](Sync_replica_definition& replica) {
        const Sync_replica_definition before = replica;
        update_last_upload_time(replica, true, {});
        requeue_held_edits(*this, before, replica);
    });
}

void Database::acknowledge_upload_per_layer(const std::vector<std::int64_t>& layer_ids) {
    change_replica_([&](Sync_replica_definition& replica) {
        require_model(replica, Sync_model::per_layer);
        const Sync_replica_definition before = replica;
        update_last_upload_time_per_layer(replica, true, {}, layer_ids);
        requeue_held_edits(*this, before, replica);
    });
}

void Database::acknowledge_upload(std::int64_t generation, const std::string& table,
                                  const Id_changes& id_changes, const Table::Ids& failed_ids) {
    acknowledge_upload(generation, {{table, id_changes}}, {{table, failed_ids}});
}

void Database::acknowledge_upload(std::int64_t generation,
                                  const std::map<std::string, Id_changes>& id_changes,
                                  const std::map<std::string, Table::Ids>& failed_ids) {
    std::map<std::string, std::pair<Id_changes, Table::Ids>, iless> outcomes;
    for (const auto& [table, changes] : id_changes)
        outcomes[table].first = changes;
    for (const auto& [table, ids] : failed_ids)
        outcomes[table].second = ids;

    const auto transaction = start_transaction();
    Acknowledgement acknowledgement(*this, generation);
    for (const auto& [name, outcome] : outcomes) {
        const std::shared_ptr<Table> table = open<Table>(name);
        acknowledgement.add(*table, outcome.first, outcome.second,
                            outcomes.contains(table->get_attachment_table_name()));
    }
    acknowledgement.store();
    transaction->commit();

    for (const auto& [table, changes] : id_changes)
        open<Table>(table)->row_ids_changed_(changes);
}

void acknowledge_upload(Database& database, const std::vector<std::string>& tables,
                        const std::vector<Sync_error>& refusals, const Rows_by_table& missing) {
    const auto transaction = database.start_transaction();
    const Sync_replica_definition replica = database.get_sync_replica_definition_();
    Held_edits held(database);
    Refused_rows refused(database);
    std::int64_t generation = 0;
    for (const std::string& table : tables)
        generation = std::max(generation, sync_state_of(replica, table)->client_upload_gen);
    for (const std::string& table : tables) {
        const std::set<std::int64_t> left_out = held.left_out_of(generation, table);
        refused.add(table, Table::Ids(left_out.begin(), left_out.end()));
        if (const auto rows = missing.find(table); rows != missing.end())
            refused.add(table, Table::Ids(rows->second.begin(), rows->second.end()));
    }
    note_deleted_parts(database);
    note_replaced_files(database);
    std::vector<Sync_error> files;
    std::map<std::string, Table::Ids> named;
    const Named_rows rows_here(database, refusals);
    for (const Sync_error& refusal : refusals) {
        if (std::ranges::none_of(tables, name_equals(refusal.table_name)))
            continue;
        const Table_definition table = database.describe<Table>(refusal.table_name);
        const std::optional<std::int64_t> row =
            refusal.global_id.is_nil() ? refusal.object_id : rows_here.find(refusal);
        if (!row)
            continue; // inserted and deleted since
        named[table.get_name()].push_back(*row);
        forget_refused_values(database, table, *row);
        Sync_error local = refusal;
        local.object_id = *row;
        if (table.is_attachment_table_() && !has_edits_since_upload(database, {local}))
            files.push_back(std::move(local)); // one that was replaced since has yet to be sent
    }
    for (const auto& [table, rows] : named) // each call may read all rows that could be their parts
        refused.add(table, rows);
    std::map<std::string, Database::Id_changes> outcomes;
    for (const std::string& table : tables)
        outcomes[table];
    // What belongs to a refused row may be in a table whose edits have yet to go.
    std::map<std::string, Table::Ids> failed = refused.by_table();
    std::erase_if(failed, [&](const auto& rows) {
        return std::ranges::none_of(tables, name_equals(rows.first));
    });
    for (const std::string& table : tables)
        note_own_values(database, table, failed[table]);
    database.acknowledge_upload(generation, outcomes, failed);
    for (const Sync_error& file : files)
        held.hold_file(database.describe<Table>(file.table_name), file);
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase
