/*
 * Applies the service's changes to one dataset of the local database without losing edits that
 * have yet to be sent. apply_dataset runs all delta tables of the dataset in one transaction, in
 * batches at first, and once more row by row if a row was at fault. Dataset_download lists the
 * pending rows before it writes, then handles each delta table as deletions, as a snapshot, or as
 * inserts and updates. For a pending row the service's values go into its earlier version, and the
 * conflict is recorded. Rows that outlive their deletion join the caller's kept rows, which decide
 * what happens to their parts.
 */
#include "core/geodatabase/sync/dataset_download.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/cascade_reversal.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/deletion_effects.h"
#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/field_merge.h"
#include "core/geodatabase/sync/id_map.h"
#include "core/geodatabase/sync/lost_parts.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/spared_files.h"
#include "core/geodatabase/sync/sync_failures.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Bounds the list of ids that is passed to one deletion. With 45,000 rows to delete,
// delete_unless_pending_ makes two calls of 20,000 and a last one of 5,000.
constexpr std::size_t rows_deleted_at_once = 20'000;

constexpr char pending_edits_text[] =
    "There are pending edits on the feature. This feature will not be synchronized.";

// A Dataset_download applies the delta tables of one dataset. While it lives, what is written is
// dated at the table's last acknowledged upload.
class Dataset_download {
public:
    // Errors of single rows are passed over only in the per-layer model and at the row-by-row
    // pace. In batches, a failing row ends the run, and apply_dataset starts again.
    Dataset_download(const std::shared_ptr<Database>& local, const Sync_replica_definition& replica,
                     const std::string& name, Row_copier::Pace pace, Kept_rows& kept,
                     const std::set<Guid>& left_out, std::vector<Sync_error>& errors)
        : local_(local), table_(local->open<Table>(name)), name_(table_->describe().get_name()),
          global_id_(table_->describe().get_field_name(Value_type::global_id)),
          object_id_(table_->describe().get_field_name(Value_type::object_id)), errors_(errors),
          kept_(kept), left_out_(left_out), pace_(pace),
          continue_on_error_(replica.is_per_layer() && pace == Row_copier::Pace::row_by_row) {
        // Rows of the service and local rows are matched by global id alone, as their object ids
        // may differ.
        if (global_id_.empty())
            throw Field_not_found_exception(name_ + " has no global id", this_library);
        const Sync_dataset_definition* const dataset = replica.find_sync_dataset(name);
        is_attachment_ = dataset && dataset->is_attachment;

        constexpr auto acknowledged = Difference_from::last_acknowledged_upload;
        // Has to be read before the download writes anything. It maps the global id of each row
        // edited since the last acknowledged upload to its object id.
        for (Cursor row =
                 table_->get_all_edited_rows_(acknowledged, {}, {global_id_, object_id_}, {});
             row.next();)
            pending_.emplace(row.get_global_id(), row[object_id_].as<std::int64_t>());
        if (!is_attachment_) {
            // Nobody has edited these here. The service may have them again.
            held_ = held_edits_.rows_of(table_->describe());
            // Without an entry here, copy_row_ overwrites such a row like an unedited one.
            // keep_or_drop_ still finds it in held_ and keeps it from being deleted.
            std::erase_if(pending_, [&](const auto& row) { return held_.contains(row.second); });
        }
        initialize_oid_for_base_table(local_, name_, object_id_);
        // The id for the next inserted row. insert_rows_ counts it up in memory and tells the
        // generator at the end.
        next_id_ = generate_oid_for_base_table(local_, name_);

        const Common::Date_time answered = table_->get_query_moment(acknowledged);
        // An upload later than the last acknowledged one is still without an answer, so the
        // service may or may not have its edits.
        is_unanswered_ = table_->get_query_moment(Difference_from::last_upload) > answered;
        // Rows dated by the clock would count as edits made here since the acknowledged upload,
        // and would be sent back to the service.
        time_ = time_of_download(answered);
        table_->use_last_upload_as_transaction_time(true);
        local_->get_connection_().set_last_upload_time(time_);
    }

