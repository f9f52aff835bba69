/*
 * Runs Geoprocessor against a scripted server and checks the requests it sends, the signals it
 * emits and the values it reads back. init() gives the server a catch-all reply, a job that has
 * succeeded, and the tests lay their own replies over it, so they rely on a later answer winning
 * over an earlier one. Journal notes signals by short names, and until() joins them into one line
 * to compare. The table from operations() lets the tests for bad replies, expired tokens and
 * deletion repeat the same steps for different calls.
 */
#include "runtime_qt/geoprocessing/geoprocessor.h"
#include "runtime_qt/geoprocessing/gp_record_sets.h"
#include "runtime_qt/geoprocessing/gp_values.h"
#include "testing/qt/json_literal.h"
#include "testing/qt/scripted_server.h"

#include <QtTest>

using namespace VorlRuntimeQt;
using namespace Testing;

namespace {

const QString task = "/site/rest/services/Tools/GPServer/Extract Data";

HttpReply jobReply(const QByteArray& status, const QByteArray& id = "j1") {
    return jsonReply("{'jobId':'"_json + id + "','jobStatus':'vorlJob"_json + status + "'}"_json);
}

// This notes the signals of a geoprocessor, and takes the parameters that they carry.
class Journal : public QObject {
public:
    explicit Journal(const Geoprocessor& source) {
        const auto note = [&](auto signal, QString name) {
            connect(&source, signal, this, [this, name] { entries.append(name); });
        };
        // No name may be part of another, because troubles() counts them as substrings of the
        // joined line: "statusUpdated" in place of "updated" would be one letter case away from
        // counting as "status".
        note(&Geoprocessor::gpError, "error");
        note(&Geoprocessor::statusUpdated, "updated");
        note(&Geoprocessor::gpSubmitJobComplete, "submitted");
        note(&Geoprocessor::gpJobStatusComplete, "status");
        note(&Geoprocessor::gpResultComplete, "result");
        note(&Geoprocessor::gpExecuteComplete, "executed");
        note(&Geoprocessor::gpServiceInfoComplete, "service");
        note(&Geoprocessor::gpTaskInfoComplete, "task");
        note(&Geoprocessor::gpSubmitJobAndGetResultComplete, "all");
        connect(&source, &Geoprocessor::gpResultComplete, this, &Journal::take);
        connect(&source, &Geoprocessor::gpExecuteComplete, this, [this](const auto& parameters) {
            for (GPParameter* parameter : parameters)
                take(parameter);
        });
    }

    // All up to the signal of that name.
    QString until(const QString& last) {
        // A timeout is not reported here: the line then lacks `last`, and the caller's comparison
        // shows what did come.
        std::ignore = QTest::qWaitFor([&] { return entries.contains(last); }, 30000);
        QTest::qWait(1);
        return std::exchange(entries, {}).join(' ');
    }

    QStringList entries;

private:
    // The journal becomes the parent and deletes the parameter when it goes itself. The pointer
    // may be null, as for a result of an unknown type.
    void take(GPParameter* parameter) {
        if (parameter)
            parameter->setParent(this);
    }
};

struct Operation {
    QString path;
    QString signal;
    std::function<void(Geoprocessor&)> start;
};

// The call that ends in "all" stands here twice, because it makes several requests: one entry lets
// a test spoil its submission, the other the fetching of its result.
std::vector<Operation> operations() {
    GPJobResource job;
    job.setJobId("j1");
    return {
        {"/site/rest/services/Tools/GPServer", "service", &Geoprocessor::gpServiceInfo},
        {task, "task", &Geoprocessor::gpTaskInfo},
        {task + "/execute", "executed", [](Geoprocessor& p) { p.execute({}); }},
        {task + "/submitJob", "submitted", [](Geoprocessor& p) { p.submitJob({}); }},
        {task + "/jobs/j1", "status", [](Geoprocessor& p) { p.jobStatus("j1"); }},
        {task + "/jobs/j1/results/a", "result",
         [=](Geoprocessor& p) { p.result(job, "a", false); }},
        {task + "/submitJob", "all",
         [](Geoprocessor& p) { p.submitJobAndGetResults({}, {"a"}, {}); }},
        {task + "/jobs/j1/results/a", "all",
         [](Geoprocessor& p) { p.submitJobAndGetResults({}, {"a"}, {}); }},
    };
}

} // namespace

