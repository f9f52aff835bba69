#include "core/geodatabase/sync/overtaken_edits.h"

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/unseen_work.h"
#include "core/geodatabase/sync/upload_delta.h"
#include "core/geodatabase/sync/upload_trace.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr char data_field[] = "DATA";

// An Overtaken_table is one table of the replica, whose latest upload was named again.
class Overtaken_table {
public:
    Overtaken_table(const std::shared_ptr<Database>& local, const std::string& name,
                    const std::set<Guid>& rows)
        : local_(local), table_(local->open<Table>(name)), definition_(table_->describe()),
          rows_(find_rows(*local, definition_, rows)), replaced_(*table_) {
        const auto moment_of = [&](Difference_from from) {
            return local->get_last_upload_time_(name, from);
        };
        const Common::Date_time answered = moment_of(Difference_from::last_acknowledged_upload);
        former_moment_ = time_of_download(answered).to_julian_date();
        upload_moment_ = moment_of(Difference_from::last_upload).to_julian_date();
        is_unanswered_ = moment_of(Difference_from::last_upload) > answered;
    }

    bool is_unanswered() const { return is_unanswered_; }

    void read_answer(const std::shared_ptr<Database>& answer) {
        is_snapshot_ = for_each_row_of_(answer, [&](const Cursor& row, DataChangesDelta_type type) {
            const bool is_deleted = type == DataChangesDelta_type::deletes;
            there_[row.get_global_id()] =
                is_deleted ? Row_values() : entered_values(definition_, row);
        });
    }

    // To be called with the latest delta first, which is the answer if there is one.
    void restore_from(const std::shared_ptr<Database>& delta, bool is_answer) {
        for_each_row_of_(delta, [&](const Cursor& theirs, DataChangesDelta_type type) {
            const Guid id = theirs.get_global_id();
            const std::int64_t row = rows_.at(id);
            const auto former = version_(row, former_moment_);
            if (!former || former == version_(row, upload_moment_))
                return; // it is new, or was edited only after the upload
            const bool is_latest = listed_rows_.insert(id).second;
            if (type == DataChangesDelta_type::deletes) {
                if (is_latest)
                    restore_deletion_(id, row, *former);
            } else if (definition_.is_attachment_table_())
                restore_file_(theirs, id, row, *former);
            else
                restore_fields_(theirs, id, row, *former, is_answer);
        });
    }

    bool has_edits_since_upload() const {
        return table_->has_changes(Difference_from::last_upload);
    }

    bool has_restored() const { return has_restored_; }
    void report() const { replaced_.report(); }

private:
    // Those that may be concerned, as the service had them then. Returns whether all rows are
    // listed.
    bool for_each_row_of_(const std::shared_ptr<Database>& delta,
                          const std::function<void(const Cursor&, DataChangesDelta_type)>& visit) {
        bool is_snapshot = false;
        Catalog_delta_dataset catalog;
        catalog.open_catalog_delta_dataset(delta);
        for (const auto& [name, table, type] : catalog.get_delta_tables()) {
            if (!same_name(table, definition_.get_name()))
                continue;
            is_snapshot |= type == DataChangesDelta_type::data;
            const std::shared_ptr<Table> listed = delta->open<Table>(name);
            for (Cursor row = query_delta_table(*listed, *table_); row.next();) {
                if (rows_.contains(row.get_global_id()))
                    visit(row, type);
            }
        }
        return is_snapshot;
    }

    // The row as it is at the service after the upload; no values if it is deleted. An answer may
    // leave out what the upload itself has changed last, but a snapshot lacks only deleted rows.
    Row_values there_after_(const Guid& id, const Row_values& sent) const {
        const auto listed = there_.find(id);
        return listed != there_.end() ? listed->second : is_snapshot_ ? Row_values() : sent;
    }

    std::optional<std::int64_t> version_(std::int64_t row, double moment) const {
        return find_version(*local_, definition_, row, moment);
    }

    // No values for a row that does not exist then.
    Row_values values_at_(std::int64_t row, double moment) const {
        const auto version = version_(row, moment);
        if (!version)
            return {};
        Cursor found = query_version(*table_, *version);
        return found.next() ? entered_values(definition_, found) : Row_values();
    }

    // What the service may have had from here since the former moment. There may have been other
    // uploads without an answer, whose edits were undone here.
    std::vector<Row_values> values_until_upload_(std::int64_t row) const {
        std::vector<Row_values> values;
        for (const std::int64_t version :
             versions_between(*local_, definition_, row, former_moment_, upload_moment_)) {
            Cursor found = query_version(*table_, version);
            if (found.next())
                values.push_back(entered_values(definition_, found));
        }
        return values;
    }

