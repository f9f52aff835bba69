/*
 * Drives the test FeatureService over HTTP, with bare requests and through Device, which downloads
 * a replica as a SQLite file and syncs it with the core's own geodatabase code. post() and ask()
 * carry the requests; Device adds the polling of jobs, the upload of local edits in parts and the
 * handling of the reply. The tests then compare what the device holds with what the service holds,
 * using lists that Device::contents() and contentsOf() build alike. Every case starts a fresh
 * FeatureService, so object ids and row counts can be fixed numbers.
 */
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/download_delta.h"
#include "core/geodatabase/sync/lost_parts.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geometry/model/point.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "testing/endurance.h"
#include "testing/feature_service/datasets.h"
#include "testing/feature_service/feature_service.h"
#include "testing/qt/json_literal.h"
#include "testing/temporary_folder.h"

#include <QHttpMultiPart>
#include <QNetworkReply>
#include <QtTest>

#include <random>

using namespace Testing;
using namespace Vorl_runtimecore;
using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;
using Parameters = QMap<QString, QString>;

namespace {

// Nothing if the connection fails.
QByteArray post(const QString& url, const Parameters& parameters = {},
                const QString& fileField = {}, const QByteArray& file = {}) {
    // Declared before the network manager, so the form outlives the reply that reads from it. The
    // reply is a child of the manager and goes with it on return.
    QHttpMultiPart form(QHttpMultiPart::FormDataType);
    const auto add = [&](const QString& disposition, const QByteArray& body) {
        QHttpPart part;
        part.setRawHeader("Content-Disposition", "form-data; name=" + disposition.toUtf8());
        part.setBody(body);
        form.append(part);
    };
    add("f", "json");
    for (const QString& name : parameters.keys())
        add(name, parameters[name].toUtf8());
    if (!fileField.isEmpty())
        add(fileField + "; filename=sent", file);
    QNetworkAccessManager network;
    QNetworkReply* reply = network.post(QNetworkRequest(url), &form);
    // wait() runs an event loop, without which the request would make no progress.
    QSignalSpy(reply, &QNetworkReply::finished).wait(60'000);
    return reply->error() ? QByteArray() : reply->readAll();
}

// A failed connection and a body that is not JSON both give a null document. Its members read as
// undefined, so callers see empty strings, zeros and false rather than an exception.
QJsonDocument ask(const QString& url, const Parameters& parameters = {},
                  const QString& fileField = {}, const QByteArray& file = {}) {
    return QJsonDocument::fromJson(post(url, parameters, fileField, file));
}

// A Device holds a replica, and syncs it through the core.
class Device {
public:
    Device(FeatureService& service, Parameters parameters) : m_url(service.url()) {
        // insert() replaces keys that exist already, so these four win over whatever a test passes
        // under the same names. The sync model, filters and spatial reference remain the test's
        // choice.
        parameters.insert({{"layers", "0,1,2"},
                           {"returnAttachments", "true"},
                           {"dataFormat", "sqlite"},
                           {"async", "true"}});
        // Assigned here rather than in the initializer list because download() uses m_folder and
        // m_files, which are declared after the cache and would not be constructed yet.
        cache =
            Map_renderer::Feature_cache::open(download(job("/createReplica", parameters)), false);
        // SQLite then no longer waits for the disk after each transaction. That risks the file
        // only in a power failure or system crash, which a throwaway replica can bear.
        cache->get_database()->execute_sql_("pragma synchronous = off");
    }

    std::shared_ptr<Geodatabase::Table> table(const std::string& name) const {
        return cache->get_database()->open<Geodatabase::Table>(name);
    }

    // Returns the rows that failed. With `answered` false it never learns the outcome.
    std::vector<Geodatabase::Sync_error> sync(const QString& direction = "bidirectional",
                                              bool answered = true) {
        const auto database = cache->get_database();
        // The request is built from the generations stored in the replica itself. As long as they
        // are not advanced, the next sync asks for the same span of changes again.
        Geodatabase::Sync_replica_info info = database->get_sync_replica_info();
        QVariantList layers;
        // Layer generations are sent along with the replica's own generation, whichever sync model
        // the replica has.
        for (const auto& dataset : info.datasets)
            layers.append(QVariantMap{{"id", int(dataset.layer_id)},
                                      {"serverGen", qint64(dataset.server_gen)}});
        Parameters parameters{{"replicaID", cache->guid_to_string(info.replica_id).c_str()},
                              {"replicaServerGen", QString::number(info.server_gen)},
                              {"syncLayers", Service::jsonText(layers)},
                              {"syncDirection", direction},
                              {"async", "true"}};
        // Without local changes no upload is made, and a bidirectional sync then only fetches.
        const bool uploads = direction != "download" && !database->get_changed_tables().empty();
        if (uploads)
            parameters["editsUploadId"] = upload(*database.database());
        const QJsonDocument status = job("/synchronizeReplica", parameters);
        // With `answered` false the job has still run to its end on the service. Only the device's
        // bookkeeping is skipped: no acknowledgement and no new generations, as if the connection
        // had been lost just before the reply.
        if (!answered || status["status"] != "Completed")
            return {};
        const bool has_delta = status["responseType"] == "vorlReplicaResponseTypeEdits";
        const std::string path = has_delta ? download(status) : "";
        // The check needs both the local changes and the delta, so it comes before the upload is
        // acknowledged and before the delta is applied. It matters only if this sync sent edits
        // and also fetched some.
        const bool is_delta_of_no_use =
            uploads && has_delta && direction != "upload" &&
            Geodatabase::deletes_parts_of_changed_rows(
                database.database(), Geodatabase::Database::open_database(path), {});
        if (uploads)
            database->acknowledge_upload();
        // The edits have arrived, but this delta is dropped. The stored generations have not
        // moved, so a second request fetches the changes anew. The recursion is one level deep at
        // most, because "download" never uploads and so cannot come back here.
        if (is_delta_of_no_use)
            return sync("download");
        if (has_delta) {
            auto errors = cache->sync_replica_database(path);
            // Two kinds of failure end up in one list: rows that could not be applied to the
            // device, and the service's verdicts on uploaded edits, which travel inside the delta.
            std::ranges::copy(database->get_data_changes_edit_results(
                                  Geodatabase::Database::open_database(path), true),
                              std::back_inserter(errors));
            return errors;
        }
        if (direction == "upload")
            return {}; // the generation told is of edits that have not come
        // Without a delta the status itself tells the new generations. The info is read again
        // because acknowledge_upload() may have run since the first reading.
        info = database->get_sync_replica_info();
        info.server_gen = status["replicaServerGen"].toInt();
        // A status without this array leaves the layers' generations as they were. Entries are
        // matched by layer id, not by position.
        for (const QJsonValue layer : status["layerServerGens"].toArray()) {
            for (auto& dataset : info.datasets) {
                if (dataset.layer_id == layer["id"].toInt())
                    dataset.server_gen = layer["serverGen"].toInt();
            }
        }
        database->update_sync_replica_info(info);
        return {};
    }

    // Each row's global id and text, sorted.
    QStringList contents(const std::string& name, const std::string& field) const {
        // The id leads each line, so after sorting two lists are equal exactly when the same rows
        // carry the same texts, whatever order the tables return them in.
        QStringList lines;
        for (Geodatabase::Cursor row = table(name)->query(); row.next();)
            lines.append(QString::fromStdString(
                cache->guid_to_string(row["GlobalID"].as<Geodatabase::Guid>()) +
                row[field].as<std::string>()));
        lines.sort();
        return lines;
    }

    std::shared_ptr<Map_renderer::Feature_cache> cache;

private:
    // Submits an asynchronous job and polls its status until it is no longer in progress. A
    // submission that is refused throws with the service's reply as the message. A job that fails
    // is returned like one that succeeds, so callers have to look at the status.
    QJsonDocument job(const QString& path, const Parameters& parameters) const {
        const QJsonDocument submitted = ask(m_url + path, parameters);
        if (!submitted["statusUrl"].isString())
            throw std::runtime_error(submitted.toJson().toStdString());
        QJsonDocument status;
        do
            status = ask(submitted["statusUrl"].toString());
        while (status["status"] == "InProgress");
        return status;
    }

    // The counter gives each file a name of its own. It is shared with upload(), whose delta must
    // not exist beforehand.
    std::string download(const QJsonDocument& status) {
        return m_folder.write(std::to_string(++m_files),
                              post(status["resultUrl"].toString()).toStdString());
    }

    QString upload(Geodatabase::Database& database) {
        const std::string path = m_folder.file(std::to_string(++m_files));
        // Closing the new delta database comes first, so that the file is complete when it is read
        // as plain bytes.
        database.close(
            database.create_delta_database(path, Geodatabase::Create_option::fail_existing, false));
        const QByteArray bytes = QByteArray::fromStdString(read_file(path));
        const QString id = ask(m_url + "/uploads/register")["item"]["itemID"].toString();
        const QString item = m_url + "/uploads/" + id;
        // The later part goes first on purpose: the service has to join them by the order in the
        // commit, not by arrival. A file of 12000 bytes is sent as bytes 5000 to 11999 under part
        // 2, then 0 to 4999 under part 1.
        ask(item + "/uploadPart", {{"partId", "2"}}, "file", bytes.mid(5000));
        ask(item + "/uploadPart", {{"partId", "1"}}, "file", bytes.left(5000));
        ask(item + "/commit", {{"parts", "1,2"}});
        return id;
    }

    QString m_url;
    Temporary_folder m_folder;
    int m_files = 0;
};

// The counterpart of Device::contents() for the service's rows. The format of the lines must stay
// the same in both, or every comparison fails. The fallback serves rows that spell the column
// "GLOBALID".
QStringList contentsOf(const QList<FeatureService::Row>& rows, const QString& field) {
    QStringList lines;
    for (const FeatureService::Row& row : rows)
        lines.append(row.value("GlobalID", row["GLOBALID"]).toString() + row[field].toString());
    lines.sort();
    return lines;
}

void attach(Device& device, std::int64_t id, const std::string& name) {
    Geodatabase::Attachment photo;
    photo.set_name(name);
    photo.set_type("image/jpeg");
    // The zero in the middle shows whether the data is carried as bytes; anything that treats it
    // as a C string would cut it to one byte.
    photo.set_data({1, 0, 2});
    device.table("Observations")->get_attachment_manager_()->add_attachment(id, photo);
}

// Makes one local edit. A quarter of the calls insert an observation, and so do all calls on an
// empty table. The others pick a row and, with equal chance, update it, delete it, attach a photo
// to it or add a visit to it. For a given generator state and table the result is the same, so a
// seed can be replayed.
void editAtRandom(Device& device, std::mt19937& random) {
    const auto observations = device.table("Observations");
    std::vector<std::pair<std::int64_t, Geodatabase::Guid>> rows;
    for (Geodatabase::Cursor row = observations->query(); row.next();)
        rows.emplace_back(row.get_id(), row["GlobalID"].as<Geodatabase::Guid>());
    const std::string text = std::to_string(random());
    if (rows.empty() || random() % 4 == 0)
        return void(observations->insert({{"Note", text}}));
    const auto [id, globalId] = rows[random() % rows.size()];
    switch (random() % 4) {
    case 0:
        return observations->update(id, {{"Note", text}});
    case 1:
        return observations->delete_rows({id});
    case 2:
        return attach(device, id, text);
    default:
        device.table("Visits")->insert({{"ObservationID", globalId}, {"Note", text}});
    }
}

} // namespace

class FeatureServiceTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test runs the slot of the same name without "_data" once for each row given here.
    void valuesTravelBothWays_data() {
        QTest::addColumn<QString>("model");
        QTest::newRow("per replica") << "perReplica";
        QTest::newRow("per layer") << "perLayer";
    }

