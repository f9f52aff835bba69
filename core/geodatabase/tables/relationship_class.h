#pragma once

#include "core/geodatabase/base/cursor.h"
#include "core/geodatabase/base/query_filter.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/tables/item.h"

namespace Vorl_runtimecore::Geodatabase {

class Table;

// A Relationship_class is an open relationship class; see Database::open. It finds and edits the
// relationships between rows, which it takes by their object ids.
//
// Every edit happens wholly or not at all. A class that was closed or deleted throws
// Common::Illegal_state_exception.
class Relationship_class final : public Item,
                                 public std::enable_shared_from_this<Relationship_class> {
public:
    using Definition_t = Relationship_class_definition;
    using Ids = std::vector<std::int64_t>;

    Relationship_class(std::shared_ptr<Database> database, Relationship_class_definition definition)
        : definition_(std::move(definition)), database_(std::move(database)) {}

    Item_type get_item_type() const override { return Item_type::relationship_class; }
    const Relationship_class_definition& describe() const { return definition_; }

    // The destination rows of these rows of the origin table, or the origin rows of those of any
    // other table. A row comes once for each given row that it is related to. Its columns are
    // followed by the class's fields and the given row's ids, named like "Class.Field" and
    // "Table.ObjectID". The filter concerns the related rows only.
    Cursor get_related(const std::string& table, const Ids& ids,
                       const std::optional<Query_filter>& filter = {});
    Cursor get_related(const std::shared_ptr<Table>& table, const Ids& ids,
                       const std::optional<Query_filter>& filter = {});

    // Unless the class is many-to-many, the destination leaves the origin that it had. Throws
    // Relationship_class_one_to_one_exception when the origin may have only one, and has it.
    void create_relationship(std::int64_t origin_id, std::int64_t destination_id);

    // These two need a class with a table of its own.
    void create_relationship(std::int64_t origin_id, std::int64_t destination_id,
                             const Row_values& attributes);
    void update_attributes(std::int64_t origin_id, std::int64_t destination_id,
                           const Row_values& attributes);

    // In a simple class the destination loses its origin, whichever that is.
    void delete_relationship(std::int64_t origin_id, std::int64_t destination_id);

    // The rest is for the schema operations.

    // Renaming and closing are undone if the open transaction is rolled back. The database finds
    // the class under its new name.
    void update_definition_(const Relationship_class_definition& definition);
    void close_until_rollback_();

    void close_() { database_.reset(); }
    bool is_closed_() const { return !database_; }

private:
    const std::shared_ptr<Database>& open_database_() const;
    void restore_on_rollback_();
    void become_(const Relationship_class_definition& definition);

    Relationship_class_definition definition_;
    std::shared_ptr<Database> database_;
};

} // namespace Vorl_runtimecore::Geodatabase
