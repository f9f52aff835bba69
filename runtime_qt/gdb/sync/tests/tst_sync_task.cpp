/*
 * Runs generation and sync of geodatabases against a scripted service within the process and
 * compares what both sides hold afterwards. In a typical test an Outing generates a file, edits
 * are made in it and, as if by others, directly at the service, a network trouble is armed for a
 * certain request, and a sync runs to its outcome, "done" or an error text. Restarts in between
 * show what the records on disk are good for. SharedFeature adds a feature that others delete and
 * bring back. The last tests do the same with GeodatabaseFeatureServiceTable, which works on the
 * service without a replica. Troubles have to be armed before the sync or request that they are
 * meant for.
 */
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/renewed_replica.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/gdb/sync/replica.h"
#include "runtime_qt/gdb/sync/tests/outing.h"
#include "runtime_qt/services/schema/domain.h"
#include "testing/full_disk.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"

#include <QDirIterator>
#include <QLoggingCategory>
#include <QScopeGuard>
#include <QSignalSpy>

// Test tables pass their values through QVariant, so addColumn and QFETCH need a metatype for
// these types.
Q_DECLARE_METATYPE(Testing::FeatureService::Request)
Q_DECLARE_METATYPE(Testing::FeatureService::Trouble::Moment)

namespace {

// Qt calls a message handler on whichever thread logs, so the handler and the tests that read the
// text have to lock this first.
std::mutex logged_mutex;
// It sits at namespace scope because a message handler is a plain function pointer and its lambda
// can capture nothing. It keeps growing until a reader empties it.
QString logged;

// For as long as the result lives.
auto collectLog() {
    // While this handler is installed, messages are gathered and not passed on to the former one,
    // so they do not show in the output of the test.
    const auto former = qInstallMessageHandler([](QtMsgType, const auto&, const QString& text) {
        const std::lock_guard lock(logged_mutex);
        logged += text;
    });
    // Keep the result in a named variable. A discarded guard would put the former handler back at
    // once, and nothing would be collected. The text gathered so far stays when the guard goes.
    return qScopeGuard([former] { qInstallMessageHandler(former); });
}

// The row names its feature by REL_GLOBALID and has no GLOBALID of its own, so it stands for a new
// file. The text serves as name and as content, which lets a test recognise the file by its name
// alone.
void addFile(FeatureService& service, const FeatureService::Row& feature, const QString& text) {
    service.editAttachment({{"REL_GLOBALID", feature["GlobalID"]},
                            {"ATT_NAME", text},
                            {"CONTENT_TYPE", "text/plain"},
                            {"DATA", text.toUtf8()}});
}

QStringList valuesOf(const QList<FeatureService::Row>& rows, const QString& field) {
    QStringList values;
    for (const FeatureService::Row& row : rows)
        values.append(row[field].toString());
    // Sorting makes comparisons independent of the order in which the service holds its rows.
    // Duplicates stay in the list, so a photo that was sent twice shows up.
    values.sort();
    return values;
}

// A geodatabase has a feature with its photos, and others delete that and bring it back.
struct SharedFeature : Outing {
    // The base class is built first, so the service and its rows exist when the feature is read.
    // The row counts from 0 while the object ids in these tests begin with 1: row 0 is feature 1.
    explicit SharedFeature(const QStringList& morePhotos = {}, int row = 0)
        : feature(service.rows(0)[row]), id(feature["OBJECTID"].toLongLong()) {
        for (const QString& name : morePhotos)
            addFile(service, feature, name);
        // This takes the files of all features, not just of this one. The first feature has a
        // "girth.txt" from the start, so photos[0] is that file, and the names in morePhotos
        // follow it.
        photos = service.attachments();
        // The file is generated after the photos were added, and with attachments, so both sides
        // begin with the same files.
        QCOMPARE(generate(true), "done");
    }

    // The member feature keeps the row as it was, GlobalID included, which is what lets
    // bringBack() restore the same feature and not a similar one.
    void removeThere() { service.remove(0, feature["GlobalID"].toString()); }

    // The feature goes first because the files refer to it by REL_GLOBALID. A test that wants the
    // feature to return with changes, or with fewer files, alters the member feature or the list
    // before the call.
    void bringBack(const QList<FeatureService::Row>& files) {
        service.edit(0, feature);
        for (const FeatureService::Row& file : files)
            service.editAttachment(file);
    }

    // Counts the files of all features at the service, so a photo that belongs to another feature
    // has to be in the expected list as well.
    QStringList photosThere() const { return valuesOf(service.attachments(), "ATT_NAME"); }

    // It has to be declared before id, which is initialised from it: members are initialised in
    // the order of their declaration.
    FeatureService::Row feature;
    qint64 id;
    QList<FeatureService::Row> photos;
};

} // namespace

// QTestLib calls the private slots one after the other. A slot whose name ends in _data is no test
// of its own: it runs before the slot with the same name and fills the table whose rows that test
// is repeated with.
class TestSyncTask : public QObject {
    Q_OBJECT

private slots:
    void requestsHaveTheFormOfTheService() {
        const SpatialReference mercator(3857);
        GenerateGeodatabaseParameters parameters({0, 2}, Envelope(1, 2, 3, 4, mercator), true,
                                                 SyncModelLayer, {},
                                                 {LayerQuery::createUsingFilter(0, "a = 1", true),
                                                  LayerQuery::createRelatedFeatures(2)});
        // The items that cannot stand in a fixed text are taken out of the map first. The time
        // differs with each run, and of the envelope just ymax is looked at, the 4 in Envelope(1,
        // 2, 3, 4).
        QVariantMap items = parameters.generateRequestParams();
        QVERIFY(items.take("clientTime").toLongLong() > 0);
        QCOMPARE(items.take("geometry").toMap()["ymax"].toInt(), 4);
        // The whole text can be compared because a QVariantMap is ordered by key. Mind the types:
        // "async" and "returnAttachments" are sent as the string "true", while "useGeometry" and
        // "includeRelated" are real booleans.
        QCOMPARE(JSON_helper::variant_map_to_JSON(items),
                 "{\"async\":\"true\",\"dataFormat\":\"sqlite\","
                 "\"geometryType\":\"vorlGeometryEnvelope\",\"inSR\":3857,\"layerQueries\":{"
                 "\"0\":{\"queryOption\":\"useFilter\",\"useGeometry\":true,\"where\":\"a = 1\"},"
                 "\"2\":{\"includeRelated\":true,\"queryOption\":\"none\"}},\"layers\":\"0,2\","
                 "\"replicaSR\":3857,\"returnAttachments\":\"true\",\"syncModel\":\"perLayer\","
                 "\"transportType\":\"vorlTransportTypeUrl\"}");

        // Writing the parameters to JSON and reading them back must not change their hash, or
        // equal requests would look different after a restart.
        GenerateGeodatabaseParameters read;
        read.fromJson(parameters.toJson());
        QCOMPARE(read.hashValue(), parameters.hashValue());
    }

    void jobsEndAsTheReplySays() {
        // Four replies in two styles. An "error" member makes a job fail even if it is empty and
        // the status says "Completed". The status is matched with its capital letter: "completed"
        // is not recognised and leaves the job pending.
        for (const auto& [reply, expected] :
             {std::pair("{\"success\":true}", GeodatabaseStatusCompleted),
              std::pair("{\"success\":false}", GeodatabaseStatusFailed),
              std::pair("{\"status\":\"Completed\",\"error\":{}}", GeodatabaseStatusFailed),
              std::pair("{\"status\":\"completed\"}", GeodatabaseStatusPending)}) {
            GeodatabaseSyncStatusInfo status;
            status.fromJson(reply);
            QCOMPARE(status.status(), expected);
        }
    }

    void pollsOutlastAGapInTheNetwork() {
        Outing outing;
        outing.service.setJobPolls(2);
        // Polls fail in two ways in a row: first with a body that breaks off, then with a login
        // page where JSON is expected. Neither may end the generation, since the job goes on at
        // the service.
        outing.service.troubleNext(Request::JobStatus, {Trouble::CutBody}, 2);
        outing.service.troubleNext(Request::JobStatus, {Trouble::LoginPage}, 2);
        QCOMPARE(outing.generate(), "done");
    }

    // The user's sign-in stays with the service, so the job there never becomes of use.
    void aGenerationOnAnotherServerThatWantsASignInIsForgotten() {
        // Two servers: the first hands out a status URL that lies on the second, and the second
        // answers whatever it is asked with "Token Required".
        ScriptedServer service, stranger;
        service.answer("*",
                       jsonReply("{\"statusUrl\":\"" + stranger.url("/job").toEncoded() + "\"}"));
        stranger.answer("*",
                        jsonReply("{\"error\":{\"code\":499,\"message\":\"Token Required\"}}"));
        const QTemporaryDir folder;
        GeodatabaseSyncTask task(service.url("/FeatureServer").toString());
        // The spy is connected before the first attempt, so that no error can be emitted unseen.
        // It goes on counting over both attempts.
        QSignalSpy errors(&task, &GeodatabaseSyncTask::geodatabaseError);
        // Each attempt has to send a createReplica request of its own: 1 after the first, 2 after
        // the second. If the first job were remembered, the second attempt would poll it again,
        // the count would stay at 1, and the user could never get a geodatabase.
        for (int attempt = 1; attempt < 3; ++attempt) {
            task.generateGeodatabase({{0}, {}, false, SyncModelLayer, {}, {}},
                                     folder.filePath("a.geodatabase"));
            QTRY_COMPARE(errors.size(), attempt);
            QCOMPARE(service.requestCount("/FeatureServer/createReplica"), attempt);
        }
    }

    void onlyItsUserTakesUpAGeneration_data() {
        QTest::addColumn<QString>("next");
        QTest::addColumn<bool>("isRecordNameless");
        QTest::addColumn<bool>("isTakenUp");
        // A generation is taken up when the same user goes on. Another user starts anew, and so
        // does anybody who finds a record without an owner, even if it was his own.
        QTest::newRow("the same") << "ann" << false << true;
        QTest::newRow("another") << "bob" << false << false;
        QTest::newRow("one after a record that names nobody") << "ann" << true << false;
    }

    void onlyItsUserTakesUpAGeneration() {
        QFETCH(QString, next);
        QFETCH(bool, isRecordNameless);
        Outing outing;
        outing.service.requireLogin("ann", "right");
        outing.credentials.setUserAccount("ann", "right");
        // The job has ended at the service when the download breaks, so there is a finished
        // generation that a second call could take up without asking for a new one.
        outing.service.troubleNext(Request::Download, {Trouble::CutBody});
        QVERIFY(outing.generate() != "done");

        // The iterator has to be advanced with next() before filePath() names the file, so the
        // check below comes before the removal.
        QDirIterator owner(outing.folder.path(), {"JobOwner"}, QDir::Files,
                           QDirIterator::Subdirectories);
        // The record must tell users apart without holding the name in plain text.
        QVERIFY(!FileUtility::readFile(owner.next()).contains("ann"));
        if (isRecordNameless)
            QVERIFY(QFile::remove(owner.filePath()));
        // Counted before the second generation. If the count is the same afterwards, no new
        // replica was asked for, which is how the test tells that the job was taken up.
        const int generations = outing.service.requestCount(Request::CreateReplica);
        // From here on the service wants the next user, whose credentials are given to the same
        // task. Apart from the record, nothing but the user has changed.
        outing.service.requireLogin(next, "right");
        UserCredentials credentials;
        credentials.setUserAccount(next, "right");
        outing.task->setCredentials(&credentials);
        QCOMPARE(outing.generate(), "done");
        QTEST(outing.service.requestCount(Request::CreateReplica) == generations, "isTakenUp");
    }

    void aSyncThatEndsAnywhereIsTakenUp_data() {
        // Each row names the request at which the first sync is left hanging, in the order in
        // which a sync gets to them.
        QTest::addColumn<Request>("request");
        QTest::newRow("upload") << Request::CommitUpload;
        QTest::newRow("submission") << Request::Synchronize;
        QTest::newRow("poll") << Request::JobStatus;
        QTest::newRow("download") << Request::Download;
    }