    void valuesTravelBothWays() {
        QFETCH(QString, model);
        FeatureService service;
        service.setJobPolls(2);
        Device device(service, {{"syncModel", model}, {"replicaSR", "4326"}});
        // Polling stops at the first status that is not "InProgress", so three requests mean two
        // such answers and the final one.
        QCOMPARE(service.requestCount(Request::JobStatus), 3);
        QCOMPARE(device.cache->get_feature_sources().size(), 2u);
        QVERIFY(device.cache->get_database()->get_changed_tables().empty());

        const auto seen = Common::Date_time::from_unix_milliseconds(1'500'000'000'000);
        const auto observations = device.table("Observations");
        // The replica is in degrees (4326), so this point lies one degree east of the origin. The
        // service keeps metres and must get about 111319.49.
        const std::int64_t id =
            observations->insert({{"Note", "Größe"},
                                  {"Seen", seen},
                                  {"SHAPE", std::make_shared<Geometry::Point>(1, 0)}});
        QCOMPARE(id, 4);
        attach(device, id, "photo");
        // The three local edits meet different fates: the insert with its photo goes through, the
        // update of row 3 is refused by the rule below, and the deletion of row 2 takes its visits
        // along.
        observations->update(3, {{"Note", "bad"}});
        observations->delete_rows({2});
        service.refuseRows([](const auto& row) { return row["Note"] == "bad"; });
        // An edit without a "GlobalID" adds a row; one with it changes that row and needs to name
        // only the fields that differ.
        service.edit(FeatureService::Trails, {{"Name", "Ridge"}});
        service.edit(0, {{"GlobalID", service.rows(0)[0]["GlobalID"]}, {"Count", 77}});

        const auto errors = device.sync();
        QCOMPARE(errors.size(), 1u);
        QCOMPARE(errors[0].object_id, 3);
        QCOMPARE(errors[0].error_code, FeatureService::refusalCode);
        const FeatureService::Row added = service.rows(0, "Note = 'Größe'").value(0);
        QCOMPARE(added["Seen"].toLongLong(), 1'500'000'000'000);
        QVERIFY(qAbs(added["geometry"].toMap()["x"].toDouble() - 111319.49) < 0.01); // one degree
        QCOMPARE(service.attachments().last()["DATA"].toByteArray(), QByteArray("\1\0\2", 3));
        // Neither text may be left: "bad" was refused, and observation 2 was deleted.
        QCOMPARE(service.rows(0, "Note in ('bad', 'observation 2')").size(), 0);
        QCOMPARE(service.rows(FeatureService::Visits).size(), 0);
        QCOMPARE(device.contents("Trails", "Name"), contentsOf(service.rows(1), "Name"));
        Geodatabase::Cursor changed = observations->query({"", "Count = 77"});
        QVERIFY(changed.next());
        const Geodatabase::Row_value shape = changed["SHAPE"];
        // The first observation is at x = 1476100 metres, about 13.26 degrees. The service changed
        // only its count, yet the shape that comes with the delta must be in the replica's
        // reference.
        QVERIFY(qAbs(shape.get_geometry()->get_envelope_2D().xmin - 1476100 / 111319.49) < 1e-6);
    }

