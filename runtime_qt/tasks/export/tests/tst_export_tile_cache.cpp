/*
 * Runs exports against a scripted server and checks the signals, the files on disk and the
 * requests that arrived. Before each test, init sets up an empty folder and a service whose job
 * succeeds at the first poll and whose output is one package; a test then changes the answers it
 * is about. Exports go through exported, which waits for a signal and gives the path or the errors
 * as a string. Where an export has to die midway, the program starts itself as a child process,
 * and main runs a single export there.
 */
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/tasks/export/export_tile_cache_task.h"
#include "testing/qt/json_literal.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/file_utility.h"

#include <QProcess>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QtTest>

using namespace VorlRuntimeQt;
using namespace Testing;
using namespace std::chrono_literals;

namespace {

const Envelope town(1470000, 7080000, 1480000, 7090000, SpatialReference(3857));
// Levels 1 and 2 of the four that serve offers. Parent and child process export with the same
// parameters, so they find the same record.
const ExportTileCacheParameters twoLevels(town, 1, 2, true);

HttpReply jobReply(const QByteArray& status, const QByteArray& more = {}) {
    return jsonReply("{'jobId':'j1','jobStatus':'vorlJob"_json + status + "'"_json + more + '}');
}

// The path that the export ends with, or its errors behind "error: ".
QString exported(ExportTileCacheTask& task, const ExportTileCacheParameters& parameters,
                 const QString& path) {
    QSignalSpy completions(&task, &ExportTileCacheTask::exportTileCacheComplete);
    // The common error signal is enough: exportFailed comes with it, and counting both would make
    // two outcomes of one.
    QSignalSpy errors(&task, &ExportTileCacheTask::exportTileCacheError);
    task.setPollingInterval(1ms);
    task.exportTileCache(parameters, path);
    if (!QTest::qWaitFor([&] { return completions.size() + errors.size() > 0; }, 30000))
        return "no outcome";
    // A little more time in the event loop gives a second signal the chance to arrive and be
    // counted.
    QTest::qWait(1);
    if (completions.size() + errors.size() > 1)
        return "several outcomes";
    return errors.isEmpty() ? completions[0][0].toString()
                            : "error: " + errors[0][0].toStringList().join('|');
}

} // namespace

class TestExportTileCache : public QObject {
    Q_OBJECT

    ScriptedServer server;
    // The emplace in init destroys the former folder object, which removes its files, so no record
    // of one test reaches the next.
    std::optional<QTemporaryDir> folder;
    // 10 bytes times 30,000 make 300,000. It starts with "PK", as the download demands of a
    // package, and is long enough to be interrupted after 100,000.
    const QByteArray package = QByteArray("PK23456789").repeated(30000);

    QString url(const QString& path = "/map") const { return server.url(path).toString(); }
    QString target() const { return folder->filePath("town.tpk"); }
    // Hidden entries count too, so a forgotten record or staging folder shows up here.
    QStringList leftOver() const {
        return QDir(folder->path())
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }
    // A new task has no levels, credentials or recovery folder from earlier exports, so whatever
    // is taken up comes from the disk.
    QString exportedAnew(const ExportTileCacheParameters& parameters = twoLevels,
                         const QString& service = "/map") {
        ExportTileCacheTask task(url(service));
        return exported(task, parameters, target());
    }

    // Each service gives its job the id j1, so only the URL keeps the jobs of two services apart.
    void serve(const QString& service, const QString& output) {
        server.answer(
            service,
            jsonReply(
                "{'tileInfo':{'lods':["
                "{'level':0,'scale':591657527.591555},{'level':1,'scale':295828763.795777},"
                "{'level':2,'scale':147914381.897889},{'level':3,'scale':73957190.948944}]}}"_json));
        server.answer("POST " + service + "/exportTiles/submitJob", jobReply("Submitted"));
        server.answer(service + "/exportTiles/jobs/j1", jobReply("Succeeded"));
        server.answer(
            service + "/exportTiles/jobs/j1/results/out_service_url",
            jsonReply("{'dataType':'GPString','value':'"_json + output.toUtf8() + "'}"_json));
    }

    void list(const QString& path, const QStringList& files, const QStringList& folders = {}) {
        const auto entries = [&](const QStringList& names) {
            QJsonArray array;
            for (const QString& name : names)
                array.append(QJsonObject{{"name", name}, {"url", url(path + '/' + name)}});
            return array;
        };
        const QJsonObject listing{{"files", entries(files)}, {"folders", entries(folders)}};
        server.answer(path, jsonReply(QJsonDocument(listing).toJson()));
    }

