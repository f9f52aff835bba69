#include "core/geodatabase/sync/download_delta.h"

#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/arriving_rows.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/deletion_effects.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/id_map.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/unseen_work.h"

#include <boost/uuid/uuid_hash.hpp>

#include <unordered_map>
#include <unordered_set>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr std::size_t rows_deleted_at_once = 20'000;

constexpr char pending_edits_text[] =
    "There are pending edits on the feature. This feature will not be synchronized.";

template <class... Classes>
bool is_one_of(const Common::Exception& error) {
    return (dynamic_cast<const Classes*>(&error) || ...);
}

// Going on after these would pass over sound data, which the service never sends again.
bool is_storage_failure(const Common::Exception& error) {
    using namespace Common;
    return is_one_of<Sqlite_full_exception, Sqlite_ioerr_exception, Sqlite_nomem_exception,
                     Sqlite_busy_exception, Sqlite_abort_exception, Sqlite_readonly_exception,
                     Sqlite_cantopen_exception, Sqlite_interrupt_exception>(error);
}

bool is_fault_of_row(const Common::Exception& error) {
    using namespace Common;
    return !is_storage_failure(error) &&
           !is_one_of<Sqlite_corrupt_exception, Sqlite_locked_exception>(error);
}

bool are_identical(Sqlite_rs::Value one, Sqlite_rs::Value other) {
    if (one.is_number() && other.is_number())
        return one.real() == other.real() && one.integer() == other.integer();
    if (one.storage() != other.storage())
        return false;
    return one.is_null() || (one.is_text() ? one.text() == other.text()
                                           : std::ranges::equal(one.blob(), other.blob()));
}

// Null if the table has none, or a local one.
std::shared_ptr<Geometry::Spatial_reference> reference_of(const Table& table) {
    const Field_definition* const shape = table.describe().find_field(Value_type::geometry);
    const auto reference = shape ? shape->get_spatial_reference() : nullptr;
    return reference &&
                   reference->get_coordinate_system_type() != Geometry::Spatial_reference::local
               ? reference
               : nullptr;
}

bool needs_conversion(const Table& sent, const Table& own) {
    const auto theirs = reference_of(sent), ours = reference_of(own);
    return theirs && ours && !theirs->equal_horizontal(*ours);
}

// The global ids of rows that the service has deleted, but which are kept here, or have come back
// there. What was deleted as a part of them is kept too.
using Kept_rows = std::set<Guid>;

void for_each_class_of(Database& local, const std::string& table,
                       const std::function<void(const Relationship_class_definition&)>& visit) {
    Catalog_dataset_base& catalog = *local.get_catalog_dataset_();
    if (!catalog.item_exists({Item_type::table, table}))
        return;
    catalog.for_each_relationship_class({Item_type::table, table},
                                        [&](const Relationship_class_definition& relationship) {
                                            visit(relationship);
                                            return false;
                                        });
}

double moment_of_download(Database& local, const std::string& table) {
    return time_of_download(
               local.get_last_upload_time_(table, Difference_from::last_acknowledged_upload))
        .to_julian_date();
}

// Gives these deleted rows the service's values, and undoes the deletions of all that was deleted
// as a part of them. The service has the parts too, and tells of none that nobody has changed.
void restore_with_parts(Database& local, const std::string& table, const Table::Ids& ids) {
    std::vector<std::pair<std::string, std::int64_t>> rows;
    for (const std::int64_t id : ids)
        rows.emplace_back(table, id);
    Rows_by_table deleted_parts;
    for (std::size_t next = 0; next < rows.size(); ++next) {
        const auto [name, row] = rows[next];
        for_each_class_of(local, name, [&](const Relationship_class_definition& relationship) {
            const std::string& destination = relationship.get_destination_table();
            if (!same_name(relationship.get_origin_table(), name) ||
                !relationship.get_composite() || relationship.requires_table_())
                return;
            const Table_definition owners = local.describe<Table>(name),
                                   parts = local.describe<Table>(destination);
            if (!parts.get_change_tracked())
                return;
            const auto [deleted, is_first] = deleted_parts.try_emplace(destination);
            if (is_first)
                deleted->second = Held_edits(local).rows_deleted_with_owners(parts);
            for (Sqlite_rs::Statement part = sql_of(local).query(
                     "select p." + oid_column(parts) + " from " + quote_name(name) + " o join " +
                         quote_name(destination) + " p on " +
                         qualify("p", relationship.get_origin_foreign_key()) + " = " +
                         qualify("o", relationship.get_origin_primary_key()) + " where o." +
                         oid_column(owners) +
                         " = ?1 and o.gdb_from_date <= ?2 and o.gdb_to_date > ?2"
                         " and p.gdb_from_date <= ?3 and p.gdb_to_date > ?3",
                     row, moment_of_download(local, name), moment_of_download(local, destination));
                 part.step();) {
                const std::int64_t id = part[0].integer();
                if (deleted->second.erase(id) > 0 && !find_version(local, parts, id, latest_moment))
                    rows.emplace_back(destination, id);
            }
        });
    }
    for (std::size_t next = 0; next < rows.size(); ++next) {
        const auto& [name, row] = rows[next];
        const Table_definition definition = local.describe<Table>(name);
        if (next < ids.size())
            revert_versions(local, definition, moment_of_download(local, name), row);
        else
            undo_deletion(local, definition, row);
    }
}