    // Two devices with different sync models edit and sync at random against one service, and in
    // the end all three must hold the same rows. The seeds are fixed, so a failure can be
    // repeated; endurance() raises their number.
    void replicasConverge() {
        for (unsigned seed = 1; seed <= 3u * endurance(); ++seed) {
            std::mt19937 random(seed);
            FeatureService service;
            Device devices[] = {{service, {{"syncModel", "perReplica"}}},
                                {service, {{"syncModel", "perLayer"}}}};
            for (int step = 0; step < 40; ++step) {
                Device& device = devices[random() % 2];
                editAtRandom(device, random);
                const QString directions[] = {"upload", "download", "bidirectional"};
                const QString direction = directions[random() % 3];
                // A third of the steps sync, and a third of those syncs never learn the outcome.
                // The service may then already have edits that the device has not acknowledged,
                // and later syncs must not end in doubled rows.
                if (random() % 3 == 0)
                    device.sync(direction, random() % 3 != 0);
            }
            // What belongs to a row that has come back follows it step by step.
            for (int turn = 0; turn < 8; ++turn)
                devices[turn % 2].sync();
            for (const Device& device : devices) {
                QCOMPARE(device.contents("Observations", "Note"),
                         contentsOf(service.rows(0), "Note"));
                QCOMPARE(device.contents("Visits", "Note"), contentsOf(service.rows(2), "Note"));
                QCOMPARE(device.contents("Observations__ATTACH", "ATT_NAME"),
                         contentsOf(service.attachments(), "ATT_NAME"));
            }
        }
    }