    // With ranges. A whole body meets `trouble`, a cut or a stall, after 100,000 bytes.
    void servePackage(std::optional<int> HttpReply::*trouble = nullptr) {
        server.answerWith("/out/a.tpk", [this, trouble](const HttpRequest& request) {
            HttpReply reply{.headers = {{"ETag", "\"1\""}, {"Accept-Ranges", "none"}},
                            .body = package};
            // For "bytes=100000-" this leaves 100000, and the reply is a 206 with bytes
            // 100000-299999/300000. Without the header the number is 0 and the whole body is sent.
            // Only a whole body meets the trouble, so a resumed download gets through.
            if (const int start = request.headers["range"].mid(6).remove('-').toInt()) {
                reply.status = 206;
                reply.body = package.mid(start);
                reply.headers.push_back({"Content-Range", QString("bytes %1-%2/%3")
                                                              .arg(start)
                                                              .arg(package.size() - 1)
                                                              .arg(package.size())
                                                              .toUtf8()});
            } else if (trouble) {
                reply.*trouble = 100000;
            }
            return reply;
        });
    }

    qint64 gatheredBytes() const {
        QDirIterator parts(folder->path(), {"*.part"}, QDir::Files, QDirIterator::Subdirectories);
        return parts.hasNext() ? QFileInfo(parts.next()).size() : 0;
    }

private slots:
    void init() {
        folder.emplace();
        server.reset();
        serve("/map", url("/out"));
        list("/out", {"a.tpk"});
        servePackage();
    }

    void exportsAfterPollsThatGetLost() {
        server.answerInTurn("/map/exportTiles/jobs/j1", {{.status = 503},
                                                         jobReply("Waiting"),
                                                         {.body = "<html>"},
                                                         jobReply("Executing"),
                                                         jobReply("Succeeded")});
        FileUtility::writeFile(target(), "older");
        ExportTileCacheTask task(url());
        QList<JobStatus> seen;
        connect(&task, &ExportTileCacheTask::tileCacheJobStatus,
                [&](const ExportTileCacheStatus& status) { seen.append(status.status()); });

        QCOMPARE(exported(task, twoLevels, target()), target());
        QCOMPARE(FileUtility::readFile(target()), package);
        QCOMPARE(leftOver(), QStringList{"town.tpk"});
        // Waiting is missing because it answers the first poll, which sends no signal. The 503 and
        // the HTML are lost polls, which are repeated without a word to the caller.
        QVERIFY(seen == QList({JobStatus::Submitted, JobStatus::Executing, JobStatus::Succeeded}));

        const auto query = server.requests("/map/exportTiles/submitJob").at(0).query;
        QCOMPARE(query["levels"] + query["exportBy"] + query["tile_package"], "1;2levelIdtrue");
        const auto area = QJsonDocument::fromJson(query["area_of_interest"].toUtf8());
        // The corner with the least x and the greatest y, 1470000 and 7090000, lies at about 13.2
        // and 53.6 degrees. The tolerance of 1e-7 degrees is about a centimetre on the ground.
        const QJsonValue upperLeft = area["features"][0]["geometry"]["rings"][0][0];
        // By the formulas of the spherical Mercator projection.
        QVERIFY(std::abs(upperLeft[0].toDouble() - qRadiansToDegrees(1470000 / 6378137.)) < 1e-7);
        QVERIFY(std::abs(upperLeft[1].toDouble() -
                         qRadiansToDegrees(std::atan(std::sinh(7090000 / 6378137.)))) < 1e-7);
    }

    void scalesIncludeTheLevelsTheyCameFrom() {
        ExportTileCacheParameters copy;
        // The second scale, 147914381.9, is 0.002 above that of level 2, 147914381.897889. An
        // exact comparison would lose the level, so the range needs some tolerance.
        copy.fromJson(
            ExportTileCacheParameters(town, 295828763.795777, 147914381.9, true).toJson());
        QCOMPARE(exportedAnew(copy), target());
        QCOMPARE(server.requests("*/submitJob").at(0).query["levels"],
                 "295828763.795777;147914381.897889");
    }

    void refusesWhatWouldExportEverything() {
        const Point point(1, 2, SpatialReference(4326));
        // In turn: nothing at all, a point, which has no area, an envelope without a spatial
        // reference, and levels that the service lacks. Each has to fail before a job is
        // submitted.
        for (const ExportTileCacheParameters& parameters :
             {ExportTileCacheParameters(), ExportTileCacheParameters(point, 1, 2, true),
              ExportTileCacheParameters(Envelope(0, 0, 1, 1), 1, 2, true),
              ExportTileCacheParameters(town, 8, 9, true)})
            QVERIFY(exportedAnew(parameters).startsWith("error"));
        QCOMPARE(server.requestCount("*/submitJob"), 0);
    }

