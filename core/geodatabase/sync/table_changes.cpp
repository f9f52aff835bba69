// The members of Table that read and remove the versions of its rows.

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geodatabase/tables/stated_extent.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Whether the row of the unnamed version has an attachment that was edited after a parameter. One
// that was added and deleted since then leaves nothing to upload.
std::string has_edited_attachment(const Table_definition& table,
                                  const Attachment_manager& attachments, int parameter) {
    const std::string name = attachments.get_attachment_table_name();
    const std::string moment = '?' + std::to_string(parameter);
    // With the parameter at 10, a version from 11 to 13 does not count, as it came and went in
    // between. One from 11 on counts, and so does one from 4 to 12, which was there at that moment
    // and has been replaced or deleted since.
    return "exists (select 1 from " + quote_name(name) + " where " +
           qualify(table.get_name(), attachments.get_primary_key()) + " = " +
           qualify(name, attachments.get_foreign_key()) + " and (" + edited_filter(parameter) +
           ") and (gdb_from_date <= " + moment + " or gdb_to_date = " + infinite_date + "))";
}

// Of the version A. No fields stand for all.
std::string select_list(const std::vector<std::string>& fields) {
    std::string columns;
    for (const std::string& field : fields)
        columns += (columns.empty() ? "" : ", ") + qualify("A", field);
    return columns.empty() ? "*" : columns;
}

std::int64_t count_changes(Table& table, Difference_type type, Common::Date_time moment) {
    Sqlite_rs::Statement count =
        sql_of(*table.open_database_())
            .query("select count(*) from " + quote_name(table.describe().get_name()) + " A where " +
                       change_condition(table.describe(), type),
                   moment.to_julian_date());
    // A count without grouping always gives exactly one row, so the result of the step needs no
    // check.
    count.step();
    return count[0].integer();
}

} // namespace

// Turns the caller's choice into the moment that all the queries below compare with. Any choice
// but given_moment ignores `moment` and takes the upload time that the database has for this
// table.
Common::Date_time Table::get_query_moment(Difference_from from, const Moment& moment) const {
    Database& database = *open_database_();
    if (!definition_.get_change_tracked())
        throw Change_tracking_not_enabled_exception("", this_library);
    if (from != Difference_from::given_moment)
        return database.get_last_upload_time_(definition_.get_name(), from);
    // A given moment may equal the last acknowledged upload but not precede it, and a missing one
    // is refused as well. The inner call asks for another kind of moment, so it does not come back
    // to this line.
    if (!moment || *moment < get_query_moment(Difference_from::last_acknowledged_upload))
        throw Invalid_date_exception("", this_library);
    return *moment;
}

bool Table::has_changes(Difference_from from, const Moment& moment) {
    const Common::Date_time since = get_query_moment(from, moment);
    using enum Difference_type;
    // Stops at the first kind of change that is found. The moment was determined once, so all
    // kinds are measured against the same one.
    return std::ranges::any_of(std::array{inserted, updated, deleted}, [&](Difference_type type) {
        return get_table_has_changed(database_, definition_, type, since);
    });
}

Difference_cursor Table::get_inserted_rows(Difference_from from, const Moment& moment,
                                           bool parent_ids) {
    return get_changes_(Difference_type::inserted, get_query_moment(from, moment), parent_ids);
}

Difference_cursor Table::get_changed_rows(Difference_from from, const Moment& moment,
                                          bool parent_ids) {
    return get_changes_(Difference_type::updated, get_query_moment(from, moment), parent_ids);
}

Difference_cursor Table::get_deleted_rows(Difference_from from, const Moment& moment,
                                          bool parent_ids) {
    return get_changes_(Difference_type::deleted, get_query_moment(from, moment), parent_ids);
}

// As with the other two counts, the moment is determined before the query is built, so a table
// without change tracking throws instead of giving 0.
std::int64_t Table::get_inserted_rows_count(Difference_from from, const Moment& moment) {
    return count_changes(*this, Difference_type::inserted, get_query_moment(from, moment));
}

std::int64_t Table::get_changed_rows_count(Difference_from from, const Moment& moment) {
    return count_changes(*this, Difference_type::updated, get_query_moment(from, moment));
}

std::int64_t Table::get_deleted_rows_count(Difference_from from, const Moment& moment) {
    return count_changes(*this, Difference_type::deleted, get_query_moment(from, moment));
}

