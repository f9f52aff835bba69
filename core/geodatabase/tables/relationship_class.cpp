/*
 * Finds, makes, changes and deletes the relationships between the rows of two tables by building
 * SQL from a class's definition. A simple class keeps its links in a foreign key column of the
 * destination table, and the others in a table named after the class. Reads go through
 * Related_query, which turns either layout and either direction into one join. Edits turn object
 * ids into key expressions, then open a Link_edit, test the cardinality and write, and last until
 * its commit() only if nothing throws before. The methods at the end keep an open class in step
 * with schema changes and with their rollback.
 */
#include "core/geodatabase/tables/relationship_class.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sync/change_tracking.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Cardinality = Relationship_class_definition::Cardinality;

// A Related_end is the origin or the destination of a class, with the SQL that concerns it. Columns
// are always qualified, so that SQLite cannot take a missing one for a text.
struct Related_end {
    // The alias is made from name(), which reads the table, so `table` has to be declared before
    // `alias`: members are initialised in the order of their declaration.
    Related_end(Database& database, const std::string& table_name, std::string primary,
                std::string foreign)
        : table(database.open<Table>(table_name)), alias(quote_name(name())),
          primary_key(std::move(primary)), foreign_key(std::move(foreign)) {}

    const std::string& name() const { return table->describe().get_name(); }
    // Empty if the table has no field of that type; select_list_() relies on this for tables
    // without a global id.
    std::string field(Value_type type) const { return table->describe().get_field_name(type); }
    std::string source() const { return table->get_source_name_() + " as " + alias; }

    // The primary key of the row with that object id, as an expression.
    std::string key_of(std::int64_t id) const {
        // The id passes the table's check before it becomes SQL text. Being a number, it needs no
        // quoting or binding.
        const std::string number = std::to_string(table->check_negative_id(id));
        const std::string object_id = field(Value_type::object_id);
        // If the primary key is the object id itself, the id is already the key: 7 gives "7".
        // Otherwise a subquery fetches the key of row 7. Without such a row it yields null, and a
        // comparison with null matches nothing.
        if (same_name(primary_key, object_id))
            return number;
        return "(select " + qualify(alias, primary_key) + " from " + source() + " where " +
               qualify(alias, object_id) + " = " + number + ")";
    }

    std::shared_ptr<Table> table;
    std::string alias;
    std::string primary_key;
    std::string foreign_key;
};

// Both foreign keys are columns of the table that holds the links, not of the end they are stored
// with. In a simple class that is the destination table, and the origin's foreign key is the one
// in use.
Related_end origin_of(Database& database, const Relationship_class_definition& definition) {
    return {database, definition.get_origin_table(), definition.get_origin_primary_key(),
            definition.get_origin_foreign_key()};
}

Related_end destination_of(Database& database, const Relationship_class_definition& definition) {
    return {database, definition.get_destination_table(), definition.get_destination_primary_key(),
            definition.get_destination_foreign_key()};
}

// A Link_edit is one change of the table that holds a class's foreign keys, made through its
// editing view if it has one.
class Link_edit {
public:
    // The edit starts here, so the look-ups of has_row() and the write after them share one
    // transaction. If something throws before commit(), the transaction is destroyed uncommitted,
    // and before the table, as members are destroyed in reverse order.
    Link_edit(Database& database, const std::string& table)
        : database_(database), table_(database.open<Table>(table)),
          target_(table_->get_source_name_()), transaction_(table_->start_edit_()) {}

    const std::string& target() const { return target_; }

    // The expression goes into the SQL as it stands. It must be a number or a subquery built here;
    // values from a caller are bound through run().
    std::string equals(const std::string& column, const std::string& expression) const {
        return qualify(target_, column) + " = " + expression;
    }

    bool has_row(const std::string& condition) const {
        return database_.query("select 1 from " + target_ + " where " + condition).next();
    }

    // Sets columns to expressions, and others to the values.
    void update(std::string assignments, const Row_values& values, const std::string& condition) {
        // The placeholders follow the order of `values`, which is the order in which run() binds
        // them. With the assignment K = 7 and the values A and B this gives K = 7, A = ?, B = ?.
        for (const auto& [name, value] : values)
            assignments += (assignments.empty() ? "" : ", ") + quote_name(name) + " = ?";
        // The condition must hold no placeholder of its own, since run() binds just the values.
        run("update " + target_ + " set " + assignments + " where " + condition, values);
    }

    void run(const std::string& sql, const Row_values& values = {}) {
        Command command = database_.create_command(sql);
        // SQLite counts parameters from 1, so the index is raised before each use.
        int index = 0;
        for (const auto& [name, value] : values) {
            // The throw comes before the command is executed, so a geometry among the values
            // leaves the table as it was.
            if (value.get_type() == Value_type::geometry)
                throw Field_not_supported_on_relationship_class_exception(name, this_library);
            command.bind_value(++index, value);
        }
        command.execute();
    }

