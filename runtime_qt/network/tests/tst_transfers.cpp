/*
 * Drives uploads, single posts, resumed downloads and folder downloads against scripted HTTP
 * servers, then checks both the outcome and the requests that those servers recorded. Each test
 * builds its own server and its own manager, client or file object, mostly with a temporary
 * folder, and blocks in the call under test until that has ended. Some settings belong to the
 * whole process, such as the request timeout, the longest silence and the file size limit, so a
 * test that alters one has to set it back for those that follow.
 */
#include "runtime_qt/network/downloads/server_folder.h"
#include "runtime_qt/network/tests/secured_server.h"
#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/network_watch.h"

#include <QCryptographicHash>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>
#include <thread>

#include <sys/resource.h>

using namespace VorlRuntimeQt;
using namespace Testing;

// Reads well up to a point, as a failing disk does.
class FailingFile : public QFile {
public:
    using QFile::QFile;

protected:
    // The position is looked at before the read: one that starts below 2,000,000 bytes is passed
    // on whole, and one from there on returns -1, which QIODevice takes for an error and not for
    // the end. The size stays that of the real file, so an uploader learns of the trouble only
    // midway.
    qint64 readData(char* data, qint64 size) override {
        return pos() >= 2'000'000 ? -1 : QFile::readData(data, size);
    }
};

// Qt Test runs each private slot as a test of its own. A QVERIFY or QCOMPARE that fails returns
// from its function at once, so whatever must be undone in any case needs a guard or has to come
// before the first check.
class TestTransfers : public QObject {
    Q_OBJECT