    // The destructor of a copy would end the special dating of the table while the original still
    // writes to it.
    Dataset_download(const Dataset_download&) = delete;
    ~Dataset_download() { table_->use_last_upload_as_transaction_time(false); }

    // type_ is set first, since the methods below choose by it and put it into their error
    // records. Inserts and updates share one path, which tells new rows from known ones by global
    // id and not by the type of the table.
    void apply(Table& delta_table, DataChangesDelta_type type) {
        type_ = type;
        if (is_attachment_ && type != DataChangesDelta_type::deletes) {
            const double moment = time_.to_julian_date();
            std::set<Guid> newer;
            // For updates and snapshots the set stays empty.
            if (type == DataChangesDelta_type::inserts)
                newer = keep_newer_files(*table_, delta_table, moment, pending_);
            spare_files(*table_, delta_table, moment, pending_, newer, held_edits_, replaced_);
        }
        Cursor rows = query_delta_table(delta_table, *table_);
        if (type == DataChangesDelta_type::deletes)
            apply_deletes_(rows);
        else if (type == DataChangesDelta_type::data)
            apply_snapshot_(rows, delta_table);
        else
            apply_updates_(rows);
    }

    // Somebody has made these parts of other rows before their owners were deleted here. Or the
    // service had deleted them with their owners, and has them again, perhaps without any.
    void restore_moved_parts() {
        // copy_row_ fills this set with pending rows that have no present version, that is, rows
        // deleted here that the service has sent nonetheless.
        if (changed_deletions_.empty())
            return;
        const Table_definition& table = table_->describe();
        const double moment = time_.to_julian_date();
        const std::set<std::int64_t> waiting = rows_awaiting_deletions(*local_, table);
        Table::Ids moved;
        for (const std::int64_t row : changed_deletions_) {
            // A row that was deleted by itself stays deleted. One that went with its owner comes
            // back if it has an owner at the download's moment, or if it has just arrived from the
            // service and no deletion is still awaited for it.
            if (deleted_with_owners_->contains(row) &&
                (has_owner_at(*local_, table, row, moment) ||
                 (arrived_parts_.contains(row) && !waiting.contains(row))))
                moved.push_back(row);
        }
        restore_with_parts(*local_, name_, moved);
    }

    void report_replaced_edits() const { replaced_.report(); }

private:
    // The local rows that `source` has of those in the delta table, which is rewound afterwards.
    Id_map get_id_map_(Cursor& rows, const std::string& source) const {
        Id_map map(*local_);
        // The first pass only gathers the ids, so that a single lookup serves the whole delta
        // table.
        for (const Bound_row_value id = rows[global_id_]; rows.next();)
            map.ask_for(id.as<Guid>());
        rows.reset();
        map.look_up_in(source, global_id_, object_id_);
        return map;
    }

    // The service's inserts may be here already, from this replica's own upload, and its updates
    // may concern rows that have only now entered the replica's area.
    void apply_updates_(Cursor& rows) {
        // Known rows are updated in a first pass and the others inserted in a second. Of three
        // rows with two known, the first pass writes two and notes that one is new; after the
        // rewind insert_rows_ passes over the two and writes the third. With no known row the
        // first pass is skipped, and with no new one the second.
        Id_map known = get_id_map_(rows, table_->get_source_name_());
        const Bound_row_value id = rows[global_id_];
        bool has_new_rows = !known.has_local_rows();
        if (!has_new_rows) {
            Copiers copiers(*this, rows, Row_copier::Mode::update);
            while (rows.next()) {
                const Guid global_id = id.as<Guid>();
                if (const auto row = known.find(global_id))
                    copy_row_(copiers, rows, global_id, row);
                else
                    has_new_rows = true;
            }
            copiers.finish();
            rows.reset();
        }
        if (has_new_rows)
            insert_rows_(rows, known);
    }

