/*
 * Creates, opens, alters and deletes the tables of a geodatabase while keeping three things in
 * step: SQLite's own schema, the catalog's items and relationships, and the Table objects in the
 * database's item cache. The changing operations work in a transaction that they commit last, and
 * register rollback handlers that restore or close open Table objects. An update takes the open
 * table out of the cache, lets Table_change carry the stored table from the old definition to the
 * new one, then puts the same object back with the definition read afresh. Temporary views, one
 * per geometry type, are dropped before their table is altered or deleted.
 */
#include "core/geodatabase/tables/table_schema.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geodatabase/tables/relationship_class.h"

namespace Vorl_runtimecore::Geodatabase::Details {

namespace {

using Database_ptr = Table_schema::Database_ptr;

// The type_names go unchanged into the parentheses of an SQL "in (...)", so each name carries its
// own quotes.
struct Geometry_view {
    Geometry::Geometry_type type;
    const char* suffix;
    const char* type_names; // as ST_GeometryType gives them
};

// A line or polygon entry lists the single and the multipart name, as one Geometry_type stands for
// both. Points and multipoints are types of their own and get separate views.
constexpr Geometry_view geometry_views[] = {
    {Geometry::Geometry::GEOMETRY_POINT, "_point", "'ST_POINT'"},
    {Geometry::Geometry::GEOMETRY_MULTI_POINT, "_multipoint", "'ST_MULTIPOINT'"},
    {Geometry::Geometry::GEOMETRY_POLYLINE, "_line", "'ST_LINESTRING','ST_MULTILINESTRING'"},
    {Geometry::Geometry::GEOMETRY_POLYGON, "_polygon", "'ST_POLYGON','ST_MULTIPOLYGON'"}};

// The dot is part of the name.
std::string geometry_view_name(const std::string& table, const Geometry_view& view) {
    // Quotes come off before the suffix goes on, or the suffix would land outside them. A table
    // Roads, quoted or not, gives temp.Roads_line for polylines.
    return "temp." + unquote_name(table) + view.suffix;
}

Cache<Table>& open_tables(const Database_ptr& database) {
    return database->get_item_cache_<Table>(Item_type::table);
}

// A Table that has no database any more counts as not open, even if the cache still finds it.
// Callers get null for it and read or open the table anew.
std::shared_ptr<Table> find_open_table(const Database_ptr& database, const std::string& name) {
    auto table = open_tables(database).find(name);
    return table && table->get_database() ? table : nullptr;
}

Catalog_item_reference table_item(const std::string& name) {
    return {Item_type::table, name};
}

// A visitor that returns true has changed the class.
void visit_relationship_classes(const Database_ptr& database, const std::string& table,
                                const auto& visit) {
    database->get_catalog_dataset_()->for_each_relationship_class(
        table_item(table), [&](Relationship_class_definition& relationship) {
            // A visitor without a return value only looks, or saves its changes itself, so it is
            // reported as having changed nothing.
            if constexpr (std::is_void_v<decltype(visit(relationship))>) {
                visit(relationship);
                return false;
            } else {
                return visit(relationship);
            }
        });
}

// Reads from the catalog and not from an open Table, so it also gives the stored state while a
// change is under way. Whether a table has attachments, or holds those of another, is worked out
// here from its relationship classes.
Table_definition read_table_definition(const Database_ptr& database, const std::string& name) {
    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    const Item_record record = catalog.get_item_definition(table_item(name));
    Table_definition definition;
    if (!record.has_definition()) {
        // A name without a definition of its own may be the table behind a relationship class. Its
        // fields, indexes and tracking then come from that class, provided the class needs a table
        // at all.
        if (catalog.item_exists({Item_type::relationship_class, name})) {
            const auto relationship = database->describe<Relationship_class>(name);
            if (relationship.requires_table_()) {
                definition.set_change_tracked(relationship.get_change_tracked());
                definition.set_fields_and_indexes_(relationship.get_fields(),
                                                   relationship.get_indexes());
            }
        }
        record.set_nonreg_item_definition(name, definition);
        return definition;
    }
    record.get_item_definition(definition);
    visit_relationship_classes(database, name, [&](const auto& relationship) {
        if (!relationship.get_is_attachment_relationship())
            return;
        // The origin of an attachment relationship is the table that has attachments. Otherwise
        // this table is the one that holds them, and it learns its origin and the key that leads
        // there.
        if (same_name(relationship.get_origin_table(), name))
            definition.set_attachments_enabled_(true);
        else
            definition.set_attachment_table_info_(relationship.get_origin_table(),
                                                  relationship.get_origin_primary_key());
    });
    return definition;
}

// With the srid and the grid that the database has for its shapes.
Table_definition read_definition_for_use(const Database_ptr& database, const std::string& name) {
    Table_definition definition = read_table_definition(database, name);
    const Field_definition* shape = definition.find_field(Value_type::geometry);
    if (shape && shape->get_spatial_ref())
        shape->get_spatial_ref()->check_srid(database, definition.get_name());
    return definition;
}

void add_object_id_if_missing(Table_definition& definition) {
    // The search is by type and not by name, so an object id field with another name is enough.
    if (!definition.find_field(Value_type::object_id))
        definition.add_field({"ObjectID", Value_type::object_id});
}

// Touches only the differences between the sets. With before {A, B} and after {B, C}, the link to
// A is deleted, the link to C is created and B keeps its link. A new table passes an empty
// "before", which links every domain it uses.
void relink_domains(const Database_ptr& database, const std::string& table,
                    const std::set<std::string>& before, const std::set<std::string>& after) {
    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    for (const std::string& domain : before) {
        if (!after.contains(domain))
            catalog.delete_relationship_between_items(table_item(table),
                                                      {Item_type::domain, domain});
    }
    for (const std::string& domain : after) {
        if (!before.contains(domain))
            catalog.create_relationship_between_items(Relationship_type::domain_in_dataset,
                                                      table_item(table),
                                                      {Item_type::domain, domain});
    }
}

// A Table_change brings a stored table from one definition to another, in the caller's transaction.
class Table_change {
public:
    Table_change(Database_ptr database, Table_definition before, Table_definition& after)
        : database_(std::move(database)), before_(std::move(before)), after_(after),
          tracking_switched_(before_.get_change_tracked() != after_.get_change_tracked()) {}