class TestGeoprocessor : public QObject {
    Q_OBJECT

    ScriptedServer server;

    QString url() const { return server.url().toString() + task; }
    void serve(const QString& condition = {}) {
        server.answer("/site/rest/services/*" + condition, jobReply("Succeeded"));
    }

private slots:
    // Qt Test runs this before each test function, and before each row of a data-driven one, so
    // replies and counted requests do not carry over.
    void init() {
        server.reset();
        serve();
    }
    void cleanup() { qunsetenv("KARTIX_TEST_TIMEOUT_MS"); }

    void executes() {
        // These characters suffer when escaping is left out or undone twice: decoded once too
        // often, %41 would turn into "A".
        const QString text = "50% + \"Zürich\" & 東京 %41";
        GPString name("name");
        name.setValue(text);
        // A double and a linear unit without a value are left out of the request, while a data
        // file without one is sent as "null". The expected keys below therefore hold `file`, but
        // neither `unset` nor `noDistance`.
        GPDouble unset("unset");
        GPLinearUnit noDistance("noDistance");
        GPLong count("count");
        count.setValue(5000000001);
        GPDataFile file("file");
        // With its false easting and name changed, the reference no longer matches a numbered one
        // and has to travel as text, which the checks on "wkt" below rely on.
        const SpatialReference custom(
            SpatialReference(32633).text().replace("500000", "400000").replace("UTM", "Own"));
        Graphic graphic(Point(1, 2, custom), Symbol(), QVariantMap{{"name", text}});
        GPFeatureRecordSetLayer points("points");
        points.addGraphic(&graphic);
        // The first result has an unknown type and must keep its place in the list as a null. The
        // first feature is empty and must yield no graphic, so two results and one graphic are
        // expected.
        server.answer(
            task + "/execute",
            jsonReply(
                "{'results':[{'dataType':'GPNew'},"
                "{'paramName':'out','dataType':'GPFeatureRecordSetLayer','value':{"
                "'spatialReference':{'wkid':4326},'features':[{},{'geometry':{'x':13,'y':53}}]}}]}"_json));

        Geoprocessor geoprocessor(url());
        geoprocessor.setOutSR(SpatialReference(4326));
        geoprocessor.setProcessSR(custom);
        geoprocessor.setReturnZ(true);
        const Journal journal(geoprocessor);
        const auto results = geoprocessor.executeAndWait(
            {&name, &unset, nullptr, &noDistance, &count, &file, &points});

        const HttpRequest sent = server.requests().at(0);
        QVERIFY(sent.target.contains("/Extract%20Data/execute"));
        const auto items = sent.form.isEmpty() ? sent.query : sent.form;
        QCOMPARE(items.keys().join(' '),
                 "count env:outSR env:processSR f file name points returnZ");
        QCOMPARE(items["name"], text);
        QCOMPARE(items["count"] + items["env:outSR"] + items["file"], "50000000014326null");
        const auto set = QJsonDocument::fromJson(items["points"].toUtf8());
        QCOMPARE(set["features"][0]["attributes"]["name"].toString(), text);
        QCOMPARE(set["spatialReference"]["wkt"].toString(), custom.text());
        QCOMPARE(QJsonDocument::fromJson(items["env:processSR"].toUtf8())["wkt"].toString(),
                 custom.text());

        QCOMPARE(results.size(), 2);
        QVERIFY(!results[0]);
        const auto graphics = qobject_cast<GPFeatureRecordSetLayer*>(results[1])->graphics();
        QCOMPARE(graphics.size(), 1);
        // Wherever the reply was read, the graphics have to belong to the thread that asked.
        QCOMPARE(graphics[0]->thread(), thread());
        QVERIFY(graphics[0]->geometry() == Point(13, 53, SpatialReference(4326)));
    }

