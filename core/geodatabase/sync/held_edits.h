#pragma once

// Edits that are held stay pending, but no upload carries them until somebody changes their rows.
// These are files that the service has refused, which are too large to be sent in vain, rows that
// it has deleted, which stay for the sake of pending edits that belong to them, and disputed rows:
// it may have had their edits, and somebody else has changed the same values there since. Postponed
// edits only wait for the upload after the one that leaves them out.

#include "core/geodatabase/sync/sync_records.h"
#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

using Rows_by_table = std::map<std::string, std::set<std::int64_t>, iless>;

// Held_edits keeps their list, in a table of the geodatabase that is made with the first of them.
// All ids are object ids.
class Held_edits {
public:
    explicit Held_edits(Database& database);

    // Those of this table that are still unchanged, but for disputed ones. A file that was refused
    // together with its new feature, or because the service has none, is free again when that is
    // changed or accepted.
    std::set<std::int64_t> rows_of(const Table_definition& table);

    // Whether the row is sent only once somebody changes it, or saves it as it is.
    bool waits_for_change(const Table_definition& table, std::int64_t row) {
        return rows_and_disputed_rows_of_(table).contains(row);
    }

    // Those of them that are sent or dropped together with the rows that they are parts of.
    std::set<std::int64_t> parts_of(const Table_definition& table);

    // Has an attachment that was replaced here be one of its own, which the service has yet to get.
    // Returns its global id.
    Guid make_new_file(const Table_definition& attachments, std::int64_t row);

    // Has the row count as edited since the moment, although it was not.
    void make_edited(const Table_definition& table, std::int64_t row, double moment);

    // The present version of an attachment whose insert or update the service refused.
    void hold_file(const Table_definition& attachments, const Sync_error& refusal);

    // An update of a feature that is not to be sent unasked. A change of the row frees it
    // only once somebody has been told of the dispute. Without certainty, nobody knows whether
    // somebody else has changed the same values.
    void hold_disputed_row(const Table_definition& table, std::int64_t row, bool is_certain = true);

    // Somebody has deleted the row here, and it is back for what others have done to it meanwhile.
    // Nothing is held, but the list tells of it once.
    void note_returned_row(const Table_definition& table, std::int64_t row);

    // Whether nobody has been told so, or has changed it since. Then nobody here wants the row.
    bool is_only_returned(const Table_definition& table, std::int64_t row);

    // These two enclose the service's edits of such rows, which do not count for that.
    void note_edits_of_returned_rows();
    void pass_over_edits_of_returned_rows();

    // Somebody has read the list. Whoever changes a disputed row from now on means to send it.
    void note_told();

    // A row without edits of its own that the service has deleted. It counts as new from now on.
    void hold_deleted_row(const Table_definition& table, std::int64_t row);

    // The service has deleted this row together with the one that it is a part of, and that one
    // stays here. The part goes with it: to the service, once that has or is sent its owner, or
    // away. `owner_version` is the owner's present version.
    void hold_part(const Table_definition& table, std::int64_t row, std::int64_t owner_version);

    // The service has deleted a row with edits of its own. It counts as new from now on, and is not
    // held. If it is deleted here too, nothing of it remains, and the result is false.
    bool note_deletion(const Table_definition& table, std::int64_t row);

    // Rows that the service had deleted, and which were kept here until somebody has deleted them,
    // too. Those of attachments are not among them.
    std::set<std::int64_t> rows_given_up(const Table_definition& table);
    bool has_rows_given_up();

    // Lets go those of these parts that are here only because their features were kept.
    void drop_kept_parts(const Table_definition& table, const std::set<Guid>& parts);

    // The service has this feature anew, and may have refused its files for want of it.
    void free_files_of(const Table_definition& table, std::int64_t row);

    // All rows that an upload leaves out: those that are held, and those whose edits follow from
    // deletions that the service has yet to accept.
    std::set<std::int64_t> rows_to_leave_out(const Table_definition& table);

    // Those that were deleted because what they are parts of was, whether or not the service has
    // accepted that by now. There may be others that are not deleted.
    std::set<std::int64_t> rows_deleted_with_owners(const Table_definition& table);