    void replicasKeepToTheirFilter() {
        FeatureService service;
        service.setReplicaPadding(5'000'000);
        // The first observation, at x = 1476100, lies 50 metres west of this extent, and the query
        // shuts out kind 3. That leaves the row of kind 2, which has no attachment.
        Device device(
            service, {{"geometry", "{'xmin':1476150,'ymin':0,'xmax':2e6,'ymax':8e6}"_json},
                      {"layerQueries", "{'0':{'queryOption':'useFilter','where':'Kind<3'}}"_json}});
        QCOMPARE(device.contents("Observations", "Note"),
                 contentsOf(service.rows(0, "Kind=2"), "Note"));
        QCOMPARE(device.table("Observations__ATTACH")->get_row_count(), 0);

        // Each edit moves one row across the filter: the second gets kind 3 and must leave the
        // replica, while the first moves to x = 1477000 and must enter it, bringing its
        // attachment.
        service.edit(0, {{"GlobalID", service.rows(0)[1]["GlobalID"]}, {"Kind", 3}});
        service.edit(0, {{"GlobalID", service.rows(0)[0]["GlobalID"]},
                         {"geometry", QVariantMap{{"x", 1477000}, {"y", 7086000}}}});
        device.sync();
        QCOMPARE(device.contents("Observations", "Note"),
                 contentsOf(service.rows(0, "Kind=1"), "Note"));
        QCOMPARE(device.table("Observations__ATTACH")->get_row_count(), 1);
    }

