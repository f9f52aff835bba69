#pragma once

#include "core/geodatabase/base/attachment.h"
#include "core/geodatabase/base/row_value.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

class Cursor;
class Database;
class Table;
class Table_definition;

// The names that a table's attachment table and its relationship class get; quoted if `parent` is.
std::string attach_table_name(std::string_view parent);
std::string attach_rel_name(std::string_view parent);

// An Attachment_manager keeps the attachments of one table. They are the rows of a second table,
// which a composite relationship class ties to their parents by global id or, without one, by
// object id. It must be held by a shared pointer.
//
// Edits throw Access_control_denied unless the user may update the parent row.
class Attachment_manager : public std::enable_shared_from_this<Attachment_manager> {
public:
    // For a table that has no attachment relationship, every other operation throws
    // Item_not_found_exception.
    Attachment_manager(std::shared_ptr<Database> database, std::string table_name);

    // Create and delete the attachment table and its relationship class.
    static void enable_attachments(const std::shared_ptr<Database>& database,
                                   const Table_definition& parent);
    void disable_attachments();

    // Follows any change of the parent's schema.
    void table_renamed(std::string new_name);
    void set_change_tracked(bool tracked);

    // Adding gives the attachment its id, unless it has a positive one.
    void add_attachment(std::int64_t parent_id, Attachment& attachment);
    void add_attachment(std::int64_t parent_id, const Guid& parent_global_id,
                        Attachment& attachment);
    void update_attachment(const Attachment& attachment);
    void delete_attachment(std::int64_t parent_id, const Attachment& attachment);

    // Reads none of the bytes.
    std::vector<Attachment> get_attachments(std::int64_t parent_id);

    // Empty for a placeholder and for an unknown id.
    Blob get_data(std::int64_t id);
    bool has_data(std::int64_t id);

    void mark_no_attachments(std::int64_t parent_id) { without_attachments_.insert(parent_id); }
    bool has_no_attachments(std::int64_t parent_id) const {
        return without_attachments_.contains(parent_id);
    }

    void truncate_table();
    void trim_history();

    // Removes the attachments, unchanged since the last upload, of parents that are gone.
    void delete_non_edited_rows();

    std::string get_attachment_table_name() const;
    const std::string& get_primary_key() const { return primary_key_; }
    const std::string& get_foreign_key() const { return foreign_key_; }

private:
    Table& attachment_table_() const;
    std::shared_ptr<Table> parent_for_edit_(std::int64_t parent_id) const;
    std::string select_parent_key_(const Table& parent) const;
    Guid global_id_of_(const Table& parent, std::int64_t id) const;
    Cursor query_of_parent_(const std::string& subfields, std::int64_t parent_id) const;
    void add_(std::int64_t parent_id, const Guid* parent_global_id, Attachment& attachment);

    std::shared_ptr<Database> database_;
    std::string table_name_;
    std::string relationship_name_;
    std::string primary_key_;
    std::string foreign_key_;
    std::shared_ptr<Table> table_;
    std::set<std::int64_t> without_attachments_;
};

} // namespace Vorl_runtimecore::Geodatabase
