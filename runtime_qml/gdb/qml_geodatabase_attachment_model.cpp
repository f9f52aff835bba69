#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"

#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/network/jobs/service_request.h"

using namespace VorlRuntimeQt;
using AttachmentModel = QmlGeodatabaseAttachmentModel;

namespace {

// Heard by default: what was to be stored is lost.
void logBusyModel(const char* activity) {
    qCCritical(QML_MODEL) << activity << "attachment operation currently in progress."
                          << "Please try again after the current operation completes.";
}

} // namespace

QVariantMap attachmentInfoMap(const AttachmentInfo& info) {
    return {{"attachmentId", info.attachmentId()},
            {"name", info.name()},
            {"contentType", info.contentType()},
            {"size", info.size()}};
}

AttachmentModel::QmlGeodatabaseAttachmentModel(QmlGeodatabaseFeature* feature, QObject* parent)
    : QAbstractListModel(parent), m_feature(feature) {
    connect(this, &AttachmentModel::rowsInserted, this, &AttachmentModel::countChanged);
    connect(this, &AttachmentModel::rowsRemoved, this, &AttachmentModel::countChanged);
    using Table = GeodatabaseFeatureTable;
    const Table* const sender = table();
    if (!sender)
        return;
    connect(sender, &Table::queryAttachmentInfosComplete, this,
            &AttachmentModel::onQueryAttachmentInfosComplete);
    connect(sender, &Table::queryAttachmentInfosError, this,
            &AttachmentModel::onQueryAttachmentInfosError);
    connect(sender, &Table::retrieveAttachmentComplete, this,
            &AttachmentModel::onRetrieveAttachmentComplete);
    connect(sender, &Table::retrieveAttachmentError, this,
            &AttachmentModel::onRetrieveAttachmentError);
    connect(sender, &Table::addAttachmentComplete, this, &AttachmentModel::onAddAttachmentComplete);
    connect(sender, &Table::updateAttachmentComplete, this,
            &AttachmentModel::onUpdateAttachmentComplete);
    connect(sender, &Table::deleteAttachmentComplete, this,
            &AttachmentModel::onDeleteAttachmentComplete);
    connect(&m_retry, &NetworkRetry::due, this, &AttachmentModel::askAgain);
    refresh();
}

GeodatabaseFeatureTable* AttachmentModel::table() const {
    const auto* const feature = m_feature ? m_feature->rtGeodatabaseFeature() : nullptr;
    return feature ? feature->table() : nullptr;
}

qint64 AttachmentModel::featureId() const {
    return m_feature && m_feature->rtFeature() ? m_feature->rtFeature()->uniqueId() : -1;
}

int AttachmentModel::rowOf(qint64 attachmentId) const {
    for (int row = 0; row < count(); ++row) {
        if (m_rows[row].info.value("attachmentId") == attachmentId)
            return row;
    }
    return -1;
}

QHash<int, QByteArray> AttachmentModel::roleNames() const {
    return {{NameRole, "name"},
            {ContentTypeRole, "contentType"},
            {SizeRole, "size"},
            {IsDataLocalRole, "isDataLocal"},
            {AttachmentIdRole, "attachmentId"},
            {AttachmentUrlRole, "attachmentUrl"}};
}

QVariant AttachmentModel::data(const QModelIndex& index, int role) const {
    const Row row = m_rows.value(index.row());
    if (row.info.isEmpty())
        return {};
    if (role == IsDataLocalRole)
        return isDataLocal(index.row());
    if (role == AttachmentUrlRole)
        return row.attachment ? row.attachment->attachmentUrl() : QUrl();
    return row.info.value(roleNames().value(role));
}

bool AttachmentModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    return role == Qt::EditRole &&
           put(index.row(), qobject_cast<QmlGeodatabaseAttachment*>(value.value<QObject*>()));
}

Qt::ItemFlags AttachmentModel::flags(const QModelIndex& index) const {
    return index.isValid() ? QAbstractListModel::flags(index) | Qt::ItemIsEditable
                           : Qt::ItemFlags(Qt::ItemIsEnabled);
}

bool AttachmentModel::insertRows(int row, int count, const QModelIndex&) {
    if (count < 1 || row < 0 || row > m_rows.size())
        return false;
    beginInsertRows({}, row, row + count - 1);
    while (count-- > 0)
        m_rows.insert(row, Row());
    endInsertRows();
    return true;
}

