/*
 * Network analysis is tested from C++: solves on a local sample network, the decoding of
 * compressed lines, the reading of whole and damaged replies, and blocking calls to a scripted
 * server. Two helpers make a trip through the sample town and join the texts of its directions, so
 * that solves can be compared as plain text. The local tests need the sample geodatabase at its
 * place relative to the program.
 */
#include "runtime_qt/dk/local/local_route_task.h"
#include "runtime_qt/dk/model/compressed_geometry.h"
#include "runtime_qt/dk/online/closest_facility_task.h"
#include "runtime_qt/dk/online/online_route_task.h"
#include "runtime_qt/dk/online/service_area_task.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geoprocessing/gp_record_sets.h"
#include "testing/qt/scripted_server.h"

#include <QtTest>

using namespace VorlRuntimeQt;

namespace {

// The path starts from the program's directory, so the tests can be run from any working
// directory.
QString town_network() {
    return QCoreApplication::applicationDirPath() + "/../sample_data/town_network.geodatabase";
}

// As an application makes them: their stops are set before any task has seen them.
LocalRouteTaskParameters* trip_through_town(QObject* parent, const QString& language) {
    // The parameters are a child of `parent`, and the stops are a child of the parameters, so the
    // whole trip is freed with its parent.
    auto* const parameters = new LocalRouteTaskParameters(parent);
    auto* const stops = new DKFeaturesAsFeature(parameters);
    // Longitude comes first, then latitude, as x and y in 4326.
    for (const QPointF& place : {QPointF(13.2615, 53.5612), QPointF(13.305, 53.556)})
        stops->addFeature(
            new StopGraphic(Point(place.x(), place.y(), SpatialReference(4326)), stops));
    parameters->setStops(stops);
    parameters->setReturnDirections(true);
    parameters->setDirectionsLanguage(language);
    return parameters;
}

QString directions_of(const RoutingResult& result) {
    QStringList lines;
    // Only the first route is read, so the result must have one.
    for (const RoutingDirection& direction : result.own_routes().at(0).routingDirections())
        lines.append(direction.text());
    return lines.join('\n');
}

} // namespace

// What apps cannot reach from QML.
class NetworkAnalysisTest : public QObject {
    Q_OBJECT

private slots:
    // The long texts were written with toString(32) of JavaScript.
    void compressedGeometry_data() {
        // A row has a compressed text and the vertices expected from it; no vertices means that
        // the text must give an empty line. Numbers are signed and in base 32, the first being the
        // scale. In "+a+1+2+1-2" the scale is 10, so 1 and 2 give 0.1 0.2, and the steps +1 and -2
        // lead on to 0.2 0.
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("vertices");
        // A leading 0 starts the longer form: a 1, the flags (1 for z, 2 for m), then the scale.
        // Each flag needs its own part after a bar, with its own scale: "|+5+a+5" gives 10 / 5 =
        // 2, then 15 / 5 = 3. In the row with 2147483647, the step of +1 has to wrap round to the
        // lowest 32-bit number.
        const std::pair<const char*, const char*> cases[] = {
            {"+a+1+2+1-2", "0.1 0.2, 0.2 0"},
            {"-a+1+2", "-0.1 -0.2"},
            {"+ugi0+ckmls+1j2hrg-kvs+3", "13.2615 53.5612, 13.24 53.561203"},
            {"+1+1vvvvvv+0+1+0", "2147483647 0, -2147483648 0"},
            {"+0+1+0+a+1+2", "0.1 0.2"},
            {"+0+1+3+a+1+2+1-2|+5+a+5|+2+4-2", "0.1 0.2 z2 m2, 0.2 0 z3 m1"},
            {"+0+1+2+a+1+2+1-2|+2+4-2", "0.1 0.2 m2, 0.2 0 m1"},
            {"", ""},
            {"+a", ""},
            {"++1", ""},
            {"+A+1+2", ""},
            {"+a+1+2+1", ""},
            {"+a+1+2|+1+1", ""},
            {"+0+2+0+a+1+2", ""},
            {"+0+1+4+a+1+2", ""},
            {"+0+1+0+0+1+2", ""},
            {"+0+1+1+a+1+2", ""},
            {"+0+1+3+a+1+2|+5+a", ""},
            {"+0+1+1+a+1+2+1+1|+5+a", ""},
        };
        // The text is also the name of its row, so a failure shows which one it was.
        for (const auto& [text, vertices] : cases)
            QTest::newRow(text) << text << vertices;
    }

