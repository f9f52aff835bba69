/*
 * Fills in the parent's ids and table name in error records of attachments that lack them. The
 * records are grouped by attachment table, and for each attachment relationship of that table a
 * join leads from the attachment to its parent. The groups hold pointers into the caller's vector,
 * which therefore must not grow or shrink until the end.
 */
#include "core/geodatabase/sync/attachment_parents.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/table_relationships.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

void add_parent_ids(Database& local, const Relationship_class_definition& relationship,
                    const std::vector<Sync_error*>& records) {
    const std::shared_ptr<Table> parents = local.open<Table>(relationship.get_origin_table());
    const std::shared_ptr<Table> attachments =
        local.open<Table>(relationship.get_destination_table());
    // If the parents have no global ids, the query selects null instead, and the record gets a nil
    // Guid.
    const std::string global_id = parents->describe().get_field_name(Value_type::global_id);
    // What was deleted still has its versions.
    Cursor parent = local.query(
        "select P." + oid_column(parents->describe()) + ", " +
        (global_id.empty() ? "null" : "P." + quote_name(global_id)) + " from " +
        quote_name(attachments->describe().get_name()) + " A join " +
        quote_name(parents->describe().get_name()) + " P on P." +
        quote_name(relationship.get_origin_primary_key()) + " = A." +
        quote_name(relationship.get_origin_foreign_key()) + " where A." +
        oid_column(attachments->describe()) + " = ?" +
        (parents->describe().get_change_tracked() ? " order by P.gdb_to_date desc" : ""));
    // One query serves all records, with a new object id bound for each. Of a tracked parent's
    // versions the one that ends last comes first, so a single step finds the latest. Without a
    // match the record stays as it was.
    for (Sync_error* record : records) {
        parent.bind(1, record->object_id);
        if (!parent.next())
            continue;
        record->parent_object_id = parent[0].as<std::int64_t>();
        record->parent_global_id = parent[1].is_null() ? Guid() : parent[1].as<Guid>();
        record->parent_table_name = relationship.get_origin_table();
    }
}

} // namespace

void add_parent_ids_for_attachments(Database& local, std::vector<Sync_error>& errors) {
    std::map<std::string, std::vector<Sync_error*>, iless> incomplete;
    for (Sync_error& record : errors) {
        // The query looks for attachments by object id, so a record with -1 there has nothing to
        // search by.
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