bool AttachmentModel::removeRows(int row, int count, const QModelIndex&) {
    if (count < 1 || row < 0 || count > m_rows.size() - row)
        return false;
    // All are deleted at once: a queue would be lost with the model.
    for (const Row& gone : m_rows.mid(row, count)) {
        if (gone.info.isEmpty() || !table())
            continue;
        const qint64 id = gone.info["attachmentId"].toLongLong();
        m_deletes.insert(id);
        table()->deleteAttachment(featureId(), id);
    }
    dropRows(row, count);
    return true;
}

void AttachmentModel::remove(int index, int count) {
    if (table())
        removeRows(index, count);
}

void AttachmentModel::dropRows(int first, int count) {
    if (count == 0)
        return;
    beginRemoveRows({}, first, first + count - 1);
    while (count-- > 0)
        delete m_rows.takeAt(first).attachment;
    endRemoveRows();
}

// An answer may name what an add has listed meanwhile, or what has been deleted.
void AttachmentModel::appendRows(const QList<AttachmentInfo>& infos) {
    QList<Row> rows;
    for (const AttachmentInfo& info : infos) {
        if (rowOf(info.attachmentId()) < 0 && !m_deletes.contains(info.attachmentId()))
            rows.append({attachmentInfoMap(info)});
    }
    if (rows.isEmpty())
        return;
    beginInsertRows({}, count(), count() + rows.size() - 1);
    m_rows += rows;
    endInsertRows();
}

void AttachmentModel::refresh() {
    if (!table())
        return;
    clear();
    m_missedFetches.clear();
    if (m_queried == featureId())
        return;
    m_fetches.clear();
    query();
}

void AttachmentModel::query() {
    m_isListMissed = false;
    m_queried = featureId();
    table()->queryAttachmentInfos(featureId());
}

void AttachmentModel::onQueryAttachmentInfosComplete(const QList<AttachmentInfo>& infos,
                                                     qint64 id) {
    if (m_queried != id)
        return;
    m_queried.reset();
    appendRows(infos);
    const auto* const online = qobject_cast<const GeodatabaseFeatureServiceTable*>(table());
    m_isListMissed = online && online->isAttachmentListPartial(id);
    if (m_isListMissed)
        m_retry.miss(online->url());
    settleIfComplete();
}

void AttachmentModel::onQueryAttachmentInfosError(const ServiceError& error, qint64 id) {
    if (m_queried != id)
        return;
    qCWarning(QML_MODEL) << "error: " << error.message();
    m_queried.reset();
    m_isListMissed = noteFailure(error);
    settleIfComplete();
}

// Returns whether it is worth asking again.
bool AttachmentModel::noteFailure(const ServiceError& error) {
    const auto* const online = qobject_cast<const GeodatabaseFeatureServiceTable*>(table());
    const auto cause =
        error.is_of_network() ? Job_failure::Cause::no_answer : Job_failure::Cause::other;
    const bool isLost = online && is_lost(Job_failure(error, cause), m_retry);
    if ((!isLost || m_retry.miss(online->url())) && m_feature)
        m_feature->raiseError(QmlEnums::CategoryUnknown,
                              "The attachments cannot be fetched: " + error.message());
    return isLost;
}

void AttachmentModel::askAgain() {
    if (!table())
        return m_retry.settle();
    if (m_isListMissed)
        query();
    for (const qint64 id : std::exchange(m_missedFetches, {})) {
        if (rowOf(id) >= 0)
            fetch(id);
    }
    settleIfComplete();
}

void AttachmentModel::settleIfComplete() {
    if (!m_queried && !m_isListMissed && m_fetches.isEmpty() && m_missedFetches.isEmpty())
        m_retry.settle();
}

void AttachmentModel::fetchData(int index) {
    if (const QVariantMap info = getInfo(index); !info.isEmpty())
        fetch(info["attachmentId"].toLongLong());
}

void AttachmentModel::fetch(qint64 attachmentId) {
    if (!table())
        return;
    m_fetches.insert(attachmentId);
    table()->retrieveAttachment(featureId(), attachmentId);
}