// A Dataset_download applies the delta tables of one dataset. While it lives, what is written is
// dated at the table's last acknowledged upload.
class Dataset_download {
public:
    Dataset_download(const std::shared_ptr<Database>& local, const Sync_replica_definition& replica,
                     const std::string& name, Row_copier::Pace pace, Kept_rows& kept,
                     std::vector<Sync_error>& errors)
        : local_(local), table_(local->open<Table>(name)), name_(table_->describe().get_name()),
          global_id_(table_->describe().get_field_name(Value_type::global_id)),
          object_id_(table_->describe().get_field_name(Value_type::object_id)), errors_(errors),
          kept_(kept), pace_(pace),
          continue_on_error_(replica.is_per_layer() && pace == Row_copier::Pace::row_by_row) {
        if (global_id_.empty())
            throw Field_not_found_exception(name_ + " has no global id", this_library);
        const Sync_dataset_definition* const dataset = replica.find_sync_dataset(name);
        is_attachment_ = dataset && dataset->is_attachment;

        constexpr auto acknowledged = Difference_from::last_acknowledged_upload;
        for (Cursor row =
                 table_->get_all_edited_rows_(acknowledged, {}, {global_id_, object_id_}, {});
             row.next();)
            pending_.emplace(row.get_global_id(), row[object_id_].as<std::int64_t>());
        if (!is_attachment_) {
            // Nobody has edited these here. The service may have them again.
            held_ = held_edits_.rows_of(table_->describe());
            std::erase_if(pending_, [&](const auto& row) { return held_.contains(row.second); });
        }
        initialize_oid_for_base_table(local_, name_, object_id_);
        next_id_ = generate_oid_for_base_table(local_, name_);

        const Common::Date_time answered = table_->get_query_moment(acknowledged);
        is_unanswered_ = table_->get_query_moment(Difference_from::last_upload) > answered;
        time_ = time_of_download(answered);
        table_->use_last_upload_as_transaction_time(true);
        local_->get_connection_().set_last_upload_time(time_);
    }

    Dataset_download(const Dataset_download&) = delete;
    ~Dataset_download() { table_->use_last_upload_as_transaction_time(false); }

    void apply(Table& delta_table, DataChangesDelta_type type) {
        type_ = type;
        if (is_attachment_ && type != DataChangesDelta_type::deletes)
            spare_files_(delta_table);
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
        if (changed_deletions_.empty())
            return;
        const Table_definition& table = table_->describe();
        const double moment = time_.to_julian_date();
        const std::set<std::int64_t> waiting = rows_awaiting_deletions(*local_, table);
        Table::Ids moved;
        for (const std::int64_t row : changed_deletions_) {
            if (deleted_with_owners_->contains(row) &&
                (has_owner_at(*local_, table, row, moment) ||
                 (arrived_parts_.contains(row) && !waiting.contains(row))))
                moved.push_back(row);
        }
        restore_with_parts(*local_, name_, moved);
    }

