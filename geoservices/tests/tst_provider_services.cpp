/*
 * Tests the geocoding and routing engines against a scripted local server, without a map or a
 * plugin. A test scripts the answers, starts a request, waits in the event loop until the reply is
 * finished, and then checks both the reply and what the server received. The engines and their
 * server live as long as the test object, so init() resets the server before each test. The
 * request patterns thereby fix the order of coordinates, longitude first, although QGeoCoordinate
 * takes latitude first.
 */
#include "geoservices/online/geocoding.h"
#include "geoservices/online/routing.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/stalled_answer.h"

#include <QGeoAddress>
#include <QGeoRectangle>
#include <QtTest>

using namespace GeoServices;
using Testing::jsonReply;

class ProviderServicesTest : public QObject {
    Q_OBJECT

    Testing::ScriptedServer m_server;
    // The server must be declared before both engines, whose initialisers ask it for its address.
    KartixGeoCodingManagerEngine m_geocoder{{}, m_server.url().toString()};
    KartixGeoRoutingManagerEngine m_router{{{"token", "s3cret"}, {"useragent", "Rover"}},
                                           m_server.url().toString()};

private slots:
    void init() { m_server.reset(); }

    void findsAddresses() {
        // "%41" is part of the search text and has to arrive as such, not as the letter A. The
        // extent goes west, south, east, north, with its seven decimals kept.
        m_server.answer(
            "*/findAddressCandidates?singleLine=A+B "
            "100%41&searchExtent=13.1234567,52.3,13.8,52.6&maxLocations=5",
            jsonReply(R"({"candidates": [3, {"address": "Mill", "location": {"x": 13.5, "y": 52.5},
                            "extent": {"xmin": 13, "ymin": 52, "xmax": 14, "ymax": 53}, "attributes": {"City": "Berlin"}}]})"));
        auto* reply = m_geocoder.geocode(
            "A+B 100%41", 5, 0,
            QGeoRectangle(QGeoCoordinate(52.6, 13.1234567), QGeoCoordinate(52.3, 13.8)));
        QTRY_VERIFY(reply->isFinished());
        // The answer lists two candidates, but the bare number 3 is no object and is skipped.
        QCOMPARE(reply->locations().size(), 1);
        const QGeoLocation found = reply->locations().first();
        // x is the longitude and y the latitude, so 13.5 and 52.5 change places.
        QCOMPARE(found.coordinate(), QGeoCoordinate(52.5, 13.5));
        QCOMPARE(found.boundingBox().topLeft(), QGeoCoordinate(53, 13));
        QCOMPARE(found.address().city(), "Berlin");
        QCOMPARE(m_server.requests()[0].headers["user-agent"], "Qt Location based application");

        m_server.answer(
            "*/reverseGeocode?location=13.404954,52.520008",
            jsonReply(R"({"address": {"Address": "Mill Lane 1"}, "location": {"x": 1, "y": 2}})"));
        reply = m_geocoder.reverseGeocode({52.520008, 13.404954}, {});
        QTRY_VERIFY(reply->isFinished());
        QCOMPARE(reply->locations().value(0).address().street(), "Mill Lane 1");
    }

    void failuresEndAsFailures_data() {
        QTest::addColumn<int>("status");
        QTest::addColumn<QByteArray>("body");
        QTest::addColumn<QString>("text");
        QTest::newRow("service") << 200 << QByteArray(R"({"error": {"message": "No way"}})")
                                 << "No way";
        // An answer that isn't JSON must fail despite its status 200. The empty text matches
        // whatever message is given.
        QTest::newRow("page") << 200 << QByteArray("<html>") << "";
        QTest::newRow("status") << 404 << QByteArray() << "127.0.0.1";
    }
    void failuresEndAsFailures() {
        QFETCH(int, status);
        QFETCH(QByteArray, body);
        QFETCH(QString, text);
        m_server.answer("*", {.status = status, .body = body});
        auto* address = m_geocoder.reverseGeocode({1, 2}, {});
        auto* route = m_router.calculateRoute({QGeoCoordinate(1, 2), QGeoCoordinate(3, 4)});
        QTRY_VERIFY(address->isFinished() && route->isFinished());
        QVERIFY(address->error() && address->errorString().contains(text));
        QVERIFY(route->error() && route->errorString().contains(text));
        // An error text may name the server, but not the token that went along in the query.
        QVERIFY(!route->errorString().contains("s3cret"));
        QCOMPARE(m_server.requestCount("*/solve?stops=2,1; 4,3&token=s3cret"), 1);
        QCOMPARE(m_server.requests("*/solve")[0].headers["user-agent"], "Rover");
    }

    void aLostRequestIsSentOnceMore() {
        // Keeps the test short: a silent answer is given up after 200 milliseconds.
        StalledAnswer::setLongestSilence(std::chrono::milliseconds(200));
        // The second answer is an empty object, which counts as success with nothing found.
        m_server.answerInTurn("*/reverseGeocode", {{.stall = true}, jsonReply("{}")});
        m_server.answerInTurn("*/solve", {{.stall = true}, jsonReply("{}")});
        auto* address = m_geocoder.reverseGeocode({1, 2}, {});
        auto* route = m_router.calculateRoute({QGeoCoordinate(1, 2), QGeoCoordinate(3, 4)});
        QTRY_VERIFY(address->isFinished() && route->isFinished());
        QVERIFY(!address->error() && !route->error());
        StalledAnswer::setLongestSilence({});
    }

    void anAbortedRequestIsDropped() {
        Testing::ScriptedServer silent;
        silent.answer("*", {.stall = true});
        KartixGeoCodingManagerEngine geocoder({}, silent.url().toString());
        auto* reply = geocoder.reverseGeocode({1, 2}, {});
        // Waits for the request to reach the server, so that abort() meets one under way.
        QTRY_COMPARE(silent.requestCount(), 1);
        reply->abort();
        QTRY_COMPARE(silent.openConnections(), 0);
        // Giving up on purpose is not reported as an error.
        QCOMPARE(reply->error(), QGeoCodeReply::NoError);
    }
};

// No window is opened, so an application without a GUI is enough for the event loop.
QTEST_GUILESS_MAIN(ProviderServicesTest)
#include "tst_provider_services.moc"