    void compressedGeometry() {
        QFETCH(QString, text);
        const Polyline line = DKUtil::decompressGeometry(text, SpatialReference(4326));
        // Twelve digits are few enough to hide binary rounding and enough for the ten digits of
        // 2147483648.
        const auto number = [](double value) { return QString::number(value, 'g', 12); };
        QStringList vertices;
        for (const Point& point : line.points()) {
            vertices.append(number(point.x()) + ' ' + number(point.y()) +
                            (line.hasZ() ? " z" + number(point.z()) : QString()) +
                            (line.hasM() ? " m" + number(point.m()) : QString()));
        }
        QTEST(vertices.join(", "), "vertices");
        // Whether a text has z or m is asked only if it could be decoded; nothing is demanded for
        // the others.
        if (!line.isEmpty()) {
            QCOMPARE(DKUtil::isZAwareCompressedGeometry(text), line.hasZ());
            QCOMPARE(DKUtil::isMAwareCompressedGeometry(text), line.hasM());
        }
    }

    // The stops lie on either side of a barrier, which a route that heeds it goes round.
    void aMapMayWrapAround() {
        LocalRouteTask task(town_network(), "Roads");
        // This solves the same trip in the given reference, moved along x by `shift`, and gives
        // its length. A failed solve gives 0, which the checks below do not accept.
        const auto kilometers = [&](const SpatialReference& reference, double shift) {
            const auto shifted = [&](double longitude, double latitude) {
                // The place is projected before it is moved, so the shift is in the units of the
                // reference: degrees for 4326, meters for 3857.
                const Point place = GeometryEngine::project(longitude, latitude, reference);
                return Point(place.x() + shift, place.y(), reference);
            };
            const std::unique_ptr<LocalRouteTaskParameters> parameters(task.defaultParameters());
            // These locals own their graphics and must stay in scope until the solve has returned.
            DKFeaturesAsFeature stops, barriers;
            stops.addFeature(new StopGraphic(shifted(13.2615, 53.5612), &stops));
            stops.addFeature(new StopGraphic(shifted(13.305, 53.556), &stops));
            // The wall is 0.0005 degrees wide and stands between the stops' longitudes, 13.2615
            // and 13.305. It reaches beyond both of their latitudes.
            const Polygon wall({{shifted(13.27, 53.54), shifted(13.27, 53.58),
                                 shifted(13.2705, 53.58), shifted(13.2705, 53.54)}});
            barriers.addFeature(new Graphic(wall, Symbol(), &barriers));
            parameters->setStops(&stops);
            parameters->setPolygonBarriers(&barriers);
            const std::unique_ptr<RoutingResult> result(task.solveAndWait(parameters.get()));
            return result ? result->own_routes().at(0).totalKilometers() : 0;
        };
        const SpatialReference degrees(4326), mercator(3857);
        const double expected = kilometers(degrees, 0);
        // If the barrier were ignored everywhere, all the lengths would still agree; this check
        // rules that out.
        QVERIFY(expected > 10); // it is 5 km without the barrier
        // The trip is moved one world west, not at all, and one world east. A world is 360
        // degrees, or the equator in Mercator meters, 2 * pi * 6378137.
        for (const double worlds : {-1, 0, 1}) {
            QVERIFY(std::abs(kilometers(degrees, worlds * 360) - expected) < 0.01);
            QVERIFY(std::abs(kilometers(mercator, worlds * 40075016.685578) - expected) < 0.01);
        }
    }

