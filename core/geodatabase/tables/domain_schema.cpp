/*
 * Creates, reads, changes and deletes domains in the catalog while keeping the cache of open ones
 * in step. Reading goes through read_domain, which prefers the cached object, so code that holds a
 * domain shares it with later callers. Changes run in a transaction, and creating or updating
 * first registers a rollback callback that drops the name from the cache. Objects that others may
 * hold are altered only after the commit. Renaming and deleting also rewrite the fields of the
 * tables that use the domain.
 */
#include "core/geodatabase/tables/domain_schema.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase::Details {

namespace {

// Serves just two kinds: whatever is not a Range_domain is treated as a coded value domain.
template <class Kind>
constexpr Item_type domain_item_type =
    std::is_same_v<Kind, Range_domain> ? Item_type::range_domain : Item_type::coded_value_domain;

Cache<Domain>& open_domains(Database& database) {
    return database.get_item_cache_<Domain>(Item_type::domain);
}

// If the change is rolled back, the next look-up must read the catalog again.
void forget_domain_on_rollback(const std::shared_ptr<Database>& database, const std::string& name) {
    // The callback holds the database weakly, so that waiting for a rollback does not keep it
    // alive.
    database->get_connection_().on_rollback([weak = std::weak_ptr(database), name] {
        if (const auto alive = weak.lock())
            open_domains(*alive).remove(name);
    });
}

// Item_type::domain asks for either kind, a specific type for that kind alone. A cached domain of
// the other kind is passed over and the catalog is read instead, but the cached one keeps its
// place.
std::shared_ptr<Domain> read_domain(Database& database, const Catalog_item_reference& item) {
    const auto open = open_domains(database).find(item.name);
    if (open && (item.type == Item_type::domain || open->get_item_type() == item.type))
        return open;
    const Item_record record = database.get_catalog_dataset_()->get_item_definition(item);
    std::shared_ptr<Domain> domain;
    if (record.item_type == Item_type::range_domain)
        domain = std::make_shared<Range_domain>();
    else
        domain = std::make_shared<Coded_value_domain>();
    record.get_item_definition(*domain);
    if (!open)
        open_domains(database).add(item.name, domain);
    return domain;
}

// Takes the domain out of the catalog's relationships, and returns the tables that used it.
std::vector<std::string> detach_domain(Catalog_dataset_base& catalog,
                                       const Catalog_item_reference& domain) {
    std::vector<std::string> tables;
    for (const auto& user : catalog.get_related_items_destinations(domain)) {
        catalog.delete_relationship_between_items({user.type, user.name}, domain);
        // Every user is detached, but only tables are returned, since only they have fields to
        // rewrite. The caller must keep this list: once the relationships are gone, the catalog no
        // longer tells who used the domain.
        if (user.type == Item_type::table)
            tables.push_back(user.name);
    }
    return tables;
}

// An empty `new_name` takes the domain off the table's fields.
void replace_domain_in(Database& database, const std::string& table_name, const std::string& name,
                       const std::string& new_name) {
    // A field can name a domain for itself and another for each subtype, so both places are
    // searched. A field with the domain "Status" that also names it for subtype 2 is changed
    // twice.
    Table_definition table = database.describe<Table>(table_name);
    for (Field_definition& field : table.get_fields_()) {
        if (same_name(field.get_domain(), name))
            field.set_domain(new_name);
        for (const std::int32_t code : field.get_subtypes_for_domains()) {
            if (!same_name(field.get_domain_for_subtype(code), name))
                continue;
            if (new_name.empty())
                field.remove_domain_from_subtype(code);
            else
                field.set_domain_for_subtype(code, new_name);
        }
    }
    database.update(table);
}

// Relationships and fields are cleared before the item itself, so that nothing refers to a domain
// that is gone. The cache entry is dropped last, so that the next look-up, such as the one in
// create, does not find the old definition.
void delete_domain(const std::shared_ptr<Database>& database, const Catalog_item_reference& item) {
    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    const auto transaction = database->start_transaction();
    for (const auto& related : catalog.get_related_items_origins(item))
        catalog.delete_relationship_between_items(item, {related.type, related.name});
    for (const std::string& table : detach_domain(catalog, item))
        replace_domain_in(*database, table, item.name, "");
    catalog.delete_item(item);
    transaction->commit();
    open_domains(*database).remove(item.name);
}

} // namespace

template <class Kind>
std::vector<std::string> Typed_domain_schema<Kind>::list(const Database_ptr& database) {
    return database->get_catalog_dataset_()->list(domain_item_type<Kind>);
}

template <class Kind>
bool Typed_domain_schema<Kind>::exists(const Database_ptr& database, const std::string& name) {
    return database->get_catalog_dataset_()->item_exists({domain_item_type<Kind>, name});
}

template <class Kind>
std::shared_ptr<Kind> Typed_domain_schema<Kind>::describe(const Database_ptr& database,
                                                          const std::string& name) {
    // The cast holds because read_domain returns a cached object only if its type is the one asked
    // for, and otherwise builds the class that the record's type calls for.
    return std::static_pointer_cast<Kind>(read_domain(*database, {domain_item_type<Kind>, name}));
}