    // Passes over the `known` rows, and those that come twice. Some may have `old_ids`.
    void insert_rows_(
        Cursor& rows, Id_map& known, const Ids_by_guid& old_ids = {},
        const std::function<bool(const Guid&)>& is_known = [](const Guid&) { return false; }) {
        Copiers copiers(*this, rows, Row_copier::Mode::insert);
        for (const Bound_row_value id = rows[global_id_]; rows.next();) {
            const Guid global_id = id.as<Guid>();
            if (is_known(global_id))
                continue;
            // These rows were deleted by apply_snapshot_ a moment ago and are written again under
            // their former object id, so they use up no new one.
            if (const auto old = old_ids.find(global_id); old != old_ids.end()) {
                if (known.add(global_id, old->second))
                    copy_row_(copiers, rows, global_id, old->second);
            } else if (known.add(global_id, next_id_)) {
                // Adds one only if the row was written. With next_id_ at 101 and three new rows of
                // which the second fails, the first gets 101 and the third 102, and the generator
                // is then told 102.
                next_id_ += copy_row_(copiers, rows, global_id, std::nullopt);
            }
        }
        copiers.finish();
        local_->update_oid_generator(name_, next_id_ - 1);
    }

    // Copiers write rows as they are now, and those with pending edits as they were before.
    struct Copiers {
        Copiers(const Dataset_download& download, const Cursor& rows, Row_copier::Mode mode)
            : of_rows(*download.table_, rows, mode, download.pace_) {
            // copy_row_ uses the second copier only for a row found in pending_, so it may be
            // absent when there are none.
            if (!download.pending_.empty())
                of_versions.emplace(*download.table_, rows, Row_copier::Mode::update_version,
                                    download.pace_);
        }

        void finish() {
            of_rows.finish();
            if (of_versions)
                of_versions->finish();
        }

        Row_copier of_rows;
        std::optional<Row_copier> of_versions;
    };

    // Updates the local row, or without one inserts. Returns whether it did.
    bool copy_row_(Copiers& copiers, const Cursor& rows, const Guid& id,
                   std::optional<std::int64_t> local_row) {
        const auto report = [&](const Common::Exception& error, const std::string& more) {
            // A row that is not here yet has no object id, and is recorded with -1.
            Sync_error record = record_of_(error, id, local_row.value_or(-1));
            record.description =
                (local_row ? "Update failure. " : "Insert error. ") + error.message() + more;
            // Lets the reader of the error find the feature that the attachment belongs to, if the
            // delta table names it.
            if (is_attachment_ && field_exists(rows.describe(), "REL_GLOBALID") &&
                !rows["REL_GLOBALID"].is_null())
                record.parent_global_id = rows["REL_GLOBALID"].as<Guid>();
            errors_.push_back(std::move(record));
        };
        const auto pending = pending_.find(id);
        try {
            // The service has inserted a row that is here already. As a kept row it counts when
            // keep_or_drop_ and later calls of parts_left_out decide about parts.
            if (type_ == DataChangesDelta_type::inserts && local_row && !is_attachment_) {
                held_edits_.free_files_of(table_->describe(), *local_row);
                kept_.insert(id);
            }
            if (pending == pending_.end()) {
                // Must come before the copy, which overwrites the local values. For a snapshot
                // apply_snapshot_ has done this already, before it deleted the rows.
                if (type_ != DataChangesDelta_type::data && local_row)
                    replaced_.note(rows, *local_row);
                copiers.of_rows.copy_row(local_row.value_or(next_id_));
                return true;
            }
            // The service has the row, though the upload that carried it may have gone unanswered.
            // It is not sent again, so from now on its deletion must count as an edit. And whoever
            // undoes the edits is to get what the service has.
            const double moment = time_.to_julian_date();
            // Loaded once, at the first pending row that has no local row. restore_moved_parts
            // reads it later for the rows noted below.
            if (!local_row && !deleted_with_owners_) // to be asked by the former values
                deleted_with_owners_ = held_edits_.rows_deleted_with_owners(table_->describe());
            // Both answers depend on the dates of the row's versions, so they are taken before
            // backdate_insert changes those. A row that may have arrived but was not known comes
            // from an upload without an answer; one that was known existed at the last
            // acknowledged upload.
            const bool had_values = may_have_arrived_(pending->second);
            const bool was_known = was_known_(pending->second);
            backdate_insert(*local_, table_->describe(), pending->second, moment);
            if (held_edits_.is_new_part(table_->describe(), pending->second)) {
                held_edits_.forget_new_part(table_->describe(), pending->second);
                arrived_parts_.insert(pending->second);
            }
            // This is the version in force at the download's moment. It takes the service's
            // values, while the edits made here stay in the later version.
            if (const auto version =
                    find_version(*local_, table_->describe(), pending->second, moment)) {
                Field_merge merge(*table_, time_, is_unanswered_, held_edits_, replaced_);
                if (had_values && !was_known && !is_attachment_)
                    merge.take_fields_of_new_row(rows, pending->second, *version);
                // Has to run before copy_row below overwrites this version.
                if (had_values)
                    remember_former_values(*local_, table_->describe(), *version);
                if (was_known && !is_attachment_)
                    merge.take_other_fields(rows, pending->second, *version);
                replaced_.note_pending(rows, pending->second, *version);
                copiers.of_versions->copy_row(*version);
                // No present version means that the row was deleted here. restore_moved_parts
                // decides later whether it stays so.
                if (!find_version(*local_, table_->describe(), pending->second, latest_moment))
                    changed_deletions_.insert(pending->second);
            }
            // A pending row is recorded even though its earlier version was updated, because its
            // present values are not the service's. The false result keeps insert_rows_ from using
            // up an id.
            report(Feature_has_pending_edits_exception("", this_library),
                   std::string(" ") + pending_edits_text);
            return false;
        } catch (const Common::Exception& error) {
            // The record is made before the exception goes on. In the batch run apply_dataset
            // removes it again; in the row-by-row run it tells which row has failed.
            report(error, "");
            if (!continue_on_error_ || !is_fault_of_row(error))
                throw;
            return false;
        }
    }