// Builds one select in which A is the version that the condition picks for this type. Updated rows
// get their former values beside the present ones, and attachments get the object id of their
// feature on request. The moment is ?1 throughout, however often it occurs, because get_rows_
// binds only that.
Difference_cursor Table::get_changes_(Difference_type type, Common::Date_time moment,
                                      bool parent_ids) {
    const std::string name = quote_name(definition_.get_name()), oid = oid_column(definition_);
    std::string columns = select_fields(definition_, "A.", ""), source = name + " A";
    // Old is the version that was valid at the moment: for a moment of 10, one from 4 to 12 when A
    // began at 12. Its columns carry the qualifier, as both versions have the same field names.
    if (type == Difference_type::updated) {
        columns +=
            ", " + select_fields(definition_, "Old.", Change_tracking::GDB_ORIGINAL_QUALIFIER);
        // By its key, so that SQLite seeks no second match for a row that was reverted meanwhile.
        source += " cross join " + name +
                  " Old on Old.gdb_archive_oid = (select gdb_archive_oid from " + name +
                  " B where B." + oid + " = A." + oid +
                  " and B.gdb_from_date <= ?1 and B.gdb_to_date > ?1)";
    }
    // These attachments refer to their feature by REL_GLOBALID alone, so its object id has to be
    // looked up in the base table.
    if (parent_ids && definition_.is_attachment_table_() &&
        !definition_.find_field("REL_OBJECTID")) {
        const Table_definition base =
            database_->describe<Table>(definition_.get_attachment_base_table_());
        columns += ", Base." + oid_column(base) + " as REL_OBJECTID";
        source += " cross join " + quote_name(base.get_name()) + " Base on A.REL_GLOBALID = Base." +
                  quote_name(base.get_field_name(Value_type::global_id));
        // A tracked base table holds several versions of a feature, and without this an attachment
        // would come once for each. An attachment whose feature has no present version is left
        // out.
        if (base.get_change_tracked())
            source += std::string(" and Base.gdb_to_date = ") + infinite_date;
    }
    return get_rows_("select " + columns + " from " + source + " where " +
                         change_condition(definition_, type),
                     moment, type);
}

Cursor Table::get_all_edited_rows_(Difference_from from, const Moment& moment,
                                   const std::vector<std::string>& fields,
                                   const std::vector<Guid>& global_ids) {
    // Comes before the SQL is put together, so that a refused moment throws before a temporary
    // table is created.
    const Common::Date_time since = get_query_moment(from, moment);
    std::string sql = "select " + select_list(fields) + " from " +
                      quote_name(definition_.get_name()) + " A where " +
                      edited_condition(definition_);
    // An empty list means no restriction, not an empty result.
    if (!global_ids.empty())
        sql += " and A." + quote_name(definition_.get_field_name(Value_type::global_id)) +
               " in (select guid from " + create_temp_table(database_, global_ids) + ")";
    return get_rows_(std::move(sql), since, Difference_type::updated);
}

Difference_cursor Table::get_deleted_rows_(Difference_from from, const Moment& moment,
                                           std::vector<std::string> fields) {
    std::erase(fields, "");
    // The object id is always selected, so the list is never empty here. A call without fields
    // gets the id alone, and not all columns as in get_all_edited_rows_.
    fields.push_back(definition_.get_field_name(Value_type::object_id));
    return get_rows_("select " + select_list(fields) + " from " +
                         quote_name(definition_.get_name()) + " A where " +
                         change_condition(definition_, Difference_type::deleted),
                     get_query_moment(from, moment), Difference_type::deleted);
}

// The SQL that comes here must use ?1 for the moment and have no other parameters, since nothing
// else is bound.
Difference_cursor Table::get_rows_(std::string sql, Common::Date_time moment,
                                   Difference_type type) {
    std::unique_ptr<Database_command> command = create_command_();
    command->set_sql(std::move(sql));
    command->prepare(Database_command::Type::select);
    command->bind(1, moment.to_julian_date());
    return {definition_.get_name(), std::move(command), moment.to_julian_date(), type};
}

