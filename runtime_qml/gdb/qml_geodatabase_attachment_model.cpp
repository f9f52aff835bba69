/*
 * Keeps a list of attachment rows in step with a feature's table, which answers by signals. What
 * has been asked is noted in `m_queried`, `m_fetches` and `m_deletes`, and answers that match no
 * note are dropped. A local table's list is compared with the rows and asked for again after
 * edits, while a service's answers are appended, and losses for want of the network go through
 * `m_retry` to `askAgain`. `follow` ties the model to the feature's present table, and has to run
 * again when that table is replaced.
 */
#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"

#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/network/jobs/service_request.h"

using namespace VorlRuntimeQt;
using AttachmentModel = QmlGeodatabaseAttachmentModel;

QVariantMap attachmentInfoMap(const AttachmentInfo& info) {
    return {{"attachmentId", info.attachmentId()},
            {"name", info.name()},
            {"contentType", info.contentType()},
            {"size", info.size()}};
}

AttachmentModel::QmlGeodatabaseAttachmentModel(QmlGeodatabaseFeature* feature, QObject* parent)
    : QAbstractListModel(parent), m_feature(feature),
      m_rtFeature(feature ? feature->rtGeodatabaseFeature() : nullptr) {
    connect(&m_retry, &NetworkRetry::due, this, &AttachmentModel::askAgain);
    follow();
}

// Its file may be opened anew. What the former table was asked for never comes.
void AttachmentModel::follow() {
    using Table = GeodatabaseFeatureTable;
    // Cuts off the former table, so that a late answer from it can't be taken for one of the new
    // table.
    if (m_sender)
        m_sender->disconnect(this);
    m_sender = table();
    if (!m_sender)
        return;
    const Table* const sender = m_sender;
    connect(sender, &Table::replaced, this, &AttachmentModel::follow);
    connect(sender, &Table::initializeComplete, this, [this, sender] {
        // The signal alone doesn't say that the table is initialized now, hence the check. The
        // captured pointer can't outlive its table here, for the connection ends with the sender.
        if (!sender->isInitialized())
            forFiles(&QmlGeodatabaseAttachment::leaveFile);
    });
    // An edit leads to a new query, which helps just with a local table: a service's answer is
    // appended and would neither change nor drop a row.
    if (!online())
        connect(sender, &Table::edited, this, &AttachmentModel::onEdited);
    connect(sender, &Table::queryAttachmentInfosComplete, this,
            &AttachmentModel::onQueryAttachmentInfosComplete);
    connect(sender, &Table::queryAttachmentInfosError, this,
            &AttachmentModel::onQueryAttachmentInfosError);
    connect(sender, &Table::retrieveAttachmentComplete, this,
            &AttachmentModel::onRetrieveAttachmentComplete);
    connect(sender, &Table::retrieveAttachmentError, this,
            &AttachmentModel::onRetrieveAttachmentError);
    connect(sender, &Table::deleteAttachmentComplete, this,
            &AttachmentModel::onDeleteAttachmentComplete);
    // The former table's answers would have removed these ids. Left here, they would keep
    // `appendRows` from listing attachments with the same ids.
    m_deletes.clear();
    if (!m_isCleared)
        query();
    // `fetch` inserts into `m_fetches`, so the loop runs over the ids taken out of it and not over
    // the set itself.
    for (const qint64 id : std::exchange(m_fetches, {}))
        fetch(id);
}

void AttachmentModel::forFiles(void (QmlGeodatabaseAttachment::*act)() const) const {
    for (int row = 0; row < count(); ++row) {
        if (const QmlGeodatabaseAttachment* const attachment = get(row))
            (attachment->*act)();
    }
}

GeodatabaseFeatureTable* AttachmentModel::table() const {
    return m_rtFeature ? m_rtFeature->table() : nullptr;
}

// Null for a local table and also without a table, so `!online()` alone doesn't prove that there
// is a local one.
const GeodatabaseFeatureServiceTable* AttachmentModel::online() const {
    return qobject_cast<const GeodatabaseFeatureServiceTable*>(table());
}

