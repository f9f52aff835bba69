// How a GeodatabaseFeatureServiceTable sends its edits to the service.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/gdb/service/layer_requests.h"
#include "runtime_qt/gdb/tables/attachment_store.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"

#include <QCoreApplication>
#include <QScopeGuard>

namespace VorlRuntimeQt {
namespace {

// Longer lists of ids are split into queries of this size, so that no answer is cut: 250 ids make
// three queries, of 100, 100 and 50.
constexpr int most_rows_in_an_answer = 100; // of any service

// A ledger follows the edits of one upload from its stamp to the service's verdicts.
struct Upload_ledger {
    // Set together with the generation when the edits are stamped. uploadFeatures takes an empty
    // name as the sign that nothing was stamped.
    std::string table;
    std::int64_t generation = 0;
    // Pairs of the id that a row has here and the one that the service gave it.
    Core_gdb::Database::Id_changes id_changes;
    // Rows that are acknowledged as not accepted, so that their edits stay pending.
    Core_gdb::Table::Ids failed_ids;

    QList<GeodatabaseEditError> errors;
    QList<qint64> unanswered_ids; // which the service may have accepted
    bool is_in_doubt = false;

    // Only a new row whose id differs leaves a trace: -3 accepted as 812 gives the pair (-3, 812).
    // Other accepted edits need no entry, since what is not in `failed_ids` counts as taken.
    void accept(qint64 id, const FeatureEditResult& result, bool is_new) {
        if (is_new && id != result.objectId())
            id_changes.emplace_back(id, result.objectId());
    }

    void refuse(qint64 id, GeodatabaseEditError edit, const FeatureEditError& reason) {
        failed_ids.push_back(id);
        edit.setError(reason);
        errors.append(edit);
    }

    // Sorts a failure by what the service may have done. With the cause no_answer the edit is
    // refused and nothing more. With any other cause its id is also kept for a later question, and
    // outcome_unknown puts the whole upload in doubt.
    void refuse(qint64 id, const GeodatabaseEditError& edit, const Job_failure& failure) {
        is_in_doubt |= failure.cause() == Job_failure::Cause::outcome_unknown;
        if (failure.cause() != Job_failure::Cause::no_answer)
            unanswered_ids.append(id);
        refuse(id, edit, FeatureEditError(failure.error().code(), failure.error().message()));
    }

    // A new row is of no use without the id that the service gave it.
    void note(qint64 id, const GeodatabaseEditError& edit, const FeatureEditResult& result) {
        const bool is_new = edit.editOperation() == EditOperationAdd;
        // An empty result says nothing, and a successful add with id 0 cannot be matched to a row
        // of the service. Both are noted as having an unknown outcome.
        if (result.isEmpty() || (result.isSuccess() && is_new && result.objectId() <= 0))
            refuse(id, edit, unknown_edit_outcome());
        else if (result.isSuccess())
            accept(id, result, is_new);
        else
            refuse(id, edit, result.error());
    }
};

// What the service may have taken without an answer is read before it is acknowledged.
Stored_outcome store_outcome(Data_source_ptr source, Upload_ledger ledger,
                             std::optional<QList<qint64>> added_ids) {
    Stored_outcome stored;
    const auto store = [&] {
        // Without added ids, as for attachments, `stored.unanswered` stays empty and storeOutcome
        // leaves the member as it is.
        if (added_ids)
            stored.unanswered =
                read_unanswered_edits(source, ledger.generation, ledger.unanswered_ids, *added_ids);
        source->lock_table().access()->acknowledge_upload(ledger.generation, ledger.table,
                                                          ledger.id_changes, ledger.failed_ids);
    };
    try {
        store();
    } catch (const std::exception&) {
        // New rows that cannot take their ids stay pending with the refused ones, and the service
        // is asked about them.
        stored.failure = failure_of_current_exception();
        // The exchange empties the id changes, so the second attempt gives no row a new id. The
        // pair (-3, 812) leaves -3 both refused and unanswered.
        for (const auto& [id, given] : std::exchange(ledger.id_changes, {})) {
            ledger.failed_ids.push_back(id);
            ledger.unanswered_ids.append(id);
        }
        // If this throws too, the exception reaches storeOutcome, which then keeps the outcome for
        // another try.
        store();
    }
    // Layers know the rows by their ids.
    auto* const shapes = dynamic_cast<Core_cache::Feature_source*>(source.get());
    // The cast gives null for a source without shapes. Changes in the attachment table do not
    // concern layers, hence the comparison of the names.
    if (shapes && !ledger.id_changes.empty() && ledger.table == source->get_table_name())
        shapes->send_data_changed();
    return stored;
}

// What one upload of features will send, and the ledger for its verdicts. `added_ids` must stay in
// the order of the batch's adds, since results for new rows are matched by position.
struct Pending_features {
    Upload_ledger ledger;
    Edit_batch batch;
    QList<qint64> added_ids;
    QList<qint64> updated_ids;
    QList<qint64> disputed_ids; // which stay here