    static HttpReply partial(const QByteArray& range, const QByteArray& body) {
        // The range names the first and the last byte, both included, and then the full size:
        // "4-9/10" goes with a body of six bytes. The two are not compared here, so each caller
        // has to keep them in step.
        return {206, {{"Content-Range", "bytes " + range}}, body};
    }

private slots:
    // Qt would take longer than the test may.
    void thousandsOfCookiesHaltNobody() {
        HttpReply reply = jsonReply("{}");
        // The names run from c0 to c19999 and all differ, so no cookie replaces another and the
        // client has to deal with every one.
        for (int i = 0; i < 20'000; ++i)
            reply.headers.emplace_back("Set-Cookie", "c" + QByteArray::number(i) + "=1");
        ScriptedServer server;
        server.answer("*", reply);
        Http_client client;
        std::optional<Http_result> answer;
        // The pattern takes any count from 20000 to 29999, which leaves room for the headers that
        // come on top of the cookies. Qt Test also fails the test if no such warning appears.
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("has 2\\d{4} header fields"));
        // The reply arrives through the event loop, which QTRY_VERIFY keeps running while it
        // waits. As the transfer is declared after the variable its callback writes to, it is
        // destroyed before it.
        const Http_transfer transfer(client, Http_request(server.url("/a"), nullptr),
                                     [&](const Http_result& result) { answer = result; });
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, QByteArray("{}"));
    }

    void uploadsInParts() {
        const QTemporaryDir folder;
        QByteArray content(4'500'000, 0);
        // A fixed seed gives the same bytes in each run, and random ones show up a part that is
        // swapped or sent twice. The range is counted in words of four bytes: 4,500,000 / 4 =
        // 1,125,000, with no rest.
        QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(content.data()), 4'500'000 / 4);
        QVERIFY(FileUtility::writeFile(folder.filePath("delta"), content));
        SecuredServer server;
        // One reply serves the registration, the parts and the commit alike. Its item id has to
        // turn up in the addresses of the later requests, which is why the checks look for i7.
        server.answerSecured("POST */uploads/*",
                             jsonReply("{\"success\":true,\"item\":{\"itemID\":\"i7\"}}"));
        UserCredentials ann;
        ann.setUserAccount("ann", rightPassword);
        Network_manager manager;
        QList<qint64> progress;
        connect(&manager, &Network_manager::upload_status,
                [&](const Upload_response& status) { progress << status.upload_bytes_progress(); });
        // The rvalue reference lets a temporary of QFile or of a class derived from it be passed.
        // It lives until the call is over, and so outlasts the blocking upload that reads from it.
        const auto upload = [&](QFile&& file) {
            return manager.get_reply({0, server.service(), &ann, &file, "file", "", true}).status;
        };

        QCOMPARE(upload(QFile(folder.filePath("delta"))), Message_status::completed);
        // Parts hold 2,000,000 bytes, so 4,500,000 bytes make two full ones and a last one of
        // 500,000. The full size is reported three times, and the comparison fixes the number of
        // signals as well as their values.
        QCOMPARE(progress,
                 (QList<qint64>{0, 2'000'000, 4'000'000, 4'500'000, 4'500'000, 4'500'000}));
        QByteArray received;
        // The contents are joined in the order in which the server lists the parts, so the
        // comparison below also fails for parts sent out of order.
        for (const HttpRequest& part : server.http.requests("*/uploads/i7/uploadPart")) {
            QCOMPARE(part.files["file"].fileName, "delta_" + part.form["partId"]);
            received += part.files["file"].content;
        }
        QVERIFY(received == content);
        const QString sum = QCryptographicHash::hash(content, QCryptographicHash::Md5).toHex();
        // The commit has to name the parts in order and carry the MD5 sum of the whole file, not
        // of a single part.
        QCOMPARE(server.http.requestCount("*/i7/commit?parts=1,2,3&checksum=" + sum), 1);

        // This file fails at byte 2,000,000, just where the second part begins, and the next one
        // cannot be opened at all. The commit count of 1 comes from the first upload, which shows
        // that neither failure was committed.
        QCOMPARE(upload(FailingFile(folder.filePath("delta"))), Message_status::failed);
        QCOMPARE(upload(QFile(folder.filePath("missing"))), Message_status::failed);
        QCOMPARE(server.http.requestCount("*/commit"), 1);
    }

    void anUploadOutlastsItsToken() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::writeFile(folder.filePath("delta"), QByteArray(4'500'000, 'x')));
        SecuredServer server;
        QStringList taken;
        // Each request that is accepted uses up the token, so the next one arrives with an expired
        // token and gets 498, or 499 if it shows none. The client therefore has to sign in anew
        // between any two steps and repeat the step that was refused.
        server.http.answerWith("POST */uploads/*", [&](const HttpRequest& request) {
            const QString shown = request.parameter("token");
            if (shown != server.token())
                return errorReply(shown.isEmpty() ? 499 : 498);
            taken.append(request.form["partId"]);
            server.expireToken();
            return jsonReply("{\"success\":true,\"item\":{\"itemID\":\"i7\"}}");
        });
        UserCredentials ann;
        ann.setUserAccount("ann", rightPassword);
        Network_manager manager;
        QFile file(folder.filePath("delta"));
        QCOMPARE(manager.get_reply({0, server.service(), &ann, &file, "file", "", true}).status,
                 Message_status::completed);
        // Only accepted requests are listed. The registration and the commit carry no part id and
        // leave the empty entries at both ends; a step that was taken twice would appear twice.
        QCOMPARE(taken, (QStringList{"", "1", "2", "3", ""}));
    }

    void aBusyServerGetsItsPauseBetweenParts() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::writeFile(folder.filePath("delta"), "edits"));
        ScriptedServer server;
        const HttpReply taken = jsonReply("{\"success\":true,\"item\":{\"itemID\":\"i7\"}}");
        server.answer("*", taken);
        // Both patterns fit this path, and the test relies on the script winning over the general
        // answer: the first try gets a 503 that asks for two seconds, the second is accepted.
        server.answerInTurn("*/uploadPart",
                            {{.status = 503, .headers = {{"Retry-After", "2"}}}, taken});
        Network_manager manager;
        QFile file(folder.filePath("delta"));
        QUrl service = server.url("/s");
        service.setUserInfo("ann:pw"); // which no log is to show
        // The caret matters: a message that put the user and password before the host would not
        // match, and the test would fail for want of the expected one.
        QTest::ignoreMessage(QtInfoMsg, QRegularExpression("^127.0.0.1 is busy"));
        QElapsedTimer timer;
        timer.start();
        QCOMPARE(manager.get_reply({0, service, nullptr, &file, "file", "", true}).status,
                 Message_status::completed);
        // The limit lies below the two seconds asked for, so that a timer that fires a little
        // early does no harm, yet well above what an upload without the pause would take.
        QVERIFY(timer.elapsed() > 1500);
        QCOMPARE(server.requestCount("*/uploadPart"), 2);
    }

    // Of an upload that does not change anything yet. What was lost may still arrive, and so is
    // followed by the same.
    void aLostAnswerOfAnUploadIsAskedForAgain() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::writeFile(folder.filePath("delta"), QByteArray(300'000, 'x')));
        ScriptedServer server;
        const HttpReply taken = jsonReply("{\"success\":true,\"item\":{\"itemID\":\"i7\"}}");
        server.answer("*", taken);
        server.answerInTurn("*/uploadPart", {{.stall = true}, taken});
        // The first commit gets no answer and the second is refused, which leaves open whether the
        // first one counted. The upload then begins again with a new registration, and the third
        // commit is accepted.
        server.answerInTurn("*/commit",
                            {{.stall = true}, errorReply(400, "It is committed."), taken});
        // A stalled answer is given up after a second instead of two minutes. The guard sets the
        // timeout back even when a check fails and leaves the function early.
        Network_manager::set_request_timeout(std::chrono::seconds(1));
        const auto reset =
            qScopeGuard([] { Network_manager::set_request_timeout(std::chrono::minutes(2)); });
        Network_manager manager;
        QFile file(folder.filePath("delta"));
        QCOMPARE(manager.get_reply({0, server.url("/s"), nullptr, &file, "file", "", true}).status,
                 Message_status::completed);
        // A repeated part has to be read from its beginning again. Without going back in the file,
        // the second try would find nothing left and send an empty part.
        for (const HttpRequest& part : server.requests("*/uploadPart"))
            QCOMPARE(part.files["file"].content.size(), 300'000);
        // Three parts are the stalled one, its repetition and the one of the second registration.
        // Three commits are the stalled, the refused and the accepted one.
        QCOMPARE(server.requestCount("*/uploadPart"), 3);
        QCOMPARE(server.requestCount("*/register"), 2);
        QCOMPARE(server.requestCount("*/commit"), 3);
    }

    void uploadsInOnePiece() {
        ScriptedServer server;
        server.answer("*", jsonReply("{\"ok\":1}"));
        Network_manager manager;
        manager.get_reply({0,
                           server.url("/add"),
                           nullptr,
                           "bytes",
                           "a\"\r\nX: y.png",
                           "attachment",
                           "",
                           {{"id", 4}}});
        const HttpRequest request = server.requests().at(0);
        // The quote and the line break are percent-encoded. Left as they are, they would end the
        // file name within its header, and "X: y.png" would become a header line of its own.
        QCOMPARE(request.files["attachment"].fileName, "a%22%0D%0AX: y.png");
        QCOMPARE(request.files["attachment"].content, "bytes");
        QCOMPARE(request.form, (QMap<QString, QString>{{"f", "json"}, {"id", "4"}}));

        QFile missing("/no/such");
        // A file that cannot be opened has to fail before anything is sent, so the request count
        // stays at 1.
        QCOMPARE(
            manager.get_reply({0, server.url("/add"), nullptr, &missing, "a", "", false}).status,
            Message_status::failed);
        QCOMPARE(server.requestCount(), 1);
    }

    // Each case resumes "0123" of "0123456789".
    void onlyTheWholeFileBecomesTheTarget() {
        const HttpReply whole{.body = "0123456789"};
        // A 206 that starts at byte 4 is appended, and one that ends early is followed by a
        // request for the rest: 4-6, then 7-9. A full answer, another range or a 416 means
        // starting over. The case "cut" ends with "012345" since the full answer had already
        // replaced the old four bytes.
        const struct {
            const char* name;
            std::vector<HttpReply> replies;
            QByteArray partLeft; // empty for a success
        } cases[] = {
            {"resumed", {partial("4-9/10", "456789")}, {}},
            {"in pieces", {partial("4-6/10", "456"), partial("7-9/10", "789")}, {}},
            {"size told once",
             {partial("4-6/10", "456"), partial("7-8/*", "78"), partial("9-9/10", "9")},
             {}},
            {"range ignored", {whole}, {}},
            {"other range", {partial("2-9/10", "23456789"), whole}, {}},
            {"range refused", {{.status = 416, .body = "no"}, whole}, {}},
            {"redirected", {{302, {{"Location", "/b"}}, "moved"}, partial("4-9/10", "456789")}, {}},
            {"always other range", {partial("2-9/10", "23456789")}, "0123"},
            {"not found", {{.status = 404, .body = "gone"}}, "0123"},
            {"login page", {{200, {{"Content-Type", "text/html"}}, "<html>"}}, "0123"},
            {"token expired", {errorReply(498)}, "0123"},
            {"cut", {{.body = "0123456789", .cutAfter = 6}}, "012345"},
        };
        for (const auto& [name, replies, partLeft] : cases) {
            const QTemporaryDir folder;
            QVERIFY(FileUtility::writeFile(folder.filePath("a.tpk.part"), "0123"));
            QVERIFY(FileUtility::writeFile(folder.filePath("a.tpk.part.validator"), "\"v1\""));
            ScriptedServer server;
            server.answerInTurn("*", replies);
            Server_file file(server.url("/a.tpk").url());
            const QFileInfo target = file.download(folder.path(), false);
            // The offset is the size of the part, four bytes. The validator stored beside it goes
            // out as If-Range, so that a server whose file has changed sends the whole of it
            // instead of a rest that does not fit.
            QCOMPARE(server.requests().at(0).headers["range"], "bytes=4-");
            QCOMPARE(server.requests().at(0).headers["if-range"], "\"v1\"");
            QVERIFY2(target.exists() == partLeft.isEmpty(), name);
            QVERIFY2(file.error().isEmpty() == partLeft.isEmpty(), name);
            QVERIFY2(FileUtility::readFile(folder.filePath("a.tpk.part")) == partLeft, name);
            QVERIFY2(!target.exists() || FileUtility::readFile(file.path()) == whole.body, name);
        }
    }

    void resumesOnlyWhatItCanTellApartFromANewerFile() {
        const QTemporaryDir folder;
        ScriptedServer server;
        // The first answer has no validator, so its "old" cannot be told from a newer file and the
        // second request asks for everything. That one brings an ETag and leaves "0123", which the
        // third call resumes at byte 4, although ranges had been denied.
        server.answerInTurn("*", {{.body = "old old", .cutAfter = 3},
                                  {.headers = {{"ETag", "\"v2\""}, {"Accept-Ranges", "none"}},
                                   .body = "0123456789",
                                   .cutAfter = 4},
                                  partial("4-9/10", "456789")});
        Server_file file(server.url("/a").url());
        for (const bool isWhole : {false, false, true})
            QCOMPARE(file.download(folder.path(), false).exists(), isWhole);
        QVERIFY(!server.requests().at(1).headers.contains("range"));
        QCOMPARE(server.requests().at(2).headers["if-range"], "\"v2\"");
        QCOMPARE(FileUtility::readFile(file.path()), "0123456789");
        // Neither the part nor its validator may stay beside the finished file.
        QCOMPARE(FileUtility::dirEntryList(QDir(folder.path())), QStringList{"a"});
    }

    void resumesABodyThatHasFallenSilentOrIsCut() {
        StalledAnswer::setLongestSilence(std::chrono::milliseconds(200));
        qputenv("KARTIX_TEST_RETRY_MS", "50");
        HttpReply silent{.headers = {{"ETag", "\"v1\""}, {"Accept-Ranges", "bytes"}},
                         .body = "0123456789"};
        HttpReply cut = silent;
        // The copy was made before this line, so each reply has just one fault: one falls silent
        // after four bytes, the other is cut there.
        silent.stallAfter = cut.cutAfter = 4;
        HttpReply unannounced = cut;
        // Accept-Ranges is the last header, so this drops it and keeps the ETag.
        unannounced.headers.pop_back();
        for (const HttpReply& begun : {silent, cut, unannounced}) {
            const QTemporaryDir folder;
            ScriptedServer server;
            // A single download call has to live through all four replies. The closed connection
            // and the 503 bring no bytes, and the four from the first reply must survive them for
            // the last range to fit.
            server.answerInTurn(
                "*", {begun, {.hangUp = true}, {.status = 503}, partial("4-9/10", "456789")});
            Server_file file(server.url("/a").url());
            QVERIFY(file.download(folder.path(), false).exists());
            QCOMPARE(FileUtility::readFile(file.path()), "0123456789");
        }

        // One that only sends whole files is not asked for ever.
        const QTemporaryDir folder;
        ScriptedServer server;
        server.answer("*", unannounced);
        Server_file file(server.url("/a").url());
        QVERIFY(!file.download(folder.path(), false).exists());
        QCOMPARE(server.requestCount(), 2);

        // But when it is this machine that has left.
        ScriptedServer remote;
        remote.answerInTurn("*", {{.body = "0123456789", .stallAfter = 4}, {.body = "0123456789"}});
        // The change is noted 100 ms after the request has come in, when the first bytes have had
        // time to arrive but the 200 ms of allowed silence are not over. The thread is joined at
        // the end of the function, before the server it refers to is destroyed.
        const std::jthread leaving([&] {
            if (remote.waitForRequests(1))
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
            NetworkWatch::instance().noteChange();
        });
        Server_file other(remote.url("/b").url());
        QVERIFY(other.download(folder.path(), false).exists());
        qunsetenv("KARTIX_TEST_RETRY_MS");
        StalledAnswer::setLongestSilence(std::chrono::milliseconds(0));
    }

    // As on a full disk, a part of the bytes still finds a place.
    void saysWhyItCannotWriteAndMakesRoom() {
        const QTemporaryDir folder;
        ScriptedServer server;
        server.answer("*", {.body = QByteArray(300'000, 'x')});
        Server_file file(server.url("/a").url());
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        // Only the soft limit is lowered. A process may raise that again up to the hard limit, but
        // without privileges it could not raise the hard one.
        const rlimit tight{100'000, usual.rlim_max};
        // By default this signal ends the process. When it is ignored, the write fails with EFBIG,
        // which is the reason the test looks for.
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &tight);
        file.download(folder.path(), false);
        // This comes before the checks, as one that failed would return and leave the limit in
        // force for the tests after it.
        setrlimit(RLIMIT_FSIZE, &usual);
        QCOMPARE(file.error().message(), "Download failed");
        QCOMPARE(file.error().details(), qt_error_string(EFBIG));
        QVERIFY(QDir(folder.path()).isEmpty()); // others need that room
    }

    void cancelEndsAStalledDownload() {
        const QTemporaryDir folder;
        ScriptedServer server;
        server.answer("*", {.body = "0123456789", .stallAfter = 4});
        Server_file file(server.url("/a").url());
        // It waits for the four bytes to be in the part file, so that the cancelling hits a
        // download under way. Should the download return sooner, the destructor of the thread
        // requests a stop, without which the loop might never end.
        const std::jthread canceller([&](std::stop_token stop) {
            while (QFileInfo(folder.filePath("b.part")).size() < 4 && !stop.stop_requested())
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
            file.cancel_download();
        });
        // The path names the file itself here and not its folder, hence "b.part". Unlike after a
        // failed write, what has arrived is kept.
        QCOMPARE(file.download(folder.filePath("b"), true).filePath(), "");
        QCOMPARE(FileUtility::readFile(folder.filePath("b.part")), "0123");
    }

    void downloadsATreeAndTrustsNoListing() {
        const QTemporaryDir folder;
        ScriptedServer server, other;
        const auto entry = [&](const QString& name, const QUrl& url) {
            return QString("{\"name\":\"%1\",\"url\":\"%2\"}").arg(name, url.url());
        };
        const auto listing = [](const QString& folders, const QString& files) {
            return QString("{\"folders\":[%1],\"files\":[%2]}").arg(folders, files).toUtf8();
        };
        // The server has this file only for requests that carry the token, while the other server
        // offers its own without one. A token left out on the one or sent to the other would thus
        // be noticed.
        server.answer("/file?token=hush", {.body = "own"});
        other.answer("/file", {.body = "foreign"});
        server.answer("/a", jsonReply(listing(entry("b", server.url("/b")),
                                              entry("Zürich", server.url("/file")))));
        server.answer("/b", jsonReply(listing(entry("c", server.url("/c")),
                                              entry("conf", other.url("/file")))));
        server.answer("/c", jsonReply(listing("", entry("deep", server.url("/file")))));
        UserCredentials credentials;
        credentials.setUserToken("hush", "app");

        Server_folder root = Server_folder::from_JSON(listing(entry("a", server.url("/a")), ""),
                                                      "out", &credentials, server.url("/"));
        QVERIFY(root.open(false));
        // After opening, the text ends at b and shows nothing of what b holds, yet the search
        // below finds conf in it.
        QCOMPARE(root.to_string(), "|_out\r| |_a\r| | |_b\r| | |_Zürich\r");
        QCOMPARE(root.find_file("conf")->parent_folder().name(), "b");
        QVERIFY(root.download(folder.path()));
        QCOMPARE(FileUtility::dirEntryList(QDir(root.path())),
                 (QStringList{"a/Zürich", "a/b/c/deep", "a/b/conf"}));
        // Opening, searching and downloading together ask for this listing once, so what has been
        // read must be kept.
        QCOMPARE(server.requestCount("/a"), 1);
        QVERIFY(!sawSecret(other));

        server.answer("/loop", jsonReply(listing(entry("loop", server.url("/loop")), "")));
        // In turn these are a file name that leads out of the folder, a folder named "..", an
        // address of a local file, and a folder that contains itself and would never end. Each has
        // to fail the download and leave no file behind.
        for (const QByteArray& hostile : {listing("", entry("../escaped", other.url("/file"))),
                                          listing(entry("..", server.url("/c")), ""),
                                          listing("", entry("local", QUrl("file:///etc/passwd"))),
                                          listing(entry("loop", server.url("/loop")), "")}) {
            const QTemporaryDir empty;
            QVERIFY2(!Server_folder::from_JSON(hostile, "out", &credentials, server.url("/"))
                          .download(empty.path()),
                     hostile);
            QCOMPARE(FileUtility::dirEntryList(QDir(empty.path())), QStringList());
        }
    }
};

// No test needs a display, so a QCoreApplication will do. The include after it is required because
// a class with Q_OBJECT is defined in a source file.
QTEST_GUILESS_MAIN(TestTransfers)
#include "tst_transfers.moc"