    // Whether the service may have had the first values of a row with pending edits. It has not if
    // it refused them, and has the row from somebody else.
    bool may_have_arrived_(std::int64_t row) const {
        // Compares the start of the row's versions with the later of the last upload and the
        // download's moment. With the last upload on day 10 and the download dated day 8, a row
        // created on day 9 may have arrived, and one created on day 11 has not.
        const Common::Date_time upload =
            local_->get_last_upload_time_(name_, Difference_from::last_upload);
        return sql_of(*local_)
            .cached("select 1 from " + quote_name(name_) + " where " + quote_name(object_id_) +
                    " = ? and gdb_from_date <= ?")
            .bind_all(row, std::max(upload, time_).to_julian_date())
            .step();
    }

    // The table's history goes too. All rows keep their object ids, which forms may hold.
    void apply_snapshot_(Cursor& rows, Table& sent) {
        // Versions that ended after the download's moment stay, as pending edits are told by them
        // and undone with them.
        sql_of(*local_).run(
            "delete from " + quote_name(name_) + " where gdb_archive_oid in (" +
                select_ended_versions(name_, "gdb_archive_oid", "A.gdb_to_date <= ?1") + ')',
            time_.to_julian_date());
        const std::vector<Present_row> present =
            compare_with_snapshot(*table_, sent, pending_, held_);
        Ids_by_guid changed;
        Id_map absent(*local_);
        for (const Present_row& row : present) {
            // Rows that the snapshot lacks are treated as deleted by the service. Listed rows that
            // differ are deleted and inserted again, unless they are pending: those stay here, and
            // insert_rows_ leads them to the pending branch of copy_row_.
            if (!row.is_listed)
                absent.add(row.id, row.row);
            else if (!row.is_same && !pending_.contains(row.id))
                changed.emplace(row.id, row.row);
        }
        // An extra pass over the delta table, made only if a replaced edit may be among the
        // changed rows. The local values must be noted while the rows still exist.
        if (std::ranges::any_of(
                changed, [&](const auto& row) { return replaced_.may_concern(row.second); })) {
            for (const Bound_row_value id = rows[global_id_]; rows.next();) {
                if (const auto row = changed.find(id.as<Guid>()); row != changed.end())
                    replaced_.note(rows, row->second);
            }
            rows.reset();
        }
        Table::Ids outdated;
        for (const auto& [id, row] : changed)
            outdated.push_back(row);
        // The rows that may really go join the changed ones, so that one statement deletes both.
        keep_or_drop_(absent, [&](std::int64_t row) { outdated.push_back(row); });
        const auto selection = local_->get_connection_().checkout_selection();
        selection->bind_rows(outdated);
        // The service has given up these fields, or renamed them. That takes nothing from the rows.
        std::string given_up;
        for (const std::string& field :
             fields_given_up(table_->describe(), sent.describe().get_fields()))
            given_up += ", " + quote_name(field);
        if (!given_up.empty()) {
            // Saves the present values of these fields before the rows are deleted, since the
            // snapshot has no columns to restore them from.
            sql_of(*local_).run("create temp table \"gdb$given_up\" as select " +
                                quote_name(object_id_) + " as \"gdb$row\"" + given_up + " from " +
                                quote_name(name_) + " where gdb_to_date = " + infinite_date +
                                " and " + quote_name(object_id_) + " in " + selection->get_name());
            // The update at the end looks up each row in this table by its id.
            sql_of(*local_).run(
                "create index temp.\"gdb$given_up_rows\" on \"gdb$given_up\" (\"gdb$row\")");
        }
        sql_of(*local_).run("delete from " + quote_name(name_) + " where " +
                            quote_name(object_id_) + " in " + selection->get_name());
        // Starts out empty, as the changed rows must be inserted again and not passed over as
        // known. It still catches rows that the snapshot lists twice.
        Id_map known(*local_);
        insert_rows_(rows, known, changed, [&](const Guid& id) {
            // The binary search relies on `present` being sorted by global id. Rows that are the
            // same in both places were not deleted and need no copy.
            const auto row = std::ranges::lower_bound(present, id, {}, &Present_row::id);
            return row != present.end() && row->id == id && row->is_same;
        });
        if (given_up.empty())
            return;
        // The list was built with a leading comma to follow another column. For fields A and B,
        // the text `, "A", "B"` becomes `"A", "B"`, which can stand alone in the brackets.
        given_up.erase(0, 2);
        // Restores the saved values in present versions only. Rows that the service has deleted
        // are in the temporary table too, but no longer match anything here.
        sql_of(*local_).run(
            "update " + quote_name(name_) + " set (" + given_up + ") = (select " + given_up +
            " from \"gdb$given_up\" where \"gdb$row\" = " + quote_name(name_) + '.' +
            quote_name(object_id_) + ") where gdb_to_date = " + infinite_date + " and " +
            quote_name(object_id_) + " in (select \"gdb$row\" from \"gdb$given_up\")");
        // The name is fixed, so the next snapshot on this connection could not create its table if
        // this one stayed.
        sql_of(*local_).run("drop table \"gdb$given_up\"");
    }