    // Disputed rows do not count, as they are refused here without being sent.
    bool has_edits() const {
        return added_ids.size() + updated_ids.size() + batch.deletes.size() > 0;
    }
};

std::vector<std::int64_t> ids_of_edited_rows(Core_gdb::Difference_cursor rows,
                                             const std::string& id_field) {
    std::vector<std::int64_t> ids;
    while (rows.next())
        ids.push_back(rows[id_field].as<std::int64_t>());
    return ids;
}

// Others may have edited the same feature, and the service has better shapes than this cache: with
// curves, and in its own spatial reference. So it gets only what was changed here.
std::map<std::int64_t, std::vector<std::string>>
changed_fields_by_id(Core_gdb::Difference_cursor rows, const std::string& id_field) {
    std::map<std::int64_t, std::vector<std::string>> fields;
    while (rows.next())
        fields.emplace(rows[id_field].as<std::int64_t>(), rows.get_changed_fields());
    return fields;
}

// Returns 0 if the row has no version at that moment, so 0 means that it is absent. An earlier
// `moment` gives the version as it was then.
std::int64_t version_of(const Core_renderer::Source_table& table, qint64 id,
                        double moment = Core_gdb::latest_moment) {
    return Core_gdb::find_version(*table->get_database(), table->describe(), id, moment)
        .value_or(0);
}

std::map<qint64, std::int64_t> versions_of(Data_source_ptr source, QList<qint64> ids) {
    // One lock for all ids, so the versions belong to the same state of the table.
    const Core_renderer::Source_table table = source->lock_table();
    std::map<qint64, std::int64_t> versions;
    for (const qint64 id : ids)
        versions[id] = version_of(table, id);
    return versions;
}

// The edits are read and stamped under one lock: each is either in this upload or later than it.
// One of a feature that the service has deleted is refused. Who changes it again after that wants
// it back, and so it is added anew, with all of its fields.
Pending_features collect_features(Row_reader reader, SpatialReference reference,
                                  bool updates_geometry,
                                  std::map<qint64, std::int64_t> refused_versions,
                                  std::map<qint64, std::int64_t> disputed_versions) {
    const Data_source_ptr& source = reader.source();
    const std::string& id_field = source->get_oid_field_name();
    // Held until the function returns, and so across both the reading of the edits and their
    // stamp.
    Core_renderer::Source_table table = source->lock_table();
    Pending_features pending;
    const auto for_each_row = [&](const std::vector<std::int64_t>& ids, const auto& take) {
        std::vector<Table_row> found = ids.empty() ? std::vector<Table_row>() : reader.read(ids);
        // New rows count downwards, and get their ids in the order in which they were made.
        std::ranges::sort(found, {}, [](const Table_row& row) { return std::abs(row.id); });
        // By distance from zero, -1 comes before -2 and -2 before -3, although -3 is the smallest
        // number.
        for (const Table_row& row : found) {
            Feature feature(row.values, nullptr);
            feature.setSpatialReference(reference);
            take(row.id, feature);
        }
    };
    const auto for_each_feature = [&](Core_gdb::Difference_cursor rows, const auto& take) {
        for_each_row(ids_of_edited_rows(std::move(rows), id_field), take);
    };
    // The id and the feature are appended together, which keeps `added_ids` in step with the
    // batch.
    for_each_feature(table->get_inserted_rows(), [&](qint64 id, const Feature& feature) {
        pending.added_ids.append(id);
        pending.batch.add(feature, reference);
    });
    // The changed rows are read twice: here for the names of their fields, and below for their ids
    // and values.
    auto changed = changed_fields_by_id(table->get_changed_rows(), id_field);
    for_each_feature(table->get_changed_rows(), [&](qint64 id, Feature& feature) {
        const auto disputed = disputed_versions.find(id);
        // The same version as when the dispute was noted means that the user has not touched the
        // row since, so it stays here. A later version is sent, as the user has decided.
        if (disputed != disputed_versions.end() && disputed->second == version_of(table, id))
            return pending.disputed_ids.append(id);
        const auto refused = refused_versions.find(id);
        // With version 40 refused, a row that is still at 40 goes out as an update again. At 43 it
        // was changed after the refusal, and is sent as a new feature.
        if (refused != refused_versions.end() && refused->second != version_of(table, id)) {
            pending.added_ids.append(id);
            return pending.batch.add(feature, reference);
        }
        pending.updated_ids.append(id);
        std::vector<std::string>& sent = changed[id];
        const auto has = [&](const std::string& field) {
            return std::ranges::find(sent, field) != sent.end();
        };
        // The shape goes along only if the table allows geometry updates and the shape was changed
        // here.
        const bool is_reshaped = updates_geometry && has(source->get_geometry_field_name());
        sent.push_back(source->get_global_id_field_name());
        QVariantMap attributes = feature.attributes();
        // Drops the fields that were not changed here. `erase` returns the entry after the removed
        // one, so the iterator must not be advanced as well.
        for (auto entry = attributes.begin(); entry != attributes.end();)
            entry = has(entry.key().toStdString()) ? std::next(entry) : attributes.erase(entry);
        // Put back after the loop, which drops it as unchanged. The service finds the feature by
        // it.
        attributes[QString::fromStdString(id_field)] = id;
        feature.setAttributes(attributes);
        pending.batch.update(feature, reference, is_reshaped);
    });
    // Finds refused features that were saved again with the same values: they have a new version
    // but are not among the changed rows. Refused at 40 and at 40 with the last upload, a row that
    // is now at 41 is added anew.
    std::vector<std::int64_t> saved_ids; // as they are, which is no change
    const double last_upload = table->get_query_moment().to_julian_date();
    for (const auto& [id, refused] : refused_versions) {
        const std::int64_t version = version_of(table, id);
        // The last comparison leaves out a row that has not been saved since the last upload.
        if (!changed.contains(id) && version != 0 && version != refused &&
            version != version_of(table, id, last_upload))
            saved_ids.push_back(id);
    }
    for_each_row(saved_ids, [&](qint64 id, const Feature& feature) {
        pending.added_ids.append(id);
        pending.batch.add(feature, reference);
    });
    for (const std::int64_t id : ids_of_edited_rows(table->get_deleted_rows(), id_field)) {
        // A deleted row with a negative id was never known to the service, so there is nothing to
        // delete there.
        if (id >= 0)
            pending.batch.deletes.append(id);
    }
    // Returns without a stamp, and leaves the ledger's table name empty. Disputed rows alone still
    // need one, since their refusal is acknowledged too.
    if (!pending.has_edits() && pending.disputed_ids.isEmpty())
        return pending;
    pending.ledger.table = source->get_table_name();
    // Stamps after everything was read and before the lock is given up.
    pending.ledger.generation = table.access()->start_upload(pending.ledger.table);
    return pending;
}

GeodatabaseEditError edit_of_feature(EditOperation operation, qint64 id) {
    GeodatabaseEditError edit;
    edit.setEditOperation(operation);
    edit.setObjectId(id);
    return edit;
}

// Starts with each deletion and update, and takes out those with a successful result. An edit
// without a result therefore counts as refused. With deletion 4 and updates 7 and 9, a success for
// 7 leaves 4 and 9.
QList<qint64> refused_ids(const Pending_features& pending, const Edit_batch_results& results) {
    QSet<qint64> ids(pending.batch.deletes.begin(), pending.batch.deletes.end());
    ids.unite({pending.updated_ids.begin(), pending.updated_ids.end()});
    for (const FeatureEditResult& result : results.deletes + results.updates) {
        if (result.isSuccess())
            ids.remove(result.objectId());
    }
    return ids.values();
}

// The deletion of a feature that is `missing` from the service is done.
void note_feature_results(Pending_features& pending, const Edit_batch_results& results,
                          const QSet<qint64>& missing) {
    // With more or fewer results than features, nobody can tell which belongs to which.
    const bool are_in_step = results.adds.size() == pending.added_ids.size();
    // If the numbers differ, each new row gets an empty result, which the ledger notes as an
    // unknown outcome.
    for (int i = 0; i < pending.added_ids.size(); ++i) {
        const qint64 id = pending.added_ids[i];
        pending.ledger.note(id, edit_of_feature(EditOperationAdd, id),
                            are_in_step ? results.adds[i] : FeatureEditResult());
    }
    // Deletions and updates are matched by object id, so the order of the results does not matter.
    // An id without a result gets an empty one from `value`, and its outcome counts as unknown.
    const auto note_by_id = [&](EditOperation operation, const QList<qint64>& ids,
                                const QList<FeatureEditResult>& listed) {
        QHash<qint64, FeatureEditResult> by_id;
        for (const FeatureEditResult& result : listed)
            by_id.insert(result.objectId(), result);
        for (const qint64 id : ids) {
            // With no entry in `failed_ids`, the deletion is acknowledged like one that the
            // service carried out.
            if (operation == EditOperationDelete && missing.contains(id))
                continue;
            GeodatabaseEditError edit = edit_of_feature(operation, id);
            edit.setGlobalId(by_id.value(id).globalId());
            pending.ledger.note(id, edit, by_id.value(id));
        }
    };
    note_by_id(EditOperationDelete, pending.batch.deletes, results.deletes);
    note_by_id(EditOperationUpdate, pending.updated_ids, results.updates);
}

// The service's own words need not tell what has happened, nor what can be done.
void tell_of_deletions(QList<GeodatabaseEditError>& errors, const QSet<qint64>& missing) {
    // Keeps the service's code and words, and adds what the user can do.
    for (GeodatabaseEditError& edit : errors) {
        if (missing.contains(edit.objectId()))
            edit.setError(FeatureEditError(edit.error().code(),
                                           edit.error().description() +
                                               " Somebody else has deleted the feature. Change it "
                                               "now to bring it back, or delete it here too."));
    }
}

// The whole request failed, so each edit gets the same reason. Disputed rows are not among them,
// as they were refused before.
void note_failed_request(Pending_features& pending, const Job_failure& failure) {
    for (const auto& [operation, ids] : {std::pair(EditOperationAdd, pending.added_ids),
                                         std::pair(EditOperationDelete, pending.batch.deletes),
                                         std::pair(EditOperationUpdate, pending.updated_ids)}) {
        for (const qint64 id : ids)
            pending.ledger.refuse(id, edit_of_feature(operation, id), failure);
    }
}

struct Pending_attachments {
    Upload_ledger ledger;
    QList<GeodatabaseEditError> edits; // which say what to send, and lack only an error
    QSet<qint64> known_ids;            // of the attachments that the features are known to have
    std::map<qint64, AttachmentInfo> former; // as the service had them before the edits
};

// Somebody else may have replaced the attachment since.
bool is_same_attachment(const AttachmentInfo& one, const AttachmentInfo& other) {
    // Without a known size on both sides, the name alone decides: sizes 0 and 512 with one name
    // count as the same file, 300 and 512 do not.
    return one.name() == other.name() &&
           (one.size() <= 0 || other.size() <= 0 || one.size() == other.size());
}

// Without a list nothing is known, and the attachment does not count as gone.
bool is_gone_from(const std::optional<QList<AttachmentInfo>>& listed, qint64 id) {
    return listed && std::ranges::find(*listed, id, &AttachmentInfo::attachmentId) == listed->end();
}

// Reads each attachment in the version that was current at the last upload. That also finds one
// that has been deleted here since.
std::map<qint64, AttachmentInfo> former_attachments(const Data_source_ptr& source,
                                                    const QList<GeodatabaseEditError>& edits) {
    const Core_renderer::Source_table table = source->check_attachment_table_();
    const double moment = table->get_query_moment().to_julian_date();
    std::map<qint64, AttachmentInfo> former;
    for (const GeodatabaseEditError& edit : edits) {
        const qint64 id = edit.attachmentObjectId();
        const auto version =
            Core_gdb::find_version(*table->get_database(), table->describe(), id, moment);
        // It did not exist at the last upload, so it is new here and has no former state.
        if (!version)
            continue;
        Core_gdb::Cursor row = Core_gdb::query_version(*table, *version);
        if (row.next())
            former[id] = {id, QString::fromStdString(row["CONTENT_TYPE"].as<std::string>()),
                          row["DATA_SIZE"].as<int>(),
                          QString::fromStdString(row["ATT_NAME"].as<std::string>())};
    }
    return former;
}

// The bytes stay in the cache, from where each file is read when its turn comes. Edits that have
// made one of the versions `left_alone` stay there.
//
// The cache has no edit of a new attachment that is deleted again. A lost one may be at the
// service.
Pending_attachments collect_attachments(Data_source_ptr source, Lost_attachments lost,
                                        std::map<qint64, std::int64_t> left_alone) {
    // Kept to the end, so that no edit can come between the reading and the stamp.
    Core_renderer::Source_table table = source->lock_table();
    Pending_attachments pending;
    const auto take = [&](EditOperation operation, const QList<QVariantMap>& rows) {
        for (const QVariantMap& row : rows) {
            GeodatabaseEditError edit =
                edit_of_feature(operation, row["REL_OBJECTID"].toLongLong());
            edit.setIsAttachment(true);
            edit.setGlobalId(row["REL_GLOBALID"].toString());
            edit.setAttachmentObjectId(row["ATTACHMENTID"].toLongLong());
            pending.edits.append(edit);
        }
    };
    take(EditOperationAdd, Attachment_store::added_attachments(source));
    // At this point the list holds only the added ones. It must be walked before deletions and
    // updates join it.
    for (const GeodatabaseEditError& added : std::as_const(pending.edits)) {
        for (const AttachmentInfo& info :
             Attachment_store::query_existing_attachment_infos(source, added.objectId()))
            pending.known_ids.insert(info.attachmentId());
        // A lost one that is still here as an addition goes out as such, where sendNewAttachment
        // looks for it first. The rest are examined below for deletions.
        lost.erase(added.attachmentObjectId());
    }
    for (const auto& [id, deleted] : lost) {
        if (version_of(source->check_attachment_table_(), id) != 0)
            continue; // nobody has deleted it
        // The cache has no such deletion to offer, so one is made from what was noted when the
        // attachment was sent.
        GeodatabaseEditError edit = edit_of_feature(EditOperationDelete, deleted.feature_id);
        edit.setIsAttachment(true);
        edit.setGlobalId(deleted.feature_global_id);
        edit.setAttachmentObjectId(id);
        pending.edits.append(edit);
    }
    take(EditOperationDelete, Attachment_store::deleted_attachments(source));
    take(EditOperationUpdate, Attachment_store::updated_attachments(source));
    for (const GeodatabaseEditError& edit : std::as_const(pending.edits))
        pending.known_ids.insert(edit.attachmentObjectId());
    if (!left_alone.empty()) {
        const Core_renderer::Source_table attachments = source->check_attachment_table_();
        // The exchange moves the list out, so that it can be filled again with the edits that are
        // to be sent.
        for (const GeodatabaseEditError& edit : std::exchange(pending.edits, {})) {
            const qint64 id = edit.attachmentObjectId();
            const auto found = left_alone.find(id);
            // Unchanged since it was noted, the edit is the former user's and stays pending as a
            // failed one. If the version has changed, the edit is sent.
            if (found != left_alone.end() && found->second == version_of(attachments, id))
                pending.ledger.failed_ids.push_back(id);
            else
                pending.edits.append(edit);
        }
    }
    // Nothing is stamped when no edit is left, even if some were left alone.
    if (pending.edits.isEmpty())
        return pending;
    pending.former = former_attachments(source, pending.edits);
    pending.ledger.table = table->get_attachment_table_name();
    pending.ledger.generation = table.access()->start_upload(pending.ledger.table);
    return pending;
}

// Falls back on the JSON text, since an empty string would tell the receivers that nothing failed.
QString failure_text(const ServiceError& error) {
    return error.message().isEmpty() ? error.toJson() : error.message();
}

} // namespace

// The front of the queue is the upload that runs. A new one starts at once only if it is alone,
// otherwise endUpload starts it in its turn. The token remembers who asked for it.
void GeodatabaseFeatureServiceTable::queueUpload(Edits edits) {
    uploads_.push_back({edits, user_.get_token()});
    if (uploads_.size() == 1)
        startUpload();
}

void GeodatabaseFeatureServiceTable::startUpload() {
    // Success and failure both end in endUpload, so the queue moves on either way.
    serviceJobs_.start(upload(uploads_.front().edits), &GeodatabaseFeatureServiceTable::endUpload,
                       [this](const ServiceError& error) {
                           endUpload({{}, failure_text(error)});
                       });
}

// Whatever an upload asks of the service goes by this. What its user has not sent yet would go out
// under the name of the next one, and what the service shows that one says nothing of it.
template <class T>
Job<T> GeodatabaseFeatureServiceTable::asUploader(Job<T> request) {
    // The cause no_answer makes the ledger refuse the edit without counting it as possibly
    // accepted, because the request was not sent.
    if (hasUploaderLeft())
        throw Job_failure(Identity_manager_impl::error_of_ended_request(),
                          Job_failure::Cause::no_answer);
    co_return co_await request;
}

// Calls that were made before a doubt was known do not ask for those edits to be sent again. They
// end with this one. But the next user has nothing to do with a doubt about edits of the former.
void GeodatabaseFeatureServiceTable::endUpload(const Upload_outcome& outcome) {
    // A copy, as the entry is gone after the next line.
    const Upload ended = uploads_.front();
    uploads_.pop_front();
    const bool isOfFeatures = ended.edits == Edits::features;
    const bool isInDoubt = outcome.isInDoubt && !ended.user.stop_requested();
    const auto isAlike = [&](const Upload& upload) {
        return (upload.edits == Edits::features) == isOfFeatures;
    };
    // Drops the waiting calls of the same kind and counts them. If features are in doubt and two
    // more feature uploads wait beside one of attachments, the two are erased and three calls end
    // now.
    const auto calls = 1 + (isInDoubt ? std::erase_if(uploads_, isAlike) : 0);
    if (!isOfFeatures)
        hasAttachmentsInDoubt_ = isInDoubt;
    // The next upload starts before the signals, so whatever a handler calls finds the queue in
    // its new state.
    if (!uploads_.empty())
        startUpload();

    QList<GeodatabaseEditError> errors = outcome.errors;
    for (GeodatabaseEditError& error : errors)
        error.setLayerId(featureServiceLayerId());
    // A handler may delete the table, so this is tested before each signal. Each erased call gets
    // a signal of its own.
    const QPointer<QObject> alive(this);
    for (std::size_t call = 0; alive && call < calls; ++call) {
        if (isOfFeatures)
            emit applyFeatureEditsComplete(errors, outcome.failure);
        else
            emit applyAttachmentEditsComplete(errors, outcome.failure);
    }
}

// Lets a table that nobody else needs live on until its edits are sent, and then deletes it. As no
// app code listens any more, failures go to the log.
void GeodatabaseFeatureServiceTable::finishApplying(bool isAppEnding) {
    const auto giveUp = [this] {
        qWarning().noquote() << toString()
                             << "was applying edits when the app ended. Some may be lost.";
        deleteLater();
    };
    // No upload could finish any more, so the table is given up at once.
    if (isAppEnding)
        return giveUp();
    // The application becomes the parent, so that the end of the former parent does not delete the
    // table in the middle of an upload.
    setParent(QCoreApplication::instance());
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this, giveUp);
    const auto note = [this](const QList<GeodatabaseEditError>& errors, const QString& failure) {
        if (!failure.isEmpty())
            qWarning().noquote() << "Edits of" << toString() << "are lost:" << failure;
        for (const GeodatabaseEditError& error : errors)
            qWarning().noquote() << "An edit of" << toString() << "is lost:" << error.toString();
        // Each end of an upload comes here, but more may be waiting. The table goes with the last
        // one.
        if (!isApplying())
            deleteLater();
    };
    connect(this, &GeodatabaseFeatureServiceTable::applyFeatureEditsComplete, this, note);
    connect(this, &GeodatabaseFeatureServiceTable::applyAttachmentEditsComplete, this, note);
}