void AttachmentModel::takeOverFeature() {
    if (!m_rtFeature)
        return;
    // Called from the wrapper's destructor. A feature that is the wrapper's child would be deleted
    // with it, so it moves to this model; one with another owner may go at any time, so the model
    // takes a clone of its own.
    if (m_rtFeature->parent() == m_feature)
        m_rtFeature->setParent(this);
    else
        m_rtFeature = m_rtFeature->clone(this);
}

bool AttachmentModel::isFollowed() const {
    return isSignalConnected(QMetaMethod::fromSignal(&AttachmentModel::rowsInserted)) ||
           isSignalConnected(QMetaMethod::fromSignal(&AttachmentModel::dataChanged)) ||
           isSignalConnected(QMetaMethod::fromSignal(&AttachmentModel::countChanged));
}

void AttachmentModel::connectNotify(const QMetaMethod&) {
    // This runs for connections to other signals too, so `isFollowed` decides. From the first real
    // follower on, the model and the feature's wrapper are both kept, until the check in
    // `disconnectNotify` finds no follower.
    if (m_isFollowed || !isFollowed())
        return;
    m_isFollowed = true;
    m_followed.keep(this, qjsEngine(this));
    m_followed.keep(m_feature, qjsEngine(this));
}

// The connection still counts at this moment, and its receiver may be half deleted.
void AttachmentModel::disconnectNotify(const QMetaMethod&) {
    // The exchange sets the flag while reading it: a view that drops three connections in a row
    // queues one check, not three.
    if (!m_isFollowed || std::exchange(m_isCheckingFollowers, true))
        return;
    const auto check = [this] {
        // Reset first, so that a disconnection caused by the steps below can queue a check again.
        m_isCheckingFollowers = false;
        m_isFollowed = isFollowed();
        if (m_isFollowed)
            return;
        m_followed.clear();
        forFiles(&QmlGeodatabaseAttachment::dropLeftFile);
    };
    QMetaObject::invokeMethod(this, check, Qt::QueuedConnection);
}

qint64 AttachmentModel::featureId() const {
    return m_rtFeature ? m_rtFeature->uniqueId() : -1;
}

// Searches row by row, as ids and row numbers are unrelated and rows shift. Callers rely on -1 for
// an id that isn't listed.
int AttachmentModel::rowOf(qint64 attachmentId) const {
    for (int row = 0; row < count(); ++row) {
        if (m_rows[row].info.value("attachmentId") == attachmentId)
            return row;
    }
    return -1;
}

// Four of these names are also keys of `attachmentInfoMap`, and `data` looks a role's value up by
// its name. Renaming one here without the other leaves the role without a value.
QHash<int, QByteArray> AttachmentModel::roleNames() const {
    return {{NameRole, "name"},
            {ContentTypeRole, "contentType"},
            {SizeRole, "size"},
            {IsDataLocalRole, "isDataLocal"},
            {AttachmentIdRole, "attachmentId"},
            {AttachmentUrlRole, "attachmentUrl"}};
}

QVariant AttachmentModel::data(const QModelIndex& index, int role) const {
    // An index out of range gives a default `Row`, which looks like a blank one, so both end in an
    // invalid variant.
    const Row row = m_rows.value(index.row());
    if (row.info.isEmpty())
        return {};
    if (role == IsDataLocalRole)
        return isDataLocal(index.row());
    if (role == AttachmentUrlRole)
        return get(index.row()) ? get(index.row())->attachmentUrl() : QUrl();
    return row.info.value(roleNames().value(role));
}

// A value that holds no attachment casts to null, which `put` refuses, so the view gets false.
bool AttachmentModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    return role == Qt::EditRole &&
           put(index.row(), qobject_cast<QmlGeodatabaseAttachment*>(value.value<QObject*>()));
}

Qt::ItemFlags AttachmentModel::flags(const QModelIndex& index) const {
    return index.isValid() ? QAbstractListModel::flags(index) | Qt::ItemIsEditable
                           : Qt::ItemFlags(Qt::ItemIsEnabled);
}

bool AttachmentModel::insertRows(int row, int count, const QModelIndex&) {
    // `row` may equal the size, which appends. With row 2 and count 3, rows 2 to 4 are announced.
    if (count < 1 || row < 0 || row > m_rows.size())
        return false;
    beginInsertRows({}, row, row + count - 1);
    while (count-- > 0)
        m_rows.insert(row, Row());
    endInsertRows();
    emit countChanged();
    return true;
}