    void commit() { transaction_->commit(); }

private:
    Database& database_;
    const std::shared_ptr<Table> table_;
    const std::string target_;
    const std::unique_ptr<Transaction> transaction_;
};

// A class's own table keeps its links to destination rows that have been deleted: they do not
// count.
void enforce_cardinality(const Link_edit& edit, const Relationship_class_definition& definition,
                         const std::string& origin_key, const Related_end& destination) {
    if (definition.get_cardinality() != Cardinality::one_to_one)
        return;
    std::string is_taken = edit.equals(definition.get_origin_foreign_key(), origin_key);
    if (definition.requires_table_())
        is_taken += " and " + qualify(edit.target(), destination.foreign_key) + " in (select " +
                    qualify(destination.alias, destination.primary_key) + " from " +
                    destination.source() + ')';
    // The origin counts as taken even if the row it has is the very destination that is asked for,
    // so making the same one-to-one relationship twice throws.
    if (edit.has_row(is_taken))
        throw Relationship_class_one_to_one_exception("", this_library);
}

// Points a destination row of a simple class at the key, which is an expression.
void set_foreign_key(Link_edit& edit, const Relationship_class_definition& definition,
                     const Related_end& destination, std::int64_t id, const std::string& key) {
    // The key is part of the assignment and not a bound value, so that it can be a subquery, or
    // "null" to remove the link. Whatever origin the row pointed at before is overwritten.
    edit.update(quote_name(definition.get_origin_foreign_key()) + " = " + key, {},
                edit.equals(destination.field(Value_type::object_id),
                            std::to_string(destination.table->check_negative_id(id))));
}

// Picks the rows of the class's own table that join the two. If both primary keys are object ids,
// origin 3 and destination 5 ask for an origin foreign key of 3 and a destination foreign key of
// 5.
std::string link_condition(const Link_edit& edit, const Related_end& origin, std::int64_t origin_id,
                           const Related_end& destination, std::int64_t destination_id) {
    return edit.equals(origin.foreign_key, origin.key_of(origin_id)) + " and " +
           edit.equals(destination.foreign_key, destination.key_of(destination_id));
}

// A Related_query puts together the join from given rows to the rows that are related to them.
class Related_query {
public:
    // Forward means from origin rows to destination rows. The two ends swap roles here, so that
    // the rest of the class need not know the direction.
    Related_query(Database& database, const Relationship_class_definition& definition, bool forward)
        : definition_(definition),
          given_((forward ? origin_of : destination_of)(database, definition)),
          related_((forward ? destination_of : origin_of)(database, definition)) {
        // In a class from a table to itself both ends would have one alias, and the join's columns
        // would be ambiguous. The given end gives way, because the filter and the column list name
        // the related rows by the table's own name.
        if (same_name(given_.alias, related_.alias))
            given_.alias = quote_name(std::string(Change_tracking::GDB_ALIAS_QUALIFIER) + "given");

        const std::string& foreign_key = definition.get_origin_foreign_key();
        // The destination holds the foreign key. Going forward, the related row's foreign key must
        // equal the given row's primary key; going back, the related row's primary key must equal
        // the given row's foreign key.
        if (!definition.requires_table_()) {
            related_key_ = forward ? foreign_key : related_.primary_key;
            given_key_ = qualify(given_.alias, forward ? given_.primary_key : foreign_key);
            given_source_ = given_.source();
            return;
        }
        const std::string link = quote_name(definition.get_name());
        related_key_ = related_.primary_key;
        given_key_ = qualify(link, related_.foreign_key);
        // The class's table is joined to the given rows first, which leaves one key to compare
        // with the related rows. A tracked class is read through its view, but under the alias of
        // the class's name, so the qualified columns are the same in both cases.
        given_source_ =
            (definition.get_change_tracked() ? quote_name(construct_table_view_name(link)) : link) +
            " as " + link + " join " + given_.source() + " on (" +
            qualify(given_.alias, given_.primary_key) + " = " + qualify(link, given_.foreign_key) +
            ")";
    }

