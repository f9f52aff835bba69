#pragma once

#include "testing/feature_service/replica_files.h"
#include "testing/qt/http_request.h"
#include "testing/temporary_folder.h"

namespace Testing::Service {

// A ReplicaDesk answers the requests for uploads, replicas and jobs. Each gives the JSON of its
// reply, or throws. A job's work is done when it is submitted; only its status takes its time.
class ReplicaDesk {
public:
    ReplicaDesk(RowStore& store, QString serviceUrl)
        : m_store(store), m_url(std::move(serviceUrl)) {}

    QVariantMap registerUpload(const HttpRequest& request);
    QVariantMap uploadPart(const QString& uploadId, const HttpRequest& request);
    QVariantMap commitUpload(const QString& uploadId, const HttpRequest& request);

    QVariantMap createReplica(const HttpRequest& request, int rowLimit);
    QVariantMap synchronize(const HttpRequest& request);
    QVariantMap unregister(const HttpRequest& request);
    QVariantMap jobStatus(const QString& jobId);

    // The path of a file that a result's URL names.
    QString resultFile(const QString& name) const;

    QStringList replicaIds() const { return m_replicas.keys(); }

    int jobPolls = 0;
    qint64 padding = 0;
    bool sendsSnapshots = false;

private:
    struct Upload {
        QString name;
        bool committed = false;
        std::optional<Import> import = {};
    };

    struct Job {
        int pollsLeft;
        QVariantMap outcome;
    };

    Upload& upload(const QString& id);
    QVariantMap uploadReply(const QString& id);
    Replica& replica(const QString& id);
    QVariantMap registerCopy(const QVariantMap& reference);
    Import importUpload(const QString& id, const Replica& replica);
    QVariantMap submit(const HttpRequest& request, QVariantMap outcome);

    QString newName(const QString& prefix) { return prefix + QString::number(++m_names); }
    QString pathOf(const QString& name) const;
    QString urlOf(const QString& name) const { return m_url + "/replicaFiles/" + name; }

    RowStore& m_store;
    QString m_url;
    Temporary_folder m_folder;
    int m_names = 0;
    QMap<QString, Upload> m_uploads;
    QMap<QString, Replica> m_replicas;
    QMap<QString, Job> m_jobs;
};

} // namespace Testing::Service
