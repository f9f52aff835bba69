#pragma once

#include "core/geodatabase/catalog/item_types.h"
#include "core/geodatabase/definitions/table_definition.h"

#include <functional>
#include <memory>

namespace Vorl_runtimecore::Geodatabase {

class Relationship_class_definition;
class Sync_replica_definition;

// A Catalog_item_reference names an item, without the "main." under which some kinds are stored.
struct Catalog_item_reference {
    Item_type type = Item_type::none;
    std::string name;

    bool operator==(const Catalog_item_reference&) const = default;
};

// A Catalog_relationship_reference names an item and how it is related to another.
struct Catalog_relationship_reference {
    Item_type type = Item_type::none;
    std::string name;
    Relationship_type relationship_type = Relationship_type::none;
};

// An Item_record is what a database holds about one item, before its XML is parsed.
struct Item_record {
    Item_type get_Item_Type() const { return item_type; }

    // False for a table without a catalog row.
    bool has_definition() const { return !definition.empty(); }

    // Fills a fresh definition of the record's kind, whichever class that is.
    void get_item_definition(Item_definition& result) const;

    // The same for a table without a catalog row.
    void set_nonreg_item_definition(const std::string& name, Table_definition& result) const;

    Item_type item_type = Item_type::none;
    std::string definition{};
    std::int64_t object_id = -1;

    // Of tables and relationship classes only, as SQLite has them.
    std::vector<Field_definition> fields{};
    std::vector<Index_definition> indexes{};
    Geometry::Envelope extent{};
    bool editable = true;
};

// A Catalog_dataset_base is the list of a database's items and of the relationships between them.
// Its database owns it. Names are matched without regard to case.
class Catalog_dataset_base {
public:
    using Reference = Catalog_item_reference;

    // Returns whether it changed the definition, which is then stored.
    using Relationship_class_visitor = std::function<bool(Relationship_class_definition&)>;

    virtual ~Catalog_dataset_base() = default;

    // Whether the file has a geodatabase's catalog.
    static bool is_gdb(Database& database);

    virtual bool is_geodatabase() const = 0;

    // One of these binds the catalog to its database, which must hold the catalog already.
    virtual void open_catalog_dataset(const std::shared_ptr<Database>& database) = 0;
    virtual void create_catalog_dataset(const std::shared_ptr<Database>& database) = 0;

    virtual std::vector<Reference> list() = 0;
    virtual std::vector<std::string> list(Item_type type) = 0;
    virtual bool item_exists(const Reference& item) = 0;

    // Any SQLite table or view counts as a table. Throws Item_not_found_exception.
    virtual Item_record get_item_definition(const Reference& item) = 0;

    virtual void create_item(const Reference& item, const Item_definition& definition,
                             const Blob* documentation = nullptr) = 0;

    // The item takes the definition's name. Without such an item nothing happens.
    virtual void update_item(const Reference& item, const Item_definition& definition) = 0;

    // A table's relationship classes go with it, but no SQLite table is dropped. Throws
    // Item_not_found_exception.
    virtual void delete_item(const Reference& item) = 0;

    virtual bool relationship_exists(Relationship_type type, const Reference& origin,
                                     const Reference& destination) = 0;

    // The other ends of the relationships whose origin, or whose destination, the item is.
    virtual std::vector<Catalog_relationship_reference>
    get_related_items_origins(const Reference& item) = 0;
    virtual std::vector<Catalog_relationship_reference>
    get_related_items_destinations(const Reference& item) = 0;

    // Once for each class in which the table takes part. The visitor may change the schema.
    virtual void for_each_relationship_class(const Reference& table,
                                             const Relationship_class_visitor& visitor) = 0;

    virtual void create_relationship_between_items(Relationship_type type, const Reference& origin,
                                                   const Reference& destination) = 0;
    virtual void delete_relationship_between_items(const Reference& origin,
                                                   const Reference& destination) = 0;

    // The replica as it is stored now, or null. While its XML stays the same, so does the pointer,
    // and nothing is parsed: it is cheap enough to ask for with every edit.
    virtual std::shared_ptr<const Sync_replica_definition> get_replica() = 0;

    // A copy of that; false when there is none.
    bool get_replica_definition(Sync_replica_definition& replica);

    // Stores the replica, and creates and deletes the items of its datasets. Throws
    // Replica_does_not_exist_exception when its own item was never created.
    virtual void update_replica_definition(const Sync_replica_definition& replica) = 0;
};

// A new catalog of the kind that the file has, not bound yet.
std::unique_ptr<Catalog_dataset_base> make_catalog_for(Database& database);

} // namespace Vorl_runtimecore::Geodatabase