    void report_replaced_edits() const { replaced_.report(); }

private:
    // Nobody's file goes because two people have replaced the same one, or one of them has deleted
    // what the other has replaced. What was replaced here becomes a new attachment beside theirs,
    // and theirs outlasts a deletion by somebody who has not seen it.
    void spare_files_(Table& sent) {
        if (pending_.empty())
            return;
        const Table_definition& table = table_->describe();
        const std::string data = table.get_field_name(Value_type::blob);
        const std::set<std::int64_t> gone = held_edits_.rows_deleted_with_owners(table);
        const double moment = time_.to_julian_date();
        std::vector<std::pair<Guid, std::int64_t>> edited;
        for (Cursor rows = sent.query({quote_name(global_id_), ""}); rows.next();) {
            const auto pending = pending_.find(rows.get_global_id());
            if (pending != pending_.end() && !gone.contains(pending->second))
                edited.emplace_back(*pending);
        }
        for (const auto& [id, row] : edited) {
            Cursor theirs =
                sent.query({quote_name(data), quote_name(global_id_) + " = '" +
                                                  to_string(id, Guid_option::registry) + '\''});
            if (!theirs.next())
                continue;
            const Row_value file(theirs[data], {});
            std::pair<Row_value, Row_value> first, latest; // with their names
            int versions = 0;
            bool is_from_here = false; // perhaps in an upload without an answer
            for (Cursor own = table_->query_({quote_name(data) + ", ATT_NAME",
                                              quote_name(object_id_) + " = " + std::to_string(row),
                                              "gdb_from_date"},
                                             quote_name(name_), true);
                 !is_from_here && own.next(); ++versions) {
                latest = {Row_value(own[data], {}), Row_value(own["ATT_NAME"], {})};
                is_from_here = latest.first == file;
                if (versions == 0)
                    first = latest;
            }
            if (is_from_here)
                continue;
            const bool is_present = find_version(*local_, table, row, latest_moment).has_value(),
                       is_put_back = is_present && versions > 1 && first == latest;
            if (is_present && !is_put_back)
                pending_.emplace(held_edits_.make_new_file(table, row), row);
            else
                revert_versions(*local_, table, moment, row);
            pending_.erase(id);
            if (!is_put_back)
                replaced_.note_file(row, is_present);
        }
    }

    // What only others have changed in a row with pending edits is as they have it, so that the
    // next upload does not put it back. An upload without an answer may have brought values there,
    // and whoever has put the former ones back since means those. What it has sent is not sent
    // again over somebody else's values, unless people say so.
    void take_other_fields_(const Cursor& theirs, std::int64_t row, std::int64_t former) {
        const auto present = find_version(*local_, table_->describe(), row, latest_moment);
        if (is_attachment_ || !present || *present == former)
            return;
        Cursor own = query_version(*table_, *present), before = query_version(*table_, former);
        if (!own.next() || !before.next())
            return;
        const std::vector<std::int64_t> sent = versions_without_answer_(row);
        const Row_copier::Names changed = fields_of_(sent, before, false),
                                from_here = fields_of_(sent, theirs, true);
        Row_copier::Names taken, unsent, disputed;
        const std::vector<Field_definition> listed = theirs.describe();
        for (const Field_definition& field : table_->describe().get_fields()) {
            const std::string& name = field.get_name();
            if (is_entered_field(table_->describe(), field) && field_exists(listed, name) &&
                !from_here.contains(name) &&
                Row_value(theirs[name], {}) != Row_value(before[name], {}))
                (Row_value(own[name], {}) == Row_value(before[name], {}) ||
                         takes_back_sent_value(*local_, table_->describe(), former, *present, name)
                     ? taken
                     : disputed)
                    .insert(name);
        }
        remember_disputed_values(*local_, table_->describe(), former, disputed);
        const Row_copier::Names unchanged = fields_of_(sent, own, true);
        if (std::ranges::any_of(disputed,
                                [&](const auto& name) { return unchanged.contains(name); }))
            held_edits_.hold_disputed_row(table_->describe(), row, false); // they may have seen it
        if (taken.empty())
            return;
        replaced_.note(theirs, row, &taken);
        std::ranges::set_difference(taken, changed, std::inserter(unsent, unsent.end()), iless());
        std::set<std::int64_t> versions(sent.begin(), sent.end());
        versions.insert({former, *present});
        for (const std::int64_t version : versions) {
            const Row_copier::Names& fields =
                version == former || version == *present ? taken : unsent;
            if (fields.empty())
                continue;
            Row_copier copier(*table_, theirs, Row_copier::Mode::update_version,
                              Row_copier::Pace::row_by_row, fields);
            copier.copy_row(version);
            copier.finish();
        }
        remember_former_values(*local_, table_->describe(), former);
    }

    // Those of the row that uploads may have brought to the service since the last answer.
    std::vector<std::int64_t> versions_without_answer_(std::int64_t row) const {
        if (!is_unanswered_)
            return {};
        const Common::Date_time upload =
            local_->get_last_upload_time_(name_, Difference_from::last_upload);
        return versions_between(*local_, table_->describe(), row, time_.to_julian_date(),
                                upload.to_julian_date());
    }

    // Those that have the same value as the row in any of these versions, or another one.
    Row_copier::Names fields_of_(const std::vector<std::int64_t>& versions, const Cursor& row,
                                 bool is_same) const {
        Row_copier::Names fields;
        const std::vector<Field_definition> listed = row.describe();
        for (const std::int64_t version : versions) {
            Cursor own = query_version(*table_, version);
            if (!own.next())
                continue;
            for (const Field_definition& field : table_->describe().get_fields()) {
                const std::string& name = field.get_name();
                if (is_entered_field(table_->describe(), field) && field_exists(listed, name) &&
                    (Row_value(own[name], {}) == Row_value(row[name], {})) == is_same)
                    fields.insert(name);
            }
        }
        return fields;
    }