// The common beginning of each upload: it checks that the table can send at all, then completes an
// outcome that could not be stored before. A check that fails reaches endUpload as the failure of
// the whole call.
auto GeodatabaseFeatureServiceTable::upload(Edits edits) -> Job<Upload_outcome> {
    if (url_.isEmpty())
        throw Job_failure("Service URL undefined");
    if (!isInitialized())
        throw Job_failure(reasonWithoutData("The feature table is not initialized"));
    if (!isEditable())
        throw Job_failure("Table has read only privileges");
    const bool wasOpen = openOutcome_ != nullptr;
    // The turn ends with this block. It must, as the uploads below take turns of their own.
    if (wasOpen) {
        const Cache_turns::Turn turn = co_await turns_.take();
        co_await storeOutcome();
    }
    if (edits == Edits::features)
        co_return co_await uploadFeatures(wasOpen);
    // `wasOpen` goes along as `hasArrived`, so an upload that only completed an earlier one does
    // not fail for lack of edits.
    co_return co_await uploadAttachments(wasOpen, edits == Edits::ownAttachments);
}

// Where the device has no room for it, the next upload begins with it: all its edits would count as
// sent without a verdict. The caller has a turn.
auto GeodatabaseFeatureServiceTable::storeOutcome() -> Job<> {
    const auto store = [](std::function<Stored_outcome()> function) { return function(); };
    const Stored_outcome stored = co_await on_pool(store, openOutcome_);
    // Reached only if the store has succeeded. If it throws, the outcome stays set and `upload`
    // finds it the next time.
    openOutcome_ = nullptr;
    if (stored.unanswered)
        unansweredEdits_ = *stored.unanswered;
    // Thrown after the outcome is stored and cleared, so the caller learns of the failed ids while
    // the same outcome is not stored twice.
    if (stored.failure)
        throw Job_failure(*stored.failure);
}