    void aSyncThatEndsAnywhereIsTakenUp() {
        QFETCH(Request, request);
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.visit();
        // There has to be something to send and something to fetch, or the sync would not get to
        // all the requests in the table.
        outing.service.edit(FeatureService::Visits, {{"Note", "theirs"}});
        const int before = outing.service.requestCount(request);
        // The service carries out the request and then leaves it without an answer. The app cannot
        // know that it has arrived, which is the hardest case to take up.
        outing.service.troubleNext(request, {Trouble::Stall, Trouble::After});
        outing.startSync();
        // Waits until the request has reached the service. A restart before that would end the
        // sync at some earlier point and test another row of the table.
        QTRY_VERIFY_WITH_TIMEOUT(outing.service.requestCount(request) > before, 60000);

        outing.restart();
        // This comes after the interrupted sync has begun, so the sync that takes it up must not
        // be content with what the first one would have fetched.
        outing.service.edit(FeatureService::Visits, {{"Note", "theirs, later"}});
        QCOMPARE(outing.sync(), "done");
        // The service begins with 2 visits; 1 from here and 2 from others make 5 on both sides. A
        // sixth would mean that the visit was added twice.
        QCOMPARE(outing.service.rows(FeatureService::Visits).size(), 5);
        QCOMPARE(outing.visits().numberOfFeatures(), 5);
        // One registration over both syncs: the second goes on with the upload of the first.
        QCOMPARE(outing.service.requestCount(Request::RegisterUpload), 1);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // QTestLib runs slots that take no parameters and return nothing, so this helper is not taken
    // for a test although it stands among them. The paths are relative to the temporary folder,
    // which makes them comparable between runs.
    static QStringList filesIn(const Outing& outing) {
        QStringList files;
        for (QDirIterator it(outing.folder.path(), QDir::Files, QDirIterator::Subdirectories);
             it.hasNext();)
            files.append(QDir(outing.folder.path()).relativeFilePath(it.next()));
        return files;
    }

    // What was cut is of a geodatabase that has been deleted since, or of other layers than are
    // asked for then.
    void nothingOfACutDownloadOutlivesTheNextGeodatabase_data() {
        QTest::addColumn<bool>("isSync");
        QTest::newRow("sync") << true;
        QTest::newRow("generate") << false;
    }

    void nothingOfACutDownloadOutlivesTheNextGeodatabase() {
        QFETCH(bool, isSync);
        Outing outing;
        const QString path = outing.folder.filePath("visits.geodatabase");
        const QString moved = outing.folder.filePath("moved.geodatabase");
        if (isSync) {
            QCOMPARE(outing.generate(), "done");
            // Without an edit by others there might be no download that could be cut.
            outing.service.edit(FeatureService::Visits, {{"Note", "theirs"}});
        }
        outing.service.troubleNext(Request::Download, {Trouble::CutBody});
        if (isSync) {
            QVERIFY(outing.sync() != "done");
        } else {
            // Asks for layer 2 alone, into the same path that generate() uses later with other
            // layers. The part that is left must not be continued there, because it belongs to a
            // different request.
            outing.task->generateGeodatabase({{2}, {}, false, SyncModelGeodatabase, {}, {}}, path);
            QVERIFY(outing.end() != "done");
        }
        // A path counts if it contains ".part" anywhere. The lambda looks at the disk anew with
        // each call.
        const auto parts = [&] { return filesIn(outing).filter(".part").size(); };
        QCOMPARE(parts(), 1);
        // The geodatabase is closed before its file is renamed or replaced, and the restart leaves
        // just what is on disk to go by.
        outing.geodatabase.reset();
        outing.restart();

        if (isSync) { // a file that was only moved away can go on
            QVERIFY(QFile::rename(path, moved));
            // A new geodatabase takes the old path while the moved one still exists. The part is
            // kept, because the moved file could still use it. Once that file is gone, the next
            // sync clears the part away.
            QCOMPARE(outing.generate(), "done");
            QCOMPARE(parts(), 1);
            QVERIFY(QFile::remove(moved));
            QCOMPARE(outing.sync(), "done");
        } else {
            QCOMPARE(outing.generate(), "done");
        }
        // Closed first, so that files which the database keeps beside itself while it is open do
        // not count. Then the geodatabase has to be alone in the folder, without parts or records.
        outing.geodatabase.reset();
        QCOMPARE(filesIn(outing), QStringList{"visits.geodatabase"});
    }

    void whatIsLeftOfADamagedGeodatabaseStaysBesideTheNewOne() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        // The file is closed before it is cut, so that the damage is found when generate() opens
        // it and not by a connection that is still open.
        outing.geodatabase.reset();
        QFile file(outing.folder.filePath("visits.geodatabase"));
        QVERIFY(file.resize(file.size() / 2)); // a bad card has lost the rest
        // The size identifies the damaged file later: visits_former.geodatabase must have just as
        // many bytes, which shows that it was moved aside and not repaired or made anew.
        const qint64 rest = file.size();
        QCOMPARE(outing.generate(), "done");
        QCOMPARE(QFileInfo(outing.folder.filePath("visits_former.geodatabase")).size(), rest);
        QVERIFY(file.size() > rest);
    }

    void aPhotoGetsThroughABadLine_data() {
        QTest::addColumn<bool>("isForgotten");
        // The second kind of service refuses the part that follows the interruption, and the
        // upload has to begin again there.
        QTest::newRow("by a service that keeps what it has") << false;
        QTest::newRow("by one that does not") << true;
    }