    void apply_deletes_(Cursor& rows) {
        // Looks in the base table, which holds ended versions too, so that rows already deleted
        // here are found as well.
        Id_map found = get_id_map_(rows, quote_name(name_));
        try {
            delete_unless_pending_(found);
        } catch (const Common::Exception& error) {
            if (!is_fault_of_row(error))
                throw;
            // A deletion covers many rows and does not tell which one was at fault, so the same
            // error is recorded for each of them.
            found.for_each_local_row([&](const Guid& id, std::int64_t row) {
                errors_.emplace_back(record_of_(error, id, row)).description =
                    "Error synchronizing deletes. " + error.message();
            });
            if (!continue_on_error_)
                throw;
        }
    }

    void delete_unless_pending_(Id_map& found) {
        Table::Ids doomed;
        const auto transaction = local_->start_transaction();
        const std::vector<Sync_error> refused = keep_or_drop_(found, [&](std::int64_t row) {
            doomed.push_back(row);
            // The exchange hands over the full list and leaves an empty one to go on with. What
            // remains at the end is deleted by the call after the loop.
            if (doomed.size() == rows_deleted_at_once)
                table_->delete_rows_(std::exchange(doomed, {}), true);
        });
        table_->delete_rows_(doomed, true);
        transaction->commit();
        // Added only after the commit. If the deletion fails, apply_deletes_ records all the rows
        // itself, and these would appear twice.
        errors_.insert(errors_.end(), refused.begin(), refused.end());
    }