QList<Query>
GeodatabaseFeatureServiceTable::queriesForGlobalIds(const QStringList& globalIds) const {
    QList<Query> queries;
    // `mid` stops at the end of the list, so the last query may have fewer ids, and an empty list
    // gives no query.
    for (int first = 0; first < globalIds.size(); first += most_rows_in_an_answer) {
        queries.append(Query());
        queries.last().setWhere(QString::fromStdString(dataSource()->get_global_id_field_name()) +
                                " IN ('" +
                                globalIds.mid(first, most_rows_in_an_answer).join("','") + "')");
    }
    return queries;
}

// Leaves out what the service never answers.
auto GeodatabaseFeatureServiceTable::askForRows(QList<Query> queries) -> Job<QList<QByteArray>> {
    // There may be fewer replies than queries, so callers must not match the two by position.
    QList<QByteArray> replies;
    for (const Query& query : std::as_const(queries)) {
        Service_request request = rowsRequest(query);
        request.waits_if_put_off().ends_with_sign_in();
        try {
            replies.append(co_await asUploader(request_json_text(request)));
        } catch (const Job_failure& failure) {
            // Other failures are thrown, because the question may still be answered later.
            if (!is_refused_for_good(failure))
                throw;
            qWarning("Cannot ask which edits have arrived: %s", failure.what());
        }
    }
    co_return replies;
}