    // The reply takes 400 ms, eight times the 50 ms set here, and must still come through: the
    // line has to be "executed" alone, with no "error" in it.
    void anExecutionMayBeSilentForLong() {
        qputenv("KARTIX_TEST_TIMEOUT_MS", "50");
        server.answer(task + "/execute", {.body = "{'results':[]}"_json, .delayMs = 400});
        Geoprocessor geoprocessor(url());
        Journal journal(geoprocessor);
        geoprocessor.execute({});
        QCOMPARE(journal.until("executed"), "executed");
    }

    // Two jobs share one geoprocessor: j1 is followed up to its results, while j2 is merely
    // submitted. The first status of j1 is held back until j2 has been accepted, so a mix-up of
    // the two would show.
    void waitsForItsOwnJob() {
        server.answerInTurn(task + "/submitJob",
                            {jobReply("Submitted"), jobReply("Submitted", "j2")});
        // Four answers lead to three "status" entries below: the 502 brings neither "status" nor
        // "error", and polling goes on after it.
        server.answerInTurn(task + "/jobs/j1",
                            {{.body = jobReply("Waiting").body, .heldUntil = "second"},
                             {.status = 502},
                             jobReply("Executing"),
                             jobReply("Succeeded")});
        server.answer(task + "/jobs/j1/results/*",
                      jsonReply("{'dataType':'GPLong','value':7}"_json));
        auto geoprocessor = std::make_unique<Geoprocessor>(url());
        geoprocessor->setStatusPollingInterval(1);
        Journal journal(*geoprocessor);
        QList<GPParameter*> results;
        connect(geoprocessor.get(), &Geoprocessor::gpSubmitJobAndGetResultComplete,
                [&](const GPJobResource&, const QList<GPParameter*>& all) { results = all; });

        geoprocessor->submitJobAndGetResults({}, {"a"}, {"b"});
        QTRY_COMPARE_WITH_TIMEOUT(server.requestCount(task + "/jobs/j1"), 1, 30000);
        QCOMPARE(journal.until("submitted"), "updated submitted updated");
        geoprocessor->submitJob({});
        QCOMPARE(journal.until("submitted"), "updated submitted");
        server.release("second");
        QCOMPARE(journal.until("all"), "status status updated status updated result result all");
        QCOMPARE(qobject_cast<GPLong*>(results.at(1))->value(), 7);
        // Names in the second argument are fetched with returnType=data, those in the third
        // without a returnType.
        QCOMPARE(server.requestCount("*/results/a?returnType=data"), 1);
        QCOMPARE(server.requestCount("*/results/b?returnType=*"), 0);

        // Deletion cancels j2, last known as submitted, but not j1, which has already succeeded.
        geoprocessor.reset();
        QTRY_COMPARE_WITH_TIMEOUT(server.requestCount("*/jobs/j2/cancel"), 1, 30000);
        QCOMPARE(server.requestCount("*/jobs/j1/cancel"), 0);
    }

    // An operation that fails has to emit one error and still its own completion signal, once, and
    // the same geoprocessor has to work again straight afterwards.
    void troubles() {
        // The opening is 25 characters long and the padding 100, so a break after 30 bytes falls
        // inside a body of 127 that would be valid JSON if it came whole.
        const QByteArray start = "{'name':'Town','layers':["_json + QByteArray(100, ' ');
        const std::vector<HttpReply> replies{
            jsonReply("{'error':{'code':400,'message':'Refused'}}"_json),
            {.headers = {{"Content-Type", "text/html"}}, .body = "<html>Sign in</html>"},
            {.body = ""},
            {.body = start + "]}", .cutAfter = 30},
            {.hangUp = true},
            {.body = start + "]}", .stallAfter = 30},
            {.stall = true}};
        for (const Operation& operation : operations()) {
            Geoprocessor geoprocessor(url());
            Journal journal(geoprocessor);
            for (const HttpReply& reply : replies) {
                if (reply.stall || reply.stallAfter) {
                    if (operation.signal == "executed" || operation.signal == "all")
                        continue; // one waits for half an hour, the other needs its good replies
                    qputenv("KARTIX_TEST_TIMEOUT_MS", "100");
                }
                server.answer(operation.path, reply);
                // The first round meets the bad reply and expects one error; the second meets the
                // good reply that serve() has laid over it and expects none.
                for (const int errors : {1, 0}) {
                    operation.start(geoprocessor);
                    const QString seen = journal.until(operation.signal);
                    QVERIFY2(seen.count("error") == errors && seen.count(operation.signal) == 1,
                             qPrintable(operation.path + ": " + seen));
                    cleanup();
                    serve();
                }
            }
        }
    }