    // Keeps those of the rows that the service has deleted which edits here need, and gives the
    // others to `drop`. Returns records of those with edits of their own.
    std::vector<Sync_error> keep_or_drop_(Id_map& deleted,
                                          const std::function<void(std::int64_t)>& drop) {
        const Feature_has_pending_edits_exception refusal(pending_edits_text, this_library);
        std::vector<Sync_error> refused;
        std::set<std::int64_t> needed;
        // A row of this table that a pending edit elsewhere depends on must stay. The index gives
        // an empty set if the table has no such rows.
        if (!is_attachment_ && deleted.has_local_rows())
            needed = rows_with_pending_dependents(*local_)[name_];
        std::vector<std::pair<Guid, std::int64_t>> others;
        deleted.for_each_local_row([&](const Guid& id, std::int64_t row) {
            if (pending_.contains(id)) {
                if (type_ == DataChangesDelta_type::data && !was_known_(row))
                    return; // a snapshot lacks what it has yet to get
                // With its edits reverted, the row is treated like any unedited one and causes no
                // conflict.
                if (forget_unwanted_edits_(row)) {
                    others.emplace_back(id, row);
                    return;
                }
                // On false the row is left as it is, without a record and without becoming a kept
                // row.
                if (!held_edits_.note_deletion(table_->describe(), row))
                    return;
                refused.emplace_back(record_of_(refusal, id, row)).change_type = -1;
            } else if (!held_.contains(row)) {
                // Rows in held_ do not get here. They go on to the end of the lambda and become
                // kept rows.
                others.emplace_back(id, row);
                return;
            }
            kept_.insert(id);
        });
        // Rows can be parts of others in the same table.
        for (std::size_t kept = 1; kept > 0;) {
            // Looked up anew in each round, because kept_ grows. If A is kept and B is its part,
            // the round that holds B adds it to kept_, and the next can then find the parts of B.
            // The loop ends when a round keeps nothing more.
            const std::map<Guid, std::int64_t> parts = parts_of_rows(local_, name_, kept_);
            kept = std::erase_if(others, [&](const auto& other) {
                const auto part = parts.find(other.first);
                if (part == parts.end() || left_out_.contains(other.first))
                    return false;
                held_edits_.hold_part(table_->describe(), other.second, part->second);
                kept_.insert(other.first);
                return true;
            });
            if (kept > 0)
                continue;
            // Tried only when no more parts turn up, so a row that is both a part and needed is
            // held as a part. A row kept here may have parts of its own, so another round follows.
            kept = std::erase_if(others, [&](const auto& other) {
                if (!needed.contains(other.second))
                    return false;
                held_edits_.hold_deleted_row(table_->describe(), other.second);
                kept_.insert(other.first);
                return true;
            });
        }
        // `drop` may delete at once, so it is called only when it is settled which rows stay.
        for (const auto& [id, row] : others)
            drop(row);
        return refused;
    }

    // Returns whether nobody here has entered the row's edits, or wants them any more.
    bool forget_unwanted_edits_(std::int64_t row) {
        const Table_definition& table = table_->describe();
        const double moment = time_.to_julian_date();
        const auto former = find_version(*local_, table, row, moment),
                   present = find_version(*local_, table, row, latest_moment);
        // A row that is new here has no former version, and one that was deleted here has no
        // present one. Both keep their edits.
        if (!former || !present ||
            !(held_edits_.is_only_returned(table, row) ||
              takes_back_all_values(*local_, table, *former, *present)))
            return false;
        // Takes the row back to its version at the download's moment, after which nothing of it is
        // left to send.
        revert_versions(*local_, table, moment, row);
        return true;
    }