    using Ids_by_guid = std::unordered_map<Guid, std::int64_t>; // object ids

    // The local rows that `source` has of those in the delta table, which is rewound afterwards.
    Id_map get_id_map_(Cursor& rows, const std::string& source) const {
        Id_map map(*local_);
        for (const Bound_row_value id = rows[global_id_]; rows.next();)
            map.ask_for(id.as<Guid>());
        rows.reset();
        map.look_up_in(source, global_id_, object_id_);
        return map;
    }

    // The service's inserts may be here already, from this replica's own upload, and its updates
    // may concern rows that have only now entered the replica's area.
    void apply_updates_(Cursor& rows) {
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
            if (const auto old = old_ids.find(global_id); old != old_ids.end()) {
                if (known.add(global_id, old->second))
                    copy_row_(copiers, rows, global_id, old->second);
            } else if (known.add(global_id, next_id_)) {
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
            Sync_error record = record_of_(error, id, local_row.value_or(-1));
            record.description =
                (local_row ? "Update failure. " : "Insert error. ") + error.message() + more;
            if (is_attachment_ && field_exists(rows.describe(), "REL_GLOBALID") &&
                !rows["REL_GLOBALID"].is_null())
                record.parent_global_id = rows["REL_GLOBALID"].as<Guid>();
            errors_.push_back(std::move(record));
        };
        const auto pending = pending_.find(id);
        try {
            if (type_ == DataChangesDelta_type::inserts && local_row && !is_attachment_) {
                held_edits_.free_files_of(table_->describe(), *local_row);
                kept_.insert(id);
            }
            if (pending == pending_.end()) {
                if (type_ != DataChangesDelta_type::data && local_row)
                    replaced_.note(rows, *local_row);
                copiers.of_rows.copy_row(local_row.value_or(next_id_));
                return true;
            }
            // The service has the row, though the upload that carried it may have gone unanswered.
            // It is not sent again, so from now on its deletion must count as an edit. And whoever
            // undoes the edits is to get what the service has.
            const double moment = time_.to_julian_date();
            if (!local_row && !deleted_with_owners_) // to be asked by the former values
                deleted_with_owners_ = held_edits_.rows_deleted_with_owners(table_->describe());
            const bool had_values = may_have_arrived_(pending->second);
            const bool was_known = was_known_(pending->second);
            backdate_insert(*local_, table_->describe(), pending->second, moment);
            if (held_edits_.is_new_part(table_->describe(), pending->second)) {
                held_edits_.forget_new_part(table_->describe(), pending->second);
                arrived_parts_.insert(pending->second);
            }
            if (const auto version =
                    find_version(*local_, table_->describe(), pending->second, moment)) {
                if (had_values)
                    remember_former_values(*local_, table_->describe(), *version);
                if (was_known)
                    take_other_fields_(rows, pending->second, *version);
                replaced_.note_pending(rows, pending->second, *version);
                copiers.of_versions->copy_row(*version);
                if (!find_version(*local_, table_->describe(), pending->second, latest_moment))
                    changed_deletions_.insert(pending->second);
            }
            report(Feature_has_pending_edits_exception("", this_library),
                   std::string(" ") + pending_edits_text);
            return false;
        } catch (const Common::Exception& error) {
            report(error, "");
            if (!continue_on_error_ || !is_fault_of_row(error))
                throw;
            return false;
        }
    }

    // Whether the service may have had the first values of a row with pending edits. It has not if
    // it refused them, and has the row from somebody else.
    bool may_have_arrived_(std::int64_t row) const {
        const Common::Date_time upload =
            local_->get_last_upload_time_(name_, Difference_from::last_upload);
        return sql_of(*local_)
            .cached("select 1 from " + quote_name(name_) + " where " + quote_name(object_id_) +
                    " = ? and gdb_from_date <= ?")
            .bind_all(row, std::max(upload, time_).to_julian_date())
            .step();
    }

    // A row that is here. It stays as it is if the snapshot has the same.
    struct Present_row {
        Guid id;
        std::int64_t row;
        bool is_listed = false, is_same = false;
    };

