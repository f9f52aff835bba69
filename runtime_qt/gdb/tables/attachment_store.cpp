/*
 * Reads and edits the attachments of a geodatabase table and reports each edit as a result object.
 * Both reads go through read_row, which turns a failure into a Job_failure. Each edit fills an
 * Attachment_edit, whose run locks the table, starts a transaction, finds the feature's row and
 * hands it to a lambda that makes the change and returns a refusal text or null. Edits of existing
 * attachments and the single read share find_attachment, so they accept the same ids. The change
 * lists take another path, over the attachment table's own tracked rows in list_changes.
 */
#include "runtime_qt/gdb/tables/attachment_store.h"

#include "core/geodatabase/sql/transaction.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/job_run.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt::Attachment_store {

namespace {

using Core_gdb::Attachment;
using Util = Geodatabase_table_util;

constexpr char no_such_feature[] = "An error occurred while locating the feature to update.";
constexpr char unspecified_error[] = "An unspecified error occurred.";

// The table adds its id fields.
Core_gdb::Query_filter row_of(const Core_cache::Data_source& source, std::int64_t id) {
    // The clause is built from a list of ids, here a list of one that points at the by-value
    // parameter.
    return {Core_cache::quote_identifier(source.get_oid_field_name()),
            source.get_row_id_where_clause({&id, 1})};
}

// One that was new may be asked for by the id that it had before its upload.
std::optional<Attachment> find_attachment(const Core_cache::Data_source& source,
                                          const Core_gdb::Cursor& row, qint64 id) {
    // Only ids below zero are translated by the attachment table; others are compared as they
    // come. With attachments off the translation is skipped and the id is matched unchanged.
    if (id < 0 && source.describe()->get_attachments_enabled())
        id = source.check_attachment_table_()->check_negative_id(id);
    for (Attachment& attachment : row.get_attachments()) {
        if (attachment.get_id() == id)
            return std::move(attachment);
    }
    return std::nullopt;
}

// Calls `read` on the feature's row, if there is one.
void read_row(const Data_source_ptr& source, qint64 feature_id, const QString& failure,
              const auto& read) {
    // This check stands outside logging_failure, so that a null source is reported with its own
    // text and not with `failure`.
    if (!source)
        throw Job_failure(ServiceError(-1, "GeodatabaseFeatureTable not initialized", {}));
    const bool done = logging_failure(failure, [&] {
        // With no row, `read` is not called and nothing fails: the callers' list stays empty and
        // their pointer null. What `read` throws is reported as `failure` too.
        if (auto row = source->query(row_of(*source, feature_id)); row.next())
            read(row);
    });
    if (!done)
        throw Job_failure(ServiceError(-1, failure, {}));
}

// An Attachment_edit is one edit on its way to its result.
class Attachment_edit {
public:
    // The ids given here are what the result shows if the edit stops early; run also takes the
    // feature id back out of the result to find the row.
    Attachment_edit(EditOperation operation, qint64 feature_id, qint64 attachment_id) {
        result_.setIsAttachment(true);
        result_.setEditOperation(operation);
        result_.setObjectId(feature_id);
        result_.setAttachmentObjectId(attachment_id);
    }

    AttachmentEditResult& result() { return result_; }

    AttachmentEditResult fail(const QString& message) {
        result_.setError({-1, message});
        return result_;
    }

    void take_global_ids_of(const Attachment& stored) {
        result_.setAttachmentGlobalId(Util::guid_to_text(stored.get_global_id()));
        // A nil parent id must not overwrite the feature's global id, which add_attachment has
        // already put into the result from the row.
        if (!stored.get_parent_global_id().is_nil())
            result_.setGlobalId(Util::guid_to_text(stored.get_parent_global_id()));
    }

