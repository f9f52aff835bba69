/*
 * Finds the rows deleted here for which the service has newer work, and brings them back before
 * its delta is applied. The constructor gathers the deletions that the service has yet to accept,
 * and the keys by which parts name deleted owners. From a delta, `read` notes the rows with unseen
 * values and climbs from them to a deletion that somebody made by itself. The results lie in three
 * sets, `deletions_`, `moved_` and `returned_`, which `return_rows` works off in one transaction.
 * So the order is construction, `read`, `add_returned` if there is anything to add, and
 * `return_rows` last.
 */
#include "core/geodatabase/sync/unseen_work.h"

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/cascade_reversal.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/deleted_parts.h"
#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/replica_state.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Deletions count from the last upload that was acknowledged. Counting from the last upload of any
// kind would lose those that were sent without an answer, though the service may not have them.
constexpr auto unaccepted = Difference_from::last_acknowledged_upload;

} // namespace

Unseen_work::Unseen_work(const std::shared_ptr<Database>& local) : local_(local) {
    for (const Table_definition& definition : tracked_tables(*local)) {
        const std::string& name = definition.get_name();
        const std::shared_ptr<Table> table = local->open<Table>(name);
        if (definition.get_field_name(Value_type::global_id).empty() ||
            table->get_deleted_rows_count(unaccepted) == 0)
            continue;
        // Deleted attachments are gathered below as well, but alone they do not make `read` look
        // at a delta, as it returns early without this flag.
        has_deletions_ |= !definition.is_attachment_table_();
        Deleted_rows& deleted = deleted_[name];
        const std::string global_id = definition.get_field_name(Value_type::global_id);
        for (auto row = table->get_deleted_rows_(unaccepted, {}, {global_id}); row.next();)
            deleted.rows.emplace(row.get_global_id(), row.get_id());
        deleted.gone_with_owners = Held_edits(*local).rows_deleted_with_owners(definition);
        // Deleted owners are filed under the table of their parts. If row 3 with key K is deleted
        // here, the entry for the parts' table maps K to 3, and a part in the delta with K in its
        // foreign key is found to belong to row 3. No part can name a row whose key is null.
        for (const Relationship_class_definition& relationship : classes_of_parts(*local, name)) {
            Owners owners{name, relationship.get_origin_foreign_key(), {}};
            const std::string& key_field = relationship.get_origin_primary_key();
            for (auto row = table->get_deleted_rows_(unaccepted, {}, {key_field}); row.next();) {
                const Bound_row_value key = row[key_field];
                if (!key.is_null())
                    owners.rows.emplace(key.as<std::string>(), row.get_id());
            }
            owners_[relationship.get_destination_table()].push_back(std::move(owners));
        }
    }
}

void Unseen_work::read(Database& delta, const Catalog_delta_dataset& catalog,
                       const Sync_replica_definition& replica) {
    if (!has_deletions())
        return;
    for (const auto& [name, table, type] : catalog.get_delta_tables()) {
        if (lists_present_rows(type) && (deleted_.contains(table) || owners_.contains(table)) &&
            can_download(replica, table))
            read_(*delta.open<Table>(name), table);
    }
    // Whoever works on a part works on its owner.
    std::vector<Row> waiting(noted_.begin(), noted_.end());
    // Climbs from part to owner until it meets a row that was deleted by itself. Say row 7 went
    // with its owner, row 3: 7 leads to 3, and 3 ends in `deletions_`. Without a deleted owner to
    // lead to, 7 ends in `moved_`. A row joins the list once, when `noted_` first gets it, so the
    // loop ends even if owners form a ring.
    while (!waiting.empty()) {
        const Row row = waiting.back();
        waiting.pop_back();
        if (!has_gone_with_owner_(row)) {
            deletions_.insert(row);
            continue;
        }
        const std::vector<Row> owners = owners_of_(row);
        if (owners.empty())
            moved_.insert(row);
        for (const Row& owner : owners) {
            if (noted_.insert(owner).second)
                waiting.push_back(owner);
        }
    }
}