    // Those of these rows, none of which is deleted here, that the service has.
    Table::Ids rows_deleted_at_service(const Table_definition& table, const Table::Ids& rows);

    // These rows are about to be deleted along with the rows that they are parts of. The service
    // can never give back those that it has not had, so they are noted. `return_new_parts` undoes
    // the deletion of each whose owner is there again, as after an undo or a refused deletion.
    void note_new_parts(const Table_definition& table, const Table::Ids& rows);
    bool is_new_part(const Table_definition& table, std::int64_t row);

    // The service has the part, and so its deletion is one like any other.
    void forget_new_part(const Table_definition& table, std::int64_t row);
    void return_new_parts();

    // Whether a deleted row was last a part of one that is here, and of none that is deleted.
    bool has_returned_owner(const Table_definition& table, std::int64_t row);

    // What the service has sent makes for an edit or a deletion of this row, and another upload is
    // to take that along.
    void note_free_edit(const Table_definition& table, std::int64_t row);

    // The upload that is about to be made leaves these rows, and no others, for the next one.
    void postpone(const Rows_by_table& rows);

    // Those that the upload of this generation has left so.
    std::set<std::int64_t> postponed_rows(std::int64_t generation, const std::string& table);
    bool has_postponed_edits(std::int64_t generation);

    // An upload has left out those rows of these tables. What is free goes with it.
    void note_upload(const std::vector<std::string>& tables, std::int64_t generation);
    std::set<std::int64_t> left_out_of(std::int64_t generation, const std::string& table);

    // Whether an upload has left out rows that are free.
    bool has_free_rows();

    // Lets go the deleted rows to which no pending edit belongs any more, and files whose features
    // neither side has. Returns whether there were any. Rows that the service has again, as its
    // answer to an upload tells, stay until that is applied: it lacks what the upload has added to
    // them.
    bool drop_deleted_rows(bool is_delta_applied = false);

    // Forgets the rows that were given up, with all that has gone with them. To be called when
    // nobody has brought any of them back, or all that is back is applied.
    void forget_discarded_rows();

    // All that is held, with the service's reasons. Attachments name their features.
    std::vector<Sync_error> list();

private:
    void create_table_();
    std::vector<std::pair<std::string, std::int64_t>> returned_rows_();
    std::set<std::int64_t> rows_and_disputed_rows_of_(const Table_definition& table);
    void drop_parts_of_(const Table_definition& owner, std::int64_t row);
    void drop_part_(const Table_definition& table, std::int64_t row);
    void make_new_(const Table_definition& table, std::int64_t row);
    void restamp_(const Table_definition& table, std::int64_t row);
    bool is_known_and_edited_(const Table_definition& table, std::int64_t row);
    std::set<std::int64_t> discarded_rows_(const Table_definition& table);
    void forget_lost_parts_();
    bool drop_lost_files_(const Table_definition& attachments);
    void set_parent_version_(const Table_definition& table, std::int64_t row, std::int64_t version);

    Database& database_;
    bool is_stored_;
};

// The service has taken the latest upload of these tables, but has refused some rows, and is
// missing others without a verdict. Those stay pending, and what belongs to the new ones among them
// does too.
void acknowledge_upload(Database& database, const std::vector<std::string>& tables,
                        const std::vector<Sync_error>& refusals, const Rows_by_table& missing = {});

// Whether any of these rows has been edited since the latest upload.
bool has_edits_since_upload(Database& database, const std::vector<Sync_error>& records);

// Whether the answer to the upload of this generation has left edits pending that neither these
// records nor held edits explain, by their own rows or by what those belong to. The service may
// have them, or would take them now.
bool has_unexplained_edits(Database& database, std::int64_t generation,
                           const std::vector<Sync_error>& records);

// Says so in the reasons of those whose rows belong to others that the service lacks.
void explain_dependents(Database& database, std::vector<Sync_error>& records);

// The rows that others with pending edits are parts of, directly or not.
Rows_by_table rows_with_pending_dependents(Database& database);

// The moment to which edits move that an answer leaves pending: just after every upload so far.
std::int64_t requeue_moment(const Sync_state& state, std::int64_t generation = 0);

} // namespace Vorl_runtimecore::Geodatabase