    // The table's history goes too. All rows keep their object ids, which forms may hold.
    void apply_snapshot_(Cursor& rows, Table& sent) {
        sql_of(*local_).run(
            "delete from " + quote_name(name_) + " where gdb_archive_oid in (" +
                select_ended_versions(name_, "gdb_archive_oid", "A.gdb_to_date <= ?1") + ')',
            time_.to_julian_date());
        const std::vector<Present_row> present = compare_rows_(sent);
        Ids_by_guid changed;
        Id_map absent(*local_);
        for (const Present_row& row : present) {
            if (!row.is_listed)
                absent.add(row.id, row.row);
            else if (!row.is_same && !pending_.contains(row.id))
                changed.emplace(row.id, row.row);
        }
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
        keep_or_drop_(absent, [&](std::int64_t row) { outdated.push_back(row); });
        const auto selection = local_->get_connection_().checkout_selection();
        selection->bind_rows(outdated);
        sql_of(*local_).run("delete from " + quote_name(name_) + " where " +
                            quote_name(object_id_) + " in " + selection->get_name());
        Id_map known(*local_);
        insert_rows_(rows, known, changed, [&](const Guid& id) {
            const auto row = std::ranges::lower_bound(present, id, {}, &Present_row::id);
            return row != present.end() && row->id == id && row->is_same;
        });
    }

    // In the order of their global ids, with those that were deleted here. Values are compared as
    // they are stored: a row that is only written in another way counts as another.
    std::vector<Present_row> compare_rows_(Table& sent) const {
        std::vector<Present_row> present;
        for (Sqlite_rs::Statement row = sql_of(*local_).prepare(
                 "select " + quote_name(global_id_) + ", " + quote_name(object_id_) + " from " +
                 quote_name(name_) + " where gdb_to_date = " + infinite_date);
             row.step();)
            present.push_back({from_string(row[0].text()), row[1].integer()});
        std::ranges::sort(present, {}, &Present_row::id);
        std::vector<Present_row> deleted;
        for (const auto& [id, row] : pending_) {
            if (!std::ranges::binary_search(present, id, {}, &Present_row::id))
                deleted.push_back({id, row});
        }
        present.insert(present.end(), deleted.begin(), deleted.end());
        std::ranges::sort(present, {}, &Present_row::id);

        const Table_definition& theirs = sent.describe();
        std::string columns = quote_name(theirs.get_field_name(Value_type::global_id));
        for (const Field_definition& field : table_->describe().get_fields()) {
            if (field.get_type() != Value_type::object_id &&
                field.get_type() != Value_type::raster &&
                field_exists(theirs.get_fields(), field.get_name()))
                columns += ", " + quote_name(field.get_name());
        }
        const bool is_comparable = !needs_conversion(sent, *table_);
        Sqlite_rs::Statement own = sql_of(*local_).prepare(
            "select " + columns + " from " + quote_name(name_) + " where " +
            quote_name(object_id_) + " = ? and gdb_to_date = " + infinite_date);
        for (Sqlite_rs::Statement listed =
                 sql_of(*sent.get_database())
                     .prepare("select " + columns + " from " + sent.get_source_name_());
             listed.step();) {
            const Guid id = from_string(listed[0].text());
            const auto row = std::ranges::lower_bound(present, id, {}, &Present_row::id);
            if (row == present.end() || row->id != id)
                continue;
            row->is_listed = true;
            row->is_same = is_comparable && !pending_.contains(id) && !held_.contains(row->row) &&
                           own.bind_all(row->row).step();
            for (int i = 1; row->is_same && i < own.column_count(); ++i)
                row->is_same = are_identical(own[i], listed[i]);
        }
        return present;
    }

    void apply_deletes_(Cursor& rows) {
        Id_map found = get_id_map_(rows, quote_name(name_));
        try {
            delete_unless_pending_(found);
        } catch (const Common::Exception& error) {
            if (!is_fault_of_row(error))
                throw;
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
            if (doomed.size() == rows_deleted_at_once)
                table_->delete_rows_(std::exchange(doomed, {}), true);
        });
        table_->delete_rows_(doomed, true);
        transaction->commit();
        errors_.insert(errors_.end(), refused.begin(), refused.end());
    }

    // Keeps those of the rows that the service has deleted which edits here need, and gives the
    // others to `drop`. Returns records of those with edits of their own.
    std::vector<Sync_error> keep_or_drop_(Id_map& deleted,
                                          const std::function<void(std::int64_t)>& drop) {
        const Feature_has_pending_edits_exception refusal(pending_edits_text, this_library);
        std::vector<Sync_error> refused;
        std::set<std::int64_t> needed;
        if (!is_attachment_ && deleted.has_local_rows())
            needed = rows_with_pending_dependents(*local_)[name_];
        std::vector<std::pair<Guid, std::int64_t>> others;
        deleted.for_each_local_row([&](const Guid& id, std::int64_t row) {
            if (pending_.contains(id)) {
                if (type_ == DataChangesDelta_type::data && !was_known_(row))
                    return; // a snapshot lacks what it has yet to get
                if (!held_edits_.note_deletion(table_->describe(), row))
                    return;
                refused.emplace_back(record_of_(refusal, id, row)).change_type = -1;
            } else if (!held_.contains(row)) {
                others.emplace_back(id, row);
                return;
            }
            kept_.insert(id);
        });
        // Rows can be parts of others in the same table.
        for (std::size_t kept = 1; kept > 0;) {
            const std::map<Guid, std::int64_t> parts = parts_of_rows(local_, name_, kept_);
            kept = std::erase_if(others, [&](const auto& other) {
                const auto part = parts.find(other.first);
                if (part == parts.end())
                    return false;
                held_edits_.hold_part(table_->describe(), other.second, part->second);
                kept_.insert(other.first);
                return true;
            });
            if (kept > 0)
                continue;
            kept = std::erase_if(others, [&](const auto& other) {
                if (!needed.contains(other.second))
                    return false;
                held_edits_.hold_deleted_row(table_->describe(), other.second);
                kept_.insert(other.first);
                return true;
            });
        }
        for (const auto& [id, row] : others)
            drop(row);
        return refused;
    }

    bool was_known_(std::int64_t row) const {
        return find_version(*local_, table_->describe(), row, time_.to_julian_date()).has_value();
    }

    Sync_error record_of_(const Common::Exception& error, const Guid& id, std::int64_t row) const {
        return {id, error.code(), error.message(), name_, row, std::int16_t(type_), is_attachment_};
    }

    const std::shared_ptr<Database>& local_;
    const std::shared_ptr<Table> table_;
    const std::string name_;
    const std::string global_id_;
    const std::string object_id_;
    std::vector<Sync_error>& errors_;
    Kept_rows& kept_;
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

