#pragma once

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/catalog/geopackage_listing.h"
#include "core/geodatabase/sql/kept_reading.h"

namespace Vorl_runtimecore::Geodatabase {

// A Geopackage_catalog lists and describes the tables of a GeoPackage. It has no relationships and
// no replica, and every change of it throws Common::Not_implemented_exception.
class Geopackage_catalog final : public Catalog_dataset_base {
public:
    bool is_geodatabase() const override { return false; }

    // Throws Item_not_found_exception for a file that is no GeoPackage.
    void open_catalog_dataset(const std::shared_ptr<Database>& database) override;
    void create_catalog_dataset(const std::shared_ptr<Database>& database) override;

    // What is neither a table nor a tile set is listed with the type `none`.
    std::vector<Reference> list() override;
    std::vector<std::string> list(Item_type type) override;
    bool item_exists(const Reference& item) override;
    Item_record get_item_definition(const Reference& item) override;
    void create_item(const Reference& item, const Item_definition& definition,
                     const Blob* documentation = nullptr) override;
    void update_item(const Reference& item, const Item_definition& definition) override;
    void delete_item(const Reference& item) override;

    bool relationship_exists(Relationship_type, const Reference&, const Reference&) override {
        return false;
    }
    std::vector<Catalog_relationship_reference>
    get_related_items_origins(const Reference&) override {
        return {};
    }
    std::vector<Catalog_relationship_reference>
    get_related_items_destinations(const Reference&) override {
        return {};
    }
    void for_each_relationship_class(const Reference&, const Relationship_class_visitor&) override {
    }
    void create_relationship_between_items(Relationship_type type, const Reference& origin,
                                           const Reference& destination) override;
    void delete_relationship_between_items(const Reference& origin,
                                           const Reference& destination) override;

    std::shared_ptr<const Sync_replica_definition> get_replica() override { return nullptr; }
    void update_replica_definition(const Sync_replica_definition& replica) override;

private:
    std::shared_ptr<Database> database_() const { return std::shared_ptr<Database>(owner_); }

    Package_listing& listing_();

    std::weak_ptr<Database> owner_;
    Kept_reading<Package_listing> kept_listing_;
};

// Tables are "features", or "attributes" if they have no shapes, and tile sets "tiles". The second
// throws Item_not_found_exception for any other type.
Item_type Item_type_from_gpkg_type(std::string_view data_type);
std::string Gpkg_type_from_item_type(Item_type type);

// Unknown for "GEOMETRY", collections and anything else that has no single type here.
Field_definition::Geometry_type Geometry_type_from_gpkg_type(std::string_view name);

} // namespace Vorl_runtimecore::Geodatabase