// With fail_existing nothing is looked up here and a duplicate is left to create_item. With
// keep_existing an equal domain is returned and a different one throws. Otherwise the old one is
// deleted first, which also takes it off the fields that used it.
template <class Kind>
std::shared_ptr<Kind> Typed_domain_schema<Kind>::create(const Database_ptr& database,
                                                        const Kind& domain, Create_option option) {
    const Catalog_item_reference item{domain_item_type<Kind>, domain.get_name()};
    std::shared_ptr<Kind> existing;
    if (option != Create_option::fail_existing && exists(database, item.name))
        existing = describe(database, item.name);
    if (existing && option == Create_option::keep_existing) {
        if (*existing != domain)
            throw Item_already_exists_exception(item.name, this_library);
        return existing;
    }

    const auto transaction = database->start_transaction();
    // Must come before the changes: describe caches the new domain while the transaction is still
    // open, and a rollback would leave it there.
    forget_domain_on_rollback(database, item.name);
    if (existing)
        delete_domain(database, item);
    database->get_catalog_dataset_()->create_item(item, domain);
    const std::shared_ptr<Kind> created = describe(database, item.name);
    transaction->commit();
    if (!existing)
        return created;
    *existing = *created;
    // The former object takes over the new contents and the cache entry, so those who held it
    // before the replacement see the new definition and go on sharing one object with later
    // callers.
    open_domains(*database).add(item.name, existing);
    return existing;
}

// The member templates are defined in this source file, so these two kinds must be instantiated
// here for other files to link.
template struct Typed_domain_schema<Coded_value_domain>;
template struct Typed_domain_schema<Range_domain>;

std::shared_ptr<Domain> Domain_schema::describe(const Database_ptr& database,
                                                const std::string& name) {
    return read_domain(*database, {Item_type::domain, name});
}

// Only a missing domain becomes null; any other exception passes through.
std::shared_ptr<Domain> Domain_schema::find(const Database_ptr& database, const std::string& name) {
    try {
        return describe(database, name);
    } catch (const Item_not_found_exception&) {
        return nullptr;
    }
}

// Picks the schema by the domain's dynamic type. A domain that is neither of the two kinds throws.
std::shared_ptr<Domain> Domain_schema::create(const Database_ptr& database, const Domain& domain,
                                              Create_option option) {
    if (const auto* range = dynamic_cast<const Range_domain*>(&domain))
        return Range_domain_schema::create(database, *range, option);
    if (const auto* coded = dynamic_cast<const Coded_value_domain*>(&domain))
        return Coded_value_domain_schema::create(database, *coded, option);
    throw Internal_error_exception("", this_library);
}

// Finds the stored item by the domain's original name, so a changed name means a renaming.
void Domain_schema::update(const Database_ptr& database, const Domain& domain) {
    const Catalog_item_reference stored{domain.get_item_type(), domain.get_original_name_()};
    const Catalog_item_reference changed{stored.type, domain.get_name()};
    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();

    const auto transaction = database->start_transaction();
    // A renaming touches the cache under both names, so a rollback has to clear both.
    forget_domain_on_rollback(database, stored.name);
    forget_domain_on_rollback(database, changed.name);
    if (!catalog.item_exists(stored))
        throw Item_not_found_exception(stored.name, this_library);
    // Under an unchanged name the relationships and fields stay right. For a renaming, say from
    // "Status" to "State", the tables are detached while the old name is still in the catalog,
    // then pointed to the new one after update_item.
    const auto tables =
        stored == changed ? std::vector<std::string>() : detach_domain(catalog, stored);
    catalog.update_item(stored, domain);
    for (const std::string& table : tables) {
        replace_domain_in(*database, table, stored.name, changed.name);
        const Catalog_item_reference user{Item_type::table, table};
        // Updating the table may already have related it to the new name, so the relationship is
        // added only where it is lacking.
        if (!catalog.relationship_exists(Relationship_type::domain_in_dataset, user, changed))
            catalog.create_relationship_between_items(Relationship_type::domain_in_dataset, user,
                                                      changed);
    }
    transaction->commit();

    Cache<Domain>& cache = open_domains(*database);
    // The open object is changed in place and filed under its new name, so that its holders see
    // the update. A cached domain of the other kind is left alone.
    if (const auto open = cache.find(stored.name); open && open->get_item_type() == stored.type) {
        open->assign_(domain);
        open->set_merge_policy(domain.get_merge_policy());
        open->set_split_policy(domain.get_split_policy());
        open->set_name(changed.name);
        open->clear_change_tracking_();
        cache.remove(stored.name);
        cache.add(changed.name, open);
    }
}

void Domain_schema::delete_item(const Database_ptr& database, const std::string& name) {
    delete_domain(database, {Item_type::domain, name});
}

} // namespace Vorl_runtimecore::Geodatabase::Details