    // The order matters. Domains are relinked under the old name, which the catalog uses until
    // update_item. The rename comes before the alteration, which addresses the table by its new
    // name. Change tracking, attachments and relationship classes follow update_item, as they work
    // from the new definition and name.
    void apply() {
        relink_domains(database_, before_.get_name(), get_referenced_domains(before_),
                       get_referenced_domains(after_));
        if (unquote_name(after_.get_name()) != unquote_name(before_.get_name()))
            rename_();
        // Must precede needs_rewrite_, which has to see an added object id among the new fields.
        // The field is added to the caller's own definition, as after_ is a reference.
        if (after_.get_change_tracked())
            add_object_id_if_missing(after_);
        if (needs_rewrite_())
            rewrite_();
        else
            alter_table_in_place(database_, after_.get_name(), new_fields_(), before_.get_indexes(),
                                 after_.get_indexes(), after_.get_change_tracked());
        database_->get_catalog_dataset_()->update_item(table_item(before_.get_name()), after_);
        if (after_.get_change_tracked())
            setup_change_tracking(database_, after_, Item_type::table);
        update_attachments_();
        update_relationship_classes_();
    }

private:
    // A field that was deleted and added again is new too.
    bool is_new_(const Field_definition& field) const {
        // The original name links a field to its old column. A field that was deleted and added
        // again under the same name passes the first test, as the old definition has that name;
        // the list of changed fields gives it away.
        return !before_.find_field(field.get_original_name_()) ||
               (!field.is_renamed_() &&
                std::ranges::any_of(after_.get_changed_fields_(), name_equals(field.get_name())));
    }