    void aFailedJobIsForgotten() {
        server.answer("/map/exportTiles/jobs/j1",
                      jobReply("Failed",
                               ",'messages':["
                               "{'type':'vorlJobMessageTypeInformative','description':'Started'},"
                               "{'type':'vorlJobMessageTypeError','description':'Too many'},"
                               "{'type':'vorlJobMessageTypeError','description':'tiles'}]"_json));
        QCOMPARE(exportedAnew(), "error: Too many|tiles");
        QCOMPARE(leftOver(), QStringList()); // and the folder itself is still there
        QVERIFY(QFileInfo::exists(folder->path()));
    }

    void aCutDownloadGoesOnWhenAskedAgain() {
        servePackage(&HttpReply::cutAfter);
        FileUtility::writeFile(target(), "older");
        // This error may pass, so the record and the first 100,000 bytes stay for the last part of
        // the test.
        QVERIFY(exportedAnew().startsWith("error"));
        QCOMPARE(FileUtility::readFile(target()), "older");

        // Another service's export to the same place neither takes the job nor the bytes.
        serve("/other", url("/elsewhere"));
        list("/elsewhere", {"b.tpk"});
        server.answer("/elsewhere/b.tpk", {.body = "PK other"});
        QCOMPARE(exportedAnew(twoLevels, "/other"), target());
        QCOMPARE(FileUtility::readFile(target()), "PK other");
        QCOMPARE(server.requestCount("/other/*/submitJob"), 1);

        // The record of /map has outlived the other export. Its job is not submitted again, and
        // the range request asks only for the remaining 200,000 bytes, which do not meet the cut.
        QCOMPARE(exportedAnew(), target());
        QCOMPARE(FileUtility::readFile(target()), package);
        QCOMPARE(server.requestCount("/map/*/submitJob"), 1);
        QVERIFY(server.requests("/out/a.tpk").back().headers.contains("range"));
        QCOMPARE(leftOver(), QStringList{"town.tpk"});
    }

    void onlyItsUserTakesUpAnExport() {
        const auto exportedWith = [&](const QString& token) {
            ExportTileCacheTask task(url());
            task.credentials()->setUserToken(token, "app");
            return exported(task, twoLevels, target());
        };
        servePackage(&HttpReply::cutAfter);
        QVERIFY(exportedWith("ann's").startsWith("error"));
        // The second user finds the first one's record, but the job belongs to someone else: the
        // files are discarded and another job is submitted, whose download starts from the first
        // byte. The new record then serves the third call.
        QVERIFY(exportedWith("bob's").startsWith("error"));
        QCOMPARE(server.requestCount("*/submitJob*"), 2);
        QVERIFY(!server.requests("/out/a.tpk").back().headers.contains("range"));
        QCOMPARE(exportedWith("bob's"), target());
        QCOMPARE(server.requestCount("*/submitJob*"), 2);
        QCOMPARE(leftOver(), QStringList{"town.tpk"});
    }

    void aKilledExportTakesUpItsJob() {
        // The child is this program in its export mode. Once it has bytes on disk it holds the
        // staging lock, so an export from this process has to be refused without harm to the
        // child's files or the record.
        const auto killWhen = [&](auto condition) {
            QProcess child;
            child.start(QCoreApplication::applicationFilePath(), {"export", url(), target()});
            QVERIFY(QTest::qWaitFor(condition, 30000));
            if (gatheredBytes() > 0) // its files are in use
                QCOMPARE(exportedAnew(), "error: The same export is being downloaded already.");
            child.kill();
            QVERIFY(child.waitForFinished());
        };
        server.answer("/map/exportTiles/jobs/j1", jobReply("Executing"));
        killWhen([&] { return server.requestCount("/map/exportTiles/jobs/j1") > 0; });
        server.answer("/map/exportTiles/jobs/j1", jobReply("Succeeded"));
        // A stall keeps the connection open, so the child is still downloading when it is killed.
        // The condition below waits for just the bytes that are sent before the stall.
        servePackage(&HttpReply::stallAfter);
        killWhen([&] { return gatheredBytes() == 100000; });
        const QDir staging = QDir(folder->path()).entryInfoList({"*.download"}).at(0).filePath();
        QVERIFY(QFile::resize(staging.filePath("lock"), 0)); // as a power cut may leave it

        QCOMPARE(exportedAnew(), target());
        QCOMPARE(FileUtility::readFile(target()), package);
        QCOMPARE(server.requestCount("*/submitJob"), 1);
        QCOMPARE(server.requests("/out/a.tpk").back().headers["range"], "bytes=100000-");
        QCOMPARE(leftOver(), QStringList{"town.tpk"});
    }