// A feature that the service does not have any more may be there again under another id: others
// have undone its deletion, or a device has sent an edit of it. Then the edits here are of that
// one. Returns whether there was any.
auto GeodatabaseFeatureServiceTable::followReturnedFeatures(QList<qint64> ids) -> Job<bool> {
    // Only the global id stays the same when a feature returns under another object id. Without
    // that field it cannot be recognised.
    if (dataSource()->get_global_id_field_name().empty())
        co_return false;
    const QStringList globalIds = co_await on_pool(read_global_ids, dataSource(), ids);
    const QList<QByteArray> replies = co_await askForRows(queriesForGlobalIds(globalIds));
    if (replies.isEmpty())
        co_return false;
    // Taken after the replies are there, so the cache is not blocked while the service is asked.
    const Cache_turns::Turn turn = co_await turns_.take();
    const bool any = co_await on_pool(follow_returned_rows, dataSource(), replies, ids);
    for (const qint64 id : std::as_const(ids)) {
        const qint64 present = lookupObjectId(id);
        // A negative id means that the feature is not known here, and the same id means that it
        // has not moved. Only one that moved is no longer missing.
        if (present < 0 || present == id)
            continue;
        missingIds_.remove(id);
        missingVersions_.erase(id);
        // The cache has no full list of attachments for the feature under its new id.
        listedFeatures_.remove(present);
    }
    co_return any;
}

// For features that the service has deleted, and where it has refused an edit for that. Returns
// whether any is there again under another id, where its edits can be sent anew.
auto GeodatabaseFeatureServiceTable::noteMissingFeatures(QSet<qint64> ids) -> Job<bool> {
    if (ids.isEmpty())
        co_return false;
    missingIds_.unite(ids);
    // `merge` leaves versions alone that are already noted, so a feature keeps the version of its
    // first refusal. collect_features compares with it to see whether the user has changed the
    // feature since.
    missingVersions_.merge(co_await on_pool(versions_of, dataSource(), ids.values()));
    // Nothing more is asked in the name of a user who has left. What was noted above stays for the
    // next upload.
    if (hasUploaderLeft())
        co_return false;
    // The upload itself has ended by now, so a failed question is only logged and counts as no
    // return.
    try {
        co_return co_await followReturnedFeatures(ids.values());
    } catch (const std::exception& error) {
        qWarning("Cannot ask whether deleted features are back: %s", error.what());
    }
    co_return false;
}

// Asks the service which edits it has taken without an answer. Returns whether there were any.
auto GeodatabaseFeatureServiceTable::settleUnansweredEdits() -> Job<bool> {
    // Asks in three ways, depending on what is known of an edit: by object id, by global id, or by
    // creator and place for new rows that have neither.
    const Unanswered_rows rows = find_unanswered_rows(dataSource(), unansweredEdits_);
    QList<Query> queries;
    for (int first = 0; first < rows.ids.size(); first += most_rows_in_an_answer) {
        queries.append(Query());
        queries.last().setObjectIds(rows.ids.mid(first, most_rows_in_an_answer));
    }
    queries += queriesForGlobalIds(rows.global_ids);
    if (!rows.creator.isEmpty()) {
        // Stored coordinates may differ slightly from those sent. A tolerance of 0.001 widens the
        // area by 0.01 on each axis.
        const double margin =
            10 * spatialReference().core()->get_tolerance(Core_geometry::Semantics::POSITION);
        queries.append(Query());
        // Doubling the quotes keeps a name like O'Neil inside the SQL string, as 'O''Neil'.
        queries.last().setWhere(layerInfo()->editFieldInfo().creatorField() + " = '" +
                                QString(rows.creator).replace('\'', "''") + '\'');
        queries.last().setGeometry(
            Envelope(rows.area.get_inflated(margin, margin), spatialReference()));
        // The highest ids come first, so an answer that is cut still has the rows that were added
        // last.
        queries.last().setOrderByFields({{objectIdField(), OrderByFieldsDescending}});
    }
    const QList<QByteArray> replies = co_await askForRows(queries);
    // The turn lasts to the end of the function, so that no other turn holder stores rows while
    // the edits are settled and their versions read.
    const Cache_turns::Turn turn = co_await turns_.take();
    const Settled_edits settled =
        co_await on_pool(settle_unanswered_edits, dataSource(), replies, unansweredEdits_);
    for (const auto& [id, sent] : unansweredEdits_) // their rows may have been stored anew
        listedFeatures_.remove(id < 0 ? lookupObjectId(id) : id);
    // Cleared only after the replies were used. If anything above throws, the edits stay
    // unanswered and the next upload asks again.
    unansweredEdits_.clear();
    QList<qint64> disputedIds;
    for (const auto& [id, values] : settled.disputed) {
        disputedIds.append(id);
        disputedValues_[id] = values;
    }
    // Read after settling, as that may write to the rows. A later version than this one tells
    // collect_features that the user has changed the feature again.
    const Versions disputed = co_await on_pool(versions_of, dataSource(), disputedIds);
    for (const auto& [id, version] : disputed)
        disputedVersions_[id] = version;
    co_return settled.has_arrived;
}