    std::vector<Field_definition> new_fields_() const {
        std::vector<Field_definition> fields = after_.get_fields();
        std::erase_if(fields, [&](const auto& field) { return !is_new_(field); });
        return fields;
    }

    // Null for a field that is dropped.
    const Field_definition* successor_of_(const Field_definition& old) const {
        // Matches by original name, so a rename keeps the link: if "a" became "b", the successor
        // of "a" is the field now named "b". New fields are passed over, even one that reuses the
        // old name.
        for (const Field_definition& field : after_.get_fields()) {
            if (!is_new_(field) && same_name(field.get_original_name_(), old.get_name()))
                return &field;
        }
        return nullptr;
    }

    // Decides between altering in place and rebuilding the table. Dropping or renaming a field,
    // changing whether it may be null, switching change tracking, or adding a geometry or object
    // id field needs a rewrite. Adding other fields or changing indexes alone does not.
    bool needs_rewrite_() const {
        const auto column_changes = [&](const Field_definition& old) {
            const Field_definition* field = successor_of_(old);
            return !field || unquote_name(field->get_name()) != unquote_name(old.get_name()) ||
                   field->get_nullable() != old.get_nullable();
        };
        const auto is_no_plain_column = [](const Field_definition& field) {
            return field.get_type() == Value_type::geometry ||
                   field.get_type() == Value_type::object_id;
        };
        return tracking_switched_ || std::ranges::any_of(before_.get_fields(), column_changes) ||
               std::ranges::any_of(new_fields_(), is_no_plain_column);
    }

    // Until the item is updated, the catalog knows the table by its old name.
    void rename_() {
        // The relationship classes are found by the old name but get the new one, which rewrite_
        // relies on later when it reports keys under the new table name.
        rename_table_basic(database_, before_.get_name(), after_.get_name());
        visit_relationship_classes(database_, before_.get_name(), [&](auto& relationship) {
            relationship.item_renamed_(Item_type::table, before_.get_name(), after_.get_name());
            return true;
        });
    }

    void rewrite_() {
        // With tracking on both before and after, a rewrite is refused. Past this check at most
        // one of the two definitions is tracked, so the branches at the end mean "just switched
        // on" and "just switched off". A rename done before the throw is undone by the caller's
        // transaction.
        if (before_.get_change_tracked() && after_.get_change_tracked())
            throw Cannot_update_schema_if_change_tracking_exception("", this_library);
        const std::string& name = after_.get_name();
        visit_relationship_classes(database_, before_.get_name(),
                                   [&](auto& relationship) { return follow_keys_(relationship); });
        // These fields have no old values to take over. A field that was deleted and added again
        // shares its name with an old column, so the name alone would not show that its values
        // must not be carried over.
        std::set<std::string> uncopied;
        for (const Field_definition& field : new_fields_())
            uncopied.insert(field.get_name());
        alter_table_rewrite(database_, name, after_.get_fields(), after_.get_indexes(), uncopied,
                            after_.get_change_tracked());
        if (after_.get_change_tracked())
            initialize_oid_for_base_table(database_, name,
                                          after_.get_field_name(Value_type::object_id));
        else if (before_.get_change_tracked())
            database_->remove_from_replica_(before_.get_name(), Item_type::table);
    }

    // In two steps, as one field may take the name that another gives up.
    bool follow_keys_(Relationship_class_definition& relationship) const {
        const std::string& table = after_.get_name();
        std::vector<std::pair<std::string, std::string>> renamed_keys;
        for (const Field_definition& old : before_.get_fields()) {
            const Field_definition* field = successor_of_(old);
            const std::string interim = make_placeholder(table, old.get_name());
            if (!field)
                relationship.field_dropped_(table, old.get_name());
            else if (field->is_renamed_() &&
                     relationship.field_renamed_(table, old.get_name(), interim))
                renamed_keys.emplace_back(interim, field->get_name());
        }
        for (const auto& [interim, name] : renamed_keys)
            relationship.field_renamed_(table, interim, name);
        return !renamed_keys.empty();
    }