void apply_dataset(const std::shared_ptr<Database>& local, const Sync_replica_definition& replica,
                   Database& delta, const Catalog_delta_dataset& catalog,
                   const Changed_dataset& changed, Kept_rows& kept,
                   std::vector<Sync_error>& errors) {
    if (!local->exists_(Item_type::table, changed.name))
        throw Item_not_found_exception(changed.name, this_library);
    if (!can_download(replica, changed.name))
        return;
    const auto apply = [&](Row_copier::Pace pace) {
        const auto transaction = local->start_transaction();
        Dataset_download download(local, replica, changed.name, pace, kept, errors);
        for (const auto& [name, type] : catalog.get_delta_tables(changed.id)) {
            if (type >= DataChangesDelta_type::inserts && type <= DataChangesDelta_type::data)
                download.apply(*delta.open<Table>(name), type);
        }
        download.restore_moved_parts();
        transaction->commit();
        download.report_replaced_edits();
    };
    const std::size_t earlier_errors = errors.size();
    try {
        return apply(Row_copier::Pace::in_batches);
    } catch (const Common::Exception& error) {
        errors.resize(earlier_errors);
        if (!is_fault_of_row(error))
            throw;
    }
    apply(Row_copier::Pace::row_by_row); // to learn which rows fail
}

// Only deletions ask for them. Attachments stay with their features.
void note_arriving_rows(Arriving_rows& arriving, Database& local,
                        const Sync_replica_definition& replica, Database& delta,
                        const Catalog_delta_dataset& catalog,
                        const std::vector<Changed_dataset>& datasets) {
    std::vector<std::string> tables;
    bool has_deletions = false;
    for (const Changed_dataset& dataset : datasets) {
        if (dataset.type == DataChangesDatasets_type::attachments ||
            !local.exists_(Item_type::table, dataset.name) || !can_download(replica, dataset.name))
            continue;
        for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
            has_deletions |= type == DataChangesDelta_type::deletes;
            if (type == DataChangesDelta_type::inserts || type == DataChangesDelta_type::updates ||
                type == DataChangesDelta_type::data)
                tables.push_back(name);
        }
    }
    if (!has_deletions)
        return;
    for (const std::string& name : tables) {
        try {
            const std::shared_ptr<Table> rows = delta.open<Table>(name);
            const std::string id = rows->describe().get_field_name(Value_type::global_id);
            if (!id.empty())
                arriving.add(rows->query({quote_name(id), ""}));
        } catch (const Common::Exception& error) {
            if (is_storage_failure(error))
                throw; // any other failure is reported when the dataset is applied
        }
    }
}

void return_rows_with_unseen_work(const std::shared_ptr<Database>& local,
                                  Sync_replica_definition& replica, Database& delta,
                                  const Catalog_delta_dataset& catalog) {
    Unseen_work work(local);
    try {
        work.read(delta, catalog, replica);
    } catch (const Common::Exception& error) {
        if (is_storage_failure(error))
            throw;
        return; // any other failure is reported when the dataset is applied
    }
    work.return_rows(replica);
}