    // Whether the row had a version at the download's moment, so that it is not one that was only
    // created here later.
    bool was_known_(std::int64_t row) const {
        return find_version(*local_, table_->describe(), row, time_.to_julian_date()).has_value();
    }

    Sync_error record_of_(const Common::Exception& error, const Guid& id, std::int64_t row) const {
        return {id, error.code(), error.message(), name_, row, std::int16_t(type_), is_attachment_};
    }

    // The order of the members matters, as they are initialized in it: name_ and replaced_ read
    // table_, and held_edits_ reads local_. As local_ is a reference, the caller's pointer must
    // outlive this object.
    const std::shared_ptr<Database>& local_;
    const std::shared_ptr<Table> table_;
    const std::string name_;
    const std::string global_id_;
    const std::string object_id_;
    std::vector<Sync_error>& errors_;
    // Belongs to the caller, so rows kept in one dataset also count for the parts in those that
    // are applied after it.
    Kept_rows& kept_;
    const std::set<Guid>& left_out_; // parts of kept rows that are not kept with them
    const Row_copier::Pace pace_;
    const bool continue_on_error_;
    bool is_attachment_ = false;
    bool is_unanswered_ = false; // the latest upload
    Ids_by_guid pending_;
    Held_edits held_edits_{*local_};
    std::set<std::int64_t> held_;
    std::set<std::int64_t> changed_deletions_; // here, of what the service has changed
    std::set<std::int64_t> arrived_parts_;     // which were deleted here with their owners
    std::optional<std::set<std::int64_t>> deleted_with_owners_;
    Replaced_edits replaced_{*table_};
    Common::Date_time time_;
    std::int64_t next_id_ = 0;
    DataChangesDelta_type type_{};
};

} // namespace

// Throws if the table is missing here, but returns without an error if the replica does not allow
// a download to it.
void apply_dataset(const std::shared_ptr<Database>& local, const Sync_replica_definition& replica,
                   Database& delta, const Catalog_delta_dataset& catalog,
                   const Changed_dataset& changed, Kept_rows& kept,
                   std::vector<Sync_error>& errors) {
    if (!local->exists_(Item_type::table, changed.name))
        throw Item_not_found_exception(changed.name, this_library);
    if (!can_download(replica, changed.name))
        return;
    const std::set<Guid> left_out = parts_left_out(local, changed.name, kept, delta);
    const auto apply = [&](Row_copier::Pace pace) {
        const auto transaction = local->start_transaction();
        Dataset_download download(local, replica, changed.name, pace, kept, left_out, errors);
        // Delta tables of a type outside this range are passed over.
        for (const auto& [name, type] : catalog.get_delta_tables(changed.id)) {
            if (type >= DataChangesDelta_type::inserts && type <= DataChangesDelta_type::data)
                download.apply(*delta.open<Table>(name), type);
        }
        // Has to wait for all delta tables, as each may add to the sets of changed deletions and
        // arrived parts.
        download.restore_moved_parts();
        transaction->commit();
        // Follows the commit, so that a run that fails and is repeated reports nothing.
        download.report_replaced_edits();
    };
    const std::size_t earlier_errors = errors.size();
    try {
        return apply(Row_copier::Pace::in_batches);
    } catch (const Common::Exception& error) {
        // Drops what the failed run has recorded, pending rows included, since the second run
        // meets the same rows again and would record them twice.
        errors.resize(earlier_errors);
        if (!is_fault_of_row(error))
            throw;
    }
    // The first transaction was not committed, so this run starts from the same data. In the
    // per-layer model it records each failing row and goes on; otherwise it records the first one
    // and throws.
    apply(Row_copier::Pace::row_by_row); // to learn which rows fail
}

} // namespace Vorl_runtimecore::Geodatabase