    void copy_(const Cursor& theirs, std::int64_t row, const Row_copier::Names& fields) {
        local_->get_connection_().move_transaction_time_past(
            local_->get_last_upload_time_(definition_.get_name(), Difference_from::last_upload));
        Row_copier copier(*table_, theirs, Row_copier::Mode::update, Row_copier::Pace::row_by_row,
                          fields);
        copier.copy_row(row);
        copier.finish();
        has_restored_ = true;
    }

    // The upload has brought the row back only for values that somebody else had entered.
    void restore_deletion_(const Guid& id, std::int64_t row, std::int64_t former_version) {
        const auto present = version_(row, latest_moment);
        const Row_values sent = values_at_(row, upload_moment_);
        if (!present || present != version_(row, upload_moment_) ||
            there_after_(id, sent).empty() ||
            !takes_back_all_values(*local_, definition_, former_version, *present))
            return;
        table_->delete_rows_({row}, true);
        has_restored_ = true;
    }

    // Once the upload is acknowledged, the next edits start from what it has sent.
    void note_restored_(std::int64_t row, std::int64_t former_version,
                        const Row_copier::Names& fields) {
        note_restored_values(*local_, definition_, former_version, row, fields);
        if (const auto sent = version_(row, upload_moment_))
            note_restored_values(*local_, definition_, *sent, row, fields);
    }

    // When the service had these values of a row.
    enum class Time { unknown, before_upload, after_upload };

    // An earlier delta may be older than the upload's effect, or younger if the upload was named
    // before. `uploaded` has all that the service may have had from here.
    Time time_of_(const Row_values& listed, const Row_values& former, const Row_values& sent,
                  const std::vector<Row_values>& uploaded) const {
        int changed = 0, unchanged = 0;
        for (const auto& [field, value] : listed) {
            if (sent.at(field) == former.at(field))
                continue;
            ++(value == former.at(field) ? unchanged : changed);
            const auto has_value = [&](const Row_values& values) {
                return values.at(field) == value;
            };
            if (value == sent.at(field) && is_distinctive(*definition_.find_field(field)) &&
                std::ranges::count_if(uploaded, has_value) == 1)
                return Time::after_upload;
        }
        return unchanged > 0 && changed == 0 ? Time::before_upload : Time::unknown;
    }

    // A field that both sides have changed stays as it was sent last, unless its former value has
    // been put back here since, or it was not entered here. The latest delta that tells of others'
    // value counts, even if that is the former one.
    void restore_fields_(const Cursor& theirs, const Guid& id, std::int64_t row,
                         std::int64_t former_version, bool is_answer) {
        const Row_values former = values_at_(row, former_moment_),
                         sent = values_at_(row, upload_moment_),
                         own = values_at_(row, latest_moment), there = there_after_(id, sent);
        if (there.empty() || sent.empty() || own.empty())
            return; // whoever has deleted it has not kept the others' values either
        const std::vector<Row_values> uploaded = values_until_upload_(row);
        const std::int64_t present_version = version_(row, latest_moment).value();
        const Row_values listed = entered_values(definition_, theirs);
        const Time time = is_answer ? Time::unknown : time_of_(listed, former, sent, uploaded);
        Row_copier::Names lost;
        bool is_replaced = false;
        for (const auto& [field, value] : listed) {
            const auto is_from_here = [&](const Row_value& other) {
                return std::ranges::any_of(
                    uploaded, [&](const Row_values& values) { return values.at(field) == other; });
            };
            const Row_value& present = own.at(field);
            if ((is_from_here(value) && time != Time::before_upload) ||
                !settled_fields_.emplace(id, field).second || time == Time::after_upload ||
                value == former.at(field) || value == present || !there.contains(field))
                continue;
            const bool is_overtaken = is_from_here(there.at(field));
            const bool is_others =
                present == former.at(field) ||
                takes_back_sent_value(*local_, definition_, former_version, present_version, field);
            if (is_others &&
                (is_overtaken || (there.at(field) == value && sent.at(field) != present)))
                lost.insert(field);
            else
                is_replaced |= is_overtaken;
        }
        if (!lost.empty()) {
            copy_(theirs, row, lost);
            note_restored_(row, former_version, lost);
        }
        if (is_replaced)
            replaced_.note_pending(theirs, row, former_version);
    }

