/*
 * Drives network jobs and bare HTTP transfers against local servers whose replies are scripted,
 * then checks both what the caller got and what the servers recorded. Most tests script a server,
 * build a request with to() and pass a job to run(), which blocks until the job ends and leaves a
 * failure in the shared error field. Tests of the transport itself skip the jobs and use
 * transfer() with their own client. Request counts matter as much as results, since they show
 * whether something was sent twice.
 */
#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/network/credentials/identity_manager.h"
#include "runtime_qt/network/jobs/server_job.h"
#include "runtime_qt/network/tests/secured_server.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/transport/proxy_setup.h"
#include "testing/peak_memory.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

using namespace VorlRuntimeQt;
using namespace Testing;
using namespace std::chrono_literals;
using Cause = Job_failure::Cause;

namespace {

// Empty for a reply.
Job<std::optional<Cause>> cause_of_failure(Service_request request) {
    // Turns the exception into a plain value that a test can compare. Exceptions other than
    // Job_failure still pass through to whoever runs the job.
    try {
        co_await request_json(request);
    } catch (const Job_failure& failure) {
        co_return failure.cause();
    }
    co_return std::nullopt;
}

// Makes an asynchronous transfer blocking by spinning a local event loop until the callback stores
// the result. The callback has to come from within exec(), because quit() on a loop that has not
// started does nothing. The transfer is declared last, so it goes before the result and the loop
// that its callback refers to.
Http_result transfer(Http_client& client, const Http_request& request) {
    Http_result result;
    QEventLoop loop;
    const Http_transfer transfer(client, request, [&](Http_result ended) {
        result = ended;
        loop.quit();
    });
    loop.exec();
    return result;
}

HttpReply challenge(int status, const char* header) {
    return {.status = status, .headers = {{header, "Basic realm=\"town\""}}};
}

} // namespace

class ServiceJobsTest : public QObject {
    Q_OBJECT

    ServiceError error;
    // Declared after error and so destroyed before it, which keeps the field that the failure
    // callbacks write to alive for longer than the runner.
    Job_runner jobs{this};

    // Clearing error first means that it describes this job alone, so an empty error afterwards
    // stands for success. Tests read it right after the call, before another run() wipes it.
    template <class T>
    auto run(Job<T> job) {
        error.clear();
        return jobs.wait(
            std::move(job), [](auto&&...) {}, [this](const ServiceError& e) { error = e; });
    }

    static Service_request to(const ScriptedServer& server,
                              const UserCredentials* credentials = nullptr) {
        return {server.url("/service").toString(), credentials};
    }

private slots:
    // The timeout is static and would leak from a test that shortens it into the next one. Qt Test
    // calls cleanup() after each test function, also after a failed one.
    void cleanup() { Http_client::set_timeout(2min); }

    void anotherHostThatAReplyNamesGetsNoSignIn() {
        ScriptedServer service;
        SecuredServer named;
        const QString address = named.service().toString();
        UserCredentials ann;
        ann.setUserToken(named.token(), "app");
        IdentityManager::setCredential(&ann, address);
        // The request belongs to the first server but is pointed at the second, for which a
        // credential is registered. It must end with 499 and without the token having reached that
        // host.
        run(request_json(to(service).at(address)));
        QCOMPARE(error.code(), 499);
        QVERIFY(!sawSecret(named.http));
        // Asked for directly, the same address does answer, so the failure above came from the way
        // the request got there and not from an unusable credential.
        run(request_json({address, nullptr}));
        QVERIFY(error.isEmpty());
    }