void add_parent_ids(Database& local, const Relationship_class_definition& relationship,
                    const std::vector<Sync_error*>& records) {
    const std::shared_ptr<Table> parents = local.open<Table>(relationship.get_origin_table());
    const std::shared_ptr<Table> attachments =
        local.open<Table>(relationship.get_destination_table());
    const std::string global_id = parents->describe().get_field_name(Value_type::global_id);
    // An attachment that was deleted still has its versions.
    Cursor parent = local.query("select P." + oid_column(parents->describe()) + ", " +
                                (global_id.empty() ? "null" : "P." + quote_name(global_id)) +
                                " from " + quote_name(attachments->describe().get_name()) +
                                " A join " + parents->get_source_name_() + " P on P." +
                                quote_name(relationship.get_origin_primary_key()) + " = A." +
                                quote_name(relationship.get_origin_foreign_key()) + " where A." +
                                oid_column(attachments->describe()) + " = ?");
    for (Sync_error* record : records) {
        parent.bind(1, record->object_id);
        if (!parent.next())
            continue;
        record->parent_object_id = parent[0].as<std::int64_t>();
        record->parent_global_id = parent[1].is_null() ? Guid() : parent[1].as<Guid>();
        record->parent_table_name = relationship.get_origin_table();
    }
}

// The features that the latest upload has changed, and not in vain.
std::set<Guid> changed_rows(Database& local, const std::vector<Sync_error>& refusals) {
    std::set<Guid> changed;
    for (const Table_definition& table : tracked_tables(local)) {
        const std::string global_id = table.get_field_name(Value_type::global_id);
        if (table.is_attachment_table_() || global_id.empty())
            continue;
        const Common::Date_time moment = local.get_last_upload_time_(
            table.get_name(), Difference_from::last_acknowledged_upload);
        for (Sqlite_rs::Statement row = sql_of(local).query(
                 "select " + qualify("A", global_id) + " from " + quote_name(table.get_name()) +
                     " A where " +
                     change_condition(table, Difference_cursor::Difference_type::updated),
                 moment.to_julian_date());
             row.step();)
            changed.insert(from_string(row[0].text()));
    }
    for (const Sync_error& refusal : refusals)
        changed.erase(refusal.global_id);
    return changed;
}

// What a snapshot has of the tables that it replaces.
struct Snapshot_contents {
    Snapshot_contents(Database& local, const std::shared_ptr<Database>& delta) {
        Catalog_delta_dataset catalog;
        catalog.open_catalog_delta_dataset(delta);
        for (const Changed_dataset& dataset : catalog.get_changed_datasets()) {
            for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
                if (type == DataChangesDelta_type::data &&
                    local.exists_(Item_type::table, dataset.name))
                    add(local.describe<Table>(dataset.name), *delta->open<Table>(name));
            }
        }
    }

    void add(Table_definition table, Table& sent) {
        tables.push_back(std::move(table));
        for (Cursor row = sent.query(
                 {quote_name(sent.describe().get_field_name(Value_type::global_id)), ""});
             row.next();)
            rows.insert(row.get_global_id());
    }

    std::vector<Table_definition> tables;
    std::unordered_set<Guid> rows;
};

struct Lost_part {
    const Table_definition* table;
    std::int64_t row;
    std::int64_t owner_version;
    Guid feature;
};

// What was part of these features at the latest upload, directly or not. Features of which the
// snapshot has a part have lost none. Chains of parts may be circular.
std::vector<Lost_part> parts_gone_from(const Snapshot_contents& snapshot,
                                       const std::shared_ptr<Database>& local,
                                       const std::set<Guid>& features) {
    std::vector<Lost_part> gone;
    std::set<Guid> intact;
    std::set<std::pair<Guid, Guid>> visited; // features with their parts
    std::map<Guid, std::set<Guid>> features_of;
    for (const Guid& feature : features)
        features_of[feature].insert(feature);
    while (!features_of.empty()) {
        std::set<Guid> owners;
        for (const auto& owner : features_of)
            owners.insert(owner.first);
        std::map<Guid, std::set<Guid>> features_of_parts;
        for (const Table_definition& table : snapshot.tables) {
            const double moment = acknowledged_upload(*local, table.get_name());
            for_each_part_of(local, table.get_name(), owners, [&](const Owned_row& part) {
                if (part.since > moment)
                    return; // it went with the upload itself
                for (const Guid& feature : features_of.at(part.owner)) {
                    if (snapshot.rows.contains(part.id)) {
                        intact.insert(feature);
                    } else if (visited.emplace(feature, part.id).second) {
                        gone.push_back({&table, part.row, part.owner_version, feature});
                        features_of_parts[part.id].insert(feature);
                    }
                }
            });
        }
        features_of = std::move(features_of_parts);
    }
    std::erase_if(gone, [&](const Lost_part& part) { return intact.contains(part.feature); });
    return gone;
}

} // namespace

