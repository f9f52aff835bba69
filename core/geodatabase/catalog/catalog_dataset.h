#pragma once

#include "core/geodatabase/base/names.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"

#include <map>

namespace Vorl_runtimecore::Geodatabase {

// A Catalog_dataset is the catalog of a geodatabase, kept in GDB_Items and its sibling tables.
// Every change of it happens whole or not at all.
class Catalog_dataset final : public Catalog_dataset_base {
public:
    bool is_geodatabase() const override { return true; }

    // Upgrades a file of an old release, unless that is read-only.
    void open_catalog_dataset(const std::shared_ptr<Database>& database) override;
    void create_catalog_dataset(const std::shared_ptr<Database>& database) override;

    // Leaves out the workspace, historical markers and everything about the replica.
    std::vector<Reference> list() override;
    std::vector<std::string> list(Item_type type) override;
    bool item_exists(const Reference& item) override;
    Item_record get_item_definition(const Reference& item) override;
    void create_item(const Reference& item, const Item_definition& definition,
                     const Blob* documentation = nullptr) override;
    void update_item(const Reference& item, const Item_definition& definition) override;
    void delete_item(const Reference& item) override;

    bool relationship_exists(Relationship_type type, const Reference& origin,
                             const Reference& destination) override;
    std::vector<Catalog_relationship_reference>
    get_related_items_origins(const Reference& item) override;
    std::vector<Catalog_relationship_reference>
    get_related_items_destinations(const Reference& item) override;
    void for_each_relationship_class(const Reference& table,
                                     const Relationship_class_visitor& visitor) override;
    void create_relationship_between_items(Relationship_type type, const Reference& origin,
                                           const Reference& destination) override;
    void delete_relationship_between_items(const Reference& origin,
                                           const Reference& destination) override;

    std::shared_ptr<const Sync_replica_definition> get_replica() override;
    void update_replica_definition(const Sync_replica_definition& replica) override;

private:
    // Parsed is a definition with the row that it was read from. It is used only while the row is
    // the same, so that neither a rollback nor another connection can make it stale.
    template <class Definition>
    struct Parsed {
        const std::shared_ptr<const Definition>& get(std::int64_t id, std::string_view xml);

        std::string text;
        std::shared_ptr<const Definition> definition;
    };

    std::shared_ptr<Database> database_() const { return std::shared_ptr<Database>(owner_); }

    std::weak_ptr<Database> owner_;
    Parsed<Sync_replica_definition> replica_;
    std::map<std::int64_t, Parsed<Relationship_class_definition>> relationship_classes_; // by id
};

// Rewrites the XML of the item that the definition names; false when there is none.
bool update_definition(const std::shared_ptr<Database>& database,
                       const Item_definition& definition);

// Whether the item has an SQLite table.
bool is_table_type(Item_type type, const Item_definition& definition);

// Whether the index holds nothing but the table's object id and global id.
bool is_system_index(const Index_definition& index, const Table_definition& table);

} // namespace Vorl_runtimecore::Geodatabase
