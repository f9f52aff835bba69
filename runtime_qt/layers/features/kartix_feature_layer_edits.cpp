// How a KartixFeatureLayer edits features and their attachments on the service. This is for
// programs in C++: the QML type of that name offers none of it.

#include "core/geometry/references/heights.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/service/layer_requests.h"
#include "runtime_qt/gdb/tables/edit_rules.h"
#include "runtime_qt/gdb/tables/geodatabase_feature.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/layers/features/kartix_feature_layer_impl.h"
#include "utility_qt/file_utility.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QSet>

namespace VorlRuntimeQt {
namespace {

// Sends edits and attachments to the service and brings the layer's graphics in line with what it
// confirms. `applyEdits` copies the caller's graphics and starts `sendEdits`, which awaits the
// answer and hands it to `showEdits` before the completion signal goes out. The three lists of an
// `EditResults` lie in the order of these enumerators, and `sendEdits` has to fill them that way.
// Attachments take a simpler path: each call starts one job and leaves the graphics alone, except
// that `retrieveAttachment` waits for its result.
enum Edit_result_list { add_results, delete_results, update_results };

// The service places features where the map asks for them, but sends and takes heights in the unit
// of its own.
SpatialReference reference_of_edits(const Kartix_feature_layer_impl& layer) {
    // The horizontal system is that of the layer as shown, the vertical one that of its default
    // reference.
    return SpatialReference(Core_geometry::with_vertical_system_of(
        layer.spatial_reference().core(), layer.default_spatial_reference().core()));
}

// A copy shows where the service has put the feature, and so is in the layer's spatial reference.
// That is also what a shape without a reference is in, as on the map.
std::vector<std::shared_ptr<Graphic>> copies_of(const QList<Graphic*>& features,
                                                const SpatialReference& reference) {
    // Nulls are skipped, so the copies can be fewer than the features: for a, null, b there are
    // two, and the second result of the service belongs to b.
    std::vector<std::shared_ptr<Graphic>> copies;
    for (const Graphic* feature : features) {
        if (!feature)
            continue;
        const auto copy = copies.emplace_back(feature->clone());
        if (copy->geometry().spatialReference().isEmpty())
            copy->setSpatialReference(reference);
        // In the same system the coordinates already fit and only the reference is exchanged.
        // Converting instead could alter heights that are already in the service's unit.
        if (Geometry shape = copy->geometry();
            GeometryEngine::isSameSystem(shape.spatialReference(), reference)) {
            shape.replaceSpatialReference(reference); // it is the service's, with its heights
            copy->setGeometry(shape);
        }
        // Empty shapes stay as they are, among them those that `drop_untouched_shapes` has put in.
        // A conversion that throws is caught in `applyEdits`.
        if (!copy->geometry().isEmpty())
            copy->setGeometry(in_spatial_reference(copy->geometry(), reference));
    }
    return copies;
}

// An empty name means that the layer has no such field. The time is this device's, in milliseconds
// since 1970 in UTC.
void stamp_editor(Graphic& feature, const QString& user_field, const QString& date_field,
                  const QString& user) {
    if (!user_field.isEmpty())
        feature.setAttributeValue(user_field, user);
    if (!date_field.isEmpty())
        feature.setAttributeValue(date_field, QDateTime::currentMSecsSinceEpoch());
}

// The service has better shapes than it sends, with curves and in its own spatial reference. So an
// update leaves out a shape that nobody edited.
void drop_untouched_shapes(QList<Graphic*>& features, QObject& owner,
                           Feature_graphics::Shapes& sent, const QString& object_id_field) {
    // Replaces entries of the list, not the graphics of the caller. The new ones belong to
    // `owner`, which has to live until they are copied.
    for (Graphic*& feature : features) {
        if (!feature)
            continue;
        const qint64 id = Feature_graphics::object_id_of(*feature, object_id_field);
        // Suppose shape A was sent by the service, and the user changes it to B and soon back to
        // A. Were A still remembered, the second update would leave its shape out and the service
        // would keep B; so the first update forgets A.
        if (sent.contains(id, feature->geometry()))
            feature = new Graphic(Geometry(), {}, feature->attributes(), &owner);
        else
            sent.remove(id); // until the service has confirmed the new one
    }
}

// Goes by the bytes and not by the file's name. PNG data gives "image/png", while a PDF is sent
// under the general type.
QString detected_content_type(const QByteArray& data) {
    const QString type = QMimeDatabase().mimeTypeForData(data).name();
    return type.startsWith("image/") ? type : "application/octet-stream";
}

Job<QList<AttachmentInfo>> fetch_attachment_infos(Service_request request) {
    const QByteArray reply = co_await request_json_text(request);
    co_return read_attachment_infos(reply);
}

// Asks for the file directly first. Only if a web page comes back does it look the attachment up
// in the feature's list and ask again with what that says.
Job<QByteArray> fetch_attachment(Service_request layer, qint64 feature_id, qint64 attachment_id) {
    Service_request file = layer.below(attachment_path(feature_id, attachment_id));
    file.refuses_web_page();
    std::optional<Job_failure> refusal;
    try {
        co_return co_await request_bytes(file);
    } catch (const Web_page_refused& failure) {
        // Kept for later, because a coroutine cannot use `co_await` inside a catch block.
        refusal = failure;
    }
    // The web page may be the attachment itself.
    const QList<AttachmentInfo> infos =
        co_await fetch_attachment_infos(layer.below(attachments_path(feature_id)));
    const auto info = std::ranges::find(infos, attachment_id, &AttachmentInfo::attachmentId);
    // The list does not know the attachment, so the page was no file of this feature and the first
    // failure stands.
    if (info == infos.end())
        throw *refusal;
    const Service_request again = attachment_request(layer, feature_id, *info);
    co_return co_await request_bytes(again);
}

} // namespace

void KartixFeatureLayer::applyEdits(const QList<Graphic*>& adds, const QList<Graphic*>& deletes,
                                    const QList<Graphic*>& updates) {
    const auto failed = &KartixFeatureLayer::applyEditsError;
    if (!hasService(failed))
        return;
    QList<qint64> deletedIds;
    // A null feature counts as -1 and is passed over, as is one without a valid id; 0 is a valid
    // id.
    for (const Graphic* feature : deletes) {
        const qint64 id = feature ? Feature_graphics::object_id_of(*feature, objectIdField()) : -1;
        if (id >= 0)
            deletedIds.append(id);
    }
    const SpatialReference reference = reference_of_edits(impl());
    Graphics added;
    Graphics updated;
    // Owns the graphics without shapes that take the place of untouched ones, and deletes them on
    // return. By then `copies_of` has cloned them.
    QObject owner;
    QList<Graphic*> changed = updates;
    // Has to come before the copying: a converted shape would no longer equal the one that the
    // service sent, and every update would seem to have a new shape.
    drop_untouched_shapes(changed, owner, impl().sent_shapes(), objectIdField());
    // Nothing has been sent yet at this point, so a shape that cannot be converted fails the whole
    // call and not just its own feature.
    try {
        added = copies_of(adds, reference);
        updated = copies_of(changed, reference);
    } catch (const std::exception&) {
        return fail(error_of_current_exception(), failed);
    }
    start(sendEdits(added, deletedIds, updated), &KartixFeatureLayer::applyEditsComplete, failed);
}

// The parameters are taken by value, so the shared pointers keep the copies alive across the wait,
// whatever the caller does to its own graphics meanwhile.
Job<KartixFeatureLayer::EditResults>
KartixFeatureLayer::sendEdits(Graphics adds, QList<qint64> deletes, Graphics updates) {
    Edit_batch batch;
    batch.deletes = deletes;
    const SpatialReference reference = reference_of_edits(impl());
    for (const auto& feature : adds)
        batch.add(*feature, reference);
    for (const auto& feature : updates)
        batch.update(*feature, reference, isAllowGeometryUpdates());
    // Three adds with two results end in the exception below: nothing is shown and `shownEdits_`
    // stays as it was, although the service may have carried out some edits.
    const Edit_batch_results answered = co_await send_edits(impl().service(), batch);
    // With fewer results than features, nobody can tell which belongs to which.
    if (answered.adds.size() < batch.adds.size() || answered.deletes.size() < deletes.size() ||
        answered.updates.size() < batch.updates.size())
        throw unknown_edit_outcome();

    // Follows the order of `Edit_result_list`, by which `showEdits` picks its lists.
    const EditResults results{answered.adds, answered.deletes, answered.updates};
    showEdits(adds, updates, results);
    co_return results;
}

// Not a coroutine, so no other job of the layer can resume between the change of the graphics and
// the new count. Edits that the service refused are left out one by one.
void KartixFeatureLayer::showEdits(const Graphics& adds, const Graphics& updates,
                                   const EditResults& results) {
    const Shared_credentials& credentials = impl().shared_credentials();
    const QString user = credentials ? credentials->username() : QString();
    const EditFieldsInfo names = editFieldsInfo();

    QList<Graphic*> added;
    for (std::size_t i = 0; i < adds.size(); ++i) {
        // Adds are matched by position, as a new feature has no id of the service yet. The check
        // in `sendEdits` makes sure that there is a result for each index.
        if (const FeatureEditResult& result = results[add_results][int(i)]; result.isSuccess()) {
            // Set before the insertion, since the layer finds its graphics by this id in later
            // queries and edits.
            adds[i]->setAttributeValue(objectIdField(), result.objectId());
            stamp_editor(*adds[i], names.creatorField(), names.creationDateField(), user);
            added.append(adds[i].get());
        }
    }
    // Updates and deletes already have ids, so for them the set of confirmed ids is enough and
    // their position does not matter.
    const auto confirmed = [&](Edit_result_list list) {
        QSet<qint64> ids;
        for (const FeatureEditResult& result : results[list]) {
            if (result.isSuccess())
                ids.insert(result.objectId());
        }
        return ids;
    };
    const QSet<qint64> updatedIds = confirmed(update_results);
    // Parent of the graphics made below, which are deleted with it when the method returns.
    QObject changes;
    QList<Graphic*> updated;
    for (const auto& feature : updates) {
        if (!updatedIds.contains(Feature_graphics::object_id_of(*feature, objectIdField())))
            continue;
        stamp_editor(*feature, names.editorField(), names.editDateField(), user);
        // Where the service takes no new shapes, an edited one must not appear on the map as if it
        // had been saved.
        const Geometry geometry = isAllowGeometryUpdates() ? feature->geometry() : Geometry();
        updated.append(new Graphic(geometry, {}, feature->attributes(), &changes));
    }

    Feature_graphics graphics = impl().feature_graphics();
    graphics.insert(added);
    graphics.remove(confirmed(delete_results).values());
    graphics.update_existing(updated);
    // Makes a `findFeatures` that is still waiting ask again, as its answer may be older than
    // these edits. The layer's own query is started anew for the same reason.
    ++shownEdits_;
    impl().restart_query();
    emit featuresMerged();
}

EditCapabilities KartixFeatureLayer::editCapabilities(const Graphic* feature) const {
    if (!isEditable())
        return {false, false, false};
    const Shared_credentials& credentials = impl().shared_credentials();
    // Ownership matters only with a feature, a known user and a service that has such rules.
    // Lacking one of these, the answer is that for the layer as a whole.
    if (feature && credentials && impl().has_ownership_rules())
        return edit_capabilities_of(info(), *feature, credentials->username());
    return edit_capabilities_of(info());
}

EditInfo KartixFeatureLayer::editInfo(const Graphic* feature, ActionType action) const {
    return feature ? edit_info_of(info(), *feature, action, 0) : EditInfo();
}

Graphic* KartixFeatureLayer::createFeatureWithTemplate(const FeatureTemplate& featureTemplate,
                                                       const Geometry& geometry,
                                                       QObject* parent) const {
    QVariantMap attributes = featureTemplate.prototype();
    // An empty template brings no attributes, so the object id field is added with a null value:
    // the new feature has the field, but no id until the service gives one.
    if (featureTemplate.isEmpty() && !objectIdField().isEmpty())
        attributes.insert(objectIdField(), {});
    return new Graphic(geometry, {}, attributes, parent);
}

Graphic* KartixFeatureLayer::createFeatureWithType(const FeatureType& type,
                                                   const Geometry& geometry,
                                                   QObject* parent) const {
    // A type can have several templates, and the first decides the attributes.
    const QList<FeatureTemplate> all = type.templates();
    return all.isEmpty() ? nullptr : createFeatureWithTemplate(all.first(), geometry, parent);
}

void KartixFeatureLayer::addAttachment(int objectId, QFile& file, const QString& contentType) {
    const auto failed = &KartixFeatureLayer::addAttachmentError;
    if (!hasService(failed))
        return;
    // A second QFile on the same path reads from the beginning, whether or not the caller's is
    // open, and leaves its position alone.
    QFile source(file.fileName());
    Attachment_file upload{{}, QFileInfo(file).fileName(), contentType};
    if (FileUtility::openToReadWhole(source))
        upload.data = source.readAll();
    // The first test finds a file that did not open, the second a read that broke off, so that no
    // partial file is uploaded.
    if (!source.isOpen() || source.error() != QFile::NoError)
        return fail({-1, "Could not open file.", {}}, failed);
    if (contentType.isEmpty())
        upload.content_type = detected_content_type(upload.data);
    start(send_attachment(url(), impl().shared_credentials(), objectId, upload, std::nullopt),
          &KartixFeatureLayer::addAttachmentComplete, failed);
}

void KartixFeatureLayer::deleteAttachments(int objectId, const QList<int>& attachmentIds) {
    const auto failed = &KartixFeatureLayer::deleteAttachmentsError;
    if (!hasService(failed))
        return;
    QList<qint64> ids;
    // Negative ids are left out and 0 is kept: 5, -1, 0 becomes 5, 0.
    std::ranges::copy_if(attachmentIds, std::back_inserter(ids), [](int id) { return id >= 0; });
    start(send_attachment_deletes(url(), impl().shared_credentials(), objectId, ids),
          &KartixFeatureLayer::deleteAttachmentsComplete, failed);
}

void KartixFeatureLayer::queryAttachmentInfos(int objectId) {
    const auto failed = &KartixFeatureLayer::queryAttachmentInfosError;
    if (hasService(failed))
        start(fetch_attachment_infos(impl().personal_service().below(attachments_path(objectId))),
              &KartixFeatureLayer::queryAttachmentInfosComplete, failed);
}

QByteArray KartixFeatureLayer::retrieveAttachment(int objectId, int attachmentId) {
    // There is no error signal of its own for this call, so null makes `fail` emit
    // `featureLayerError` alone.
    if (!hasService(nullptr))
        return {};
    // The result comes back by return, hence the completion that does nothing. A failed job yields
    // no value and so an empty array, which an attachment without content gives as well.
    return jobs_
        .wait(
            fetch_attachment(impl().personal_service(), objectId, attachmentId),
            [](const QByteArray&) {}, &KartixFeatureLayer::featureLayerError)
        .value_or(QByteArray());
}

// For a feature collection the text is empty and `featureLayerError` is emitted, while a null
// feature in the overload below gives an empty text without a signal.
QString KartixFeatureLayer::attachmentURL(int objectId, int attachmentId) {
    if (!hasService(nullptr))
        return {};
    return impl().service().below(attachment_path(objectId, attachmentId)).url().toString();
}

QString KartixFeatureLayer::attachmentURL(const Graphic* feature, int attachmentId) {
    if (!feature)
        return {};
    return attachmentURL(int(Feature_graphics::object_id_of(*feature, objectIdField())),
                         attachmentId);
}

} // namespace VorlRuntimeQt
