/*
 * Stores, finds and removes the attachments of a parent table's rows in a second table, found
 * through the attachment relationship in the catalog. table_renamed reads that relationship and
 * fills the names and the open table that the other operations use. Adding, updating and deleting
 * each open a transaction, check the right to update the parent row and then change the attachment
 * table. Look-ups by parent go through the parent's key, so the same query serves global ids and
 * object ids. A set of parents known to have no attachments is kept in step with additions,
 * deletions and rollbacks.
 */
#include "core/geodatabase/tables/attachment_manager.h"

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Puts the suffix inside the quotes of a quoted name: "my roads" in quotes becomes "my
// roads__ATTACH" in quotes, not a quoted name with loose text behind it.
std::string with_suffix(std::string_view name, const char* suffix) {
    return is_quoted_name(name) ? quote_name(unquote_name(name) + suffix)
                                : std::string(name) + suffix;
}

// The columns that describe a file, without DATA, so that an update can write them and leave the
// bytes alone.
Row_values description_of(const Attachment& attachment) {
    return {{"ATT_NAME", attachment.get_name()},
            {"CONTENT_TYPE", attachment.get_type()},
            {"DATA_SIZE", attachment.get_size()}};
}

// At most one row, of the attachment with that id.
Cursor query_attachment(const Table& table, const std::string& column, std::int64_t id) {
    // `column` goes into the statement as it stands, so it may be an expression, as in has_data.
    // Only the id is bound.
    Cursor row = table.open_database_()->query(
        "select " + column + " from " + table.get_source_name_() + " where ATTACHMENTID = ?");
    row.bind(1, table.check_negative_id(id));
    return row;
}

} // namespace

std::string attach_table_name(std::string_view parent) {
    return with_suffix(parent, "__ATTACH");
}

std::string attach_rel_name(std::string_view parent) {
    return with_suffix(parent, "__ATTACHREL");
}

Attachment_manager::Attachment_manager(std::shared_ptr<Database> database, std::string table_name)
    : database_(std::move(database)) {
    table_renamed(std::move(table_name));
}

// Looks the relationship up again under the new name. The constructor relies on this for its first
// look-up, too. If no relationship fits, the fields keep their values, so a new manager is left
// with a null table_, on which attachment_table_ throws.
void Attachment_manager::table_renamed(std::string new_name) {
    table_name_ = std::move(new_name);
    database_->get_catalog_dataset_()->for_each_relationship_class(
        {Item_type::table, table_name_}, [&](const Relationship_class_definition& relationship) {
            // The relationship also concerns the attachment table itself, as its destination.
            // Without the second test, a manager made for that table would take it for its own
            // attachment table.
            if (relationship.get_is_attachment_relationship() &&
                !same_name(relationship.get_destination_table(), table_name_)) {
                relationship_name_ = relationship.get_name();
                primary_key_ = relationship.get_origin_primary_key();
                foreign_key_ = relationship.get_origin_foreign_key();
                table_ = database_->open<Table>(relationship.get_destination_table());
            }
            return false;
        });
}

void Attachment_manager::enable_attachments(const std::shared_ptr<Database>& database,
                                            const Table_definition& parent) {
    // Global ids are preferred as the key. The key's name and type, and whether the attachments
    // get a GLOBALID of their own, all follow from this one choice.
    const bool by_global_id = parent.find_field(Value_type::global_id) != nullptr;
    const std::string key = by_global_id ? "REL_GLOBALID" : "REL_OBJECTID";
    const Nullable required = Nullable::not_nullable;

    Table_definition table;
    table.set_name(attach_table_name(parent.get_name()));
    table.add_field({"ATTACHMENTID", Value_type::object_id});
    table.add_field({key, by_global_id ? Value_type::guid : Value_type::int64, required});
    table.add_field({"CONTENT_TYPE", Value_type::string, required, 150});
    table.add_field({"ATT_NAME", Value_type::string, required, 250});
    table.add_field({"DATA_SIZE", Value_type::int32, required});
    // Unlike the other columns of a file, DATA may be null: a placeholder has a name and a size
    // but no bytes yet.
    table.add_field({"DATA", Value_type::blob});
    if (by_global_id)
        table.add_field({"GLOBALID", Value_type::global_id});
    table.set_change_tracked(parent.get_change_tracked());
    // Without it, listing one row's photos reads everybody's: the archive columns lie behind them.
    table.add_index({with_suffix(parent.get_name(), "__ATTACHIX"),
                     Index_definition::Index_type::ordinary, key});

    Relationship_class_definition relationship;
    relationship.set_name(attach_rel_name(parent.get_name()));
    relationship.set_origin_table(parent.get_name());
    relationship.set_origin_foreign_key(key);
    relationship.set_destination_table(table.get_name());
    relationship.set_composite(true);
    relationship.set_is_attachment_relationship_();

    // One transaction for both, so that neither an attachment table without its relationship nor
    // the reverse can remain. The table comes first because the relationship names it as its
    // destination.
    const auto transaction = database->start_transaction();
    database->create(table);
    database->create(relationship);
    transaction->commit();
}