void AttachmentModel::onRetrieveAttachmentComplete(GeodatabaseAttachment* retrieved,
                                                   qint64 attachmentId, qint64 id) {
    auto share = QmlGeodatabaseAttachment::shareOf(retrieved);
    if (id != featureId() || !m_fetches.contains(attachmentId))
        return;
    endRequest(m_fetches, attachmentId);
    settleIfComplete();
    const int row = rowOf(attachmentId);
    if (!share || row < 0)
        return;
    delete std::exchange(m_rows[row].attachment,
                         new QmlGeodatabaseAttachment(std::move(share), this));
    QQmlEngine::setObjectOwnership(m_rows[row].attachment, QQmlEngine::CppOwnership);
    emit dataChanged(index(row), index(row), {IsDataLocalRole, AttachmentUrlRole});
}

void AttachmentModel::onRetrieveAttachmentError(const ServiceError& error, qint64 attachmentId,
                                                qint64 id) {
    if (id != featureId() || !m_fetches.contains(attachmentId))
        return;
    qCWarning(QML_MODEL) << "attachmentId: " << attachmentId << error.message();
    if (noteFailure(error))
        m_missedFetches.insert(attachmentId);
    endRequest(m_fetches, attachmentId);
    settleIfComplete();
}

void AttachmentModel::endRequest(QSet<qint64>& inFlight, qint64 attachmentId) {
    if (inFlight.remove(attachmentId) && inFlight.isEmpty() && table())
        m_feature->table()->attachmentRequestsEnded();
}

void AttachmentModel::append(QmlGeodatabaseAttachment* attachment) {
    if (!attachment || !table())
        return;
    if (get(rowOf(attachment->rtAttachment()->attachmentId())))
        qCDebug(QML_MODEL) << "attachment already in model, id: " << attachment->attachmentId();
    else
        add(*attachment);
}

bool AttachmentModel::add(const QmlGeodatabaseAttachment& attachment) {
    if (m_adding) {
        logBusyModel("Adding");
        return false;
    }
    m_adding.emplace(-1, attachment.contentType(), attachment.size(), attachment.name());
    table()->addAttachment(featureId(), attachment.rtAttachment());
    return true;
}

bool AttachmentModel::put(int index, const QmlGeodatabaseAttachment* attachment) {
    if (!table() || !attachment || index < 0 || index >= count())
        return false;
    const QVariantMap former = getInfo(index);
    if (former.isEmpty())
        return add(*attachment);
    if (m_updating) {
        logBusyModel("Updating");
        return false;
    }
    // The table keeps what the new one leaves empty.
    const QString type = attachment->contentType();
    const QString name = attachment->name();
    m_updating.emplace(former["attachmentId"].toLongLong(),
                       type.isEmpty() ? former["contentType"].toString() : type,
                       attachment->size() > 0 ? attachment->size() : former["size"].toLongLong(),
                       name.isEmpty() ? former["name"].toString() : name);
    table()->updateAttachment(featureId(), m_updating->attachmentId(), attachment->rtAttachment());
    return true;
}

// What was stored, if the result answers what this model has sent.
std::optional<AttachmentInfo> AttachmentModel::takeOutcome(std::optional<AttachmentInfo>& sent,
                                                           const Result& result) const {
    if (!sent || result.objectId() != featureId() ||
        (sent->attachmentId() != -1 && sent->attachmentId() != result.attachmentObjectId()))
        return std::nullopt;
    const AttachmentInfo info = *std::exchange(sent, std::nullopt);
    if (result.isSuccess())
        return AttachmentInfo(result.attachmentObjectId(), info.contentType(), info.size(),
                              info.name());
    qCWarning(QML_MODEL) << result.toString();
    return std::nullopt;
}

void AttachmentModel::onAddAttachmentComplete(const Result& result) {
    if (const auto added = takeOutcome(m_adding, result)) {
        fetch(added->attachmentId());
        appendRows({*added});
    }
}

void AttachmentModel::onUpdateAttachmentComplete(const Result& result) {
    const auto updated = takeOutcome(m_updating, result);
    if (!updated)
        return;
    fetch(updated->attachmentId());
    if (const int row = rowOf(updated->attachmentId()); row >= 0) {
        delete std::exchange(m_rows[row], {attachmentInfoMap(*updated)}).attachment;
        emit dataChanged(index(row), index(row));
    }
}

void AttachmentModel::onDeleteAttachmentComplete(const Result& result) {
    if (result.objectId() != featureId())
        return;
    if (!result.isSuccess())
        qCWarning(QML_MODEL) << result.toString();
    endRequest(m_deletes, result.attachmentObjectId());
}