bool AttachmentModel::removeRows(int row, int count, const QModelIndex&) {
    // Subtracting avoids the overflow that `row + count` could have with a huge count. With 5 rows
    // and row 3, a count of 2 passes and 3 is refused.
    if (count < 1 || row < 0 || count > m_rows.size() - row)
        return false;
    // A list asked for earlier may still name what is deleted now, so a local table's answer to it
    // is discarded and asked for anew.
    m_isOutdated = true;
    // All are deleted at once: a queue would be lost with the model.
    for (const Row& gone : m_rows.mid(row, count)) {
        if (gone.info.isEmpty() || !table())
            continue;
        const qint64 id = gone.info["attachmentId"].toLongLong();
        // Noted before the call, so that an answer is recognised however soon it comes, and
        // `appendRows` doesn't list the attachment again meanwhile.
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
    // `clear` comes here with an empty list too, and a range that ends before it starts must not
    // be announced.
    if (count == 0)
        return;
    beginRemoveRows({}, first, first + count - 1);
    m_rows.erase(m_rows.begin() + first, m_rows.begin() + first + count);
    endRemoveRows();
    emit countChanged();
}

// An answer may name what an add has listed meanwhile, or what has been deleted.
void AttachmentModel::appendRows(const QList<AttachmentInfo>& infos) {
    // Filtered first, because the number of new rows must be known before they are announced. With
    // 4 rows and 2 new ones the range is 4 to 5.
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
    emit countChanged();
}

// Makes the rows match the table's full list. With rows 7, 8 and 9 and a list of 7, 9 and 10, row
// 8 is dropped, 10 is appended, and 7 and 9 are announced only if their info differs.
void AttachmentModel::updateRows(const QList<AttachmentInfo>& infos) {
    QHash<qint64, QVariantMap> stored;
    for (const AttachmentInfo& info : infos)
        stored.insert(info.attachmentId(), attachmentInfoMap(info));
    // Runs from the end, so that dropping a row doesn't shift those still to be visited.
    for (int row = count() - 1; row >= 0; --row) {
        const QVariantMap former = getInfo(row); // a handler may have taken it away
        if (former.isEmpty())
            continue;
        const qint64 id = former["attachmentId"].toLongLong();
        const QVariantMap current = stored.value(id);
        if (current.isEmpty()) {
            dropRows(row, 1);
        } else if (current != former) {
            m_rows[row].info = current;
            // A row that had its bytes gets them again, since they may have changed along with the
            // info.
            if (isDataLocal(row))
                fetch(id);
            emit dataChanged(index(row), index(row));
        }
    }
    appendRows(infos);
}

void AttachmentModel::clear() {
    // Set before the rows go, so that an edit made by a handler of their removal doesn't start a
    // query. It also keeps `follow` from filling the list for a new table.
    m_isCleared = true;
    dropRows(0, count());
}

void AttachmentModel::onEdited() {
    m_isOutdated = true;
    // While a question is open the flag is enough: its answer sees it and asks again, so a burst
    // of edits during one question costs one more, not one per edit.
    if (!m_isCleared && !m_queried)
        query();
}

void AttachmentModel::refresh() {
    if (!table())
        return;
    clear();
    m_isCleared = m_isListed = false;
    m_missedFetches.clear();
    // The question still open will fill the list, so a second one isn't needed. If the feature's
    // id has changed since, the old answer no longer counts and a new question is asked.
    if (m_queried == featureId())
        return;
    m_fetches.clear();
    query();
}

// Needs a table, which the callers see to. `m_queried` is set before asking, and the question's
// number is read after, when the table has given it.
void AttachmentModel::query() {
    m_isListMissed = m_isOutdated = false;
    m_queried = featureId();
    table()->queryAttachmentInfos(featureId());
    m_question = table()->lastInfosQuestion();
}

void AttachmentModel::onQueryAttachmentInfosComplete(const QList<AttachmentInfo>& infos,
                                                     qint64 id) {
    // Drops answers about other features and to older questions: if question 5 has followed 4, the
    // answer to 4 is ignored and the model goes on waiting.
    if (m_queried != id || table()->answeredInfosQuestion() < m_question)
        return;
    m_queried.reset();
    if (!online()) {
        if (m_isCleared)
            return;
        // This list was read before an edit. Taken as it is, it could drop the row of an
        // attachment just added.
        if (m_isOutdated)
            return query();
        m_isListed = true;
        return updateRows(infos);
    }
    appendRows(infos);
    // A partial list is shown as far as it goes, and the rest is asked for when `m_retry` is due.
    // `appendRows` then skips what is already listed.
    m_isListMissed = online() && online()->isAttachmentListPartial(id);
    if (m_isListMissed)
        m_retry.miss(online()->url());
    settleIfComplete();
}

void AttachmentModel::onQueryAttachmentInfosError(const ServiceError& error, qint64 id) {
    if (m_queried != id || table()->answeredInfosQuestion() < m_question)
        return;
    m_queried.reset();
    if (m_isListed) // the feature is deleted, or its table closed
        return;
    qCWarning(QML_MODEL) << "error: " << error.message();
    m_isListMissed = noteFailure(error);
    settleIfComplete();
}

// Returns whether it is worth asking again.
bool AttachmentModel::noteFailure(const ServiceError& error) {
    const auto* const service = online();
    const auto cause =
        error.is_of_network() ? Job_failure::Cause::no_answer : Job_failure::Cause::other;
    // Without a service nothing counts as lost, so failures of a local table are told at once and
    // not repeated.
    const bool isLost = service && is_lost(Job_failure(error, cause), m_retry);
    // `miss` is reached only for a lost request, so other failures don't start a retry. Its result
    // decides whether this loss is told.
    if (!isLost || m_retry.miss(service->url()))
        tell("The attachments cannot be fetched: " + error.message());
    return isLost;
}

void AttachmentModel::askAgain() {
    if (!table())
        return m_retry.settle();
    if (m_isListMissed)
        query();
    // Emptied before the loop, as a fetch that fails again puts its id back. Ids whose rows have
    // gone meanwhile are dropped.
    for (const qint64 id : std::exchange(m_missedFetches, {})) {
        if (rowOf(id) >= 0)
            fetch(id);
    }
    // If those rows were all gone, nothing was asked and no answer would come to settle the retry.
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
    // Noted before the call, as the handlers ignore ids that aren't in the set. Asking twice for
    // an id leaves one entry, which the first answer ends.
    m_fetches.insert(attachmentId);
    table()->retrieveAttachment(featureId(), attachmentId);
}

void AttachmentModel::onRetrieveAttachmentComplete(GeodatabaseAttachment* retrieved,
                                                   qint64 attachmentId, qint64 id) {
    auto share = QmlGeodatabaseAttachment::shareOf(retrieved);
    if (id != featureId() || !m_fetches.contains(attachmentId))
        return;
    // Ends the request even if the row has gone or nothing was retrieved; otherwise the id would
    // stay and the retry could not settle.
    endRequest(m_fetches, attachmentId);
    settleIfComplete();
    const int row = rowOf(attachmentId);
    if (!share || row < 0)
        return;
    m_rows[row].attachment.clear();
    m_rows[row].attachment.at(
        this, [&] { return QmlObject::newScriptObject<QmlGeodatabaseAttachment>(share); });
    get(row)->setList(this);
    // Only these two roles depend on the wrapper; the others come from the row's info.
    emit dataChanged(index(row), index(row), {IsDataLocalRole, AttachmentUrlRole});
}

void AttachmentModel::onRetrieveAttachmentError(const ServiceError& error, qint64 attachmentId,
                                                qint64 id) {
    if (id != featureId() || !m_fetches.contains(attachmentId))
        return;
    qCWarning(QML_MODEL) << "attachmentId: " << attachmentId << error.message();
    // Goes before `endRequest` and `settleIfComplete`: the latter must find the id among the
    // missed ones, or it would settle the retry that is to fetch it.
    if (noteFailure(error))
        m_missedFetches.insert(attachmentId);
    endRequest(m_fetches, attachmentId);
    settleIfComplete();
}

void AttachmentModel::endRequest(QSet<qint64>& inFlight, qint64 attachmentId) {
    // Tells the table's wrapper when the last request of a set ends. With 7 and 8 in flight, the
    // answer for 7 is silent and that for 8 tells; an id that wasn't in the set tells nothing.
    if (inFlight.remove(attachmentId) && inFlight.isEmpty() && table())
        QmlGeodatabaseFeatureTable::wrapperOf(table())->attachmentRequestsEnded();
}

void AttachmentModel::append(QmlGeodatabaseAttachment* attachment) {
    if (!attachment)
        return tell("The attachment cannot be added: it is null.");
    if (!table())
        return tell("The attachment cannot be added: the feature is in no table.");
    // Attachments of other tables may have the same id.
    const GeodatabaseAttachment& given = *attachment->rtAttachment();
    // An id that isn't listed gives row -1, for which `get` returns null. A listed row without its
    // bytes gives null too, so the attachment is then added.
    const QmlGeodatabaseAttachment* const listed = get(rowOf(given.attachmentId()));
    if (listed && listed->name() == given.name() && listed->rtAttachment()->data() == given.data())
        qCDebug(QML_MODEL) << "attachment already in model, id: " << attachment->attachmentId();
    else
        add(*attachment);
}

void AttachmentModel::tell(const QString& failure) const {
    // The wrapper may be gone while the model lives on with the feature taken over; then the log
    // is the only place left.
    if (m_feature)
        m_feature->raiseError(QmlEnums::CategoryUnknown, failure);
    else
        qWarning().noquote() << "GeodatabaseAttachmentModel:" << failure;
}

// `edit` is a participle that completes the message, as "replaced" in "The attachment cannot be
// replaced: ...".
bool AttachmentModel::succeeded(const char* edit, const Result& result) const {
    if (!result.isSuccess())
        tell(QString("The attachment cannot be %1: %2").arg(edit, result.error().description()));
    return result.isSuccess();
}

bool AttachmentModel::add(const QmlGeodatabaseAttachment& attachment) {
    // The id is -1 because the table assigns the real one, which is known only from the result.
    const AttachmentInfo info(-1, attachment.contentType(), attachment.size(), attachment.name());
    m_isOutdated = true;
    const Result result = table()->addAttachment(featureId(), attachment.rtAttachment());
    if (!succeeded("added", result))
        return false;
    const qint64 id = result.attachmentObjectId();
    fetch(id);
    // The row gets its bytes by the fetch, not from the given object. `appendRows` adds nothing if
    // a query has listed the id already.
    appendRows({{id, info.contentType(), info.size(), info.name()}});
    return true;
}

bool AttachmentModel::put(int index, const QmlGeodatabaseAttachment* attachment) {
    if (!table() || !attachment || index < 0 || index >= count())
        return false;
    const QVariantMap former = getInfo(index);
    // A blank row has no attachment to replace. The new one is listed at the end, and the blank
    // row stays.
    if (former.isEmpty())
        return add(*attachment);
    m_isOutdated = true;
    // The table keeps what the new one leaves empty.
    const qint64 id = former["attachmentId"].toLongLong();
    const QString type = attachment->contentType();
    const QString name = attachment->name();
    // Mirrors that in the row: over "a.png", image/png and 900 bytes, a new one with the name
    // "b.png", no type and size 0 gives "b.png", image/png and 900.
    const AttachmentInfo info(id, type.isEmpty() ? former["contentType"].toString() : type,
                              attachment->size() > 0 ? attachment->size()
                                                     : former["size"].toLongLong(),
                              name.isEmpty() ? former["name"].toString() : name);
    if (!succeeded("replaced",
                   table()->updateAttachment(featureId(), id, attachment->rtAttachment())))
        return false;
    fetch(id);
    // Replaces the whole row, and so drops the wrapper with the former bytes: `isDataLocal` is
    // false until the fetch is answered.
    m_rows[index] = {attachmentInfoMap(info)};
    emit dataChanged(this->index(index), this->index(index));
    return true;
}

void AttachmentModel::onDeleteAttachmentComplete(const Result& result) {
    // The table tells the results of other deletions as well; only those this model asked for
    // count here.
    if (result.objectId() != featureId() || !m_deletes.contains(result.attachmentObjectId()))
        return;
    // Called just to tell a failure. The request has ended either way.
    succeeded("deleted", result);
    endRequest(m_deletes, result.attachmentObjectId());
}