void Attachment_manager::disable_attachments() {
    // The name is read before anything is deleted, since it comes from the description of the
    // table that is about to go. This also throws before the transaction starts if there are no
    // attachments.
    const std::string table = get_attachment_table_name();
    const auto transaction = database_->start_transaction();
    database_->delete_item<Relationship_class>(relationship_name_);
    database_->delete_item<Table>(table);
    transaction->commit();
}

void Attachment_manager::set_change_tracked(bool tracked) {
    Table_definition definition = attachment_table_().describe();
    definition.set_change_tracked(tracked);
    database_->update(definition);
}

// The one place where a missing attachment relationship turns into an exception. Go through it
// rather than use table_ directly, which may be null.
Table& Attachment_manager::attachment_table_() const {
    if (!table_)
        throw Item_not_found_exception(attach_rel_name(table_name_), this_library);
    return *table_;
}

std::string Attachment_manager::get_attachment_table_name() const {
    return attachment_table_().describe().get_name();
}

// The right to edit an attachment is that of its parent row. Call it inside the edit's transaction
// and before the first write; some callers want only the exception and ignore the table.
std::shared_ptr<Table> Attachment_manager::parent_for_edit_(std::int64_t parent_id) const {
    auto parent = database_->open<Table>(table_name_);
    if (!parent->can_update(parent_id))
        throw Access_control_denied(
            "Feature is owned by a different user and allow others to update is false.",
            this_library);
    return parent;
}

void Attachment_manager::add_attachment(std::int64_t parent_id, Attachment& attachment) {
    add_(parent_id, nullptr, attachment);
}

void Attachment_manager::add_attachment(std::int64_t parent_id, const Guid& parent_global_id,
                                        Attachment& attachment) {
    add_(parent_id, &parent_global_id, attachment);
}

// Does the work of both overloads. A null `parent_global_id` means that the caller has none, and
// it is looked up if the key needs it.
void Attachment_manager::add_(std::int64_t parent_id, const Guid* parent_global_id,
                              Attachment& attachment) {
    Table& table = attachment_table_();
    const auto transaction = table.start_edit_();
    const auto parent = parent_for_edit_(parent_id);
    const std::int64_t current_id = parent->check_negative_id(parent_id);

    Row_values values = description_of(attachment);
    values["DATA"] = attachment.get_data();
    // The key must be written in the type of its column: a 32-bit or 64-bit object id, or the
    // parent's global id. New tables get 64-bit keys, but a 32-bit column is served as well.
    const Value_type key_type = table.describe().get_field(foreign_key_).get_type();
    if (key_type == Value_type::int32)
        values[foreign_key_] = std::int32_t(current_id);
    else if (key_type != Value_type::guid)
        values[foreign_key_] = current_id;
    else
        values[foreign_key_] =
            parent_global_id ? *parent_global_id : global_id_of_(*parent, current_id);
    // A global id that the attachment already has is kept, provided the table has a column for it.
    if (!attachment.get_global_id().is_nil() && table.describe().find_field("GLOBALID"))
        values["GLOBALID"] = attachment.get_global_id();
    if (attachment.get_id() > 0)
        values["ATTACHMENTID"] = attachment.get_id();

    const std::int64_t id = table.insert(values);
    transaction->commit();
    // The attachment and the set change only after the commit, so a failed insertion leaves the
    // caller's object without an id and the note about the parent in force.
    attachment.set_id_(id);
    attachment.set_parent_id_(parent_id);
    without_attachments_.erase(parent_id);
}

// The SQL for the key of the parent whose object id is the first parameter.
std::string Attachment_manager::select_parent_key_(const Table& parent) const {
    return "select " + qualify("p", primary_key_) + " from " + parent.get_source_name_() +
           " p where " + qualify("p", parent.describe().get_field_name(Value_type::object_id)) +
           " = ?";
}

// Only for tables keyed by global id, where primary_key_ names the parent's global id column.
// Throws if the parent row does not exist, so that no attachment is added without a parent.
Guid Attachment_manager::global_id_of_(const Table& parent, std::int64_t id) const {
    Cursor row = database_->query(select_parent_key_(parent));
    row.bind(1, id);
    if (!row.next())
        throw Item_not_found_exception("There is no row ", std::to_string(id), this_library);
    return row[0].as<Guid>();
}