bool Table::is_edited(std::int64_t id, const Moment& since) {
    Database& database = *open_database_();
    // Without change tracking the answer is simply no, whereas get_query_moment throws.
    if (!definition_.get_change_tracked())
        return false;
    // Prepared at the first call and kept for later ones. Its text has a third parameter only if
    // there are attachments, which is why the same test guards the binding below.
    if (!is_edited_command_) {
        std::unique_ptr<Database_command> command = database.create_database_command_();
        command->set_sql(
            "select 1 from " + quote_name(definition_.get_name()) + " where " +
            oid_column(definition_) + " = ?1 and (" + edited_filter(2) +
            (attachments_ ? " or " + has_edited_attachment(definition_, *attachments_, 3) : "") +
            ")");
        command->prepare(Database_command::Type::select);
        // Kept only after it has been prepared, so a failure leaves nothing half done and the next
        // call tries again.
        is_edited_command_ = std::move(command);
    }
    const auto moment_of = [&](const std::string& table) {
        return database.get_last_upload_time_(table, Difference_from::last_acknowledged_upload)
            .to_julian_date();
    };
    is_edited_command_->bind(1, id < 0 ? check_negative_id(id) : id);
    // A given `since` counts for the row itself. Its attachments are in a table with an upload
    // time of its own, and are measured against that in either case.
    is_edited_command_->bind(2,
                             since ? since->to_julian_date() : moment_of(definition_.get_name()));
    if (attachments_)
        is_edited_command_->bind(3, moment_of(attachments_->get_attachment_table_name()));
    const bool edited = is_edited_command_->next();
    // A statement that is not reset would keep its read open, and this one outlives the call. The
    // answer has been taken before.
    is_edited_command_->reset();
    return edited;
}

// The undone edits, the extent and the state of the replica change in one transaction. If they
// came apart, the replica could still name an upload whose edits are no longer here.
void Table::revert_changes(Difference_from from, const Moment& moment) {
    const auto transaction = open_database_()->start_transaction();
    undo_edits(*database_, definition_, get_query_moment(from, moment).to_julian_date());
    // Comes after the undoing, because the extent has to fit the rows that are left.
    state_extent_anew(*this);
    extent_stamp_ = {};
    if (database_->belongs_to_replica_(definition_.get_name()) &&
        !database_->determine_if_has_local_replica_())
        database_->change_replica_([&](Sync_replica_definition& replica) {
            supersede_unanswered_upload(replica, definition_.get_name());
        });
    transaction->commit();
}

Table::Ids Table::delete_non_edited_rows(const Moment& since) {
    constexpr auto acknowledged = Difference_from::last_acknowledged_upload;
    const auto transaction = open_database_()->start_transaction();
    // The argument of value_or is evaluated even if `since` has a value, so a table without change
    // tracking throws in both cases. A given `since` is not compared with the last upload here.
    const double moment = since.value_or(get_query_moment(acknowledged)).to_julian_date();
    // Works on versions, not on whole rows: each version that the filter does not count as edited
    // goes, unless its row has an edited attachment. An id that is returned means that at least
    // one version of that row was deleted.
    Sqlite_rs::Statement remove =
        sql_of(*database_)
            .query("delete from " + quote_name(definition_.get_name()) + " where not (" +
                       edited_filter(1) + ")" +
                       (attachments_
                            ? " and not " + has_edited_attachment(definition_, *attachments_, 2)
                            : "") +
                       " returning " + oid_column(definition_),
                   moment);
    // The second parameter exists only if the attachment condition was added above.
    if (attachments_)
        remove.bind(2, database_->get_last_upload_time_(get_attachment_table_name(), acknowledged)
                           .to_julian_date());
    Ids ids;
    // Stepping to the end completes the statement before the attachments get their turn.
    while (remove.step())
        ids.push_back(remove[0].integer());
    std::ranges::sort(ids);
    // A row that lost two versions was returned twice: 7, 3, 7 is sorted to 3, 7, 7 and ends as 3,
    // 7. The sorting has to come first, as only neighbours are compared.
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    // The attachments are not told `since`. They go within the same transaction, so a failure here
    // brings back the deleted rows as well.
    if (attachments_)
        attachments_->delete_non_edited_rows();
    transaction->commit();
    return ids;
}

// Trims the attachments together with their table, so that a failure in either leaves both
// histories as they were.
void Table::trim_history() {
    const auto transaction = open_database_()->start_transaction();
    trim_table_history(database_, definition_);
    if (attachments_)
        attachments_->trim_history();
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase
