/*
 * Sends edits and attachments to one layer of a feature service, asks what has become of them, and
 * turns the replies into results or failures. The senders build a request, wait for its JSON and
 * read the result lists through edit_results_in; if something was sent and no result came back,
 * they throw unknown_edit_outcome, as the edit may or may not have been made. When a delete is
 * refused, is_missing_attachment finds out whether its aim is met anyway, and find_lost_attachment
 * looks for an upload that had no answer. The coroutines take their parameters by value, since a
 * reference could dangle while they are suspended.
 */
#include "runtime_qt/gdb/service/layer_requests.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/symbols/graphics/feature.h"
#include "runtime_qt/tasks/request_values.h"
#include "utility_qt/single_send.h"

#include <QCryptographicHash>
#include <QRegularExpression>

namespace VorlRuntimeQt {
namespace {

// Some services give a single result in an array, and some by itself.
QList<FeatureEditResult> edit_results_in(const QVariant& json) {
    // A variant that holds a list converts to an empty map, so a filled map means a single result.
    // A key that the reply lacks gives an invalid variant, which goes the way of the list.
    if (!json.toMap().isEmpty())
        return {Json_codec<FeatureEditResult>::read(json)};
    return Json_codec<QList<FeatureEditResult>>::read(json);
}

// AND binds more tightly than OR in SQL, so "a = 1 or b = 2" joined with "c = 3" has to become "(a
// = 1 or b = 2) AND c = 3"; without the parentheses, rows with a = 1 would pass whatever their c.
QString bound_tightly(const QString& clause) {
    // The word boundaries keep a field such as "color" from matching. An "or" within a quoted text
    // does match, which costs no more than a needless pair of parentheses.
    static const QRegularExpression disjunction("\\bor\\b",
                                                QRegularExpression::CaseInsensitiveOption);
    return clause.contains(disjunction) ? '(' + clause + ')' : clause;
}

bool may_be(const Lost_attachment& lost, const AttachmentInfo& info) {
    // A listed size of zero or less counts as not stated, and then the name alone decides. For a
    // sent "a.jpg" of 900 bytes, a listed "a.jpg" of size 0 passes and one of 800 does not. A
    // match is thus a guess, which find_lost_attachment confirms by the contents.
    return !lost.other_ids.contains(info.attachmentId()) &&
           std::ranges::any_of(lost.sent, [&](const Sent_file& sent) {
               return sent.name == info.name() && (info.size() <= 0 || info.size() == sent.size);
           });
}

// False also if the service does not say.
Job<bool> is_missing_attachment(Service_request layer, qint64 feature_id, qint64 attachment_id) {
    const QList<qint64> feature{feature_id};
    // If the feature itself is gone, its attachment counts as gone too and the list is not asked
    // for. A failed question gives an empty set, so the list then decides.
    const QSet<qint64> missing = co_await find_missing_features(layer, feature);
    if (!missing.isEmpty())
        co_return true;
    Service_request list = layer.below(attachments_path(feature_id));
    list.light();
    try {
        const QByteArray reply = co_await request_json_text(list);
        co_return std::ranges::none_of(read_attachment_infos(reply), [&](const auto& info) {
            return info.attachmentId() == attachment_id;
        });
    } catch (const std::exception& error) {
        qWarning("Cannot ask whether an attachment was deleted: %s", error.what());
    }
    co_return false;
}

} // namespace

QString join_where_clauses(const QString& first, const QString& second) {
    // A clause that stands alone is returned as it is, without parentheses. If both are blank, so
    // is the result.
    if (first.trimmed().isEmpty())
        return second;
    if (second.trimmed().isEmpty())
        return first;
    return bound_tightly(first) + " AND " + bound_tightly(second);
}

void Edit_batch::add(const Feature& feature, const SpatialReference& reference) {
    adds.append(feature.toVariantMap(reference));
}

// Sends a part that is empty not at all, rather than as an empty value. An update with an empty
// geometry therefore carries no "geometry", even if `with_geometry` is set.
void Edit_batch::update(const Feature& feature, const SpatialReference& reference,
                        bool with_geometry) {
    const QVariantMap whole = feature.toVariantMap(reference);
    QVariantMap json;
    if (!whole["attributes"].toMap().isEmpty())
        json["attributes"] = whole["attributes"];
    if (with_geometry && !feature.geometry().isEmpty())
        json["geometry"] = whole["geometry"];
    updates.append(json);
}

// The code counts only together with the cause `other`; a failure with another cause is no
// refusal, whatever its code. A code such as 500 is not in the list either, so the same question
// may be worth asking later.
bool is_refused_for_good(const Job_failure& failure) {
    constexpr int invalid = 400, forbidden = 403, not_allowed = 405, not_implemented = 501;
    const int code = failure.error().code();
    return failure.cause() == Job_failure::Cause::other &&
           (code == invalid || code == forbidden || code == not_allowed || code == not_implemented);
}

// The cause matters to callers here: delete_attachment hands on at once whatever is not `other`,
// so an unknown outcome is never taken for a refusal.
Job_failure unknown_edit_outcome() {
    return Job_failure(
        {-1, NetworkUtility::outcomeUnknownText, "The service's reply has no result for the edit."},
        Job_failure::Cause::outcome_unknown);
}

Job<Edit_batch_results> send_edits(Service_request layer, Edit_batch batch) {
    Service_request request = layer.below("/applyEdits");
    request.add("f", "json");
    if (!batch.adds.isEmpty())
        request.add("adds", batch.adds);
    if (!batch.updates.isEmpty())
        request.add("updates", batch.updates);
    if (!batch.deletes.isEmpty())
        request.add("deletes", Request_values::Ids::write(batch.deletes));
    request.post();
    const QVariantMap reply = co_await request_json(request);

    Edit_batch_results results;
    results.adds = edit_results_in(reply["addResults"]);
    results.deletes = edit_results_in(reply["deleteResults"]);
    results.updates = edit_results_in(reply["updateResults"]);
    // Just a reply without any result is an unknown outcome. If two adds and one delete were sent
    // and two add results come back, they are returned with an empty `deletes`, and the gap shows
    // in the lengths of the lists. An empty batch may have an empty reply.
    const bool has_sent = batch.adds.size() + batch.updates.size() + batch.deletes.size() > 0;
    if (has_sent && results.adds.size() + results.deletes.size() + results.updates.size() == 0)
        throw unknown_edit_outcome();
    co_return results;
}

Job<FeatureEditResult> send_attachment(QUrl layer, Shared_credentials credentials,
                                       qint64 feature_id, Attachment_file file,
                                       std::optional<qint64> replaced) {
    // The operation names both the path and, with "Result" behind it, the key of the reply:
    // "addAttachment" is answered under "addAttachmentResult".
    const QString operation = replaced ? "updateAttachment" : "addAttachment";
    QVariantMap fields;
    if (replaced)
        fields["attachmentId"] = QString::number(*replaced);
    const QUrl url = with_path_appended(layer, '/' + QString::number(feature_id) + '/' + operation);
    const Service_request upload(Connect_message(0, url, credentials, file.data, file.name,
                                                 "attachment", file.content_type, fields));
    const QVariantMap reply = co_await request_json(upload);
    const QList<FeatureEditResult> results = edit_results_in(reply[operation + "Result"]);
    if (results.isEmpty())
        throw unknown_edit_outcome();
    co_return results.first();
}

Job<QList<FeatureEditResult>> send_attachment_deletes(QUrl layer, Shared_credentials credentials,
                                                      qint64 feature_id,
                                                      QList<qint64> attachment_ids) {
    QUrl url = with_path_appended(layer, '/' + QString::number(feature_id) + "/deleteAttachments");
    // The ids go into the query first, because form_of_query makes the body of the post from it.
    if (!attachment_ids.isEmpty())
        AddUrlQueryItem(url, "attachmentIds",
                        Request_values::Ids::write(attachment_ids).toString());
    const Service_request request(
        Connect_message(0, url, credentials, Connect_message::Request_type::post,
                        form_of_query(url), "application/x-www-form-urlencoded"));
    const QVariantMap reply = co_await request_json(request);
    const QList<FeatureEditResult> results = edit_results_in(reply["deleteAttachmentResults"]);
    // Without ids there is nothing that a result could be missing for, so an empty list is then a
    // proper answer.
    if (results.isEmpty() && !attachment_ids.isEmpty())
        throw unknown_edit_outcome();
    co_return results;
}

FeatureEditResult successful_edit(qint64 id) {
    FeatureEditResult result;
    result.fromVariantMap({{"objectId", id}, {"success", true}});
    return result;
}

// A refusal or a result without success is not final: the attachment may have been gone already,
// so the service is asked for it. If it is missing, a successful result is made up; otherwise the
// refusal is thrown or the failed result returned.
Job<FeatureEditResult> delete_attachment(Service_request layer, QUrl url,
                                         Shared_credentials credentials, qint64 feature_id,
                                         qint64 attachment_id) {
    const QList<qint64> ids{attachment_id};
    FeatureEditResult result;
    std::optional<Job_failure> refusal;
    try {
        const auto results = co_await send_attachment_deletes(url, credentials, feature_id, ids);
        // There is a first result, since send_attachment_deletes throws when ids were sent and
        // none came back.
        result = results.first();
    } catch (const Job_failure& failure) {
        const int signed_out = Identity_manager_impl::error_of_ended_request().code();
        if (failure.cause() != Job_failure::Cause::other || failure.error().code() == signed_out)
            throw; // whoever is asked next may not see the attachment
        // Kept for later because C++ allows no co_await inside a catch block, and the question
        // below needs one.
        refusal = failure;
    }
    if (!refusal && result.isSuccess())
        co_return result;
    if (co_await is_missing_attachment(layer, feature_id, attachment_id))
        co_return successful_edit(attachment_id);
    if (refusal)
        throw Job_failure(*refusal);
    co_return result;
}

Job<QSet<qint64>> find_missing_features(Service_request layer, QList<qint64> ids) {
    QSet<qint64> missing;
    if (ids.isEmpty())
        co_return missing;
    Service_request request = layer.below("/query");
    request.add("objectIds", Request_values::Ids::write(ids)).add("returnIdsOnly", "true").light();
    try {
        const QVariantMap reply = co_await request_json(request);
        // The ids count as missing only once the reply has the key; then those it lists are taken
        // out. Asked for 4, 5 and 6, a reply with 4 and 6 leaves 5, and an empty list leaves all
        // three. A reply without the key, or a failure, leaves none.
        if (reply.contains("objectIds"))
            missing = QSet<qint64>(ids.begin(), ids.end());
        for (const QVariant& id : reply["objectIds"].toList())
            missing.remove(id.toLongLong());
    } catch (const std::exception& error) {
        qWarning("Cannot ask which features were deleted: %s", error.what());
    }
    co_return missing;
}

Sent_file::Sent_file(const Attachment_file& file)
    : name(file.name), size(file.data.size()),
      digest(QCryptographicHash::hash(file.data, QCryptographicHash::Sha256)) {}

Job<std::optional<QList<AttachmentInfo>>> list_attachments(Service_request layer,
                                                           qint64 feature_id) {
    const Service_request list = layer.below(attachments_path(feature_id));
    // Stays without a value if the service refuses; an empty list means that the feature has no
    // attachments.
    std::optional<QList<AttachmentInfo>> infos;
    try {
        const QByteArray reply = co_await request_json_text(list);
        infos = read_attachment_infos(reply);
    } catch (const Job_failure& failure) {
        if (failure.cause() != Job_failure::Cause::other)
            throw;
    }
    co_return infos;
}

Job<std::optional<Found_attachment>> find_lost_attachment(Service_request layer, qint64 feature_id,
                                                          Lost_attachment lost) {
    const Service_request list = layer.below(attachments_path(feature_id));
    QByteArray reply;
    try {
        reply = co_await request_json_text(list);
    } catch (const Job_failure& failure) {
        // Only a lasting refusal ends the search without a find. Other failures go to the caller,
        // because "not found" would suggest that the file never arrived.
        if (!is_refused_for_good(failure))
            throw;
        qWarning("Cannot ask whether an attachment has arrived: %s", failure.what());
        co_return std::nullopt;
    }
    for (const AttachmentInfo& info : read_attachment_infos(reply)) {
        // This spares the download of files that cannot match by name, size or id.
        if (!may_be(lost, info))
            continue;
        const Service_request download = attachment_request(layer, feature_id, info);
        const QByteArray data = co_await request_bytes(download);
        // A cut file would have another digest and pass for a different attachment. With 5000
        // bytes listed and 3000 received, the search therefore fails as unanswered instead of
        // going on.
        if (info.size() > 0 && data.size() != info.size()) {
            const ServiceError cut(-1, "The service sent only a part of the attachment.", {});
            throw Job_failure(cut, Job_failure::Cause::no_answer);
        }
        const Sent_file file({data, info.name(), info.contentType()});
        // Compares name, size and digest, so equal names and sizes do not suffice.
        if (lost.sent.contains(file))
            co_return Found_attachment{info.attachmentId(), file};
    }
    co_return std::nullopt;
}

QList<AttachmentInfo> without_lost_attachments(const QList<AttachmentInfo>& listed,
                                               const QList<Lost_attachment>& lost) {
    // A copy from which matched entries are removed. With one lost "a.jpg" of 900 bytes and two
    // such files listed, the first is left out and the second stays among the others.
    QList<Lost_attachment> open = lost;
    QList<AttachmentInfo> others;
    for (const AttachmentInfo& info : listed) {
        const auto found =
            std::ranges::find_if(open, [&](const auto& one) { return may_be(one, info); });
        if (found == open.end())
            others.append(info);
        else
            open.erase(found);
    }
    return others;
}

QString attachments_path(qint64 feature_id) {
    return '/' + QString::number(feature_id) + "/attachments";
}

QString attachment_path(qint64 feature_id, qint64 attachment_id) {
    return attachments_path(feature_id) + '/' + QString::number(attachment_id);
}

Service_request attachment_request(const Service_request& layer, qint64 feature_id,
                                   const AttachmentInfo& info) {
    Service_request request = layer.below(attachment_path(feature_id, info.attachmentId()));
    // For a file that is itself HTML, a web page is a proper answer, so the check is left off.
    if (!info.contentType().contains("html"))
        request.refuses_web_page(info.size());
    return request;
}

QList<AttachmentInfo> read_attachment_infos(const QByteArray& reply) {
    QVariantMap json;
    const bool is_whole = JSON_helper::load_JSON_utf8(json, reply);
    // An empty "attachmentInfos" is a valid answer; a missing one is not, as it would otherwise
    // look like a feature without attachments.
    if (!is_whole || !json.contains("attachmentInfos"))
        throw Job_failure("The service's reply lists no attachments.");
    return Json_codec<QList<AttachmentInfo>>::read(json["attachmentInfos"]);
}

} // namespace VorlRuntimeQt