    Cursor run(const std::vector<std::int64_t>& ids, const std::optional<Query_filter>& filter) {
        const std::string is_given = is_given_(ids);
        // This condition serves both forms of the query below. With a filter, the related alias
        // stands for a subquery instead of the table.
        Query_filter query(select_list_(), is_given + " and " +
                                               qualify(related_.alias, related_key_) + " = " +
                                               given_key_);
        if (!filter)
            return related_.table->query_(query, related_.source() + " join " + given_source_,
                                          false);

        // The filter sees only rows that are related. Its limit counts after the spatial test, and
        // the cross join and the endless inner limit make SQLite keep its order.
        query.copy_spatial_filter_(*filter);
        // With a limit of 10 on the inner query, some of its ten rows could fail the spatial test
        // outside, and fewer than ten would come back although more match.
        query.set_limit(filter->get_limit_());
        Query_filter inner = *filter;
        inner.set_limit(0);
        related_.table->rewrite_clause_(inner);
        // The test with "in" lets a related row appear here once, however many given rows it
        // belongs to, and keeps the given table's columns out of the filter's sight. The join
        // outside then repeats the row for each given row.
        const std::string candidates = "(select * from " + related_.source() + " where " +
                                       qualify(related_.alias, related_key_) + " in (select " +
                                       given_key_ + " from " + given_source_ + " where " +
                                       is_given + ")) as " + related_.alias;
        // The outer condition compares `related_key_`, so that column has to come out of the
        // filtered query.
        const std::string filtered =
            inner.get_sql_(candidates, related_.field(Value_type::object_id), "",
                           related_.field(Value_type::geometry), related_key_);
        // In SQLite a negative limit means no limit.
        return related_.table->query_(query,
                                      "(" + filtered + "\nlimit -1) as " + related_.alias +
                                          " cross join " + given_source_,
                                      false);
    }

private:
    std::string is_given_(const std::vector<std::int64_t>& ids) const {
        std::string list;
        for (const std::int64_t id : ids)
            list += (list.empty() ? "" : ",") + std::to_string(given_.table->check_negative_id(id));
        // SQLite allows an empty list after "in", so no ids give no rows. An id given twice counts
        // once, as the list is just tested for membership.
        return qualify(given_.alias, given_.field(Value_type::object_id)) + " in (" + list + ")";
    }

    std::string select_list_() const {
        std::string list = related_.alias + ".*";
        const auto add = [&](const std::string& alias, const std::string& table,
                             const std::string& field) {
            if (!field.empty())
                list += ", " + qualify(alias, field) + " as " + make_placeholder(table, field);
        };
        for (const Field_definition& field : definition_.get_fields())
            add(definition_.get_name(), definition_.get_name(), field.get_name());
        // The column is read through the alias but named after the table. In a class from a table
        // to itself the caller therefore sees the table's real name and not the substitute alias.
        add(given_.alias, given_.name(), given_.field(Value_type::object_id));
        add(given_.alias, given_.name(), given_.field(Value_type::global_id));
        return list;
    }

    // Held by reference: a Related_query must not outlive the definition. get_related() uses it
    // within one expression.
    const Relationship_class_definition& definition_;
    Related_end given_;
    const Related_end related_;

    // A related row has in its column `related_key_` what `given_key_` is in `given_source_`.
    std::string related_key_;
    // This one is already qualified, while `related_key_` is a bare column name that run()
    // qualifies itself.
    std::string given_key_;
    std::string given_source_;
};

} // namespace

const std::shared_ptr<Database>& Relationship_class::open_database_() const {
    if (!database_)
        throw Common::Illegal_state_exception("The relationship class is closed.", this_library);
    return database_;
}

Cursor Relationship_class::get_related(const std::string& table, const Ids& ids,
                                       const std::optional<Query_filter>& filter) {
    // Names are compared and not objects. In a class from a table to itself the name is the
    // origin's, so the search goes forward.
    const bool forward = same_name(table, definition_.get_origin_table());
    return Related_query(*open_database_(), definition_, forward).run(ids, filter);
}

Cursor Relationship_class::get_related(const std::shared_ptr<Table>& table, const Ids& ids,
                                       const std::optional<Query_filter>& filter) {
    return get_related(table->describe().get_name(), ids, filter);
}

void Relationship_class::create_relationship(std::int64_t origin_id, std::int64_t destination_id) {
    if (definition_.requires_table_())
        return create_relationship(origin_id, destination_id, {});
    Database& database = *open_database_();
    const Related_end destination = destination_of(database, definition_);
    const std::string origin_key = origin_of(database, definition_).key_of(origin_id);
    Link_edit edit(database, destination.name());
    // The check has to come before the write, or it would find the link just made and throw.
    enforce_cardinality(edit, definition_, origin_key, destination);
    set_foreign_key(edit, definition_, destination, destination_id, origin_key);
    edit.commit();
}