// `hasArrived` tells whether edits have, or were left to others, so that none may be left to send.
auto GeodatabaseFeatureServiceTable::uploadFeatures(bool hasArrived) -> Job<Upload_outcome> {
    // Settling may fail, but the edits are still collected and stamped. They are then refused with
    // this failure, so that the app gets an error for each.
    std::optional<Job_failure> unsettled;
    try {
        if (!unansweredEdits_.empty())
            hasArrived |= co_await settleUnansweredEdits();
        if (!disputedValues_.empty()) {
            // Works on the values noted for disputed rows. Like an arrived edit, fields that were
            // left to the service can be the reason why nothing remains to be sent.
            const bool hasLeft =
                co_await on_pool(leave_restored_fields, dataSource(), disputedValues_);
            hasArrived |= hasLeft;
        }
        if (!missingVersions_.empty()) {
            QList<qint64> missing;
            for (const auto& [id, version] : missingVersions_)
                missing.append(id);
            const bool hasReturned = co_await followReturnedFeatures(missing);
            hasArrived |= hasReturned;
        }
    } catch (const std::exception&) {
        unsettled = failure_of_current_exception();
    }
    Pending_features pending =
        co_await on_pool(collect_features, rowReader(), spatialReference(),
                         isAllowGeometryUpdates(), missingVersions_, disputedVersions_);
    // Forgets the values of rows that are no longer disputed, because they were changed again or
    // have no edit any more.
    std::erase_if(disputedValues_,
                  [&](const auto& row) { return !pending.disputed_ids.contains(row.first); });
    Upload_outcome outcome;
    // Nothing was stamped, so there is nothing to acknowledge. That is a failure only if the steps
    // above have not done anything either.
    if (pending.ledger.table.empty()) {
        if (!hasArrived)
            throw Job_failure("No pending edits available");
        co_return outcome;
    }
    // The cause no_answer keeps these out of `unanswered_ids` and raises no doubt, as nothing was
    // sent for them now.
    const Job_failure disputed({-1,
                                "The service has given no answer, and somebody else may have "
                                "changed the same values there since. Change the feature again to "
                                "send yours.",
                                {}},
                               Job_failure::Cause::no_answer);
    for (const qint64 id : std::as_const(pending.disputed_ids))
        pending.ledger.refuse(id, edit_of_feature(EditOperationUpdate, id), disputed);
    QSet<qint64> deletedThere;
    std::optional<Cache_turns::Turn> turn;
    // Without a global id, a new feature that a fetch brings in could not be told from the row
    // here. So the turn is held from before the edits are sent until the new ids are stored.
    if (!pending.added_ids.isEmpty() && dataSource()->get_global_id_field_name().empty())
        turn = co_await turns_.take();
    try {
        // Thrown inside the block, so the handler below refuses the edits as it does after a
        // failed request.
        if (unsettled)
            throw Job_failure(*unsettled);
        Edit_batch_results results;
        // With disputed rows alone there is nothing to send, and the empty results match the empty
        // lists.
        if (pending.has_edits())
            results = co_await asUploader(send_edits(uploadService(), pending.batch));
        QSet<qint64> missing;
        if (!hasUploaderLeft())
            missing =
                co_await find_missing_features(uploadService(), refused_ids(pending, results));
        // Most uploads take the turn only now, so that fetches can go on while the service works
        // on the edits.
        if (!turn)
            turn = co_await turns_.take();
        note_feature_results(pending, results, missing);
        missingIds_.unite(missing);
        deletedThere = missing;
        // A deletion of a missing feature has reached its aim, so only updates are left to tell
        // the user about.
        deletedThere.intersect({pending.updated_ids.begin(), pending.updated_ids.end()});
    } catch (const std::exception&) {
        const Job_failure failure = failure_of_current_exception();
        note_failed_request(pending, failure);
        outcome.failure = failure_text(failure.error());
    }
    // The failure may have come before the turn was taken, and storeOutcome needs one.
    if (!turn)
        turn = co_await turns_.take();
    // With unsettled edits the unanswered ones are not read anew, so those of the earlier upload
    // stay as they are.
    const auto newIds = unsettled ? std::nullopt : std::optional(pending.added_ids);
    // The bound copy has all that is needed to store the outcome later. `upload` finishes it if
    // storing fails now.
    openOutcome_ = std::bind_front(store_outcome, dataSource(), pending.ledger, newIds);
    co_await storeOutcome();
    // Under its new id the feature exists at the service, so what was noted for the old id no
    // longer holds.
    for (const auto& [formerId, id] : pending.ledger.id_changes) {
        missingIds_.remove(formerId);
        missingVersions_.erase(formerId);
    }
    // Given up before the next call, which takes a turn in followReturnedFeatures and would
    // otherwise wait for this one.
    turn.reset();
    const bool haveReturned = co_await noteMissingFeatures(deletedThere);
    // The refused edits are still pending, now under the present ids, so a second round can send
    // them. Its outcome replaces this one. In doubt it is left out, as it could send edits twice.
    if (haveReturned && !pending.ledger.is_in_doubt)
        co_return co_await uploadFeatures(true);
    outcome.errors = pending.ledger.errors;
    if (!haveReturned)
        tell_of_deletions(outcome.errors, deletedThere);
    outcome.isInDoubt = pending.ledger.is_in_doubt;
    co_return outcome;
}

// Gives nothing for a new attachment that has been deleted since, or was given up with all edits.
auto GeodatabaseFeatureServiceTable::sendAttachmentEdit(GeodatabaseEditError edit,
                                                        QSet<qint64> knownIds)
    -> Job<std::optional<FeatureEditResult>> {
    const qint64 featureId = edit.objectId(), id = edit.attachmentObjectId();
    const QUrl layer(url_);
    // The service can attach a file only to a feature that it knows.
    if (featureId < 0)
        throw Job_failure("The feature of the attachment has not been uploaded yet.");
    // A negative id was never confirmed by the service. Unless it is noted as lost, there is
    // nothing to delete there.
    if (edit.editOperation() == EditOperationDelete && id < 0) {
        if (!lostAttachments_.contains(id))
            co_return std::nullopt;
        co_return co_await deleteLostAttachment(id);
    }
    if (edit.editOperation() == EditOperationDelete)
        co_return co_await asUploader(
            delete_attachment(uploadService(), layer, sharedCredentials_, featureId, id));
    const auto stored = co_await on_pool(&Attachment_store::retrieve_existing_attachment,
                                         dataSource(), featureId, id);
    const bool isNew = edit.editOperation() == EditOperationAdd;
    // uploadAttachments takes the missing value as neither accepted nor worth an error.
    if (!stored && isNew)
        co_return std::nullopt;
    if (!stored)
        throw Job_failure("The data of the attachment has not been retrieved yet.");
    const Attachment_file file{stored->data(), stored->name(), stored->contentType()};
    if (isNew && id < 0)
        co_return co_await sendNewAttachment(edit, file, knownIds);
    // Without a value the file is added, with one it replaces that attachment. An addition with an
    // id of 0 or more was an update, which uploadAttachments turned into an addition.
    auto replaced = isNew ? std::nullopt : std::optional(id);
    // Such an addition may have been sent before without an answer. If the same file is found at
    // the service, it counts as done. If an earlier file is found, this one replaces it, so there
    // are not two.
    if (const auto sent = unansweredFiles_.find(id); isNew && sent != unansweredFiles_.end()) {
        const Lost_attachment lost{featureId, edit.globalId(), {}, sent->second};
        const auto arrived =
            co_await asUploader(find_lost_attachment(uploadService(), featureId, lost));
        if (arrived && arrived->file == Sent_file(file))
            co_return successful_edit(arrived->id);
        if (arrived)
            replaced = arrived->id;
    }
    try {
        co_return co_await asUploader(
            send_attachment(layer, sharedCredentials_, featureId, file, replaced));
    } catch (const Job_failure& failure) {
        // Remembers what may have arrived. A later upload looks for it, and isReplacedByOthers
        // does not take it for somebody else's file.
        if (failure.cause() != Job_failure::Cause::no_answer)
            unansweredFiles_[id].append(Sent_file(file));
        throw;
    }
}

