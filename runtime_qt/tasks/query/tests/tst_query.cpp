/*
 * Tests queries against a scripted server, checking both the request that arrives and the result
 * that is read. Other tests need no server: they read queries and feature sets from JSON that is
 * complete, partial, huge or damaged. The tests share the sample reply and the fully set query,
 * and their expected values depend on the exact contents of both.
 */
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/tasks/query/query_task.h"
#include "testing/qt/scripted_server.h"

#include <QtTest>

#include <random>

using namespace VorlRuntimeQt;
using namespace Testing;

namespace {

// These characters mean something in a URL or a form: unless they are encoded, "%25" would arrive
// as "%", "+" as a space, and "&" or "#" would end the value.
const char* const awkward_where = "name LIKE '100%25 & a+b=\"c\"#%' OR name = 'Zürich 東京'";

// This projection is given by its text alone, without an id, so it has to be sent as "wkt".
const char* const custom_projection =
    R"(PROJCS["Site",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,)"
    R"(298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],)"
    R"(PROJECTION["Transverse_Mercator"],PARAMETER["False_Easting",123.0],)"
    R"(PARAMETER["False_Northing",0.0],PARAMETER["Central_Meridian",13.3],)"
    R"(PARAMETER["Scale_Factor",1.0],PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])";

// The spatial reference and the fields come last on purpose.
const QByteArray wells_reply = R"({"geometryType": "vorlGeometryPoint", "features": [
    {"attributes": {"ID": 5000000000, "name": "Zürich", "depth": 2.5}, "geometry": {"x": 1, "y": 2}},
    {}, 7,
    {"geometry": {"x": 3, "y": 4, "spatialReference": {"wkid": 3857}}, "attributes": {"ID": 6}},
    {"attributes": {"ID": null}, "geometry": null}],
    "spatialReference": {"wkid": 4326},
    "fields": [{"name": "ID", "type": "vorlFieldTypeOID", "alias": "Number"}]})";