    // On which no whole part does, and the app ends in the middle of it.
    void aPhotoGetsThroughABadLine() {
        QFETCH(bool, isForgotten);
        constexpr int photoBytes = 5'000'000;
        Outing outing;
        QCOMPARE(outing.generate(true), "done");
        // The id is kept because this visit is deleted again after the restart, when it has
        // reached the service but the photo has not.
        const qint64 visit =
            outing.visits().addFeature(outing.visits().createNewFeature({{"Note", "mine"}}, {}));
        GeodatabaseFeatureTable& table = outing.observations();
        const GeodatabaseAttachment photo(QByteArray(photoBytes, 'x'), "photo", "text/plain");
        // The spy comes before the call that it waits for, so that the signal cannot be missed.
        QSignalSpy added(&table, &GeodatabaseFeatureTable::addAttachmentComplete);
        table.addAttachment(1, &photo);
        QVERIFY(added.wait(60000));

        // These are atomic since the function that the service calls counts in them while the test
        // waits for the result.
        std::atomic<int> parts = 0, bytes = 0;
        outing.service.chooseTroubles([&](Request request, const HttpRequest& sent) -> Trouble {
            if (request != Request::UploadPart)
                return {};
            const int size = sent.files["file"].content.size();
            // A part above 600,000 bytes does not get through, so the upload has to find a smaller
            // size by itself. Such parts are cut before they are counted, and parts and bytes tell
            // of those alone that were small enough.
            if (size > 600'000)
                return {Trouble::Cut};
            bytes += size;
            // The sixth part arrives but gets no answer, which is where the app is ended. The
            // seventh is the first after the restart, and a service that has forgotten the upload
            // refuses it.
            const int part = ++parts;
            return part == 6                  ? Trouble{Trouble::Stall, Trouble::After}
                   : part == 7 && isForgotten ? Trouble{Trouble::Refuse}
                                              : Trouble();
        });
        outing.startSync();
        // The restart has to hit the moment at which the sixth part is at the service and its
        // answer is outstanding.
        QTRY_COMPARE_WITH_TIMEOUT(parts.load(), 6, 60000);
        outing.restart();
        QVERIFY(outing.visits().deleteFeature(visit)); // which has gone before the photo
        QCOMPARE(outing.sync(), "done");
        // Back to the 2 visits from the start: the one that was added here is deleted at the
        // service as well.
        QCOMPARE(outing.service.rows(FeatureService::Visits).size(), 2);
        QCOMPARE(outing.service.attachments().last()["DATA_SIZE"].toInt(), photoBytes);
        // An upload that the service has forgotten has to be registered once more, hence 4 and not
        // 3.
        QCOMPARE(outing.service.requestCount(Request::RegisterUpload), isForgotten ? 4 : 3);
        // All parts together may exceed the photo by less than 1,500,000 bytes, so less than
        // 6,500,000 in sum. That shows that the parts from before the restart were not sent again.
        // Where they were forgotten, they have to be, and the limit does not hold.
        QVERIFY(isForgotten || bytes < photoBytes + 1'500'000);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void anUploadWhoseFirstPartDidNotGetThroughGoesOnInSmallOnes() {
        Outing outing;
        QCOMPARE(outing.generate(true), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        // At 1,100,000 bytes the photo is large enough for a first part of 600,000 bytes or more,
        // which the function below holds up.
        const GeodatabaseAttachment photo(QByteArray(1'100'000, 'x'), "photo", "text/plain");
        QSignalSpy added(&table, &GeodatabaseFeatureTable::addAttachmentComplete);
        table.addAttachment(1, &photo);
        QVERIFY(added.wait(60000));

        std::atomic<int> lost = 0;
        outing.service.chooseTroubles([&](Request request, const HttpRequest& sent) -> Trouble {
            // Smaller parts and all other requests get through. A large part is counted and then
            // hangs without an answer, as on a line that is too thin for it.
            if (request != Request::UploadPart || sent.files["file"].content.size() < 600'000)
                return {};
            ++lost;
            return {Trouble::Stall};
        });
        outing.startSync();
        QTRY_COMPARE_WITH_TIMEOUT(lost.load(), 1, 60000);
        // The app ends before it gets an error, so it must have noted before sending that a large
        // part was under way.
        outing.restart(); // before anything tells that the part is lost
        QCOMPARE(outing.sync(), "done");
        // Still 1: after the restart no large part was tried again, and the photo arrived in small
        // ones.
        QCOMPARE(lost.load(), 1);
        QCOMPARE(outing.service.attachments().last()["DATA_SIZE"].toInt(), 1'100'000);
    }

    // Other tests call this from their own _data slot, so a row that is added here runs in those
    // as well.
    void whatOthersSyncWhileAnUploadIsSentStays_data() {
        QTest::addColumn<int>("model");
        QTest::newRow("per geodatabase") << int(SyncModelGeodatabase);
        QTest::newRow("per layer") << int(SyncModelLayer);
    }

    // On a slow line, for the upload carries whole rows, and deletions.
    void whatOthersSyncWhileAnUploadIsSentStays() {
        QFETCH(int, model);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(false, SyncModel(model)), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        // Hands over a single function that makes all the edits, so others change everything at
        // one moment, while an upload is on its way.
        const auto syncSlowly = [&](const QList<FeatureService::Row>& edits) {
            return outing.syncSlowly({[&] {
                for (const FeatureService::Row& edit : edits)
                    service.edit(FeatureService::Observations, edit);
            }});
        };
        // One string for each row, note and count together: the two fields show separately whose
        // value has won.
        const auto values = [&] {
            QStringList all;
            for (const FeatureService::Row& row : service.rows(FeatureService::Observations))
                all.append(row["Note"].toString() + ' ' + row["Count"].toString());
            return all;
        };
        const QVariant first = service.rows(0)[0]["GlobalID"],
                       second = service.rows(0)[1]["GlobalID"];

        QVERIFY(outing.note("mine"));
        // Here the note is changed, there the count of the same row. An upload made before that
        // carries the whole row with count 1 and would set the 7 back. The result "mine 7" needs
        // the edit to be fetched and the upload to be made anew.
        QCOMPARE(syncSlowly({{{"GlobalID", first}, {"Count", 7}}}), "done");
        QCOMPARE(values(), QStringList({"mine 7", "observation 2 2", "observation 3 3"}));
        QCOMPARE(outing.count(), 7);

        // Now both sides change the note of the first row, and the second is deleted here while
        // others work on it. The note from here wins, the count 8 from there stays, and the
        // deletion gives way: the second feature is back with count 9.
        QVERIFY(outing.note("mine again") && table.deleteFeature(2));
        QCOMPARE(syncSlowly({{{"GlobalID", first}, {"Note", "theirs"}, {"Count", 8}},
                             {{"GlobalID", second}, {"Count", 9}}}),
                 "done");
        QCOMPARE(values(), QStringList({"mine again 8", "observation 2 9", "observation 3 3"}));
        QCOMPARE(outing.count(2), 9);
        QCOMPARE(service.rows(FeatureService::Visits).size(), 2); // its own
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aChangedRowGoesBeforeOthersPhotosCome_data() {
        whatOthersSyncWhileAnUploadIsSentStays_data();
    }

    // On a thin line these take hours. But what others have done to the row itself comes first.
    void aChangedRowGoesBeforeOthersPhotosCome() {
        QFETCH(int, model);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(true, SyncModel(model)), "done");
        const QVariant id = service.rows(0)[0]["GlobalID"];
        // Tells what the first row holds at the service when the sync asks for its first download.
        // That shows whether the edit from here had arrived by then. If the edit or the sync
        // fails, the result is its outcome, which matches none of the expected values.
        const auto valuesAtFirstDownload = [&](const QString& note) {
            QString values;
            service.chooseTroubles([&](Request request, const HttpRequest&) -> Trouble {
                const FeatureService::Row row = service.rows(0)[0];
                // The empty string marks that no download has been seen yet, so later downloads do
                // not change the result.
                if (request == Request::Download && values.isEmpty())
                    values = row["Note"].toString() + row["Count"].toString();
                return {};
            });
            const QString outcome = outing.note(note) ? outing.sync() : "no edit";
            // The function above refers to local variables and must not stay with the service when
            // they are gone.
            service.chooseTroubles({});
            return outcome == "done" ? values : outcome;
        };
        service.editAttachment({{"REL_GLOBALID", id},
                                {"ATT_NAME", "theirs"},
                                {"CONTENT_TYPE", "text/plain"},
                                {"DATA", QByteArray("photo")}});
        // The note was at the service before the others' photo was fetched. The count is still the
        // 1 that the row began with.
        QCOMPARE(valuesAtFirstDownload("mine"), "mine1");
        QSignalSpy listed(&outing.observations(),
                          &GeodatabaseFeatureTable::queryAttachmentInfosComplete);
        outing.observations().queryAttachmentInfos(1);
        QVERIFY(listed.wait(60000));
        // The photo from the start and the one that others have added: going second, it still came
        // within the same sync.
        QCOMPARE(listed[0][0].value<QList<AttachmentInfo>>().size(), 2);

        service.edit(0, {{"GlobalID", id}, {"Count", 7}});
        // Others have changed the row itself this time, so their edit is fetched before the
        // upload. At that moment the service still has the former note "mine", with the new count
        // 7, and not yet "mine again".
        QCOMPARE(valuesAtFirstDownload("mine again"), "mine7");
        QCOMPARE(outing.count(), 7);

        // An upload without an answer is named again at once, whether it has arrived or not.
        for (const Trouble::Moment moment : {Trouble::Before, Trouble::After}) {
            // The upload is cut once before it takes effect and once after. The app sees no
            // difference between the two, so it has to do the same in both cases.
            service.troubleNext(Request::ApplyUpload, {Trouble::Cut, moment});
            const QString note = QString("lost %1").arg(moment);
            QVERIFY(valuesAtFirstDownload(note) != note + '7');
            // The number of requests so far is the index of the first one that the next sync
            // sends. That very request has to name the upload, without a question before it.
            const std::size_t earlier = service.requests(Request::Synchronize).size();
            QCOMPARE(outing.sync(), "done");
            QVERIFY(
                namesUpload(Request::Synchronize, service.requests(Request::Synchronize)[earlier]));
            QCOMPARE(service.rows(0)[0]["Note"].toString(), note);
        }

        // The service is asked before the upload is sent, and before it is named. Others change the
        // row while either answer is on its way.
        outing.task->setLongestIgnorance(1s);
        // In the first round the first query is slow, in the second the second, and others' edit
        // comes between the question and its answer.
        for (const int slowAnswer : {1, 2}) {
            std::atomic<int> questions = 0;
            service.chooseTroubles([&](Request request, const HttpRequest&) -> Trouble {
                // Queries alone advance the counter, because && leaves out the increment for other
                // requests. One answer is held, those before and after it come at once.
                const bool isSlow = request == Request::Query && ++questions == slowAnswer;
                return {isSlow ? Trouble::Hold : Trouble::None};
            });
            const QString note = QString("slow %1").arg(slowAnswer);
            QVERIFY(outing.note(note));
            outing.startSync();
            QTRY_COMPARE_WITH_TIMEOUT(questions.load(), slowAnswer, 60000);
            QTest::qWait(100); // until it is answered
            // Made after the question was put, so the held answer knows nothing of it. The counts
            // 11 and 12 differ between the rounds, so a value from the first cannot pass for one
            // of the second.
            service.edit(0, {{"GlobalID", id}, {"Count", 10 + slowAnswer}});
            // Longer than the second that setLongestIgnorance() allows. By the time the answer is
            // released it is too old to rely on, and the sync has to ask again before it sends the
            // row.
            QTest::qWait(1100);
            service.release();
            QCOMPARE(outing.end(), "done");
            const FeatureService::Row there = service.rows(0)[0];
            QCOMPARE(there["Note"].toString() + there["Count"].toString(),
                     note + QString::number(10 + slowAnswer));
            QCOMPARE(outing.count(), 10 + slowAnswer);
            // The counter that the function refers to ends with this round.
            service.chooseTroubles({});
        }
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aPhotoKeepsNothingFromOthers_data() { whatOthersSyncWhileAnUploadIsSentStays_data(); }

    // It would take too long to send it with each new upload.
    void aPhotoKeepsNothingFromOthers() {
        QFETCH(int, model);
        constexpr int photoBytes = 400'000;
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(true, SyncModel(model)), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        // The row is edited and gets a large photo as well. The upload of the row may have to be
        // made anew when others edit it, and the photo should not be sent again each time.
        QVERIFY(outing.note("mine"));
        const GeodatabaseAttachment photo(QByteArray(photoBytes, 'x'), "photo", "text/plain");
        QSignalSpy added(&table, &GeodatabaseFeatureTable::addAttachmentComplete);
        table.addAttachment(1, &photo);
        QVERIFY(added.wait(60000));

        const QVariant id = service.rows(0)[0]["GlobalID"];
        // Makes a function that sets the count later, while an upload is on its way. The value and
        // the id are copied into it, as the call for which they were given is over by then.
        const auto count = [&](int value) {
            return [&service, id, value] { service.edit(0, {{"GlobalID", id}, {"Count", value}}); };
        };
        // The 9 is larger than any count used below, so the first poll replaces it. If it were
        // still there at the end, no poll would have been seen after a part was sent, and the
        // check for 7 would fail.
        std::atomic<int> bytes = 0, leastCount = 9;
        service.chooseTroubles([&](Request request, const HttpRequest& sent) -> Trouble {
            if (request == Request::UploadPart)
                bytes += sent.files["file"].content.size();
            // Looks at the count with each poll once a part has been sent. If an upload went over
            // the others' count, it would fall back to 1 for a moment, and the least value would
            // keep that even if a later upload put it right.
            if (request == Request::JobStatus && bytes > 0)
                leastCount = qMin(leastCount.load(), service.rows(0)[0]["Count"].toInt());
            return {};
        });
        // Others edit during two uploads and leave the third alone. The last function does nothing
        // and is there so that the list covers that upload too.
        QCOMPARE(outing.syncSlowly({count(7), count(8), [] {}}), "done");
        const FeatureService::Row there = service.rows(0)[0];
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine8");
        QCOMPARE(leastCount.load(), 7);
        QCOMPARE(service.attachments().size(), 2);
        QCOMPARE(service.attachments().last()["DATA_SIZE"].toInt(), photoBytes);
        // Less than 800,000 bytes in all parts together, so the photo of 400,000 went just once
        // although the row changed twice meanwhile.
        QVERIFY2(bytes < photoBytes * 2, qPrintable(QString::number(bytes)));
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void noUploadGoesOverWhatWasFetchedBefore_data() {
        whatOthersSyncWhileAnUploadIsSentStays_data();
    }

    // If the line breaks then, nobody would put it right.
    void noUploadGoesOverWhatWasFetchedBefore() {
        QFETCH(int, model);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(false, SyncModel(model)), "done");
        QVERIFY(outing.note("mine"));
        const QVariant id = service.rows(0)[0]["GlobalID"];
        const QString outcome = outing.syncSlowly({[&] {
            service.edit(0, {{"GlobalID", id}, {"Count", 7}});
            // The troubles are set while the upload is being sent, so they concern what follows:
            // the download of the others' edit and the upload that is made after it.
            service.chooseTroubles(
                [&, isFirst = true](Request request, const HttpRequest& sent) mutable -> Trouble {
                    // Others change the row again at the moment when the first download is asked
                    // for. std::exchange makes that happen once. The app then holds 7 and the
                    // service 8.
                    if (request == Request::Download && std::exchange(isFirst, false))
                        service.edit(0, {{"GlobalID", id}, {"Count", 8}}); // what is fetched has 7
                    const bool isUpload = namesUpload(request, sent);
                    // The upload takes effect but its answer is lost, so no later step of this
                    // sync can repair what it may have overwritten.
                    return {isUpload ? Trouble::Cut : Trouble::None, Trouble::After};
                });
        }});
        QVERIFY(outcome != "done");
        const FeatureService::Row there = service.rows(0)[0];
        // Looked at before the next sync, since that one might hide the damage. An upload with the
        // fetched 7 would leave "mine7" here.
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine8");
        service.chooseTroubles({});
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(outing.count(), 8);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void whatComesWhileOthersEditsAreFetchedStays_data() {
        QTest::addColumn<int>("model");
        QTest::addColumn<bool>("isUnanswered");
        QTest::addColumn<int>("renewals");
        QTest::newRow("a new upload") << int(SyncModelGeodatabase) << false << 0;
        // With 3 renewals the upload is held up again and again before the late edit comes, so the
        // row also covers the last attempt that the sync allows itself.
        QTest::newRow("one made anew for the last time") << int(SyncModelLayer) << false << 3;
        QTest::newRow("one without an answer") << int(SyncModelGeodatabase) << true << 0;
        QTest::newRow("one without an answer, per layer") << int(SyncModelLayer) << true << 0;
    }

    // The delta is slow, and tells only of another row.
    void whatComesWhileOthersEditsAreFetchedStays() {
        QFETCH(int, model);
        QFETCH(bool, isUnanswered);
        QFETCH(int, renewals);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(false, SyncModel(model)), "done");
        QVERIFY(outing.note("mine"));
        const QVariant id = service.rows(0)[0]["GlobalID"], other = service.rows(0)[1]["GlobalID"];
        const auto editSlowly = [&] {
            // The edit of another row gives the sync something to fetch. While that download
            // crawls, the row that was edited here gets its count 8, of which the delta says
            // nothing.
            service.edit(0, {{"GlobalID", other}, {"Count", 7}});
            outing.editDuringSlowDownload([&service, id] {
                service.edit(0, {{"GlobalID", id}, {"Count", 8}});
            });
        };
        if (isUnanswered) {
            service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
            QVERIFY(outing.sync() != "done");
            // The slow download is prepared before the sync that is to run into it.
            editSlowly();
            QCOMPARE(outing.sync(), "done");
        } else {
            QList<std::function<void()>> others;
            // With 3 renewals others set the counts 10, 11 and 12, one during each upload, and
            // make each of them outdated. After that comes editSlowly. Without renewals it stands
            // alone in the list.
            for (int count = 10; count < 10 + renewals; ++count)
                others.append([&service, id, count] {
                    service.edit(0, {{"GlobalID", id}, {"Count", count}});
                });
            others.append(editSlowly);
            QCOMPARE(outing.syncSlowly(others), "done");
        }
        const FeatureService::Row there = service.rows(0)[0];
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine8");
        QCOMPARE(outing.count(), 8);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The deletion has had no answer, and a colleague works on the feature while others' edits are
    // fetched.
    void aDeletionInDoubtGivesWayToWorkThatComesLate() {
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.observations().deleteFeature(1));
        const QVariant id = service.rows(0)[0]["GlobalID"], other = service.rows(0)[1]["GlobalID"];
        // After this the app cannot tell whether its deletion has taken effect. In truth it has
        // not, and the feature is still there for a colleague to work on.
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
        QVERIFY(outing.sync() != "done");
        // As in the test above, the delta tells of a different feature, and the edit of the
        // deleted one comes while it is fetched.
        service.edit(0, {{"GlobalID", other}, {"Count", 7}});
        outing.editDuringSlowDownload([&] { service.edit(0, {{"GlobalID", id}, {"Count", 8}}); });
        QCOMPARE(outing.sync(), "done");
        // All 3 features are still at the service, and the first is here again with the
        // colleague's count: somebody's work outweighs a deletion that is in doubt.
        QCOMPARE(service.rows(0).size(), 3);
        QCOMPARE(outing.count(), 8);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // A colleague works on both features while an upload is sent that has to go over the first and
    // deletes the second, and the first is deleted here, too, before it has gone.
    void aSyncThatOnlyUploadsLosesNoWorkOnDeletedFeatures() {
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine") && outing.observations().deleteFeature(2));
        const QVariant first = service.rows(0)[0]["GlobalID"],
                       second = service.rows(0)[1]["GlobalID"];
        service.chooseTroubles(
            [&, isFirst = true](Request request, const HttpRequest&) mutable -> Trouble {
                // The edits come when the first upload is complete but not yet named to the
                // service. An upload-only sync fetches nothing, so it must find out by other means
                // that it would overwrite something.
                if (request == Request::CommitUpload && std::exchange(isFirst, false)) {
                    service.edit(0, {{"GlobalID", first}, {"Count", 8}});
                    service.edit(0, {{"GlobalID", second}, {"Count", 9}});
                }
                return {};
            });
        // The upload takes effect and the answer is lost, so the deletion of the first feature
        // below is made while the fate of the former upload is unknown.
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut, Trouble::After});
        QVERIFY(outing.sync(SyncDirectionUpload) != "done");
        QVERIFY(outing.observations().deleteFeature(1));
        // The second sync shows that nothing was left over that could still undo the result.
        for (int sync = 0; sync < 2; ++sync)
            QCOMPARE(outing.sync(), "done");
        QCOMPARE(service.rows(0).size(), 3);
        QCOMPARE(service.rows(0)[0]["Count"].toInt(), 8);
        QCOMPARE(service.rows(0)[1]["Count"].toInt(), 9);
        // 8 and 9: both features are here again with the colleague's counts, although each had
        // been deleted here.
        QCOMPARE(outing.count(1) + outing.count(2), 17);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aValueThatSomebodyTakesBackStaysSo_data() {
        QTest::addColumn<Trouble::Moment>("moment");
        QTest::newRow("before the upload takes effect") << Trouble::Before;
        QTest::newRow("after it has, without an answer") << Trouble::After;
    }

    // Others' edits come in two pieces, and the first still has the value.
    void aValueThatSomebodyTakesBackStaysSo() {
        QFETCH(Trouble::Moment, moment);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        const QVariant id = service.rows(0)[0]["GlobalID"];
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut, moment});
        QVERIFY(outing.sync() != "done");
        // The count goes from 1 to 8 and, during the slow download, back to 1. The final value
        // equals the one from the start, so it cannot be told from an untouched field by comparing
        // with that. The 8 that was fetched first must not be sent back to the service.
        service.edit(0, {{"GlobalID", id}, {"Count", 8}});
        outing.editDuringSlowDownload([&] { service.edit(0, {{"GlobalID", id}, {"Count", 1}}); });
        QCOMPARE(outing.sync(), "done");
        const FeatureService::Row there = service.rows(0)[0];
        // The note comes from here, the 1 from whoever took the 8 back.
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine1");
        QCOMPARE(outing.count(), 1);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The service refuses it twice, and takes it the third time, within one sync.
    void whatComesBeforeAnUploadIsNamedAgainStays() {
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        const QVariant id = service.rows(0)[0]["GlobalID"];
        // The counter lives in the function itself, which is why the lambda is mutable. Only
        // requests that name an upload advance it, as || stops before the increment for others.
        service.chooseTroubles([&service, id, refusals = 0](
                                   Request request, const HttpRequest& sent) mutable -> Trouble {
            if (!namesUpload(request, sent) || ++refusals > 2)
                return {};
            // With the refusals others set the count to 11 and then to 12. The third naming gets
            // through, and by then the app has to have seen the 12, though it may have looked at
            // the row before each of the earlier attempts.
            service.edit(0, {{"GlobalID", id}, {"Count", 10 + refusals}});
            return {Trouble::Refuse};
        });
        QVERIFY(outing.sync() != "done");
        QCOMPARE(outing.sync(), "done");
        const FeatureService::Row there = service.rows(0)[0];
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine12");
        QCOMPARE(outing.count(), 12);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void whatIsGivenBackIsNobodysEdit_data() {
        QTest::addColumn<QString>("trouble");
        QTest::newRow("in one sync") << "";
        QTest::newRow("that ends in between") << "killed";
        QTest::newRow("that loses the second answer") << "unanswered";
    }

    // The next upload gives others back what the first has gone over, and they go on meanwhile.
    void whatIsGivenBackIsNobodysEdit() {
        QFETCH(QString, trouble);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(true), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        // Both rows are edited and a file is replaced, so that the upload can go over others' work
        // in a row, in a file and in a feature that is deleted later.
        QVERIFY(outing.note("mine", 1) && outing.note("mine", 2));
        outing.replaceAttachment(1, 1, "mine");

        const QVariant first = service.rows(0)[0]["GlobalID"],
                       second = service.rows(0)[1]["GlobalID"],
                       file = service.attachments()[0]["GLOBALID"];
        // One step of the others: count and file of the first row change together, and the file's
        // name tells which step it was, such as "theirs 7".
        const auto edit = [&](int count) {
            service.edit(0, {{"GlobalID", first}, {"Count", count}});
            const QString name = "theirs " + QString::number(count);
            service.editAttachment({{"GLOBALID", file}, {"ATT_NAME", name}, {"DATA", name}});
        };
        const auto editFirst = [&] {
            edit(7);
            service.edit(0, {{"GlobalID", second}, {"Count", 7}});
        };
        // The second feature is removed although the note from here has been on it. If values that
        // are merely handed back were taken for an edit, they would bring the feature back.
        const auto editAgain = [&] {
            edit(8);
            service.remove(0, second.toString());
        };
        // The first upload stays without an answer, so the next one has to allow for the chance
        // that it went over what others did since.
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
        QVERIFY(outing.sync() != "done");
        editFirst();
        if (trouble.isEmpty()) {
            // The others' second step falls into the first slow upload and their last into the
            // second, all within one sync.
            QCOMPARE(outing.syncSlowly({editAgain, [&] { edit(9); }}), "done");
        } else {
            // Leaves the sync while its upload is being sent, either by ending the app or by
            // cutting the request that names the upload. The outcome is emptied so that an earlier
            // one is not taken for the result.
            const auto leave = [&] {
                if (trouble == "killed")
                    outing.restart();
                else
                    service.chooseTroubles([](Request request, const HttpRequest& sent) -> Trouble {
                        const bool isUpload = namesUpload(request, sent);
                        return {isUpload ? Trouble::Cut : Trouble::None};
                    });
                outing.outcome = std::nullopt;
            };
            const QString outcome = outing.syncSlowly({[&] {
                leave();
                // After a restart there is no task left that would report an end, so the outcome
                // is set here for the wait in syncSlowly() to finish.
                if (trouble == "killed")
                    outing.outcome = "killed";
            }});
            QVERIFY(outcome != "done");
            service.chooseTroubles({});
            // The others' step now falls between two syncs, and the last one between the following
            // two. The end has to be the same as in the row without a trouble.
            editAgain();
            QCOMPARE(outing.sync(), "done");
            edit(9);
            QCOMPARE(outing.sync(), "done");
        }
        const QList<FeatureService::Row> rows = service.rows(FeatureService::Observations);
        QCOMPARE(rows.size(), 2); // without the second
        QCOMPARE(rows[0]["Note"].toString() + rows[0]["Count"].toString(), "mine9");
        QCOMPARE(outing.count(), 9);
        QCOMPARE(table.numberOfFeatures(), 2);
        // The file from here and the others' last version are both kept, as neither side knew of
        // the other's change when it made its own.
        QCOMPARE(valuesOf(service.attachments(), "ATT_NAME"), QStringList({"mine", "theirs 9"}));
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The edits here would bring it back too, and the upload had not arrived before somebody did.
    void whatOthersChangeInAFeatureThatTheyBringBackStays() {
        SharedFeature outing;
        FeatureService& service = outing.service;
        QVERIFY(outing.note("mine"));
        outing.removeThere();
        // Cut before it takes effect, so the feature is still deleted there when somebody brings
        // it back with count 9.
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
        QVERIFY(outing.sync() != "done");
        outing.feature["Count"] = 9;
        outing.bringBack({});
        QCOMPARE(outing.sync(), "done");
        // A feature that was removed and added again stands at the end of the rows.
        const FeatureService::Row there = service.rows(0).last();
        // The edit from here is the note alone. The count of 1 that the app still has for the rest
        // of the row must not replace the 9.
        QCOMPARE(there["Note"].toString() + there["Count"].toString(), "mine9");
        QCOMPARE(outing.count(), 9);
        QCOMPARE(service.rows(0).size(), 3);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aDeletedPhotoDoesNotReturnWithItsFeature_data() {
        QTest::addColumn<bool>("isBackAtOnce");
        QTest::newRow("later") << false;
        QTest::newRow("before the next sync") << true;
    }

    // Others delete the feature, and a colleague who knows of neither brings it back with its
    // photo. The photo may come after it, and again from the next colleague.
    void aDeletedPhotoDoesNotReturnWithItsFeature() {
        QFETCH(bool, isBackAtOnce);
        SharedFeature outing;
        FeatureService& service = outing.service;
        // The photo is deleted here before anything is known of what the others do. This has to be
        // remembered even after the feature itself is gone.
        QVERIFY(outing.observations().deleteAttachment(1, 1).isSuccess());
        outing.removeThere();
        // In this case the sync sees the feature as it is after its return and never learns that
        // it was away.
        if (isBackAtOnce)
            outing.bringBack({});
        QCOMPARE(outing.sync(), "done");
        if (!isBackAtOnce)
            outing.bringBack({});
        // Two colleagues bring the same photo, one after the other. Each time the sync has to
        // delete it again, so the memory of the deletion must outlast the first use.
        for (int colleague = 0; colleague < 2; ++colleague) {
            service.editAttachment(outing.photos[0]);
            QCOMPARE(outing.sync(), "done");
            QCOMPARE(service.rows(0).size(), 3);
            QCOMPARE(service.attachments().size(), 0);
        }
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aPhotoThatWasDeletedInAReturnedFeatureStaysAway_data() {
        QTest::addColumn<QStringList>("back");
        QTest::addColumn<QStringList>("left");
        // What was brought back tells what others know of. They returned one photo and one visit,
        // so "girth.txt" and the visit "first", which they left out, count as deleted. "mine" was
        // taken here and stays in any case.
        QTest::newRow("with most parts")
            << QStringList{"photo", "second"} << QStringList{"mine", "photo", "second"};
        // Nothing came back with the feature, so nothing can be concluded from what is missing,
        // and all of it is restored from here.
        QTest::newRow("without any")
            << QStringList{} << QStringList{"first", "girth.txt", "mine", "photo", "second"};
        // Photos and visits are judged apart. One visit came back, so the visit "first" stays
        // away, but no photo did, and all the photos are restored.
        QTest::newRow("with a visit")
            << QStringList{"second"} << QStringList{"girth.txt", "mine", "photo", "second"};
    }

    // Others have deleted a feature and brought it back, and some of its photos and visits since.
    // Whoever was away meanwhile has them all, but has done nothing for them. Only the photo that
    // was taken here may be unknown to those others.
    void aPhotoThatWasDeletedInAReturnedFeatureStaysAway() {
        QFETCH(QStringList, back);
        // The second feature, with two files of its own. The first feature has a "girth.txt" too,
        // which plays no part here.
        SharedFeature outing({"girth.txt", "photo"}, 1);
        FeatureService& service = outing.service;
        const GeodatabaseAttachment photo("mine", "mine", "text/plain");
        QVERIFY(outing.observations().addAttachment(2, &photo).isSuccess());
        QCOMPARE(outing.sync(), "done");
        // The visits are read before the feature is removed, as are the files below, so that some
        // of them can be put back with their former ids.
        const QList<FeatureService::Row> visits = service.rows(2);
        QList<FeatureService::Row> files;
        for (const FeatureService::Row& file : service.attachments()) {
            if (back.contains(file["ATT_NAME"].toString()))
                files.append(file);
        }
        outing.removeThere();
        outing.bringBack(files);
        for (const FeatureService::Row& visit : visits) {
            if (back.contains(visit["Note"].toString()))
                service.edit(2, visit);
        }
        QCOMPARE(outing.sync(), "done");
        // Restricts the files to this feature, or the "girth.txt" of the first one would appear in
        // each result.
        const QString ofFeature = "REL_GLOBALID = '" + outing.feature["GlobalID"].toString() + '\'';
        QStringList left = valuesOf(service.attachments(ofFeature), "ATT_NAME") +
                           valuesOf(service.rows(2), "Note");
        // Two sorted lists one after the other are not sorted as a whole, and the expected lists
        // are.
        left.sort();
        QTEST(left, "left");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The upload has brought the feature back, and only this device has its photo.
    void aPhotoReturnsAfterAnUploadThatBringsItsFeatureBack() {
        SharedFeature outing;
        FeatureService& service = outing.service;
        QVERIFY(outing.note("mine"));
        service.chooseTroubles(
            [&, isFirst = true](Request request, const HttpRequest& sent) mutable -> Trouble {
                // Others delete the feature just before the first upload is carried out. The
                // upload therefore adds the row again, without its photo. Once is enough: a second
                // removal would undo the upload.
                if (namesUpload(request, sent) && std::exchange(isFirst, false))
                    outing.removeThere();
                return {};
            });
        QCOMPARE(outing.sync(SyncDirectionUpload), "done");
        // A sync that only uploads leaves the photo out. The next full one finds that it is
        // missing and sends it.
        QCOMPARE(service.attachments().size(), 0);
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(service.rows(0).size(), 3);
        QCOMPARE(service.attachments().size(), 1);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // A colleague, who has replaced one of its photos, brings the feature back. Here another one
    // was replaced, and a third was left alone.
    void filesOfAFeatureThatOthersBringBackAreThereOnce() {
        // photos now has "girth.txt", "theirs" and "nobody's" in this order. The first is replaced
        // here, the second by the colleague, and the third by nobody.
        SharedFeature outing({"theirs", "nobody's"});
        outing.replaceAttachment(1, 1, "mine");
        // This changes the remembered row only. The service gets it with bringBack(), as the
        // colleague's version under the same id.
        outing.photos[1]["ATT_NAME"] = outing.photos[1]["DATA"] = "theirs, replaced";
        outing.removeThere();
        QCOMPARE(outing.sync(), "done");
        // The colleague also brings the former "girth.txt", as he knows nothing of its
        // replacement. It has to give way to "mine".
        outing.bringBack(outing.photos);
        // The second sync would show files that are sent again or come back late.
        for (int sync = 0; sync < 2; ++sync)
            QCOMPARE(outing.sync(), "done");
        QCOMPARE(outing.photosThere(), QStringList({"mine", "nobody's", "theirs, replaced"}));
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // Edits have kept a feature that others had deleted, and it is given up here after an upload
    // that did not arrive. Somebody has brought it back meanwhile, and works on it.
    void aFeatureThatIsGivenUpStaysWithWhoeverBringsItBack() {
        SharedFeature outing;
        FeatureService& service = outing.service;
        QVERIFY(outing.note("mine"));
        outing.removeThere();
        // The upload is refused before it is named, so the service cannot have the feature from
        // here. When it appears there, somebody else must have brought it back.
        service.troubleNext(Request::RegisterUpload, {Trouble::Refuse});
        QVERIFY(outing.sync() != "done");
        outing.feature["Count"] = 9;
        outing.bringBack({});
        // The deletion here is meant for the feature that was kept for the sake of the edit, not
        // for the one that somebody has restored and works on with count 9.
        QVERIFY(outing.observations().deleteFeature(1));
        // The app learns of the return in a sync that sends nothing. The full sync after it must
        // not send the deletion after all.
        QCOMPARE(outing.sync(SyncDirectionDownload), "done");
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(service.rows(0).size(), 3);
        QCOMPARE(outing.observations().numberOfFeatures(), 3);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The service had deleted the first feature, and has it again without its photo from the
    // upload. That also brings a feature whose photo others delete at once.
    void onlyPhotosOfReturnedFeaturesAreSentAgain() {
        SharedFeature outing;
        FeatureService& service = outing.service;
        QVERIFY(outing.note("mine"));
        GeodatabaseFeatureTable& table = outing.observations();
        // The new feature gets a photo that others delete as soon as it arrives, to set a wanted
        // absence beside the accidental one of the first feature's photo.
        const qint64 added = table.addFeature(table.createNewFeature({{"Note", "new"}}, {}));
        const GeodatabaseAttachment photo("unwanted", "unwanted", "text/plain");
        QVERIFY(table.addAttachment(added, &photo).isSuccess());
        service.chooseTroubles(
            [&, isFirst = true](Request request, const HttpRequest& sent) mutable -> Trouble {
                const QList<FeatureService::Row> unwanted =
                    service.attachments("ATT_NAME = 'unwanted'");
                // Before the first upload is applied, the old feature is removed, so the upload
                // brings it back bare. At a later synchronize request, once "unwanted" has
                // arrived, it is removed too.
                if (namesUpload(request, sent) && std::exchange(isFirst, false))
                    outing.removeThere();
                else if (request == Request::Synchronize && !unwanted.isEmpty())
                    service.removeAttachment(unwanted[0]["GLOBALID"].toString());
                return {};
            });
        QCOMPARE(outing.sync(), "done");
        // 3 features and the new one.
        QCOMPARE(service.rows(0).size(), 4);
        // "girth.txt" was sent again because its feature came back without it. "unwanted" was not,
        // because its feature had never been away.
        QCOMPARE(service.attachments().size(), 1);
        QCOMPARE(service.attachments()[0]["ATT_NAME"].toString(), "girth.txt");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void aReplacedFileStaysWhenOthersBringTheFormerOneBack_data() {
        QTest::addColumn<bool>("isKept");
        QTest::newRow("with its feature") << false;
        QTest::newRow("while it is kept here") << true;
    }

    // It was replaced and synced. Others delete the feature, and a colleague who knew only the
    // former file brings both back.
    void aReplacedFileStaysWhenOthersBringTheFormerOneBack() {
        QFETCH(bool, isKept);
        SharedFeature outing;
        // The replacement is synced, so nothing here waits to be sent any more. The app has to
        // remember by itself that the former file was given up.
        outing.replaceAttachment(1, 1, "mine");
        QCOMPARE(outing.sync(), "done");
        outing.removeThere();
        if (isKept) {
            // The edit keeps the feature here although others have deleted it, and the download
            // alone makes the app learn of that deletion before the colleague returns the feature.
            QVERIFY(outing.note("mine"));
            QCOMPARE(outing.sync(SyncDirectionDownload), "done");
        }
        // The remembered files are those from before the replacement, so the colleague brings the
        // former "girth.txt".
        outing.bringBack(outing.photos);
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(outing.photosThere(), QStringList("mine"));
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void whatOthersLeaveOutOfAFeatureStaysAwayIfItWasKeptHere_data() {
        QTest::addColumn<bool>("isGivenUp");
        QTest::addColumn<bool>("isBackLater");
        // The table runs through three fates of the kept feature: still kept, deleted here just
        // before its return, and deleted here and synced before its return.
        QTest::newRow("until they bring it back") << false << false;
        QTest::newRow("and was given up then") << true << false;
        QTest::newRow("and was given up long before") << true << true;
    }

    // A photo was taken here, for which the feature stays. Others have deleted the second one.
    void whatOthersLeaveOutOfAFeatureStaysAwayIfItWasKeptHere() {
        QFETCH(bool, isGivenUp);
        QFETCH(bool, isBackLater);
        SharedFeature outing({"second"});
        const GeodatabaseAttachment photo("mine", "mine", "text/plain");
        // The new photo is an edit for which the feature is kept when others delete it.
        QVERIFY(outing.observations().addAttachment(1, &photo).isSuccess());
        outing.removeThere();
        QCOMPARE(outing.sync(), "done");
        // The conflict is reported once, with a single entry.
        QCOMPARE(outing.refusedOperations, QStringList("NoType"));
        if (isGivenUp)
            QVERIFY(outing.observations().deleteFeature(1));
        if (isBackLater) {
            // An edit elsewhere gives this sync something to fetch. In it the deletion from here
            // is settled before the feature returns.
            outing.service.edit(2, {{"Note", "theirs"}});
            QCOMPARE(outing.sync(), "done");
        }
        outing.feature["Count"] = 9;
        // Of photos[0] and photos[1] only the first comes back, "girth.txt". "second" is left out
        // and must not be restored from here.
        outing.bringBack({outing.photos[0]});
        QCOMPARE(outing.sync(), "done");
        // The user is told that his deletion was refused if it was still waiting when the feature
        // returned. Once it had been settled, there was nothing left to refuse.
        const bool isTold = isGivenUp && !isBackLater;
        QCOMPARE(outing.refusedOperations, isTold ? QStringList("Delete") : QStringList());
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(outing.refusedOperations, QStringList());
        // "mine" stays with the feature unless that had been given up long before. "second"
        // appears in neither list.
        QCOMPARE(outing.photosThere(),
                 isBackLater ? QStringList("girth.txt") : QStringList({"girth.txt", "mine"}));
        // The colleague's count 9 stays, whatever was done here.
        QCOMPARE(outing.service.rows(0).last()["Count"].toInt(), 9);
        QCOMPARE(outing.observations().numberOfFeatures(), 3);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    void whatIsEnteredAnewWithAReturnedFeatureIsThereOnce_data() {
        QTest::addColumn<bool>("isKept");
        QTest::newRow("before the next sync") << false;
        QTest::newRow("while it is kept here") << true;
    }

    // They have the same values, but other ids.
    void whatIsEnteredAnewWithAReturnedFeatureIsThereOnce() {
        QFETCH(bool, isKept);
        // Two files with the same name and content on purpose: they have to be matched one to one,
        // and not all with the same counterpart.
        SharedFeature outing({"photo", "photo"}, 1);
        FeatureService& service = outing.service;
        QList<FeatureService::Row> visits = service.rows(2);
        outing.removeThere();
        if (isKept) {
            QVERIFY(outing.note("mine", outing.id));
            QCOMPARE(outing.sync(SyncDirectionDownload), "done");
        }
        // photos[0] is the "girth.txt" of the first feature, which was never deleted.
        outing.photos.removeFirst(); // of another feature
        for (FeatureService::Row& photo : outing.photos) {
            // Without ids the service takes the files and visits for new ones, as if somebody had
            // entered them by hand. Nothing but their values connects them with those that are
            // still here.
            photo.remove("ATTACHMENTID");
            photo.remove("GLOBALID");
        }
        outing.bringBack(outing.photos);
        for (FeatureService::Row& visit : visits) {
            visit.remove("OBJECTID");
            visit.remove("GlobalID");
            service.edit(2, visit);
        }
        // Copies from here could also be sent one sync later, so a second one follows before the
        // count.
        for (int sync = 0; sync < 2; ++sync)
            QCOMPARE(outing.sync(), "done");
        // One file of the first feature and the two equal ones. Four of them would mean that the
        // local copies were sent as well, one that equal files were merged.
        QCOMPARE(outing.photosThere(), QStringList({"girth.txt", "photo", "photo"}));
        QCOMPARE(valuesOf(service.rows(2), "Note"), QStringList({"first", "second"}));
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The upload has added the row, without an answer. Named again, it arrives, but the service
    // refuses to say so, and the app ends as soon as that is found out.
    void aDeletionOutlastsAnUploadThatIsFoundAtTheService() {
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        const qint64 added = table.addFeature(table.createNewFeature({{"Note", "new"}}, {}));
        QVERIFY(outing.note("mine"));
        // The app cannot know whether the new row is at the service, and the row is deleted here
        // while that is open.
        service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
        QVERIFY(outing.sync() != "done");
        QVERIFY(table.deleteFeature(added));
        // This time the upload takes effect and the service answers with a refusal, so the app can
        // find out just by fetching and coming upon its own row.
        service.troubleNext(Request::ApplyUpload, {Trouble::Refuse, Trouble::After});
        std::atomic<bool> isTraced = false, isOver = false;
        service.chooseTroubles([&](Request request, const HttpRequest&) {
            // The first download marks the moment at which the app looks for its upload. From the
            // next synchronize request on, all requests hang, as isOver stays true once it is set.
            isTraced = isTraced || request == Request::Download;
            isOver = isOver || (isTraced && request == Request::Synchronize);
            return Trouble{isOver ? Trouble::Stall : Trouble::None};
        });
        outing.startSync();
        QTRY_VERIFY_WITH_TIMEOUT(isOver, 60000);
        // The app ends between finding the row and deleting it. The deletion has to be on disk by
        // then, or the row would stay at the service for good.
        outing.restart();
        service.chooseTroubles({});
        QVERIFY(outing.note("mine again"));
        // First a sync that fetches nothing, then a full one: the deletion must get lost in
        // neither.
        QCOMPARE(outing.sync(SyncDirectionUpload), "done");
        QCOMPARE(outing.sync(), "done");
        // The 3 features from the start, without the added one, on both sides.
        QCOMPARE(service.rows(0).size(), 3);
        QCOMPARE(table.numberOfFeatures(), 3);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // The service may have had the first value, which a colleague could have seen, but no later
    // one.
    void onlyWhatTheServiceMayHaveHadWaits() {
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        const auto trouble = [&](Trouble::Kind kind, bool isRegistrationRefused) {
            // Captured by value, as the function is used after this call has returned.
            service.chooseTroubles([=](Request request, const HttpRequest& sent) -> Trouble {
                const bool isUpload = namesUpload(request, sent);
                if (request == Request::RegisterUpload && isRegistrationRefused)
                    return {Trouble::Refuse};
                return {isUpload ? kind : Trouble::None};
            });
        };
        QVERIFY(outing.note("first"));
        // The upload with "first" is named and its answer lost, so "first" may be at the service
        // and seen by others.
        trouble(Trouble::Cut, false);
        QVERIFY(outing.sync() != "done");
        QVERIFY(outing.note("second"));
        // From now on neither a registration nor a naming succeeds, so "second" cannot have got
        // there, however often the sync is tried.
        trouble(Trouble::Refuse, true);
        for (int refusal = 0; refusal < 2; ++refusal)
            QVERIFY(outing.sync() != "done");
        service.edit(FeatureService::Observations,
                     {{"GlobalID", service.rows(0)[0]["GlobalID"]}, {"Note", "theirs"}});
        service.chooseTroubles({});
        // The download brings "theirs" while "second" waits here.
        QCOMPARE(outing.sync(SyncDirectionDownload), "done");
        QCOMPARE(outing.sync(), "done");
        // Whoever wrote "theirs" may have known "first", but not "second". The newer note from
        // here therefore wins and is not held back with the doubtful one.
        QCOMPARE(service.rows(FeatureService::Observations)[0]["Note"].toString(), "second");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // They lie outside the area in which a national grid has coordinates.
    void placesThatACopyCannotHoldStayAtTheService() {
        Outing outing;
        FeatureService& service = outing.service;
        const QVariantMap place{{"x", -11000000}, {"y", 0}};
        service.edit(FeatureService::Observations, {{"Note", "far away"}, {"geometry", place}});
        service.edit(FeatureService::Observations, {{"Note", "farther"}, {"geometry", place}});
        // EPSG 25833 is ETRS89 / UTM zone 33N. The copy keeps its places in this grid, while the
        // service goes on using its own coordinates, so each shape is converted on the way here
        // and back.
        QCOMPARE(outing.generate(false, SyncModelGeodatabase, SpatialReference(25833)), "done");
        const auto sent = [&](int row) { return service.rows(FeatureService::Observations)[row]; };
        const int count = service.rows(FeatureService::Observations).size();
        // Two rows were added last, and count - 2 is the first of them, "far away". "farther" is
        // not edited.
        const qint64 far = sent(count - 2)["OBJECTID"].toLongLong();
        const QVariant near = sent(0)["geometry"];

        for (const qint64 edited : {qint64(1), far})
            QVERIFY(outing.note("mine", edited));
        // The place has no coordinates in the grid, so the copy holds an empty shape for it. That
        // emptiness is no edit.
        QVERIFY(outing.observations().feature(far)->geometry().isEmpty());
        QCOMPARE(outing.sync(), "done");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
        for (const int row : {0, count - 2})
            QCOMPARE(sent(row)["Note"].toString(), "mine");
        QVERIFY(!sent(0)["geometry"].isNull());
        // The note was sent, but not the empty shape: the service still has exactly the place that
        // was entered there.
        QCOMPARE(sent(count - 2)["geometry"].toMap(), place);

        Feature* const moved = outing.observations().feature(far);
        // A shape that is set on purpose is sent, even where the copy had none before.
        moved->setGeometry(outing.observations().feature(1)->geometry());
        QVERIFY(outing.observations().updateFeature(far, moved));
        QCOMPARE(outing.sync(), "done");
        // Compared as whole numbers, as the conversion to the grid and back may change the
        // fractions.
        QCOMPARE(sent(count - 2)["geometry"].toMap()["x"].toInt(), near.toMap()["x"].toInt());
    }

    void anUploadThatIsRefusedBeforeItIsNamedLeavesNoDoubt() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        outing.visit();
        // The registration fails, so the service has never heard of this upload by name.
        outing.service.troubleNext(Request::RegisterUpload, {Trouble::Refuse});
        QVERIFY(outing.sync() != "done");
        // The visit is given up, which makes the next upload differ from the refused one.
        outing.visits().clearEdits();
        outing.service.edit(
            FeatureService::Observations,
            {{"GlobalID", outing.service.rows(0)[0]["GlobalID"]}, {"Note", "theirs"}});
        QCOMPARE(outing.sync(), "done");
        // No one can have seen "mine" before writing "theirs", so the usual rule holds and the
        // edit from here wins. If the refused upload were treated as possibly arrived, "theirs"
        // would stay.
        QCOMPARE(outing.service.rows(0)[0]["Note"].toString(), "mine");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // Its records do not come along when a geodatabase is moved.
    void anUploadThatMayHaveArrivedStaysInDoubtWithoutItsRecord() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        outing.service.troubleNext(Request::ApplyUpload, {Trouble::Cut});
        QVERIFY(outing.sync() != "done");
        // Removes the records and leaves the geodatabase, as when just the file is taken
        // elsewhere. The doubt about the upload therefore has to be noted in the geodatabase
        // itself.
        QVERIFY(QDir(outing.folder.filePath("SyncGeodatabaseRequest")).removeRecursively());
        // One more failed attempt, this time before the naming. It must not wipe out the doubt
        // that the first one has left.
        outing.service.troubleNext(Request::RegisterUpload, {Trouble::Refuse});
        QVERIFY(outing.sync() != "done");
        outing.service.edit(
            FeatureService::Observations,
            {{"GlobalID", outing.service.rows(0)[0]["GlobalID"]}, {"Note", "theirs"}});
        QCOMPARE(outing.sync(), "done");
        // Here "theirs" stays, since its author may have seen "mine" and changed it knowingly.
        QCOMPARE(outing.service.rows(0)[0]["Note"].toString(), "theirs");
    }

    void whatACopyOfTheFileHasSentStaysAsItIsThereNow_data() {
        QTest::addColumn<bool>("hasUpdate");
        QTest::newRow("only new features") << false;
        QTest::newRow("changed ones, too") << true;
    }

    // The other device has synced first, and others have gone on with what it has sent.
    void whatACopyOfTheFileHasSentStaysAsItIsThereNow() {
        QFETCH(const bool, hasUpdate);
        Outing outing;
        FeatureService& service = outing.service;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.observations().addFeature(
            outing.observations().createNewFeature({{"Note", "new"}, {"Count", 10}}, {})));
        // The first feature is an old one. Feature 4 is the one just added after the 3 from the
        // start, so there are edits on a row that the service knows and on one that it does not.
        if (hasUpdate)
            QVERIFY(outing.note("mine") && outing.note("mine", 4));
        const QString path = outing.geodatabase->path(), copy = outing.folder.filePath("copy");
        // Closed before copying, so that the file on disk is complete. Both files then hold the
        // same unsent edits with the same GlobalIDs.
        outing.geodatabase.reset();
        QVERIFY(QFile::copy(path, copy));
        outing.geodatabase = std::make_unique<Geodatabase>(path);
        QCOMPARE(outing.sync(), "done");
        const auto rowsThere = [&] { return service.rows(FeatureService::Observations); };
        service.edit(
            0, {{"GlobalID", rowsThere().last()["GlobalID"]}, {"Count", 20}, {"Note", "theirs"}});
        service.edit(0, {{"GlobalID", rowsThere().first()["GlobalID"]}, {"Note", "theirs"}});

        // The copy is synced second and still believes that it has everything to send. The visit
        // is new in it and has to arrive.
        outing.geodatabase = std::make_unique<Geodatabase>(copy);
        outing.visit();
        QCOMPARE(outing.sync(), "done");
        // 3 and the new one. The copy's row has the GlobalID of the one already sent and must not
        // be added again.
        QCOMPARE(rowsThere().size(), 4);
        QCOMPARE(rowsThere().last()["Count"].toInt(), 20);
        QCOMPARE(rowsThere().last()["Note"].toString(), "theirs");
        QCOMPARE(rowsThere().first()["Note"].toString(), "theirs");
        QCOMPARE(service.rows(FeatureService::Visits).size(), 3);
        // The two changed rows, 1 and 4, are reported as refused and remain as local edits. A
        // feature that was merely added twice is settled without a word.
        QCOMPARE(outing.refusedOperations.size(), hasUpdate ? 2 : 0);
        QCOMPARE(outing.geodatabase->hasLocalEdits(), hasUpdate);
        if (!hasUpdate)
            return;
        // After the user has seen the refusal and edits again, his notes go over those of the
        // others.
        QVERIFY(outing.note("mine after all") && outing.note("mine after all", 4));
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(rowsThere().first()["Note"].toString(), "mine after all");
        QCOMPARE(rowsThere().last()["Note"].toString(), "mine after all");
    }

    // Its record has only two members of those that this version writes.
    void anUploadThatAnEarlierVersionHasNamedIsInDoubt() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        // The upload is carried out without an answer, and the app ends while it waits. That
        // leaves a record of a sync that has named its upload.
        outing.service.troubleNext(Request::Synchronize, {Trouble::Stall, Trouble::After});
        outing.startSync();
        // The note at the service shows that the upload has taken effect. A restart before that
        // could leave a different state.
        QTRY_COMPARE_WITH_TIMEOUT(outing.service.rows(0)[0]["Note"].toString(), "mine", 60000);
        outing.restart();

        QDirIterator record(outing.folder.path(), {"SyncRun"}, QDir::Files,
                            QDirIterator::Subdirectories);
        const QVariantMap members = JsonUtility::readFile(record.next());
        // Writes the record back with two members alone. The others have to be treated as unknown
        // when they are missing, and the upload as one that may have arrived.
        QVERIFY(FileUtility::writeFile(
            record.filePath(),
            JsonUtility::toBytes({{"startTime", members["startTime"]},
                                  {"uploadGeneration", members["uploadGeneration"]}})));
        outing.service.edit(
            FeatureService::Observations,
            {{"GlobalID", outing.service.rows(0)[0]["GlobalID"]}, {"Note", "theirs"}});
        QCOMPARE(outing.sync(), "done");
        // As the upload may have been seen, the others' note stays.
        QCOMPARE(outing.service.rows(0)[0]["Note"].toString(), "theirs");
    }

    void aSyncMayBeginWhileTheGeodatabaseIsGeneratedAnew() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.visit();
        const QString copy = outing.folder.filePath("copy.geodatabase");
        // Generated into a file of its own, which then serves as the new state for the renewal
        // below.
        outing.task->generateGeodatabase({{0, 2}, {}, false, SyncModelGeodatabase, {}, {}}, copy);
        QCOMPARE(outing.end(), "done");
        const QString path = Replica(*outing.geodatabase).path();
        // Claims the file as a renewal does, so that the sync that starts next finds it taken and
        // has to wait.
        File_claim turn = try_to_claim(path);
        outing.startSync();
        // Gives the sync time to get to the claim before the file is changed under it.
        QTest::qWait(100);
        // Replaces the state of the geodatabase from the fresh copy while the sync waits. The sync
        // must look at the file again once it has its turn and not use what it read before.
        Core_gdb::renew_replica(Core_gdb::Database::open_database(path.toStdString()),
                                Core_gdb::Database::open_database(copy.toStdString()), false, {});
        turn.reset();
        QCOMPARE(outing.end(), "done");
        // The 2 visits from the start and the one from here, which the renewal has carried over
        // and the sync has sent.
        QCOMPARE(outing.service.rows(FeatureService::Visits).size(), 3);
        QVERIFY(!outing.geodatabase->hasLocalEdits());
    }

    // Which comes first, and has the upload made anew.
    void anEditMayComeWhileAnUploadIsMade() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.visit();
        const Replica replica(*outing.geodatabase);
        const QString delta = outing.folder.filePath("delta");
        // When the two threads meet is a matter of chance, so there are several rounds.
        for (int i = 0; i < 5; ++i) {
            auto upload = std::async(std::launch::async, [&] {
                return replica.create_client_delta(replica.sync_geodatabase_parameters(), 0, delta);
            });
            // Keeps adding visits for as long as the other thread makes its delta. Asking with 0 s
            // does not wait, so there is no pause between the edits.
            while (upload.wait_for(0s) != std::future_status::ready)
                outing.visit();
            // get() also passes on an exception from the other thread. The result has to be
            // positive in spite of the edits that came in between.
            QVERIFY(upload.get() > 0);
        }
    }

    void aReplicaThatOnlyDownloadsHasNothingToAcknowledge() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.visit();
        // Turns the replica into one that only downloads, directly in its stored definition. The
        // visit made before stays an edit that is not sent.
        outing.geodatabase->featureCache()->get_database()->change_replica_(
            [](auto& replica) { replica.sync_direction = Core_gdb::Sync_direction::download; });
        outing.service.edit(FeatureService::Visits, {{"Note", "theirs"}});
        QCOMPARE(outing.sync(), "done");
        // 2 from the start, 1 from here and 1 from others. Nothing was registered for upload,
        // neither for the visit nor to confirm the download.
        QCOMPARE(outing.visits().numberOfFeatures(), 4);
        QCOMPARE(outing.service.requestCount(Request::RegisterUpload), 0);
    }

    void theFileShrinksWithWhatIsDeleted() {
        Outing outing;
        QCOMPARE(outing.generate(true), "done");
        GeodatabaseFeatureTable& table = outing.observations();
        // 20 << 20 is 20 MiB, far more than the rest of the file, so the size tells whether the
        // photo is in it.
        const GeodatabaseAttachment photo(QByteArray(20 << 20, 'x'), "photo", "text/plain");
        QSignalSpy added(&table, &GeodatabaseFeatureTable::addAttachmentComplete);
        table.addAttachment(1, &photo);
        QVERIFY(added.wait(60000));
        QCOMPARE(outing.sync(), "done");
        const QFileInfo file(outing.geodatabase->path());
        // A new QFileInfo is made for each look because one object keeps the size that it has
        // read. The size is waited for, since the file need not have reached it when the sync
        // ends.
        QTRY_VERIFY_WITH_TIMEOUT(QFileInfo(file.filePath()).size() > 20 << 20, 60000);
        QVERIFY(table.deleteFeature(1));
        QCOMPARE(outing.sync(), "done");
        // Below 5 MiB: the space of the photo was given back to the disk and not just marked as
        // free within the file.
        QTRY_VERIFY_WITH_TIMEOUT(QFileInfo(file.filePath()).size() < 5 << 20, 60000);
        QCOMPARE(table.numberOfFeatures(), 2);
    }

    // What was synced since is nowhere else. Its generation tells that.
    void theFormerGeodatabaseStaysIfTheServiceWasSetBack() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.visit();
        QCOMPARE(outing.sync(), "done");
        const auto replica = Core_gdb::Database::open_database(
            outing.folder.filePath("visits.geodatabase").toStdString());
        // Puts the device 100 generations ahead. That looks the same as a service which was
        // restored from an older state and counts lower than the device remembers.
        replica->change_replica_([](auto& definition) { definition.server_gen += 100; });
        // The restored service has none of the visits, so the file here is the last to hold them.
        for (const FeatureService::Row& row : outing.service.rows(FeatureService::Visits))
            outing.service.remove(FeatureService::Visits, row["GlobalID"].toString());
        // The second generation shows that an orderly geodatabase is not set aside once more:
        // there is a single former file afterwards.
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(outing.generate(), "done");
            QCOMPARE(outing.visits().numberOfFeatures(), 0);
        }
        QCOMPARE(QDir(outing.folder.path()).entryList({"visits_former*.geodatabase"}),
                 QStringList("visits_former.geodatabase"));
        Geodatabase former(outing.folder.filePath("visits_former.geodatabase"));
        // All 3 visits, the 2 from the start and the synced one, are in the former file.
        QCOMPARE(
            former.geodatabaseFeatureTableByLayerId(FeatureService::Visits)->numberOfFeatures(), 3);
    }

    // "done" has given way to "closed", and there are new kinds.
    void fieldsTakeTheValuesThatTheServiceHasForThemNow() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        const auto update = [&](qint64 id, const QVariantMap& attributes) {
            // A change made of attributes alone, without a shape.
            Feature change({}, attributes);
            return outing.observations().updateFeature(id, &change);
        };
        // Entered while "done" is still allowed, and sent after the service has dropped it.
        QVERIFY(update(2, {{"Status", "done"}}));
        outing.service.changeDescriptions([](int layer, QVariantMap& description) {
            if (layer != FeatureService::Observations)
                return;
            // The description is changed as text. Compact output with the keys in order makes the
            // fragments below match exactly. One that did not match would leave the description as
            // it was.
            QByteArray json =
                QJsonDocument::fromVariant(description).toJson(QJsonDocument::Compact);
            // Three changes: "closed" takes the place of "done", the range is widened from 100 to
            // 500, and a type 7 comes with a list of its own for Status that allows nothing but
            // "empty".
            json.replace(R"({"code":"done","name":"Done"})", R"({"code":"closed","name":"Closed"})")
                .replace("[1,100]", "[1,500]")
                .replace(R"("types":[)", R"("types":[{"id":7,"name":"Nest","domains":{"Status":)"
                                         R"({"type":"codedValue","name":"Nests","codedValues":)"
                                         R"([{"code":"empty","name":"Empty"}]}}},)");
            description = QJsonDocument::fromJson(json).toVariant().toMap();
        });
        outing.service.edit(
            0, {{"GlobalID", outing.service.rows(0)[0]["GlobalID"]}, {"Status", "closed"}});
        QSignalSpy renewed(&outing.observations(), &GeodatabaseFeatureTable::described);
        QCOMPARE(outing.sync(), "done");
        // A value that was entered when it was valid is sent all the same and not discarded.
        QCOMPARE(outing.service.rows(0)[1]["Status"], "done"); // was entered before
        // The signal may have come during the sync already, and then waiting for another would
        // fail.
        QVERIFY(renewed.count() == 1 || renewed.wait());
        // The second round works on the geodatabase after it was closed and opened again, so the
        // new descriptions have to be stored in the file.
        for (int opened = 0; opened < 2; ++opened) {
            GeodatabaseFeatureTable& observations = outing.observations();
            const Field status = observations.field("Status");
            QCOMPARE(qobject_cast<CodedValueDomain*>(status.domain())->codedValues().keys(),
                     QStringList({"closed", "open"}));
            QCOMPARE(observations.featureType("7").name(), "Nest");
            // 101 and then 102 lie above the former limit of 100 and within the new one.
            QVERIFY(update(3, {{"Status", "closed"}, {"Count", 101 + opened}}));
            QVERIFY(update(1, {{"Kind", 7}, {"Status", "empty"}}));
            // Row 2 still has "done", which is no longer in the list. An edit of its other fields
            // must not fail because of that.
            QVERIFY(update(2, {{"Note", "still done"}}));
            // The message has to be announced before it comes, and the test fails if it does not.
            // It goes with the refusal below: "done" can stay but not be entered anew.
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression("domain"));
            QVERIFY(!update(3, {{"Status", "done"}}));
            QCOMPARE(outing.sync(), "done");
            QCOMPARE(outing.service.rows(0)[2]["Count"], 101 + opened);
            const QString path = outing.geodatabase->path();
            outing.geodatabase.reset();
            // Opening the file makes new tables, so the reference at the top of the loop is taken
            // again in each round.
            outing.geodatabase = std::make_unique<Geodatabase>(path);
        }
        QCOMPARE(valuesOf(outing.service.rows(0), "Status"),
                 QStringList({"closed", "done", "empty"}));
    }

    // The service has renamed "Zustan" to "Status" since the file was made.
    void whatWasEnteredInARenamedFieldStays() {
        const auto collecting = collectLog();
        const auto timesTold = [] {
            const std::lock_guard lock(logged_mutex);
            // Reading empties the text, so each call counts what was logged since the one before.
            return std::exchange(logged, {}).count("Observations: Status is new, Zustan is gone");
        };
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        outing.geodatabase.reset();
        const QString path = outing.folder.filePath("visits.geodatabase");
        QByteArray bytes = FileUtility::readFile(path);
        // Both names have six letters, so replacing the bytes moves nothing in the file and it
        // remains a readable database. It is closed at this point and opened again afterwards.
        QVERIFY(FileUtility::writeFile(path, bytes.replace("Status", "Zustan")));
        outing.geodatabase = std::make_unique<Geodatabase>(path);
        // Reads the field by its former name, which works in a file that has not been made anew.
        const auto state = [](const Geodatabase& geodatabase) {
            return geodatabase.geodatabaseFeatureTableByLayerId(FeatureService::Observations)
                ->feature(2)
                ->attributeValue("Zustan")
                .toString();
        };

        const QString first = outing.service.rows(0)[0]["GlobalID"].toString();
        for (const int count : {5, 6}) {
            outing.service.edit(0, {{"GlobalID", first}, {"Count", count}});
            QCOMPARE(outing.sync(), "done");
        }
        // Two syncs, one message: the difference is told once and not with each sync.
        QCOMPARE(timesTold(), 1);

        Feature* const feature = outing.observations().feature(2);
        feature->setAttributeValue("Zustan", "done");
        QVERIFY(outing.observations().updateFeature(2, feature));
        // The generation succeeds but leaves the file as it was, because it has an edit in a field
        // that the service no longer knows. The former name still has its value there.
        QCOMPARE(outing.generate(), "done");
        QCOMPARE(timesTold(), 1);
        QVERIFY(outing.geodatabase->hasLocalEdits());
        QCOMPARE(state(*outing.geodatabase), "done");

        QCOMPARE(outing.sync(), "done");
        // The sync counts the edit as done, although there is no field at the service that could
        // take the value.
        QVERIFY(!outing.geodatabase->hasLocalEdits());
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(outing.generate(), "done");
            // With nothing left to send, the file is replaced and has the new name. "open" is what
            // the service holds: the value from "Zustan" was not put into "Status".
            QCOMPARE(outing.observations().feature(2)->attributeValue("Status").toString(), "open");
        }
        QCOMPARE(QDir(outing.folder.path()).entryList({"visits_former*.geodatabase"}),
                 QStringList("visits_former.geodatabase"));
        // The value that could not be sent remains in the file that was set aside.
        QCOMPARE(state(Geodatabase(outing.folder.filePath("visits_former.geodatabase"))), "done");
    }

    void theServiceMayComeBackFromABackupAtAnotherAddress_data() {
        QTest::addColumn<bool>("hasEdit");
        QTest::newRow("everything was sent") << false;
        QTest::newRow("with an edit") << true;
    }

    void theServiceMayComeBackFromABackupAtAnotherAddress() {
        QFETCH(bool, hasEdit);
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        // The state of the backup: one row, taken before the visit and the edits were made.
        const FeatureService::Row saved = outing.service.rows(0)[0];
        outing.visit();
        QCOMPARE(outing.sync(), "done");
        if (hasEdit) {
            QVERIFY(outing.note("mine", 1));
            QVERIFY(outing.note("mine", 2));
            // A refusal in the middle of a sync leaves a record that speaks of the former address.
            // It has to be gone after the move.
            outing.service.troubleNext(Request::RegisterUpload, {Trouble::Forbid});
            QVERIFY(outing.sync() != "done"); // which leaves a record
        }

        FeatureService restored;
        // The new service begins with rows of its own. They are replaced by the saved one, so that
        // it has this row under the same GlobalID as the former service.
        for (const FeatureService::Row& row : restored.rows(0))
            restored.remove(0, row["GlobalID"].toString());
        restored.edit(0, saved);
        outing.useServiceAt(restored.url());
        // The restored service does not know the replica, so a sync alone cannot succeed. It takes
        // a generation first, after which the geodatabase names the new address.
        QVERIFY(outing.sync().startsWith("There is no replica"));
        QCOMPARE(outing.generate(), "done");
        QCOMPARE(outing.geodatabase->serviceUrl(), restored.url());
        QCOMPARE(outing.sync(), "done");
        QVERIFY(!outing.geodatabase->hasLocalEdits());
        const QStringList notes = valuesOf(restored.rows(0), "Note");
        // With edits there are two rows: the saved one and the second, which the backup lacks and
        // which is brought there because it was edited. Without edits the saved row is alone.
        QCOMPARE(notes, hasEdit ? QStringList({"mine", "mine"}) : valuesOf({saved}, "Note"));
        QCOMPARE(outing.observations().numberOfFeatures(), notes.size());

        const QDir folder(outing.folder.path());
        QVERIFY(!folder.exists("SyncGeodatabaseRequest"));
        Geodatabase former(folder.filePath("visits_former.geodatabase"));
        // What the backup does not have is kept in the former file, with all 3 features and the
        // former address.
        QCOMPARE(former.geodatabaseFeatureTableByLayerId(0)->numberOfFeatures(), 3);
        QCOMPARE(former.serviceUrl(), outing.service.url());
    }

    void editsGoToNoOtherService() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        QVERIFY(outing.note("mine"));
        const FeatureService other;
        outing.useServiceAt(other.url());
        // There are unsent edits here, and the service at the new address is a different one. The
        // generation has to refuse, or the edits would be sent to strangers or lost.
        QVERIFY(outing.generate().contains("is of another service"));
        outing.restart();
        // After the restart the sync goes to the service that the geodatabase comes from, and the
        // note arrives there.
        QCOMPARE(outing.sync(), "done");
        QCOMPARE(outing.service.rows(0)[0]["Note"].toString(), "mine");
    }

    // In a folder that several accounts share, another one can prepare it.
    void nothingIsWrittenToAForeignRecoveryFolder() {
        Outing outing;
        const QTemporaryDir elsewhere;
        const QString folder = outing.folder.filePath("GenerateGeodatabaseRequest");
        // The folder for the records is a link to one that lies elsewhere. The task must notice
        // that before it writes, which is why the other folder has to remain empty.
        QVERIFY(QFile::link(elsewhere.path(), folder));
        QVERIFY(outing.generate().contains("belongs to another account"));
        QVERIFY(QDir(elsewhere.path()).isEmpty());
        // This removes the link and not the folder that it leads to. After that the generation
        // makes its own folder and succeeds.
        QVERIFY(QFile::remove(folder));
        QCOMPARE(outing.generate(), "done");
    }

    void onlyTheNamedJobIsCancelled() {
        Outing outing;
        QCOMPARE(outing.generate(), "done");
        // Many polls keep both jobs running long enough for the cancellation to come in the middle
        // of them.
        outing.service.setJobPolls(20);
        QSignalSpy statuses(outing.task.get(), &GeodatabaseSyncTask::geodatabaseStatus);
        outing.task->generateGeodatabase({{1}, {}, false, SyncModelLayer, {}, {}},
                                         outing.folder.filePath("trails.geodatabase"));
        // The first status is the one that names the job, and cancelJob() gets it below. It is
        // awaited before the sync starts, so it cannot belong to that.
        QVERIFY(statuses.wait(60000));
        outing.startSync();
        outing.task->cancelJob(statuses[0][0].value<GeodatabaseSyncStatusInfo>());
        // The sync that runs beside the cancelled job has to end normally.
        QCOMPARE(outing.end(), "done");
        // Takes the status out of each signal and counts the cancellations. There has to be
        // exactly one: for the named job and no other.
        QCOMPARE(
            std::ranges::count(statuses, GeodatabaseStatusCancelled,
                               [](const QVariantList& signal) {
                                   return signal[0].value<GeodatabaseSyncStatusInfo>().status();
                               }),
            1);
        QVERIFY(!QFile::exists(outing.folder.filePath("trails.geodatabase")));
    }

    void noTokenReachesALogOrAnError() {
        // Switches on the categories that are silent by default, so that detailed messages are
        // searched as well.
        QLoggingCategory::setFilterRules("Kartix.*=true");
        const auto collecting = collectLog();
        Outing outing;
        outing.service.requireLogin("ann", "right");
        // The tokens of this service contain "secret-", the text that is looked for at the end.
        outing.credentials.setUserToken(outing.service.issueToken(), "app");
        QCOMPARE(outing.generate(), "done");
        QString errors;
        // Each round breaks a different request, since the URL or body of each could find its way
        // into an error text. The second sync clears the state for the next round.
        for (const Request request :
             {Request::CommitUpload, Request::Synchronize, Request::Download}) {
            outing.visit();
            outing.service.edit(FeatureService::Visits, {{"Note", "theirs"}});
            outing.service.troubleNext(request, {Trouble::CutBody});
            const QString error = outing.sync();
            QVERIFY(error != "done");
            errors += error;
            QCOMPARE(outing.sync(), "done");
        }
        // Declared last, so it is released before the outing is taken down. Messages logged in its
        // destructor need the same mutex.
        const std::lock_guard lock(logged_mutex);
        QVERIFY(!(logged + errors).contains("secret-"));
    }

    void aServiceTableSendsOnlyTheShapesThatWereEdited() {
        FeatureService service;
        GeodatabaseFeatureServiceTable table(service.url(0));
        QCOMPARE(table.initializeAndWait(), "");
        QSignalSpy queried(&table, &GeodatabaseFeatureServiceTable::queryServiceFeaturesComplete);
        Query all;
        all.setWhere("1=1");
        table.queryServiceFeatures(all);
        QTRY_COMPARE(queried.size(), 1);
        // The signal hands over the result as a plain pointer, and the receiver has to delete it.
        delete queried[0][0].value<FeatureResult*>();

        const auto place_of = [&](int row) {
            return service.rows(0)[row]["geometry"].toMap()["x"].toDouble();
        };
        const double place = place_of(0);
        FeatureService::Row theirs = service.rows(0)[0];
        // Others move the first point by 30 after the table has read it, so the copy in the table
        // is out of date.
        theirs["geometry"] = QVariantMap{{"x", place + 30}, {"y", 7086000}};
        service.edit(0, theirs);
        for (const qint64 id : {1, 2}) {
            Feature* const feature = table.feature(id);
            feature->setAttributeValue("Note", "renamed");
            // Feature 1 gets a new note alone, feature 2 a new place as well.
            if (id == 2)
                feature->setGeometry(Point(place + 5, 7086000, table.spatialReference()));
            QVERIFY(table.updateFeature(id, feature));
        }
        QSignalSpy sent(&table, &GeodatabaseFeatureServiceTable::applyFeatureEditsComplete);
        table.applyFeatureEdits();
        QTRY_COMPARE(sent.size(), 1);
        QCOMPARE(service.rows(0)[0]["Note"], "renamed");
        // Still the others' place. If the edit had sent the whole feature, the point would be back
        // at its former x.
        QCOMPARE(place_of(0), place + 30);
        // The place that was set here did arrive. The tolerance allows for rounding on the way.
        QVERIFY(std::abs(place_of(1) - place - 5) < 0.01);
    }

    void aServiceTableTellsOfAFullDiskAndAsksAgain() {
        // Shortens the wait before a retry so that the test does not have to sit through the usual
        // one. The guard below removes the variable even if a check fails.
        qputenv("KARTIX_TEST_RETRY_MS", "200");
        const auto usual = qScopeGuard([] { qunsetenv("KARTIX_TEST_RETRY_MS"); });
        FeatureService service;
        GeodatabaseFeatureServiceTable table(service.url(0));
        {
            // With 0 the disk refuses from the first write on, for as long as the object lives.
            const Full_disk disk(0);
            const QString error = table.initializeAndWait();
            QVERIFY2(error.contains("disk is full"), qPrintable(error));
        }
        // Nobody calls initialize again here: the table has to try by itself once there is room.
        QTRY_VERIFY(table.isInitialized());

        const QSignalSpy errors(&table, &GeodatabaseFeatureServiceTable::fetchError);
        {
            const Full_disk disk(0);
            table.refreshFeatures(
                true, Envelope(1476000, 7085000, 1477000, 7087000, table.spatialReference()));
            QTRY_COMPARE(errors.size(), 1);
            QVERIFY2(errors[0][0].toString().contains("disk is full"),
                     qPrintable(errors[0][0].toString()));
            // The error is reported at once, while the retry is still pending.
            QVERIFY(table.retry().isWaiting());
        }
        // The second signal has an empty text, which tells that the trouble is over.
        QTRY_COMPARE(errors.size(), 2);
        QCOMPARE(errors[1][0].toString(), "");
        QCOMPARE(table.numberOfFeatures(), 3);
    }

    // The service has made one edit and refused the other by then.
    void whatCameOfAnUploadIsStoredOnceThereIsRoom() {
        bool isFull = true;
        // Each round lets one more write succeed before the disk is full: none, one, two and so
        // on. The loop ends with the first round in which the disk refused nothing, so every write
        // that stores the answer has failed once.
        for (int writes = 0; isFull; ++writes) {
            FeatureService service;
            service.refuseRows(
                [](const FeatureService::Row& row) { return row["Note"] == "rude"; });
            GeodatabaseFeatureServiceTable table(service.url(0));
            QCOMPARE(table.initializeAndWait(), "");
            for (const QString note : {"nice", "rude"}) {
                Feature feature(Point(1476050, 7086000, table.spatialReference()),
                                {{"Note", note}});
                QVERIFY(table.addFeature(&feature) != -1);
            }
            QSignalSpy ended(&table, &GeodatabaseFeatureServiceTable::applyFeatureEditsComplete);
            // The service carries out the edits and holds its answer, so the disk can be filled in
            // between.
            service.troubleNext(Request::ApplyEdits, {Trouble::Hold, Trouble::After});
            table.applyFeatureEdits();
            // 3 rows from the start and "nice". "rude" was refused.
            QTRY_COMPARE(service.rows(0).size(), 4);
            {
                // Begins after the edits were stored and sent, so just the storing of the answer
                // runs into it.
                const Full_disk disk(writes);
                service.release();
                QTRY_COMPARE(ended.size(), 1);
                // Read before the object goes at the end of this block, and it decides whether
                // there is another round.
                isFull = disk.has_refused();
            }
            service.refuseRows({});
            // "rude" is sent again and accepted now. "nice" must not be, although the first
            // attempt to store that it was accepted may have failed.
            table.applyFeatureEdits();
            QTRY_COMPARE(ended.size(), 2);
            QStringList notes;
            // Skips the 3 rows from the start. A "nice" that was sent twice would show as a third
            // entry.
            for (const FeatureService::Row& row : service.rows(0).mid(3))
                notes.append(row["Note"].toString());
            QCOMPARE(notes, QStringList({"nice", "rude"}));
        }
    }

    void aServiceTableGetsWhatIsLeftOutOfAnAnswer() {
        qputenv("KARTIX_TEST_RETRY_MS", "200");
        const auto usual = qScopeGuard([] { qunsetenv("KARTIX_TEST_RETRY_MS"); });
        FeatureService service;
        // With 2 rows to an answer, 11 features need several queries.
        service.setRowLimit(2);
        // Eight points at x = 1476400, 1476500 and so on up to 1477100, beside the 3 from the
        // start.
        service.addRows(0, 8, [](int i) {
            return QVariantMap{{"geometry", QVariantMap{{"x", 1476400 + 100 * i}, {"y", 7086000}}}};
        });
        GeodatabaseFeatureServiceTable table(service.url(0));
        QCOMPARE(table.initializeAndWait(), "");
        const auto query = [&](std::size_t i) {
            return service.requests(FeatureService::Request::Query)[i];
        };
        const auto queries = [&] { return service.requestCount(FeatureService::Request::Query); };

        // A newer view goes first.
        using Trouble = FeatureService::Trouble;
        std::atomic<int> asked = 0;
        service.chooseTroubles([&](FeatureService::Request request, const HttpRequest&) -> Trouble {
            if (request != FeatureService::Request::Query)
                return {};
            const int number = ++asked;
            // The fourth query is held while the view moves on, and the tenth gets a login page in
            // place of its answer. The numbers count all the queries of this test up to then.
            return {number == 4    ? Trouble::Hold
                    : number == 10 ? Trouble::LoginPage
                                   : Trouble::None};
        });
        const Envelope::Box all{1475000, 7085000, 1478000, 7087000};
        table.mailbox()->post({{}, all});
        QTRY_COMPARE(queries(), 4);
        // A narrow strip in which just the last of the eight points lies, at 1476400 + 7 * 100 =
        // 1477100.
        table.mailbox()->post({{}, {1477050, 7085000, 1477150, 7087000}});
        // Delivers the new view before the held answer is released. The other way round the table
        // would go on with the old view first.
        QCoreApplication::processEvents();
        service.release();
        QTRY_VERIFY(!table.isFetching());
        // The fifth query is already for the new view, so what was left of the old one was not
        // asked for any more. The index 4 below counts from 0.
        QCOMPARE(queries(), 5);
        QVERIFY(query(4).parameter("geometry").contains("1477050"));
        QCOMPARE(table.numberOfFeatures(), 5);

        // The line breaks, and the retry keeps what has come.
        table.mailbox()->post({{}, all});
        // 3 and 8 features, though a query fails on the way.
        QTRY_COMPARE(table.numberOfFeatures(), 11);
        // The eleventh query, the one after the failure, leaves out the rows that have come
        // already.
        QVERIFY(query(10).parameter("where").contains("NOT IN"));
        QTRY_VERIFY(!table.isFetching());

        service.server().answer("*/0/query?returnCountOnly=true", jsonReply("{\"count\":20012}"));
        // 20012 features in the view less the 2 from the first answer make 20010. The message has
        // to be announced before the refresh.
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("lacks features.*20010 more"));
        const int before = queries();
        table.refreshFeatures(true, Envelope(all, table.spatialReference()));
        QTRY_VERIFY(!table.isFetching());
        // With that many missing the table does not go on page by page: one query, a warning, and
        // that is all.
        QCOMPARE(queries(), before + 1);
    }

    void aServiceThatSendsTheSamePageForEverIsLeftAlone() {
        FeatureService service;
        service.setRowLimit(1);
        constexpr char ofGivenRows[] = "*/0/query?objectIds=*";
        // Whichever rows are asked for by id, the answer is row 1 and the claim that there is
        // more. A loop that trusted this claim would never end.
        service.server().answer(ofGivenRows, jsonReply(R"({"exceededTransferLimit":true,
            "features":[{"attributes":{"OBJECTID":1,"Note":"observation 1"}}]})"));
        GeodatabaseFeatureServiceTable table(service.url(0));
        QCOMPARE(table.initializeAndWait(), "");
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("lacks features.*others than"));
        table.refreshFeatures(
            true, Envelope(1475000, 7085000, 1478000, 7087000, table.spatialReference()));
        QTRY_VERIFY(!table.isFetching());
        // One such answer is enough to give up: it brought other rows than those asked for, which
        // the warning says.
        QCOMPARE(service.server().requestCount(ofGivenRows), 1);
    }

    void theCacheOfAServiceTableIsPrivateAndGoesWithIt() {
        FeatureService service;
        auto table = std::make_unique<GeodatabaseFeatureServiceTable>(service.url(0));
        QCOMPARE(table->initializeAndWait(), "");
        // A second call changes nothing and says so by its text.
        QCOMPARE(table->initializeAndWait(), "Already initialized");
        const QFileInfo cache(table->geodatabase()->path());
        // The database, its write-ahead log and the folder are checked one by one, as each has
        // permissions of its own. The mask picks the three read bits, of which the owner's alone
        // may be set.
        for (const QString& path : {cache.filePath(), cache.filePath() + "-wal", cache.path()})
            QCOMPARE(QFile::permissions(path) &
                         (QFile::ReadOwner | QFile::ReadGroup | QFile::ReadOther),
                     QFile::Permissions(QFile::ReadOwner));
        // The table owns its cache: the whole folder has to go with it, not just the database
        // file.
        table.reset();
        QVERIFY(!QFile::exists(cache.path()));
    }
};

// Provides an event loop without a window system, which is enough for signals, timers and the
// network. The .moc file is included after it because a class with Q_OBJECT in a .cpp file needs
// its meta-object compiled in the same place.
QTEST_GUILESS_MAIN(TestSyncTask)
#include "tst_sync_task.moc"
