#include "runtime_qt/tasks/query/left_out_features.h"

#include "core/common/json_parser.h"
#include "runtime_qt/tasks/query/query_task.h"

namespace VorlRuntimeQt {
namespace {

using Vorl_runtimecore::Common::JSON_parser;
using Vorl_runtimecore::Common::JSON_token;

constexpr char flag_name[] = "exceededTransferLimit";

// Of the feature that starts at the parser's token; -1 without one.
qint64 read_object_id(JSON_parser& json, const std::string& id_field) {
    qint64 id = -1;
    while (json.next_token() == JSON_token::field_name) {
        const bool are_attributes = json.current_string_view() == "attributes";
        if (json.next_token() != JSON_token::start_object || !are_attributes) {
            json.skip_children();
            continue;
        }
        while (json.next_token() == JSON_token::field_name) {
            const bool is_id = json.current_string_view() == id_field;
            const JSON_token value = json.next_token();
            if (is_id && (value == JSON_token::value_int32 || value == JSON_token::value_int64))
                id = json.current_int64_value();
            json.skip_children();
        }
    }
    return id;
}

Job_failure too_many(qint64 count) {
    return Job_failure(QString("%1 more are in view, and at most %2 are fetched.")
                           .arg(count)
                           .arg(Left_out_features::most));
}

} // namespace

std::optional<QSet<qint64>> read_ids_if_cut(QByteArray answer, QString id_field) {
    if (!Left_out_features::may_follow(answer))
        return std::nullopt;
    bool is_cut = false;
    QSet<qint64> ids;
    auto json = JSON_parser::borrowing({answer.constData(), std::size_t(answer.size())});
    json.next_token();
    while (json.next_token() == JSON_token::field_name) {
        const std::string name = json.current_string();
        const JSON_token value = json.next_token();
        if (name == flag_name) {
            is_cut = value == JSON_token::value_true;
        } else if (name == "features" && value == JSON_token::start_array) {
            while (json.next_token() == JSON_token::start_object)
                ids.insert(read_object_id(json, id_field.toStdString()));
        } else {
            json.skip_children();
        }
    }
    ids.remove(-1);
    return is_cut ? std::optional(ids) : std::nullopt;
}

bool Left_out_features::may_follow(const QByteArray& answer) {
    const int flag = answer.lastIndexOf(flag_name);
    return flag >= 0 && answer.mid(flag + int(sizeof flag_name), 8).contains("true");
}

Query Left_out_features::next(Query query) const {
    query.setObjectIds(ids_.mid(0, ids_per_answer_));
    query.setWhere({});
    query.setGeometry({});
    return query;
}

QList<qint64> Left_out_features::note(const QByteArray& answer) {
    QList<qint64> done = ids_.mid(0, ids_per_answer_);
    if (const auto arrived = read_ids_if_cut(answer, id_field_))
        done.erase(std::remove_if(done.begin(), done.end(),
                                  [&](qint64 id) { return !arrived->contains(id); }),
                   done.end());
    if (done.isEmpty()) { // or it would be asked for ever
        warn_of_lack(layer_, "The service sends others than those that it was asked for.");
        ids_.clear();
    }
    const QSet<qint64> gone(done.begin(), done.end());
    ids_.erase(
        std::remove_if(ids_.begin(), ids_.end(), [&](qint64 id) { return gone.contains(id); }),
        ids_.end());
    return done;
}

Job<Left_out_features> find_left_out_features(Service_request layer, Query query,
                                              QSet<qint64> arrived, QString id_field,
                                              QSet<qint64> present) {
    Left_out_features rest;
    rest.layer_ = layer.url();
    rest.id_field_ = id_field;
    present.unite(arrived);
    rest.ids_per_answer_ = arrived.size();

    query.setReturnGeometry(false);
    query.setReturnCountOnly(true);
    const Service_request count = query_request(layer, query).light();
    query.setReturnCountOnly(false);
    query.setReturnIdsOnly(true);
    const Service_request list = query_request(layer, query).light();
    try {
        if (arrived.isEmpty())
            throw Job_failure("The features have no ids.");
        const QVariantMap counted = co_await request_json(count);
        const qint64 left = counted["count"].toLongLong() - present.size();
        if (left > Left_out_features::most)
            throw too_many(left);
        const QVariantMap listed = co_await request_json(list);
        if (!listed.contains("objectIds"))
            throw Job_failure("The service does not list their ids.");
        for (const QVariant& id : listed["objectIds"].toList()) {
            if (!present.contains(id.toLongLong()))
                rest.ids_.append(id.toLongLong());
        }
        if (rest.ids_.size() > Left_out_features::most)
            throw too_many(rest.ids_.size());
    } catch (const Job_failure& failure) {
        if (failure.cause() != Job_failure::Cause::other)
            throw;
        rest.ids_.clear();
        warn_of_lack(layer.url(), failure.error().message());
    }
    co_return rest;
}

void warn_of_lack(const QUrl& layer, const QString& reason) {
    thread_local QSet<QString> told;
    const QString name = layer.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo);
    if (!told.contains(name))
        qWarning("The map lacks features of %s: %s", qUtf8Printable(name), qUtf8Printable(reason));
    told.insert(name);
}

void warn_of_left_out_features(const QByteArray& answer, const QUrl& asked) {
    if (Left_out_features::may_follow(answer))
        qWarning("There are more features than the service puts into one answer: %s",
                 qUtf8Printable(asked.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo)));
}

} // namespace VorlRuntimeQt