// One whose answer was lost, or was an error, may have arrived. It is not sent again then, unless
// it was changed.
auto GeodatabaseFeatureServiceTable::sendNewAttachment(GeodatabaseEditError edit,
                                                       Attachment_file file, QSet<qint64> knownIds)
    -> Job<FeatureEditResult> {
    const qint64 featureId = edit.objectId(), id = edit.attachmentObjectId();
    const Sent_file sent(file);
    std::optional<Found_attachment> arrived;
    // Only a lost one is looked for. Without an entry the file is sent as a new attachment at
    // once.
    if (const auto lost = lostAttachments_.find(id); lost != lostAttachments_.end())
        arrived =
            co_await asUploader(find_lost_attachment(uploadService(), featureId, lost->second));
    FeatureEditResult result;
    // Noted before the request, so that a list fetched meanwhile leaves this attachment out
    // instead of storing it a second time. uploadAttachments clears the entries when it ends.
    sentAttachments_[id] = {featureId, edit.globalId(), knownIds, {sent}};
    if (arrived && arrived->file == sent) {
        result = successful_edit(arrived->id);
    } else {
        try {
            // An earlier file of this attachment that has arrived is replaced rather than joined
            // by a second one.
            const auto replaced = arrived ? std::optional(arrived->id) : std::nullopt;
            result = co_await asUploader(
                send_attachment(QUrl(url_), sharedCredentials_, featureId, file, replaced));
        } catch (const Job_failure& failure) {
            if (failure.cause() != Job_failure::Cause::no_answer) {
                const Lost_attachment unsent{featureId, edit.globalId(), knownIds, {}};
                // `try_emplace` keeps an entry that is already there, so the files of several
                // attempts add up, and any of them may be the one that arrived.
                lostAttachments_.try_emplace(id, unsent).first->second.sent.append(sent);
            }
            throw;
        }
    }
    if (result.isSuccess())
        lostAttachments_.erase(id);
    // The id just given belongs to this attachment, so it must not be taken for one of those that
    // are still lost.
    for (auto& [other, lost] : lostAttachments_)
        lost.other_ids.insert(result.objectId());
    co_return result;
}

// Deletes it at the service if it has arrived there.
auto GeodatabaseFeatureServiceTable::deleteLostAttachment(qint64 id) -> Job<FeatureEditResult> {
    // A copy, since the entry is erased below. `at` throws for an unknown id, and the caller has
    // checked that this one is there.
    const Lost_attachment lost = lostAttachments_.at(id);
    const QList<qint64> feature{lost.feature_id};
    const QSet<qint64> missing =
        co_await asUploader(find_missing_features(uploadService(), feature));
    std::optional<Found_attachment> arrived;
    // Attachments go with their feature, so for a missing one there is nothing to look for.
    if (missing.isEmpty())
        arrived = co_await asUploader(find_lost_attachment(uploadService(), lost.feature_id, lost));
    // Holds if the attachment never arrived: what was to be deleted is not there.
    FeatureEditResult result = successful_edit(id);
    if (arrived)
        result = co_await asUploader(delete_attachment(
            uploadService(), QUrl(url_), sharedCredentials_, lost.feature_id, arrived->id));
    // After a refusal the entry stays, so that the next upload tries the deletion again.
    if (result.isSuccess())
        lostAttachments_.erase(id);
    co_return result;
}

// The service keeps what it has of them.
void GeodatabaseFeatureServiceTable::undoPendingEdits() {
    GeodatabaseFeatureTable::clearEdits();
    attachmentsOfFormerUser_.clear();
    disputedValues_.clear();
    // Forgets new features that may have arrived but have no row here any more. Updates and
    // deletions without an answer stay, as their features exist at the service.
    std::erase_if(unansweredEdits_, [this](const auto& row) {
        return row.second.was_added && lookupObjectId(row.first) < 0;
    });
    if (lostAttachments_.empty())
        return;
    // A deleted feature comes back with its own, and those of an upload that is under way stay.
    logging_failure("Cannot read the attachments of " + tableName(), [&] {
        const Core_renderer::Source_table table = dataSource()->check_attachment_table_();
        // An entry goes when the attachment has no version left in the whole history. Its feature
        // is listed anew, as the attachment is no longer left out of the list.
        std::erase_if(lostAttachments_, [&](const auto& entry) {
            const auto& [id, lost] = entry;
            const bool isGone =
                Core_gdb::versions_between(*table->get_database(), table->describe(), id, 0,
                                           Core_gdb::latest_moment)
                    .empty();
            if (isGone)
                listedFeatures_.remove(lost.feature_id);
            return isGone;
        });
    });
}

// Also those of the users before, and what is being sent: it may be refused.
void GeodatabaseFeatureServiceTable::noteAttachmentsOfFormerUser() {
    attachmentsOfFormerUser_.clear();
    if (!isInitialized() || !dataSource()->describe()->get_attachments_enabled())
        return;
    using Core_gdb::Table;
    logging_failure("Cannot read the attachments of " + tableName(), [&] {
        const Core_renderer::Source_table attachments = dataSource()->check_attachment_table_();
        const auto note = [&](qint64 id) {
            // Keeps the current version, so that a later change by the next user can be told
            // apart. A lost attachment without a row gets 0, and matches as long as it has none.
            attachmentsOfFormerUser_[id] = version_of(attachments, id);
        };
        for (const auto& [id, lost] : lostAttachments_)
            note(id);
        // Counts from the last acknowledged upload, so edits that are stamped but still wait for a
        // verdict are included.
        for (const auto get_rows :
             {&Table::get_inserted_rows, &Table::get_changed_rows, &Table::get_deleted_rows}) {
            auto rows = ((*attachments).*
                         get_rows)(Core_gdb::Difference_from::last_acknowledged_upload, {}, false);
            while (rows.next())
                note(rows.get_id());
        }
    });
}

