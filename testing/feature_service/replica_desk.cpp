/*
 * Takes uploads in parts, writes replicas as files, exchanges edits with their clients and reports
 * on jobs. An upload is registered, filled and committed, in that order, before synchronize can
 * import it. Each replica holds one SQL condition per dataset, which decides the rows that belong
 * to it. Server generations link one sync to the next: a reply names the generation that the
 * client has reached, and the client sends it back to get what is newer. createReplica and
 * synchronize hand their outcome to submit, which gives it at once or keeps it for jobStatus.
 */
#include "testing/feature_service/replica_desk.h"

#include "testing/feature_service/layer_requests.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFile>

namespace Testing::Service {
namespace {

QVariant jsonParameter(const HttpRequest& request, const QString& name) {
    const QString text = request.parameter(name);
    // An invalid QVariant stands for an empty parameter. toMap and toList make empty containers of
    // it, so most callers need no check, and isValid still tells that nothing was sent.
    return text.isEmpty() ? QVariant() : parseJson(text);
}

QString ofParentsIn(const Replica& replica, const Dataset& child) {
    const auto parents = replica.conditions.find(&parentsOf(child));
    // The condition of the parents must already be in the replica. If it is missing, "0" selects
    // no rows at all.
    if (parents == replica.conditions.end())
        return "0";
    return child.parentKey + " in (select GlobalID from " + parentsOf(child).name + " where " +
           parents->second + ')';
}

QString layerCondition(const Dataset& layer, const Replica& replica, const HttpRequest& request) {
    const QVariantMap query =
        jsonParameter(request, "layerQueries").toMap().value(QString::number(layer.layer)).toMap();
    // "all" is decided first and leaves out both the where text and the area.
    if (query["queryOption"] == "all")
        return "1";
    // "none" selects no rows for the layer itself. With includeRelated, a layer that has a parent
    // still gets the children of the parents that are in the replica.
    if (query["queryOption"] == "none")
        return query["includeRelated"].toBool() && !layer.parentKey.isEmpty()
                   ? ofParentsIn(replica, layer)
                   : "0";
    QStringList parts;
    if (!query["where"].toString().isEmpty())
        parts.append(query["where"].toString());
    const QVariant area = jsonParameter(request, "geometry");
    // The area counts unless useGeometry is sent as false, and only for layers with shapes, as
    // other tables have nothing to compare with it.
    if (area.isValid() && layer.hasShapes() && query.value("useGeometry", true).toBool())
        parts.append(RowStore::meets(area, wkidParameter(request, "inSR")));
    return parts.isEmpty() ? "1" : '(' + parts.join(") and (") + ')';
}

Replica replicaAskedFor(const HttpRequest& request) {
    const QString name = request.parameter("replicaName");
    Replica replica{newGlobalId(),
                    name.isEmpty() ? "Field work" : name,
                    request.parameter("syncModel") == "perLayer",
                    wkidParameter(request, "replicaSR"),
                    {}};
    // The set drops repeated ids and sorts by address. layerCondition may read the parents'
    // condition through ofParentsIn, so the loop over it needs parents to come before their
    // children.
    std::set<const Dataset*> layers;
    for (const QString& id : request.parameter("layers").split(',', Qt::SkipEmptyParts))
        layers.insert(&layerDataset(id.toInt()));
    if (layers.empty())
        throw Failure(400, "The request names no layers.");
    for (const Dataset* layer : layers) {
        const QString condition = layerCondition(*layer, replica, request);
        replica.conditions[layer] = condition;
    }
    // This follows the loop because it reads the finished condition of the observations. If that
    // is "1", all attachments belong to the replica too and the subquery is not needed.
    if (request.parameter("returnAttachments") == "true" && layers.contains(&observations()))
        replica.conditions[&attachmentDataset()] = replica.conditions[&observations()] == "1"
                                                       ? "1"
                                                       : ofParentsIn(replica, attachmentDataset());
    return replica;
}

// `entries` are those of the layers; a layer and its attachments may each have one.
std::map<int, LayerProgress> progressOf(const Replica& replica, const QVariant& replicaGeneration,
                                        const QVariantList& entries, qint64 latest) {
    std::map<int, LayerProgress> layers;
    const auto note = [&](int layer, const QVariant& generation, bool downloads) {
        // With a latest generation of 7, the numbers 1 to 7 pass and 8 is refused. A missing
        // number reads as 0 and is refused as well.
        if (generation.toLongLong() < 1 || generation.toLongLong() > latest)
            throw Failure(400, "There is no server generation " + generation.toString());
        // try_emplace keeps the first entry of a layer, so a second one for the same id is checked
        // but changes nothing.
        layers.try_emplace(layer, LayerProgress{generation.toLongLong(), downloads});
    };
    // A replica that syncs as a whole uses its one generation for every dataset, and the entries
    // are not read. One that syncs per layer uses only the entries, so a layer without an entry
    // takes no part in this sync.
    for (const auto& [dataset, condition] : replica.conditions) {
        if (!replica.perLayer)
            note(dataset->layer, replicaGeneration, true);
    }
    for (const QVariant& element : replica.perLayer ? entries : QVariantList()) {
        const QVariantMap entry = element.toMap();
        // Only "upload" turns the download off; a missing direction leaves it on.
        note(entry["id"].toInt(), entry["serverGen"], entry["syncDirection"] != "upload");
    }
    // Later steps read the first element of this map, so it must not be returned empty.
    if (layers.empty())
        throw Failure(400, "The request has no server generations.");
    return layers;
}

QVariantMap replicaState(const Replica& replica, const std::map<int, LayerProgress>& layers,
                         const RowStore& store) {
    QVariantMap state{{"replicaID", replica.id}, {"replicaName", replica.name}};
    QVariantList generations;
    for (const auto& [id, layer] : layers)
        generations.append(
            QVariantMap{{"id", id}, {"serverGen", layer.generationAfterSync(store)}});
    // A replica that syncs as a whole has a single number, taken from the first layer, so `layers`
    // must not be empty then.
    if (replica.perLayer)
        state["layerServerGens"] = generations;
    else
        state["replicaServerGen"] = layers.begin()->second.generationAfterSync(store);
    return state;
}

} // namespace

QString ReplicaDesk::pathOf(const QString& name) const {
    return QString::fromStdString(m_folder.file(name.toStdString()));
}

QString ReplicaDesk::resultFile(const QString& name) const {
    if (!QFile::exists(pathOf(name)))
        throw Failure(404, "There is no file " + name);
    return pathOf(name);
}

ReplicaDesk::Upload& ReplicaDesk::upload(const QString& id) {
    // Looks first, since operator[] would add an empty upload under an unknown id.
    if (!m_uploads.contains(id))
        throw Failure(400, "There is no upload " + id);
    return m_uploads[id];
}

QVariantMap ReplicaDesk::uploadReply(const QString& id) {
    return {{"success", true},
            {"item", QVariantMap{{"itemID", id},
                                 {"itemName", upload(id).name},
                                 {"committed", upload(id).committed}}}};
}

QVariantMap ReplicaDesk::registerUpload(const HttpRequest& request) {
    const QString id = newName("upload");
    m_uploads[id] = {request.parameter("itemName")};
    return uploadReply(id);
}

QVariantMap ReplicaDesk::uploadPart(const QString& uploadId, const HttpRequest& request) {
    const int part = request.parameter("partId").toInt();
    // A partId that is no number reads as 0 and is refused with those below 1. A committed upload
    // takes no more parts, because its file is already joined.
    if (upload(uploadId).committed || part < 1 || !request.files.contains("file"))
        throw Failure(400, "The upload takes no such part.");
    const QByteArray content = request.files["file"].content;
    // Each part is a file of its own, such as upload5_2 for part 2 of upload5, so the parts may
    // arrive in any order.
    m_folder.write(uploadId.toStdString() + '_' + std::to_string(part),
                   {content.data(), std::size_t(content.size())});
    return uploadReply(uploadId);
}

QVariantMap ReplicaDesk::commitUpload(const QString& uploadId, const HttpRequest& request) {
    // A repeated commit gets the same reply and must stop here, as the first one has removed the
    // parts.
    if (upload(uploadId).committed)
        return uploadReply(uploadId);
    QFile whole(pathOf(uploadId));
    QCryptographicHash digest(QCryptographicHash::Md5);
    if (!whole.open(QIODevice::WriteOnly))
        throw Failure(500, whole.errorString());
    // The order in the request decides how the parts are joined, not the order in which they came.
    for (const QString& number : request.parameter("parts").split(',', Qt::SkipEmptyParts)) {
        QFile part(pathOf(uploadId + '_' + QString::number(number.toInt())));
        if (!part.open(QIODevice::ReadOnly))
            throw Failure(400, "The upload has no part " + number);
        const QByteArray content = part.readAll();
        digest.addData(content);
        // Flushing brings out a failed write while the part still exists; only after that is the
        // part removed.
        if (whole.write(content) != content.size() || !whole.flush())
            throw Failure(500, whole.errorString());
        part.remove();
    }
    const QString checksum = request.parameter("checksum");
    // Only a null checksum skips the comparison. toHex gives lower-case digits and the comparison
    // minds the case, so the client must send lower case too.
    if (!checksum.isNull() && checksum != digest.result().toHex())
        throw Failure(400, "The checksum is wrong.");
    // Set last, so that an upload which failed above does not count as committed.
    upload(uploadId).committed = true;
    return uploadReply(uploadId);
}

Replica& ReplicaDesk::replica(const QString& id) {
    // Lookups use upper case, so a client may send the id in either case. This works only while
    // the replicas are stored under upper-case ids.
    if (!m_replicas.contains(id.toUpper()))
        throw Failure(400, "There is no replica " + id);
    return m_replicas[id.toUpper()];
}

QVariantMap ReplicaDesk::createReplica(const HttpRequest& request, int rowLimit) {
    const QVariantMap options = jsonParameter(request, "replicaOptions").toMap();
    // The client already has the data here, so no file of rows is written and the format does not
    // matter.
    if (options.contains("registerExistingData"))
        return registerCopy(options["registerExistingData"].toMap());
    if (request.parameter("dataFormat") != "sqlite")
        throw Failure(400, "Replicas come only as sqlite.");

    const Replica made = replicaAskedFor(request);
    const QString file = newName("replica") + ".geodatabase";
    // A missing time, or text that is no number, reads as 0, and the current time is used instead.
    const qint64 clientTime = request.parameter("clientTime").toLongLong();
    writeReplica(pathOf(file).toStdString(), m_store, made,
                 {m_url, clientTime > 0 ? clientTime : QDateTime::currentMSecsSinceEpoch(),
                  rowLimit, padding});
    // The replica becomes known only after its file is written; if writing throws, none is left
    // behind.
    m_replicas[made.id] = made;

    std::map<int, LayerProgress> layers;
    for (const auto& [dataset, condition] : made.conditions)
        layers[dataset->layer].downloads = true;
    QVariantMap outcome = replicaState(made, layers, m_store);
    outcome.insert({{"status", "Completed"},
                    {"responseType", "vorlReplicaResponseTypeData"},
                    {"resultUrl", urlOf(file)}});
    return submit(request, outcome);
}

QVariantMap ReplicaDesk::registerCopy(const QVariantMap& reference) {
    // This is a copy, so the new id and what follows leave the replica it refers to as it was.
    Replica copy = replica(reference["refReplicaId"].toString());
    copy.id = newGlobalId();
    auto layers = progressOf(copy, reference["refReplicaServerGen"],
                             reference["refLayerServerGens"].toList(), m_store.generation());
    // Without a download, each layer keeps the generation that the reference had. The next sync of
    // the copy then starts from there.
    for (auto& [id, layer] : layers)
        layer.downloads = false;
    m_replicas[copy.id] = copy;
    const QString file = newName("registration") + ".json";
    m_folder.write(file.toStdString(), jsonText(replicaState(copy, layers, m_store)).toStdString());
    return {{"responseType", "vorlReplicaResponseTypeInfo"}, {"URL", urlOf(file)}};
}

Import ReplicaDesk::importUpload(const QString& id, const Replica& replica) {
    Upload& sent = upload(id);
    if (!sent.committed)
        throw Failure(400, "The upload is not committed.");
    // An upload is imported once and its result kept. A sync repeated with the same upload gets
    // the same verdicts, without storing the edits twice or needing the file, which is gone by
    // then. If the import throws, nothing is kept and the file stays.
    if (!sent.import) {
        sent.import = importDelta(pathOf(id).toStdString(), m_store, replica);
        QFile::remove(pathOf(id));
    }
    return *sent.import;
}

QVariantMap ReplicaDesk::synchronize(const HttpRequest& request) {
    Replica& synced = replica(request.parameter("replicaID"));
    // The generations are checked before the import, so a wrong one is refused before any edit is
    // stored.
    auto layers = progressOf(synced, request.parameter("replicaServerGen"),
                             jsonParameter(request, "syncLayers").toList(), m_store.generation());
    const bool onlyUploads = request.parameter("syncDirection") == "upload";
    // One that is not downloaded keeps its generation, or it would miss what is newer for good.
    for (auto& [id, layer] : layers)
        layer.downloads &= !onlyUploads;

    const QString uploadId = request.parameter("editsUploadId");
    const Import import = uploadId.isEmpty() ? Import() : importUpload(uploadId, synced);
    std::map<int, LayerProgress> told; // all of the latest generation, whatever was downloaded
    for (const auto& [dataset, condition] : synced.conditions)
        told[dataset->layer].downloads = true;
    // Comes after the import, so that the generation told to the client includes its own edits.
    QVariantMap outcome = replicaState(synced, told, m_store);
    // Refusals show in the status only when nothing is downloaded. Otherwise the verdicts travel
    // in the delta, which writeDelta reports as worth sending if there are any.
    outcome["status"] = onlyUploads && import.hasRefusals() ? "CompletedWithErrors" : "Completed";
    outcome["responseType"] = "vorlReplicaResponseTypeNoEdits";
    const QString file = newName("delta") + ".geodatabase";
    // The reply stands as one without edits until writeDelta finds something to send; the insert
    // then replaces its responseType. For a mere upload, no delta is written.
    if (!onlyUploads &&
        writeDelta(pathOf(file).toStdString(), m_store, synced, layers, import, sendsSnapshots))
        outcome.insert(
            {{"responseType", "vorlReplicaResponseTypeEdits"}, {"resultUrl", urlOf(file)}});
    return submit(request, outcome);
}

QVariantMap ReplicaDesk::unregister(const HttpRequest& request) {
    // The id is copied first: replica gives a reference into m_replicas, and the key passed to
    // remove must not die with the entry.
    m_replicas.remove(QString(replica(request.parameter("replicaID")).id));
    return {{"success", true}};
}

QVariantMap ReplicaDesk::submit(const HttpRequest& request, QVariantMap outcome) {
    if (request.parameter("async") != "true")
        return outcome;
    const QString id = newName("job");
    outcome["submissionTime"] = outcome["lastUpdatedTime"] = QDateTime::currentMSecsSinceEpoch();
    // jobPolls is copied into the job, so a later change of it affects only new jobs.
    m_jobs[id] = {jobPolls, outcome};
    return {{"statusUrl", m_url + "/jobs/" + id}};
}

QVariantMap ReplicaDesk::jobStatus(const QString& jobId) {
    if (!m_jobs.contains(jobId))
        throw Failure(404, "There is no job " + jobId);
    Job& job = m_jobs[jobId];
    // With jobPolls at 2, two calls report progress and the third gives the outcome. The job is
    // kept, so later calls give the outcome again.
    if (job.pollsLeft == 0)
        return job.outcome;
    --job.pollsLeft;
    return {{"status", "InProgress"},
            {"replicaName", job.outcome["replicaName"]},
            {"submissionTime", job.outcome["submissionTime"]}};
}

} // namespace Testing::Service
