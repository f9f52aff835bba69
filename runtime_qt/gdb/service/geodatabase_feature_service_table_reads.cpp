// How a GeodatabaseFeatureServiceTable fetches features and attachments into its cache.

#include "core/common/json_parser.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/gdb/service/layer_requests.h"
#include "runtime_qt/gdb/tables/attachment_store.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/tasks/query/left_out_features.h"
#include "runtime_qt/tasks/request_values.h"
#include "utility_qt/network_utility.h"

#include <QMetaMethod>
#include <QNetworkReply>
#include <QPointer>
#include <QScopeGuard>

namespace VorlRuntimeQt {
namespace {

using Service_table = GeodatabaseFeatureServiceTable;

// Caps how many ids processRequest writes into one NOT IN clause. Known ids beyond it go to
// fillCache as `present`: of 2500 known ids, 2000 are excluded in the query and 500 are passed
// along.
constexpr int most_excluded_row_ids = 2000;

// The string_view points into the bytes of `reply` without copying them, so that QByteArray must
// outlive the parser and stay unchanged while it reads.
auto reply_parser(const QByteArray& reply) {
    return Vorl_runtimecore::Common::JSON_parser::borrowing(
        std::string_view(reply.constData(), reply.size()));
}

// Whoever empties the cache cancels first, and then waits for the lock. So the rows of a cancelled
// request are either deleted with the others or never stored. Returns the ids of those stored.
Core_cache::Data_source::Ids import_service_rows(std::stop_token stop, Data_source_ptr source,
                                                 QByteArray reply,
                                                 Core_cache::Data_source::Last_uploads asked,
                                                 bool replaces_all, Unanswered_edits unanswered) {
    Core_cache::Transaction transaction(source);
    // Checked after the transaction is open. A check before it would leave a gap in which the
    // cache could be emptied and then filled with rows of the cancelled request.
    if (stop.stop_requested())
        return {};
    // Shares a transaction with the import below, so when the import throws, the commit is reached
    // for neither of them.
    if (replaces_all)
        source->delete_all_rows(false, asked.of_rows);
    auto parser = reply_parser(reply);
    auto stored = source->import_rows(parser, true, asked.of_rows);
    // This step and the next one work on the rows just imported, so they come after import_rows
    // and before the commit.
    leave_out_sent_rows(source, unanswered);
    join_returned_rows(source, unanswered);
    transaction.commit();
    return stored;
}

// Stores the rows of a query that the app made. They are added to what is cached, as
// `replaces_all` is false, and `stored` starts empty, so an import that throws reports no ids.
// queryService reads its result from the reply, not from here.
Core_cache::Data_source::Ids import_found_rows(std::stop_token user, Data_source_ptr source,
                                               QByteArray reply,
                                               Core_cache::Data_source::Last_uploads asked,
                                               Unanswered_edits unanswered) {
    Core_cache::Data_source::Ids stored;
    logging_failure("Exception importing features", [&] {
        stored = import_service_rows(user, source, reply, asked, false, unanswered);
    });
    return stored;
}

// Deletes these rows as the service has. Returns the ids of those that have edits, and so stay.
QSet<qint64> delete_missing_rows(Data_source_ptr source, QSet<qint64> ids) {
    Core_cache::Transaction transaction(source);
    const Core_renderer::Source_table table = source->lock_table();
    QSet<qint64> edited;
    Core_cache::Data_source::Ids stale;
    for (const qint64 id : std::as_const(ids)) {
        // An edited row has to stay, as deleting it would lose the user's edits. With ids {4, 9}
        // and an edit of 9, row 4 is deleted and {9} is returned.
        if (table->is_edited(id))
            edited.insert(id);
        else
            stale.push_back(id);
    }
    {
        table->use_last_upload_as_transaction_time(true); // the deletions are not the user's
        // Resets the flag even when delete_rows_ throws. Left on, it would give later edits of the
        // user the time of the last upload.
        const auto end = qScopeGuard([&] { table->use_last_upload_as_transaction_time(false); });
        source->delete_rows_(stale, true);
    }
    transaction.commit();
    // forgetMissingRows keeps these as the new missingIds_, so each is tried again with a later
    // fetch, once its edits may be gone.
    return edited;
}

// Builds the result from the raw reply, whether or not its rows were cached. A reply that cannot
// be loaded becomes a Job_failure instead of an empty result.
std::unique_ptr<FeatureResult> read_service_result(QByteArray reply, int max_features) {
    QVariantMap members;
    if (!JSON_helper::load_JSON_utf8(members, reply))
        throw Job_failure("The service's reply is too large.");
    return std::unique_ptr<FeatureResult>(FeatureResult::create(members, max_features));
}

// Any other rows would take the place of whole ones in the cache.
bool asks_for_whole_rows(const Query& query) {
    // Each condition rules out an answer with reduced rows: statistics, distinct values, bare ids
    // or counts, generalized shapes or rounded coordinates. A negative precision counts as none
    // asked for, and `!(x > 0)` also holds for NaN, where `x <= 0` would not.
    return query.outStatistics().isEmpty() && !query.isReturnDistinctValues() &&
           !query.isReturnIdsOnly() && !query.isReturnCountOnly() &&
           !(query.maxAllowableOffset() > 0) && query.geometryPrecision() < 0;
}

bool has_cached_row(const Data_source_ptr& source, qint64 id) {
    return source->query(std::array{std::int64_t(id)}).next();
}

// The cache has a place only for the attachments of its own rows. It has the lost ones already, or
// they were deleted here.
QList<AttachmentInfo> import_attachment_list(std::stop_token user, Data_source_ptr source,
                                             qint64 feature_id, QByteArray reply,
                                             Core_cache::Data_source::Last_uploads asked,
                                             QList<Lost_attachment> lost) {
    // Read before any check, so that the caller gets the service's list even if nothing can be
    // stored.
    const QList<AttachmentInfo> listed = read_attachment_infos(reply);
    if (user.stop_requested() || !has_cached_row(source, feature_id))
        return listed;
    const QList<AttachmentInfo> others = without_lost_attachments(listed, lost);
    // The import takes its entries from the reply text, so the text is written anew without the
    // lost ones. If the service lists five and one is lost, the import sees four. This has to
    // happen before the parser borrows `reply`.
    if (others.size() < listed.size()) {
        const QVariantMap rest{
            {"attachmentInfos", Json_codec<QList<AttachmentInfo>>::write(others)}};
        reply = JSON_helper::variant_map_to_JSON(rest).toUtf8();
    }
    auto parser = reply_parser(reply);
    source->import_attachment_infos(parser, feature_id, asked.of_attachments);
    // Read back from the cache instead of returning `others`, so that attachments edited here show
    // as they are here.
    return Attachment_store::query_existing_attachment_infos(source, feature_id);
}

std::unique_ptr<GeodatabaseAttachment> import_attachment(std::stop_token user,
                                                         Data_source_ptr source, qint64 feature_id,
                                                         AttachmentInfo info, QByteArray bytes) {
    // Without a row for the feature the bytes cannot be stored, so the caller gets an attachment
    // that stands on its own.
    if (!has_cached_row(source, feature_id))
        return std::make_unique<GeodatabaseAttachment>(bytes, info.name(), info.contentType());
    const qint64 id = info.attachmentId();
    // It may have been given other bytes meanwhile, which are still to be uploaded.
    const auto lock = source->lock_table();
    // Tested under the lock, so that nothing is stored for a user whose token was stopped while
    // this waited for it.
    if (user.stop_requested())
        return nullptr;
    // What the cache has by now wins over the fetched bytes, which are dropped.
    if (auto edited = Attachment_store::retrieve_existing_attachment(source, feature_id, id))
        return edited;
    source->import_attachment_data(feature_id, id, Core_gdb::Blob(bytes.begin(), bytes.end()));
    return Attachment_store::retrieve_existing_attachment(source, feature_id, id);
}

} // namespace

// A reply may have been overtaken by an upload, or hold half of one that is on its way. It is
// stored with the moments from before it was asked for, while the turn lasts. It is for the user
// who was signed in then.
struct Service_table::Cache_reply {
    QByteArray bytes;
    // Stays at its default when the table was not initialized at the time of the request.
    Core_cache::Data_source::Last_uploads asked;
    std::stop_token user;
    // Lasts as long as the reply object. A coroutine that keeps the reply therefore keeps other
    // turn takers waiting, and must not wait for a second turn meanwhile.
    Cache_turns::Turn turn;
};

// Carries out a request whose reply may go into the cache. `fetch` does the transfer, as text or
// as bytes. The user's token and the upload moments are read before it starts, since both can
// change while it runs.
auto Service_table::fetchForCache(Job<QByteArray> (*fetch)(Service_request),
                                  Service_request request) -> Job<Cache_reply> {
    Cache_reply reply;
    reply.user = user_.get_token();
    if (isInitialized())
        reply.asked = dataSource()->get_last_uploads();
    reply.bytes = co_await fetch(request);
    // The turn is taken only after the transfer, so a slow service does not block others from
    // storing.
    reply.turn = co_await turns_.take();
    // Comes last, as the user may have signed out during either wait above.
    fail_if_signed_out(reply.user);
    co_return reply;
}

// A row that came without its heights or measures would lose them with its next update.
Service_request Service_table::rowsRequest(Query query) const {
    // `query` is a copy, so the caller's own keeps its fields and flags. Asking for every field
    // makes the rows fit for the cache.
    query.setOutFields({"*"});
    if (!spatialReference().isEmpty())
        query.setOutSpatialReference(spatialReference());
    if (asks_for_whole_rows(query)) {
        query.setReturnGeometry(true);
        // Only adds to what was asked for: a layer with heights turns false into true, and one
        // without them leaves the query's own choice.
        query.setReturnZ(query.isReturnZ() || layerInfo()->hasZ());
        query.setReturnM(query.isReturnM() || layerInfo()->hasM());
    }
    return service().below("/query").add(query.generateRequestParams());
}

// Without this, a feature that the service has deleted would come back for good when its edits are
// undone: no answer names it.
Job<> Service_table::forgetMissingRows() {
    // Called while the caller holds a turn, before new rows are stored. The set shrinks to the ids
    // that still have edits.
    if (!missingIds_.isEmpty())
        missingIds_ = co_await on_pool(delete_missing_rows, dataSource(), missingIds_);
}

void Service_table::cancelFill() {
    std::exchange(fill_, {}).cancel();
    // The callbacks of the cancelled fill compare their own number with this one. After the
    // increment they return without touching the state of the next fill.
    ++fillNumber_;
    retry_.settle();
    pendingRequest_.reset();
}

void Service_table::emptyCache() {
    // Nothing old is left to be replaced, so the next answer may simply be added. The lists of
    // attachments go with their rows.
    isStale_ = false;
    listedFeatures_.clear();
    logging_failure("Cannot empty the cache of " + tableName(),
                    [&] { dataSource()->delete_all_rows(false); });
}

// What is under way for the map is asked anew, for the next user.
void Service_table::leaveUser() {
    // A fresh stop source takes the place of the old one before that is stopped. Requests made
    // from now on get tokens of the new source, and the former user's requests end.
    std::exchange(user_, {}).request_stop();
    // The cache is not emptied here. refreshFeatures does it when it finds this flag, here if a
    // fill is running, otherwise when it is next called.
    isOfFormerUser_ = true;
    hasAttachmentsInDoubt_ = false;
    noteAttachmentsOfFormerUser();
    if (fill_.is_running())
        refreshFeatures(true);
}

void Service_table::noteRowsOfFormerUser() {
    logging_failure("Cannot read the edits of " + tableName(), [&] {
        const QList<qint64> deleted = deletedFeatures();
        // Deleted features have no row to be found below, so they are taken from the list of
        // deletions. The loop adds the rows that are still in the cache after emptyCache.
        rowsOfFormerUser_ = {deleted.begin(), deleted.end()};
        for (auto rows = dataSource()->query(Core_gdb::Query_filter()); rows.next();)
            rowsOfFormerUser_.insert(rows.get_id());
    });
}

// What comes back is what the former user has seen. Returns whether there was such a row, which the
// service may have for this one too.
bool Service_table::undoEdits() {
    // Collected before undoPendingEdits runs, since afterwards nothing tells which rows had edits.
    QSet<qint64> returning;
    logging_failure("Cannot read the edits of " + tableName(), [&] {
        const QList<qint64> deleted = deletedFeatures();
        const Core_renderer::Source_table table = dataSource()->read_table();
        for (const qint64 id : std::as_const(rowsOfFormerUser_)) {
            // A negative id is a new row that the service does not know. Of {5, -2, 9} with edits
            // of 5 and -2, only 5 returns.
            if (id >= 0 && (deleted.contains(id) || table->is_edited(id)))
                returning.insert(id);
        }
    });
    undoPendingEdits();
    rowsOfFormerUser_.clear();
    if (returning.isEmpty())
        return false;
    listedFeatures_.subtract(returning);
    // With the edits undone these rows no longer count as edited, so delete_missing_rows removes
    // them, and the current user sees only what the service sends.
    logging_failure("Cannot empty the cache of " + tableName(),
                    [&] { delete_missing_rows(dataSource(), returning); });
    return true;
}

// Undoing may have removed rows of the former user from the cache. Then the last view is asked for
// again, without known ids, so that those this user may see come back. Without a last view there
// is nothing to ask.
void Service_table::clearEdits() {
    if (isInitialized() && undoEdits() && !lastRequestEnvelope_.is_empty())
        processRequest({{}, lastRequestEnvelope_});
}

void Service_table::refreshFeatures(bool preserveEdits, const Envelope& area) {
    if (!isInitialized())
        return;
    // Goes first, so that no answer to the old request is stored among the changes below.
    cancelFill();
    if (!preserveEdits)
        undoEdits();
    // The exchange clears the flag, so the work below is done once for each change of user.
    if (std::exchange(isOfFormerUser_, false)) {
        emptyCache(); // the service may refuse the next one
        noteRowsOfFormerUser();
    }
    // An empty `area` stands for the last view. If there was none either, nothing can be fetched
    // and the cache is only emptied.
    const Envelope::Box wanted = area.isEmpty() ? lastRequestEnvelope_ : area.box();
    if (wanted.is_empty())
        return emptyCache();
    // Old rows stay visible until the first new answer, which fetchRows then stores in their
    // place.
    isStale_ = true;
    processRequest({{}, wanted});
}

void Service_table::processRequest(const Data_request& request) {
    lastRequestEnvelope_ = request.envelope;
    missedRequest_.reset();
    // One fill runs at a time. A newer request overwrites a waiting one, and fillCache stops early
    // when it sees that one is waiting.
    if (fill_.is_running()) {
        pendingRequest_ = request;
        if (isStale_) // the rows that it counts on may go
            pendingRequest_->existing_row_ids.clear();
        return;
    }
    Query query;
    query.setWhere(definitionExpression_.isEmpty() ? "1=1" : definitionExpression_);
    // Starts with the rows that the caller has and grows with each answer, so that a failed fill
    // can tell what is there. Stale rows do not count.
    arrivedIds_ = isStale_ ? QList<qint64>() : request.existing_row_ids;
    QList<qint64> known = arrivedIds_;
    // Such rows must be sent again, so they are not excluded from the query.
    for (const auto& [id, sent] : unansweredEdits_) // the service may have made others of them
        known.removeOne(id);
    if (const auto ids = known.mid(0, most_excluded_row_ids); !ids.isEmpty()) {
        const QString others =
            objectIdField() + " NOT IN (" + Request_values::Ids::write(ids).toString() + ')';
        // The parentheses keep an OR in the expression together. Without them, `a = 1 OR b = 2`
        // would let excluded rows with a = 1 through.
        query.setWhere(definitionExpression_.isEmpty()
                           ? others
                           : '(' + definitionExpression_ + ") AND " + others);
    }
    if (Envelope::Box area = request.envelope; !area.is_empty()) {
        // A factor of 1 adds nothing. With a width of 100 and a factor of 1.5, 50 is passed to
        // inflate. `area` is a copy, so lastRequestEnvelope_ stays without the buffer.
        area.inflate(area.get_width() * (bufferFactor_ - 1),
                     area.get_height() * (bufferFactor_ - 1));
        query.setGeometry(Envelope(area, spatialReference()));
    }
    const int number = ++fillNumber_;
    const auto goOn = [this] {
        // Emptied first, as processRequest would otherwise find a running fill and queue the
        // request again.
        fill_ = {};
        if (const auto next = std::exchange(pendingRequest_, std::nullopt))
            processRequest(*next);
    };
    const auto complete = [this, number, goOn] {
        if (number != fillNumber_)
            return;
        retry_.settle();
        // setFetchError emits a signal, and its handler may delete this table. The members that
        // goOn uses are gone then.
        const QPointer<QObject> alive(this);
        setFetchError({});
        if (alive)
            goOn();
    };
    const auto fail = [this, number, goOn, area = request.envelope](const Job_failure& failure) {
        if (number != fillNumber_)
            return;
        const bool isLost = is_lost(failure, retry_);
        // Keeps the view as it was asked for, together with the rows that did arrive, so a later
        // request need not fetch those again.
        missedRequest_ = Data_request{arrivedIds_, area};
        if (!isLost || retry_.miss(url()))
            qWarning("Cannot fetch the features of %s: %s", qUtf8Printable(tableName()),
                     qUtf8Printable(failure.error().message()));
        if (!isLost)
            settleRefusal();
        // A lost connection is shown as no error, except when the cause is a lack of room. Other
        // failures pass on their message.
        const bool isAway = isLost && failure.cause() != Job_failure::Cause::no_room;
        const QPointer<QObject> alive(this);
        setFetchError(isAway ? QString() : failure.error().message());
        if (alive)
            goOn();
    };
    retry_.expect();
    const QList<qint64> others = known.mid(most_excluded_row_ids);
    fill_ = serviceJobs_.start(fillCache(query, {others.begin(), others.end()}), complete, fail);
}

// Signals changes only: the same reason twice emits once, and an empty one emits if it ends an
// error. The new value is stored before the signal, so handlers see it.
void Service_table::setFetchError(const QString& reason) {
    if (std::exchange(fetchError_, reason) != reason)
        emit fetchError(reason);
}

// Also fetches what the service leaves out of its answer, until another view is asked for.
// `present` are rows that the query does not leave out, and the cache has.
Job<> Service_table::fillCache(Query query, QSet<qint64> present) {
    QByteArray answer = co_await fetchRows(query);
    const auto arrived = co_await on_pool(read_ids_if_cut, answer, objectIdField());
    // No ids mean that the answer was not cut, and the fill is complete. With another view
    // waiting, the rest of this one is not worth fetching.
    if (!arrived || pendingRequest_)
        co_return;
    arrivedIds_ += arrived->values();
    Left_out_features rest =
        co_await find_left_out_features(service(), query, *arrived, objectIdField(), present);
    // The condition is tested again after each part, so a new view waits for one request at most.
    // `note` returns the ids that came with the answer.
    while (!rest.is_empty() && !pendingRequest_) {
        answer = co_await fetchRows(rest.next(query));
        arrivedIds_ += rest.note(answer);
    }
}

Job<QByteArray> Service_table::fetchRows(Query query) {
    // The reply holds its turn to the end of this coroutine, so no other turn holder stores
    // anything between the steps below.
    const Cache_reply reply = co_await fetchForCache(request_json_text, rowsRequest(query));
    co_await forgetMissingRows();
    if (isStale_)
        listedFeatures_.clear();
    const auto stored = co_await on_pool(import_service_rows, dataSource(), reply.bytes,
                                         reply.asked, isStale_, unansweredEdits_);
    forgetAttachmentLists(stored);
    // Only the first answer of a refresh replaces the old rows. If this stayed true, the second
    // part of a cut answer would delete the first.
    isStale_ = false;
    co_return reply.bytes;
}

// The receiver of the signal owns the result. With nobody connected it is deleted here, or it
// would leak.
void Service_table::queryServiceFeatures(const Query& query) {
    const auto complete = [this](FeatureResult* result) {
        if (isSignalConnected(
                QMetaMethod::fromSignal(&Service_table::queryServiceFeaturesComplete)))
            emit queryServiceFeaturesComplete(result);
        else
            delete result;
    };
    serviceJobs_.start(for_user(user_.get_token(), queryService(query)), complete,
                       &Service_table::queryServiceFeaturesError);
}

// Does nothing for a table that nobody has called `initialize` for.
Job<> Service_table::finishInitialization() {
    if (isPreparing_)
        co_return;
    if (lostInitialization_ && !initialization_.is_running())
        startInitialization(true);
    // The signal may come while initialization still runs, so the condition is tested after each
    // one.
    while (initialization_.is_running() && !isPreparing_)
        co_await signal_of(this, &Service_table::preparationChanged);
    // Only a missing answer ends the caller's query. After other failures it goes on, and is
    // cached only if the table is initialized.
    if (lostInitialization_ && lostInitialization_->cause() == Job_failure::Cause::no_answer)
        throw Job_failure(*lostInitialization_);
}

Job<std::unique_ptr<FeatureResult>> Service_table::queryService(Query query) {
    const bool hasWholeRows = asks_for_whole_rows(query);
    if (hasWholeRows)
        co_await finishInitialization();
    const bool isForCache = hasWholeRows && isInitialized();
    // A copy, since the app may change the expression while the reply is under way. Rows that were
    // chosen by another filter are not cached.
    const QString filter = definitionExpression_;
    query.setWhere(join_where_clauses(filter, query.where()));
    const Service_request request = rowsRequest(query).ends_with_sign_in();
    const Cache_reply reply = co_await fetchForCache(request_json_text, request);
    // A negative maximum means that the caller set no limit, so rows that are left out would go
    // unnoticed.
    if (query.maxFeatures() < 0)
        warn_of_left_out_features(reply.bytes, request.url());
    const Data_source_ptr cache =
        isForCache && filter == definitionExpression_ ? dataSource() : nullptr;
    if (cache) {
        co_await forgetMissingRows();
        const auto stored = co_await on_pool(import_found_rows, reply.user, cache, reply.bytes,
                                             reply.asked, unansweredEdits_);
        forgetAttachmentLists(stored);
    }
    // Taken from the reply itself, so the caller gets its features even when they were not stored.
    co_return co_await on_pool(read_service_result, reply.bytes, query.maxFeatures());
}

// Of rows that were stored anew, the cache has only the attachments that were edited here.
void Service_table::forgetAttachmentLists(const std::vector<std::int64_t>& ids) {
    for (const std::int64_t id : ids)
        listedFeatures_.remove(id);
}

void Service_table::queryAttachmentInfos(qint64 featureId) {
    answerAttachmentInfos(for_user(user_.get_token(), listAttachments(featureId, false)),
                          featureId);
}

void Service_table::retrieveAttachment(qint64 featureId, qint64 attachmentId) {
    answerAttachment(for_user(user_.get_token(), fetchAttachment(featureId, attachmentId)),
                     featureId, attachmentId);
}

// Answers from the cache if the whole list is known, otherwise from the service. `mustAsk` asks in
// any case, and then a failure is thrown instead of being covered by the cached list.
Job<QList<AttachmentInfo>> Service_table::listAttachments(qint64 featureId, bool mustAsk) {
    const QList<AttachmentInfo> cached = co_await on_pool(
        &Attachment_store::query_existing_attachment_infos, dataSource(), featureId);
    // A negative id is one from before the upload. It is looked up for the id that the service
    // gave, and stays negative if there is none.
    const qint64 id = featureId < 0 ? lookupObjectId(featureId) : featureId;
    // An empty cached list does not count as listed, so a feature without attachments is asked
    // about each time.
    const bool isListed = !cached.isEmpty() && listedFeatures_.contains(id);
    if (id < 0 || (isListed && !mustAsk)) // the service has not heard of a new feature
        co_return cached;
    const Service_request list = service().ends_with_sign_in().below(attachments_path(id));
    Cache_reply reply;
    try {
        reply = co_await fetchForCache(request_json_text, list);
    } catch (const Job_failure& failure) {
        // Attachments that are cached without a full list are still worth showing. With none, or
        // when the caller insists, the failure has to be told.
        if (cached.isEmpty() || mustAsk)
            throw;
        qWarning("Only the attachments of feature %lld that were edited here are known: %s", id,
                 qUtf8Printable(failure.error().message()));
        if (is_lost(failure, retry_))
            partlyListedFeatures_.insert(featureId);
        co_return cached;
    }
    partlyListedFeatures_.remove(featureId);
    QList<Lost_attachment> lost;
    // A copy, so that what is merely being sent does not count as lost. The loop adds the files
    // under way, as the service may list them before their upload has ended here.
    Lost_attachments unanswered = lostAttachments_;
    for (const auto& [sentId, attachment] : sentAttachments_)
        unanswered.try_emplace(sentId, attachment).first->second.sent.append(attachment.sent);
    for (const auto& [lostId, attachment] : unanswered) {
        if (attachment.feature_id == id)
            lost.append(attachment);
    }
    // While some are left out of the stored list, it is incomplete, and the feature must be asked
    // about again.
    if (lost.isEmpty())
        listedFeatures_.insert(id); // first, as a new cache forgets it even while this is stored
    try {
        co_return co_await on_pool(import_attachment_list, reply.user, dataSource(), id,
                                   reply.bytes, reply.asked, lost);
    } catch (...) {
        listedFeatures_.remove(id);
        throw;
    }
}

Job<std::unique_ptr<GeodatabaseAttachment>> Service_table::fetchAttachment(qint64 featureId,
                                                                           qint64 attachmentId) {
    auto cached = co_await on_pool(&Attachment_store::retrieve_existing_attachment, dataSource(),
                                   featureId, attachmentId);
    if (cached)
        co_return cached;

    AttachmentInfo info;
    // The first attempt accepts a cached list, the second insists on the service's. An attachment
    // that was added since the list was cached is found that way.
    for (int attempt = 0; attempt < 2 && info.attachmentId() != attachmentId; ++attempt) {
        const QList<AttachmentInfo> infos = co_await listAttachments(featureId, attempt > 0);
        for (const AttachmentInfo& listed : infos)
            info = listed.attachmentId() == attachmentId ? listed : info;
    }
    // A negative id belongs to an attachment that the service does not know. If the cache did not
    // have it, there is nowhere else to look.
    if (attachmentId < 0 || info.attachmentId() != attachmentId)
        co_return nullptr;

    const qint64 id = featureId < 0 ? lookupObjectId(featureId) : featureId;
    const Service_request file = attachment_request(service().ends_with_sign_in(), id, info);
    Cache_reply reply = co_await fetchForCache(request_bytes, file);
    if (reply.bytes.size() < info.size()) { // or somebody has replaced it since it was listed
        // listAttachments takes a turn of its own through fetchForCache, and would wait without
        // end for the one held here.
        reply.turn.reset();                 // the list takes one
        const QList<AttachmentInfo> infos = co_await listAttachments(featureId, true);
        for (const AttachmentInfo& listed : infos)
            info = listed.attachmentId() == attachmentId ? listed : info;
        // Say 500 bytes were listed and 300 came. If the new list says 300, the file was replaced
        // and is complete. If it still says 500, the transfer was cut short and fails as
        // unanswered.
        if (reply.bytes.size() < info.size()) {
            const ServiceError cut = ServiceError::of_network(
                QNetworkReply::RemoteHostClosedError, NetworkUtility::cutShortText, info.name());
            throw Job_failure(cut, Job_failure::Cause::no_answer);
        }
        // Taken again, because storing below needs the turn that was given up for the list.
        reply.turn = co_await turns_.take();
    }
    if (reply.bytes.isEmpty())
        co_return nullptr;
    co_return co_await on_pool(import_attachment, reply.user, dataSource(), id, info, reply.bytes);
}

} // namespace VorlRuntimeQt
