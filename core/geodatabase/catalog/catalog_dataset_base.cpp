/*
 * Builds definitions from the records that a catalog returns and chooses the catalog class for a
 * file. A record's XML is read into the definition before its fields, indexes and extent are
 * handed over, and change tracking is cleared at the end, so that loading does not count as an
 * edit.
 */
#include "core/geodatabase/catalog/catalog_dataset_base.h"

#include "core/geodatabase/catalog/catalog_dataset.h"
#include "core/geodatabase/catalog/geopackage_catalog.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/definitions/sync_replica_definition.h"
#include "core/geodatabase/xml/xml_reader.h"

namespace Vorl_runtimecore::Geodatabase {

void Item_record::get_item_definition(Item_definition& result) const {
    Xml_reader reader(definition);
    result.read_(reader);
    result.set_dataset_id_(object_id);
    // The dynamic type decides what else is handed over: tables take fields, indexes and extent,
    // relationship classes take no extent, and for other kinds the XML and the id are all there
    // is.
    if (auto* table = dynamic_cast<Table_definition*>(&result)) {
        table->set_fields_and_indexes_(fields, indexes);
        table->set_extent_(extent);
    } else if (auto* relationship_class = dynamic_cast<Relationship_class_definition*>(&result)) {
        relationship_class->set_fields_and_indexes_(fields, indexes);
    }
    result.clear_change_tracking_();
}

void Item_record::set_nonreg_item_definition(const std::string& name,
                                             Table_definition& result) const {
    result.set_name(unquote_name(name));
    result.set_fields_and_indexes_(fields, indexes);
    result.set_extent_(extent);
    result.clear_change_tracking_();
    if (!editable)
        result.set_not_editable_();
}

bool Catalog_dataset_base::is_gdb(Database& database) {
    return sql_of(database)
        .query("select 1 from sqlite_master where type = 'table' and name = 'GDB_Items'")
        .step();
}

bool Catalog_dataset_base::get_replica_definition(Sync_replica_definition& replica) {
    const auto stored = get_replica();
    if (stored)
        replica = *stored;
    return stored != nullptr;
}

std::unique_ptr<Catalog_dataset_base> make_catalog_for(Database& database) {
    // A file without GDB_Items gets the GeoPackage catalog, with no further check here. If
    // gpkg_contents is missing as well, it is open_catalog_dataset that throws.
    if (Catalog_dataset_base::is_gdb(database))
        return std::make_unique<Catalog_dataset>();
    return std::make_unique<Geopackage_catalog>();
}

} // namespace Vorl_runtimecore::Geodatabase