Query full_query() {
    Query query;
    // The JSON comes before the setters because reading resets items that it lacks, such as the
    // precision. It also supplies the time extent and the layer, so the returned query points to
    // no local object of this function.
    query.fromJson(R"({"time": "1000,2000", "layer": {"id": 4}, "returnGeometry": false})");
    query.setWhere(awkward_where);
    query.setObjectIds({1, 5'000'000'000});
    query.setGeometry(Point(1.5, 2, SpatialReference(4326)));
    query.setSpatialRelationship(SpatialRelationshipWithin);
    query.setOutSpatialReference(SpatialReference(QString(custom_projection)));
    query.setOutFields({"a", "b"});
    query.setOrderByFields({{"a", OrderByFieldsDescending}, {"b", OrderByFieldsAscending}});
    query.setOutStatistics({{StatisticsTypeAverage, "depth", "mean"}});
    query.setMaxAllowableOffset(0.25);
    query.setGeometryPrecision(3);
    return query;
}

} // namespace

class QueryTest : public QObject {
    Q_OBJECT

private slots:
    void sendsWhatWasAsked() {
        ScriptedServer server;
        server.answer("/0/query", jsonReply(wells_reply));
        const QueryTask task(server.url("/0").toString());
        Query query = full_query();
        // The reply holds three usable features, so a limit of 2 shows. The limit must also be
        // missing from the items compared below.
        query.setMaxFeatures(2);
        const std::unique_ptr<FeatureSet> features(task.executeAndWait(query));
        QCOMPARE(features->graphics().size(), 2);
        // The reply is read on the pool, yet the graphics must belong to the caller's thread in
        // the end.
        QCOMPARE(features->graphics()[0]->thread(), thread());

        QMap<QString, QString> sent = server.requests().at(0).query;
        const auto json_of = [&](const char* key) {
            // Taking the item out leaves only plain text in the map. The last comparison then
            // covers all the rest, and fails for an unexpected item as well as for a missing one.
            return QJsonDocument::fromJson(sent.take(key).toUtf8());
        };
        QCOMPARE(json_of("geometry")["x"], 1.5);
        QCOMPARE(json_of("layer")["id"], 4);
        QCOMPARE(json_of("outStatistics")[0]["statisticType"], "avg");
        QVERIFY(json_of("outSR")["wkt"].toString().startsWith("PROJCS[\"Site\""));
        // The time was read as "1000,2000" but is written with a space. Flags that are false are
        // sent too.
        const QMap<QString, QString> expected{{"f", "json"},
                                              {"where", awkward_where},
                                              {"objectIds", "1,5000000000"},
                                              {"geometryType", "vorlGeometryPoint"},
                                              {"inSR", "4326"},
                                              {"spatialRel", "vorlSpatialRelWithin"},
                                              {"time", "1000, 2000"},
                                              {"outFields", "a,b"},
                                              {"orderByFields", "a DESC,b ASC"},
                                              {"maxAllowableOffset", "0.25"},
                                              {"geometryPrecision", "3"},
                                              {"returnGeometry", "false"},
                                              {"returnZ", "false"},
                                              {"returnM", "false"},
                                              {"returnIdsOnly", "false"},
                                              {"returnCountOnly", "false"},
                                              {"returnDistinctValues", "false"}};
        QCOMPARE(sent, expected);
    }

    void postsALongFilter() {
        ScriptedServer server;
        // Only a POST is scripted, so the test fails if the long query is sent as a GET.
        server.answer("POST /0/query", jsonReply(R"({"count": 42})"));
        Polyline route(SpatialReference(4326));
        route.startPath(0, 0);
        // Together with the start this makes 500 points, and dividing by 7 gives most of them long
        // decimals, which lengthens the request further.
        for (int i = 1; i < 500; ++i)
            route.lineTo(i / 7.0, i % 2);
        Query query;
        query.setGeometry(route);
        query.setWhere(awkward_where);
        // The task is a temporary that is gone after this statement. The answer outlives it
        // because a result has no parent.
        const std::unique_ptr<FeatureSet> answer(
            QueryTask(server.url("/0").toString()).executeAndWait(query));
        QCOMPARE(answer->count(), 42);
        QCOMPARE(server.requests().at(0).form["where"], awkward_where);
    }

    void readsWhatItWrites() {
        const Query written = full_query();
        Query read;
        for (int round = 0; round < 2; ++round) // lists must not grow
            read.fromJson(written.toJson());
        QCOMPARE(read.toJson(), written.toJson());

        // Here the ids come as a JSON array, one of them in exponent notation, and not as the
        // comma-separated text that a query writes.
        read.fromJson(R"({"objectIds": [7, 5e9], "outFields": ["x"]})");
        QCOMPARE(read.objectIds(), (QList<qint64>{7, 5'000'000'000}));
        QCOMPARE(read.outFields(), QStringList{"x"});
        // The rounds above left false and 3 in these two, so the checks fail if a missing item
        // keeps its old value.
        QVERIFY(read.isReturnGeometry());
        QCOMPARE(read.geometryPrecision(), -1);
        QVERIFY(!read.isEmpty());
        read.clear();
        QVERIFY(read.isEmpty());
    }

    void readsAFeatureSet() {
        FeatureSet set;
        set.fromJsonUtf8(wells_reply);
        const QList<Graphic*> wells = set.graphics();
        // Of the five elements, the empty object and the bare 7 give no graphic.
        QCOMPARE(wells.size(), 3);
        // The set's reference stands after the features in the text, but must still reach a
        // geometry that names none. The next well keeps its own, 3857.
        QCOMPARE(wells[0]->geometry(), Point(1, 2, SpatialReference(4326)));
        QCOMPARE(wells[0]->attributeValue("name"), "Zürich");
        QCOMPARE(wells[1]->spatialReference().wkid(), 3857);
        QVERIFY(wells[2]->geometry().isNull());
        // The third well has a null id, so three graphics give only two ids.
        QCOMPARE(set.objectIds(), (QList<qint64>{5'000'000'000, 6}));
        QCOMPARE(set.fieldAliases(), (QVariantMap{{"ID", "Number"}}));

        // A caller may delete a graphic, and the set must then forget it. The comparison uses only
        // the pointers that are left.
        delete wells[0];
        QCOMPARE(set.graphics(), wells.mid(1));
        set.fromJson(R"({"objectIds": [5, 7, 9]})");
        // A reply of ids alone is counted by its ids, and the graphics of the earlier reading must
        // be gone.
        QCOMPARE(set.count(), 3);
        QVERIFY(set.graphics().isEmpty());
    }

    void hundredsOfThousandsOfFeaturesFitButNotAnyNumber() {
        const auto reply = [](int count, const QByteArray& feature) {
            // The last feature is added without a comma, so there is one more than `count`:
            // 300,001 for 300,000.
            return R"({"features": [)" + (feature + ',').repeated(count) + feature + "]}";
        };
        FeatureSet set;
        set.fromJsonUtf8(reply(300'000, R"({"attributes": {"id": 1, "name": "Oak", "age": 70,
            "height": 12.5}, "geometry": {"x": 13.2573123, "y": 53.5514876}})"));
        QCOMPARE(set.graphics().size(), 300'001);
        // These replies are about 16 MB and 6 MB long, less than the one accepted above, so the
        // length of the text cannot be what decides. Two million tiny features must end in an
        // exception.
        for (const char* feature : {R"({"a":0})", "{}"}) {
            const QByteArray many = reply(2'000'000, feature);
            QVERIFY_EXCEPTION_THROWN(FeatureSet().fromJsonUtf8(many), std::exception);
        }
    }

    void aBadGeometryCostsNoOtherFeature() {
        FeatureSet set;
        // The rings are text where a list belongs. That feature must keep its attributes, and the
        // one after it must be read as usual.
        set.fromJson(R"({"features": [{"geometry": {"rings": "none"}, "attributes": {"a": 1}},
                                      {"geometry": {"x": 1, "y": 2}}]})");
        QCOMPARE(set.graphics().size(), 2);
        QCOMPARE(set.graphics()[0]->attributeValue("a"), 1);
        QCOMPARE(set.graphics()[1]->geometry(), Point(1, 2));
    }

    void readsDamagedTextAsItReadsItsTree() {
        const QByteArray replacements = "{}[]\",:0e- ";
        std::mt19937 random(1);
        // The fixed seed and the plain remainder give the same damage in every run; the results of
        // the standard distributions differ between libraries.
        for (int i = 0; i < 1000; ++i) {
            QByteArray text = wells_reply;
            text[int(random() % text.size())] = replacements[int(random() % replacements.size())];
            QVariantMap tree;
            // The outcome of the parsing is not checked, since text that cannot be parsed is part
            // of the test: both ways of reading must still agree on it.
            JSON_helper::load_JSON_utf8(tree, text);
            FeatureSet streamed, grown;
            // The limit runs through -1, 0, 1, 2 and 3, which covers no limit, no features and a
            // cut at different places.
            streamed.fromJsonUtf8(text, i % 5 - 1);
            grown.fromVariantMap(tree, i % 5 - 1);
            QVERIFY2(streamed.toJson() == grown.toJson(), text);
        }
    }

    void queriesRelatedRecords() {
        ScriptedServer server;
        server.answer("/0/queryRelatedRecords", jsonReply(R"({"spatialReference": {"wkid": 4326},
            "relatedRecordGroups": [{"objectId": -1},
                {"objectId": 5000000000, "relatedRecords": [{"geometry": {"x": 1, "y": 2}}]}]})"));
        QueryRelatedRecordsParameters asked;
        asked.fromJson(R"({"objectIds": "3,4", "relationshipId": 0, "outSR": "4326",
                           "maxAllowableOffset": 2.5})");
        const std::unique_ptr<RelatedRecordSet> records(
            QueryTask(server.url("/0").toString()).executeRelationshipQueryAndWait(asked));

        // The raw target is compared because the order of the items matters here, which a map of
        // them would not show. The id 0 must be sent, while the unset field names, expression,
        // version and precision must not appear.
        QCOMPARE(QUrl::fromPercentEncoding(server.requests().at(0).target.toUtf8()),
                 "/0/queryRelatedRecords?objectIds=3,4&relationshipId=0&returnGeometry=true&"
                 "maxAllowableOffset=2.500000&outSR=4326&returnZ=false&returnM=false&f=json");
        const QList<RelatedRecordGroup> groups = records->relatedRecordGroups();
        // The group with the id -1 has no records and is dropped.
        QCOMPARE(groups.size(), 1);
        QCOMPARE(groups[0].objectId(), 5'000'000'000);
        // The geometry names no reference, so 4326 has come down from the set through its group.
        QCOMPARE(groups[0].graphics().at(0)->geometry(), Point(1, 2, SpatialReference(4326)));
    }
};

// This main creates a QCoreApplication, so the tests run without a display. The class is declared
// in a source file, which is why its moc output is included below.
QTEST_GUILESS_MAIN(QueryTest)
#include "tst_query.moc"
