/*
 * Answers questions about the result from the command, and passes work on attachments to the
 * attachment manager with the id of the cursor's row. Without a manager, lists are empty and
 * changes do nothing, with no error.
 */
#include "core/geodatabase/base/cursor.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/field_definition.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/geodatabase/tables/attachment_manager.h"

namespace Vorl_runtimecore::Geodatabase {

std::vector<Field_definition> Cursor::describe() const {
    return command_->describe();
}

Database_type Cursor::get_database_type() const {
    return command_->get_database()->get_database_type();
}

Shape_reader Cursor::get_shape_reader() const {
    return command_->get_shape_reader();
}

std::vector<Attachment> Cursor::get_attachments() const {
    return attachments_ ? attachments_->get_attachments(get_id()) : std::vector<Attachment>();
}

void Cursor::add_attachment(Attachment& attachment) {
    if (!attachments_)
        return;
    // A row with a global id hands it over too, so that the manager can link the attachment by
    // either id.
    if (has_global_id())
        attachments_->add_attachment(get_id(), get_global_id(), attachment);
    else
        attachments_->add_attachment(get_id(), attachment);
}

void Cursor::update_attachment(const Attachment& attachment) {
    // No row id is passed here: the attachment itself has to say which one it is.
    if (attachments_)
        attachments_->update_attachment(attachment);
}

void Cursor::delete_attachment(const Attachment& attachment) {
    if (attachments_)
        attachments_->delete_attachment(get_id(), attachment);
}

void Cursor::mark_no_attachments() {
    if (attachments_)
        attachments_->mark_no_attachments(get_id());
}

bool Cursor::has_no_attachments() const {
    // Without a manager this is true, in keeping with the empty list from `get_attachments`.
    return !attachments_ || attachments_->has_no_attachments(get_id());
}

} // namespace Vorl_runtimecore::Geodatabase
