#pragma once

#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/gdb/tables/geodatabase_attachment.h"
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"

// The attachments that a table of a geodatabase holds. Any thread may call these.
namespace VorlRuntimeQt::Attachment_store {

// These two throw Job_failure, also for a null source. An unknown feature has no attachments; the
// second gives null for one whose bytes are not at hand.
QList<AttachmentInfo> query_existing_attachment_infos(const Data_source_ptr& source,
                                                      qint64 feature_id);
std::unique_ptr<GeodatabaseAttachment> retrieve_existing_attachment(const Data_source_ptr& source,
                                                                    qint64 feature_id,
                                                                    qint64 attachment_id);

// The edits throw nothing: the result, which lacks the layer's id, tells how it went. An update
// keeps what the given attachment leaves empty.
AttachmentEditResult add_attachment(const Data_source_ptr& source, qint64 feature_id,
                                    const GeodatabaseAttachment* attachment);
AttachmentEditResult update_attachment(const Data_source_ptr& source, qint64 feature_id,
                                       qint64 attachment_id,
                                       const GeodatabaseAttachment* attachment);
AttachmentEditResult delete_attachment(const Data_source_ptr& source, qint64 feature_id,
                                       qint64 attachment_id);

// The edits since the last upload, with the keys "ATTACHMENTID", "REL_OBJECTID", "REL_GLOBALID",
// "CONTENT_TYPE" and "ATT_NAME". There are none without attachments or change tracking; other
// failures throw.
QList<QVariantMap> added_attachments(const Data_source_ptr& source);
QList<QVariantMap> updated_attachments(const Data_source_ptr& source);
QList<QVariantMap> deleted_attachments(const Data_source_ptr& source);

} // namespace VorlRuntimeQt::Attachment_store