    // `edit` gets the feature's row, and returns why it refuses, or null. What it throws is added
    // to `on_failure`, as the result has no other place for it.
    AttachmentEditResult run(Core_cache::Data_source& source, const char* without_row,
                             const char* on_failure, const auto& edit) {
        // Failure is assumed until the commit is through, so an exception at any step, the commit
        // included, leaves on_failure standing.
        const char* refusal = on_failure;
        const auto work = [&] {
            // Lock, transaction and cursor are declared in this order so that they go away in
            // reverse when something throws: the cursor first, the table lock last.
            Core_renderer::Source_table table = source.lock_table();
            // A connection that has begun to read cannot wait for the write lock any more.
            const auto transaction = table->start_edit_();
            Core_gdb::Cursor row = table->query(row_of(source, result_.objectId()));
            // A missing row or a refused edit is an outcome, not an exception, so it reaches the
            // commit as a successful edit does.
            const char* const outcome = row.next() ? edit(row) : without_row;
            // Lets go of the cursor ahead of the commit, so that the read is over when the
            // transaction ends.
            row.reset();
            transaction->commit();
            refusal = outcome;
        };
        QString reason;
        logging_failure(on_failure, [&] {
            // The text is taken inside the handler, where the exception is still current, and the
            // rethrow lets logging_failure see it as well.
            try {
                work();
            } catch (const std::exception&) {
                reason = message_of_current_exception();
                throw;
            }
        });
        result_.setSuccess(!refusal);
        // If on_failure is "An unspecified error occurred." and the exception says "disk full",
        // the error reads "An unspecified error occurred. disk full". A refusal leaves reason
        // empty and is reported by its own text; an exception not derived from std::exception
        // gives on_failure alone.
        if (!reason.isEmpty())
            return fail(QString(on_failure) + ' ' + reason);
        return refusal ? fail(refusal) : result_;
    }

private:
    AttachmentEditResult result_;
};

// Returns the first lack found, or null if there is none. An attachment with local data but
// neither name nor content type is refused for the name alone.
const char* why_it_cannot_be_added(const GeodatabaseAttachment& attachment) {
    if (!attachment.isDataLocal())
        return "Cannot add a zero-byte attachment.";
    if (attachment.name().isEmpty())
        return "Cannot add an attachment with no name.";
    if (attachment.contentType().isEmpty())
        return "Cannot add an attachment with no content type.";
    return nullptr;
}

// Returns whether there was anything to copy.
bool copy_given_parts(const GeodatabaseAttachment& from, Attachment& to) {
    // Empty parts are skipped, so `to` keeps what it had. Given only the name "b.jpg", a stored
    // "a.jpg" of type "image/jpeg" changes its name, keeps its bytes and type, and the return
    // value is true. An update therefore cannot clear a part.
    const QByteArray data = from.data();
    if (!data.isEmpty())
        to.set_data(Core_gdb::Blob(data.begin(), data.end()));
    if (!from.name().isEmpty())
        to.set_name(from.name().toStdString());
    if (!from.contentType().isEmpty())
        to.set_type(from.contentType().toStdString());
    return !data.isEmpty() || !from.name().isEmpty() || !from.contentType().isEmpty();
}

// `get_rows` points to the member function of the table that picks the kind of change; the rest is
// the same for all three lists.
QList<QVariantMap> list_changes(const Data_source_ptr& source, const auto get_rows) {
    // A null source gives an empty list here, unlike in the two reads, which throw for it.
    if (!source || !source->describe()->get_attachments_enabled())
        return {};
    const Core_renderer::Source_table table = source->check_attachment_table_();
    if (!table->describe().get_change_tracked())
        return {};
    using enum Core_gdb::Value_type;
    const bool by_global_id = table->describe().find_field("REL_GLOBALID");
    QList<QVariantMap> changes;
    for (auto row = ((*table).*get_rows)({}, {}, true); row.next();) {
        // Preset to an empty string, so that the key is there even if the table lacks the column;
        // otherwise the value read below replaces it.
        QVariantMap entry{{"REL_GLOBALID", QString()}};
        // One name serves as the key in the entry and the column in the row, so the two must stay
        // the same.
        const auto copy = [&](const char* name, Core_gdb::Value_type type) {
            entry[name] = Util::row_value_to_variant(type, row[name]);
        };
        copy("ATTACHMENTID", int64);
        copy("REL_OBJECTID", int64);
        copy("CONTENT_TYPE", string);
        copy("ATT_NAME", string);
        if (by_global_id)
            copy("REL_GLOBALID", guid);
        changes.append(entry);
    }
    return changes;
}

} // namespace

QList<AttachmentInfo> query_existing_attachment_infos(const Data_source_ptr& source,
                                                      qint64 feature_id) {
    QList<AttachmentInfo> infos;
    read_row(source, feature_id,
             "Error querying attachments for featureId: " + QString::number(feature_id),
             [&](const Core_gdb::Cursor& row) {
                 // Does not ask for has_data, so an attachment can be listed here and still come
                 // back null from retrieve_existing_attachment.
                 for (const Attachment& stored : row.get_attachments()) {
                     infos.append({stored.get_id(), QString::fromStdString(stored.get_type()),
                                   stored.get_size(), QString::fromStdString(stored.get_name())});
                 }
             });
    return infos;
}

