/*
 * Brings a replica to the state of a newer copy from the service and keeps the edits made here as
 * edits on top of it. The functions before renew_replica() only compare the two databases, so that
 * a caller can decide whether and how to go on. renew_replica() marks the copy as a delta, builds
 * a Merge for each tracked table, lets them settle the edited rows, and then applies the delta to
 * the rest. The Merges have to be built and asked for signs of the unanswered upload before the
 * first of them merges, because merging rewrites the versions they judge by. All changes to the
 * replica are in one transaction, and the copy is left as it was.
 */
#include "core/geodatabase/sync/renewed_replica.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/download_delta.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/moved_service.h"
#include "core/geodatabase/sync/overtaken_edits.h"
#include "core/geodatabase/sync/replaced_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/upload_trace.h"
#include "core/geometry/relations/relation_operators.h"

#include <boost/uuid/uuid_hash.hpp>

#include <unordered_map>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// An area without a geometry sets no limit and covers everything. The reverse fails: if only the
// former area was without limit, `before` is empty and the result is false.
bool covers(const Query_geometry& area, const Query_geometry& former) {
    const auto present = area.get_geometry();
    if (!present || area == former)
        return true;
    const auto before = former.get_geometry(area.get_spatial_ref());
    return before && Geometry::Operator_contains::local()->execute(*present, *before,
                                                                   area.get_spatial_ref(), nullptr);
}

// The geometry itself is not compared here, only whether it is used; can_renew_replica() leaves
// the areas to covers().
bool is_same_selection(const Sync_dataset_definition& one, const Sync_dataset_definition& other) {
    return one.layer_id == other.layer_id && one.where_clause == other.where_clause &&
           one.include_related == other.include_related && one.use_geometry == other.use_geometry &&
           one.query_option == other.query_option;
}

// Two tables that both lack a reference agree, but one with and one without do not. Only the
// horizontal part is compared.
bool has_same_reference(Database& replica, Database& copy, const std::string& table) {
    const auto reference_in = [&](Database& database) {
        const Table_definition definition = database.describe<Table>(table);
        const Field_definition* const shape = definition.find_field(Value_type::geometry);
        return shape ? shape->get_spatial_reference() : nullptr;
    };
    const auto one = reference_in(replica), other = reference_in(copy);
    return one && other ? one->equal_horizontal(*other) : !one && !other;
}

// A field that the copy lacks is no obstacle, as Merge keeps its values apart in given_up_. One of
// the same name but another type is, since values are compared and copied field by field under
// that name.
bool has_same_types(Database& replica, Database& copy, const std::string& name) {
    const Table_definition table = replica.describe<Table>(name),
                           other = copy.describe<Table>(name);
    return std::ranges::all_of(table.get_fields(), [&](const Field_definition& field) {
        const Field_definition* const present = other.find_field(field.get_name());
        return !present || present->get_type() == field.get_type();
    });
}