    void servicesGetTheirPlacesWithinTheWorld() {
        // A longitude of 180.25 is the same meridian as 180.25 - 360 = -179.75, which is the
        // number looked for in both texts.
        const Point beyond(180.25, -17, SpatialReference(4326));
        DKFeaturesAsFeature stops;
        stops.addFeature(new StopGraphic(beyond, &stops));
        QVERIFY2(stops.toJson().contains("-179.75"), qPrintable(stops.toJson()));
        GPFeatureRecordSetLayer rows;
        rows.addGraphic(new Graphic(beyond, Symbol(), &rows));
        const QByteArray sent = QJsonDocument::fromVariant(rows.generateValueParams()).toJson();
        QVERIFY2(sent.contains("-179.75"), sent);
    }

    // The town's clocks are two hours ahead of UTC then.
    void timesAreMomentsAndTextsTellTheClock() {
        LocalRouteTask task(town_network(), "Roads");
        LocalRouteTaskParameters* const trip = trip_through_town(&task, "de");
        const QDateTime start({2026, 6, 1}, {6, 0}, Qt::UTC);
        trip->setStartTime(start);
        trip->setReturnStops(true);
        const std::unique_ptr<RoutingResult> result(task.solveAndWait(trip));
        QVERIFY(result);
        const RoutingDirection arrival = result->own_routes().at(0).routingDirections().last();
        const double minutes = result->own_routes().at(0).totalMinutes();
        // The arrival must be the start plus the travel time, to within a second: a trip of 10
        // minutes ends 600,000 milliseconds later.
        QVERIFY(std::abs(arrival.eta() - start.toMSecsSinceEpoch() - minutes * 60'000) < 1000);
        // An arrival at 6:10 UTC has to appear as 8:10, with no leading zero.
        const QString clock =
            QDateTime::fromMSecsSinceEpoch(arrival.eta(), Qt::UTC).addSecs(7200).toString("H:mm");
        QStringList texts;
        for (const DirectionsString& string : arrival.directionsStrings())
            texts.append(string.value());
        QVERIFY2(texts.join('\n').contains(clock), qPrintable(texts.join('\n')));
    }

    void concurrentSolvesKeepTheirLanguages() {
        LocalRouteTask task(town_network(), "Roads");
        // The texts of solves made one at a time are the measure for the concurrent ones.
        QStringList alone;
        const QStringList languages{"en", "de", "ru", "en", "ja", "de"};
        for (const QString& language : languages) {
            const std::unique_ptr<RoutingResult> result(
                task.solveAndWait(trip_through_town(&task, language)));
            QVERIFY(result);
            alone.append(directions_of(*result));
        }
        // Six solves use four languages. Exactly four texts means that repeats agree and languages
        // differ; otherwise a mix-up could go unseen below.
        QCOMPARE(QSet(alone.begin(), alone.end()).size(), 4);

        QStringList together;
        connect(&task, &RouteTask::solveTaskComplete, [&](RoutingResult* result) {
            // A result whose route lives in another thread is not counted, so the wait below would
            // then time out.
            if (result->own_routes().at(0).route()->thread() == thread())
                together.append(directions_of(*result));
            // The result is the receiver's to delete, counted or not.
            delete result;
        });
        for (const QString& language : languages)
            task.solve(trip_through_town(&task, language));
        QTRY_COMPARE_WITH_TIMEOUT(together.size(), alone.size(), 60'000);
        // Solves may finish in any order, so the texts are compared without regard to it, though
        // repeats still count.
        QVERIFY(std::ranges::is_permutation(together, alone));
    }

    void everyDamagedReplyIsReadAsFarAsItGoes() {
        const QByteArray reply =
            R"({"routes":{"features":[{"attributes":{"ObjectID":1},"geometry":{"paths":[[[1,2],[3,4]]]}}]},)"
            R"("directions":[{"routeId":1,"summary":{"envelope":{"xmin":1,"ymin":2,"xmax":3,"ymax":4}},)"
            R"("features":[{"compressedGeometry":"+0+1+1+a+1+2|+5+a"}]}],"stops":{"features":[{}]}})";
        // Each position gives three damaged replies: cut off before that byte, without it, and
        // with a bracket in its place. Reading must get through them all.
        for (int i = 0; i < reply.size(); ++i) {
            for (const QByteArray& damaged : {reply.left(i), QByteArray(reply).remove(i, 1),
                                              QByteArray(reply).replace(i, 1, "[")}) {
                RoutingResult result;
                result.fromJsonUtf8(damaged);
                // Damage from here on comes after the routes, so the one route must still be read.
                if (i > reply.indexOf("\"directions\""))
                    QCOMPARE(result.routes().size(), 1);
            }
        }
    }

    void textsThatNobodyWouldReadToTheEndAreCut() {
        // The letter W marks every text to be made long and occurs nowhere else in the reply, so
        // one replacement fills them all.
        const QByteArray reply =
            R"({"routes":{"features":[{"attributes":{"ObjectID":1,"Name":"W"}}]},)"
            R"("directions":[{"routeId":1,"routeName":"W","features":[{"attributes":{"text":"W"},)"
            R"("strings":[{"string":"W","stringType":"vorlDSTExit"}]}]}],)"
            R"("messages":[{"type":1,"description":"W"}]})";
        // The first size is below the limit and must come through whole; the second must be cut to
        // 4001 characters.
        for (const int size : {1000, 1'000'000}) {
            RoutingResult result;
            result.fromJsonUtf8(QByteArray(reply).replace("W", QByteArray(size, 'W')));
            const Route route = result.routes().at(0);
            const RoutingDirection direction = route.routingDirections().at(0);
            for (const QString& text :
                 {route.route()->attributeValue("Name").toString(), route.routeName(),
                  direction.text(), direction.directionsStrings().at(0).value(),
                  result.messages().at(0).description()})
                QCOMPARE(text.size(), std::min(size, 4001));
        }
    }

    void blockingFormsReturnTheResultOrEmitTheError() {
        Testing::ScriptedServer server;
        // One reply serves all three tasks, because messages are the only part the check looks at.
        server.answer(
            "/*",
            Testing::jsonReply(
                R"({"routes":{"features":[{"attributes":{"a":1}}]},"messages":[{"type":1}]})"));
        // The tasks and parameters are temporaries, which live until the call of `check` ends.
        const auto check = [&](auto&& task, auto&& parameters, auto completed, auto failed) {
            int completions = 0;
            int errors = 0;
            connect(&task, completed, [&] { ++completions; });
            connect(&task, failed, [&] { ++errors; });
            const std::unique_ptr<DKResult> result(task.solveAndWait(&parameters));
            QVERIFY(result && result->messages().size() == 1);
            // Null parameters must give null and one error. With the successful solve before it,
            // that makes no completions and one error in all.
            QVERIFY(!task.solveAndWait(nullptr));
            QCOMPARE(QPoint(completions, errors), QPoint(0, 1));
        };
        const QString url = server.url("/layer").toString();
        // These parameters have no stops and so give no request items; the scripted reply does not
        // depend on them.
        check(OnlineRouteTask(url), OnlineRouteTaskParameters(), &RouteTask::solveTaskComplete,
              &RouteTask::solveRouteError);
        check(ClosestFacilityTask(url), ClosestFacilityTaskParameters(),
              &ClosestFacilityTask::closestFacilityTaskComplete,
              &ClosestFacilityTask::closestFacilityTaskError);
        check(ServiceAreaTask(url), ServiceAreaTaskParameters(),
              &ServiceAreaTask::serviceAreaTaskComplete, &ServiceAreaTask::serviceAreaTaskError);
    }
};

// This makes a QCoreApplication, which needs no display and which `town_network` asks for the
// program's directory.
QTEST_GUILESS_MAIN(NetworkAnalysisTest)
#include "tst_dk.moc"