    // As after any download, theirs keeps its id, and the one from here becomes new.
    void restore_file_(const Cursor& theirs, const Guid& id, std::int64_t row,
                       std::int64_t former_version) {
        const Row_value data(theirs[data_field], {});
        if (values_at_(row, former_moment_).at(data_field) == data)
            settled_files_.insert(id); // somebody may have taken back what earlier deltas have
        const auto present = version_(row, latest_moment);
        const bool is_others =
            present &&
            takes_back_sent_value(*local_, definition_, former_version, *present, data_field);
        if (is_others && values_at_(row, latest_moment).at(data_field) == data)
            settled_files_.insert(id);
        for (Cursor own =
                 table_->query_({data_field, oid_column(definition_) + " = " + std::to_string(row)},
                                quote_name(definition_.get_name()), true);
             own.next();) {
            if (Row_value(own[data_field], {}) == data)
                return; // from here, or as it was before
        }
        if (!settled_files_.insert(id).second)
            return; // they have replaced it again since
        const Row_values sent = values_at_(row, upload_moment_),
                         own = values_at_(row, latest_moment), there = there_after_(id, sent);
        const bool is_as_sent = sent.empty() || there.empty()
                                    ? sent.empty() == there.empty()
                                    : there.at(data_field) == sent.at(data_field);
        if (!is_as_sent || !has_owner_at(*local_, definition_, row, former_moment_))
            return;
        const Row_copier::Names content{"ATT_NAME", "CONTENT_TYPE", "DATA_SIZE", data_field};
        Row_values file = values_at_(row, former_moment_);
        if (own.empty()) {
            for (const std::string& field : content)
                file[field] = Row_value(theirs[field], {});
            if (!has_file_(file))
                table_->insert(file);
            has_restored_ = true;
        } else {
            if (own.at(data_field) != file.at(data_field) && !is_others)
                table_->insert(own);
            copy_(theirs, row, content);
            note_restored_(row, former_version, content);
        }
        if (!is_others)
            replaced_.note_file(row, !own.empty());
    }

    bool has_file_(const Row_values& file) const {
        for (Cursor row = table_->query(
                 {"", "DATA_SIZE = " + std::to_string(file.at("DATA_SIZE").get_integer())});
             row.next();) {
            if (entered_values(definition_, row) == file)
                return true;
        }
        return false;
    }

    const std::shared_ptr<Database>& local_;
    const std::shared_ptr<Table> table_;
    const Table_definition definition_;
    const std::map<Guid, std::int64_t> rows_; // that may be concerned, with their object ids
    Replaced_edits replaced_;
    double former_moment_ = 0, upload_moment_ = 0;
    bool is_unanswered_ = false;
    bool has_restored_ = false;
    std::map<Guid, Row_values> there_; // what the answer lists
    bool is_snapshot_ = false;         // the answer
    std::set<Guid> listed_rows_;
    std::set<std::pair<Guid, std::string>> settled_fields_;
    std::set<Guid> settled_files_;
};

// Others may have brought back what the upload brings back, too.
void restore_former_rows(Database& local, const std::shared_ptr<Database>& delta) {
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    restore_former_rows(local, *delta, catalog);
}

// An upload that deletes what others have worked on is not named. But the row may have been deleted
// after that was made, and so with the values that it went over.
bool return_rows_deleted_since(const std::shared_ptr<Database>& local, Database& delta) {
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta.shared_from_this());
    Unseen_work work(local);
    Sync_replica_definition replica = local->get_sync_replica_definition_();
    work.read(delta, catalog, replica);
    work.return_rows(replica, false);
    return work.any();
}

} // namespace

bool restore_overtaken_edits(const std::shared_ptr<Database>& local,
                             const std::vector<std::shared_ptr<Database>>& earlier,
                             const std::shared_ptr<Database>& answer) {
    const auto transaction = local->start_transaction();
    bool any = false;
    if (answer)
        restore_former_rows(*local, answer);
    for (const std::shared_ptr<Database>& delta : earlier) {
        restore_former_rows(*local, delta);
        any |= return_rows_deleted_since(local, *delta);
    }
    const std::set<Guid> rows = rows_replaced_by_upload(*local);
    for (const Table_definition& definition : tracked_tables(*local)) {
        Overtaken_table table(local, definition.get_name(), rows);
        if (!table.is_unanswered())
            continue;
        if (earlier.empty() && !table.has_edits_since_upload())
            continue;
        if (answer) {
            table.read_answer(answer);
            table.restore_from(answer, true);
        }
        for (auto delta = earlier.rbegin(); delta != earlier.rend(); ++delta)
            table.restore_from(*delta, false);
        table.report();
        any |= table.has_restored();
    }
    transaction->commit();
    return any;
}

} // namespace Vorl_runtimecore::Geodatabase