    void aCacheReplacesOnlyACache() {
        // The walk has to pass over notes, which has no conf.cdi, and find the cache in the second
        // folder.
        list("/out", {}, {"notes", "Layers"});
        list("/out/notes", {});
        list("/out/Layers", {"conf.cdi"}, {"L01"});
        list("/out/Layers/L01", {"R0C0.bundle"});
        server.answer("/out/Layers/*.*", {.body = "new"});
        const QString cache = folder->filePath("maps/Layers");
        QVERIFY(QDir().mkpath(cache) && FileUtility::writeFile(cache + "/diary.txt", "mine"));
        ExportTileCacheTask task(url());
        // The folder in the way has no conf.cdi, so it does not count as a cache and is left
        // alone.
        QVERIFY(exported(task, twoLevels, folder->filePath("maps")).startsWith("error"));
        QCOMPARE(FileUtility::readFile(cache + "/diary.txt"), "mine");

        // What a link in the former cache points to stays.
        QVERIFY(QDir().rename(cache, folder->filePath("kept")) && QDir().mkpath(cache));
        QVERIFY(FileUtility::writeFile(cache + "/conf.cdi", "old"));
        QVERIFY(QFile::link(folder->filePath("kept"), cache + "/link"));
        QCOMPARE(exported(task, twoLevels, folder->filePath("maps")), cache);
        // The diary is still in kept: clearing the former cache removed the link and did not
        // follow it.
        QCOMPARE(
            FileUtility::dirEntryList(folder->path()),
            QStringList({"kept/diary.txt", "maps/Layers/L01/R0C0.bundle", "maps/Layers/conf.cdi"}));
        QCOMPARE(FileUtility::readFile(cache + "/conf.cdi"), "new");
    }

    void distrustsTheOutputFolder() {
        const QByteArray loop =
            "{'folders':[{'name':'a','url':'"_json + url("/out").toUtf8() + "'}]}"_json;
        // An empty output, a folder whose URL is that of its parent, a cache named "..", and a
        // package at a file: URL. Each has to fail for good, leaving neither a record nor staged
        // files.
        for (const QByteArray& listing : QByteArrayList{
                 "{}", loop, "{'folders':[{'name':'..','files':[{'name':'conf.cdi'}]}]}"_json,
                 "{'files':[{'name':'a.tpk','url':'file:///etc/passwd'}]}"_json}) {
            server.answer("/out", jsonReply(listing));
            QVERIFY2(exportedAnew().startsWith("error"), listing);
            QCOMPARE(leftOver(), QStringList());
        }

        ScriptedServer foreign;
        serve("/map", foreign.url("/out").toString());
        foreign.answer("/out", jsonReply("{'files':[{'name':'a','url':'"_json +
                                         foreign.url("/a").toEncoded() + "'}]}"_json));
        foreign.answer("/a", {.body = package});
        // Without the token this server refuses its description, so the export has to send it
        // here, but must not send it to the other server, which holds the output.
        server.answer("/map", jsonReply("{'error':{'code':499,'message':'Required'}}"_json));
        server.answer("/map?token=secret", jsonReply("{'tileInfo':{'lods':[{'level':1}]}}"_json));
        ExportTileCacheTask task(url());
        task.credentials()->setUserToken("secret", "app");
        QCOMPARE(exported(task, twoLevels, target()), target());
        QVERIFY(server.requestCount("*?token=secret") > 0);
        QCOMPARE(foreign.requestCount("*?token=*"), 0);
    }

    void aReceiverMayDeleteTheTask() {
        server.answer("/map/exportTiles/jobs/j1", jobReply("Executing"));
        // The first round deletes the task while the submission is signalled, the second while a
        // poll is. The second takes up the job of the first, hence one submission.
        for (const JobStatus fatal : {JobStatus::Submitted, JobStatus::Executing}) {
            const QPointer task = new ExportTileCacheTask(url());
            task->setPollingInterval(1ms);
            connect(task, &ExportTileCacheTask::tileCacheJobStatus, [=](const auto& status) {
                if (status.status() == fatal)
                    delete task;
            });
            task->exportTileCache(twoLevels, target());
            QTRY_VERIFY_WITH_TIMEOUT(!task, 30000);
        }
        QCOMPARE(server.requestCount("*/submitJob"), 1);
    }
};

// With "export <url> <path>" it is the process that gets killed.
int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    if (const QStringList arguments = application.arguments(); arguments.value(1) == "export") {
        ExportTileCacheTask task(arguments[2]);
        // The comparison is false, and the exit code 0, when the export ends with the path that
        // was asked for.
        return exported(task, twoLevels, arguments[3]) != arguments[3];
    }
    TestExportTileCache test;
    return QTest::qExec(&test, argc, argv);
}

#include "tst_export_tile_cache.moc"
