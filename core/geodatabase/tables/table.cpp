/*
 * Answers queries on one table and keeps its extent, row count, defaults and system fields at
 * hand. query adapts the caller's clause to the way the file stores values, picks the table or its
 * view, and leaves it to query_ to build, prepare and bind the command behind the Cursor. The
 * extent lives in definition_ and is read again once the connection's change stamp differs; if it
 * is empty, the shapes are scanned. update_definition_ also renews what depends on the definition,
 * so a new one has to come in through it. After close_, calls that go through open_database_
 * throw.
 */
#include "core/geodatabase/tables/table.h"

#include "core/common/sqlite_exceptions.h"
#include "core/common/unicode_text.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/clause_rewriter.h"
#include "core/geodatabase/sql/date_literals.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geodatabase/tables/relationship_class.h"
#include "core/geodatabase/tables/stated_extent.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// A field whose default is null gets no entry, so the result tells "no default" by absence.
Row_values collect_defaults(const Table_definition& table, const auto& default_of) {
    Row_values defaults;
    for (const Field_definition& field : table.get_fields()) {
        if (Row_value value = default_of(field); !value.is_null())
            defaults.emplace(field.get_name(), std::move(value));
    }
    return defaults;
}

// The trailing space lets a keyword follow at once: fields a and b give "a,b " if `item` returns
// names unchanged.
std::string list_fields(const Table_definition& table, const auto& item) {
    std::string list;
    for (const Field_definition& field : table.get_fields())
        list.append(list.empty() ? "" : ",").append(item(field.get_name()));
    return list + ' ';
}

// Whether the rows are known by SQLite's own ids, which are no column: an asterisk leaves them out.
// A view may well have a column of that name, and then it comes twice.
bool has_hidden_ids(const Table_definition& table) {
    const std::string oid = table.get_field_name(Value_type::object_id);
    return !table.get_is_editable() && (same_name(oid, "rowid") || same_name(oid, "_rowid_"));
}

// `source` goes into the SQL as it is, so callers pass a name that is quoted already.
std::int64_t count_rows(Database& database, const std::string& source) {
    Cursor count = database.query("select count(*) from " + source);
    const Sqlite_rs::Schema_limits::Count limit(
        database.get_connection_().connection().schema_limits());
    // A count(*) without grouping has exactly one row, even for an empty table, so the result of
    // next needs no look.
    count.next();
    return count[0].as<std::int64_t>();
}

