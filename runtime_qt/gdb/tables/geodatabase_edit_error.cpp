/*
 * Turns the engine's record of a failed edit into a value with separate ids for feature and
 * attachment, and sorts the errors of a sync into those two kinds. The attachment flag steers both
 * steps. Errors equal to a default one are left out of the sorted lists.
 */
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"

#include "core/geodatabase/sync/sync_records.h"
#include "runtime_qt/core/literals.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {

GeodatabaseEditError::GeodatabaseEditError(const Core_gdb::Sync_error& error)
    : error_(int(error.error_code), QString::fromStdString(error.description)),
      isAttachment_(error.is_attachment) {
    // Any other number leaves the operation at NoType instead of becoming an enum value without a
    // name.
    if (error.change_type >= EditOperationAdd && error.change_type <= EditOperationDelete)
        operation_ = EditOperation(error.change_type);
    (isAttachment_ ? attachmentObjectId_ : objectId_) = error.object_id;
    (isAttachment_ ? attachmentGlobalId_ : globalId_) =
        Geodatabase_table_util::guid_to_text(error.global_id);
    if (!isAttachment_)
        return;
    // The record's own ids went to the attachment above, so the feature's come from its parent:
    // object 7 with parent 3 gives attachmentObjectId_ 7 and objectId_ 3.
    objectId_ = error.parent_object_id;
    // With a negative parent id the global id stays empty.
    if (objectId_ >= 0)
        globalId_ = Geodatabase_table_util::guid_to_text(error.parent_global_id);
}

QString GeodatabaseEditError::editOperationToString(EditOperation operation) {
    static const Literals<EditOperation> names{EditOperationNoType,
                                               {{EditOperationAdd, "Add"},
                                                {EditOperationUpdate, "Update"},
                                                {EditOperationDelete, "Delete"}}};
    return names.text(operation, "NoType");
}

bool GeodatabaseEditError::isEmpty() const {
    // A field added to the class needs a term here, or an error that sets only that field is
    // dropped when the errors are sorted.
    return layerId_ == -1 && operation_ == EditOperationNoType && error_.isEmpty() &&
           !isAttachment_ && objectId_ == -1 && globalId_.isEmpty() && attachmentObjectId_ == -1 &&
           attachmentGlobalId_.isEmpty();
}

QString GeodatabaseEditError::toString() const {
    // One call of arg() fills all places in one pass. In chained calls, a "%1" inside an error's
    // text would be filled as well.
    return QString("GeodatabaseEditError [objectId=%1, globalId=%2 , attachmentObjectId=%3 , "
                   "attachmentGlobalId=%4, FeatureEditError [%5], editType=%6]")
        .arg(QString::number(objectId_), globalId_, QString::number(attachmentObjectId_),
             attachmentGlobalId_, error_.toString(), editOperationToString(operation_));
}

GeodatabaseFeatureTableEditErrors::GeodatabaseFeatureTableEditErrors(const Sync_result& result)
    : Sync_result(result) {
    // Edits that stay pending come before unstored rows in both lists, as errors() joins them in
    // that order.
    for (const GeodatabaseEditError& error : errors()) {
        if (!error.isEmpty())
            (error.isAttachment() ? attachmentErrors_ : featureErrors_).append(error);
    }
}

QString GeodatabaseFeatureTableEditErrors::toString() const {
    QString text = "FeatureEditErrors=";
    for (const GeodatabaseEditError& error : featureErrors_)
        text += error.toString();
    text += "AttachmentEditErrors=";
    for (const GeodatabaseEditError& error : attachmentErrors_)
        text += error.toString();
    return text;
}

} // namespace VorlRuntimeQt