void Attachment_manager::update_attachment(const Attachment& attachment) {
    Table& table = attachment_table_();
    const auto transaction = table.start_edit_();
    parent_for_edit_(attachment.get_parent_id());
    Row_values values = description_of(attachment);
    // An attachment from get_attachments may have been listed without its bytes. DATA is then left
    // out, so that renaming a file does not overwrite its contents.
    if (attachment.holds_data_())
        values["DATA"] = attachment.get_data();
    table.update(attachment.get_id(), values);
    transaction->commit();
}

void Attachment_manager::delete_attachment(std::int64_t parent_id, const Attachment& attachment) {
    Table& table = attachment_table_();
    const auto transaction = table.start_edit_();
    parent_for_edit_(parent_id);
    table.delete_rows({attachment.get_id()});
    // Runs after the deletion and in the same transaction, so it sees what is left. Only when the
    // last attachment is gone is the parent noted as having none.
    if (!query_of_parent_("ATTACHMENTID", parent_id).next()) {
        // A rollback brings the row back, so the note must go again. The weak pointer keeps a
        // waiting callback from prolonging the manager's life, and weak_from_this needs the
        // manager to be held by a shared pointer.
        database_->get_connection_().on_rollback([self = weak_from_this(), parent_id] {
            if (const auto manager = self.lock())
                manager->without_attachments_.erase(parent_id);
        });
        mark_no_attachments(parent_id);
    }
    transaction->commit();
}

Cursor Attachment_manager::query_of_parent_(const std::string& subfields,
                                            std::int64_t parent_id) const {
    Table& table = attachment_table_();
    const auto parent = database_->open<Table>(table_name_);
    // The parent's key is fetched by a subquery, so the caller needs only the object id whichever
    // key ties the tables. For an unknown parent the subquery gives null, which equals nothing,
    // and no rows come back.
    Cursor rows = table.query(
        {subfields, quote_name(foreign_key_) + " = (" + select_parent_key_(*parent) + ')'});
    rows.bind(1, parent->check_negative_id(parent_id));
    return rows;
}

std::vector<Attachment> Attachment_manager::get_attachments(std::int64_t parent_id) {
    std::vector<Attachment> attachments;
    Cursor rows = query_of_parent_("ATT_NAME, CONTENT_TYPE, DATA_SIZE, " + quote_name(foreign_key_),
                                   parent_id);
    // The positions 0 to 3 follow the list of columns above. The last one is the foreign key,
    // which is passed on as the parent's global id only if it is a guid; otherwise a nil id stands
    // in.
    while (rows.next())
        attachments.emplace_back(
            shared_from_this(), rows[0].as<std::string>(), rows[1].as<std::string>(),
            rows[2].as<std::int32_t>(), rows.get_id(), parent_id,
            rows.has_global_id() ? rows.get_global_id() : Guid{},
            rows[3].get_type() == Value_type::guid ? rows[3].as<Guid>() : Guid{});
    return attachments;
}

Blob Attachment_manager::get_data(std::int64_t id) {
    Cursor row = query_attachment(attachment_table_(), "DATA", id);
    return row.next() && !row[0].is_null() ? row[0].as<Blob>() : Blob();
}

// Asks for the type of the stored value rather than the value. An empty blob therefore counts as
// data, though get_data returns an empty Blob for it just as for null.
bool Attachment_manager::has_data(std::int64_t id) {
    Cursor row = query_attachment(attachment_table_(), "typeof(DATA) <> 'null'", id);
    return row.next() && row[0].as<std::int32_t>() != 0;
}

void Attachment_manager::truncate_table() {
    attachment_table_().truncate_table();
}

void Attachment_manager::trim_history() {
    attachment_table_().trim_history();
}

void Attachment_manager::delete_non_edited_rows() {
    using namespace Change_tracking;
    if (!attachment_table_().describe().get_change_tracked())
        return;
    const std::string name = get_attachment_table_name();
    // With the last acknowledged upload at 10, orphaned rows dated 4 to 7 or 4 to infinity go. One
    // from 12 on is newer than the upload, and one from 4 to 12 was changed after it, so both
    // stay.
    Command deletion = database_->create_command(
        "delete from " + quote_name(name) + " where " + GDB_FROM_DATE + " <= ?1 and (" +
        GDB_TO_DATE + " <= ?1 or " + GDB_TO_DATE + " = " + GDB_INFINITE_DATE + ") and " +
        qualify(name, foreign_key_) + " not in (select " + qualify("p", primary_key_) + " from " +
        database_->open<Table>(table_name_)->get_source_name_() + " p)");
    deletion.bind(
        1, database_->get_last_upload_time_(name, Difference_from::last_acknowledged_upload));
    deletion.execute();
}

} // namespace Vorl_runtimecore::Geodatabase
