// The operations of a GeodatabaseFeatureTable on attachments and related records.

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qml/tasks/query/qml_related_records.h"

using namespace VorlRuntimeQt;
using LocalTable = QmlGeodatabaseFeatureTable;

namespace {

// `send` gets the two ids as numbers.
void startWithIds(auto& operation, const QString& featureId, const QString& attachmentId,
                  const auto& send) {
    qCDebug(QML_GEODATABASE) << "featureId: " << featureId << " attachmentId: " << attachmentId;
    // The ids are replaced inside the callback, so a start that doesn't run it leaves the former
    // pair as it was.
    operation.start([&] {
        // Stored before the request goes out, so that an answer arriving within `send` is already
        // compared with this pair. "12" and "7" give (12, 7).
        operation.ids = {Utility::fromQString(featureId), Utility::fromQString(attachmentId)};
        send(operation.ids.first, operation.ids.second);
    });
}

} // namespace

// addAttachment and updateAttachment go on only if this is true, so a null attachment starts no
// operation and is never dereferenced in their callbacks.
bool LocalTable::isGiven(const QObject* argument, const char* kind) {
    if (!argument)
        raiseError(QmlEnums::CategoryParameter, QString("The %1 is null, or no %1.").arg(kind));
    return argument;
}

void LocalTable::connectEdits(Table* sender) {
    // One handler serves the three edits, which requires their signals to have the same signature.
    // `edit` is copied into the lambda, as the list of pairs is gone after the loop.
    for (const auto& [signal, edit] : {std::pair(&Table::addAttachmentComplete, &m_add),
                                       std::pair(&Table::updateAttachmentComplete, &m_update),
                                       std::pair(&Table::deleteAttachmentComplete, &m_delete)}) {
        connect(sender, signal, this, [this, edit](const AttachmentEditResult& result) {
            // An addition is asked for before its attachment has an id, so its stored pair ends in
            // -1. If feature 12 gets the new attachment 7, (12, -1) is compared, not (12, 7).
            const qint64 attachmentId = edit == &m_add ? -1 : result.attachmentObjectId();
            if (edit->ids == std::pair(result.objectId(), attachmentId))
                edit->complete(result);
        });
    }
}

void LocalTable::connectOperations(Table* sender) {
    if (sender->featureTableType() == FeatureTableType::GeodatabaseFeatureServiceTable) {
        m_infos.endWithSignInOf(sender);
        m_retrieve.endWithSignInOf(sender);
    }
    connect(sender, &Table::queryAttachmentInfosComplete, this,
            [this, sender](const QList<AttachmentInfo>& infos, qint64 featureId) {
                // The feature alone isn't enough, as it may have been asked about twice. If the
                // latest question has number 5, an answer to 4 for the same feature is passed
                // over, and one to 5 or later ends the operation.
                if (m_infos.ids.first == featureId &&
                    sender->answeredInfosQuestion() >= m_infosQuestion)
                    m_infos.complete(infos);
            });
    connect(sender, &Table::queryAttachmentInfosError, this,
            [this, sender](const ServiceError& error, qint64 featureId) {
                if (m_infos.ids.first == featureId &&
                    sender->answeredInfosQuestion() >= m_infosQuestion)
                    m_infos.fail(error);
            });
    connect(sender, &Table::retrieveAttachmentComplete, this,
            [this](GeodatabaseAttachment* retrieved, qint64 attachmentId, qint64 featureId) {
                auto share = QmlGeodatabaseAttachment::shareOf(retrieved);
                // The signal names the attachment first, but the stored pair begins with the
                // feature.
                if (m_retrieve.ids == std::pair(featureId, attachmentId))
                    m_retrieve.complete(std::move(share));
            });
    connect(sender, &Table::retrieveAttachmentError, this,
            [this](const ServiceError& error, qint64 attachmentId, qint64 featureId) {
                if (m_retrieve.ids == std::pair(featureId, attachmentId))
                    m_retrieve.fail(error);
            });
    connectEdits(sender);

    // As for the other queries, the completion that follows an error is what reports it.
    const auto failure = std::make_shared<std::optional<ServiceError>>();
    // The error is only kept here. Both handlers hold the same optional, which lives as long as
    // one of them is connected.
    connect(sender, &Table::queryRelatedError, this,
            [failure](const QString& message) { failure->emplace(-1, message, QString()); });
    connect(sender, &Table::queryRelatedComplete, this,
            [this, failure](const QMap<qint64, FeatureResult*>& results) {
                // Taking the error also empties the optional, or the next successful query would
                // be reported as failed.
                if (const auto error = std::exchange(*failure, std::nullopt))
                    return m_related.fail(*error);
                if (!m_related.isInProgress()) // they are somebody else's
                    return;
                // The new wrappers must be in place before the operation ends, so that whoever
                // reacts to its end doesn't read the former ones.
                keepRelated(results);
                m_related.complete();
            });
}