    void aChangeIsSentOnceWhateverBecomesOfTheAnswer() {
        // Four ways to make a change, the last with a 300,000 character value, meet five ways to
        // lose the answer, which gives 20 combinations.
        const std::function<void(Service_request&)> kinds[] = {
            [](auto& request) { request.add("adds", "1").post(); },
            [](auto& request) { request.post(); }, [](auto& request) { request.changes(); },
            [](auto& request) { request.add("adds", QString(300'000, 'x')).changes(); }};
        const HttpReply losses[] = {{.hangUp = true},
                                    {.body = "{\"a\":1}", .cutAfter = 3},
                                    {.status = 503},
                                    {.status = 504},
                                    {.body = "<html>"}};
        for (const auto& kind : kinds) {
            for (const HttpReply& loss : losses) {
                ScriptedServer server;
                // A second delivery would get the good reply and look like success, so the failure
                // and the count of 1 together prove that the three permitted retries were not
                // used.
                server.answerInTurn("*", {loss, jsonReply("{\"ok\":1}")});
                Service_request request = to(server).retries(3, 0ms);
                kind(request);
                QCOMPARE(*run(cause_of_failure(request)), Cause::outcome_unknown);
                QCOMPARE(server.requestCount(), 1);
                // Running the request again by hand is still allowed, and it takes the second
                // scripted answer.
                QVERIFY(run(request_json(request)));
            }
        }
    }

    void aChangeThatNeverLeftIsNotInDoubt() {
        // The temporary server is gone at the end of this statement, so nothing listens at its
        // address when the job runs. The change cannot have arrived, hence no_answer instead of
        // outcome_unknown.
        const Service_request request = to(ScriptedServer()).add("adds", "1").post();
        QCOMPARE(*run(cause_of_failure(request)), Cause::no_answer);
        ScriptedServer server;
        // With 429 the server says that it turned the request away, so this too counts as a change
        // that was not made.
        server.answer("*", {.status = 429});
        QCOMPARE(*run(cause_of_failure(to(server).post())), Cause::no_answer);
    }

    void oneUnreadableCharacterDoesNotCostTheReply() {
        ScriptedServer server;
        server.answer("*", jsonReply("\xEF\xBB\xBF"
                                     R"({"a":"x\u0000y\ud83dz\\u0000\ud83d\ude00\u0000"})"));
        const auto reply = run(request_json(to(server)));
        QVERIFY2(reply, qPrintable(error.details()));
        QCOMPARE(reply->value("a").toString(), "xyz\\u0000😀");
    }

    void challengesAreAnsweredWithoutASecondDelivery_data() {
        QTest::addColumn<bool>("byProxy");
        QTest::newRow("server") << false;
        QTest::newRow("proxy") << true;
    }

    void challengesAreAnsweredWithoutASecondDelivery() {
        QFETCH(bool, byProxy);
        ScriptedServer server;
        // Challenged attempts return before the increment, so this counts only the deliveries that
        // got past the sign-in. The third one is counted and then hung up on.
        std::atomic<int> applied = 0;
        server.answerWith("*", [&](const HttpRequest& request) -> HttpReply {
            if (byProxy && !request.headers.contains("proxy-authorization"))
                return challenge(407, "Proxy-Authenticate");
            if (!byProxy && !request.headers.contains("authorization"))
                return challenge(401, "WWW-Authenticate");
            return {.body = request.body, .hangUp = ++applied == 3};
        });
        // The application proxy is process-wide, and a failing QCOMPARE returns early, so a guard
        // has to reset it for the tests that follow.
        const auto restore =
            qScopeGuard([] { QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy); });
        if (byProxy)
            QNetworkProxy::setApplicationProxy(
                {QNetworkProxy::HttpProxy, "127.0.0.1", server.port(), "ann", "pw"});
        UserCredentials account;
        account.setUserAccount("ann", "pw");
        Http_client client;
        // In the proxy case the scripted server plays the proxy and receives the request itself,
        // so the host name never has to resolve.
        Http_request request(byProxy ? QUrl("http://town.example/edit") : server.url("/edit"),
                             &account);
        request.method = Http_request::Method::post;
        request.body = "adds=1";

        QCOMPARE(transfer(client, request).body, "adds=1");
        QCOMPARE(transfer(client, request).body, "adds=1");
        // The change was applied but its answer lost. The count staying at 3 shows that it was not
        // sent a fourth time.
        QVERIFY(transfer(client, request).outcome_unknown);
        QCOMPARE(applied.load(), 3);
    }

    void aStreamedBodyFollowsARedirectAndReportsProgress() {
        ScriptedServer server;
        // A 307 redirect keeps the method and the body, so the body has to be sent again from its
        // start. That is why open_body is a function that opens a new device per call and not a
        // single open device.
        server.answer("/old", redirectTo("/new", 307));
        server.answer("/new", {});
        QTemporaryFile file;
        const QByteArray content = QByteArray("photo").repeated(200'000);
        // The flush matters because open_body reads the file through a separate QFile, which would
        // not see bytes still buffered here.
        QVERIFY(file.open() && file.write(content) == content.size() && file.flush());
        Http_client client;
        Http_request request(server.url("/old"), {});
        request.method = Http_request::Method::post;
        request.content_type = "image/png";
        request.open_body = [&] {
            auto device = std::make_unique<QFile>(file.fileName());
            return device->open(QIODevice::ReadOnly) ? std::move(device) : nullptr;
        };
        qint64 reported = 0;
        request.on_upload_progress = [&](qint64 sent, qint64) { reported = sent; };
        QCOMPARE(transfer(client, request).error, QNetworkReply::NoError);
        QVERIFY(server.requests("/new").at(0).body == content);
        QCOMPARE(reported, content.size());

        // A null device stands for a body that cannot be opened. Nothing was sent then, so the
        // outcome must not be in doubt.
        request.open_body = [] { return nullptr; };
        const Http_result unread = transfer(client, request);
        QVERIFY(unread.error_text.contains("could not be read") && !unread.outcome_unknown);
    }

    void aReplyCannotFillTheMemory() {
        ScriptedServer server;
        server.answer("*", {.body = QByteArray(100'000, ' '), .endless = true});
        Http_client client;
        // A peak does not fall again, so the difference taken after both methods covers the worse
        // of the two.
        const double before = peak_megabytes();
        for (const auto method : {Http_request::Method::get, Http_request::Method::post_query}) {
            Http_request request(server.url("/?a=1"), {});
            request.method = method;
            const Http_result result = transfer(client, request);
            QCOMPARE(result.error_text, "The reply is too large.");
            QVERIFY(result.body.isEmpty());
        }
        const double growth = peak_megabytes() - before;
        QVERIFY2(growth < 250, qPrintable(QString::number(growth)));
    }

    void aCallerMayWaitLonger() {
        ScriptedServer server;
        server.answer("*", {.body = "{\"a\":1}", .delayMs = 200});
        // The server needs 200 ms, ten times the general limit set here, so the reply arrives only
        // if the request's own minute takes precedence.
        Http_client::set_timeout(20ms);
        QVERIFY(run(request_json(to(server).timeout(1min))));
    }

    void itemsArriveAsGivenAndLongOnesAsAForm() {
        ScriptedServer server;
        server.answer("*", jsonReply("{\"a\":1}"));
        // These characters have a meaning in URLs and forms: an unescaped + would turn into a
        // space, %41 into A, and & would end the value. The text has 17 characters, so 200 repeats
        // make 3,400, enough to move the request from GET to POST.
        const QString text = "a+b %41 & 'ü' \"道\"";
        for (const QString& where : {text, text.repeated(200)}) {
            QVERIFY(run(request_json(
                to(server).below("/query").add({{"where", where}, {"ids", QVariantList{1, 2}}}))));
            const HttpRequest sent = server.requests("/service/query?f=json").back();
            QCOMPARE(sent.method, where == text ? "GET" : "POST");
            QCOMPARE(sent.parameter("where"), where);
            QCOMPARE(sent.parameter("ids"), "[1,2]");
        }
    }

    void onlyALostAnswerIsAskedForAgain() {
        ScriptedServer server;
        // The 503 and the HTML page are asked for again. The third answer is the service's own
        // error and ends the job, although only two of the nine retries are used up.
        server.answerInTurn("*", {{.status = 503}, {.body = "<html>"}, errorReply(400, "No job")});
        QVERIFY(!run(request_json(to(server).retries(9, 1ms))));
        QCOMPARE(error.message(), "No job");
        QCOMPARE(server.requestCount(), 3);
    }

    void largeAndRawRepliesAreCheckedToo() {
        ScriptedServer server;
        const QByteArray large = "{\"a\":\"" + QByteArray(100'000, 'x') + "\"}";
        // The second reply arrives whole but lacks its closing brace, so the text has to be
        // checked as JSON even though it is returned unparsed. The last shows that an error reply
        // is recognised where raw bytes were asked for.
        server.answerInTurn("*", {{.body = large},
                                  {.body = large.chopped(1)},
                                  {.body = "\x89PNG"},
                                  errorReply(404, "Gone")});
        QVERIFY(run(request_json_text(to(server))) == large);
        QVERIFY(!run(request_json_text(to(server))));
        QCOMPARE(run(request_bytes(to(server))).value_or(""), "\x89PNG");
        QVERIFY(!run(request_bytes(to(server))));
        QCOMPARE(error.code(), 404);
    }

    void aSignInThatIsGivenUpMakesWayForTheNext() {
        SecuredServer server;
        std::array<UserCredentials, 3> users;
        std::array<Job_handle, 3> requests;
        std::vector<std::ptrdiff_t> asked;
        const QObject application;
        // The context object is declared after the containers that the lambda refers to, so the
        // connection to the global instance ends before they do. Subtracting pointers gives the
        // index of the user being asked for, because the order of the three is not assumed.
        connect(
            IdentityManager::instance(), &IdentityManager::userCredentialsRequired, &application,
            [&](const QString&, UserCredentials* user) { asked.push_back(user - users.data()); });
        int answers = 0;
        for (std::size_t i = 0; i < users.size(); ++i) {
            requests[i] = jobs.start(
                request_json({server.service().toString(), &users[i]}), [&](auto&&) { ++answers; },
                [this](const ServiceError& e) { error = e; });
        }
        QTRY_COMPARE(asked.size(), 1U);
        // Only one sign-in is asked for at a time. Cancelling the first and dropping the second
        // must each let the next one through, and only the third gets an account, so exactly one
        // answer comes.
        requests[asked[0]].cancel();
        QTRY_COMPARE(asked.size(), 2U);
        QCOMPARE(error.code(), QNetworkReply::OperationCanceledError);
        jobs.drop(requests[asked[1]]);
        QTRY_COMPARE(asked.size(), 3U);
        users[asked[2]].setUserAccount("ann", rightPassword);
        QTRY_COMPARE(answers, 1);
    }

    void aDownloadReplacesOnlyWhenWholeAndShowsNoStrangerTheToken() {
        ScriptedServer server;
        ScriptedServer stranger;
        // The first reply breaks off after 4 of its 11 bytes, and the old file must then still be
        // there. The second is whole and replaces it.
        stranger.answerInTurn("*",
                              {{.body = "new content", .cutAfter = 4}, {.body = "new content"}});
        UserCredentials credentials;
        credentials.setUserToken("hush", "app");
        const Service_request result =
            to(server, &credentials).at(stranger.url("/file").toString());
        const QTemporaryDir folder;
        QFile file(folder.filePath("town"));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write("old") == 3);
        const auto content = [&] {
            file.close();
            return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        };

        QVERIFY(!run(download_file(result, file.fileName())));
        QCOMPARE(content(), "old");
        QVERIFY(run(download_file(result, file.fileName())));
        QCOMPARE(content(), "new content");
        QVERIFY(!sawSecret(stranger));
        // The file exists and can be read, yet a file address must be refused as the place of a
        // result.
        QVERIFY(!run(request_bytes(result.at(QUrl::fromLocalFile(file.fileName()).toString()))));
    }

    void aTokenThatEndsBeforeTheDownloadIsRenewed() {
        SecuredServer server;
        server.answerSecured("/site/rest/directories/*", {.body = "content"});
        UserCredentials ann;
        ann.setUserAccount("ann", rightPassword);
        const Service_request service(server.service().toString(), &ann);
        // This first request obtains a token, so the download starts out with one that
        // expireToken() has made stale and has to renew it on the way.
        QVERIFY(run(request_json(service)));
        server.expireToken();
        const QTemporaryDir folder;
        const QString url = server.http.url("/site/rest/directories/town").toString();
        QVERIFY2(run(download_result(service, url, folder.filePath("town"))),
                 qPrintable(error.message()));
        QCOMPARE(FileUtility::readFile(folder.filePath("town")), "content");
    }
};

// The moc include below is needed because a class with Q_OBJECT is defined in this source file and
// not in a header.
QTEST_GUILESS_MAIN(ServiceJobsTest)
#include "tst_service_jobs.moc"