    void copiesAreRegisteredAndUnregistered() {
        FeatureService service;
        const Device device(service, {});
        const QString original = service.replicaIds().value(0);
        const QString options =
            QString("{'registerExistingData':{'refReplicaId':'%1','refReplicaServerGen':3}}"_json);
        // Without "async" the reply names the result's URL at once, and without "dataFormat" the
        // result is JSON, which ask() can read directly.
        const QJsonDocument copy = ask(ask(service.url() + "/createReplica",
                                           {{"replicaOptions", options.arg(original)}})["URL"]
                                           .toString());
        QCOMPARE(copy["replicaServerGen"].toInt(), 3);
        const QString unregister = service.url() + "/unRegisterReplica";
        QVERIFY(ask(unregister, {{"replicaID", original}})["success"].toBool());
        // Unregistering the same replica a second time is an error, and the copy must survive the
        // removal of its original.
        QVERIFY(ask(unregister, {{"replicaID", original}})["error"].isObject());
        QCOMPARE(service.replicaIds(), QStringList(copy["replicaID"].toString()));
    }

    void layersAreQueriedAndEdited() {
        FeatureService service;
        const QString layer = service.url(0);
        const QJsonDocument edited =
            ask(layer + "/applyEdits",
                {{"adds", "[{'attributes':{'Note':'new'},'geometry':{'x':5,'y':6}}]"_json},
                 {"updates", "[{'attributes':{'OBJECTID':2,'Count':9}}]"_json},
                 {"deletes", "3,8"}});
        QCOMPARE(edited["addResults"][0]["objectId"].toInt(), 4);
        // Compared with an explicit false, because toBool() would also give false for a missing
        // member. Row 8 does not exist, so its deletion is the one that fails.
        QCOMPARE(edited["deleteResults"][1]["success"], QJsonValue(false));

        const auto idsOf = [&](Parameters parameters) {
            parameters["returnIdsOnly"] = "true";
            return QJsonDocument(ask(layer + "/query", parameters)["objectIds"].toArray())
                .toJson(QJsonDocument::Compact);
        };
        // The conditions are joined by "and": the where clause matches rows 1 and 2, the ids allow
        // 2 and 4, and only 2 passes both.
        QCOMPARE(idsOf({{"where", "Count = 9 or Kind = 1"}, {"objectIds", "2,4"}}), "[2]");
        // The extent is in degrees, the rows in metres. One degree is some 111 km, so the new
        // point at (5, 6) metres is inside, and the others, over 1400 km to the east, are not.
        QCOMPARE(
            idsOf({{"geometry", "{'xmin':0,'ymin':0,'xmax':1,'ymax':1}"_json}, {"inSR", "4326"}}),
            "[4]");
        service.setRowLimit(2);
        const QJsonDocument limited = ask(layer + "/query", {{"outFields", "*"}});
        QCOMPARE(limited["features"].toArray().size(), 2);
        QCOMPARE(limited["features"][1]["geometry"]["x"].toInt(), 1476200);
        // The limit caps the features returned but not the count: rows 1, 2 and 4 remain after the
        // edits.
        QCOMPARE(ask(layer + "/query", {{"returnCountOnly", "true"}})["count"].toInt(), 3);
        const QJsonDocument related =
            ask(layer + "/queryRelatedRecords", {{"objectIds", "1,2"}, {"relationshipId", "0"}});
        QCOMPARE(
            related["relatedRecordGroups"][0]["relatedRecords"][1]["attributes"]["Note"].toString(),
            "second");

        ask(layer + "/2/addAttachment", {}, "attachment", "old");
        // The new attachment has id 2 as the data already holds one. Replacing "old" by "newer"
        // changes the size from 3 to 5 bytes and keeps the id.
        ask(layer + "/2/updateAttachment", {{"attachmentId", "2"}}, "attachment", "newer");
        QCOMPARE(ask(layer + "/2/attachments")["attachmentInfos"][0]["size"].toInt(), 5);
        QCOMPARE(post(layer + "/2/attachments/2"), "newer");
        // Attachment 1 belongs to another observation, so naming it under observation 2 must not
        // delete it.
        ask(layer + "/2/deleteAttachments", {{"attachmentIds", "1,2"}});
        QCOMPARE(contentsOf(service.attachments(), "ATT_NAME").filter("girth").size(), 1);
        QCOMPARE(service.attachments().size(), 1);
    }