void LocalTable::queryAttachmentInfos(const QString& featureId) {
    startWithIds(m_infos, featureId, "-1", [&](qint64 feature, qint64) {
        table().queryAttachmentInfos(feature);
        // Read right after asking, so that it is the number of this question, with which the
        // answer is compared.
        m_infosQuestion = table().lastInfosQuestion();
    });
}

QVariantList LocalTable::attachmentInfos() const {
    QVariantList list;
    for (const AttachmentInfo& info : m_infos.result())
        list.append(attachmentInfoMap(info));
    return list;
}

void LocalTable::addAttachment(const QString& featureId, QmlGeodatabaseAttachment* attachment) {
    if (isGiven(attachment, "attachment"))
        startWithIds(m_add, featureId, "-1", [&](qint64 feature, qint64) {
            table().addAttachment(feature, attachment->rtAttachment());
        });
}

void LocalTable::updateAttachment(const QString& featureId, const QString& attachmentId,
                                  QmlGeodatabaseAttachment* attachment) {
    if (isGiven(attachment, "attachment"))
        startWithIds(m_update, featureId, attachmentId, [&](qint64 feature, qint64 id) {
            table().updateAttachment(feature, id, attachment->rtAttachment());
        });
}

void LocalTable::deleteAttachment(const QString& featureId, const QString& attachmentId) {
    startWithIds(m_delete, featureId, attachmentId,
                 [&](qint64 feature, qint64 id) { table().deleteAttachment(feature, id); });
}

QmlEnums::AttachmentEditStatus LocalTable::statusOf(const AttachmentEdit& edit) {
    const auto status = edit.currentStatus<QmlEnums::AttachmentEditStatus>();
    // An edit that was refused still arrives as a completed operation, but with a result that is
    // no success, and is shown as errored. The status is tested first, so that the result is read
    // only after completion.
    return status == QmlEnums::AttachmentEditStatusCompleted && !edit.result().isSuccess()
               ? QmlEnums::AttachmentEditStatusErrored
               : status;
}

void LocalTable::retrieveAttachment(const QString& featureId, const QString& attachmentId) {
    startWithIds(m_retrieve, featureId, attachmentId,
                 [&](qint64 feature, qint64 id) { table().retrieveAttachment(feature, id); });
}

void LocalTable::queryRelated(const QVariant& query) {
    // A query for related records stores no ids to compare, so its handler goes by whether the
    // operation is in progress.
    m_related.start(
        [&] { table().queryRelated(QmlQueryRelatedRecordsParameters::rtValueOf(query)); });
}

void LocalTable::keepRelated(const QMap<qint64, FeatureResult*>& results) {
    // The former wrappers are released, not deleted, since a script may still hold them. With no
    // parent and JavaScript ownership, the collector can delete them once nothing refers to them.
    for (const QVariant& former : std::exchange(m_relatedWrappers, {})) {
        former.value<QObject*>()->setParent(nullptr);
        QQmlEngine::setObjectOwnership(former.value<QObject*>(), QQmlEngine::JavaScriptOwnership);
    }
    for (auto result = results.begin(); result != results.end(); ++result) {
        QObject* const wrapper = new QmlFeatureResult(QmlFeatureResult::Shared(*result), this);
        m_relatedWrappers.insert(QString::number(result.key()), QVariant::fromValue(wrapper));
        if (QJSEngine* const engine = qjsEngine(this))
            engine->newQObject(
                wrapper); // or the collector would never hear of one that nobody read
        // Must follow newQObject, which hands an object without explicit ownership to the script
        // engine. The wrapper then stays until the next results release it or the table is
        // deleted.
        QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::CppOwnership);
    }
}