// Has to come after `read`, which does not look at `returned_` and could put such a row into
// `deletions_` again. It must not be in both, as `return_rows` may send again what is in
// `deletions_`.
void Unseen_work::add_returned(const Rows_by_table& rows) {
    for (const auto& [table, ids] : rows) {
        for (const std::int64_t row : ids) {
            deletions_.erase({table, row});
            returned_.emplace(table, row);
        }
    }
}

void Unseen_work::read_(Table& sent, const std::string& name) {
    const std::shared_ptr<Table> own = local_->open<Table>(name);
    const Table_definition& definition = own->describe();
    const std::vector<Field_definition> listed = sent.describe().get_fields();
    const auto deleted = deleted_.find(name);
    for (Cursor theirs = query_delta_table(sent, *own); theirs.next();) {
        const Guid id = theirs.get_global_id();
        std::optional<std::int64_t> row;
        if (deleted != deleted_.end()) {
            if (const auto found = deleted->second.rows.find(id);
                found != deleted->second.rows.end())
                row = found->second;
        }
        const bool is_deleted = row.has_value();
        std::vector<Row> owners;
        for (const Owners& candidates : owners_[name]) {
            if (!field_exists(listed, candidates.field) || theirs[candidates.field].is_null())
                continue;
            const auto owner = candidates.rows.find(theirs[candidates.field].as<std::string>());
            if (owner == candidates.rows.end())
                continue;
            // Looked up only once a deleted owner has matched. If none does, `owners` stays empty
            // and the row is passed over below anyway.
            if (!row)
                row = find_row(*local_, definition, id);
            // A part that has been given another owner here no longer speaks for the deleted one.
            // A part unknown here has been added by others, and counts.
            if (is_deleted || !row || !is_moved_here_(definition, *row, candidates.field))
                owners.emplace_back(candidates.table, owner->second);
        }
        // Kept even if the row is passed over below, and even if the list is empty: `owners_of_`
        // prefers this to the older state here, and an empty list says that the service names no
        // owner that is deleted here.
        if (is_deleted)
            owners_there_[{deleted->first, *row}] = owners;
        // Files that are deleted by themselves are looked after when the delta is applied, and so
        // is what somebody has made a part of another row.
        const bool is_noted_itself = is_deleted && !definition.is_attachment_table_() &&
                                     !has_gone_with_owner_({deleted->first, *row});
        // Where `row` is unset, the row is not known here. There is nothing to compare it with, so
        // it counts as unseen.
        if ((!is_noted_itself && owners.empty()) || (row && !is_unseen_(theirs, *own, *row)))
            continue;
        if (is_noted_itself)
            noted_.emplace(deleted->first, *row);
        noted_.insert(owners.begin(), owners.end());
    }
}

// An owner that has come back since has brought its parts along, and so somebody has deleted this
// one by itself.
bool Unseen_work::has_gone_with_owner_(const Row& row) const {
    const auto deleted = deleted_.find(row.first);
    return deleted != deleted_.end() && deleted->second.gone_with_owners.contains(row.second) &&
           !Held_edits(*local_).has_returned_owner(local_->describe<Table>(row.first), row.second);
}

// Whether somebody has given the row another owner here, of which the service has yet to hear.
bool Unseen_work::is_moved_here_(const Table_definition& definition, std::int64_t row,
                                 const std::string& field) const {
    const auto former = find_version(*local_, definition, row,
                                     moment_of_download(*local_, definition.get_name())),
               present = find_version(*local_, definition, row, latest_moment);
    // One version for both moments means no edit since the download, and with one of them absent
    // there is nothing to compare. After that the key field alone decides, so other edits of the
    // row are no move.
    if (!former || !present || former == present)
        return false;
    const std::shared_ptr<Table> table = local_->open<Table>(definition.get_name());
    Cursor before = query_version(*table, *former), now = query_version(*table, *present);
    return before.next() && now.next() && Row_value(before[field], {}) != Row_value(now[field], {});
}