    // Without a token the services answer 499, with an outdated one 498, and the token of the
    // current operation alone gets a good reply. The first operation needs t1, the second t2 while
    // t1 is now refused, and so on up to t8.
    void renewsAnExpiredToken() {
        server.answer("/site/rest/info",
                      jsonReply("{'authInfo':{'tokenServicesUrl':'"_json +
                                server.url("/site/tokens").toEncoded() + "'}}"_json));
        UserCredentials account;
        account.setUserAccount("ann", "right");
        Geoprocessor geoprocessor(url(), &account);
        Journal journal(geoprocessor);
        int serial = 0;
        for (const Operation& operation : operations()) {
            const QByteArray token = "t" + QByteArray::number(++serial);
            server.answer("/site/rest/services/*",
                          jsonReply("{'error':{'code':499,'message':'Required'}}"_json));
            server.answer("/site/rest/services/*?token=*",
                          jsonReply("{'error':{'code':498,'message':'Expired'}}"_json));
            serve("?token=" + token);
            // The token service is down during the first round, which brings the one error. The
            // token it hands out after that lets the second round succeed.
            server.answer("/site/tokens", {.status = 503});
            for (const int errors : {1, 0}) {
                operation.start(geoprocessor);
                QCOMPARE(journal.until(operation.signal).count("error"), errors);
                server.answer("/site/tokens", jsonReply("{'token':'"_json + token + "'}"_json));
            }
        }
    }

    void mayBeDeletedAtAnyMoment() {
        for (const Operation& operation : operations()) {
            server.reset();
            serve();
            server.answer(operation.path, {.stall = true});
            auto geoprocessor = std::make_unique<Geoprocessor>(url());
            operation.start(*geoprocessor);
            QTRY_VERIFY_WITH_TIMEOUT(server.requestCount(operation.path) > 0, 30000);
            geoprocessor.reset();
            // The stalled reply would keep its connection open, so a count of 0 shows that
            // deletion gave the request up.
            QTRY_COMPARE_WITH_TIMEOUT(server.openConnections(), 0, 30000);
        }
        serve();
        const auto deleteOn = [&](auto signal) {
            const QPointer geoprocessor = new Geoprocessor(url());
            const Journal journal(*geoprocessor);
            // This slot runs inside the emission, so the object dies while its own method is still
            // on the stack and may not touch itself after the signal. The journal was connected
            // earlier and has by then taken over a result that the signal carries.
            connect(geoprocessor, signal, [=] { delete geoprocessor; });
            geoprocessor->submitJobAndGetResults({}, {"a", "b"}, {});
            QTRY_VERIFY_WITH_TIMEOUT(!geoprocessor, 30000);
        };
        deleteOn(&Geoprocessor::statusUpdated);
        deleteOn(&Geoprocessor::gpSubmitJobComplete);
        deleteOn(&Geoprocessor::gpJobStatusComplete);
        deleteOn(&Geoprocessor::gpResultComplete);
        server.answer(task + "/submitJob", {.status = 404});
        deleteOn(&Geoprocessor::gpError);
    }

    void parametersReadWhatTheyWrite_data() {
        QTest::addColumn<QByteArray>("value");
        for (const auto& [type, value] : std::map<QByteArray, QByteArray>{
                 {"GPBoolean", "false"},
                 {"GPDataFile", "'https://a.example/f.zip'"_json},
                 {"GPDate", "1700000000123"},
                 {"GPDouble", "0.1234567891"},
                 {"GPLong", "5"},
                 {"GPString", "'Zürich'"_json},
                 {"GPLinearUnit", "{'distance':2.5,'units':'vorlMeters'}"_json},
                 {"GPRasterData", "{'url':'https://a.example/r.tif','format':'tif'}"_json},
                 {"GPRasterDataLayer", "{'url':'https://a.example/r.tif','format':'tif'}"_json},
                 {"GPRecordSet", "{'features':[{'attributes':{'n':1}}]}"_json},
                 {"GPFeatureRecordSetLayer",
                  "{'geometryType':'vorlGeometryPoint',"
                  "'spatialReference':{'wkid':4326},'features':[{'attributes':{'n':1}}]}"_json}})
            QTest::newRow(type) << value;
    }