Cursor query_delta_table(Table& sent, const Table& own) {
    Query_filter filter;
    if (needs_conversion(sent, own))
        filter.set_output_spatial_reference(reference_of(own));
    return sent.query(filter);
}

std::vector<Changed_dataset> sort_datasets(Database& local,
                                           const std::vector<Changed_dataset>& datasets) {
    using enum DataChangesDatasets_type;
    std::vector<Changed_dataset> front, middle, back;
    for (const Changed_dataset& dataset : datasets) {
        if (dataset.type == attributed_relationship || dataset.type == attachments)
            back.push_back(dataset);
        if (dataset.type != table && dataset.type != feature_class)
            continue;
        bool is_origin = false, is_destination = false;
        for_each_class_of(
            local, dataset.name, [&](const Relationship_class_definition& relationship) {
                is_origin |= same_name(relationship.get_origin_table(), dataset.name);
                is_destination |= same_name(relationship.get_destination_table(), dataset.name);
            });
        (!is_destination ? front : is_origin ? middle : back).push_back(dataset);
    }
    front.insert(front.end(), middle.begin(), middle.end());
    front.insert(front.end(), back.rbegin(), back.rend());
    return front;
}

void copy_delta_tables(const std::shared_ptr<Database>& local, Sync_replica_definition& replica,
                       Database& delta, const Catalog_delta_dataset& catalog,
                       Common::Date_time time, std::vector<Sync_error>& errors) {
    if (!replica.is_per_layer())
        update_server_gen(replica, catalog.get_server_gen(replica.replica_id), time);

    const std::vector<Changed_dataset> datasets =
        sort_datasets(*local, catalog.get_changed_datasets());
    return_rows_with_unseen_work(local, replica, delta, catalog);
    Arriving_rows arriving(*local);
    note_arriving_rows(arriving, *local, replica, delta, catalog, datasets);
    std::set<std::int64_t> failed_layers;
    Kept_rows kept;
    for (const Changed_dataset& changed : datasets) {
        try {
            apply_dataset(local, replica, delta, catalog, changed, kept, errors);
        } catch (const Common::Exception& error) {
            errors.push_back(
                {.error_code = error.code(),
                 .description = "Failed to sync table.",
                 .table_name = changed.name,
                 .is_attachment = changed.type == DataChangesDatasets_type::attachments});
            if (!replica.is_per_layer() || is_storage_failure(error))
                throw;
            failed_layers.insert(changed.layer_id);
        }
    }
    // A table and its attachments share a generation, which stays unless both have arrived.
    for (const Changed_dataset& changed : datasets) {
        if (replica.is_per_layer() && !failed_layers.contains(changed.layer_id))
            update_server_gen(replica, changed, time);
    }
}

bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& database,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals) {
    Database& local = *database;
    const std::set<Guid> changed = changed_rows(local, refusals);
    if (changed.empty())
        return false;

    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    for (const Changed_dataset& dataset : catalog.get_changed_datasets()) {
        if (!local.exists_(Item_type::table, dataset.name))
            continue;
        for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
            if (type != DataChangesDelta_type::deletes)
                continue;
            const std::map<Guid, std::int64_t> parts =
                parts_of_rows(database, dataset.name, changed);
            for (Cursor deleted = delta->open<Table>(name)->query(); deleted.next();) {
                if (parts.contains(deleted.get_global_id()))
                    return true;
            }
        }
    }
    return false;
}

// A deletion takes all parts along, so a feature that still has one was not deleted. Whether one
// without any was, nobody can tell: rather than lose them, its parts come back.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals) {
    std::set<Guid> changed = changed_rows(*local, refusals);
    if (changed.empty())
        return;
    const Snapshot_contents snapshot(*local, delta);
    std::erase_if(changed, [&](const Guid& row) { return !snapshot.rows.contains(row); });
    const auto transaction = local->start_transaction();
    Held_edits held(*local);
    for (const Lost_part& part : parts_gone_from(snapshot, local, changed))
        held.hold_part(*part.table, part.row, part.owner_version);
    transaction->commit();
}

void add_parent_ids_for_attachments(Database& local, std::vector<Sync_error>& errors) {
    std::map<std::string, std::vector<Sync_error*>, iless> incomplete;
    for (Sync_error& record : errors) {
        if (record.is_attachment && record.object_id != -1 &&
            (record.parent_global_id.is_nil() || record.parent_object_id == -1))
            incomplete[record.table_name].push_back(&record);
    }
    for (const auto& entry : incomplete) {
        for_each_class_of(local, entry.first,
                          [&](const Relationship_class_definition& relationship) {
                              if (relationship.get_is_attachment_relationship())
                                  add_parent_ids(local, relationship, entry.second);
                          });
    }
}

} // namespace Vorl_runtimecore::Geodatabase