    void troublesComeBeforeOrAfterTheEffect() {
        for (const auto kind : {Trouble::Refuse, Trouble::LoginPage, Trouble::CutBody}) {
            for (const auto moment : {Trouble::Before, Trouble::After}) {
                FeatureService service;
                service.chooseTroubles([&](Request, const auto&) { return Trouble{kind, moment}; });
                QVERIFY(
                    !post(service.url(0) + "/applyEdits", {{"deletes", "1"}}).contains("Results"));
                // A cut body takes effect at either moment, whereas the other two kinds prevent
                // the deletion if they come before it. Three rows minus the deleted one leave 2.
                QCOMPARE(service.rows(0).size(),
                         moment == Trouble::After || kind == Trouble::CutBody ? 2 : 3);
            }
        }
    }

    void tokensAreChecked() {
        FeatureService service;
        service.requireLogin("ann", "word");
        // Code 499 answers a request without a token, 498 one whose token is no longer valid. The
        // info page that names the token service must be readable without a login.
        QCOMPARE(ask(service.url())["error"]["code"].toInt(), 499);
        const QString issuer =
            ask(service.server().url("/site/rest/info").toString())["authInfo"]["tokenServicesUrl"]
                .toString();
        QVERIFY(ask(issuer, {{"username", "ann"}, {"password", "x"}})["error"].isObject());
        const QString token =
            ask(issuer, {{"username", "ann"}, {"password", "word"}})["token"].toString();
        QVERIFY(ask(service.url(), {{"token", token}})["syncEnabled"].toBool());
        service.expireTokens();
        QCOMPARE(ask(service.url(), {{"token", token}})["error"]["code"].toInt(), 498);
    }
};

QTEST_GUILESS_MAIN(FeatureServiceTest)
#include "tst_feature_service.moc"