    // A value goes through createFromJson(), clone(), generateRequestParams() and
    // fromVariantMap(), and has to come out equal to what went in.
    void parametersReadWhatTheyWrite() {
        QFETCH(QByteArray, value);
        const QByteArray type = QTest::currentDataTag();
        const QByteArray entry =
            "{'paramName':'p','dataType':'"_json + type + "','value':"_json + value + '}';
        std::unique_ptr<GPParameter> read(GPParameter::createFromJson(entry));
        // clone() runs before reset() deletes the original, so the copy has to stand without it.
        read.reset(read->clone());
        const std::unique_ptr<GPParameter> again(
            GPParameter::createPrototype("GPMultiValue:" + type));
        QCOMPARE(again->metaObject(), read->metaObject());
        again->fromVariantMap(read->generateRequestParams());
        QCOMPARE(again->paramName(), "p");
        QCOMPARE(QJsonValue::fromVariant(again->generateValueParams()),
                 QJsonDocument::fromJson(entry)["value"]);
    }

    void readsDescriptionsAndJobs() {
        // The execution type comes in capitals and has to be recognised all the same. The second
        // parameter has neither a name nor a parameter type: its data type is read, but its
        // default of 4 is not taken up.
        server.answer(
            task,
            jsonReply(
                "{'name':'Extract','executionType':'VORLEXECUTIONTYPESYNCHRONOUS',"
                "'parameters':[{'name':'d','dataType':'GPLinearUnit','parameterType':'"
                "vorlGPParameterTypeOptional',"
                "'defaultValue':{'distance':3,'units':'vorlMiles'}},{'dataType':'GPLong','defaultValue':4}]}"_json));
        server.answer("*/GPServer",
                      jsonReply("{'currentVersion':10.3,'tasks':['Extract Data']}"_json));
        const Geoprocessor geoprocessor(url());
        const GPTaskInfo info = geoprocessor.gpTaskInfoAndWait();
        QVERIFY(info.executionType() == ExecutionType::Synchronous);
        const QList<GPParameterInfo> parameters = info.parameters();
        QVERIFY(parameters.at(0).parameterType() == ParamType::Optional);
        QCOMPARE(qobject_cast<GPLinearUnit*>(parameters[0].defaultValue())->distance(), 3);
        QVERIFY(parameters.at(1).dataType() && !parameters[1].defaultValue());

        const GPServiceInfo service = geoprocessor.gpServiceInfoAndWait();
        QCOMPARE(service.currentVersion() + service.tasks().join(' '), "10.3Extract Data");
        GPServiceInfo fetched;
        // fromUrl() returns the error text, empty on success. A failed fetch must also clear the
        // tasks read before.
        QVERIFY(fetched.fromUrl(service.url()).isEmpty() && fetched == service);
        QVERIFY(!fetched.fromUrl(server.url("/none").toString()).isEmpty() &&
                fetched.tasks().isEmpty());

        // An entry may be an object with a paramUrl or a bare string. The order of the text is
        // kept, z before a, whereas a QJsonObject would sort the keys.
        const auto named =
            GPJobParameter::fromJson("{'z':{'paramUrl':'results/z'},'a':'results/a'}"_json);
        QCOMPARE(named.at(0).paramURL() + named.at(1).paramURL(), "results/zresults/a");
        // Text that breaks off gives an empty list, even though its first entry is complete.
        QVERIFY(GPJobParameter::fromJson("{'z':'results/z',"_json).isEmpty());
    }
};

QTEST_GUILESS_MAIN(TestGeoprocessor)
#include "tst_geoprocessor.moc"
