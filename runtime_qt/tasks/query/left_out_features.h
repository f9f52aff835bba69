#pragma once

#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/tasks/query/query.h"

#include <QSet>

namespace VorlRuntimeQt {

// A service puts only so many features into one answer, and says so if it has left some out. A map
// would lack them without a word, so whoever fills one asks on, by their ids:
//
//     QByteArray answer = co_await ask(query);
//     const auto arrived = co_await on_pool(read_ids_if_cut, answer, "FID");
//     if (!arrived)
//         co_return;
//     Left_out_features rest = co_await find_left_out_features(layer, query, *arrived, "FID", {});
//     while (!rest.is_empty()) {
//         answer = co_await ask(rest.next(query));
//         rest.note(answer);
//     }
class Left_out_features {
public:
    // Whoever looks at more has to come closer.
    static constexpr int most = 20'000;

    // Whether an answer may have left out any. `read_ids_if_cut` looks closely.
    static bool may_follow(const QByteArray& answer);

    bool is_empty() const { return ids_.empty(); }
    const QList<qint64>& ids() const { return ids_; }

    // The same query for as many of them as fit into one answer.
    Query next(Query query) const;
    // Takes the answer to that, and gives the ids that are done with.
    QList<qint64> note(const QByteArray& answer);

private:
    friend Job<Left_out_features> find_left_out_features(Service_request, Query, QSet<qint64>,
                                                         QString, QSet<qint64>);

    QUrl layer_;
    QString id_field_;
    QList<qint64> ids_;
    int ids_per_answer_ = 0;
};

// The ids of the features in an answer that has left out others. Nothing for any other answer.
std::optional<QSet<qint64>> read_ids_if_cut(QByteArray answer, QString id_field);

// What the query finds beside those that have `arrived` with its answer, or are `present` already.
// If they are too many, or the service cannot tell, there are none, and a line in the log.
Job<Left_out_features> find_left_out_features(Service_request layer, Query query,
                                              QSet<qint64> arrived, QString id_field,
                                              QSet<qint64> present);

// A line in the log, once for each layer: a map that is moved would say it each time.
void warn_of_lack(const QUrl& layer, const QString& reason);

// For a caller who gets this one answer and no more: a line in the log if it lacks any.
void warn_of_left_out_features(const QByteArray& answer, const QUrl& asked);

} // namespace VorlRuntimeQt