// A replacement of it that was sent from here may have arrived without an answer.
bool GeodatabaseFeatureServiceTable::isReplacedByOthers(const AttachmentInfo& former,
                                                        const QList<AttachmentInfo>& listed) const {
    const qint64 id = former.attachmentId();
    const auto present = std::ranges::find(listed, id, &AttachmentInfo::attachmentId);
    // If it is not listed, it was deleted and not replaced. If name and size agree, nobody has
    // changed it.
    if (present == listed.end() || is_same_attachment(former, *present))
        return false;
    const auto sent = unansweredFiles_.find(id);
    // What is there may be a file sent from here. If photo.jpg with 900 bytes was sent without an
    // answer and is listed now, it is no stranger's.
    return sent == unansweredFiles_.end() ||
           std::ranges::none_of(sent->second, [&](const Sent_file& file) {
               return is_same_attachment({id, {}, file.size, file.name}, *present);
           });
}

auto GeodatabaseFeatureServiceTable::uploadAttachments(bool hasArrived, bool isOwnOnly)
    -> Job<Upload_outcome> {
    // Runs at each way out, also after an exception, so that no list leaves out attachments for an
    // upload that has ended.
    const auto end = qScopeGuard([this] { sentAttachments_.clear(); });
    Versions leftAlone;
    if (isOwnOnly && !hasUploaderLeft()) // or all are refused, and the outcome tells of each
        leftAlone = attachmentsOfFormerUser_;
    Pending_attachments pending =
        co_await on_pool(collect_attachments, dataSource(), lostAttachments_, leftAlone);
    // `hasArrived` tells that this call has already done something, so finding no edits is a
    // success then.
    if (pending.edits.isEmpty() && !hasArrived)
        throw Job_failure("No pending attachment edits available");
    if (pending.edits.isEmpty())
        co_return Upload_outcome();
    // One that has an edit of its own is left to it, even if it is a lost one that has arrived.
    for (const GeodatabaseEditError& edit : std::as_const(pending.edits)) {
        // An attachment with a planned edit must not be taken for a lost one that has arrived, or
        // two edits would meet at the same id.
        for (auto& [id, lost] : lostAttachments_)
            lost.other_ids.insert(edit.attachmentObjectId());
    }
    // A copy from before the first request, because lists fetched while this runs change the
    // member.
    const QSet<qint64> known = listedFeatures_;
    // Of each feature, before its first edit.
    std::map<qint64, std::optional<QList<AttachmentInfo>>> listed;
    QSet<qint64> refusing; // features, if they still are any
    for (const GeodatabaseEditError& planned : std::as_const(pending.edits)) {
        const qint64 id = planned.attachmentObjectId(), featureId = planned.objectId();
        const bool isNew = planned.editOperation() == EditOperationAdd;
        GeodatabaseEditError edit = planned;
        try {
            // What a feature has before it gets another attachment is none that is lost.
            const bool mustList =
                isNew ? !lostAttachments_.contains(id) && !known.contains(featureId) : id >= 0;
            // Asked once for each feature. After the first edit the list would also show what was
            // sent here.
            if (mustList && featureId >= 0 && !listed.contains(featureId)) {
                listed[featureId] =
                    co_await asUploader(list_attachments(uploadService(), featureId));
                const auto infos = listed[featureId].value_or(QList<AttachmentInfo>());
                for (const AttachmentInfo& info : infos)
                    pending.known_ids.insert(info.attachmentId());
            }
            const auto former = pending.former.find(id);
            if (!isNew && former != pending.former.end() &&
                isReplacedByOthers(former->second,
                                   listed[featureId].value_or(QList<AttachmentInfo>()))) {
                // The cached list still shows the former file.
                listedFeatures_.remove(featureId); // the next list has theirs
                if (planned.editOperation() == EditOperationDelete) {
                    edit.setError(FeatureEditError(-1, "Somebody else has replaced this attachment "
                                                       "at the service, which keeps theirs. Delete "
                                                       "it again if that is to go too."));
                    // Only the error is noted, without a failed id, so the deletion is not kept
                    // pending.
                    pending.ledger.errors.append(edit);
                    continue;
                }
                // As an addition the file gets an id of its own. Sent as an update, it would
                // overwrite the other one.
                edit.setEditOperation(EditOperationAdd);
                qInfo("Somebody else has replaced attachment %lld of feature %lld of %s too. Both "
                      "files stay.",
                      id, featureId, qUtf8Printable(tableName()));
            }
            // There is nothing left to replace, and an update of a missing attachment would only
            // be refused.
            if (planned.editOperation() == EditOperationUpdate &&
                is_gone_from(listed[featureId], id)) {
                edit.setEditOperation(EditOperationAdd);
                qInfo("Somebody else has deleted attachment %lld of feature %lld of %s. What "
                      "replaces it here is added.",
                      id, featureId, qUtf8Printable(tableName()));
            }
            const std::optional<FeatureEditResult> result =
                co_await sendAttachmentEdit(edit, pending.known_ids);
            // A refusal may mean that the feature itself is gone, which is asked for all of them
            // together after the loop.
            if (result && !result->isSuccess())
                refusing.insert(featureId);
            if (result) {
                unansweredFiles_.erase(id);
                pending.known_ids.insert(result->objectId());
                edit.setAttachmentGlobalId(result->globalId());
                // `edit` may have become an addition by now, so a new id is noted: attachment 14
                // that is added as 31 leaves the pair (14, 31).
                pending.ledger.note(id, edit, *result);
            } else {
                // Given up without an error for the user, but as a failed id it is not
                // acknowledged as accepted.
                pending.ledger.failed_ids.push_back(id);
            }
        } catch (const std::exception&) {
            // Caught for each edit, so one failure does not keep the others from being sent.
            const Job_failure failure = failure_of_current_exception();
            if (failure.cause() == Job_failure::Cause::other && featureId >= 0)
                refusing.insert(featureId);
            pending.ledger.refuse(id, edit, failure);
        }
    }
    std::optional<Cache_turns::Turn> turn = co_await turns_.take();
    // Without added ids, as unanswered attachments are followed in lostAttachments_ and
    // unansweredFiles_, not in unansweredEdits_.
    openOutcome_ = std::bind_front(store_outcome, dataSource(), pending.ledger, std::nullopt);
    co_await storeOutcome();
    // noteMissingFeatures may need a turn, and would wait for this one.
    turn.reset();
    QSet<qint64> missing;
    if (!hasUploaderLeft())
        missing = co_await find_missing_features(uploadService(), refusing.values());
    const bool haveReturned = co_await noteMissingFeatures(missing);
    // Refused edits are still pending and can follow their features to the new ids. In doubt they
    // are not sent again without the user.
    if (haveReturned && !pending.ledger.is_in_doubt)
        co_return co_await uploadAttachments(true, isOwnOnly);
    Upload_outcome outcome;
    outcome.errors = pending.ledger.errors;
    // If features have returned, the advice to bring them back would be wrong.
    if (!haveReturned)
        tell_of_deletions(outcome.errors, missing);
    outcome.isInDoubt = pending.ledger.is_in_doubt;
    co_return outcome;
}

} // namespace VorlRuntimeQt