// Has the copy serve as a delta that replaces all rows, until the caller's transaction is undone.
void make_snapshot(const std::shared_ptr<Database>& copy) {
    // Only the catalog is written. It points to the copy's own tables as the changed data, with
    // the generation of each dataset, so no row has to be copied.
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

// A Merge brings together what was edited in one table here, since the service's last answer, and
// what the copy has of the same rows.
class Merge {
public:
    // Collects the rows with edits since the last answer and matches them with the copy by global
    // id, as object ids may differ between the two. Nothing is changed yet. An edited row that the
    // copy lacks does not get into edited_, so merge() leaves it alone.
    Merge(const std::shared_ptr<Database>& database, Database& copy, const std::string& name)
        : database_(*database), table_(database->open<Table>(name)),
          definition_(table_->describe()), copy_(copy.open<Table>(name)),
          acknowledged_(
              database->get_last_upload_time_(name, Difference_from::last_acknowledged_upload)),
          uploaded_(database->get_last_upload_time_(name, Difference_from::last_upload)),
          left_out_(Held_edits(database_).left_out_of(uploaded_.to_unix_milliseconds(), name)),
          given_up_(fields_given_up(definition_, copy_->describe().get_fields())) {
        // For fields a, b and c this gives {a}, {b}, {c} in an ordinary table, but the single set
        // {a, b, c} for attachments.
        for (const std::string& field :
             entered_fields(definition_, copy_->describe().get_fields())) {
            // A file is one thing with its name, type and size.
            if (parts_.empty() || !definition_.is_attachment_table_())
                parts_.emplace_back();
            parts_.back().insert(field);
        }
        const std::string global_id = definition_.get_field_name(Value_type::global_id);
        if (global_id.empty())
            throw Field_not_found_exception(name + " has no global id", this_library);
        // A row with several versions since the last answer comes up once for each of them;
        // emplace() keeps one entry for each global id.
        std::unordered_map<Guid, std::int64_t> edited;
        const auto add_rows = [&](std::unordered_map<Guid, std::int64_t>& rows,
                                  const std::string& condition) {
            for (Sqlite_rs::Statement row = sql_of(database_).query(
                     "select " + quote_name(global_id) + ", " + oid_column(definition_) + " from " +
                         quote_name(name) + " A where gdb_from_date > ?1 and " + condition,
                     acknowledged_.to_julian_date());
                 row.step();) {
                if (!row[0].is_null())
                    rows.emplace(from_string(row[0].text()), row[1].integer());
            }
        };
        add_rows(edited, std::string("gdb_to_date = ") + infinite_date);
        // Finds rows that were both added and deleted since the last answer. If that was at 10, a
        // row added at 12 and deleted at 14 is found. One that began at 5 and was deleted at 12 is
        // not, since its version from 5 was known to the service.
        add_rows(deleted_, "not exists (select 1 from " + quote_name(name) + " B where B." +
                               oid_column(definition_) + " = A." + oid_column(definition_) +
                               " and (B.gdb_to_date = " + infinite_date +
                               " or B.gdb_from_date <= ?1))");
        if (edited.empty() && deleted_.empty())
            return;
        for (Cursor theirs = copy_->query({quote_name(global_id), ""}); theirs.next();) {
            if (const auto row = edited.find(theirs.get_global_id()); row != edited.end())
                edited_.emplace_back(row->second, theirs.get_id());
            // The service can only know such a row from an upload out of this replica. What
            // remains in deleted_ afterwards are the rows that the copy lacks, and
            // note_new_parts() relies on that.
            if (const auto row = deleted_.find(theirs.get_global_id()); row != deleted_.end()) {
                returned_.push_back(row->second);
                deleted_.erase(row);
            }
        }
    }

    // Whether the copy has what only the upload without an answer can have brought there.
    bool shows_upload() const {
        // Without an upload later than the last answer there is nothing to look for. Otherwise one
        // sign is enough: a row deleted here that the copy has, a row added here that it has, or a
        // sent value that it has in place of the former one.
        if (uploaded_ <= acknowledged_)
            return false;
        return !returned_.empty() || std::ranges::any_of(edited_, [&](const auto& row) {
            const std::vector<Version> versions = versions_of_(row.first);
            const Version* sent = nullptr;
            // Versions are in order of time, so this ends with the last one that was sent.
            for (const Version& version : versions)
                sent = version.was_sent ? &version : sent;
            if (!sent)
                return false;
            if (!versions.front().is_former)
                return true; // nobody else can have added it
            const Values theirs = their_values_(row.second);
            // With "oak" before and "elm 4711" sent, a copy that has "elm 4711" shows the upload,
            // provided that is_distinctive() admits the field. One that has "oak" shows nothing,
            // and neither does a field that was sent unchanged.
            return std::ranges::any_of(theirs, [&](const auto& value) {
                return is_distinctive(*definition_.find_field(value.first)) &&
                       value.second == sent->values.at(value.first) &&
                       value.second != versions.front().values.at(value.first);
            });
        });
    }

    // `may_have_upload` widens what the service may know to the versions sent without an answer;
    // `has_arrived` says that the copy has shown them to be there.
    void merge(bool may_have_upload, bool has_arrived) {
        for (const auto& [row, theirs] : edited_)
            merge_row_(row, theirs, may_have_upload, has_arrived);
        for (const std::int64_t row : returned_) // their deletion is to be sent
            backdate_insert(database_, definition_, row, moment_of_download_());
    }

    // What was added here and deleted with its owner returns with that, if the service has not had
    // it.
    void note_new_parts() const {
        // To be called after the constructor has moved the rows that the copy has from deleted_ to
        // returned_, so only those that never reached the service are noted.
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

    // To be called once the service's rows are here.
    void note_arrived_values() const {
        for (const auto& [row, fields] : arrived_)
            note_own_values(database_, definition_, row, fields);
    }

    void report_replaced_edits() const { replaced_.report(); }

    // They stay here, in fields that the service has no more.
    void report_edits_without_field() const {
        if (given_up_.empty())
            return;
        std::map<std::int64_t, std::string> rows;
        // Fields of one row are gathered in one entry, as in "height, width".
        for_each_edited_row(*table_, [&](std::int64_t row, const Is_edited& is_edited) {
            for (const std::string& field : given_up_) {
                if (is_edited(field))
                    rows[row] += (rows[row].empty() ? "" : ", ") + field;
            }
        });
        report_rows("The service has no field any more for what was entered here",
                    definition_.get_name(), rows);
    }

private:
    using Values = std::map<std::string, Row_value>;

    // If the last answer was at 10 and the last upload at 20, the versions 5 to 12, 12 to 25 and
    // 25 onwards are, in turn, former, sent, and neither. A row that the upload left out has no
    // sent version.
    struct Version {
        std::int64_t id;
        bool is_former; // the service has had it
        bool was_sent;  // it may have got it, or a later one, in an upload without an answer
        Values values;
        Values given_up; // in fields that the service has no more
    };

    Values values_in_(const Cursor& row) const {
        Values values;
        for (const Row_copier::Names& part : parts_) {
            for (const std::string& field : part)
                values.emplace(field, Row_value(row[field], {}));
        }
        return values;
    }

    Values their_values_(std::int64_t id) const {
        Cursor row = their_row_(id);
        return values_in_(row);
    }

    // The cursor comes back already on the row, so callers read from it without calling next().
    Cursor their_row_(std::int64_t id) const {
        Cursor row = copy_->query({"", oid_column(copy_->describe()) + " = " + std::to_string(id)});
        if (!row.next())
            throw Item_not_found_exception(definition_.get_name(), this_library);
        return row;
    }

    // Those of an edited row, from the one that the last answer has left to the present one.
    std::vector<Version> versions_of_(std::int64_t id) const {
        const std::string name = quote_name(definition_.get_name());
        std::vector<Version> versions;
        // A version that ended by the last answer is of no interest. As the versions of a row
        // follow each other, only the first can be a former one; if it is not, the row was added
        // here since then.
        for (Sqlite_rs::Statement version = sql_of(database_).query(
                 "select gdb_archive_oid, gdb_from_date <= ?2, gdb_from_date <= ?3 from " + name +
                     " where " + oid_column(definition_) +
                     " = ?1 and gdb_to_date > ?2 order by gdb_from_date",
                 id, acknowledged_.to_julian_date(), uploaded_.to_julian_date());
             version.step();) {
            const bool is_former = version[1].integer();
            versions.push_back({version[0].integer(),
                                is_former,
                                !is_former && version[2].integer() && !left_out_.contains(id),
                                {},
                                {}});
        }
        for (Version& version : versions) {
            Cursor row = query_version(*table_, version.id);
            if (!row.next())
                continue;
            version.values = values_in_(row);
            for (const std::string& field : given_up_)
                version.given_up.emplace(field, Row_value(row[field], {}));
        }
        return versions;
    }

    // Decides for each part whose value stays, by comparing three things: what the service may
    // know from here, what it has now, and what is here now. The row then either loses its edits,
    // to be replaced by the download, or gets them rebased on the service's values.
    void merge_row_(std::int64_t id, std::int64_t their_id, bool may_have_upload,
                    bool has_arrived) {
        const std::vector<Version> versions = versions_of_(id);
        if (versions.back().is_former)
            return; // the edits were undone
        const Values& own = versions.back().values;
        const Cursor their_row = their_row_(their_id);
        const Values theirs = values_in_(their_row);
        // What the service may know from here. Unless somebody else has changed it, it has one of
        // these, and the last one if all uploads have arrived.
        std::vector<const Version*> known;
        for (const Version& version : versions) {
            if (version.is_former || (version.was_sent && may_have_upload))
                known.push_back(&version);
        }

        const Version& first = versions.front();
        // A value that differs from the first version counts as entered, unless
        // takes_back_sent_value() recognises it. That is asked only if the first version is a
        // former one, as otherwise there is no earlier value to go back to.
        const auto is_entered = [&](const std::string& field) {
            return own.at(field) != first.values.at(field) &&
                   !(first.is_former && takes_back_sent_value(database_, definition_, first.id,
                                                              versions.back().id, field));
        };
        Row_copier::Names taken, arrived, sent, disputed, entered;
        bool has_edits = false, is_disputed = false, has_theirs = false;
        for (const Row_copier::Names& part : parts_) {
            const auto agree = [&](const Values& one, const Values& other) {
                return std::ranges::all_of(part, [&](const std::string& field) {
                    return one.at(field) == other.at(field);
                });
            };
            // Tells whether the service's value can come from here. If it matches no known
            // version, somebody else has changed it.
            const bool is_from_here = std::ranges::any_of(
                known, [&](const Version* each) { return agree(each->values, theirs); });
            // If all known versions agree, it makes no difference for this part whether the upload
            // has arrived.
            const bool is_one =
                !known.empty() && std::ranges::all_of(known, [&](const Version* each) {
                    return agree(each->values, known.back()->values);
                });
            const bool is_same = agree(own, theirs);
            for (const std::string& field : part) {
                const Row_value &before = first.values.at(field), &mine = own.at(field);
                // The value here is also the service's, so it is no edit any more. It is still
                // noted as entered here if it differs from the former one or, in a row added here,
                // if it is not null.
                if (is_same && (first.is_former ? mine != before : !mine.is_null()))
                    arrived.insert(field);
                // Take "A" before, "B" sent and "C" now. If the service has "B", the field counts
                // as sent; if it has "D", as disputed; if it still has "A", as neither.
                if (theirs.at(field) == before)
                    continue;
                if (is_from_here && first.is_former)
                    sent.insert(field);
                else if (!is_from_here && is_entered(field))
                    disputed.insert(field);
            }
            if (is_same)
                continue;
            const bool is_taken_back =
                first.is_former && !is_from_here && std::ranges::none_of(part, is_entered);
            // The service's value is taken if nothing was entered here against somebody else's, or
            // if the value here is just the one that the service must have had. With "A" before
            // and now, "D" from the service goes into taken. In a row added here, the own values
            // that give way are remembered for the report.
            if (is_taken_back || (is_one && agree(own, known.back()->values))) {
                taken.insert(part.begin(), part.end());
                for (const std::string& field : part) {
                    if (!first.is_former && !own.at(field).is_null())
                        entered.insert(field);
                }
                continue;
            }
            has_edits = true;
            has_theirs |= !is_from_here;
            // Continuing with "A" before, "B" sent and "C" now: "D" at the service makes the row
            // disputed. "B" does not if the upload is known to have arrived, since "C" then simply
            // follows it. "A" does, because the sent "B" is not what the service has.
            is_disputed |=
                !is_from_here || !(is_one || (has_arrived && agree(theirs, known.back()->values)));
        }
        if (definition_.is_attachment_table_() && has_theirs)
            return; // the download keeps both files
        // Nobody can take these over, but whoever has entered them must not lose them.
        has_edits |= std::ranges::any_of(versions.back().given_up, [&](const auto& value) {
            return first.is_former ? value.second != first.given_up.at(value.first)
                                   : !value.second.is_null();
        });
        // From here on the row is settled. The return above for attachments comes earlier, so such
        // a row has neither its versions changed nor its values noted.
        arrived_[id] = std::move(arrived);
        replaced_.add_own_values(id, entered);
        if (!has_edits)
            return forget_edits_(id);
        // Has to come before rebase_(), which writes the taken fields over the present version.
        replaced_.note(their_row, id, &taken);
        rebase_(id, versions.back().id, first.is_former, their_row, taken, disputed, sent);
        if (is_disputed && !definition_.is_attachment_table_())
            Held_edits(database_).hold_disputed_row(definition_, id, has_theirs);
    }

    // From now on the edits begin from what the service has, and consist of one version.
    void rebase_(std::int64_t id, std::int64_t present, bool was_known, const Cursor& theirs,
                 const Row_copier::Names& taken, const Row_copier::Names& disputed,
                 const Row_copier::Names& sent) {
        // A row added here has no version at the moment of the download until its insertion is
        // moved back to it. find_version() is dereferenced unchecked and depends on this step.
        backdate_insert(database_, definition_, id, moment_of_download_());
        const std::int64_t former =
            *find_version(database_, definition_, id, moment_of_download_());
        const std::string name = quote_name(definition_.get_name());
        for (const std::string& field : given_up_) {
            if (!was_known) // the service has had the row, but never this value
                sql_of(database_).run("update " + name + " set " + quote_name(field) +
                                          " = null where gdb_archive_oid = ?",
                                      former);
        }
        // Both have to see the former version before the service's values are copied into it.
        remember_disputed_values(database_, definition_, former, disputed);
        note_sent_values(database_, definition_, former, sent);
        const auto copy = [&](std::int64_t version, const std::optional<Row_copier::Names>& names) {
            Row_copier copier(*table_, theirs, Row_copier::Mode::update_version,
                              Row_copier::Pace::row_by_row, names);
            copier.copy_row(version);
            copier.finish();
        };
        // The former version is remembered as it was, and again with only the taken fields
        // renewed. The full copy must come last, as it overwrites the former values of the fields
        // that are still edited here.
        remember_former_values(database_, definition_, former);
        if (!taken.empty()) {
            copy(former, taken);
            remember_former_values(database_, definition_, former);
        }
        // The braces make an empty optional, not an empty set of names, so the copier gets no
        // restriction to certain fields. With the former values A and 1, C and 1 here, and D and 2
        // at the service, the former version becomes D and 2, and the present one C and 2 by the
        // taken field. Only C then differs, which is the edit.
        copy(former, {});
        if (!taken.empty())
            copy(present, taken);
        sql_of(database_).run("delete from " + name + " where " + oid_column(definition_) +
                                  " = ? and gdb_archive_oid not in (?, ?)",
                              id, former, present);
        // The versions between the two are gone, so the former one is extended to the start of the
        // present one. From 5 to 12, 12 to 25 and 25 onwards, there remain 5 to 25 and 25 onwards,
        // without a gap.
        sql_of(database_).run("update " + name + " set gdb_to_date = (select gdb_from_date from " +
                                  name + " where gdb_archive_oid = ?) where gdb_archive_oid = ?",
                              present, former);
    }

    // The service has all of them. The row is about to be replaced by the service's.
    void forget_edits_(std::int64_t id) {
        // Goes back to the version at the download, which a row added here has only after its
        // insertion is backdated. With no edit left, the delta can replace the row.
        backdate_insert(database_, definition_, id, moment_of_download_());
        revert_versions(database_, definition_, moment_of_download_(), id);
    }

    double moment_of_download_() const { return time_of_download(acknowledged_).to_julian_date(); }

    // The order of these declarations matters, since members are initialized in it: the times need
    // the database, left_out_ needs uploaded_, and given_up_ needs both definition_ and copy_.
    Database& database_;
    const std::shared_ptr<Table> table_;
    const Table_definition definition_;
    const std::shared_ptr<Table> copy_;
    const Common::Date_time acknowledged_; // the last upload with an answer
    const Common::Date_time uploaded_;     // the last one
    const std::set<std::int64_t> left_out_;
    const std::vector<std::string> given_up_; // fields that the copy lacks
    Replaced_edits replaced_{*table_};
    std::map<std::int64_t, Row_copier::Names> arrived_; // the fields that the service has from here
    std::vector<Row_copier::Names> parts_;              // the fields that are only changed together
    std::vector<std::pair<std::int64_t, std::int64_t>> edited_; // with their ids in the copy
    std::unordered_map<Guid, std::int64_t> deleted_;            // that were added since then, too
    std::vector<std::int64_t> returned_;                        // those of them that the copy has
};

// How the service describes itself and its layers.
void take_service_items(Database& replica, Database& copy) {
    // %w doubles quotation marks within a name, so the list can go into a statement as it is. A
    // table that does not exist has no columns and gives an empty list.
    constexpr char columns[] = "select group_concat(printf('\"%w\"', name)) from"
                               " pragma_table_info('GDB_ServiceItems')";
    Sqlite_rs::Statement own = sql_of(replica).prepare(columns),
                         offered = sql_of(copy).prepare(columns);
    own.step();
    offered.step();
    const std::string names(own[0].text());
    // The lists are compared as text, so the columns must be the same and in the same order.
    // Otherwise the replica keeps its own items.
    if (names.empty() || names != offered[0].text())
        return;
    sql_of(replica).execute("delete from GDB_ServiceItems");
    for (Sqlite_rs::Statement item =
             sql_of(copy).prepare("select " + names + " from GDB_ServiceItems");
         item.step();) {
        std::string parameters = "?";
        for (int i = 1; i < item.column_count(); ++i)
            parameters += ",?";
        Sqlite_rs::Statement insert = sql_of(replica).cached(
            "insert into GDB_ServiceItems (" + names + ") values (" + parameters + ')');
        // Columns are counted from 0, parameters from 1.
        for (int i = 0; i < item.column_count(); ++i)
            insert.bind(i + 1, item[i]);
        insert.run();
    }
}

// Domains come as pointers to their base. Returning the object itself lets has_same_items()
// compare contents instead of addresses; a domain of another kind makes the cast throw.
template <class Kind>
Kind described_as(const std::shared_ptr<Domain>& domain) {
    return dynamic_cast<const Kind&>(*domain);
}

// Other definitions already come by value and pass through unchanged.
template <class Kind>
Kind described_as(Kind definition) {
    return definition;
}

template <class Kind, class Definition>
bool has_same_items(Database& one, Database& other, Item_type type) {
    // The order in which the databases list their items must not count, hence the sorting. Since
    // the names are compared first, describe() is asked only for items that both have.
    std::vector<std::string> names = one.list(type), other_names = other.list(type);
    std::ranges::sort(names);
    std::ranges::sort(other_names);
    return names == other_names && std::ranges::all_of(names, [&](const std::string& name) {
               return described_as<Definition>(one.describe<Kind>(name)) ==
                      described_as<Definition>(other.describe<Kind>(name));
           });
}

} // namespace

bool can_renew_replica(Database& replica, Database& copy) {
    const Sync_replica_definition former = replica.get_sync_replica_definition_(),
                                  present = copy.get_sync_replica_definition_();
    // The copy has to have all that the replica asks for: the same datasets with the same
    // selection, in an area at least as large. As the delta replaces all rows, those outside a
    // smaller area would be missing from it. Equal numbers of datasets, with each found by name,
    // also rule out additional ones. A table that the replica does not have needs no further
    // comparison.
    return match_services(replica, copy) == Service_match::same &&
           former.sync_model == present.sync_model &&
           former.sync_datasets.size() == present.sync_datasets.size() &&
           covers(present.query_geometry, former.query_geometry) &&
           std::ranges::all_of(former.sync_datasets, [&](const Sync_dataset_definition& dataset) {
               const std::string& name = dataset.get_name();
               const auto other = present.find_sync_dataset(name);
               return other && is_same_selection(dataset, *other) &&
                      (!replica.exists_(Item_type::table, name) ||
                       (copy.exists_(Item_type::table, name) &&
                        has_same_reference(replica, copy, name) &&
                        has_same_types(replica, copy, name)));
           });
}

bool is_set_back(Database& replica, Database& copy) {
    const Sync_replica_definition former = replica.get_sync_replica_definition_(),
                                  present = copy.get_sync_replica_definition_();
    if (match_services(replica, copy) == Service_match::other)
        return false;
    const bool has_moved = !is_same_address(former.service_name, present.service_name);
    // A new address alone is no sign of a setback. It becomes one if there are edits here, or rows
    // that the copy lacks.
    if (has_moved &&
        (!replica.get_changed_tables().empty() || !count_missing_rows(replica, copy).empty()))
        return true;
    // A generation of 100 in the copy after 120 here means that the service is at an earlier state
    // than this replica has seen. One such dataset is enough, and those that the copy lacks are
    // passed over.
    return std::ranges::any_of(former.sync_datasets, [&](const Sync_dataset_definition& dataset) {
        const Sync_state* const state = sync_state_of(present, dataset.get_name());
        return state && state->server_gen < sync_state_of(former, dataset.get_name())->server_gen;
    });
}

bool has_same_schema(Database& replica, Database& copy) {
    using enum Item_type;
    return has_same_items<Table, Table_definition>(replica, copy, table) &&
           has_same_items<Relationship_class, Relationship_class_definition>(replica, copy,
                                                                             relationship_class) &&
           has_same_items<Domain, Coded_value_domain>(replica, copy, coded_value_domain) &&
           has_same_items<Domain, Range_domain>(replica, copy, range_domain);
}

std::string changes_of_schema(Database& replica, Database& copy) {
    std::string changes;
    for (const Table_definition& table : tracked_tables(replica)) {
        if (!copy.exists_(Item_type::table, table.get_name()))
            continue;
        const std::string fields =
            changes_of_fields(table, copy.describe<Table>(table.get_name()).get_fields());
        // The separator is added only between two texts that are not empty, as in "a; b".
        changes += (changes.empty() || fields.empty() ? "" : "; ") + fields;
    }
    // If no table has changed fields, the full comparison decides, so an empty result means that
    // has_same_schema() holds.
    if (changes.empty() && !has_same_schema(replica, copy))
        return "they have the same names, but other properties or choices";
    return changes;
}

// Tells whether values entered here, in fields that the copy lacks, would have no counterpart
// there. If "height" with 12 has given way to a new field "height_m", a row that has 12 there
// leaves nothing behind; one with null there does. Rows that the copy lacks do not count.
bool leaves_values_behind(Database& replica, Database& copy) {
    return std::ranges::any_of(tracked_tables(replica), [&](const Table_definition& table) {
        if (table.is_attachment_table_() || !copy.exists_(Item_type::table, table.get_name()))
            return false;
        const auto present = copy.open<Table>(table.get_name());
        const std::vector<Field_definition> fields = present->describe().get_fields();
        const auto own =
            own_values(*replica.open<Table>(table.get_name()), fields_given_up(table, fields));
        if (own.empty())
            return false;
        const std::vector<std::string> candidates = new_fields(table, fields);
        for (Cursor row = present->query(); row.next();) {
            const auto values = own.find(row.get_global_id());
            if (values == own.end())
                continue;
            const auto is_here = [&](const Row_value& value) {
                // Any new field may have the value, as nothing tells which one has taken the place
                // of the old.
                return std::ranges::any_of(candidates, [&](const std::string& field) {
                    return Row_value(row[field], {}) == value;
                });
            };
            if (!std::ranges::all_of(values->second, is_here))
                return true;
        }
        return false;
    });
}

void renew_replica(const std::shared_ptr<Database>& replica, const std::shared_ptr<Database>& copy,
                   bool may_have_upload,
                   const std::vector<std::shared_ptr<Database>>& before_upload) {
    // What make_snapshot() writes exists only within this transaction, which is aborted at the end
    // even if all goes well.
    const auto marking = copy->start_transaction();
    make_snapshot(copy);
    const Sync_replica_definition present = copy->get_sync_replica_definition_();
    const auto transaction = replica->start_transaction();
    // Has to precede the Merges, whose constructors look for edited rows and must find the ones
    // that this adds.
    if (!before_upload.empty())
        restore_overtaken_edits(replica, before_upload, copy);
    std::vector<std::unique_ptr<Merge>> merges;
    for (const Table_definition& table : tracked_tables(*replica))
        merges.push_back(std::make_unique<Merge>(replica, *copy, table.get_name()));
    // A sign in one table counts for all of them, so each has to be asked before any is merged.
    const bool has_arrived = std::ranges::any_of(merges, &Merge::shows_upload);
    // Done only if neither the caller nor the copy gives reason to think that an upload has
    // arrived.
    if (!may_have_upload && !has_arrived)
        end_undone_edits(*replica);
    for (const auto& merge : merges)
        merge->merge(may_have_upload || has_arrived, has_arrived);
    if (has_same_schema(*replica, *copy)) // or it would describe fields that are not here
        take_service_items(*replica, *copy);
    // The snapshot was created under the copy's replica_id, which the replica therefore takes over
    // before the delta is applied. The generations are not set here; the catalog of the snapshot
    // has them.
    replica->change_replica_([&](Sync_replica_definition& definition) {
        definition.replica_id = present.replica_id;
        definition.service_name = present.service_name;
        definition.creation_date = present.creation_date;
        definition.query_geometry = present.query_geometry;
    });
    std::vector<Sync_error> errors;
    apply_delta(replica, copy, errors);
    // Made only for its code. Rows that still have edits are passed over by the download, which is
    // expected, as merge() has already given them what they take from the service. For any other
    // error the exception leaves before the commit.
    const Feature_has_pending_edits_exception passed_over("", this_library);
    for (const Sync_error& error : errors) {
        if (error.error_code != passed_over.code())
            throw Common::Illegal_state_exception(error.table_name + ": " + error.description,
                                                  this_library);
    }
    replica->change_replica_(forget_unanswered_uploads); // the copy shows what has arrived
    for (const auto& merge : merges) {
        merge->note_new_parts();
        merge->note_arrived_values();
    }
    transaction->commit();
    marking->abort();
    // Reported only after the commit, so that nobody is told of replaced values when the renewal
    // has failed.
    for (const auto& merge : merges) {
        merge->report_replaced_edits();
        merge->report_edits_without_field();
    }
}

} // namespace Vorl_runtimecore::Geodatabase