// All versions but those that have ended. Their index has these first among the versions that began
// at one moment, and most versions began with one of a few transactions. Else this gives nothing,
// as looking at one moment takes as long as looking at some fifty rows.
std::optional<std::int64_t> count_by_versions(Database& database, const std::string& name) {
    // Asks for an index whose first column is gdb_from_date, as seqno 0 is the first. Without one,
    // each lookup by beginning would read the whole table, so the caller counts in the ordinary
    // way.
    Cursor index =
        database.query("select 1 from pragma_index_list(?) i, pragma_index_info(i.name) c"
                       " where c.seqno = 0 and c.name = 'gdb_from_date' collate nocase");
    index.bind(1, std::string_view(unquote_name(name)));
    if (!index.next())
        return std::nullopt;
    const std::int64_t versions = count_rows(database, quote_name(name));
    // One beginning is allowed for each 100 versions, up to 10,000: 50,000 versions allow 500, and
    // 2,000,000 reach the cap.
    const int most_beginnings = int(std::min<std::int64_t>(versions / 100, 10'000));
    const std::string ended =
        "(select count(*) from " + quote_name(name) + " where gdb_from_date = at and gdb_to_date ";
    // Takes from the number of all versions, for each beginning, those that ended before the
    // infinite date and those whose gdb_to_date is null. If 1,000 versions have 30 ended ones and
    // 2 with null, 968 remain. The second column tells how many beginnings were found.
    Cursor count =
        database.query("with recursive " + beginnings_of_versions(name, most_beginnings) +
                       " select (select count(*) from " + quote_name(name) + ") - total(" + ended +
                       "< " + Change_tracking::GDB_INFINITE_DATE + ") + " + ended +
                       "is null)), count(*) from beginnings");
    // As many beginnings as the limit allows may mean that the list was cut short. Ended versions
    // of the others would then be missing from the sum and the count would be too high.
    if (!count.next() || count[1].as<std::int64_t>() == most_beginnings)
        return std::nullopt;
    // total() yields a floating-point number, unlike sum(), which would give null if there were no
    // beginnings.
    return std::int64_t(count[0].as<double>());
}

// GDAL keeps the count of a GeoPackage's table by triggers, which work for whoever edits it. But
// they count a row once more that is replaced, so the rows themselves are counted where that is
// soon done.
std::optional<std::int64_t> read_feature_count(Database& database, const std::string& name) {
    if (database.get_database_type() != Database_type::geopackage ||
        !database.get_connection_().connection().table_exists("gpkg_ogr_contents"))
        return std::nullopt;
    // The stored count is used only above 100,000 and while exactly two counting triggers exist.
    // If one was dropped, the inner count is 1, no row comes back, and the rows themselves are
    // counted.
    Cursor count = database.query(
        "select feature_count from gpkg_ogr_contents where table_name = ?1 collate nocase and"
        " feature_count > 100000 and 2 = (select count(*) from sqlite_master where"
        " type = 'trigger' and tbl_name = ?1 collate nocase and"
        " (name like 'trigger_insert_feature_count_%' or"
        " name like 'trigger_delete_feature_count_%'))");
    count.bind(1, std::string_view(unquote_name(name)));
    if (!count.next())
        return std::nullopt;
    return count[0].as<std::int64_t>();
}

// The range takes in whatever Value_type lists from int16 to int64, so a type inserted between
// them becomes a number here.
bool is_number(Value_type type) {
    return type == Value_type::object_id || type == Value_type::float32 ||
           type == Value_type::float64 || (type >= Value_type::int16 && type <= Value_type::int64);
}

// Ignores the letter case of all scripts, where that leaves no doubt.
const Field_definition* find_field_for_people(const Table_definition& table,
                                              std::string_view name) {
    // The ordinary lookup goes first, so that the wider comparison can't make a name ambiguous
    // that already has its field. The wider one lets HÖHE find Höhe; if two fields fit, the result
    // is null.
    if (const Field_definition* const field = table.find_field(name))
        return field;
    const Field_definition* found = nullptr;
    for (const Field_definition& field : table.get_fields()) {
        if (!Common::Unicode::equals_ignoring_case(unquote_name(field.get_name()),
                                                   unquote_name(name)))
            continue;
        if (found)
            return nullptr;
        found = &field;
    }
    return found;
}

// Whether a table that the clause names, as that of a subquery, has the column.
bool is_column_of_tables_in(std::string_view clause, std::string_view column,
                            Sqlite_rs::Connection& connection) {
    // Each token is tried as a table's name, whatever its place in the clause, so a word that
    // merely equals a table's name counts too. The loop ends only because token_length takes
    // something off a clause that isn't empty.
    while (!clause.empty()) {
        const std::string name = unquote_name(clause.substr(0, token_length(clause)));
        clause.remove_prefix(token_length(clause));
        if (connection.table_exists(name) &&
            connection
                .query("select 1 from pragma_table_xinfo(?) where name = ? collate nocase", name,
                       unquote_name(column))
                .step())
            return true;
    }
    return false;
}

// Somebody who writes a text in double quotes reads how it is done.
void prepare_query(Database_command& command, const std::string& sql, std::string_view clause) {
    constexpr std::string_view unknown = "no such column: ";
    command.set_sql(sql);
    try {
        command.prepare(Database_command::Type::select);
    } catch (const Common::Sqlite_error_exception& error) {
        // The hint is added only if SQLite misses a column and the clause has that very name in
        // its quoted form, as in species = "Oak". Other errors go on unchanged.
        const std::string& message = error.message();
        if (!message.starts_with(unknown) ||
            clause.find(Sqlite_rs::quote_bare_name(message.substr(unknown.size()))) == clause.npos)
            throw;
        throw Common::Sqlite_error_exception(message, " (write texts in single quotes)",
                                             this_library);
    }
}

} // namespace

// The definition handed in counts as current, so its extent isn't read again until the change
// stamp moves. The stamp's initializer uses database_, which therefore has to be declared before
// extent_stamp_ in the class.
Table::Table(std::shared_ptr<Database> database, Table_definition definition)
    : database_(std::move(database)),
      extent_stamp_(database_->get_connection_().get_change_stamp()) {
    update_definition_(std::move(definition));
}

Table::~Table() = default;

const std::shared_ptr<Database>& Table::open_database_() const {
    if (!database_)
        throw Common::Illegal_state_exception("The table is closed: ", definition_.get_name(),
                                              this_library);
    return database_;
}

// The commands and attachments go while this table still holds the database. definition_ stays,
// and open_database_ takes the name for its message from it.
void Table::close_() {
    release_commands_();
    attachments_.reset();
    database_.reset();
}

void Table::release_commands_() {
    insert_commands_.clear();
    is_edited_command_.reset();
}

// Commands prepared for the old definition go first. An existing attachment manager is told the
// new name and kept, so those who share it stay with the right table. The definition is moved only
// after its last use, and the system fields are then read from the new one.
void Table::update_definition_(Table_definition definition) {
    release_commands_();
    if (!definition.get_attachments_enabled())
        attachments_.reset();
    else if (attachments_)
        attachments_->table_renamed(definition.get_name());
    else
        attachments_ = std::make_shared<Attachment_manager>(database_, definition.get_name());
    definition_ = std::move(definition);
    setup_system_fields_();
}

void Table::setup_system_fields_() {
    system_fields_.clear();
    system_fields_[definition_.get_creator_field()] = System_field::user;
    system_fields_[definition_.get_creation_time_field()] = System_field::time;
    system_fields_[definition_.get_editor_field()] = System_field::user;
    system_fields_[definition_.get_edit_time_field()] = System_field::time;
    // Tracking fields that the table lacks have the name "" and all land under that one key, so a
    // single erase removes them.
    system_fields_.erase("");
    if (definition_.get_change_tracked()) {
        system_fields_[Change_tracking::GDB_FROM_DATE] = System_field::archive_start;
        system_fields_[Change_tracking::GDB_TO_DATE] = System_field::archive_end;
    }
}

// A change-tracked table also stores versions that have ended, so reading goes through its view.
std::string Table::get_source_name_() const {
    const std::string& name = definition_.get_name();
    return quote_name(definition_.get_change_tracked() ? construct_table_view_name(name) : name);
}

// SQLite counts all entries of an index much faster than those that a condition picks. So both of
// these spare it the rows one by one.
std::int64_t Table::get_row_count() {
    const auto count = definition_.get_change_tracked()
                           ? count_by_versions(*open_database_(), definition_.get_name())
                           : read_feature_count(*open_database_(), definition_.get_name());
    // Either shortcut gives nothing where it can't be relied on or wouldn't pay. database_ needs
    // no check here, as both branches above went through open_database_, which throws if the table
    // is closed.
    return count ? *count : count_rows(*database_, get_source_name_());
}

std::shared_ptr<Geometry::Envelope> Table::get_extent() {
    refresh_extent_();
    if (definition_.get_extent_().is_empty() && definition_.update_extent_(scan_extent_())) {
        // Storing it only spares the next reader the scan, and the next edit does so anyway.
        try {
            database_->update_extent_(definition_.get_name(), definition_.get_extent_());
        } catch (const Common::Sqlite_readonly_exception&) {
            // The scanned extent didn't reach the file. Clearing the stamp lets the next
            // refresh_extent_ read the stored one again, so that an extent still missing there is
            // scanned and stored at a later call. A busy database is treated alike.
            extent_stamp_ = {};
        } catch (const Common::Sqlite_busy_exception&) {
            extent_stamp_ = {};
        }
    }
    // Callers get a copy, so changing it leaves the table's own extent alone.
    return std::make_shared<Geometry::Envelope>(definition_.get_extent_());
}

void Table::include_in_extent_(const Geometry::Envelope& envelope) {
    if (envelope.is_empty())
        return;
    refresh_extent_();
    // A file may have rows and yet state no extent.
    const bool found =
        definition_.get_extent_().is_empty() && definition_.update_extent_(scan_extent_());
    // update_extent_ has to stand before `found`, as || would skip it otherwise and the new
    // envelope would be lost. `found` matters when the scan gave 0 to 10 and the new shape lies
    // within, at 3 to 4: the shape changes nothing, yet the scanned extent must still be stored.
    if (definition_.update_extent_(envelope) || found)
        database_->update_extent_(definition_.get_name(), definition_.get_extent_());
}

// Other connections grow the stored extent, and rollbacks shrink it.
void Table::refresh_extent_() {
    // The stamp is taken before the extent is read and kept only afterwards. A change in between,
    // or a read that throws, thus leaves a difference that makes the next call read again.
    const Change_stamp stamp = open_database_()->get_connection_().get_change_stamp();
    if (stamp == extent_stamp_ || !definition_.find_field(Value_type::geometry))
        return;
    // A view takes its extent from the entry of the table that it shows.
    const std::string& name = (viewed_table_ ? *viewed_table_ : definition_).get_name();
    definition_.set_extent_(
        database_->get_catalog_dataset_()->get_item_definition({Item_type::table, name}).extent);
    extent_stamp_ = stamp;
}

Geometry::Envelope Table::scan_extent_() {
    if (!definition_.find_field(Value_type::geometry))
        return Geometry::Envelope();
    // With the largest possible limit find_extent never gives up, so the optional always has a
    // value.
    return *find_extent(*this, "", std::numeric_limits<std::int64_t>::max());
}

bool Table::has_spindex() const {
    return std::ranges::any_of(definition_.get_indexes(), &Index_definition::is_spatial);
}

// Works on a copy, so the caller's filter keeps its own clause and can be used again.
Cursor Table::query(const Query_filter& filter) {
    Query_filter own = filter;
    rewrite_clause_(own);
    if (definition_.get_change_tracked())
        own.force_order_by_();
    return query_(std::move(own), get_source_name_(), true);
}

void Table::rewrite_clause_(Query_filter& filter) const {
    // This refers into the filter, so the filter must not change until the rewritten clause is
    // complete.
    const std::string& clause = filter.get_where_clause_();
    // A plain search for letters, which also finds "abs" in "absent". Such a false hit only leads
    // to a rewrite that wasn't called for.
    const auto mentions = [&](std::string_view word) {
        return Common::Ascii::find_ignoring_case(clause, word) != clause.npos;
    };
    const bool as_text = open_database_()->get_database_type() == Database_type::geopackage;
    const Field_definition* const shape = definition_.find_field(Value_type::geometry);
    const bool is_shapefile =
        shape && shape->get_geometry_storage() == Geometry_storage::shape_buffer;
    // may_hold_text_ may query the database, so its answer is kept for a field that the clause
    // names several times.
    std::map<const Field_definition*, bool> may_hold_text;
    const Column_finder column = [&](std::string_view name) -> std::optional<Clause_column> {
        const Field_definition* const field = find_field_for_people(definition_, name);
        if (!field)
            return std::nullopt;
        Clause_column found{.name = field->get_name(), .is_number = is_number(field->get_type())};
        if (as_text && found.is_number && field->get_type() != Value_type::object_id) {
            const auto [known, is_new] = may_hold_text.try_emplace(field);
            if (is_new)
                known->second = may_hold_text_(found.name);
            found.may_hold_text = known->second;
        }
        // Only GeoPackages and shapefiles have columns of days, recognized by the field's width.
        // Any other date counts as having a time.
        if (field->get_type() == Value_type::date)
            found.date = (as_text || is_shapefile) && field->get_width() == day_field_width
                             ? Date_column::day
                             : Date_column::time;
        found.is_indexed =
            std::ranges::any_of(definition_.get_indexes(), [&](const Index_definition& index) {
                return index.covers(found.name);
            });
        return found;
    };
    const bool has_dates = std::ranges::any_of(definition_.get_fields(), [&](const auto& field) {
        return field.get_type() == Value_type::date && mentions(unquote_name(field.get_name()));
    });
    // SQLite sorts every text after every number, so height > 5 would also pick a row that holds
    // the text 'n/a'. A lone = has no such effect and doesn't call for a rewrite by itself.
    const bool may_order_numbers =
        as_text && (clause.find_first_of("<>+-*/%") != clause.npos || mentions("between") ||
                    mentions("abs") || mentions("round"));
    const auto is_elsewhere = [&](std::string_view name) {
        return is_column_of_tables_in(clause, name, database_->get_connection_().connection());
    };
    if (has_dates || may_order_numbers || mentions("like") || mentions("lower") ||
        mentions("upper") || has_unusual_names(clause, column))
        filter.set_where_clause(rewrite_clause(clause, as_text, column, is_elsewhere));
}

// Whether another program may have left texts among a column's numbers. An index tells it at once.
// Without one, conditions cost no more if they expect some.
bool Table::may_hold_text_(std::string_view column) const {
    const auto begins_with_column = [&](const Index_definition& index) {
        return !index.is_spatial() && same_name(index.get_fields().front(), column);
    };
    // Without an index that begins with the column the answer is true at once, with no query.
    // Otherwise the index finds the first value at or after the empty text: 'n/a' is one, while
    // 5.5 sorts before all texts.
    return std::ranges::none_of(definition_.get_indexes(), begins_with_column) ||
           open_database_()
               ->query("select 1 from " + quote_name(definition_.get_name()) + " where " +
                       quote_name(column) + " >= '' limit 1")
               .next();
}

std::unique_ptr<Database_command> Table::create_command_() const {
    auto command = open_database_()->create_database_command_();
    if (const Field_definition* shape = definition_.find_field(Value_type::geometry)) {
        command->set_spatial_ref(shape->get_spatial_ref());
        command->set_geometry_storage(shape->get_geometry_storage());
    }
    // Left unset if the table has no object id field; query_ then names rowid instead where it
    // adds the special fields.
    if (const Field_definition* oid = definition_.find_field(Value_type::object_id))
        command->set_oid_field(oid->get_name());
    command->set_global_id_field(definition_.get_field_name(Value_type::global_id));
    command->set_editor_tracking_fields(definition_.get_editor_field(),
                                        definition_.get_creator_field());
    return command;
}

void Table::use_spatial_index_(Query_filter& filter, Database_command& command, bool joined) const {
    // A view has no index of its own, so the index and the ids are those of the table it shows.
    const Table_definition& stored = viewed_table_ ? *viewed_table_ : definition_;
    std::string index = stored.get_spatial_index_name();
    const std::string oid = stored.get_field_name(Value_type::object_id);
    // Only a plain table read by itself offers SQLite's row ids to the index. In joins, views,
    // change-tracked tables and subselects with hidden ids, a named column has to lead to the
    // indexed rows.
    const bool has_row_ids =
        !joined && !viewed_table_ && !stored.get_change_tracked() && !has_hidden_ids(stored);
    // The condition has two cases: a virtual index is dropped for joins, any other index if the
    // rows have neither row ids nor an object id field.
    if (unquote_name(index) == virtual_spatial_index ? joined : !has_row_ids && oid.empty())
        index.clear();
    // In a join both tables may have an id column of the same name, so it is qualified with this
    // table's name.
    if (!has_row_ids)
        filter.set_indexed_table_({stored.get_name(), oid,
                                   joined ? qualify(definition_.get_name(), oid) : quote_name(oid),
                                   stored.get_change_tracked()});
    // The filter writes the SQL and the command carries out the search, so both have to get the
    // same name, even when it has been cleared.
    filter.set_spindex_name_(index);
    command.set_spatial_index(index);

    const Field_definition* const shape = stored.find_field(Value_type::geometry);
    const auto reference =
        shape && shape->get_spatial_ref() ? shape->get_spatial_ref()->get_spatial_ref() : nullptr;
    if (reference && reference->is_pannable())
        filter.set_repeating_world_(reference->get_pannable_extent());
}

Cursor Table::query_(Query_filter filter, const std::string& source, bool add_special_fields) {
    auto command = create_command_();
    const std::string shape = definition_.get_field_name(Value_type::geometry);
    // A table without shapes ignores the spatial relation, and the other conditions alone decide.
    if (const auto relation = filter.get_spatial_relation_(); relation && !shape.empty()) {
        // A call without special fields is one for a join, hence the negation for `joined`.
        use_spatial_index_(filter, *command, !add_special_fields);
        command->set_spatial_relation(*relation, filter.get_relate_string_());
        command->set_search_geometry(filter.get_search_geometry_(),
                                     filter.get_input_spatial_ref_());
        command->set_search_envelopes(filter.get_search_envelopes_());
    }
    command->set_output_spatial_reference(filter.get_output_spatial_ref_());
    command->set_row_limit(filter.get_limit_());
    command->set_has_condition(!filter.get_where_clause_().empty());

    const std::string oid = definition_.get_field_name(Value_type::object_id);
    // The ids take three steps in a fixed order: the condition names the set of rows before the
    // SQL is built, the command is prepared, and only then are the ids bound.
    if (filter.get_ids_())
        filter.require_((oid.empty() ? "rowid" : quote_name(oid)) + " in " +
                        command->setup_bind_rows());
    if (add_special_fields && oid.empty())
        command->set_oid_field("rowid");
    // With object id rowid on table t this reads from (select rowid, * from t), which turns the
    // hidden id into a column that the outer query can name.
    const std::string rows = has_hidden_ids(definition_)
                                 ? "(select " + quote_name(oid) + ", * from " + source + ')'
                                 : source;
    prepare_query(*command,
                  add_special_fields
                      ? filter.get_sql_(rows, oid.empty() ? "rowid" : oid,
                                        definition_.get_field_name(Value_type::global_id), shape,
                                        "")
                      : filter.get_sql_(source, "", "", "", ""),
                  filter.get_where_clause_());
    if (filter.get_ids_())
        command->bind_rows(*filter.get_ids_());
    return Cursor(std::move(command), attachments_);
}

Row_values Table::get_defaults() const {
    return collect_defaults(definition_, [](auto& field) { return field.get_default_value(); });
}

Row_values Table::get_defaults(std::int32_t subtype) const {
    return collect_defaults(
        definition_, [&](auto& field) { return field.get_default_value_for_subtype(subtype); });
}

std::string Table::get_attachment_table_name() const {
    return attachments_ ? attachments_->get_attachment_table_name() : "";
}

std::vector<std::string> Table::get_relationship_classes() {
    std::vector<std::string> names;
    for (auto& related : open_database_()->get_catalog_dataset_()->get_related_items_origins(
             {Item_type::table, definition_.get_name()})) {
        // The catalog also gives items that are related in other ways, which are no relationship
        // classes of this table.
        if (related.relationship_type == Relationship_type::datasets_related_through)
            names.push_back(std::move(related.name));
    }
    return names;
}

Cursor Table::get_related(const std::string& relationship_class, const Ids& ids,
                          const std::optional<Query_filter>& filter) {
    return open_database_()
        ->open<Relationship_class>(relationship_class)
        ->get_related(definition_.get_name(), current_ids_(ids), filter);
}

Cursor Table::get_related(std::int64_t service_id, const Ids& ids,
                          const std::optional<Query_filter>& filter) {
    // Only relationships that matched a class in the catalog have an entry, so an id that the
    // service does state can still end in the exception.
    const auto& relationships = read_service_definition_().relationships;
    const auto found = relationships.find(service_id);
    if (found == relationships.end())
        throw Item_not_found_exception("", this_library);
    return get_related(found->second, ids, filter);
}

const Service_definition& Table::read_service_definition_() {
    if (service_)
        return *service_;
    // Read at first use and kept in service_, so later calls neither query nor parse.
    service_ = read_service_definition(*open_database_(), definition_.get_name());
    if (database_->get_database_type() == Database_type::geopackage) {
        // SQLite computes these columns itself, and refuses values for them.
        for (const Field_definition& field : definition_.get_fields()) {
            // Object ids and global ids are not editable either, but are left out of the set.
            if (!field.get_editable() && field.get_type() != Value_type::object_id &&
                field.get_type() != Value_type::global_id)
                service_->read_only_fields.insert(field.get_name());
        }
    }
    return *service_;
}

const std::set<std::string, iless>& Table::get_read_only_fields_() {
    return read_service_definition_().read_only_fields;
}

bool Table::allow_others_to_query_() {
    return read_service_definition_().allow_others_to_query;
}

// Follows a single step: if -5 became 12, it gives 12, and an id that never changed comes back as
// it is. It doesn't test the sign; current_ids_ does that and leaves other ids alone.
std::int64_t Table::check_negative_id(std::int64_t id) const {
    const auto changed = row_id_map_.find(id);
    return changed == row_id_map_.end() ? id : changed->second;
}

Table::Ids Table::current_ids_(Ids ids) const {
    for (std::int64_t& id : ids)
        id = id < 0 ? check_negative_id(id) : id;
    return ids;
}

void Table::row_ids_changed_(const std::vector<std::pair<std::int64_t, std::int64_t>>& ids) {
    for (const auto& [before, after] : ids)
        row_id_map_[before] = after;
}

// The prefix joins the bare name before quoting, so that the quotes enclose the whole alias. Field
// Height with qualifier "a." and prefix "p_" is read from a and named p_Height.
std::string select_fields(const Table_definition& table, std::string_view qualifier,
                          std::string_view prefix) {
    return list_fields(table, [&](const std::string& name) {
        return std::string(qualifier) + quote_name(name) + " AS " +
               Sqlite_rs::quote_bare_name(std::string(prefix) + unquote_name(name));
    });
}

// Builds the same aliases as select_fields but without a source, for a query around that one. Both
// need the same prefix, or the names won't meet.
std::string select_join_fields(const Table_definition& table, std::string_view prefix) {
    return list_fields(table, [&](const std::string& name) {
        return Sqlite_rs::quote_bare_name(std::string(prefix) + unquote_name(name));
    });
}

} // namespace Vorl_runtimecore::Geodatabase