    // Compares the flags before and after. If attachments stay enabled, there is work only when
    // change tracking was switched, as the attachments must follow the table in that.
    void update_attachments_() {
        const bool had = before_.get_attachments_enabled();
        const bool has = after_.get_attachments_enabled();
        if (has && !had)
            Attachment_manager::enable_attachments(database_, after_);
        else if (had && !has)
            Attachment_manager(database_, after_.get_name()).disable_attachments();
        else if (has && tracking_switched_)
            Attachment_manager(database_, after_.get_name())
                .set_change_tracked(after_.get_change_tracked());
    }

    void update_relationship_classes_() {
        auto& open = database_->get_item_cache_<Relationship_class>(Item_type::relationship_class);
        visit_relationship_classes(database_, after_.get_name(), [&](auto& relationship) {
            // Only classes with a table of their own have tracking to switch. The class is saved
            // here, which is why the visitor returns nothing.
            if (tracking_switched_ && relationship.requires_table_()) {
                relationship.set_change_tracked(after_.get_change_tracked());
                database_->update(relationship);
            }
            // An open Relationship_class keeps a copy of its definition, which would otherwise
            // still show the old names and keys.
            if (const auto held = open.find(relationship.get_name()))
                held->update_definition_(relationship);
        });
    }

    const Database_ptr database_;
    const Table_definition before_;
    Table_definition& after_;
    // Declared after before_ and after_, because members are initialized in order of declaration
    // and this one is computed from both.
    const bool tracking_switched_;
};

} // namespace

std::vector<std::string> Table_schema::list(const Database_ptr& database) {
    return database->list(Item_type::table);
}

bool Table_schema::exists(const Database_ptr& database, const std::string& name) {
    Catalog_dataset_base* const catalog = database->get_catalog_dataset_();
    // Either place is enough. The catalog may be null, in which case SQLite alone decides.
    return database->get_connection_().connection().table_exists(unquote_name(name)) ||
           (catalog && catalog->item_exists(table_item(name)));
}

Table_definition Table_schema::describe(const Database_ptr& database, const std::string& name) {
    // An open table answers from its own definition, without going to the catalog.
    const auto table = find_open_table(database, name);
    return table ? table->describe() : read_table_definition(database, name);
}

std::shared_ptr<Table> Table_schema::open(const Database_ptr& database, const std::string& name) {
    const auto table = find_open_table(database, name);
    return table ? table : add_to_cache_(database, read_definition_for_use(database, name));
}

std::shared_ptr<Table> Table_schema::add_to_cache_(const Database_ptr& database,
                                                   Table_definition definition) {
    auto table = std::make_shared<Table>(database, std::move(definition));
    // Filed under the name in the table's definition, which may be written differently from the
    // name the caller asked for.
    open_tables(database).add(table->describe().get_name(), table);
    return table;
}

std::shared_ptr<Table> Table_schema::create(const Database_ptr& database,
                                            Table_definition& definition, Create_option option) {
    const std::string name = definition.get_name();
    // Comes before the comparison with an existing table, whose stored definition would have the
    // object id that the caller's lacks.
    add_object_id_if_missing(definition);
    // An existing table is returned only if its definition equals the requested one. If it
    // differs, control goes on to the check inside the transaction, which throws, as the option is
    // not replace_existing.
    if (option == Create_option::keep_existing && exists(database, name)) {
        auto table = open(database, name);
        if (table->describe() == definition)
            return table;
    }
    definition.validate_subtypes();

    const auto transaction = database->start_transaction();
    if (exists(database, name)) {
        if (option != Create_option::replace_existing)
            throw Item_already_exists_exception(name, this_library);
        delete_item(database, name);
    }
    // SQLite keeps indexes and tables in one namespace, so the name of the spatial index must not
    // belong to a table either. The check follows the deletion above, so that a replaced table
    // does not stand in the way.
    const std::string index = definition.get_spatial_index_name();
    if (!index.empty() && exists(database, index))
        throw Invalid_spatial_index_name_exception(index, this_library);

    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    // Registered before the table is opened below. If a later step fails, a Table opened meanwhile
    // is closed and not left in the cache for a table that is gone.
    close_on_rollback_(database, name);
    catalog.create_item(table_item(name), definition);
    create_table_basic(database, definition);
    if (definition.get_change_tracked())
        setup_change_tracking(database, definition, Item_type::table);
    if (definition.get_attachments_enabled())
        Attachment_manager::enable_attachments(database, definition);
    relink_domains(database, name, {}, get_referenced_domains(definition));
    catalog.create_relationship_between_items(Relationship_type::dataset_in_folder,
                                              {Item_type::folder, ""}, table_item(name));
    auto table = open(database, name);
    transaction->commit();
    // Reached only after a successful commit. If anything throws before, the definition is not
    // reset.
    definition.clear_change_tracking_();
    return table;
}

void Table_schema::update(const Database_ptr& database, Table_definition& definition) {
    if_not_editable_throw(definition);
    definition.validate_subtypes();
    // The definition may already carry a new name. The original one finds the stored table, its
    // views and its open object.
    const std::string old_name = definition.get_original_name_();
    if (database->get_database_type() == Database_type::geopackage) // which refuses, and says why
        database->get_catalog_dataset_()->update_item(table_item(old_name), definition);

    const auto transaction = database->start_transaction();
    drop_geometry_views_(database, old_name);
    const auto table = take_from_cache_(database, old_name);
    // An open table has its own rollback handler from take_from_cache_. Without one, a Table
    // opened under the new name during the change has to be closed if the change is undone.
    if (!table)
        close_on_rollback_(database, definition.get_name());
    Table_change(database, read_table_definition(database, old_name), definition).apply();
    if (table) {
        // Callers keep their Table pointer across the update. Only its definition is replaced,
        // read back from the altered database, and the cache lists it under its possibly new name.
        table->update_definition_(read_definition_for_use(database, definition.get_name()));
        open_tables(database).add(definition.get_name(), table);
    }
    transaction->commit();
    definition.clear_change_tracking_();
}

void Table_schema::delete_item(const Database_ptr& database, const std::string& table_name) {
    const std::string name = table_name; // which may belong to a table that is closed here
    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    if (database->get_database_type() == Database_type::geopackage) // which refuses, and says why
        catalog.delete_item(table_item(name));

    const auto transaction = database->start_transaction();
    // Asked before anything is deleted. A plain SQLite table without a catalog item can be deleted
    // too, and then there is no item to remove at the end.
    const bool registered = catalog.item_exists(table_item(name));
    if_not_editable_throw(read_table_definition(database, name));
    drop_geometry_views_(database, name);
    close(take_from_cache_(database, name));
    // The relationship class goes first, so the nested call for the attachment table no longer
    // finds it and does not come back here. The comparison of names matters when the table being
    // deleted is itself the attachment table, which must not start its own deletion again.
    visit_relationship_classes(database, name, [&](const auto& relationship) {
        database->delete_item<Relationship_class>(relationship.get_name());
        if (relationship.get_is_attachment_relationship() &&
            !same_name(relationship.get_destination_table(), name))
            delete_item(database, relationship.get_destination_table());
    });
    drop_table_basic(database, name);
    if (registered)
        catalog.delete_item(table_item(name));
    transaction->commit();
}

// The open table, if any, so that the schema can change beneath it. A rollback puts it back as it
// is now.
std::shared_ptr<Table> Table_schema::take_from_cache_(const Database_ptr& database,
                                                      const std::string& name) {
    const auto table = find_open_table(database, name);
    if (!table)
        return nullptr;
    const auto& attachments = table->attachments_;
    // The handler keeps the Table alive and holds copies of its definition and, if present, the
    // contents of its attachment manager. Restoring the contents as well as the pointer means that
    // whoever shares the manager sees the old state again.
    database->get_connection_().on_rollback(
        [database, table, definition = table->definition_, attachments,
         manager = attachments ? std::optional(*attachments) : std::nullopt] {
            // The table may have been renamed since, so it is removed under the name it has now
            // and added under the name it had before.
            open_tables(database).remove(table->definition_.get_name());
            open_tables(database).add(definition.get_name(), table);
            table->release_commands_();
            // A table closed during the change, as in delete_item, has to get its database back to
            // count as open again.
            table->database_ = database;
            table->definition_ = definition;
            table->setup_system_fields_();
            table->attachments_ = attachments;
            if (attachments)
                *attachments = *manager;
        });
    table->release_commands_();
    // Once out of the cache, the object cannot be found by open or describe while its definition
    // no longer matches the schema.
    open_tables(database).remove(name);
    return table;
}

// A table that is opened after a change has a definition which a rollback makes untrue.
void Table_schema::close_on_rollback_(const Database_ptr& database, const std::string& name) {
    database->get_connection_().on_rollback(
        [database, name] { close(find_open_table(database, name)); });
}

std::shared_ptr<Table> Table_schema::open_geometry_view(const Database_ptr& database,
                                                        const std::string& table,
                                                        Geometry::Geometry_type type) {
    const auto view = std::ranges::find(geometry_views, type, &Geometry_view::type);
    if (view == std::end(geometry_views))
        throw Invalid_shape_type_exception(
            "Geometry views only support point, multipoint, polyline and polygon", this_library);
    const std::string name = geometry_view_name(table, *view);
    if (auto held = find_open_table(database, name))
        return held;

    const auto whole = open(database, table);
    const Field_definition* shape = whole->describe().find_field(Value_type::geometry);
    if (!shape)
        throw Geometry_field_missing_exception(table, this_library);
    close_on_rollback_(database, name);
    // For polylines of Roads with the shape field Shape, the view temp.Roads_line selects the rows
    // where ST_GeometryType of Shape is ST_LINESTRING or ST_MULTILINESTRING. The view outlasts the
    // Table object opened on it, so a later call may find it already there.
    database->execute_sql_("create temp view if not exists " + quote_name(name) +
                           " as select * from " + whole->get_source_name_() +
                           " where ST_GeometryType(" + quote_name(shape->get_name()) + ") in (" +
                           view->type_names + ')');

    Table_definition definition = whole->describe();
    // The view's definition is the table's with a different name and a single geometry type.
    // Tracking and attachments are switched off in it, although the Table object shares the
    // attachment manager of the whole table below.
    definition.set_name(name);
    definition.set_change_tracked(false);
    definition.set_attachments_enabled_(false);
    definition.alter_geometry_type_(type);
    definition.clear_change_tracking_();
    auto result = add_to_cache_(database, std::move(definition));
    result->viewed_table_ = whole->describe();
    result->attachments_ = whole->attachments_;
    result->extent_stamp_ = {};
    return result;
}

// Views that name a missing table or column make SQLite refuse every later change of the schema.
void Table_schema::drop_geometry_views_(const Database_ptr& database, const std::string& table) {
    for (const Geometry_view& view : geometry_views) {
        const std::string name = geometry_view_name(table, view);
        // Going through take_from_cache_ before closing lets a rollback bring an open view back,
        // just as it does for the table itself.
        close(take_from_cache_(database, name));
        database->execute_sql_("drop view if exists temp." + quote_name(name));
    }
}

void Table_schema::close(const std::shared_ptr<Table>& table) {
    // Null is allowed, so the result of a lookup can be passed on unchecked.
    if (table)
        table->close_();
}

} // namespace Vorl_runtimecore::Geodatabase::Details