std::unique_ptr<GeodatabaseAttachment> retrieve_existing_attachment(const Data_source_ptr& source,
                                                                    qint64 feature_id,
                                                                    qint64 attachment_id) {
    std::unique_ptr<GeodatabaseAttachment> attachment;
    read_row(source, feature_id, "Error retrieving attachmentId: " + QString::number(attachment_id),
             [&](const Core_gdb::Cursor& row) {
                 const std::optional<Attachment> stored =
                     find_attachment(*source, row, attachment_id);
                 if (stored && stored->has_data())
                     attachment = std::make_unique<GeodatabaseAttachment>(*stored, nullptr);
             });
    return attachment;
}

AttachmentEditResult add_attachment(const Data_source_ptr& source, qint64 feature_id,
                                    const GeodatabaseAttachment* attachment) {
    constexpr char unable[] = "Unable to add attachment.";
    constexpr char unknown_error[] = "There was an unknown error adding the attachment.";
    // The attachment id stays -1 until the stored attachment supplies the real one.
    Attachment_edit edit(EditOperationAdd, feature_id, -1);
    if (!attachment)
        return edit.fail("No attachment specified.");
    if (!source)
        return edit.fail(unable);
    // The return type is spelled out because const char* and nullptr would not deduce to one type.
    return edit.run(*source, unable, unknown_error, [&](Core_gdb::Cursor& row) -> const char* {
        // Set ahead of the checks, so that a refused add also names its feature.
        if (row.has_global_id())
            edit.result().setGlobalId(Util::guid_to_text(row.get_global_id()));
        if (const char* refusal = why_it_cannot_be_added(*attachment))
            return refusal;
        Attachment added;
        copy_given_parts(*attachment, added);
        row.add_attachment(added);
        // Reads the attachment back under the id that `added` has by now, since the result reports
        // the id and global ids as stored. If nothing is found, the refusal depends on whether the
        // table has attachments enabled.
        const std::optional<Attachment> stored = find_attachment(*source, row, added.get_id());
        if (!stored)
            return source->describe()->get_attachments_enabled()
                       ? unknown_error
                       : "The table takes no attachments.";
        edit.result().setAttachmentObjectId(stored->get_id());
        edit.take_global_ids_of(*stored);
        return nullptr;
    });
}

AttachmentEditResult update_attachment(const Data_source_ptr& source, qint64 feature_id,
                                       qint64 attachment_id,
                                       const GeodatabaseAttachment* attachment) {
    Attachment_edit edit(EditOperationUpdate, feature_id, attachment_id);
    if (!source)
        return edit.fail("Unable to update attachment.");
    if (!attachment)
        return edit.fail(
            "The GeodatabaseAttachment argument is invalid so there is nothing to update.");
    return edit.run(
        *source, no_such_feature, unspecified_error, [&](Core_gdb::Cursor& row) -> const char* {
            std::optional<Attachment> stored = find_attachment(*source, row, attachment_id);
            if (!stored)
                return "The specified attachment to update was not found.";
            // Taken before the given parts are looked at, so that a refusal for want of anything
            // to update carries the ids as well.
            edit.take_global_ids_of(*stored);
            // The given parts are laid over the stored attachment, and the merged whole goes to
            // the row.
            if (!copy_given_parts(*attachment, *stored))
                return "The attachment to update was located but no valid attributes were found to "
                       "update.";
            row.update_attachment(*stored);
            return nullptr;
        });
}

AttachmentEditResult delete_attachment(const Data_source_ptr& source, qint64 feature_id,
                                       qint64 attachment_id) {
    Attachment_edit edit(EditOperationDelete, feature_id, attachment_id);
    if (!source)
        return edit.fail(unspecified_error);
    return edit.run(*source, no_such_feature, unspecified_error,
                    [&](Core_gdb::Cursor& row) -> const char* {
                        const auto stored = find_attachment(*source, row, attachment_id);
                        if (!stored)
                            return "The specified attachment to delete was not found.";
                        // Filled in before the deletion, so that the ids are in the result even if
                        // deleting throws.
                        edit.take_global_ids_of(*stored);
                        row.delete_attachment(*stored);
                        return nullptr;
                    });
}

QList<QVariantMap> added_attachments(const Data_source_ptr& source) {
    return list_changes(source, &Core_gdb::Table::get_inserted_rows);
}

QList<QVariantMap> updated_attachments(const Data_source_ptr& source) {
    return list_changes(source, &Core_gdb::Table::get_changed_rows);
}

QList<QVariantMap> deleted_attachments(const Data_source_ptr& source) {
    return list_changes(source, &Core_gdb::Table::get_deleted_rows);
}

} // namespace VorlRuntimeQt::Attachment_store