void Relationship_class::create_relationship(std::int64_t origin_id, std::int64_t destination_id,
                                             const Row_values& attributes) {
    Database& database = *open_database_();
    const std::string origin_key = origin_of(database, definition_).key_of(origin_id);
    const Related_end destination = destination_of(database, definition_);
    const std::string destination_key = destination.key_of(destination_id);
    const std::string origin_column = quote_name(definition_.get_origin_foreign_key());
    const std::string destination_column = quote_name(definition_.get_destination_foreign_key());

    Link_edit edit(database, definition_.get_name());
    enforce_cardinality(edit, definition_, origin_key, destination);
    const std::string is_destination = edit.equals(destination_column, destination_key);
    // The destination has a row already, so that row is pointed at the new origin: if 5 belonged
    // to 3 and is now given to 4, its row changes from 3 to 4. Attributes that are not passed keep
    // their old values. Many-to-many classes skip this and insert a new row.
    if (definition_.get_cardinality() != Cardinality::many_to_many &&
        edit.has_row(is_destination)) {
        edit.update(origin_column + " = " + origin_key, attributes, is_destination);
        return edit.commit();
    }

    Row_values values = attributes;
    // The generated ids replace any that the caller put among the attributes.
    if (const Field_definition* global_id = definition_.find_field(Value_type::global_id))
        values.insert_or_assign(global_id->get_name(), Database::create_guid());
    if (definition_.get_change_tracked()) {
        const Field_definition* object_id = definition_.find_field(Value_type::object_id);
        values.insert_or_assign(object_id ? object_id->get_name() : "RID",
                                generate_oid_for_base_table(database_, definition_.get_name()));
    }
    // The keys are expressions and come first; the values follow as placeholders in the order in
    // which run() binds them. Origin 3, destination 5 and one attribute A give the columns O, D, A
    // and the values 3, 5, ?.
    std::string columns = origin_column + ", " + destination_column;
    std::string expressions = origin_key + ", " + destination_key;
    for (const auto& [name, value] : values) {
        columns += ", " + quote_name(name);
        expressions += ", ?";
    }
    edit.run("insert into " + edit.target() + " (" + columns + ") values (" + expressions + ")",
             values);
    update_rowid_generator(&database, definition_.get_name());
    edit.commit();
}

void Relationship_class::update_attributes(std::int64_t origin_id, std::int64_t destination_id,
                                           const Row_values& attributes) {
    // The database is asked for before the attributes are looked at, so a closed class throws even
    // when there is nothing to change.
    Database& database = *open_database_();
    // Without attributes the statement would have nothing after "set", which is not valid SQL.
    if (attributes.empty())
        return;
    Link_edit edit(database, definition_.get_name());
    edit.update("", attributes,
                link_condition(edit, origin_of(database, definition_), origin_id,
                               destination_of(database, definition_), destination_id));
    edit.commit();
}

void Relationship_class::delete_relationship(std::int64_t origin_id, std::int64_t destination_id) {
    Database& database = *open_database_();
    const Related_end destination = destination_of(database, definition_);
    const bool has_table = definition_.requires_table_();
    Link_edit edit(database, has_table ? definition_.get_name() : destination.name());
    // With a table of its own, each row that joins the two is deleted. In a simple class the
    // destination row stays and just its foreign key becomes null.
    if (has_table)
        edit.run("delete from " + edit.target() + " where " +
                 link_condition(edit, origin_of(database, definition_), origin_id, destination,
                                destination_id));
    else
        set_foreign_key(edit, definition_, destination, destination_id, "null");
    edit.commit();
}

// Must be called while the class is open and before it changes, because the handler keeps a copy
// of the definition and of the database pointer as they are now.
void Relationship_class::restore_on_rollback_() {
    // The weak pointers let the class and the database go away before the rollback. If the
    // database has gone, the class is left closed; a class that was closed in the meantime is open
    // again afterwards.
    database_->get_connection_().on_rollback(
        [weak = weak_from_this(), database = std::weak_ptr(database_), definition = definition_] {
            const auto self = weak.lock();
            if (self && (self->database_ = database.lock()))
                self->become_(definition);
        });
}

// Moves the class from its old name to its new one in the cache. The old entry has to go while
// `definition_` still has the old name. On rollback the same steps run the other way.
void Relationship_class::become_(const Relationship_class_definition& definition) {
    auto& cache = database_->get_item_cache_<Relationship_class>(Item_type::relationship_class);
    cache.remove(definition_.get_name());
    definition_ = definition;
    definition_.clear_change_tracking_();
    cache.add(definition_.get_name(), shared_from_this());
}

void Relationship_class::update_definition_(const Relationship_class_definition& definition) {
    if (is_closed_())
        return;
    restore_on_rollback_();
    become_(definition);
}

void Relationship_class::close_until_rollback_() {
    if (is_closed_())
        return;
    restore_on_rollback_();
    // The cache entry stays. Relationship_class_schema::open() sees that the object is closed and
    // puts a new one in its place.
    database_.reset();
}

} // namespace Vorl_runtimecore::Geodatabase