// Whether the row has a value that it has never had here.
bool Unseen_work::is_unseen_(const Cursor& theirs, Table& table, std::int64_t row) const {
    const Table_definition& definition = table.describe();
    // Fields are struck out one by one, by whichever state of the row had the value. If the row
    // was here with A=1, B=2 and later with A=3, B=4, then A=1, B=4 leaves nothing and counts as
    // seen, while B=5 would remain.
    Row_values unseen = entered_values(definition, theirs);
    for (Cursor own = table.query_({"", oid_column(definition) + " = " + std::to_string(row)},
                                   quote_name(definition.get_name()), true);
         own.next();)
        std::erase_if(unseen, [&](const auto& value) {
            return Row_value(own[value.first], {}) == value.second;
        });
    return !unseen.empty();
}

// Those that are deleted here too.
std::vector<Unseen_work::Row> Unseen_work::owners_of_(const Row& row) const {
    if (const auto there = owners_there_.find(row); there != owners_there_.end())
        return there->second;
    std::vector<Row> owners;
    const std::shared_ptr<Table> table = local_->open<Table>(row.first);
    // The delta says nothing about this row's owners, so they are read from the version at the
    // download, before the deletion emptied the present state.
    const auto version = find_version(*local_, table->describe(), row.second,
                                      moment_of_download(*local_, row.first));
    const auto candidates = owners_.find(row.first);
    if (!version || candidates == owners_.end())
        return owners;
    Cursor former = query_version(*table, *version);
    former.next();
    for (const Owners& each : candidates->second) {
        if (former[each.field].is_null())
            continue;
        const auto owner = each.rows.find(former[each.field].as<std::string>());
        if (owner != each.rows.end())
            owners.emplace_back(each.table, owner->second);
    }
    return owners;
}

void Unseen_work::return_rows(Sync_replica_definition& replica, bool may_be_sent) {
    if (!any())
        return;
    const auto transaction = local_->start_transaction();
    Held_edits held(*local_);
    Returning_parts deleted_before(*local_);
    std::map<std::string, std::set<std::int64_t>> returning;
    // The sets are merged by table first, so that the reversal gets the rows of a table together
    // in one call.
    for (const std::set<Row>* rows : {&deletions_, &moved_, &returned_}) {
        for (const auto& [table, row] : *rows)
            returning[table].insert(row);
    }
    Cascade_reversal reversal(*local_, unaccepted);
    for (const auto& [table, rows] : returning)
        reversal.run(table, rows);
    for (const std::set<Row>* rows : {&deletions_, &returned_}) {
        for (const auto& [name, row] : *rows) {
            const Table_definition table = local_->describe<Table>(name);
            undo_deletion(*local_, table, row);
            // Set back before the row may be sent again, as the version written for that has to
            // stay later than the upload.
            backdate_insert(*local_, table, row, moment_of_download(*local_, name));
            if (may_be_sent && rows == &deletions_)
                send_again_if_in_doubt_(replica, table, row);
            held.note_returned_row(table, row);
        }
    }
    // Nobody deleted these by themselves, so they go back to their state at the download and have
    // no deletion of their own to undo.
    for (const auto& [name, row] : moved_)
        revert_versions(*local_, local_->describe<Table>(name), moment_of_download(*local_, name),
                        row);
    if (!returned_.empty())
        held.return_new_parts();
    deleted_before.remove();
    transaction->commit();
}

// An upload that had no answer may have brought the deletion, or bring it yet.
void Unseen_work::send_again_if_in_doubt_(Sync_replica_definition& replica,
                                          const Table_definition& table, std::int64_t row) const {
    const Common::Date_time upload =
        local_->get_last_upload_time_(table.get_name(), Difference_from::last_upload);
    // Without an upload later than the last acknowledged one, none is open that could have carried
    // the deletion.
    if (upload <= local_->get_last_upload_time_(table.get_name(), unaccepted))
        return;
    const std::string oid = oid_column(table);
    // The time moves first, so that the update falls after the open upload. The update sets the id
    // to itself: no value changes, but the row is written again and so counts as an edit to be
    // sent.
    local_->get_connection_().move_transaction_time_past(upload);
    sql_of(*local_).run("update " + quote_bare_name(construct_table_view_name(table.get_name())) +
                            " set " + oid + " = " + oid + " where " + oid + " = ?",
                        row);
    supersede_unanswered_upload(replica, table.get_name());
}

} // namespace Vorl_runtimecore::Geodatabase
